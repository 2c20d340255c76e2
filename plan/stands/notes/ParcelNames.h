// The names of the property's parcels: free texts of type 1, one a parcel.
#pragma once

#include "plan/data/property/PlanSession.h"

struct ParcelName {
    QString parcel; // SKIFTE
    QString name;
    StandKey key; // of its first stand
};
std::vector<ParcelName> parcelNames(TDataModule1& plan); // in register order, each parcel once
// Stores those that differ from what was `shown`; an empty name deletes its text. False after a message.
bool storeParcelNames(const std::vector<ParcelName>& names, const std::vector<ParcelName>& shown, TDataModule1& plan);

// The window over them. To pick one (true after "Ok" on a parcel, with its number and name) or to edit the names.
bool VisaSkiftesNamn(bool pick, QString& parcel, QString& name);
