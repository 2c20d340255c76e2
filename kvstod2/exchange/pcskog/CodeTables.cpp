#include "kvstod2/exchange/pcskog/CodeTables.h"

#include "common/records/CodeRecords.h"
#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Ini.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>

namespace {

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    Library::instance().log().writeLine(FormatText(format, arguments));
}

QMap<QString, QString> sectionOf(const CIni& ini, const char* name) {
    const QString section = QString::fromUtf8(name);
    QMap<QString, QString> values;
    for (const QString& key : ini.keys(section))
        if (!values.contains(key))
            values.insert(key, ini.value(section, key));
    return values;
}

// pcSKOG's codes by their names; the first row of a name counts.
QMap<QString, int> codesByName(px::Table& table, const char* name, const char* code, bool smallLetters = true) {
    QMap<QString, int> codes;
    for (; !table.AtEnd(); table.NextRecord()) {
        const QString text = table.Field(name).GetText(), key = smallLetters ? Text::lower(text) : text;
        if (!codes.contains(key))
            codes.insert(key, table.Field(code).GetInt());
    }
    return codes;
}

// The plan's names that the settings give another; keys count in any case. A name that pcSKOG knows stays when it does
// not know the other.
void RenameListFromIni(const CIni& settings, const char* section, QMap<int, QString>& names,
                       const QMap<QString, int>& theirs) {
    QMap<QString, QString> others;
    const auto values = sectionOf(settings, section);
    for (auto value = values.begin(); value != values.end(); ++value)
        others.insert(Text::lower(value.key()), Text::lower(*value));
    for (QString& name : names) {
        const QString own = Text::lower(name), other = others.value(own);
        if (!other.isEmpty() && (theirs.contains(other) || !theirs.contains(own)))
            name = other;
    }
    log(QStringLiteral("{1} {0}st  {2}"), {int(names.size()), section, QStringList(names.values()).join(u';')});
}

QMap<QString, QString> InvertTextMap(const QMap<QString, QString>& map) {
    QMap<QString, QString> inverted;
    for (auto entry = map.begin(); entry != map.end(); ++entry)
        if (!inverted.contains(*entry))
            inverted.insert(*entry, entry.key());
    return inverted;
}

void RenameMapFromIni(const CIni& ini, const char* section, QMap<int, QString>& texts) {
    const QMap<QString, QString> others = InvertTextMap(sectionOf(ini, section));
    QStringList lines;
    for (auto text = texts.begin(); text != texts.end(); ++text) {
        *text = others.value(*text, *text);
        lines += QString::number(text.key()) + u'=' + *text;
    }
    log(QStringLiteral("{1} {0}st {2}"), {int(texts.size()), section, lines.join(u';')});
}

void LoadSpeciesTables(PcSkogExporter& exporter) {
    CodeTables& codes = exporter.codes;
    for (const HelpRegisters::Species& species : Library::instance().registers().species())
        if (!codes.speciesNames.contains(species.code))
            codes.speciesNames.insert(species.code, Text::lower(species.name.trimmed()));
    codes.speciesCodes = codesByName(exporter.tables.system("tslsetup.db"), "tsltxt", "tslk");
    RenameListFromIni(exporter.settings, "trädslag", codes.speciesNames, codes.speciesCodes);
}

// KODSYSTEM of the property; a number that no code system has counts as the first.
size_t codeSystem() {
    const int system = Library::instance().property().KODSYSTEM;
    return system >= 0 && system < 5 ? size_t(system) : 0;
}

void LoadMeasureTables(PcSkogExporter& exporter) {
    CodeTables& codes = exporter.codes;
    for (const HelpRegisters::Measure& measure : Library::instance().registers().measures())
        if (const int code = measure.codes[codeSystem()]; code > 0 && !codes.measureNames.contains(code))
            codes.measureNames.insert(code, measure.name.trimmed());
    codes.measureCodes = codesByName(exporter.tables.system("atgardsk.db"), "atgardtxt", "atgard");
    RenameListFromIni(exporter.settings, "åtgärd", codes.measureNames, codes.measureCodes);
}

void LoadDescriptionTables(CodeTables& codes) {
    constexpr int landUseCategory = 5, otherLand = 3;
    for (const HelpRegisters::Description& description : Library::instance().registers().descriptions()) {
        const int code = description.codes[codeSystem()];
        if (!codes.descriptions.contains(code))
            codes.descriptions.insert(code, description.text.trimmed());
        codes.descriptionLandUses[code] = description.category == landUseCategory ? description.landUse : otherLand;
    }
}

} // namespace

