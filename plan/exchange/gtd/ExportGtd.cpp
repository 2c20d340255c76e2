#include "plan/exchange/gtd/ExportGtd.h"

#include "common/MapAreaCodes.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/Version.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/Exported.h"
#include "plan/exchange/RowsOfStand.h"
#include "platform/base/Dates.h"
#include "platform/base/FileError.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "platform/rtf/Rtf.h"

#include <set>

namespace {

constexpr qsizetype bufferSize = 1 << 20;
constexpr int measureNote = 11; // free text of a stand's measures

// What the format calls a kind of free text.
int textNumber(int type) {
    switch (type) {
    case 4:
    case 26:
        return 1;
    case 10:
    case 25:
        return 6;
    case measureNote:
        return 7;
    case 24:
        return 0;
    default:
        return type;
    }
}

QString kindOf(int type, const QStringList& kinds) {
    return type >= 0 && type < kinds.size() ? kinds[type] : QStringLiteral("_%1").arg(type);
}

int measureKind(const Avd& stand, int measure) {
    if (stand.BUDGETATG[measure])
        return 6;
    constexpr int numbers[] = {1, 1, 3, 2, 5, 4, 6, 8, 1};
    const QString letter = stand.TYP[measure].text();
    const qsizetype at = letter.isEmpty() ? 0 : QStringLiteral(" GHLFYPUA").indexOf(letter);
    return at < 0 ? 1 : numbers[at];
}

// A mark or line end within a text would end it.
QString quoted(QString text) {
    text = text.trimmed();
    text.replace(QStringLiteral("\r\n"), QStringLiteral(" ")).replace(u'\n', u' ').replace(u'\r', u' ');
    return u'"' + text.replace(u'"', u'\'') + u'"';
}

QString day(const RecordDate& date) {
    return date.date().toString(QStringLiteral("yyyyMMdd"));
}

// The calculation tells it by the pattern that the map gets.
bool broadleavesDominate(const Avd& stand) {
    return stand.LovDominansRaster != 0 && stand.LovDominansRaster != MapAreaCodes::noPattern;
}

class GtdWriter {
public:
    GtdWriter(Files::AtomicWriter& file, FplData::Stands which, bool rtf, TDataModule1& plan, LongRun& run)
        : file_(file), which_(which), rtf_(rtf), plan_(plan), run_(run), texts_(plan.TableTLG), history_(plan.TableHIS),
          property_(plan.TableFAST.isEmpty() ? Fast{} : plan.TableFAST.row<Fast>()),
          diameter_(kindOf(property_.DIAMTYP, {"DA", "DG", "DGV"})),
          height_(kindOf(property_.HOJDTYP, {"HG", "HGV", "OH"})) {}
    ~GtdWriter() { file_.write(buffer_); }

    bool write() {
        run_.setText(QStringLiteral("Samlar in koder..."));
        if (!eachStand([this](QByteArrayView record) { collect(rowOf<Avd>(record)); }))
            return false;
        writeProperty();
        writeCodes();
        writeLayers();
        run_.setText(QStringLiteral("Exporterar poster..."));
        run_.setMaximum(count_);
        run_.moveTo(0);
        return eachStand([this](QByteArrayView record) { writeStand(record); });
    }

private:
    template <class... Values> void line(const char* format, Values... values) {
        put(QString::asprintf(format, values...));
    }
    void put(const QString& text) {
        buffer_ += Text::encode(text) + "\r\n";
        if (buffer_.size() >= bufferSize) {
            file_.write(buffer_);
            buffer_.resize(0);
        }
    }
    void named(const char* key, const QString& text) { put(QLatin1String(key) + u';' + quoted(text)); }
    void plain(const char* key, const QString& text) { put(QLatin1String(key) + u';' + text); }

    bool eachStand(const std::function<void(QByteArrayView)>& use) {
        if (which_ == FplData::Stands::Current) {
            use(exported(plan_.TableAVD.definition(), plan_.TableAVD.record()));
            return run_.step();
        }
        for (RegisterWalk stands(plan_.TableAVD, RegisterWalk::Shown); stands.next();) {
            use(exported(plan_.TableAVD.definition(), stands.record()));
            if (!run_.step())
                return false;
        }
        return true;
    }

