// Dominant height by age and site index. Plain functions, shared by the growth model and the stand calculation.
// Heights and site indexes in dm, ages in years.
#pragma once

namespace HeightCurves {

enum class Curve { Pine, SpruceNorth, SpruceSouth, Oak };

// H(t) = A (1 - e^(-k t))^c
struct Chapman {
    double a = 0, c = 1, k = 0;
    double height(double t) const;
    double years(double height) const; // until the curve reaches a height; NaN when it never does
};

// The curve through a height at an age.
Chapman fit(Curve curve, double t, double height);

struct Height {
    double hdom = 0; // at the age that was asked for
    double t13 = 0;  // years to breast height
};

// `age` is the age at breast height (for oak with the years to breast height added by the function itself).
Height pine(double siteIndex, double age, double referenceAge = 100);
Height spruce(bool north, double siteIndex, double age, double referenceAge = 100);
Height birch(double siteIndex, double age, double referenceAge = 50);  // no height above 100 years
Height beech(double siteIndex, double age, double referenceAge = 100); // none below 10 or from 135 years on
Height oak(double siteIndex, double age);
double oakYearsToBreastHeight(double siteIndex);

} // namespace HeightCurves
