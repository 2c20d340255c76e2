#include "tests/kvstod2/PcSkog.h"

#include "platform/base/Files.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"

#include <QDate>
#include <QDir>
#include <QFile>
#include <gtest/gtest.h>

#include <cstring>
#include <memory>

extern "C" {
#include <paradox.h>
}

namespace PcSkog {

namespace {

void fail(pxdoc_t*, int level, const char* message, void*) {
    if (level != PX_Warning && !strstr(message, "multiple of 4kB")) // see read()
        ADD_FAILURE() << "pxlib: " << message;
}
void* zeroed(pxdoc_t*, size_t size, const char*) {
    return calloc(1, size);
}
void* resized(pxdoc_t*, void* memory, size_t size, const char*) {
    return realloc(memory, size);
}
void freed(pxdoc_t*, void* memory) {
    free(memory);
}

struct Closer {
    void operator()(pxdoc_t* document) const {
        PX_close(document);
        PX_delete(document);
    }
    void operator()(FILE* file) const { fclose(file); }
};
using Document = std::unique_ptr<pxdoc_t, Closer>;
using MemoryFile = std::unique_ptr<FILE, Closer>;

Document document() {
    return Document(PX_new3(fail, zeroed, resized, freed, nullptr));
}

int typeOf(QChar letter) {
    static const QMap<QChar, int> types{{u'A', pxfAlpha},    {u'S', pxfShort},   {u'I', pxfLong},
                                        {u'N', pxfNumber},   {u'L', pxfLogical}, {u'D', pxfDate},
                                        {u'M', pxfMemoBLOb}, {u'+', pxfAutoInc}, {u'B', pxfBCD}};
    return types.value(letter);
}

// pxlib frees the list with its document.
pxfield_t* fieldList(const QStringList& fields) {
    auto* list = static_cast<pxfield_t*>(calloc(size_t(fields.size()), sizeof(pxfield_t)));
    static const QMap<int, int> lengths{{pxfShort, 2}, {pxfLong, 4},    {pxfNumber, 8}, {pxfLogical, 1},
                                        {pxfDate, 4},  {pxfAutoInc, 4}, {pxfBCD, 17}};
    for (qsizetype i = 0; i < fields.size(); ++i) {
        const QStringList parts = fields[i].split(u':');
        list[i].px_fname = strdup(parts[0].toLatin1().constData());
        list[i].px_ftype = char(typeOf(parts[1][0]));
        list[i].px_flen = lengths.value(list[i].px_ftype, parts[1].mid(1).toInt());
    }
    return list;
}

void put(pxdoc_t* table, const pxfield_t& field, char* at, const QString& value) {
    QByteArray text = Text::encode(value);
    switch (field.px_ftype) {
    case pxfAlpha:
        return PX_put_data_alpha(table, at, field.px_flen, text.data());
    case pxfShort:
        return PX_put_data_short(table, at, 2, value.toShort());
    case pxfLong:
    case pxfAutoInc:
        return PX_put_data_long(table, at, 4, value.toInt());
    case pxfNumber:
        return PX_put_data_double(table, at, 8, value.toDouble());
    case pxfLogical:
        return PX_put_data_byte(table, at, 1, value == u'1');
    case pxfDate:
        return PX_put_data_long(table, at, 4, int(QDate::fromString(value, Qt::ISODate).toJulianDay() - 1721425));
    case pxfBCD:
        text += '.';
        return PX_put_data_bcd(table, at, field.px_fdc, text.data());
    default:
        PX_put_data_blob(table, at, field.px_flen, text.data(), int(text.size()));
    }
}

QString get(pxdoc_t* table, const pxfield_t& field, char* at) {
    char* text = nullptr;
    const auto taken = [&](int length) {
        const QString result = text ? Text::decode({text, length}) : QString();
        free(text);
        return result;
    };
    switch (field.px_ftype) {
    case pxfAlpha:
        return PX_get_data_alpha(table, at, field.px_flen, &text) > 0 ? taken(int(strlen(text))) : QString();
    case pxfShort: {
        short value = 0;
        return PX_get_data_short(table, at, 2, &value) > 0 ? QString::number(value) : QString();
    }
    case pxfLong:
    case pxfAutoInc:
    case pxfDate: {
        long value = 0;
        if (PX_get_data_long(table, at, 4, &value) <= 0 || value == INT_MIN) // 0.6.8 does not know an empty one
            return {};
        return field.px_ftype == pxfDate ? QDate::fromJulianDay(value + 1721425).toString(Qt::ISODate)
                                         : QString::number(value);
    }
    case pxfNumber: {
        double value = 0;
        return PX_get_data_double(table, at, 8, &value) > 0 ? QString::number(value, 'g', 15) : QString();
    }
    case pxfLogical: {
        char value = 0;
        return PX_get_data_byte(table, at, 1, &value) > 0 ? QString::number(value) : QString();
    }
    case pxfBCD:
        return PX_get_data_bcd(table, reinterpret_cast<unsigned char*>(at), field.px_fdc, &text) > 0
                   ? taken(int(strlen(text))).chopped(1)
                   : QString();
    default: {
        int number = 0, size = 0;
        return PX_get_data_blob(table, at, field.px_flen, &number, &size, &text) > 0 ? taken(size) : QString();
    }
    }
}

int storedLength(const pxfield_t& field) {
    return field.px_ftype == pxfBCD ? 17 : field.px_flen;
}

} // namespace

void makeTable(const QString& path, const QStringList& fields, int keys, const std::vector<Row>& rows) {
    Document table = document();
    const QByteArray name = QFile::encodeName(path), memos = QFile::encodeName(path.chopped(3) + ".mb");
    pxfield_t* list = fieldList(fields);
    ASSERT_EQ(PX_create_file(table.get(), list, int(fields.size()), name.constData(),
                             keys ? pxfFileTypIndexDB : pxfFileTypNonIndexDB),
              0);
    if (keys)
        PX_set_value(table.get(), "numprimkeys", float(keys));
    const bool hasMemos = fields.join(u' ').contains(QStringLiteral(":M"));
    if (hasMemos)
        PX_set_blob_file(table.get(), memos.constData());
    for (const Row& row : rows) {
        QByteArray record(PX_get_recordsize(table.get()) + 1, '\0');
        char* at = record.data();
        for (qsizetype i = 0; i < fields.size(); at += storedLength(list[i++]))
            if (const QString value = row.value(fields[i].section(u':', 0, 0)); !value.isEmpty())
                put(table.get(), list[i], at, value);
        PX_put_record(table.get(), record.data());
    }
    table.reset();
    if (hasMemos) { // as real ones are
        QFile file(QFile::decodeName(memos));
        file.resize((file.size() + 4095) / 4096 * 4096);
    }
}

namespace {

// A table as pxlib has it, with its memos and its index.
struct OpenTable {
    explicit OpenTable(const QString& path) : memos(Files::readAll(path.chopped(3) + ".mb").value_or(QByteArray())) {
        EXPECT_EQ(memos.size() % 4096, 0) << path.toStdString();
        memos += '\0'; // 0.6.8 reads one byte too many
        memoFile.reset(fmemopen(memos.data(), size_t(memos.size()), "rb"));
        EXPECT_EQ(PX_open_file(table.get(), QFile::encodeName(path).constData()), 0) << path.toStdString();
        if (memos.size() > 1)
            PX_set_blob_fp(table.get(), memoFile.get());
        if (const QString name = path.chopped(3) + ".px"; QFile::exists(name)) {
            EXPECT_EQ(PX_open_file(index.get(), QFile::encodeName(name).constData()), 0);
            EXPECT_EQ(PX_read_primary_index(index.get()), 0);
            EXPECT_EQ(PX_add_primary_index(table.get(), index.get()), 0);
        }
    }
    // Calls `take` with every record's bytes.
    template <class Take> void rows(Take take) const {
        QByteArray record(PX_get_recordsize(table.get()) + 1, '\0');
        for (int i = 0; i < PX_get_num_records(table.get()); ++i) {
            EXPECT_TRUE(PX_get_record(table.get(), i, record.data())) << "row " << i;
            take(record.data());
        }
    }
    // Calls `take` with every field and its bytes in a record.
    template <class Take> void fields(char* record, Take take) const {
        for (int i = 0; i < PX_get_num_fields(table.get()); ++i) {
            const pxfield_t& field = *PX_get_field(table.get(), i);
            take(field, record);
            record += storedLength(field);
        }
    }
    QByteArray memos;
    MemoryFile memoFile;
    Document table = document(), index = document();
};

} // namespace

std::vector<Row> read(const QString& path) {
    std::vector<Row> rows;
    const OpenTable open(path);
    open.rows([&](char* record) {
        Row row;
        open.fields(record, [&](const pxfield_t& field, char* at) {
            if (const QString value = get(open.table.get(), field, at); !value.isEmpty())
                row.insert(QString::fromLatin1(field.px_fname), value);
        });
        rows.push_back(row);
    });
    return rows;
}

int readThrough(const QString& path) {
    int rows = 0;
    const OpenTable open(path);
    open.rows([&](char* record) {
        ++rows;
        open.fields(record, [&](const pxfield_t& field, char* at) {
            int number = 0, size = 0;
            char* text = nullptr;
            if (field.px_ftype == pxfMemoBLOb)
                PX_get_data_blob(open.table.get(), at, field.px_flen, &number, &size, &text);
            free(text);
        });
    });
    return rows;
}

QByteArrayList storedRows(const QString& path) {
    QByteArrayList rows;
    const OpenTable open(path);
    open.rows([&](char* record) { rows += QByteArray(record, PX_get_recordsize(open.table.get())); });
    return rows;
}

// ---- pcSKOG's own -------------------------------------------------------------------------------------------------

namespace {

struct TableForm {
    int keys;
    const char* fields;
};

const QMap<QString, TableForm>& planTables() {
    static const QMap<QString, TableForm> forms{
        {"fastigh.db",
         {1,
          "fastid:I fastidext:A12 fastnamn:A20 lank:S kommunk:S sockenk:S fastnr:S lan:A20 kommun:A20 socken:A20 ar:S "
          "agare:A30 padress:A10 port:A30 idatum:A10 planlaggar:A30 datum:D klockan:A8 planstart:S hoh:S "
          "skogsvardsplan:A10"}},
        {"planset.db", {1, "fastid:I fastidext:A12 avdkoord:S kod:L kodord:A10 enhet:A5"}},
        {"sv2files.db", {1, "fastid:I fastnamn:A20 path:A120 karta:L"}},
        {"pcskog2native.db", {1, "fastid:I"}},
        {"fastkom.db", {1, "fastid:I fastidext:A12 fastnamn:A20 kommentar:M30"}},
        {"skifte.db", {2, "fastid:I skiftenr:S fastidext:A12 skiftetxt:A30"}},
        {"avd.db",
         {5,
          "fastid:I skiftenr:S avdnr:S avdnrdel:S skikt:S fastidext:A12 vegtyp:S mal:A2 m3skha:S m3skavd:N dgv:N "
          "mhojd:N grundforh:S stamant:I grundyta:S kfukt:S tillvaxt:N lutning:S ytforh:S beskod1:A25 beskod2:A25 "
          "beskod3:A25 beskod4:A25 sindex:A3 fuktklass:S datum:D klockan:A8 kod:S bevara:L skapa:L agoslag:S alder:S "
          "impagos:S impha:N impproc:S areal:N hkl:A6 kartx:I avdx:S karty:I avdy:S terrangtrp:S skogviewid:I "
          "svavdragtyp1:S svavdragha1:N uttagm3sk:N"}},
        {"avdkom.db",
         {5, "fastid:I skiftenr:S avdnr:S avdnrdel:S skikt:S kommentar:M40 txtkommentar:M40 gkommentar:M40 "
             "txtkommentarg:M40"}},
        {"atg.db",
         {6,
          "fastid:I skiftenr:S avdnr:S avdnrdel:S skikt:S atgnr:S fastidext:A12 atgtyp:A20 prioritet:S atgardtxt:A16 "
          "atgard:S uttagproc:S uttagm3sk:I atgar:S skogviewid:I datum:D klockan:A8"}},
        {"besthist.db",
         {1, "nr:+ fastid:I skiftenr:S avdnr:S avdnrdel:S skikt:S fastidext:A12 ar:S atg:A4 atgtxt:A16 uttag:I arg:N "
             "notering:A45"}},
        {"tsl.db",
         {6, "fastid:I skiftenr:S avdnr:S avdnrdel:S skikt:S tslk:S fastidext:A12 tradford:S dgv:N mhojd:N stamant:N "
             "grundyta:S osandel:S skogviewid:I datum:D klockan:A8"}},
    };
    return forms;
}

std::vector<Row> rowsOf(const char* names, std::initializer_list<const char*> lines) {
    std::vector<Row> rows;
    const QStringList fields = QString::fromLatin1(names).split(u' ');
    for (const char* line : lines) {
        const QStringList values = QString::fromUtf8(line).split(u';');
        Row row;
        for (qsizetype i = 0; i < values.size(); ++i)
            row.insert(fields[i], values[i]);
        rows.push_back(row);
    }
    return rows;
}

} // namespace

QStringList fieldsOf(const QString& table) {
    return QString::fromLatin1(planTables()[table].fields).split(u' ');
}

void install(const QString& folder) {
    for (const char* name : {"Plan", "System", "Map"})
        QDir().mkpath(folder + '/' + name);
    const QString key = QStringLiteral("SOFTWARE\\pcskog\\plancenter");
    Settings::setText(key, "PlanDataDB", folder + "/Plan");
    Settings::setText(key, "SysDataDB", folder + "/System");
    Settings::setText(key, "MapDataDB", folder + "/Map");

    const QMap<QString, std::vector<Row>> content{
        {"fastigh.db", rowsOf("fastid fastidext fastnamn skogsvardsplan lan",
                              {"1;1;GSYMall;Grön;Mall", "601010001;601010001;Granliden;Blå;Ö"})},
        {"planset.db", rowsOf("fastid fastidext avdkoord enhet", {"1;1;100;m3sk"})},
        {"avd.db", rowsOf("fastid skiftenr avdnr avdnrdel skikt fastidext areal hkl skogviewid",
                          {"601010001;1;1;0;0;601010001;2.5;S1;1"})},
        {"avdkom.db", rowsOf("fastid skiftenr avdnr avdnrdel skikt kommentar txtkommentar",
                             {"601010001;1;1;0;0;{\\rtf1 Källan i nordöstra hörnet får inte köras över, åäö};Källan"})},
        {"atg.db", rowsOf("fastid skiftenr avdnr avdnrdel skikt atgnr atgardtxt", {"601010001;1;1;0;0;1;Gallring"})},
    };
    for (auto table = planTables().begin(); table != planTables().end(); ++table)
        makeTable(folder + "/Plan/" + table.key(), fieldsOf(table.key()), table->keys, content.value(table.key()));

    const auto system = [&](const char* name, const char* fields, int keys, std::initializer_list<const char*> lines) {
        QStringList names;
        for (const QString& field : QString::fromLatin1(fields).split(u' '))
            names += field.section(u':', 0, 0);
        makeTable(folder + "/System/" + name, QString::fromLatin1(fields).split(u' '), keys,
                  rowsOf(names.join(u' ').toLatin1().constData(), lines));
    };
    system("lank.db", "lank:S namn:A20", 1, {"6;Jönköping", "12;Skåne"});
    system("kommunk.db", "lank:S kommunk:S namn:A20", 2, {"6;17;Gnosjö", "6;80;Jönköping", "12;80;Malmö"});
    system("sockenk.db", "lank:S kommunk:S sockenk:S namn:A20", 3,
           {"6;17;1;Kävsjö", "6;17;2;Åsenhöga", "12;80;1;Husie"});
    system("tslsetup.db", "tslk:S tsltxt:A12 SITSl:A1 H100Min:S H100Max:S", 1,
           {"1;TALL;T;12;32", "2;Gran;G;12;36", "3;Björk;B;12;28", "4;Övr löv;A;12;28", "5;Ek;E;14;28"});
    system("atgardsk.db", "atgard:S atgardtxt:A16", 1,
           {"10;Slutavverkning", "20;gallring", "30;Röjning", "40;Plantering", "50;Markberedning"});
    system("agosetup.db", "agok:S agotxt:A25", 1, {"1;Produktiv skogsmark", "2;Myr", "4;Åkermark", "7;Tomt"});
}

} // namespace PcSkog