bool load_transactiontables(PcSkogExporter& exporter) {
    const LogScope scope(Library::instance().log(), QStringLiteral("load_transactiontables"));
    const CIni system(Paths::join(Paths::programFolder(), QStringLiteral("pcskogsys.x")));
    if (system.sections().isEmpty()) {
        exporter.AddExportError(QStringLiteral("pcskogsys.x tom eller saknas"));
        return false;
    }
    if (exporter.settings.sections().isEmpty()) {
        exporter.AddExportError(QStringLiteral("pcskogexport.ini tom eller saknas"));
        return false;
    }
    CodeTables& codes = exporter.codes;
    LoadSpeciesTables(exporter);
    LoadMeasureTables(exporter);
    LoadDescriptionTables(codes);
    RenameMapFromIni(system, "beskrivningskod", codes.descriptions);
    codes.measureTypes = sectionOf(exporter.settings, "alternativ");
    const auto natureClasses = sectionOf(exporter.settings, "naturklasser");
    for (auto one = natureClasses.begin(); one != natureClasses.end(); ++one)
        codes.natureClasses.insert(Text::digitsOf(one.key()).toInt(), *one);
    for (px::Table& table = exporter.tables.system("tslsetup.db"); !table.AtEnd(); table.NextRecord())
        codes.siteRanges[table.Field("SITSl").GetText()] = {table.Field("H100Min").GetInt(),
                                                            table.Field("H100Max").GetInt()};
    return true;
}

bool MapLandUse(PcSkogExporter& exporter) {
    const QMap<QString, int> theirs = codesByName(exporter.tables.system("agosetup.db"), "agotxt", "agok", false);
    if (theirs.isEmpty()) {
        exporter.AddExportError(QStringLiteral("Kunde inte läsa in pcSkogs ägoslagsregister"));
        return false;
    }
    const QString path = QString::fromUtf8(Library::instance().registerPath(int(CodeRegister::LANDUSE)));
    Register landUses;
    RegisterStatus status = landUses.open(path, Landuse::definition(), RegisterMode::ReadOnly);
    if (status == RegisterStatus::Ok)
        status = landUses.first();
    if (status != RegisterStatus::Ok) {
        exporter.AddExportError(QStringLiteral("Kunde inte läsa in GSYs ägoslagsregister. Felkod {0}"), {int(status)});
        return false;
    }
    const QMap<QString, QString> others = sectionOf(exporter.settings, "ägoslag");
    for (RegisterWalk walk(path, Landuse::definition()); walk.next();) {
        const Landuse& row = walk.row<Landuse>();
        const QString name = row.LANDUSE.text().trimmed(), other = others.value(name);
        const int derived = row.GRUPPKOD < 2 ? row.GRUPPKOD + 1 : row.GRUPPKOD + 2;
        if (!exporter.codes.landUses.contains(row.AGOSLAGSKOD))
            exporter.codes.landUses.insert(row.AGOSLAGSKOD, theirs.value(name, theirs.value(other, derived)));
    }
    log(QStringLiteral("{1} {0}st {2}"), {int(others.size()), "ägoslag", QStringList(others.values()).join(u';')});
    return true;
}

int SkiktCode(int layer) {
    static constexpr int codes[] = {0, 1, 3, 4, 4, 4};
    if (layer >= 0 && layer < int(std::size(codes)))
        return codes[layer];
    log(QStringLiteral("skikt out of range -- {0} [{1}]"), {layer, int(std::size(codes))});
    return 0;
}

int VegtypCode(int type) {
    static constexpr int codes[24] = {0, 85, 85, 80, 80, 50, 45, 40, 35, 30, 25, 20, 15, 10, 5, 80, 85};
    if (type >= 0 && type < int(std::size(codes)))
        return codes[type];
    log(QStringLiteral("vegtyp out of range -- {0} [{1}]"), {type, int(std::size(codes))});
    return 0;
}

QString NatureClassText(const PcSkogExporter& exporter, int natureClass) {
    return exporter.codes.natureClasses.value(natureClass);
}

QString SiteIndexText(const PcSkogExporter& exporter, const QString& h100) {
    if (h100.isEmpty() || h100 == QLatin1String("IMP"))
        return h100;
    QString text = h100;
    if (text[0] == u'S')
        text[0] = u'G';
    const int index = Numbers::leadingInt(QStringView(text).sliced(1));
    if (index == 0)
        return text;
    const auto [lowest, highest] = exporter.codes.siteRanges.value(text.left(1));
    return text[0] + QString::number(index <= lowest ? lowest : std::min(index, highest));
}
