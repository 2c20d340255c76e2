#include "plan/exchange/handheld/PPC.h"

#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/RunScope.h"
#include "plan/exchange/handheld/Handheld.h"
#include "plan/exchange/handheld/StandMerge.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFileInfo>
#include <QTemporaryDir>

namespace {

const QString stands = QStringLiteral("fastighet.xml"), support = QStringLiteral("support.xml"),
              mapList = QStringLiteral("kartor.lst"), here = QString();

QString sheetMasks(const QString& property) {
    const QString map = property.left(4);
    return map + QStringLiteral("0000;") + map + QStringLiteral("*.kar");
}

// Runs `work`; what it throws is told.
bool guarded(const char* name, const std::function<bool()>& work) {
    try {
        return work();
    } catch (const std::exception& error) {
        ShowError(
            QStringLiteral("%1 - Exception!\r\n%2").arg(QString::fromUtf8(name), QString::fromUtf8(error.what())));
        return false;
    }
}

// ---- out ----

// Files on a device that change together: without done() each old one comes back.
class Sending {
public:
    Sending(Handheld& device, const QString& folder) : device_(device), folder_(folder) {}
    ~Sending() {
        for (auto sent = sent_.rbegin(); sent != sent_.rend(); ++sent)
            if (sent->old.isEmpty())
                device_.removeFile(sent->folder, sent->name);
            else
                device_.send(sent->old, sent->folder, sent->name);
    }
    Sending(const Sending&) = delete;
    Sending& operator=(const Sending&) = delete;

