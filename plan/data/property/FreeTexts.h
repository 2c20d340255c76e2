// Free texts of stands, parcels and the property (FRITEXT): plain or RTF, up to 32,000 bytes, one for each type.
// Types 0 to 20 but 1 belong to a stand, 1 is a parcel's name, 21 to 29 belong to the property.
#pragma once

#include "plan/data/property/PlanSession.h"

bool IsFastFritextTyp(int type); // belongs to the property or a parcel

QString LasFritext(int type, TDataModule1& plan); // of the current stand; "" when there is none
// Creates the row when it is missing; an empty text deletes it. False after a message.
bool SparaFritext(int type, const QString& text, TDataModule1& plan);
// The same for any stand or parcel.
bool SparaFritext(int type, const StandKey& stand, const QString& text, TDataModule1& plan);

StandKey fritextKey(int type, const StandKey& stand); // the key that a text of this type has
