#include "plan/stands/property/BerekFlagg.h"

#include <algorithm>

namespace BerekFlagg {

static QChar digit(int value) {
    value = std::clamp(value, 0, 35);
    return QChar(value < 10 ? '0' + value : 'A' + value - 10);
}

QString with(const QString& flags, int place, int value) {
    QString changed = flags.leftJustified(place, u' ');
    changed[place - 1] = digit(value);
    return changed;
}

QString withAgeClasses(const QString& flags, const PropertySettings::AgeClasses& classes) {
    QString changed = with(with(flags, YoungStep, classes.youngStep), OldStep, classes.oldStep);
    changed = with(changed, BreakAge, classes.breakAge);
    return with(with(changed, HighestAge, classes.highest / 36), HighestAge + 1, classes.highest % 36);
}

QString complete(const QString& flags, int speciesColours) {
    QString whole = flags.left(length);
    if (whole.size() < ThemeLegend) { // a 0 there would be the smallest legend
        constexpr int normal = 2;
        whole = with(whole.leftJustified(ThemeLegend, u'0'), ThemeLegend, normal);
    }
    return with(whole.leftJustified(length, u'0'), SpeciesColours, speciesColours);
}

} // namespace BerekFlagg
