#include "plan/mapwindow/legend/LegendLists.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/drawfile/FrmLegen.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/MapEdit.h"
#include "plan/mapwindow/dialogs/SheetList.h"
#include "platform/base/FileError.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace {

LegendLists::Found placeOf(int code, const TextPlacement& text) {
    LegendLists::Found found{text.anchor, {}};
    RitaText::MeasureText(ObjectType::Text, code, text, found.box);
    return found;
}

void collect(const TextGroup& group, std::set<int>& numbers) {
    for (const TextPlacement& placement : group.placements)
        for (const QString& line : placement.text.split(u'|'))
            for (int at = 0; const auto symbol = RitaSymb::ParseSymbolNumber(line, at);)
                if (!symbol->raised)
                    numbers.insert(symbol->number);
}

} // namespace

namespace LegendLists {

QString File::size() const {
    if (!placement)
        return {};
    const auto mm = [](qint32 from, qint32 to) {
        return Numbers::formatFixed((double(to) - from) * RivData::UnitMm(), 0);
    };
    return mm(placement->x0, placement->x1) + QStringLiteral(" * ") + mm(placement->y0, placement->y1);
}

QString File::corner() const {
    if (!placement)
        return {};
    const PointD corner = RivData::ToWorld({double(placement->x0), double(placement->y0)});
    return Numbers::formatFixedSv(corner.x / 1000, 3) + QStringLiteral("    ") +
           Numbers::formatFixedSv(corner.y / 1000, 3);
}

std::vector<File> files(const QString& folder) {
    std::vector<File> found;
    for (const QString& path : Paths::find(folder, QStringLiteral("*.LEG")))
        found.push_back({path, FrmLegen::ReadPlacement(path)});
    return found;
}

std::vector<ControlText> controlTexts() {
    std::vector<ControlText> found;
    MapEdit edit;
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
        for (const Ref<TextGroup> group : edit.objects<TextGroup>(ObjectType::Text, code)) {
            QString name = edit.find(group)->name;
            if (name.size() < 2 || !name.startsWith(u'%'))
                continue;
            if (name.indexOf(u'%', 1) < 0) {
                name += u'%';
                edit.change(group)->name = name;
            }
            const qsizetype end = name.indexOf(u'%', 1) + 1;
            const TextPlacement& text = edit.find(group)->placements.front();
            found.push_back({name.left(end), name.mid(end), text.text, text.anchor});
        }
    edit.commit();
    std::stable_sort(found.begin(), found.end(), [](const ControlText& a, const ControlText& b) {
        const int order = Text::compare(a.code.mid(1, 1), b.code.mid(1, 1));
        return order != 0 ? order < 0 : a.anchor.y < b.anchor.y;
    });
    return found;
}

std::vector<Found> find(Search where, const QString& text) {
    std::vector<Found> found;
    if (text.isEmpty())
        return found;
    const DrawingScope keep;
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
        for (const TextGroup& group : mapStore().texts(code)) {
            if (where != Search::RegisterText) {
                for (const TextPlacement& place : group.placements)
                    if (Text::sameText(place.text, text))
                        found.push_back(placeOf(code, place));
            } else if (text.startsWith(u'%') ? group.name.startsWith(text) : Text::sameText(group.name, text)) {
                found.push_back(placeOf(code, group.placements.front()));
            }
        }
    return found;
}

std::set<int> symbolNumbers(const std::vector<NamedSheet>& sheets) {
    std::set<int> numbers;
    for (const NamedSheet& sheet : sheets) {
        if (sheet.isOpen()) {
            for (int code = 0; code < Codes::of(ObjectType::Symbol); ++code)
                for (const TextGroup& group : mapStore().symbols(code))
                    collect(group, numbers);
            continue;
        }
        const QString path = Paths::resolve(ProjUtil::SheetFileName(sheet.row, sheet.column));
        if (!Paths::fileExists(path))
            continue;
        QString error;
        MapContents map;
        const auto bytes = Files::readAll(path, &error);
        ByteReader reader(bytes ? QByteArrayView(*bytes) : QByteArrayView());
        if (!bytes || !KarFile::read(reader, map, error))
            throw FileError(path + QStringLiteral(": ") + error);
        for (const auto& groups : map.groups[1])
            for (const TextGroup& group : groups)
                collect(group, numbers);
    }
    return numbers;
}

} // namespace LegendLists
