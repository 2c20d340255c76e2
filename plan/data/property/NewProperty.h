// A way to begin: projects, properties and plan years from nothing. Used by gsydef and by the installation's builder.
#pragma once

#include <QString>

struct NewProperty {
    QString projectFolder = {}; // a project is made of it when it is none
    QString name = {};          // DRIVENHET, as people call it; the property's folder is named by it, too
    int year = 0;               // first plan year
    QString title = {};         // FASTIGHETSBETECKNIN; the name when empty
    QString owner = {};
    int county = 0; // LANKOD
    // Shared by all stand keys of the property. Empty: the next number free in the project, so that properties can be
    // joined.
    QString propertyId = {};
    QString region = QStringLiteral("0"), assignment = QStringLiteral("0");
};

namespace PropertyMaker {

// Of a property that people call so. Its map has the same name, which holds no dots.
QString folderName(QString name);

// The folder with its registers, one row in FAST, an empty stand register of the year, a line in the project's
// FASTIG.LST. All or nothing; the error is for people. An existing property is never touched.
bool create(const NewProperty& property, QString* error);
// A folder for properties and maps, known to the project tree of the program folder. Nothing when it is there already.
bool createProject(const QString& folder, QString* error);

} // namespace PropertyMaker
