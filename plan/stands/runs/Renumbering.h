// Renumbers the open property's stands: NUMMER.btr holds every stand's old and new key, and all registers and the map
// follow it.
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/stands/runs/Numbering.h"

class LongRun;

QString NummerFil(TDataModule1& plan);

// Writes NUMMER.btr anew; `selection`: only the stands that the register shows. Throws RegisterError.
void SkapaNummer(TDataModule1& plan, const NumberingChoice& choice, bool selection);

// Gives stands, history and free texts the new keys and the property this way of showing stand numbers (AVTTYP), and
// with `changeMap` the map's areas too. The former registers stay as AVD.DEL and HIS.DEL. All or nothing: false after a
// message.
bool Omnumrera(TDataModule1& plan, int avtTyp, bool changeMap);

// ---- the map against the stand register ----
// One line for each main stand that the map lacks, after a heading; also kept as ejikarta.lst in the property's folder.
QStringList TabellMotKarta(TDataModule1& plan);
// The other way round, kept as ejireg.lst. `keysOnly`: nothing but the 64-character keys, to create stands from.
QStringList KartbestandUtanRegister(bool keysOnly, TDataModule1& plan);
