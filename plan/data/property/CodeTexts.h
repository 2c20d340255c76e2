// Codes and texts of the property's code registers. Lists begin with an empty entry for the code 0. They are made anew
// at each call from what the register holds; a combo that follows them listens to TDataModule1::choicesChanged.
#pragma once

#include "common/records/CodeRecords.h"
#include "plan/data/property/PlanSession.h"

#include <map>

// Sorted by text, with the codes of the property's code system.
Choices AtgardLista(TDataModule1& plan);             // measures
Choices BeskrivningLista(TDataModule1& plan);        // descriptions
Choices BeskrivningAgoslagLista(TDataModule1& plan); // those that name a land use, for deductions
Choices SortimentLista(TDataModule1& plan);
// In register order, found by code.
Choices TradslagLista(TDataModule1& plan); // species
Choices LanduseLista(TDataModule1& plan);  // land uses; no empty entry
Choices ResursLista(TDataModule1& plan);
Choices LanLista(TDataModule1& plan); // counties
Choices BiotopLista(TDataModule1& plan);
Choices BonitetLista(TDataModule1& plan); // site indexes; the code is their years to breast height

// What the registers say of a code.
struct MeasureInfo {
    int code = 0; // in the property's code system
    QString name;
    int measureClass = 0;   // ATGKLASS, place in CodeLists::CuttingClasses()
    int unit = 0;           // ATGSORT: 1 m3sk, 2 ha, 3 m, 4 pieces, 5 stems
    int costPerHectare = 0; // kronor
    bool isFelling() const { return isFellingClass(measureClass); }
};
std::vector<MeasureInfo> measures(TDataModule1& plan); // in register order
MeasureInfo measureOf(int code, TDataModule1& plan);   // an empty name when there is none
int yieldGroup(TDataModule1& plan);                    // 1 to 3: which BONITET column holds for the property's county

// The same for all codes at once, for long runs.
std::map<int, int> AtgardKostnadLista(TDataModule1& plan); // kronor per hectare by measure code
std::map<int, int> AtgardKlassLista(TDataModule1& plan);   // measure class by measure code
std::vector<int> TradslagSummaLista(TDataModule1& plan);   // species group by species code; -1 for 0
std::vector<int> GruppkodLista(TDataModule1& plan);        // land-use group by land use

// The text of a code, or its digits when the list has none.
QString KodTextFranObjekt(int code, const Choices& list);
// 0 for an empty text, the number for digits, else the entry that begins with the text or with as much of it as any
// does (codeOfText in Choices.h tells an unknown text apart).
int TextTillKod(const QString& text, const Choices& list);

double SafeStrToFloat(const QString& text); // 0 when empty or unreadable

// Diameters in mm between the types of DIAMTYP (0 arithmetic mean, 1 quadratic mean, 2 weighted by basal area).
double KonverteraDiameter(bool pine, int fromType, int toType, double diameter);

int FastAvtTyp(TDataModule1& plan); // how stand numbers are shown, 0 to 2
