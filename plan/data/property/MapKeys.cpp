#include "plan/data/property/MapKeys.h"

#include "common/records/PlanRecords.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/drawfile/FrmLegen.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/SheetFile.h"
#include "plan/data/property/NumberHistory.h"
#include "plan/data/property/RunScope.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QCryptographicHash>
#include <QHash>

Files::Lock MapKeys::lockSheet(const QString& path) {
    const QString name = SheetFile::lockOf(path);
    Files::Lock lock;
    using enum Files::Lock::State;
    const auto state = lock.await(name, 500);
    if (state == Failed)
        throw RegisterError(RegisterStatus::ReadOnly, QStringLiteral("Kartbladet %1 kan inte ändras.").arg(path));
    if (state == HeldByOther)
        throw RegisterError(
            RegisterStatus::Busy,
            QStringLiteral("Kartbladet %1 är öppet hos %2.").arg(Paths::nameOf(path), Files::Lock::whoHas(name)));
    return lock;
}

bool MapKeys::isStand(const TAttriRec& record) {
    const StandKey key = StandKey::ofRecord(record.bytes());
    return !key.part(StandKey::AVDNR).isEmpty() && !key.part(StandKey::AVDSKIKT).isEmpty();
}

namespace {

using MapKeys::isStand;
using NewKeys = QHash<StandKey, StandKey>;
constexpr int firstCode = 1, lastCode = 199;

MapKeys::Window& window() {
    static MapKeys::Window installed;
    return installed;
}

// Renamed stands and, in rows without a stand, the sheets that carry them with a mark of the file as it was.
QString notesFile(const TActProjPara& property) {
    return FastighetsFil(QStringLiteral("KARTNYCK.btr"), property);
}

QString sheetFile(const TActProjPara& property, const QString& number) {
    return Paths::resolve(FastighetsFil(property.property.left(4) + number + QStringLiteral(".KAR"), property));
}

MapState mapOf(const TActProjPara& property) {
    MapState map;
    const auto index = Files::readAll(DefFiler::SheetIndexPath(property.projectFolder, property.property));
    if (!index || !SheetIndex::read(*index, map))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("Kartans bladindex kan inte läsas."));
    return map;
}

// Where legends lie: the areas there show colours, and are no land.
std::vector<Box> legendsOf(const TActProjPara& property) {
    const MapState map = mapOf(property);
    std::vector<Box> legends;
    for (const QString& file : Paths::find(FastighetsFil({}, property), QStringLiteral("*.LEG")))
        if (const auto place = FrmLegen::ReadPlacement(file, map))
            legends.push_back(*place);
    return legends;
}

QStringList sheetNumbers(const TActProjPara& property) {
    const MapState map = mapOf(property);
    QStringList numbers;
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column)
            if (const QString number = ProjUtil::SheetNumberText(row, column);
                map.sheet(row, column).exists && Paths::fileExists(sheetFile(property, number)))
                numbers << number;
    return numbers;
}

QByteArray bytesOf(const QString& path) {
    QString error;
    if (const auto bytes = Files::readAll(path, &error))
        return *bytes;
    throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte läsas: %2").arg(path, error));
}

MapContents contentsOf(const QString& path, const QByteArray& bytes) {
    MapContents contents;
    QString error;
    if (ByteReader file(bytes); !KarFile::read(file, contents, error))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1: %2").arg(path, error));
    return contents;
}

// Calls `use(record, code)` for each area's record that holds a stand's key.
template <class Use> void eachKey(MapContents& contents, Use use) {
    for (int code = firstCode; code <= lastCode && code < int(contents.areas.size()); ++code)
        for (::Area& area : contents.areas[size_t(code)])
            if (!area.attributes.empty() && isStand(area.attributes.front()))
                use(area.attributes.front(), code);
}