    // ---- the codes that the stands use, sorted as texts ----
    using Codes = std::set<QString>;
    template <class Numbers> static void add(Codes& codes, const Numbers& numbers) {
        for (const int number : numbers)
            codes.insert(QString::number(number));
    }
    void collect(const Avd& stand) {
        ++count_;
        add(species_, stand.TSLKOD);
        add(landUses_, std::array{int(stand.AGOSLAG)});
        add(descriptions_, stand.BKOD);
        add(descriptions_, stand.AVDRKOD);
        add(measures_, stand.CUT);
        add(biotopes_, std::array{int(stand.svs_biotop)});
    }
    void writeCodes(const char* key, const Codes& codes, const Table& table, const QString& code, const char* name) {
        if (!table.isOpen())
            return;
        std::map<QString, QString> names;
        for (RegisterWalk walk(table); walk.next();)
            names.emplace(table.findField(code)->definition().text(walk.record()),
                          table.findField(QString::fromLatin1(name))->definition().text(walk.record()));
        for (const QString& used : codes)
            if (const auto found = names.find(used); found != names.end())
                put(QLatin1String(key) + u';' + used + u';' + quoted(found->second));
    }
    void writeCodes() {
        const QString measure = plan_.KdosystemCutFieldname();
        if (plan_.TableCUT.isOpen())
            for (RegisterWalk walk(plan_.TableCUT); walk.next();)
                measures_.insert(plan_.TableCUT.findField(measure)->definition().text(walk.record()));
        writeCodes("TRADSLAG", species_, plan_.TableTREE, QStringLiteral("KOD"), "NAMN");
        writeCodes("AGOSLAGSKOD", landUses_, plan_.TableLANDUSE, QStringLiteral("AGOSLAGSKOD"), "LANDUSE");
        writeCodes("BESKRIVNINGSKOD", descriptions_, plan_.TableDESCRIPT, plan_.KdosystemBeskFieldname(), "BESKRTXT");
        writeCodes("ATGARDSKOD", measures_, plan_.TableCUT, measure, "ATGNAMN");
        writeCodes("BIOTOPER", biotopes_, plan_.TableBIOTOP, QStringLiteral("ID"), "TEXT");
    }

    // ---- free texts ----
    QString textOf(QByteArrayView record) const {
        return plan_.TableTLG.findField(u"FRITEXT")->definition().text(record);
    }
    void writeText(int type, const QString& text) {
        QString out = QStringLiteral("FRITEXT;%1").arg(textNumber(type));
        for (const QString& one : Text::splitLines(rtf_ ? text : Rtf::toPlainText(text)))
            out += u';' + quoted(one);
        put(out);
    }
    void writeLayers() {
        std::vector<std::pair<QString, QString>> layers;
        if (plan_.TableTLG.isOpen())
            for (RegisterWalk walk(plan_.TableTLG); walk.next();)
                if (const auto& row = walk.row<Tillreg>(); row.TYP == 1) {
                    const QString layer = row.AVDSKIKT.text().trimmed();
                    const auto known = std::find_if(layers.begin(), layers.end(),
                                                    [&](const auto& entry) { return entry.first == layer; });
                    if (known == layers.end())
                        layers.emplace_back(layer, textOf(walk.record()));
                    else
                        known->second = textOf(walk.record());
                }
        for (const auto& [layer, text] : layers)
            put(QStringLiteral("SKIKT;") + quoted(layer) + u';' + quoted(text));
    }

    void writeProperty() {
        named("APPLIK", GetVersionInfo().product);
        put(QStringLiteral("IDTYP;0"));
        put(QStringLiteral("VER;2.37"));
        line("ANTOBJ;%d", count_);
        named("AGARE", property_.AGARE.text());
        named("FASTIGHET", property_.FASTIGHETSBETECKNIN.text());
        named("ADR1", property_.ADRESS1.text());
        named("ADR2", property_.ADRESS2.text());
        named("POSTORT", property_.POSTADRESS.text());
        named("POSTNR", property_.POSTNR.text());
        plain("TELEFON",
              quoted(property_.TELE.text()) + QStringLiteral(";\"\";\"\";") + quoted(property_.MOBILTELE.text()));
        named("EPOST", property_.EMAIL.text());
        line("PRITYP;%d", property_.PRIORITET ? 2 : 1);
        line("BASAR;%d", property_.YEAR);
        line("LAN;%d", property_.LANKOD);
        plain("KOMMUN", QString::number(property_.KOMMUNKOD) + u';' + quoted(property_.KOMMUNNAMN.text()));
        plain("SOCKEN", QString::number(property_.SOCKENKOD) + u';' + quoted(property_.SOCKENNAMN.text()));
        line("DISTRIKT;%d", property_.DIDTRIKTSKOD);
        if (plan_.TableTLG.isOpen())
            for (const int type : {24, 25, 26})
                if (RegisterWalk walk(plan_.TableTLG.path(), plan_.TableTLG.definition());
                    walk.find(fritextKey(type, plan_.defaultKey()).values() << type))
                    writeText(type, textOf(walk.record()));
    }