    // The old file, fetched at the first call for it; empty when there was none. False when it cannot be fetched.
    bool keepOld(const QString& folder, const QString& name, QString& old) {
        old.clear();
        if (!device_.hasFile(folder, name))
            return true;
        old = old_.filePath(QString::number(kept_++));
        return device_.fetch(folder, name, old);
    }
    bool send(const QString& file, const QString& folder, const QString& name, const QString& old) {
        if (!old.isEmpty() && Files::readAll(old) == Files::readAll(file))
            return true;
        sent_.push_back({folder, name, old});
        return device_.send(file, folder, name);
    }
    bool send(const QString& file) {
        QString old;
        const QString name = Paths::nameOf(file);
        return keepOld(folder_, name, old) && send(file, folder_, name, old);
    }
    void done() { sent_.clear(); }

private:
    struct Sent {
        QString folder, name, old;
    };
    Handheld& device_;
    const QString folder_;
    const QTemporaryDir old_;
    std::vector<Sent> sent_;
    int kept_ = 0;
};

// The device's list of maps, "Ekbacken ; Ekbacken 1:4", gets the property's line, or another one in its place.
bool UpdateKartorLst(Sending& sending, const QString& property, const QString& title) {
    QString old;
    if (!sending.keepOld(here, mapList, old))
        return false;
    QStringList lines = old.isEmpty() ? QStringList() : Text::readLines(old).lines;
    const QString line = property + QStringLiteral(" ; ") + title.trimmed();
    const auto known = std::find_if(lines.begin(), lines.end(), [&](const QString& one) {
        return Text::sameText(one.section(u';', 0, 0).trimmed(), property);
    });
    if (known == lines.end())
        lines += line;
    else
        *known = line;
    const QTemporaryDir scratch;
    const QString changed = scratch.filePath(mapList);
    return Text::writeLines(changed, lines) && sending.send(changed, here, mapList, old);
}

// A day's work in the forest that nobody has fetched yet must not go unseen.
bool mayReplaceStands(Handheld& device, const QString& property) {
    const QTemporaryDir scratch;
    const QString path = scratch.filePath(stands);
    if (!device.hasFile(property, stands) || !device.fetch(property, stands, path))
        return true;
    const auto there = readFastighet(path, true);
    const auto isChanged = [](const HandheldStand& stand) { return stand.deleted || !stand.marks.empty(); };
    const auto changed = there ? std::count_if(there->stands.begin(), there->stands.end(), isChanged) : 0;
    return changed == 0 || messages().ask(QStringLiteral("I handdatorn är %1 bestånd ändrade som inte har hämtats "
                                                         "hit. Vill du ersätta dem med planens uppgifter?")
                                              .arg(changed)) == Answer::Yes;
}

// What the map window holds is stored, and shown again at the end.
struct SheetsStored {
    const bool done = standMap().releaseSheets();
    ~SheetsStored() {
        if (done)
            standMap().reloadSheets();
    }
};

// False when the user has stopped it or, after a message, a file cannot be sent.
bool CopyFilesToCe(Sending& sending, const QStringList& files) {
    LongRun run(QStringLiteral("Uppdaterar filer i handdatorn..."), files.size());
    for (const QString& file : files) {
        run.setText(Paths::nameOf(file) + QStringLiteral("..."));
        if (!run.step(0))
            return false;
        if (!sending.send(file)) {
            ShowError(QStringLiteral("%1 kan inte kopieras till handdatorn. Där är allt som förut.")
                          .arg(Paths::nameOf(file)));
            return false;
        }
        run.step();
    }
    return !run.cancelled();
}

bool exportTo(Handheld& device, TDataModule1& plan) {
    const TActProjPara& project = plan.project();
    const QString property = project.property.trimmed(), folder = FastighetsFil({}, project);
    if (!mayReplaceStands(device, property))
        return false;
    const SheetsStored sheets;
    if (!sheets.done)
        return false;
    const QTemporaryDir scratch;
    const QString standFile = scratch.filePath(stands), supportFile = scratch.filePath(support);
    {
        const RunScope scope(plan);
        LongRun run(QStringLiteral("Exporterar till %1...").arg(device.name));
        if (!FplXmlExport::writeForHandheld(supportFile, standFile, device.kind != Handheld::DesktopSync, plan, run))
            return false;
    }
    QStringList files = Paths::find(folder, sheetMasks(property) + QStringLiteral(";kart.ini;delblad.lst"));
    files << standFile << supportFile;
    const QString settings =
        Paths::join(Paths::programFolder(), QStringLiteral("ritvy.ube"), QStringLiteral("iahand.ins"));
    if (Paths::fileExists(settings))
        files << Paths::resolve(settings);
    else
        ShowError(QStringLiteral("Du saknar \"iahand.ins\" i ritvy.ube! Be om en kopia."));

    if (!device.makeFolder(property)) {
        ShowError(QStringLiteral("Mappen %1 kan inte skapas i handdatorn.").arg(property));
        return false;
    }
    Sending sending(device, property);
    if (!CopyFilesToCe(sending, files))
        return false;
    if (!UpdateKartorLst(sending, property, plan.TableFAST.field(u"DRIVENHET").asText())) {
        ShowWarning(QStringLiteral("Kunde inte uppdatera \"kartor.lst\" i handdatorn!"));
        return false;
    }
    sending.done();
    // The property's own: what has been drawn since is newer than they are.
    for (const QString& file : {standFile, supportFile})
        Files::copy(file, Paths::join(folder, Paths::nameOf(file)));
    ShowInfo(property + QStringLiteral(" ligger nu klar att använda i handdatorn."));
    return true;
}

// ---- back ----

// A folder in the property's, so that files can take their places from there. What a killed import left goes first.
class Fetched {
public:
    explicit Fetched(const QString& property) : folder_(Paths::join(property, QStringLiteral("Handdator~"))) {
        Files::emptyFolder(folder_);
    }
    ~Fetched() { Files::removeFolder(folder_); }
    Fetched(const Fetched&) = delete;
    Fetched& operator=(const Fetched&) = delete;
    QString file(const QString& name) const { return Paths::join(folder_, name); }

private:
    const QString folder_;
};

bool CopyFilesFromCe(Handheld& device, const QString& folder, const QStringList& names, const Fetched& to) {
    LongRun run(QStringLiteral("Hämtar filer från handdatorn..."), names.size());
    for (const QString& name : names) {
        run.setText(name + QStringLiteral("..."));
        if (!run.step(0))
            return false;
        if (!device.fetch(folder, name, to.file(name))) {
            ShowError(QStringLiteral("%1 kan inte hämtas från handdatorn. Inget är ändrat.").arg(name));
            return false;
        }
        run.step();
    }
    return !run.cancelled();
}

bool isSoundSheet(const QString& path) {
    const QByteArray bytes = Files::readAll(path).value_or(QByteArray());
    if (Paths::extensionOf(path).isEmpty()) {
        MapState map;
        return SheetIndex::read(bytes, map);
    }
    MapContents contents;
    QString error;
    ByteReader file(bytes);
    return KarFile::read(file, contents, error);
}

// Which of the fetched sheets take the place of the property's. What was drawn here since they went out is asked for.
QStringList sheetsToTake(const Fetched& fetched, const QStringList& names, const QString& folder) {
    const QFileInfo sent(Paths::resolve(Paths::join(folder, stands)));
    QStringList takes, newer, damaged;
    for (const QString& name : names) {
        const QString own = Paths::join(folder, name);
        if (Text::sameText(name, stands) || Files::readAll(own) == Files::readAll(fetched.file(name)))
            continue;
        const bool drawnHere = Paths::fileExists(own) &&
                               (!sent.exists() || QFileInfo(Paths::resolve(own)).lastModified() > sent.lastModified());
        (!isSoundSheet(fetched.file(name)) ? damaged : drawnHere ? newer : takes) += name;
    }
    if (!damaged.isEmpty())
        ShowWarning(QStringLiteral("Handdatorns kartblad är skadade och hämtas inte: %1.")
                        .arg(damaged.join(QStringLiteral(", "))));
    if (!newer.isEmpty() && messages().ask(QStringLiteral("Kartan har ändrats här sedan den skickades till handdatorn: "
                                                          "%1.\n\nVill du ersätta de bladen med handdatorns?")
                                               .arg(newer.join(QStringLiteral(", ")))) == Answer::Yes)
        takes += newer;
    return takes;
}

QString summary(const Merged& merged) {
    return QStringLiteral("%1 bestånd ändrade, %2 nya, %3 borttagna")
        .arg(merged.changed)
        .arg(merged.added)
        .arg(merged.deleted);
}

void tellProblems(const Merged& merged) {
    constexpr int shown = 12;
    if (merged.problems.isEmpty())
        return;
    QString text = merged.problems.mid(0, shown).join(QStringLiteral("\r\n"));
    if (merged.problems.size() > shown)
        text += QStringLiteral("\r\n... och %1 till").arg(merged.problems.size() - shown);
    for (const QString& problem : merged.problems)
        Log(problem);
    ShowError(text);
}

bool importFrom(Handheld& device, bool changesOnly, TDataModule1& plan) {
    const TActProjPara project = plan.project();
    const QString property = project.property.trimmed(), folder = FastighetsFil({}, project);
    const QStringList names = device.files(property, sheetMasks(property) + u';' + stands);
    if (!names.contains(stands, Qt::CaseInsensitive)) {
        ShowError(QStringLiteral("%1 finns inte i handdatorn.").arg(property));
        return false;
    }
    const Fetched fetched(folder);
    if (!CopyFilesFromCe(device, property, names, fetched))
        return false;
    QString error;
    const auto file = readFastighet(fetched.file(stands), changesOnly, &error);
    if (!file) {
        ShowError(QStringLiteral("Kunde inte läsa fastighetsuppgiftern...%1").arg(error));
        return false;
    }
    const QStringList sheets = sheetsToTake(fetched, names, folder);
    std::vector<Files::Lock> locks;
    for (const QString& sheet : sheets)
        if (!Paths::extensionOf(sheet).isEmpty())
            locks.push_back(MapKeys::lockSheet(Paths::resolve(Paths::join(folder, sheet))));

    const std::optional<Merged> merged = mergeStands(*file, plan);
    if (!merged) {
        messages().status(QStringLiteral("Avbrutet: inget bestånd har ändrats."));
        return false;
    }
    FileSwap swap(folder);
    for (const QString& sheet : sheets)
        swap.replace(Paths::join(folder, sheet), fetched.file(sheet));
    swap.commit();
    locks.clear();
    tellProblems(*merged);
    const QString own = Paths::join(folder, stands);
    if (!file->problem.isEmpty()) { // its marks stay on the device, for a second try
        Files::setTime(own, QDateTime::currentDateTime());
        ShowWarning(QStringLiteral("Felaktig XML i fastighet.xml\r\n%1\r\n\r\nBestånden före felet är inlästa. "
                                   "Handdatorns fil är kvar som den var.")
                        .arg(file->problem));
        messages().status(summary(*merged));
        return false;
    }
    if (!Files::writeAll(own, withoutMarks(*file, merged->passedOver), &error) || !device.send(own, property, stands)) {
        ShowWarning(QStringLiteral("Allt är inläst, men handdatorns fastighet.xml kan inte uppdateras: samma ändringar "
                                   "läses in en gång till nästa gång."));
        return false;
    }
    ShowInfo(QStringLiteral("Har läst in kartfilerna och uppdaterat beståndsuppgifter."));
    messages().status(summary(*merged));
    return true;
}

} // namespace

bool PPC::Export(Handheld& device, TDataModule1& plan) {
    return guarded("PPC.Export",
                   [&] { return mayLeaveCurrentStand() && device.FindDeviceFolders() && exportTo(device, plan); });
}

bool PPC::Import(Handheld& device, bool changesOnly, TDataModule1& plan) {
    return guarded("PPC.Import", [&] {
        return mayLeaveCurrentStand() && device.FindDeviceFolders() && standMap().close() &&
               importFrom(device, changesOnly, plan);
    });
}