// Calls `use(area, code, key)` for each area that belongs to no stand of the property; a key is another property's.
template <class Use>
void eachLoose(MapContents& contents, const QString& head, const std::vector<Box>& legends, Use use) {
    constexpr int lastStandCode = 194, biotopes = 46; // those lie upon stands
    for (int code = 0; code <= lastStandCode && code < int(contents.areas.size()); ++code)
        for (::Area& area : contents.areas[size_t(code)]) {
            const TAttriRec* record = area.attributes.empty() ? nullptr : &area.attributes.front();
            std::optional<StandKey> key;
            if (record && isStand(*record))
                key = StandKey::ofRecord(record->bytes());
            else if (code == biotopes || (record && !StandKey::ofRecord(record->bytes()).text().trimmed().isEmpty()))
                continue; // a name
            else if (std::any_of(legends.begin(), legends.end(), [box = area.box()](const Box& legend) {
                         return legend.contains({box.x0, box.y0}) && legend.contains({box.x1, box.y1});
                     }))
                continue;
            if (!key || key->propertyHead() != head)
                use(area, code, key);
        }
}

// Where a property's stands may lie on several sheets, one has to say which areas are of one stand.
QStringList sheetsToTie(const TActProjPara& property, const QString& head) {
    const QStringList all = sheetNumbers(property);
    return StandKey(head).part(StandKey::IDTYP) == u"1" ? all.filter(QStringLiteral("0101")) : all;
}

void write(const QString& path, const MapContents& contents) {
    ByteWriter file;
    KarFile::write(file, contents);
    Files::AtomicWriter out(path, path.chopped(1) + u'$');
    out.write(file.data());
    if (!out.commit())
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte sparas: %2").arg(path, out.error()));
}

// The map window's sheets, until the last copy is gone; it reads them again then.
std::shared_ptr<void> released() {
    if (window().release && !window().release())
        throw RegisterError(RegisterStatus::Busy, QStringLiteral("Den öppna kartan kan inte sparas."));
    return std::shared_ptr<void>(nullptr, [](void*) {
        if (window().reload)
            window().reload();
    });
}

QString markOf(const QByteArray& bytes) {
    return QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha1).toHex());
}

// Keys change once: a sheet that is not as it was has got them, unless a key that only was there before is left.
void rename(const QString& path, const QString& mark, const NewKeys& newKeys) {
    const QByteArray before = bytesOf(path);
    MapContents contents = contentsOf(path, before);
    bool waiting = markOf(before) == mark;
    if (!waiting) {
        const QSet<StandKey> arriving(newKeys.cbegin(), newKeys.cend());
        eachKey(contents, [&](const TAttriRec& record, int) {
            const StandKey key = StandKey::ofRecord(record.bytes());
            waiting = waiting || (newKeys.contains(key) && !arriving.contains(key));
        });
    }
    if (!waiting)
        return;
    eachKey(contents, [&](TAttriRec& record, int) {
        if (const auto key = newKeys.constFind(StandKey::ofRecord(record.bytes())); key != newKeys.cend())
            key->store(record.data.data());
    });
    write(path, contents);
}

// What a program that died had noted.
void finishNotes(const TActProjPara& property) {
    const QString path = notesFile(property);
    if (!Paths::fileExists(path))
        return;
    NewKeys newKeys;
    QStringList sheets;
    for (RegisterWalk notes(path, Omnumrering::definition()); notes.next();) {
        const auto [from, to] = keyChangeOf(notes.record());
        if (from == StandKey())
            sheets << notes.row<Omnumrering>().NOTERING.text();
        else
            newKeys.insert(from, to);
    }
    for (const QString& sheet : sheets) {
        const QString file = sheetFile(property, sheet.left(4));
        const Files::Lock lock = MapKeys::lockSheet(file);
        rename(file, sheet.mid(5), newKeys);
    }
    Files::remove(path);
}

void sayWhatIsLeft(const RegisterError& error) {
    ShowWarning(QStringLiteral("Kartan har inte fått beståndens nya nummer än. Den får dem nästa gång fastigheten "
                               "öppnas.\n") +
                error.text());
}

} // namespace

struct MapKeys::Change::Sheet {
    QString number, path, mark;
    Files::Lock lock;
};

bool MapKeys::hasMap(const TActProjPara& property) {
    return !property.property.isEmpty() &&
           Paths::fileExists(DefFiler::SheetIndexPath(property.projectFolder, property.property));
}

