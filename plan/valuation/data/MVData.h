// Which files a valuation works with: management template (*.sm), exchange template (*.um) and protocol (*.mv); and
// where they are found when nobody has chosen any.
#pragma once

#include <QString>
#include <QStringList>

class CIni;

namespace MVData {

struct Files {
    QString skotselmall, utbytesmall, protokoll; // full names
    QString forlaga = {};                        // what a property without a protocol begins with; may be missing
};
Files& filer();

// The list of files and the protocols have whole paths. They may have been written where this project was before, on
// another computer, or for the property that this one is a copy of: then they mean the file of that name here.
QString asNamedHere(const QString& path);
// What a list of files names, also another property's protocol when somebody has chosen it for this one.
QString fileIn(const CIni& files, const QString& key);

void SetPaths(const QString& programFolder, const QString& projectFolder, const QString& propertyFolder);
// The files chosen last (mvfiler.ini), else those that lie in the property's or a helpreg folder. A management template
// that is nowhere is made, empty.
void Starta();
// Remembers the chosen files, for this property and as the first choice of others. What lies in a property's own folder
// is remembered for it alone.
void Stoppa();

// An empty management template; false after a message.
bool SkapaMall(const QString& path);
// Letters A to Z, digits, point and underscore: what every program that reads these files can open.
bool tillatetFilnamn(const QString& path);
QString kortNamn(const QString& path); // without folder and from the first point on

// The template's comment lies beside it (*.SMK).
QStringList LasMallKommentar(const QString& path);
bool SparaMallKommentar(const QString& path, const QStringList& lines, QString* error = nullptr);

} // namespace MVData
