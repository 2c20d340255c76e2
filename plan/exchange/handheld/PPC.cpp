#include "plan/exchange/handheld/PPC.h"

#include "common/records/Fast.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NumberHistory.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/handheld/DeviceNames.h"
#include "plan/exchange/handheld/Sending.h"
#include "plan/exchange/handheld/SheetStamps.h"
#include "plan/exchange/handheld/StandMerge.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Links.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

// The stands go there twice: as what is changed there, and as they left.
const QString stands = QStringLiteral("fastighet.xml"), sentStands = QStringLiteral("skickad.xml"),
              support = QStringLiteral("support.xml"), mapList = QStringLiteral("kartor.lst"),
              fetchedFolder = QStringLiteral("Handdator~"), here = QString();

QString sheetMasks(const QString& property) {
    const QString map = property.left(4);
    return map + QStringLiteral("0000;") + map + QStringLiteral("*.kar");
}

// One planner at a time: what the user is asked holds until the end, and what is sent is of one moment.
Files::Lock alone(const TActProjPara& project) {
    const QString name = FastighetsFil(fetchedFolder + QStringLiteral(".LCK"), project);
    Files::Lock lock;
    if (lock.take(name, Files::Lock::fromAnybody) == Files::Lock::State::HeldByOther)
        throw FileError(
            QStringLiteral("%1 skickar till eller hämtar från en handdator just nu.").arg(Files::Lock::whoHas(name)));
    return lock;
}

// Runs `work`; what it throws is told, and what has changed by then, which `work` keeps in `outcome`.
bool guarded(const char* name, const std::function<bool(QString& outcome)>& work) {
    QString outcome;
    try {
        return work(outcome);
    } catch (const std::exception& error) {
        ShowError(QStringLiteral("%1 - Exception!\r\n%2\r\n%3")
                      .arg(QString::fromUtf8(name), QString::fromUtf8(error.what()), outcome)
                      .trimmed());
        return false;
    }
}

// ---- out ----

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

// What was changed on the device in stands and has not been fetched, in words.
QStringList changedStands(Handheld& device, const QString& property) {
    const QTemporaryDir scratch;
    const QString path = scratch.filePath(stands);
    if (!device.hasFile(property, stands) || !device.fetch(property, stands, path))
        return {};
    const auto there = readFastighet(path, true);
    if (!there)
        return {};
    QStringList changed;
    const auto isChanged = [](const HandheldStand& stand) { return stand.deleted || !stand.marks.empty(); };
    if (const auto count = std::count_if(there->stands.begin(), there->stands.end(), isChanged))
        changed += QStringLiteral("%1 bestånd").arg(count);
    if (!there->problem.isEmpty()) // what stands behind the fault may be changed
        changed += QStringLiteral("en skadad fastighet.xml");
    return changed;
}

// When the property's sheets were like the device's: that of its fastighet.xml.
QDateTime sheetsSent(const QString& folder) {
    const QFileInfo sent(Paths::resolve(Paths::join(folder, stands)));
    return sent.exists() ? sent.lastModified() : QDateTime::fromSecsSinceEpoch(0);
}

bool isDrawnSince(const QDateTime& sent, const QString& sheet) {
    const QFileInfo file(Paths::resolve(sheet));
    return file.exists() && file.lastModified() > sent;
}

// Sheets that were drawn on there since they were like the property's. Without stamps, clocks have to tell.
QStringList changedSheets(Handheld& device, const QString& property, const QString& folder) {
    constexpr int slack = 60; // seconds between two clocks
    const QDateTime sent = sheetsSent(folder);
    const SheetStamps known = SheetStamps::on(device, property);
    const QTemporaryDir scratch;
    QStringList changed;
    for (const DeviceStore::Entry& entry : device.list(property)) {
        const QString own = Paths::join(folder, entry.name), there = scratch.filePath(entry.name);
        const QString last = known.stamp(entry.name);
        if (Text::wildcardMatch(property.left(4) + QStringLiteral("*.kar"), entry.name, Qt::CaseInsensitive) &&
            (!last.isEmpty() || entry.written > sent.addSecs(slack) || !isDrawnSince(sent, own)) &&
            device.fetch(property, entry.name, there))
            if (const QString now = SheetStamps::of(there); now != SheetStamps::of(own) && now != last)
                changed += entry.name;
    }
    return changed;
}

