// The files around a property's registers: the project's list of properties, plan years, own code registers and small
// settings. Names that come from lists are taken only when they are plain file names.
#pragma once

#include "plan/data/property/PlanSession.h"

// ---- properties and plan years ----
struct PropertyLine { // a line of the project's FASTIG.LST: "Ekbacken ; Ekbacken 1:4"
    QString name;     // the property's folder
    QString title;
};
std::vector<PropertyLine> FastighetsLista(const QString& projectFolder);   // empty when the file is missing
QStringList PlanAr(const QString& projectFolder, const QString& property); // years with a stand register, ascending
int SokPlanar(const QString& projectFolder, const QString& property);      // the latest; 0: none
QString FastigLstRad(TDataModule1& plan);
bool UppdateraFastigLst(TDataModule1& plan); // the open property's line; false after a message

// What the open dialog shows after a choice; both also make it the active project (activeProject()).
struct PropertyChoice {
    std::vector<PropertyLine> properties;
    int property = -1; // the chosen one's place; -1: none
    QStringList years;
    int year = -1;
};
// A project, with the property and year that were last open in it.
PropertyChoice ValjProjekt(const QString& projectFolder);
void RememberChoice(const TActProjPara& property);
// A property; the year, or the latest one when it has no such year.
PropertyChoice BytaFastig(const QString& projectFolder, const QString& property, const QString& year = {});

// ---- settings beside the property ----
int TemaLegendStorlek(TDataModule1& plan); // 0 to 4, in BEREKFLAGG
QString VegetationZone();                  // fast.ini
void SetVegetationZone(const QString& zone);
QStringList LasNaturvarden(); // vegetation zones of naturevalues.xml, sorted, after an empty entry

// ---- code registers ----
QString HelpregSokvag(CodeRegister number, TDataModule1& plan); // the file in use now
// Puts another file in its place until the property is opened anew. False: it cannot be read.
bool helpregSetPath(CodeRegister number, const QString& path, TDataModule1& plan);

// The open property's own copy of a code register.
bool HarEgetKodregister(CodeRegister number, TDataModule1& plan);
// Switched on, the program's register is copied unless a copy is there and is kept (asked for); switched off, the copy
// stays but the program's own is used. False: cancelled or failed, nothing changed.
bool EgetKodregister(CodeRegister number, bool own, TDataModule1& plan);
