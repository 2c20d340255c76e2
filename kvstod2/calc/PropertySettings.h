// What the property record keeps packed in its texts: settings of the calculation, one base-36 digit each.
#pragma once

struct Fast;

namespace PropertySettings {

// BEREKFLAGG, positions counted from 1; a blank, missing or zero digit gives `otherwise`.
int digit(const Fast& property, int position, int otherwise);

// Colours of forest in the land-use theme: 0 none, 1 by species, 2 younger and older, 3 younger, middle and older.
int speciesColours(const Fast& property);
// Ages in years where the younger and the middle stage end (LEGINTERVALL1 and 2).
int youngerUntil(const Fast& property);
int middleUntil(const Fast& property);

// Age classes of the results: `youngStep` years each up to `breakAge`, then `oldStep` years each; the last one begins
// at the end of the one before `highest` and has no end.
struct AgeClasses {
    int youngStep = 10, oldStep = 10, breakAge = 20, highest = 120;
    int count() const;              // with bare land as class 0
    int of(int age) const;          // 0 for age 0
    int upperAge(int number) const; // 10, 20, ... highest; 0 for bare land
    int lowerAge(int number) const;
};
AgeClasses ageClasses(const Fast& property);

} // namespace PropertySettings
