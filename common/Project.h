// The active project and the names of its files.
#pragma once

#include <QString>

// What is open now, or is about to be opened. One per process; a stand window keeps a copy of its own.
struct TActProjPara {
    QString programFolder; // registers, definitions and settings beside the programs
    QString projectFolder;
    QString property;                       // its folder's name in the project folder
    QString sheet = QStringLiteral("0101"); // map sheet
    QString year;                           // plan year, four digits; "" none
};
TActProjPara& activeProject(); // the program folder is set from the start

// The property opened last, in the user's settings: how the report printer and the analysis viewer learn of it.
bool PublishProject(const TActProjPara& project);
TActProjPara PublishedProject();
// The stands that were chosen for printing last, by the note of their rows in PRFILTER.BTR: a colleague may have put
// his own there since.
void PublishSelection(const QString& note);
QString PublishedSelection();
// What "Ny fastighet" has made last, a property or a project alone: the next choice of a property begins there. Taken
// once; empty when there is none.
void PublishNewProperty(const TActProjPara& project);
TActProjPara TakeNewProperty();

// "AV22024.btr": the stand register of a plan year.
QString AvdFilnamn(const QString& year);
QString AvdFilnamnForAr(int year);
QString FastFilnamn(); // "FAST2.btr"

// A file in the property's folder; "" gives the folder with a separator at its end.
QString FastighetsFil(const QString& fileName, const TActProjPara& project = activeProject());
// Folders of the two dictionaries, beside the programs. A project folder has a plan folder too, for AktivaFa.Lst:
// PlanDir(project.projectFolder). It is named "plandata", since "plan" is the main program.
QString PlanDir(const QString& folder = {});
QString HelpregDir();
