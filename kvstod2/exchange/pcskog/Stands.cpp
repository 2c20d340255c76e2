#include "kvstod2/exchange/pcskog/Stands.h"

#include "kvstod2/exchange/pcskog/StandRows.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Text.h"
#include "platform/rtf/Rtf.h"
#include "platform/rtf/StripRtf.h"

namespace {

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    if (Library::instance().log().active())
        Library::instance().log().writeLine(FormatText(format, arguments));
}

bool IsExportedLayer(const Avd& stand) {
    return stand.AVDSKIKT.number() < 4;
}

// ---- notes, bytes in code page 1252 -------------------------------------------------------------------------------

bool IsRtfText(const QByteArray& text) {
    return text.startsWith("{\\rtf1");
}

QByteArray AsRtfText(const QByteArray& text) {
    if (IsRtfText(text))
        return text;
    return "{\\rtf1\\ansi\\ansicpg1252\\deff0\\deflang1053{\\fonttbl{\\f0\\fswiss\\fcharset0 "
           "Arial;}}\\viewkind4\\uc1\\pard\\f0\\fs20 " +
           text + '}';
}

QByteArray RtfPlainText(const QByteArray& text) {
    if (!IsRtfText(text))
        return text;
    QByteArray plain;
    if (RtfToText(text, plain) != StrippedRtf::Good) // what can be read of it is better than nothing
        plain = Text::encode(Rtf::toPlainText(Text::decode(text)));
    return plain.trimmed();
}

struct Notes {
    QByteArray note, nature;
};

Notes notesOf(const StandKey& stand, RowsOfStands<Tillreg>& texts) {
    enum { Note = 0, Nature = 4 };
    Notes notes;
    texts.of(stand, [&](const Tillreg& row, QByteArrayView record) {
        QByteArray* const to = row.TYP == Note ? &notes.note : row.TYP == Nature ? &notes.nature : nullptr;
        if (to && to->isEmpty())
            *to = record.sliced(sizeof(Tillreg)).toByteArray().trimmed();
    });
    return notes;
}

void writeNotes(PcSkogExporter& exporter, const Avd& stand, const Notes& notes, px::Table& avdkom) {
    const QByteArray note = RtfPlainText(notes.note), nature = RtfPlainText(notes.nature);
    if (note.isEmpty() && nature.isEmpty())
        return;
    beginStandRow(exporter, stand, avdkom);
    if (!note.isEmpty()) {
        avdkom.Field("kommentar").SetBytes(AsRtfText(notes.note));
        avdkom.Field("txtkommentar").SetBytes(note);
    }
    if (!nature.isEmpty()) {
        avdkom.Field("gkommentar").SetBytes(AsRtfText(notes.nature));
        avdkom.Field("txtkommentarg").SetBytes(nature);
    }
    exporter.endRow(avdkom);
}

// ---- the stand itself ---------------------------------------------------------------------------------------------

void setDeduction(const PcSkogExporter& exporter, const Avd& stand, px::Table& avd) {
    const double hectares = exact(stand.PROCD[0]), area = exact(stand.AREAL);
    if (!(hectares > 0))
        return;
    const CodeTables& codes = exporter.codes;
    avd.Field("impagos").SetInt(codes.landUses.value(codes.descriptionLandUses.value(stand.AVDRKOD[0])));
    avd.Field("impha").SetDouble(hectares);
    avd.Field("impproc").SetInt(int(wholeUnits(area > 0 ? 100 * hectares / area : 100 * hectares)));
}

void setPlace(const PcSkogExporter& exporter, const Avd& stand, px::Table& avd) {
    const int unit = exporter.coordinateUnit;
    if (unit == 0)
        return;
    avd.Field("kartx").SetInt(stand.KOORDX1 / unit);
    avd.Field("avdx").SetInt(stand.KOORDX1 % unit);
    avd.Field("karty").SetInt(stand.KOORDY1 / unit);
    avd.Field("avdy").SetInt(stand.KOORDY1 % unit);
}