// The folder that the device's property came from, if it is another one that is still there: that of another property
// with this name, or of a copy.
QString otherOrigin(const SheetStamps& known, const QString& folder) {
    const QFileInfo from(Paths::resolve(known.stamp(SheetStamps::origin)));
    return from.isDir() && from != QFileInfo(Paths::resolve(folder)) ? from.filePath() : QString();
}

// A day's work in the forest must not go unseen.
bool mayReplace(Handheld& device, const QString& property, const QString& folder) {
    const QStringList work = changedStands(device, property) + changedSheets(device, property, folder);
    return work.isEmpty() ||
           messages().ask(
               QStringLiteral("I handdatorn finns ändringar som inte har hämtats hit: %1.\n\nVill du ersätta "
                              "dem med planens uppgifter?")
                   .arg(work.join(QStringLiteral(", ")))) == Answer::Yes;
}

// A set is whole when its list of stamps is there; devices that an older version has filled have none either.
bool hasHalfSet(Handheld& device, const QString& property) {
    return device.hasFile(property, stands) && !device.hasFile(property, SheetStamps::fileName);
}

// What a killed sending has left of files that had no name yet.
void removeLeftovers(Handheld& device, const QString& folder) {
    for (const QString& file : device.files(folder, QStringLiteral("*.$$$;*.$$$") + Files::unfinished))
        device.removeFile(folder, file);
}

// What the map window holds is stored, and shown again at the end.
struct SheetsStored {
    const bool done = standMap().releaseSheets(true);
    ~SheetsStored() {
        if (done)
            standMap().reloadSheets();
    }
};

// The property's map, and how the handheld shows its attributes.
QStringList mapFiles(const QString& property, const QString& folder) {
    QStringList files = Paths::find(folder, sheetMasks(property) + QStringLiteral(";kart.ini;delblad.lst"));
    const QString settings =
        Paths::join(Paths::programFolder(), QStringLiteral("ritvy.ube"), QStringLiteral("iahand.ins"));
    if (Paths::fileExists(settings))
        files << Paths::resolve(settings);
    else
        ShowError(QStringLiteral("Du saknar \"iahand.ins\" i ritvy.ube! Be om en kopia."));
    return files;
}

bool exportTo(Handheld& device, TDataModule1& plan) {
    const TActProjPara& project = plan.project();
    const QString property = project.property.trimmed(), folder = FastighetsFil({}, project);
    const Files::Lock onlyOne = alone(project);
    if (const QString other = otherOrigin(SheetStamps::on(device, property), folder);
        !other.isEmpty() &&
        messages().ask(QStringLiteral("I handdatorn finns redan %1 från en annan mapp, %2. Det kan vara en annan "
                                      "fastighet.\n\nVill du ersätta den?")
                           .arg(property, other)) != Answer::Yes)
        return false;
    if (!mayReplace(device, property, folder))
        return false;
    const SheetsStored sheets;
    if (!sheets.done)
        return false;
    const QTemporaryDir scratch;
    const QString standFile = scratch.filePath(stands), supportFile = scratch.filePath(support),
                  sentFile = scratch.filePath(sentStands), stampFile = scratch.filePath(SheetStamps::fileName);
    {
        const RunScope scope(plan);
        LongRun run(QStringLiteral("Exporterar till %1...").arg(device.name));
        if (!FplXmlExport::writeForHandheld(supportFile, standFile, device.kind != Handheld::DesktopSync, plan, run))
            return false;
    }
    if (!device.makeFolder(property)) {
        ShowError(QStringLiteral("Mappen %1 kan inte skapas i handdatorn. Kontrollera att den är ansluten och har "
                                 "plats.")
                      .arg(property));
        return false;
    }
    removeLeftovers(device, here);
    removeLeftovers(device, property);
    const bool wasHalf = hasHalfSet(device, property);
    SheetStamps stamps;
    for (const QString& file : Paths::find(folder, sheetMasks(property)) + QStringList(standFile))
        stamps.set(Paths::nameOf(file), SheetStamps::of(file));
    stamps.set(SheetStamps::numbers, QString::number(NumberHistory::changes(project)));
    stamps.set(SheetStamps::origin, folder);
    DeviceNames::noteLeftOut(plan.TableAVD, stamps);
    Sending sending(device, property);
    if (!stamps.write(stampFile) || !Files::copy(standFile, sentFile) || !sending.remove(SheetStamps::fileName) ||
        !sending.send(mapFiles(property, folder) + QStringList{sentFile, standFile, supportFile}))
        return false;
    if (!UpdateKartorLst(sending, property, plan.TableFAST.field(u"DRIVENHET").asText())) {
        ShowWarning(QStringLiteral("Kunde inte uppdatera \"kartor.lst\" i handdatorn!"));
        return false;
    }
    if (!sending.send({stampFile}))
        return false;
    sending.done();
    // The property's own: what has been drawn since is newer than they are.
    QString error;
    for (const QString& file : {standFile, supportFile})
        if (error.isEmpty())
            Files::copy(file, Paths::join(folder, Paths::nameOf(file)), &error);
    QString text = property + QStringLiteral(" ligger nu klar att använda i handdatorn.");
    if (plan.TableAVD.isFiltered())
        text += QStringLiteral(" %1 av %2 bestånd (urvalet).").arg(AntalBestand(plan)).arg(plan.AvdAntal());
    if (wasHalf)
        text += QStringLiteral("\n\nEn tidigare sändning dit kan ha blivit avbruten. Nu är allt på plats.");
    if (!error.isEmpty())
        ShowWarning(
            QStringLiteral("%1\n\nEn kopia av det som skickades kan inte sparas i %2: %3.").arg(text, folder, error));
    else
        ShowInfo(text);
    return true;
}

