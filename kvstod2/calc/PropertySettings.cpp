#include "kvstod2/calc/PropertySettings.h"

#include "common/records/Fast.h"

#include <algorithm>

namespace PropertySettings {

int digit(const Fast& property, int position, int otherwise) {
    const char c = position >= 1 && position <= property.BEREKFLAGG.size ? property.BEREKFLAGG.bytes[position - 1] : 0;
    const int value = c >= '0' && c <= '9' ? c - '0' : c >= 'A' && c <= 'Z' ? c - 'A' + 10 : 0;
    return value > 0 ? value : otherwise;
}

int speciesColours(const Fast& property) {
    if (property.BEREKFLAGG.isEmpty())
        return 3;
    return std::min(digit(property, 1, 0), 3);
}

int youngerUntil(const Fast& property) {
    return property.LEGINTERVALL1 > 0 ? property.LEGINTERVALL1 : 40;
}

int middleUntil(const Fast& property) {
    return std::max<int>(property.LEGINTERVALL2 > 0 ? property.LEGINTERVALL2 : 80, youngerUntil(property));
}

AgeClasses ageClasses(const Fast& property) {
    AgeClasses classes;
    classes.youngStep = digit(property, 15, 10);
    classes.oldStep = digit(property, 16, 10);
    const int breakAge = digit(property, 17, 20);
    classes.breakAge = (breakAge + classes.youngStep - 1) / classes.youngStep * classes.youngStep;
    const int highest = 36 * digit(property, 18, 0) + digit(property, 19, 0);
    // Fifty rows are all that a result shows.
    const int most = classes.breakAge + (49 - classes.breakAge / classes.youngStep) * classes.oldStep;
    classes.highest = std::clamp(highest > 0 ? highest : 120, classes.breakAge, std::max(most, classes.breakAge));
    return classes;
}

int AgeClasses::count() const {
    return 1 + breakAge / youngStep + (std::max(highest - breakAge, 0) + oldStep - 1) / oldStep;
}

int AgeClasses::of(int age) const {
    if (age <= 0)
        return 0;
    const int number = age <= breakAge ? (age + youngStep - 1) / youngStep
                                       : breakAge / youngStep + (age - breakAge + oldStep - 1) / oldStep;
    return std::min(number, count() - 1);
}

int AgeClasses::upperAge(int number) const {
    const int young = breakAge / youngStep;
    return number <= young ? number * youngStep : std::min(breakAge + (number - young) * oldStep, highest);
}

int AgeClasses::lowerAge(int number) const {
    return number > 0 ? upperAge(number - 1) + 1 : 0;
}

} // namespace PropertySettings
