#include "rapskriv/run/CoverMap.h"

#include "maplib/draw/MapPicture.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/data/property/MapKeys.h"
#include "platform/base/Log.h"
#include "platform/base/Paths.h"

#include <QDateTime>
#include <QFileInfo>
#include <algorithm>

namespace {

// The sheets' files as they are now.
QString stateOf(const TActProjPara& project) {
    const QString folder = FastighetsFil({}, project), map = project.property.left(4);
    QStringList state{folder};
    for (const QString& sheet : Paths::find(folder, map + QStringLiteral("0000;") + map + QStringLiteral("*.kar"))) {
        const QFileInfo file(sheet);
        state << sheet << QString::number(file.size()) << QString::number(file.lastModified().toMSecsSinceEpoch());
    }
    return state.join(u'|');
}

// Texts that the property fills have names such as "%Kommun%Kommun:"; what explains them has their code.
void hidePropertyData() {
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
        for (const TextGroup& text : mapStore().texts(code))
            if (text.name.startsWith(u'%'))
                RivData::map().selection.codes[int(ObjectType::Text)][size_t(code)] = false;
}

Box aroundStands() {
    constexpr int areaCodes = 200, margin = 10; // a tenth of the longer side, for the neighbours' names
    constexpr int legendFrame = 2;              // a line code
    Box box;
    const auto add = [&box](const Box& part, int more = 0) {
        for (const Node corner : {Node{part.x0 - more, part.y0 - more}, {part.x1 + more, part.y1 + more}})
            box.add(corner);
    };
    for (int code = 1; code < areaCodes; ++code)
        for (const Area& area : mapStore().areas(code))
            if (!area.attributes.empty() && MapKeys::isStand(area.attributes.front()))
                add(area.box());
    if (box.empty())
        return box;
    const int around = std::max(box.x1 - box.x0, box.y1 - box.y0) / margin;
    box.x0 -= around, box.y0 -= around, box.x1 += around, box.y1 += around;
    for (Box before; before != box;) { // half a legend says nothing
        before = box;
        for (const Line& frame : mapStore().lines(legendFrame))
            if (box.meets(frame.box()))
                add(frame.box(), around / 10);
    }
    return box;
}

} // namespace

QImage CoverMap::draw(const TActProjPara& project, const QSizeF& millimetres) {
    const QString state = stateOf(project);
    if (drawnOf_ == state)
        return picture_;
    drawnOf_ = state;
    constexpr double dotsAMillimetre = 12; // 300 an inch
    const auto part = [] {
        hidePropertyData();
        return aroundStands();
    };
    QString error;
    picture_ = MapPicture::draw({.projectFolder = project.projectFolder,
                                 .map = project.property,
                                 .size = (millimetres * dotsAMillimetre).toSize(),
                                 .part = part},
                                &error);
    if (picture_.isNull())
        Log(QStringLiteral("Karta till rapporten: ") + error);
    return picture_;
}