std::vector<MapKeys::Area> MapKeys::areas(const TActProjPara& property) {
    std::vector<Area> found;
    for (const QString& number : sheetNumbers(property)) {
        const QString path = sheetFile(property, number);
        const auto sheet = ProjUtil::ParseSheetNumber(number).value();
        MapContents contents = contentsOf(path, bytesOf(path));
        eachKey(contents, [&](const TAttriRec& record, int code) {
            found.push_back({StandKey::ofRecord(record.bytes()), sheet.row, sheet.column, code});
        });
    }
    return found;
}

static int looseOn(const QStringList& sheets, const TActProjPara& property, const QString& head) {
    const std::vector<Box> legends = legendsOf(property);
    int count = 0;
    for (const QString& number : sheets) {
        const QString path = sheetFile(property, number);
        MapContents contents = contentsOf(path, bytesOf(path));
        eachLoose(contents, head, legends, [&](const ::Area&, int, const std::optional<StandKey>&) { ++count; });
    }
    return count;
}

int MapKeys::looseAreas(const TActProjPara& property, const QString& head) {
    return hasMap(property) ? looseOn(sheetsToTie(property, head), property, head) : 0;
}

QStringList MapKeys::looseElsewhere(const TActProjPara& property, const QString& head) {
    QStringList sheets;
    if (hasMap(property)) {
        const QStringList tied = sheetsToTie(property, head);
        for (const QString& number : sheetNumbers(property))
            if (!tied.contains(number) && looseOn({number}, property, head) > 0)
                sheets += number;
    }
    return sheets;
}

void MapKeys::tieLooseAreas(const TActProjPara& property, const QString& head, const std::function<StandKey()>& next,
                            int plainCode) {
    const std::shared_ptr<void> aside = released();
    const std::vector<Box> legends = legendsOf(property);
    for (const QString& number : sheetsToTie(property, head)) {
        const QString path = sheetFile(property, number);
        const auto lock = lockSheet(path);
        MapContents contents = contentsOf(path, bytesOf(path));
        std::vector<::Area*> unnamed;
        eachLoose(contents, head, legends, [&](::Area& area, int, const std::optional<StandKey>& key) {
            if (key)
                StandKey(head + key->text().mid(head.size())).store(area.attributes.front().data.data());
            else
                unnamed.push_back(&area);
        });
        std::stable_sort(unnamed.begin(), unnamed.end(), [](const ::Area* a, const ::Area* b) {
            return std::pair(a->box().y0, a->box().x0) < std::pair(b->box().y0, b->box().x0);
        });
        for (::Area* area : unnamed) {
            TAttriRec record;
            next().store(record.data.data());
            record.style = {LabelFlag::Shown | LabelFlag::Bold, 26}; // as the stands' attributes have it
            const AreaShapes::Rings shape = AreaShapes::ringsOf(*area);
            record.anchor = AreaShapes::innerPoint(shape).value_or(shape.front().front());
            area->attributes = {record};
        }
        if (contents.areas.empty())
            continue;
        contents.areas.resize(std::max(contents.areas.size(), size_t(plainCode) + 1));
        std::vector<::Area>& plain = contents.areas[size_t(plainCode)];
        std::vector<::Area>& uncoded = contents.areas.front();
        const auto stays = std::stable_partition(uncoded.begin(), uncoded.end(), [](const ::Area& area) {
            return area.attributes.empty() || !isStand(area.attributes.front());
        });
        std::move(stays, uncoded.end(), std::back_inserter(plain));
        uncoded.erase(stays, uncoded.end());
        contents.attributes = true;
        write(path, contents);
    }
}

void MapKeys::renumber(const QString& sheet, const QHash<StandKey, StandKey>& newKeys) {
    rename(sheet, markOf(bytesOf(sheet)), newKeys);
}

void MapKeys::untieNew(const QString& sheet, const QString& before, const QSet<StandKey>& keys) {
    MapContents now = contentsOf(sheet, bytesOf(sheet)), old = contentsOf(before, bytesOf(before));
    const auto isOne = [&](const TAttriRec& record) { return keys.contains(StandKey::ofRecord(record.bytes())); };
    std::vector<TAttriRec> known;
    eachKey(old, [&](const TAttriRec& record, int) {
        if (isOne(record))
            known.push_back(record);
    });
    std::vector<TAttriRec*> added;
    eachKey(now, [&](TAttriRec& record, int) {
        if (const auto same = std::find(known.begin(), known.end(), record); same != known.end())
            known.erase(same);
        else if (isOne(record))
            added.push_back(&record);
    });
    for (TAttriRec* record : added) // one that has changed may be either
        if (std::none_of(known.begin(), known.end(), [&](const TAttriRec& one) { return one.data == record->data; }))
            StandKey().store(record->data.data());
    write(sheet, now);
}