void setFigures(const PcSkogExporter& exporter, const Avd& stand, px::Table& avd) {
    const CodeTables& codes = exporter.codes;
    avd.Field("vegtyp").SetInt(VegtypCode(stand.VEGTYP));
    avd.Field("mal").SetText(NatureClassText(exporter, stand.MALKLASS));
    avd.Field("m3skha").SetInt(stand.VOLHA);
    avd.Field("m3skavd").SetDouble(exact(stand.VOLTOT));
    avd.Field("dgv").SetDouble(stand.DIAM / 10.0);
    avd.Field("mhojd").SetDouble(stand.HOJD / 10.0);
    avd.Field("grundforh").SetInt(stand.AVDGRUND % 10 * 100 + stand.YTF % 10 * 10 + stand.LUTN % 10);
    avd.Field("stamant").SetInt(stand.STAM);
    avd.Field("grundyta").SetInt(int(std::floor(exact(stand.GYTA) + 0.5)));
    avd.Field("kfukt").SetInt(stand.FUKTKLASS);
    avd.Field("tillvaxt").SetDouble(exact(stand.TILLV));
    avd.Field("lutning").SetInt(stand.LUTN);
    avd.Field("ytforh").SetInt(stand.YTF);
    static const QString descriptions[] = {"beskod1", "beskod2", "beskod3", "beskod4"};
    for (int i = 0; i < 4; ++i)
        avd.Field(descriptions[i]).SetText(codes.descriptions.value(stand.BKOD[i]));
    avd.Field("sindex").SetText(SiteIndexText(exporter, PlanFieldText(stand.H100)));
    avd.Field("fuktklass").SetInt(stand.PROCKOMB);
    exporter.stampRow(avd);
    avd.Field("kod").SetInt(stand.ls_age);
    avd.Field("bevara").SetBool(stand.Naturvarden == 1);
    avd.Field("skapa").SetBool(stand.Naturvarden == 2);
    avd.Field("agoslag").SetInt(codes.landUses.value(stand.AGOSLAG));
    avd.Field("alder").SetInt(stand.ALDER);
    setDeduction(exporter, stand, avd);
    avd.Field("areal").SetDouble(exact(stand.AREAL));
    avd.Field("hkl").SetText(PlanFieldText(stand.HKL));
    setPlace(exporter, stand, avd);
    avd.Field("terrangtrp").SetInt(stand.AVSTBG);
    avd.Field("skogviewid").SetInt(exporter.standCounter);
    avd.Field("svavdragtyp1").SetInt(0);
    avd.Field("svavdragha1").SetDouble(exact(stand.PROCD[1]));
}

// What pcSKOG demands of a row's figures together. They are read back, since a field may hold less than it was given.
void correct(const PcSkogExporter& exporter, const Avd& stand, px::Table& avd) {
    constexpr int forest = 1;
    if (avd.Field("hkl").GetText() == QLatin1String("K1"))
        avd.Field("alder").SetInt(0);
    static const QMap<int, QString> layers{{1, "ÖF"}, {3, "UnderV"}, {4, "Annat"}};
    if (const auto layer = layers.constFind(SkiktCode(stand.AVDSKIKT.number())); layer != layers.constEnd())
        avd.Field("hkl").SetText(*layer);
    const bool hasTrees = avd.Field("alder").GetInt() > 0 || avd.Field("hkl").GetText() == QLatin1String("K1");
    if (avd.Field("agoslag").GetInt() != forest && hasTrees)
        avd.Field("agoslag").SetInt(forest);
    if (avd.Field("agoslag").GetInt() != forest) {
        avd.Field("alder").ClearField();
        avd.Field("mal").ClearField();
    } else if (stand.MALKLASS == 0) {
        avd.Field("mal").SetText(NatureClassText(exporter, 1));
    }
    const QString site = avd.Field("sindex").GetText();
    if (site.isEmpty() || site == QLatin1String("IMP"))
        avd.Field("sindex").ClearField();
}

struct StandTables {
    px::Table &avd, &avdkom, &atg, &besthist, &tsl;
};

void ExportStand(PcSkogExporter& exporter, const Avd& stand, RowsOfStands<Historik>& history,
                 RowsOfStands<Tillreg>* texts, const StandTables& to) {
    exporter.setStand(&stand);
    log(QStringLiteral("avd {0}/{1}.{2}({3})"),
        {stand.SKIFTE.text(), stand.AVDNR.text(), stand.AVDDEL.text(), stand.AVDSKIKT.text()});
    if (SkiktCode(stand.AVDSKIKT.number()) == 0)
        ++exporter.standCounter;
    beginStandRow(exporter, stand, to.avd);
    setFigures(exporter, stand, to.avd);
    if (to.avd.KeyTaken()) { // pcSKOG has fewer parts in a stand's number than the plan
        exporter.ReportStandHeader();
        exporter.AddExportError(QStringLiteral(
            "pcSkog har redan ett bestånd med samma nummer... Beståndet ignoreras med alla sina uppgifter"));
        return;
    }
    if (texts)
        writeNotes(exporter, stand, notesOf(StandKey::of(stand), *texts), to.avdkom);
    to.avd.Field("uttagm3sk").SetDouble(ExportStandMeasures(exporter, stand, to.atg));
    ExportStandHistory(stand, exporter, history, to.besthist);
    correct(exporter, stand, to.avd);
    if (to.avd.Field("alder").GetInt() > 0)
        ExportStandSpecies(exporter, stand, to.tsl);
    exporter.endRow(to.avd);
}