    // ---- a stand ----
    void writeStand(QByteArrayView record) {
        const Avd& stand = rowOf<Avd>(record);
        const StandKey key = StandKey::ofRecord(record);
        put({});
        QStringList parts;
        for (const auto part : {StandKey::REGION, StandKey::FASTID, StandKey::UPPDRAG, StandKey::SKIFTE,
                                StandKey::AVDNR, StandKey::AVDDEL, StandKey::AVDSKIKT})
            parts += quoted(key.part(part));
        plain("OBJEKT", parts.join(u';'));
        writeTexts(key, stand);
        writeFigures(stand, record);
        writeSpecies(stand);
        if (std::any_of(std::begin(stand.BKOD), std::end(stand.BKOD), [](int code) { return code != 0; }))
            line("BESK;%d;%d;%d;%d;%d", stand.BKOD[0], stand.BKOD[1], stand.BKOD[2], stand.BKOD[3], stand.BKOD[4]);
        writeMeasures(key, stand);
        for (int k = 0; k < 3; ++k)
            if (stand.AVDRKOD[k] > 0)
                line("AVDRAG;%.3f;%d%s", double(stand.AREALAVDRAGHAPROC[k]), stand.AVDRKOD[k],
                     stand.HAPROC[k] ? ";33" : "");
        const QString object = stand.svs_objektnummer.text().trimmed();
        put(QStringLiteral("BIOTOP;%1;%2").arg(int(bool(stand.svs_nyckelbiotop))).arg(stand.svs_biotop) +
            (object.isEmpty() ? QString() : u';' + quoted(object)));
        writeNature(stand, record);
    }

    void writeTexts(const StandKey& key, const Avd& stand) {
        std::map<int, QString> found;
        for (bool more = texts_.begin(key); more; more = texts_.next())
            found.emplace(rowOf<Tillreg>(texts_.record()).TYP, textOf(texts_.record()));
        if (const QString note = stand.NOT.text().trimmed(); !note.isEmpty())
            found.emplace(measureNote, note); // where measures have no text of their own
        for (const int type : {0, 4, 10, measureNote})
            if (const auto text = found.find(type); text != found.end())
                writeText(type, text->second);
    }

    void writeFigures(const Avd& stand, QByteArrayView record) {
        line("AREAL;%.3f;%d", double(stand.AREAL), 32);
        named("H100", stand.H100.text());
        named("HKL", stand.HKL.text());
        plain("MKL", shown(u"MALKLASS", record));
        line("NKL;%d", stand.NATURKLASS);
        line("VOLYM;0;%.3f", double(stand.VOLTOT));
        line("VOLYMHA;0;%d", stand.VOLHA);
        line("MEDELSTAM;0;%.3f", double(stand.MEDELSTAM));
        line("ALDER;0;%d", stand.ALDER);
        put(QStringLiteral("DIAM%1;0;%2").arg(diameter_).arg(stand.DIAM));
        put(QStringLiteral("HOJD%1;0;%2").arg(height_).arg(stand.HOJD));
        line("STAMMARHA;0;%d", stand.STAM);
        line("GRUNDYTAHA;0;%.3f", double(stand.GYTA));
        line("AGOSLAG;%d", stand.AGOSLAG);
        line("FUKT;%d", stand.FUKTKLASS);
        line("X;%d", stand.KOORDX1);
        line("Y;%d", stand.KOORDY1);
        line("HOJDOHAV;%d", stand.HOJDOHAVET);
        constexpr int fiveBits = 31;
        line("GRUND;%d", stand.AVDGRUND & fiveBits);
        line("YTSTRUKT;%d", stand.YTF & fiveBits);
        line("LUTNING;%d", stand.LUTN & fiveBits);
        line("JORDART;%d", stand.JORDART & fiveBits);
        line("FUKT;%d", stand.FUKTKLASS & fiveBits); // twice: readers know it in both places
        line("SKOGSTYP;%d", stand.VEGTYP & fiveBits);
        line("LOVDOM;%d", broadleavesDominate(stand));
        line("M3SKTYP;%d", bool(stand.M3SKTYP));
        line("AREALTYP;%d", bool(stand.SAMAREALHUVUDAVD));
        plain("INDELDATUM", day(stand.UPPDATUM));
        plain("AJOURDATUM", day(stand.SENASTDATUM));
    }

