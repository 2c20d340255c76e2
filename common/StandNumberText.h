// Stand numbers as people see them. The property's AVTTYP says how: 0 the number with its part (12.3), 1 and 2 a place
// on the map, six numbers of which the register holds 14 digits.
#pragma once

#include "common/StandKey.h"

#include <QStringList>

// "12.3", or "005-012-03-07-00-00": map, stand and hidden part, each first to the north, then to the east. Empty for an
// unknown AVTTYP.
QString AvdNrText(const StandKey& stand, int avtTyp);
// Layers and deviating parts bear the number of their stand: "12 ÖF", "12 del 1".
QString AvdNrMedSkikt(const StandKey& stand, int avtTyp);

// Number and part of a typed text: "12.3" and "12,3" are stand 12, part 3.
struct TypedNumber {
    QString number;
    QString part = QStringLiteral("0");
};
TypedNumber splitNumber(const QString& text);

// AVDNR in modes 1 and 2 from the six numbers in the order of AvdNrText(); what is no number counts as 0.
QString codedNumber(const QStringList& six, int avtTyp);