// ---- opening ------------------------------------------------------------------------------------------------------

px::Table* openTable(PcSkogExporter& exporter, const char* file, const char* failure, const char* opened) {
    px::Table& table = exporter.plan(file);
    if (!table.IsOpen()) {
        exporter.AddExportError(QStringLiteral("Något gick fel när pcSkogs ") + QString::fromUtf8(failure) +
                                QStringLiteral(" skulle öppnas"));
        return nullptr;
    }
    log(QStringLiteral("Öppnat pcSkog {0}"), {opened});
    return &table;
}

// Opens a register and reads its first record; an empty one is as good.
template <class Row> RegisterStatus tryRegister(const QString& path, bool* opened = nullptr) {
    Register reg;
    RegisterStatus status = reg.open(path, Row::definition(), RegisterMode::ReadOnly);
    if (opened)
        *opened = status == RegisterStatus::Ok;
    if (status == RegisterStatus::Ok)
        status = reg.first();
    return status == RegisterStatus::End ? RegisterStatus::Ok : status;
}

} // namespace

void beginStandRow(PcSkogExporter& exporter, const Avd& stand, px::Table& table) {
    exporter.beginRow(table);
    table.Field("skiftenr").SetInt(stand.SKIFTE.number());
    table.Field("avdnr").SetInt(stand.AVDNR.number());
    table.Field("avdnrdel").SetInt(stand.AVDDEL.number());
    table.Field("skikt").SetInt(SkiktCode(stand.AVDSKIKT.number()));
}

bool copy_fastighet(PcSkogExporter& exporter) {
    Library& library = Library::instance();
    const LogScope scope(library.log(), QStringLiteral("copy_fastighet"));
    px::Table* tables[5];
    static constexpr const char* names[5][3] = {{"avd.db", "avdelningsregister", "avd"},
                                                {"avdkom.db", "register för avdelningnskommentarer", "avdkom"},
                                                {"atg.db", "åtgärdsregister", "atg"},
                                                {"besthist.db", "historikregister", "historik"},
                                                {"tsl.db", "avdelningsträdsregistret", "tsl"}};
    for (int i = 0; i < 5; ++i)
        if (!(tables[i] = openTable(exporter, names[i][0], names[i][1], names[i][2])))
            return false;

    const QString standPath = library.planFile(library.standFile()),
                  historyPath = library.planFile(QStringLiteral("HISTORIK.btr")),
                  textPath = library.planFile(QStringLiteral("FRITEXT.btr"));
    if (const RegisterStatus status = tryRegister<Avd>(standPath); status != RegisterStatus::Ok) {
        exporter.AddExportError(
            status == RegisterStatus::WrongLength
                ? QStringLiteral("Något gick fel när avdelning({1}) skulle ändra storlek in -- felkod {0}")
                : QStringLiteral("Något gick fel när avdelning({1}) skulle läsas in -- felkod {0}"),
            {int(status), standPath});
        return false;
    }
    if (const RegisterStatus status = tryRegister<Historik>(historyPath); status != RegisterStatus::Ok) {
        exporter.AddExportError(
            status == RegisterStatus::WrongLength
                ? QStringLiteral("Något gick fel när historik) skulle ändra storlek in -- felkod {0}")
                : QStringLiteral("Något gick fel när historiken skulle öppnas -- felkod {0}"),
            {int(status)});
        return false;
    }
    bool opened = false;
    const RegisterStatus textStatus = tryRegister<Tillreg>(textPath, &opened);
    if (textStatus != RegisterStatus::Ok)
        exporter.AddExportError(QStringLiteral("Något gick fel när fritext({1}) skulle läsas in -- felkod {0}.{2}"),
                                {int(textStatus), textPath, opened ? 2 : 0});
    log(QStringLiteral("Öppnat gsy fritext... {0}"), {int(textStatus == RegisterStatus::Ok)});

    Register stands;
    if (stands.open(standPath, Avd::definition(), RegisterMode::ReadOnly) == RegisterStatus::Ok)
        exporter.run.setMaximum(stands.count());
    const LogScope loop(library.log(), QStringLiteral("Exporterar bestånd, inre loop"));
    RowsOfStands<Historik> history(historyPath);
    std::optional<RowsOfStands<Tillreg>> texts;
    if (textStatus == RegisterStatus::Ok)
        texts.emplace(textPath);
    const StandTables to{*tables[0], *tables[1], *tables[2], *tables[3], *tables[4]};
    for (RegisterWalk walk(standPath, Avd::definition()); walk.next();) {
        if (IsExportedLayer(walk.row<Avd>()))
            ExportStand(exporter, walk.row<Avd>(), history, texts ? &*texts : nullptr, to);
        if (!exporter.run.step())
            return false;
    }
    exporter.setStand(nullptr);
    return true;
}