    void writeSpecies(const Avd& stand) {
        for (int row = 1; row <= 6; ++row) {
            if (GetTsl(row, stand) <= 0)
                continue;
            const int code = GetTslKod(row, stand);
            line("ANDEL;%d;%d", code, GetTsl(row, stand));
            line("VOLYM;%d;%d", code, GetVolTsl(row, stand));
            put(QStringLiteral("DIAM%1;%2;%3").arg(diameter_).arg(code).arg(GetDiamTsl(row, stand)));
            put(QStringLiteral("HOJD%1;%2;%3").arg(height_).arg(code).arg(GetHTsl(row, stand)));
            line("STAMMARHA;%d;%d", code, GetStamTsl(row, stand));
            line("GRUNDYTAHA;%d;%.3f", code, GetGyTsl(row, stand));
        }
    }

    void writeMeasures(const StandKey& key, const Avd& stand) {
        for (int k = 0; k < 4; ++k)
            if (stand.CUT[k] > 0)
                put(QString::asprintf("ATGARD;%d;%d;%d;%d;40;%d;33;", stand.CUT[k], measureKind(stand, k), stand.PRI[k],
                                      stand.UTGP[k], stand.ATGAREAL[k]) +
                    quoted(k == 0 ? stand.NOT.text() : QString()));
        for (bool more = history_.begin(key); more; more = history_.next()) {
            const Historik& past = rowOf<Historik>(history_.record());
            put(QString::asprintf("ATGARD;%d;8;%d;%.0f;41;%.2f;32;", past.HISKOD, Dates::toYmd(past.HISDATE.date()),
                                  double(past.VOLYM), double(past.AREAL)) +
                quoted(past.NOTERING.text()));
        }
    }

    void writeNature(const Avd& stand, QByteArrayView record) {
        plain("NATURKLASS", shown(u"NATURKLASS", record));
        plain("NATURPOANG", shown(u"NATURPOINT", record));
        plain("NATURANDEL", shown(u"PROCKOMB", record));
        line("NATURAREAL;%.2f", double(stand.anvf[4]));
        plain("NATURTYP", shown(u"NATURTYP", record));
        plain("NATURNY", shown(u"Naturvarden", record));
        line("NATURA2000;%d", bool(stand.Natura2000));
    }

    QString shown(QStringView field, QByteArrayView record) const {
        return plan_.TableAVD.findField(field)->displayText(record).trimmed();
    }

    Files::AtomicWriter& file_;
    const FplData::Stands which_;
    const bool rtf_;
    TDataModule1& plan_;
    LongRun& run_;
    RowsOfStand texts_, history_;
    const Fast property_;
    const QString diameter_, height_;
    Codes species_, landUses_, descriptions_, measures_, biotopes_;
    QByteArray buffer_;
    int count_ = 0;
};

} // namespace

bool FplData::writeGtd(const QString& path, Stands which, bool rtf, TDataModule1& plan, LongRun& run) {
    Files::AtomicWriter file(path);
    if (!file.error().isEmpty())
        throw FileError(QStringLiteral("Kunde inte öppna \"%1\" för skrivning (%2)!").arg(path).arg(-1));
    bool whole = false;
    try {
        whole = GtdWriter(file, which, rtf, plan, run).write();
    } catch (...) {
        file.commit(); // what there is may still be of use
        throw;
    }
    if (!file.commit())
        throw FileError(QStringLiteral("%1 kan inte skrivas: %2").arg(path, file.error()));
    return whole;
}

void FplData::ExportGtd(Stands which, bool rtf, TDataModule1& plan) {
    const bool all = which == Stands::All;
    if (!all && plan.TableAVD.isEmpty())
        return;
    const QString name = all ? plan.project().property : plan.TableAVD.row<Avd>().AVDNR.text().trimmed();
    const QString path = messages().saveFile(QStringLiteral("Spara som..."),
                                             FastighetsFil(name + QStringLiteral(".gtd"), plan.project()),
                                             QStringLiteral("Generell Taxeringsdata (GTD) (*.gtd);;Alla filer (*)"));
    if (path.isEmpty())
        return;
    const RunScope scope(plan);
    LongRun run(QStringLiteral("GTD-Export"), all ? AntalBestand(plan) : 1);
    messages().status(writeGtd(path, which, rtf, plan, run) ? QStringLiteral("%1 är skriven.").arg(path)
                                                            : QStringLiteral("Export avbruten!"));
}
