#include "plan/mapwindow/bridge/rivysupport.h"

#include "maplib/definitions/RivDef.h"
#include "maplib/project/ProjUtil.h"
#include "plan/mapwindow/bridge/ImpExpMap.h"
#include "plan/mapwindow/bridge/SheetsAside.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QTemporaryFile>

namespace rivysupport {

namespace {

const QString createMap = QStringLiteral("K_KVKARTA.INS"), mapTemplate = QStringLiteral("KV_MALL"),
              definitions = QStringLiteral("RIVDEF.DAT");

QString inProgramFolder(const QString& name) {
    return Paths::join(Paths::programFolder(), name);
}

// A line each, as many as a box has room for; the log has them all.
QString listed(const QString& first, const QStringList& others) {
    constexpr qsizetype most = 12;
    QString text = (QStringList{first} + others.first(std::min(others.size(), most))).join(QStringLiteral("\r\n"));
    if (others.size() > most)
        text += QStringLiteral("\r\n... och %1 rader till.").arg(others.size() - most);
    return text;
}

bool show(const MapJob::Result& result) {
    for (const QString& line : result.page)
        Log(line);
    if (result.stopped)
        return false;
    if (!result.done()) {
        const QString fault = result.fault();
        ShowError(listed(fault.isEmpty() ? QStringLiteral("Kartjobbet misslyckades (kod %1).").arg(result.code) : fault,
                         result.warnings()));
    } else if (result.code != 0) {
        const QStringList warnings = result.warnings();
        ShowWarning(warnings.isEmpty() ? QStringLiteral("Kartjobbet är klart, med varningar.")
                                       : listed(warnings.first(), warnings.mid(1)));
    }
    return result.done();
}

} // namespace

bool InsFileExists(const QString& script) {
    return Paths::isPlainName(script) &&
           Paths::fileExists(Paths::join(Paths::programFolder(), ProjUtil::settingsFolder, script));
}

bool RunScript(const QString& script, const QString& parameters, const TActProjPara& property) {
    ImpExpMap map(script, property, parameters);
    if (map.showsInfo())
        ShowInfo(map.SystemInfoLine());
    const bool answered = map.ask();
    QString error;
    if (!Text::writeLines(map.BatFileName(), map.batch(), Text::CodePage::Ansi1252, &error)) {
        ShowError(QStringLiteral("%1 kan inte skrivas: %2").arg(map.BatFileName(), error));
        return false;
    }
    if (!answered)
        return false;
    if (!map.hasCommands()) {
        ShowError(
            QStringLiteral("Avsnittet [%1] saknas i %2.").arg(script, inProgramFolder(QStringLiteral("impexp.map"))));
        return false;
    }
    const QString project = Paths::join(property.projectFolder, definitions);
    if (const auto bytes = Files::readAll(project); !bytes || !RivDefFile::read(*bytes)) {
        ShowError(QStringLiteral("Filen %1 saknas eller kan inte läsas.").arg(project));
        return false;
    }
    // Another window may open its map before the job is done, so the job has a start file of its own.
    const QString name = script == createMap ? mapTemplate : property.property;
    QTemporaryFile start(inProgramFolder(QStringLiteral("RIVYSTAR.XXXXXX")));
    if (!WriteStartIni(name, property) || !start.open() || !WriteStartIni(name, property, start.fileName()))
        return false;
    const SheetsAside aside;
    if (!aside)
        return false;
    SetDefDatFolder(inProgramFolder(definitions), Paths::programFolder());
    return show(
        MapJob().run(map.commands(), Paths::programFolder(),
                     script == createMap ? QStringLiteral("Skapar karta...") : QStringLiteral("Kartjobb pågår..."),
                     start.fileName()));
}

bool RunImportScript(const QString& script, const TActProjPara& property) {
    if (InsFileExists(script))
        return RunScript(script, {}, property);
    ShowError(
        QStringLiteral("Hittade inte %1").arg(Paths::join(Paths::programFolder(), ProjUtil::settingsFolder, script)));
    return false;
}

bool WriteStartIni(const QString& mapName, const TActProjPara& property, const QString& file) {
    // An installation that is copied or moved works in its own folders.
    const auto seen = [](const QString& folder) { return ProjUtil::FolderSeenFrom(Paths::programFolder(), folder); };
    const QString path = file.isEmpty() ? inProgramFolder(QStringLiteral("RIVYSTAR.INI")) : file,
                  project = seen(property.projectFolder);
    QString error;
    if (Text::writeLines(path,
                         {QStringLiteral("ScreenStartPara=-10 4 1920 1128 314 510 1081 F T"),
                          seen(Paths::programFolder()) + u';' + project,
                          project + u'=' + (mapName.isEmpty() ? mapTemplate : mapName) + u';' +
                              (property.sheet.isEmpty() ? QStringLiteral("0101") : property.sheet)},
                         Text::CodePage::Ansi1252, &error))
        return true;
    ShowError(QStringLiteral("%1 kan inte skrivas: %2").arg(path, error));
    return false;
}

bool SetDefDatFolder(const QString& file, const QString& folder) {
    const auto bytes = Files::readAll(file);
    if (!bytes || bytes->isEmpty())
        return false;
    ByteReader in(*bytes);
    const auto readList = [&] {
        std::vector<QByteArray> list;
        for (int left = in.u16(); left > 0 && !in.failed(); --left)
            list.push_back(in.bytes(in.u8()).toByteArray());
        return list;
    };
    const bool known = in.u16() == 0 && readList().size() == 10;
    const qsizetype second = in.position();
    std::vector<QByteArray> projects = readList();
    if (!known || in.failed())
        return false;

    const QString here = Paths::folderOf(Paths::resolve(file)).chopped(1);
    const auto names = [&](size_t i) {
        return ProjUtil::SameFolder(ProjUtil::FolderFrom(here, Text::decode(projects[i])), folder);
    };
    if (!projects.empty() && names(0) && (projects.size() < 2 || names(1)))
        return true;
    const QByteArray name = Text::encode(folder);
    if (name.size() > 255)
        return false;
    if (projects.empty())
        projects.emplace_back();
    projects[0] = name;
    if (projects.size() > 1)
        projects[1] = name;
    ByteWriter out;
    out.bytes(QByteArrayView(*bytes).first(second));
    out.u16(int(projects.size()));
    for (const QByteArray& project : projects) {
        out.u8(int(project.size()));
        out.bytes(project);
    }
    out.bytes(QByteArrayView(*bytes).sliced(in.position()));
    return Files::copy(file, Paths::withExtension(file, QStringLiteral(".bak"))) && Files::writeAll(file, out.data());
}

} // namespace rivysupport
