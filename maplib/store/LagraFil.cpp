#include "maplib/store/LagraFil.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarText.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/SheetFile.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Paths.h"

namespace LagraFil {

namespace {

struct MapFile {
    QStringList unread; // files that are there but could not be read: they must not be replaced
    bool attributesHidden = false;
    // Lines of the transfer code on their way to another sheet, in the units of the map they come from. On the way past
    // a locked sheet they wait.
    std::vector<Line> transfer;
};

MapFile& mapFile() {
    return session().part<MapFile>();
}

// `whole`: nothing may follow.
bool read(ByteReader& file, bool whole, QString& error) {
    MapContents contents;
    if (!KarFile::read(file, contents, error))
        return false;
    if (whole && !file.atEnd()) {
        error = QStringLiteral("Kan inte läsa *.KAR filen. Den är skadad.");
        return false;
    }
    const int transfer = TransferCode();
    if (transfer >= 0 && size_t(transfer) < contents.lines.size() && !contents.lines[size_t(transfer)].empty())
        Meny::ShowError(QStringLiteral("Överföringslinjer finns i filen. Dessa går förlorade vid lagring"));
    mapFile().attributesHidden |= contents.attributes && !RivData::map().program.attributes;
    if (contents.textMode)
        LagraTxt::Modes().attributeMode = contents.textMode;
    Store(std::move(contents));
    return true;
}

KarFile::WriteOptions writeOptions(bool wide) {
    KarFile::WriteOptions options;
    options.wide = wide;
    options.oem = RivData::map().oemTexts;
    options.attributes = RivData::map().program.attributes || mapFile().attributesHidden;
    options.textMode = LagraTxt::Modes().attributeMode;
    options.omittedLines = TransferCode();
    return options;
}

} // namespace

// Each object goes to the head of its code.
void Store(MapContents&& contents) {
    MapStore& store = mapStore();
    const auto put = [&](auto& slots, auto& lists, ObjectType type) {
        for (size_t code = 0; code < lists.size(); ++code)
            for (auto& object : lists[code])
                slots.put(MapStore::listOf(type, int(code), store.activeSet()), std::move(object));
    };
    put(store.own().lines, contents.lines, ObjectType::Line);
    put(store.own().points, contents.points, ObjectType::Point);
    for (auto& areas : contents.areas)
        for (Area& area : areas) {
            std::reverse(area.rings.begin() + 1, area.rings.end());
            for (Ring& ring : area.rings)
                ring.id = store.newId();
        }
    put(store.own().areas, contents.areas, ObjectType::Area);
    for (const bool symbols : {false, true}) {
        for (auto& groups : contents.groups[symbols])
            for (TextGroup& group : groups) {
                std::reverse(group.placements.begin(), group.placements.end());
                for (TextPlacement& placement : group.placements)
                    placement.id = store.newId();
            }
        put(store.own().groups, contents.groups[symbols], symbols ? ObjectType::Symbol : ObjectType::Text);
    }
    store.touch();
}

bool ReadKar(ByteReader& file, QString& error) {
    return read(file, false, error);
}

void WriteKar(ByteWriter& file, bool wide) {
    mapStore().merge(); // only the map itself is written
    KarFile::write(file, mapStore(), writeOptions(wide));
}

bool ReadText(const QString& text, QString& error) {
    MapContents map;
    if (!KarText::toMap(text, map, error))
        return false;
    // Every reader puts objects at the head of their code, so the second one has them in the text's order again.
    ByteWriter file;
    KarFile::write(file, map);
    for (int turn = 0; turn < 2; ++turn) {
        const QByteArray bytes = file.data();
        mapStore().clear();
        ByteReader reader(bytes);
        if (!ReadKar(reader, error))
            return false;
        file = {};
        WriteKar(file, map.wide);
    }
    return true;
}

QString WriteText() {
    ByteWriter file;
    WriteKar(file, false);
    ByteReader reader(file.data());
    MapContents map;
    QString error;
    KarFile::read(reader, map, error);
    return KarText::fromMap(map);
}

int TransferCode() {
    const auto set = LagraMan::Set();
    const int code = set ? set->para.transferLineCode : -1;
    return Codes::valid(ObjectType::Line, code) ? code : -1;
}

LoadResult LoadMap(QString* error) {
    MapFile& map = mapFile();
    SheetFile& sheet = sheetFile();
    const QString name = sheet.path();
    map.unread.removeAll(name);
    map.attributesHidden = false;
    const QString path = Paths::resolve(name);
    QStringList& files = mapStore().files;
    files.removeAll(name);
    files << name;
    sheet.remember();
    if (!Paths::fileExists(path))
        return LoadResult::Missing;
    QString fault;
    const auto bytes = Files::readAll(path, &fault);
    if (bytes) {
        ByteReader file(*bytes);
        if (read(file, true, fault)) {
            Meny::ShowStatus(name + QStringLiteral(" inläst."));
            mapStore().changed = false;
            return LoadResult::Loaded;
        }
    }
    map.unread << name;
    files.removeAll(name);
    fault.prepend(name + QStringLiteral(": "));
    error ? void(*error = fault) : Meny::ShowError(fault);
    return LoadResult::Failed;
}

bool SaveMap(bool together) {
    if (!mapStore().changed)
        return true;
    const MapFile& map = mapFile();
    SheetFile& sheet = sheetFile();
    const QString& name = sheet.path();
    const QString path = Paths::resolve(name);
    const auto refuse = [&](const QString& text) {
        Meny::ShowError(text);
        return false;
    };
    if (mapStore().files.size() > 1 && !together)
        return refuse(QStringLiteral("Flera delblad är inlästa. De kan inte lagras i filen %1.").arg(name));
    if (map.unread.contains(name) && Paths::fileExists(path))
        return refuse(name + QStringLiteral(" gick EJ att lagra"));
    const bool taken = !RivData::map().fileActive;
    if (taken && !sheet.mayChange(false))
        return refuse(QStringLiteral("Fel: Filen inaktiv och ändrad"));
    if (sheet.changedByOthers()) {
        if (taken)
            sheet.giveBack();
        return refuse(QStringLiteral("%1 har ändrats av ett annat program och ersätts inte.").arg(name));
    }

    mapStore().merge(); // only the map itself is written
    ByteWriter file;
    const qsizetype written = KarFile::write(file, mapStore(), writeOptions(RivData::map().wide));
    if (written == 0) { // an empty map leaves no file
        if (!Files::remove(path))
            return refuse(name + QStringLiteral(" gick EJ att lagra"));
        Meny::ShowStatus({});
    } else {
        Files::AtomicWriter out(path, path.chopped(1) + u'$');
        out.write(file.data());
        if (!out.commit())
            return refuse(name + QStringLiteral(" gick EJ att lagra\n") + out.error());
        Meny::ShowStatus(name + QStringLiteral(" sparad."));
    }
    sheet.remember();
    mapStore().changed = false;
    return true;
}

void SaveTransferLines() {
    const int code = TransferCode();
    if (code < 0)
        return;
    auto& lines = mapStore().own().lines;
    const quint32 list = MapStore::listOf(ObjectType::Line, code, MapStore::Map);
    while (const Ref<Line> line = lines.first(list))
        mapFile().transfer.push_back(lines.take(line));
    mapStore().touch();
}

void LoadTransferLines() {
    const int code = TransferCode();
    if (code < 0 || mapFile().transfer.empty())
        return;
    if (!sheetFile().mayChange(false)) {
        Meny::ShowError(QStringLiteral("Överföring av linjer har ej skett"));
        return;
    }
    MapEdit edit;
    for (Line& line : std::exchange(mapFile().transfer, {}))
        if (!line.degenerate() && std::all_of(line.nodes.begin(), line.nodes.end(), [](Node node) {
                return node.isMarker() || RivData::PointInDelblad(node);
            }))
            edit.add(code, std::move(line));
    edit.commit();
}

} // namespace LagraFil
