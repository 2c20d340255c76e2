#include "rivycmd/tools/BatcHant.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/base/Xml.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/tools/SymbolImport.h"

using KommTolk::ReportError;
using KommTolk::Say;

namespace {

const QString name = QStringLiteral("PreArcImport");

QString settingsFile(const QString& kind) {
    return Paths::join(ProjUtil::ActiveProject().projectFolder, ProjUtil::settingsFolder,
                       kind + name + QStringLiteral(".INS"));
}

// "road,101" becomes code 1 of symbol 101. Nothing after a report.
std::optional<std::vector<int>> writeCodeList(const QString& file) {
    const QString path = Paths::resolve(file);
    if (!Paths::fileExists(path)) {
        ReportError(file + QStringLiteral(" does not exists"));
        return std::nullopt;
    }
    constexpr int most = 997, highestSymbol = 32767;
    QStringList lines{QStringLiteral(";Auto created by the function PRE_ARC_IMPORT"),
                      QStringLiteral(";from the file ") + file,
                      {},
                      QStringLiteral("T0   0"),
                      QStringLiteral("L0   0")};
    std::vector<int> symbols{0};
    const Text::Lines given = Text::readLines(path);
    for (const QString& line : given.lines) {
        const QString title = line.section(u',', 0, 0).trimmed();
        const auto symbol = Numbers::parseInt(line.section(u',', 1).trimmed());
        if (title.isEmpty() || !symbol)
            continue;
        const int code = int(symbols.size());
        if (code > most) {
            ReportError(QStringLiteral("Too many numbers in ") + file);
            return std::nullopt;
        }
        const bool fits = Codes::valid(ObjectType::Line, code) && *symbol >= 0 && *symbol <= highestSymbol;
        symbols.push_back(fits ? int(*symbol) : -1);
        if (fits)
            lines << QStringLiteral("L%1 ").arg(code).leftJustified(6) + (title + u' ').leftJustified(13) + u';' +
                         QString::number(*symbol);
        else
            Say(QStringLiteral("OBS! error: %1 ryms inte").arg(line));
    }
    if (!given.ok || !Text::writeLines(settingsFile(QStringLiteral("Sd")), lines)) {
        ReportError(QStringLiteral("Create SdPreArcImport.INS"));
        return std::nullopt;
    }
    Say(QStringLiteral("%1 codes saved in SdPreArcImport.INS").arg(symbols.size()));
    return symbols;
}

} // namespace

bool BatcHant::PreArcImport(const QString& codeList, const QString& symbolFile, const QString& shapeUnits) {
    const auto units = Numbers::parse(QString(shapeUnits).replace(u',', u'.'));
    if (!units || *units < 1e-7) {
        ReportError(QStringLiteral("UnitInShape ") + shapeUnits);
        return false;
    }
    Say(QStringLiteral("Units in shapefile=") + shapeUnits);
    auto symbols = writeCodeList(codeList);
    if (!symbols)
        return false;
    QString problem;
    const auto document = Xml::load(Paths::resolve(symbolFile), &problem);
    const pugi::xml_node root = document ? document->child("cps_symbolconverter") : pugi::xml_node();
    if (!root) {
        ReportError(QStringLiteral("Read file %1 %2").arg(symbolFile, problem).trimmed());
        return false;
    }
    TManerListor set;
    SymbolImport(std::move(*symbols), *units, Say).read(root, set);
    LagraMan::RebuildLevelTables(set);
    return LagraMan::WriteManer(settingsFile(QStringLiteral("M_")), set);
}

QString BatcHant::CreateArcViewTema(const QString& templateFolder, const QString& exportFolder, const QString& theme) {
    // The name may hold a dot, but it must stay in its folder.
    const bool plain =
        !theme.isEmpty() && !theme.contains(u'/') && !theme.contains(u'\\') && !theme.contains(QStringLiteral(".."));
    if (!plain || !Paths::fileExists(Paths::join(exportFolder, theme + QStringLiteral(".shp"))))
        return QStringLiteral("Kartan saknade temat");
    const QString model = Paths::join(templateFolder, theme + QStringLiteral(".odb"));
    if (!Paths::fileExists(model))
        return QStringLiteral("Filen \"%1\" saknades").arg(model);
    Text::Lines file = Text::readLines(Paths::resolve(model));
    for (QString& line : file.lines)
        line.replace(QStringLiteral("%UTKAT%"), exportFolder.toLower(), Qt::CaseInsensitive);
    const QString made = Paths::join(exportFolder, QStringLiteral("ExtThm.odb"));
    return file.ok && Text::writeLines(Paths::resolve(made), file.lines)
               ? QString()
               : QStringLiteral("Kunde ej skapa filen \"%1\"").arg(made);
}