void MapKeys::setWindow(Window installed) {
    window() = std::move(installed);
}

MapKeys::Change::Change(const TActProjPara& property, const std::vector<KeyChange>& changes)
    : property_(property), changes_(changes) {
    finishNotes(property_);
    released_ = released(); // also when a sheet cannot be locked
    QSet<StandKey> leaving, onMap;
    for (const KeyChange& change : changes)
        leaving.insert(change.from);
    std::vector<std::pair<Sheet, QSet<StandKey>>> sheets;
    for (const QString& number : sheetNumbers(property)) {
        auto& [sheet, keys] = sheets.emplace_back(Sheet{number, sheetFile(property, number), {}, {}}, QSet<StandKey>());
        sheet.lock = lockSheet(sheet.path);
        const QByteArray bytes = bytesOf(sheet.path);
        MapContents contents = contentsOf(sheet.path, bytes);
        eachKey(contents, [&](const TAttriRec& record, int) { keys.insert(StandKey::ofRecord(record.bytes())); });
        sheet.mark = markOf(bytes);
        onMap += keys;
    }
    // The areas of a stand that is gone do not go to the one that gets its number and brings its own.
    for (const KeyChange& change : changes)
        if (onMap.contains(change.from) && onMap.contains(change.to) && !leaving.contains(change.to)) {
            changes_.push_back({change.to, {}});
            leaving.insert(change.to);
        }
    for (auto& [sheet, keys] : sheets)
        if (keys.intersects(leaving))
            sheets_.push_back(std::move(sheet));
}

MapKeys::Change::~Change() {
    if (notes_.isOpen()) { // nothing came of it
        notes_.close();
        Files::remove(notesFile(property_));
    }
}

void MapKeys::Change::note(Register& stands) {
    if (sheets_.empty())
        return;
    const QString path = notesFile(property_);
    if (const RegisterStatus made = Register::create(path, Omnumrering::definition()); made != RegisterStatus::Ok)
        throw RegisterError(made, QStringLiteral("%1 kan inte skapas.").arg(path));
    CheckRegister(notes_, notes_.open(path, Omnumrering::definition()));
    RegisterTransaction together(stands, {&notes_});
    CheckRegister(stands, together.status());
    const auto add = [&](const KeyChange& change, const QString& note) {
        CheckRegister(notes_, notes_.insert(recordOf(change, note)));
    };
    for (const KeyChange& change : changes_)
        add(change, {});
    for (const Sheet& sheet : sheets_)
        add({}, sheet.number + u' ' + sheet.mark);
    CheckRegister(stands, together.commit());
}

void MapKeys::Change::carryOut() {
    NewKeys newKeys;
    for (const KeyChange& change : changes_)
        newKeys.insert(change.from, change.to);
    try {
        for (const Sheet& sheet : sheets_)
            rename(sheet.path, sheet.mark, newKeys);
        Files::remove(notesFile(property_));
    } catch (const RegisterError& error) {
        sayWhatIsLeft(error);
    }
}

// A map's files begin like their folder's name, and people call a copy something else. The index comes last: it tells
// the old beginning.
static void nameLikeFolder(const TActProjPara& property) {
    const QString folder = Paths::join(property.projectFolder, property.property);
    const QStringList indexes = Paths::find(folder, QStringLiteral("*0000"));
    if (MapKeys::hasMap(property) || indexes.size() != 1)
        return;
    const QString before = Paths::nameOf(indexes.front()).chopped(4);
    for (const QString& file : Paths::find(folder, before + QStringLiteral("????.KAR")) + indexes)
        if (!Files::rename(file,
                           Paths::join(folder, property.property.left(4) + Paths::nameOf(file).mid(before.size()))))
            return;
}

void MapKeys::finish(const TActProjPara& property) {
    nameLikeFolder(property);
    try {
        finishNotes(property);
    } catch (const RegisterError& error) {
        sayWhatIsLeft(error);
    }
}
