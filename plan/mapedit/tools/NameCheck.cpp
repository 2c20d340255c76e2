#include "plan/mapedit/tools/NameCheck.h"

#include "maplib/state/RivData.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/PlaceName.h"

#include <QHash>

namespace {

// Empty where the register doesn't know the text.
QByteArray keyOf(const TextGroup& group) {
    if (group.attributes.empty() || group.attributes.front().data[0] == '\0')
        return {};
    const PlaceName::Record& record = group.attributes.front().data;
    const bool place = PlaceName::isPlace(record);
    QByteArray key(1, place ? 'O' : 'U');
    for (const PlaceName::Field field :
         place ? std::vector{PlaceName::place, PlaceName::mapText} : std::vector{PlaceName::id}) {
        const QString value = PlaceName::value(record, field);
        if (value.isEmpty())
            return {};
        key += value.toUtf8() + '\n';
    }
    return key;
}

} // namespace

QString duplicateNames() {
    std::vector<std::pair<QByteArray, const TextGroup*>> names;
    QHash<QByteArray, int> left; // of a key, from the current one on
    for (int code = 0; LagraTxt::Modes().attributeMode == 2 && code < Codes::of(ObjectType::Text); ++code)
        for (const TextGroup& group : mapStore().texts(code))
            if (const QByteArray key = keyOf(group); !key.isEmpty()) {
                names.emplace_back(key, &group);
                ++left[key];
            }
    const TextGroup* first = nullptr;
    int count = 0;
    for (const auto& [key, group] : names)
        if (--left[key] > 0 && count++ == 0)
            first = group;
    if (!first)
        return QStringLiteral("Inga dupletter fanns.");
    const TextPlacement& text = first->placements.front();
    const PointD at = RivData::ToWorld(PointD(text.start));
    QString said =
        (PlaceName::isPlace(first->attributes.front().data) ? QStringLiteral("Ortnamnet: ")
                                                            : QStringLiteral("Upplysningstexten: ")) +
        text.text +
        QStringLiteral(" finns det dupletter på.\r\nKoordinat: %1 %2").arg(at.x, 0, 'f', 0).arg(at.y, 0, 'f', 0);
    if (count > 1)
        said += QStringLiteral("\r\nPlus ytterligare %1 fall.").arg(count - 1);
    return said;
}