// ---- back ----

// A folder in the property's, so that files can take their places from there. What a killed import left goes first.
class Fetched {
public:
    explicit Fetched(const QString& property) : folder_(Paths::join(property, fetchedFolder)) {
        Links::clear(folder_);
        if (!Files::emptyFolder(folder_))
            throw FileError(QStringLiteral("Mappen %1 kan inte skrivas.").arg(property));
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
            ShowError(QStringLiteral("%1 kan inte hämtas från handdatorn. Inget är ändrat. Anslut den och gör om det.")
                          .arg(name));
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

struct Sheets {
    QStringList takes = {};                // the device's, in place of the property's
    QStringList keeps = {};                // the property's own: what was drawn on the device is still only there
    SheetStamps known = {};                // from when both had the same
    std::map<QString, QString> there = {}; // stamps of the device's
};

// A sheet that nobody drew on there stays as it is here. Where it was drawn on here, too, the user is asked.
Sheets chooseSheets(const Fetched& fetched, const QStringList& names, const QString& folder, const SheetStamps& known) {
    const QDateTime sent = sheetsSent(folder);
    Sheets sheets{.known = known};
    QStringList newer, damaged;
    for (const QString& name : names) {
        if (Text::sameText(name, stands))
            continue;
        const QString own = Paths::join(folder, name), last = known.stamp(name), now = SheetStamps::of(own),
                      there = sheets.there[name] = SheetStamps::of(fetched.file(name));
        if (there == now || (there == last && !now.isEmpty()))
            continue;
        const bool drawnHere = isDrawnSince(sent, own) || (!last.isEmpty() && !now.isEmpty() && now != last);
        (!isSoundSheet(fetched.file(name)) ? damaged : drawnHere ? newer : sheets.takes) += name;
    }
    if (!damaged.isEmpty())
        ShowWarning(QStringLiteral("Handdatorns kartblad är skadade och hämtas inte: %1.")
                        .arg(damaged.join(QStringLiteral(", "))));
    if (newer.isEmpty() || messages().ask(QStringLiteral("Kartan har ändrats här sedan den skickades till handdatorn: "
                                                         "%1.\n\nVill du ersätta de bladen med handdatorns?")
                                              .arg(newer.join(QStringLiteral(", ")))) == Answer::Yes)
        sheets.takes += newer;
    else
        sheets.keeps = newer;
    return sheets;
}

// Nobody else changes them meanwhile.
std::vector<Files::Lock> locked(const QStringList& sheets, const QString& folder) {
    std::vector<Files::Lock> locks;
    for (const QString& sheet : sheets)
        if (!Paths::extensionOf(sheet).isEmpty())
            locks.push_back(MapKeys::lockSheet(Paths::resolve(Paths::join(folder, sheet))));
    return locks;
}

QString summary(const Merged& merged) {
    return QStringLiteral("%1 bestånd ändrade, %2 nya, %3 borttagna")
        .arg(merged.changed)
        .arg(merged.added)
        .arg(merged.deleted);
}

QString faultIn(const HandheldFile& file) {
    return QStringLiteral("Felaktig XML i fastighet.xml\r\n%1\r\n\r\n").arg(file.problem);
}

// False, after a message, when it cannot be what this property was sent as.
bool isOfProperty(const HandheldFile& file, const TDataModule1& plan) {
    if (file.properties.isEmpty() && !file.problem.isEmpty())
        ShowWarning(faultIn(file) + QStringLiteral("Inget bestånd kan läsas. Inget är ändrat."));
    else if (!file.isPlan)
        ShowError(QStringLiteral("fastighet.xml i handdatorn är ingen fastighet. Inget är ändrat."));
    else if (!file.properties.isEmpty() && !file.properties.contains(plan.PropertyKeyHead()))
        ShowError(QStringLiteral("fastighet.xml i handdatorn hör till en annan fastighet. Inget är ändrat."));
    else if (const int year = plan.TableFAST.row<Fast>().YEAR; file.year != 0 && file.year != year)
        ShowError(
            QStringLiteral("Handdatorn har planen för %1, men här är den för %2 öppen. Öppna planåret %1 och hämta "
                           "den dit. Inget är ändrat.")
                .arg(file.year)
                .arg(year));
    else
        return true;
    return false;
}

// What was sent last is in the property's folder; when it went to another device, this one has what it got.
std::optional<HandheldFile> asSent(Handheld& device, const SheetStamps& known, const TActProjPara& project,
                                   const Fetched& fetched) {
    const QString stamp = known.stamp(stands), property = project.property.trimmed(),
                  own = FastighetsFil(stands, project), there = fetched.file(sentStands);
    if (!stamp.isEmpty() && stamp == SheetStamps::of(own))
        return readFastighet(own, false);
    const bool isThere = device.hasFile(property, sentStands) && device.fetch(property, sentStands, there);
    return isThere && (stamp.isEmpty() || stamp == SheetStamps::of(there)) ? readFastighet(there, false) : std::nullopt;
}

// Stands of the file that stay here as they are: the user is asked before the file takes back what has been done here
// since. Nothing when the user has stopped it.
std::optional<std::vector<size_t>> chooseStands(HandheldFile& file, const HandheldFile* sent, TDataModule1& plan) {
    const auto clashes = findClashes(file, sent, plan);
    if (!clashes || clashes->stands.empty())
        return clashes ? std::optional(clashes->stands) : std::nullopt;
    QStringList done;
    const auto tell = [&](int count, const char* one, const char* several) {
        if (count > 0)
            done += count == 1 ? QString::fromUtf8(one) : QString::fromUtf8(several).arg(count);
    };
    tell(clashes->changed, "1 bestånd ändrat", "%1 bestånd ändrade");
    tell(clashes->deleted, "1 borttaget", "%1 borttagna");
    tell(int(clashes->twins.size()), "1 nytt med samma nummer som ett nytt i handdatorn",
         "%1 nya med samma nummer som nya i handdatorn");
    const QString question =
        sent ? QStringLiteral("Planen har ändrats här sedan den skickades till handdatorn: %1.\n\nVill du ersätta de "
                              "bestånden med handdatorns?")
                   .arg(done.join(QStringLiteral(", ")))
             : QStringLiteral("Det går inte att se om planen har ändrats här sedan den skickades till den här "
                              "handdatorn.\n\nVill du ersätta planens bestånd med handdatorns där de skiljer sig?");
    if (messages().ask(question + QStringLiteral(" Annars behålls de, och allt annat hämtas.")) != Answer::Yes)
        return clashes->stands;
    for (const size_t twin : clashes->twins)
        file.stands[twin].replaces = true;
    return std::vector<size_t>();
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
    ShowError(text + QStringLiteral("\r\n\r\nAllt annat är inläst. Det här är kvar i handdatorn."));
}

// The device's file loses its marks, but for those of stands that were passed over. A damaged one keeps them all, for a
// second try.
bool sendBack(Handheld& device, const HandheldFile& file, const Merged& merged, const std::vector<size_t>& keeps,
              const Sheets& sheets, const DeviceNames& names, const TActProjPara& project) {
    const QString own = FastighetsFil(stands, project);
    if (!file.problem.isEmpty()) {
        Files::setTime(own, QDateTime::currentDateTime()); // the sheets are as the device has them
        ShowWarning(faultIn(file) +
                    QStringLiteral("Bestånden före felet är inlästa. Handdatorns fil är kvar som den var."));
        return false;
    }
    // Stands keep their old numbers there as long as the map has them.
    const bool follows = sheets.keeps.isEmpty() && names.areTodays();
    QStringList files;
    std::vector<size_t> marked = merged.passedOver;
    std::map<size_t, StandKey> newNames;
    if (follows) {
        newNames = merged.newNames;
        if (!merged.renamed.empty())
            files = Paths::find(FastighetsFil({}, project), sheetMasks(project.property));
    } else {
        for (const auto& [stand, name] : merged.newNames)
            marked.push_back(stand);
        std::sort(marked.begin(), marked.end());
    }
    SheetStamps stamps = sheets.known;
    stamps.set(SheetStamps::origin, FastighetsFil({}, project));
    names.note(file, keeps, follows, stamps);
    for (const auto& [name, there] : sheets.there)
        if (there == SheetStamps::of(FastighetsFil(name, project)))
            stamps.set(name, there);
    const bool written = Files::writeAll(own, withoutMarks(file, marked, newNames));
    for (const QString& changed : files + QStringList(own))
        stamps.set(Paths::nameOf(changed), SheetStamps::of(changed));
    const QTemporaryDir scratch;
    files += scratch.filePath(SheetStamps::fileName);
    stamps.write(files.last());
    files += scratch.filePath(sentStands);
    Files::copy(own, files.last());
    files += own; // last: until it is there, the next import reads the same changes once more
    Sending sending(device, project.property.trimmed());
    if (!written || !sending.send(files)) {
        ShowWarning(QStringLiteral("Ändringarna är inlästa här, men i handdatorn står de kvar som ändringar. Hämta dem "
                                   "en gång till när den tar emot filer."));
        return false;
    }
    sending.done();
    return true;
}

// Else what was written in the forest would go to others: the user is asked.
bool areSameStands(const SheetStamps& known, const TActProjPara& project) {
    if (const QString other = otherOrigin(known, FastighetsFil({}, project));
        !other.isEmpty() &&
        messages().ask(QStringLiteral("%1 i handdatorn kommer från en annan mapp, %2. Det kan vara en annan fastighet."
                                      "\n\nVill du ändå hämta det som finns där?")
                           .arg(project.property.trimmed(), other)) != Answer::Yes)
        return false;
    return known.stamp(SheetStamps::numbers).toInt() <= NumberHistory::changes(project) ||
           messages().ask(QStringLiteral("Bestånd har fått nya nummer eller tagits bort innan de skickades till "
                                         "handdatorn, men inte i planen här. Den är kanske återställd från en "
                                         "säkerhetskopia. Det som är skrivet i skogen kan då hamna på fel bestånd.\n\n"
                                         "Vill du ändå hämta det?")) == Answer::Yes;
}

void tellDone(size_t kept, bool haveNewNumbers) {
    QString text = QStringLiteral("Har läst in kartfilerna och uppdaterat beståndsuppgifter.");
    if (kept > 0)
        text += QStringLiteral(" Planens egna uppgifter behölls för %1 bestånd.").arg(kept);
    if (haveNewNumbers)
        text += QStringLiteral("\n\nBestånd har fått nya nummer här. Handdatorn får dem när fastigheten skickas dit "
                               "igen.");
    ShowInfo(text);
}

bool importFrom(Handheld& device, bool changesOnly, TDataModule1& plan, QString& outcome) {
    outcome = QStringLiteral("Inget är ändrat.");
    const TActProjPara project = plan.project();
    const QString property = project.property.trimmed(), folder = FastighetsFil({}, project);
    const QStringList names = device.files(property, sheetMasks(property) + u';' + stands);
    if (!names.contains(stands, Qt::CaseInsensitive)) {
        ShowError(device.list(here).empty()
                      ? QStringLiteral("Handdatorn svarar inte. Anslut den och försök igen.")
                      : QStringLiteral("%1 finns inte i handdatorn. Skicka den dit först.").arg(property));
        return false;
    }
    if (hasHalfSet(device, property) &&
        messages().ask(QStringLiteral("Den senaste sändningen till handdatorn blev avbruten, eller gjordes av en äldre "
                                      "version: karta och bestånd där hör kanske inte ihop. Skicka fastigheten dit en "
                                      "gång till, så blir det rätt.\n\nVill du ändå hämta det som finns där?")) !=
            Answer::Yes)
        return false;
    const Files::Lock onlyOne = alone(project);
    const Fetched fetched(folder);
    if (!CopyFilesFromCe(device, property, names, fetched))
        return false;
    QString error;
    auto file = readFastighet(fetched.file(stands), changesOnly, &error);
    if (!file) {
        ShowError(QStringLiteral("Kunde inte läsa fastighetsuppgiftern...%1").arg(error));
        return false;
    }
    if (!isOfProperty(*file, plan))
        return false;
    const QDateTime sent = sheetsSent(folder);
    SheetStamps known = SheetStamps::on(device, property);
    if (known.stamp(SheetStamps::numbers).isEmpty() && NumberHistory::lastChange(project) < sent)
        known.set(SheetStamps::numbers, QString::number(NumberHistory::changes(project))); // the list is lost
    if (!areSameStands(known, project))
        return false;
    Sheets sheets = chooseSheets(fetched, names, folder, known);
    auto left = asSent(device, known, project, fetched);
    HandheldFile* const asItLeft = left ? &*left : nullptr;
    const DeviceNames namesThere(known, asItLeft, plan);
    namesThere.follow(*file);
    if (asItLeft)
        namesThere.follow(*asItLeft);
    QSet<StandKey> taken; // numbers of new stands that older ones had all the time
    for (const HandheldStand& stand : file->stands)
        if (stand.origin == HandheldStand::NewNumberTaken && !namesThere.newKeys().contains(stand.key))
            taken.insert(stand.key);
    if (!namesThere.newKeys().isEmpty() || !taken.isEmpty())
        for (const QString& sheet : sheets.takes)
            if (!Paths::extensionOf(sheet).isEmpty()) {
                MapKeys::renumber(fetched.file(sheet), namesThere.newKeys());
                if (const QString own = Paths::join(folder, sheet); !taken.isEmpty() && Paths::fileExists(own))
                    MapKeys::untieNew(fetched.file(sheet), own, taken);
                sheets.known.set(sheet, sheets.there[sheet]); // the device's has been fetched, though they differ now
            }
    const auto keeps = chooseStands(*file, asItLeft, plan);
    std::vector<Files::Lock> locks = locked(sheets.takes, folder);
    std::optional<Merged> merged;
    if (keeps) { // The sheets first, since they can be taken back: stands with new numbers belong to no other map.
        FileSwap swap(folder);
        for (const QString& sheet : sheets.takes)
            swap.replace(Paths::join(folder, sheet), fetched.file(sheet));
        merged = mergeStands(*file, plan, *keeps, std::move(locks));
        if (merged) {
            outcome = QStringLiteral("Beståndens ändringar är inlästa. Hämta från handdatorn en gång till.");
            swap.commit();
        }
    }
    if (!merged) {
        messages().status(QStringLiteral("Avbrutet: inget bestånd har ändrats."));
        return false;
    }
    if (merged->map)
        merged->map->carryOut();
    merged->map.reset();
    tellProblems(*merged);
    const bool done =
        sendBack(device, *file, *merged, *keeps, sheets, namesThere, project) && merged->problems.isEmpty();
    if (!sheets.keeps.isEmpty()) // to be asked for again
        for (const QString& name : sheets.takes + QStringList(stands))
            Files::setTime(Paths::join(folder, name), sent);
    if (done)
        tellDone(keeps->size(), !namesThere.newKeys().isEmpty());
    messages().status(summary(*merged));
    return done;
}

} // namespace

bool PPC::Export(Handheld& device, TDataModule1& plan) {
    return guarded("PPC.Export", [&](QString&) {
        return mayLeaveCurrentStand() && device.FindDeviceFolders() && exportTo(device, plan);
    });
}

bool PPC::Import(Handheld& device, bool changesOnly, TDataModule1& plan) {
    return guarded("PPC.Import", [&](QString& outcome) {
        if (!mayLeaveCurrentStand() || !device.FindDeviceFolders())
            return false;
        const bool shown = standMap().shows(plan.project());
        if (!standMap().close())
            return false;
        const auto again = qScopeGuard([shown] {
            if (shown)
                standMap().open(true);
        });
        return importFrom(device, changesOnly, plan, outcome);
    });
}
