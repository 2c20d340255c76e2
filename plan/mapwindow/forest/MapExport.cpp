#include "plan/mapwindow/forest/MapExport.h"

#include "common/records/Avd.h"
#include "maplib/definitions/Extracts.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "plan/exchange/text/TextExp.h"
#include "plan/mapwindow/bridge/SheetsAside.h"
#include "plan/mapwindow/bridge/mapinfoexport.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/forest/OutsideDbf.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <QFileInfo>
#include <QProcess>
#include <QScopeGuard>
#include <QSettings>

namespace MapExport {

namespace {

const QString section = QStringLiteral("1"); // the extract that "Enbart utsnitt" means

QString scriptOf(Kind kind) {
    static constexpr const char* scripts[] = {"E_Arcview.ins",     "E_Mapinfo.ins",
                                              "E_Landinfo.ins",    "E_Lots.ins",
                                              "E_PocketGIS.ins",   "E_Landinfo_Forest.ins",
                                              "E_Timbertrack.ins", "",
                                              "E_Garmin.ins",      "E_GarminFriluftskarta.ins"};
    return QString::fromLatin1(scripts[kind]);
}

bool programIsThere() {
    return Paths::fileExists(Paths::sideProgram(QStringLiteral("rivycmd")));
}

// The extract that the user has stored; else the section that was given, or is shown, has the name for this job only.
class SectionExtract {
public:
    SectionExtract() {
        there_ = FrmUtsni::FindUtsnitt(section).has_value();
        const TVIEWFORM* map = ViewMain::window();
        if (there_ || !map || !map->mapPresent())
            return;
        const Box shown = map->drawingArea();
        const std::optional<Box> given = RivWUtil::ClipRectangle();
        if (given || shown != map->sheetExtent()) {
            file_ = Paths::join(ProjUtil::MapFolder(), FrmUtsni::listName);
            before_ = Files::readAll(file_);
            FrmUtsni::SaveUtsnitt(section, given.value_or(shown));
            there_ = given_ = true;
        }
    }
    ~SectionExtract() {
        if (given_ && before_)
            Files::writeAll(file_, *before_);
        else if (given_)
            Files::remove(file_);
    }
    SectionExtract(const SectionExtract&) = delete;
    SectionExtract& operator=(const SectionExtract&) = delete;
    explicit operator bool() const { return there_; }

private:
    bool there_ = false, given_ = false;
    QString file_;
    std::optional<QByteArray> before_;
};

// MapInfo and its tool programs are looked for where MapInfo says that it is.
void StartMapInfo(const QString& tool) {
    const QString program = Paths::join(Paths::programFolder(), tool);
    if (!Paths::isPlainName(tool) || !Paths::fileExists(program) ||
        messages().ask(QStringLiteral("Starta MapInfo och skapa TAB-filer?")) != Answer::Yes)
        return;
    const QSettings installed(QStringLiteral("HKEY_LOCAL_MACHINE\\Software\\Mapinfo\\Mapinfo\\Professional"),
                              QSettings::NativeFormat);
    const QString folder = installed.value(QStringLiteral("ProgramDirectory")).toString();
    if (folder.isEmpty() || !QProcess::startDetached(Paths::join(folder, QStringLiteral("Mapinfow.exe")),
                                                     {QStringLiteral("-nosplash"), program}))
        ShowError(QStringLiteral("Hittade inte programfilen för Mapinfo."));
}

// The stands' figures beside the areas: each outside system has a table of its own.
void addStandData(Kind kind, const QString& folder, TDataModule1& plan) {
    const auto there = [&](const char* name) {
        const QString path = Paths::resolve(Paths::join(folder, QString::fromLatin1(name)));
        return Paths::fileExists(path) ? path : QString();
    };
    if (const QString table = there("Ytor.dbf"); !table.isEmpty())
        TfrmTextExport::ExportArcViewAttributes(table, plan);
    const bool mapped = kind == LandinfoForest || kind == Timbertrack;
    if (const QString table = there(mapped ? "stand.mid" : "avd.mid"); !table.isEmpty())
        mapped ? TfrmTextExport::ReadFieldNameMap(table, plan) : TfrmTextExport::ExportMapInfoAttributes(table, plan);
}

void MapInfoPostStep(Kind kind, const QString& folder, TDataModule1& plan) {
    if (kind == Shape &&
        messages().ask(QStringLiteral("Ska filerna göras om till dBase-filer för utomstående mottagare "
                                      "(ytor, symboler och linjer)?")) == Answer::Yes) {
        OutsideDbf::exportTo(folder, plan);
        ShowInfo(QStringLiteral("Exporten till dBase-filer är klar."));
        return;
    }
    addStandData(kind, folder, plan);
    static const struct {
        Kind kind;
        const char *key, *tool;
    } tools[] = {{Mapinfo, "mapinfo", "gsy.mbx"},
                 {Landinfo, "landinfo", "gsy_li.mbx"},
                 {Lots, "lots", "gsy_lots.mbx"},
                 {LandinfoForest, "landinfo_forest", "gsy_li2.mbx"},
                 {Timbertrack, "timbertrack", "gsy_TT.mbx"}};
    const CIni ini(Paths::join(Paths::programFolder(), QStringLiteral("mbx.ini")));
    for (const auto& tool : tools)
        if (tool.kind == kind)
            StartMapInfo(
                ini.value(QStringLiteral("path"), QString::fromLatin1(tool.key), QString::fromLatin1(tool.tool)));
}

// Registers, sheets, settings: nothing that an export would ever write over.
bool holdsOurs(const QString& folder) {
    return !Paths::find(folder, QStringLiteral("*.btr;*.KAR;*.INS;*.INI;*.LST;RIVDEF.DAT;*.so;*.exe")).isEmpty() ||
           Paths::folderExists(Paths::join(folder, ProjUtil::settingsFolder));
}

} // namespace

bool canExport(Kind kind) {
    return programIsThere() && (kind == Mapinfo || rivysupport::InsFileExists(scriptOf(kind)));
}

QString TargetFolder(const QStringList& script, const TActProjPara& property) {
    for (const QString& line : script) {
        qsizetype at = 0;
        while (const auto key = CmdPUtil::NextKey(at, line)) {
            if (*key != QLatin1String("UTKAT"))
                continue;
            QString folder = CmdPUtil::NextToken(at, line).value_or(QString()).trimmed();
            folder.replace(QStringLiteral("%ACTPROJKAT%"), property.projectFolder, Qt::CaseInsensitive);
            folder.replace(QStringLiteral("%ACTBASKAT%"), property.property, Qt::CaseInsensitive);
            folder.replace(QStringLiteral("%BASKAT%"), property.property, Qt::CaseInsensitive);
            return folder.isEmpty() ? folder : Paths::resolve(folder);
        }
    }
    return {};
}

bool ClearDestinationDirectory(const QString& given, const TActProjPara& property) {
    const auto real = [](const QString& path) { // a project from elsewhere may have links in it
        const QString found = QFileInfo(path).canonicalFilePath();
        return found.isEmpty() ? path : found;
    };
    const QString folder = real(given), project = real(Paths::resolve(property.projectFolder));
    const auto around = [&](const QString& inner) { return (inner + u'/').startsWith(folder + u'/'); };
    if (folder.isEmpty() || around(project) || around(real(Paths::programFolder())) || holdsOurs(folder)) {
        ShowError(
            QStringLiteral("Exportens mapp \"%1\" töms inte: den innehåller annat än exporterade filer.").arg(folder));
        return false;
    }
    if (!folder.startsWith(project + u'/') && Paths::folderExists(folder) &&
        !Paths::find(folder, QStringLiteral("*")).isEmpty() &&
        messages().ask(QStringLiteral("Mappen %1 ligger utanför projektet. Får filerna i den tas bort?").arg(folder)) !=
            Answer::Yes)
        return false;
    if (Files::emptyFolder(folder))
        return true;
    ShowError(QStringLiteral("Mappen %1 kan inte tömmas.").arg(folder));
    return false;
}

QStringList withClip(QStringList script, const QString& clip) {
    const QString key = QStringLiteral("KapRekt:");
    for (QString& line : script) {
        const qsizetype at = line.indexOf(key, 0, Qt::CaseInsensitive);
        if (at < 0 || line.startsWith(u'#') || line.left(at).count(u'\'') % 2)
            continue;
        const qsizetype value = at + key.size();
        qsizetype next = value, end = line.size();
        if (const auto following = CmdPUtil::NextKey(next, line))
            end = line.lastIndexOf(*following + u':', next, Qt::CaseInsensitive);
        line = line.left(value) + u' ' + clip + (end < line.size() ? u' ' + line.mid(end) : QString());
        break;
    }
    return script;
}

bool WriteAttributeData(TDataModule1& plan) {
    QStringList lines{QStringLiteral("H100;;S;3;0"), QStringLiteral("Volym;0;F;5;0"), QStringLiteral("Ålder;0;I;3;0"),
                      QStringLiteral("MKL;;S;2;0"),  QStringLiteral("HKL;;S;2;0"),    QStringLiteral("DATA:")};
    const Field& aim = plan.TableAVD.field(u"MALKLASS");
    for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        const Avd& stand = walk.row<Avd>();
        lines += StandKey::ofRecord(walk.record()).text() + u'=' +
                 QStringList{stand.H100.text().trimmed(), Numbers::formatGeneral(double(stand.VOLHA)),
                             QString::number(stand.ALDER), aim.displayText(walk.record()).trimmed(),
                             stand.HKL.text().trimmed()}
                     .join(u'\t');
    }
    QString error;
    const QString path = FastighetsFil(QStringLiteral("garmin.dat"), plan.project());
    if (Text::writeLines(path, lines, Text::CodePage::Ansi1252, &error))
        return true;
    ShowError(QStringLiteral("%1 kan inte sparas: %2").arg(path, error));
    return false;
}

