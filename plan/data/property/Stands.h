// Stands by their key: finding, adding, deleting, renaming; their areas and their six species rows.
// Where a function edits the current stand, the change is pending until the register posts it.
#pragma once

#include "common/records/Avd.h"
#include "plan/data/property/PlanSession.h"

// What a person calls a stand; the other key fields come from the current stand or the property.
struct StandNumber {
    QString parcel;                      // SKIFTE
    QString number;                      // AVDNR
    QString part = QStringLiteral("0");  // AVDDEL
    QString layer = QStringLiteral("0"); // AVDSKIKT
};
StandKey keyOf(const StandNumber& stand, TDataModule1& plan);
QString standName(const StandKey& key); // "bestånd 12 i skifte 1", for messages

qint64 AntalBestand(TDataModule1& plan); // those shown, while the register is filtered
// Stands leave a selection that they no longer meet. True after a message when all have left: a run would do nothing.
bool selectionHasEmptied(TDataModule1& plan);

// ---- finding ----
QString HelaNyckel(TDataModule1& plan); // the current stand's, 64 characters; "" without a stand
// Move the stand register; false and no move when there is no such stand (or the selection hides it).
bool FindHelaNyckel(const QString& key, TDataModule1& plan);
// Prefers the current stand's TRAKT and KOD, but finds the stand whatever it has there.
bool LocateAvd(const StandNumber& stand, TDataModule1& plan);
int lastNumberOf(const QString& parcel, const TDataModule1& plan); // the highest that the register has there

// A new property comes with one stand, 0/1, so that there is something to write in. Its number is nobody's choice.
// False when there are others, or something has been written in it.
bool isFirstUntouched(const TDataModule1& plan);

// The stand and, unless it is a layer or part itself, those that belong to it.
std::vector<StandKey> withLayers(const StandKey& stand, TDataModule1& plan);

// ---- adding and deleting ----
// Stores a new stand and makes it current. False after a message when it cannot be, as when it is already there.
bool InfogaAvd(const StandNumber& stand, TDataModule1& plan);
bool InfogaHelaNyckel(const StandKey& key, TDataModule1& plan);
bool isInOtherYear(const StandKey& stand, const TDataModule1& plan); // a plan year that cannot be read has none
// Before a person makes one: another plan year may have a stand of that number, with history and texts. It stays the
// same stand, or takes another number. False when the person would rather choose another one, or after a message.
bool mayTakeNumber(const StandNumber& stand, TDataModule1& plan);
// The current stand with its history and free texts; with the stand itself (layer 0) also its layers and parts. Asks
// first unless quiet. True when it is gone.
bool TaBortAktuelltBestand(bool quiet, TDataModule1& plan);
// The selected stands or those with these keys, as one change; false after a message, with everything as it was.
bool RaderaBestand(const QStringList& keys, TDataModule1& plan);

// ---- changing keys ----
// The one way to change what ties a stand to its history, free texts and map areas. All or nothing: false after a
// message (a key that is taken, a register that cannot be written). Keys may change places with one another. A stand's
// layers are stands of their own here: name them too.
bool BytNycklar(const std::vector<KeyChange>& changes, TDataModule1& plan);
void tellKeysChanged(const std::vector<KeyChange>& changes, TDataModule1& plan); // all who listen to keysChanged()

// Each species has its share of the stand's stems, basal area and volume, and without figures of its own the stand's
// means; one without a share has nothing.
void giveSpeciesTheirPart(Avd& stand);

// ---- the current stand's figures ----
// Codes brought to their right form: cutting class, aim, site index with its BONITET, area, volume by hectare and
// total.
void NormaliseraAvdKoder(TDataModule1& plan);
void NormaliseraAvdKoder(Avd& stand, TDataModule1& plan); // any record, without touching the register
QString typedCuttingClass(const QString& typed);          // "31" and "g1" are G1; empty when there is no such class
QString typedSiteIndex(const QString& typed);             // "124" and "t24" are T24, "0" is IMP
QString knownSiteIndex(const QString& typed, const TDataModule1& plan); // the same; empty when there is no such one
// Derives the other figures from those entered. Puts the register in edit state.
void BeraknaAvd(TDataModule1& plan);
// The plausibility check: what it finds goes into the property's log, or is shown one by one.
void KontrolleraAvd(TDataModule1& plan);
void RecalculateAvd(Avd& stand); // any record: what follows from its fields whenever it is stored
// A stand of another area, volume or land use has no present value until the next valuation.
void dropOldValue(Avd& stand, const Avd& before);
void makeBareLand(Avd& stand);                 // after a felling that took everything
void RecalculateAvd(TDataModule1& plan);       // calculated fields shown anew; the map sheet while editing
void UppdateraArealAvdrag(TDataModule1& plan); // PROCD1 to 3 from what was entered
void UppdateraArealAvdrag(Avd& stand);         // any record, without touching the register
void UppdateraEnskiltArealAvdrag(int n, double value, TDataModule1& plan); // n 1 to 3

// Species rows. `n` is a row 1 to 6, or a mask with the bit 7 + n for each of several rows: then shares, stems, volumes
// and basal areas are sums, diameter and height whole means over the rows with a share, quality that of the first. Any
// other n gives 0 and writes nothing.
int GetTsl(int n, const Avd& stand);
int GetTslKod(int n, const Avd& stand);
int GetDiamTsl(int n, const Avd& stand);
int GetHTsl(int n, const Avd& stand);
int GetStamTsl(int n, const Avd& stand);
int GetVolTsl(int n, const Avd& stand);
double GetGyTsl(int n, const Avd& stand);
