#include "maplib/geometry/KartHant.h"

#include "maplib/geometry/BlockLib.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/MapStore.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"

namespace {

std::optional<Box> readExtent(ByteReader& file) {
    Box extent;
    extent.x0 = file.i16(), extent.y0 = file.i16(), extent.x1 = file.i16(), extent.y1 = file.i16();
    if (file.failed() || extent.x0 > extent.x1 || extent.y0 > extent.y1)
        return std::nullopt;
    return extent;
}

// Objects that are being pasted lie alone in the second set.
bool place(const Box& extent, Node at, double scale) {
    BlockLib::Block block;
    block.kind = BlockLib::Block::Factor; // from the origin, then moved
    block.factor = scale;
    block.allGrows = true;
    block.at[0] = RivMath::RoundCoord(PointD(at) - PointD(extent.x0, extent.y0) * scale);
    return (scale == 1 && block.at[0] == Node{0, 0}) || BlockLib::ProcessBlock(block);
}

// A copy beside its original is another stand, or none yet: it doesn't take the original's key.
void loseTakenKeys() {
    MapEdit edit;
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code)
        for (const Ref<Area> area : edit.areas(code)) {
            const AttributeRecords& records = edit.find(area)->attributes;
            // A name ends before the last byte.
            if (!records.empty() && !records.front().bytes().contains('\0') &&
                !mapStore().areasWithKey(records.front().bytes()).empty())
                edit.change(area)->attributes.clear();
        }
    edit.commit();
}

} // namespace

std::optional<Box> KartHant::ReadArchiveExtent(const QString& file) {
    const auto bytes = Files::readAll(Paths::resolve(file));
    if (!bytes)
        return std::nullopt;
    ByteReader reader(*bytes);
    return readExtent(reader);
}

QString KartHant::PasteFromArchive(const QString& file, Node at, Node limit, double scale) {
    if (!RivData::map().fileActive)
        return QStringLiteral("Filen EJ Aktiv. Sätt den aktiv först");
    QString error;
    const auto bytes = Files::readAll(Paths::resolve(file), &error);
    if (!bytes)
        return error;
    ByteReader reader(*bytes);
    const auto extent = readExtent(reader);
    const double width = extent ? (double(extent->x1) - extent->x0) * scale : 0;
    const double height = extent ? (double(extent->y1) - extent->y0) * scale : 0;
    if (!extent || !(scale > 0))
        return QStringLiteral("Bildarkiv fil saknas eller är för stor.");
    if (at.x + width > limit.x || at.y + height > limit.y)
        return QStringLiteral("Arkivfilen får ej plats.");
    const ObjectSetScope pasted;
    if (!LagraFil::ReadKar(reader, error))
        return error;
    if (place(*extent, at, scale)) {
        loseTakenKeys();
        return {};
    }
    BlockLib::Block all; // nothing of it may come into the map
    all.kind = BlockLib::Block::Delete;
    BlockLib::ProcessBlock(all);
    return QStringLiteral("Arkivfilen får ej plats.");
}

QString KartHant::SaveRectAsKarta(const QString& file, Box rectangle) {
    const std::shared_ptr<MapSession> piece = session().copy();
    const SessionScope onPiece(*piece);
    BlockLib::Block cut;
    cut.kind = BlockLib::Block::CutOutside;
    cut.box = rectangle;
    const Box objects = BlockLib::ProcessBlock(cut) ? BlockLib::MapExtent(false) : Box();
    if (objects.empty())
        return QStringLiteral("Rektangeln är tom.");
    // The extent is stored in 16 bits: a piece that lies farther out goes to their beginning.
    constexpr qint32 first = -32000, last = 32767, widest = 63999;
    const auto tooWide = [](const Box& box) {
        return double(box.x1) - box.x0 > widest || double(box.y1) - box.y0 > widest;
    };
    if (std::min(rectangle.x0, rectangle.y0) < -last || std::max(rectangle.x1, rectangle.y1) > last) {
        if (tooWide(objects))
            return QStringLiteral("Kan inte lagra. Utbredningen är för stor.");
        if (tooWide(rectangle))
            rectangle = objects;
        BlockLib::Block move;
        move.at[0] = {first - rectangle.x0, first - rectangle.y0};
        if (!BlockLib::ProcessBlock(move))
            return QStringLiteral("Kan inte lagra. Utbredningen är för stor.");
        rectangle = {first, first, rectangle.x1 + move.at[0].x, rectangle.y1 + move.at[0].y};
    }
    ByteWriter bytes;
    for (const qint32 value : {rectangle.x0, rectangle.y0, rectangle.x1, rectangle.y1})
        bytes.i16(qint16(value));
    LagraFil::WriteKar(bytes, false);
    QString error;
    return Files::writeAll(Paths::resolve(file), bytes.data(), &error) ? QString() : error;
}