void ExportFromRIVY(Kind kind, TDataModule1& plan) {
    const TActProjPara property = plan.project();
    bool sectionOnly = false;
    const bool family = kind == Mapinfo;
    if (family) {
        const auto target = mapinfoexport::AskExportTarget();
        if (!target)
            return;
        kind = Kind(target->number);
        sectionOnly = target->sectionOnly;
    }
    std::optional<SectionExtract> extract(std::in_place);
    if (sectionOnly && !*extract) {
        ShowError(QStringLiteral("Det finns inget utsnitt. Ange ett utsnitt i kartan först."));
        return;
    }
    std::optional<SheetsAside> aside(std::in_place);
    if (!*aside)
        return;
    const QString path = Paths::join(Paths::programFolder(), ProjUtil::settingsFolder, scriptOf(kind));
    const Text::Lines script = CmdPUtil::ReadSettings(path);
    if (!script.ok) {
        ShowError(QStringLiteral("%1 kan inte läsas: %2").arg(path, script.error));
        return;
    }
    if (family)
        if (const QStringList clipped =
                withClip(script.lines, sectionOnly ? QStringLiteral("E '%1'").arg(section) : QStringLiteral("U"));
            clipped != script.lines)
            Text::writeLines(path, clipped);
    const QString folder = TargetFolder(script.lines, property);
    Log(QStringLiteral("ClearDestinationDirectory - loadfromfile \"%1\"").arg(path));
    const QString properties = Paths::join(property.projectFolder, QStringLiteral("FASTIG.LST")),
                  sheets = FastighetsFil(QStringLiteral("delblad.lst"), property);
    if (!WriteAttributeData(plan) || !ClearDestinationDirectory(folder, property))
        return;
    if (Paths::fileExists(properties))
        Files::copy(properties, Paths::join(property.projectFolder, QStringLiteral("KARTOR.LST")));
    if (!Paths::fileExists(sheets))
        Text::writeLines(sheets, {QStringLiteral("0101")});
    if (!rivysupport::RunScript(scriptOf(kind), {}, property))
        return;
    extract.reset();
    aside.reset(); // the map is there while the user is asked
    if (TVIEWFORM* map = ViewMain::window())
        map->setStatus(1, QStringLiteral("Exporten är klar: %1").arg(folder));
    MapInfoPostStep(kind, folder, plan);
}

} // namespace MapExport
