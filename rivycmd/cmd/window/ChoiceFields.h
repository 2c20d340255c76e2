// Controls of a settings editor for values that are more than a text: a map, its sheets, an extent, a settings file
// that can be edited from here. Each holds its value and tells of a change.
#pragma once

#include "maplib/definitions/Extent.h"
#include "maplib/definitions/SheetSelection.h"

#include <QWidget>
#include <functional>

class QComboBox;
class QLineEdit;

class MapField : public QWidget { // BASKAT: the map that is open, a fixed one, or the first parameter
public:
    explicit MapField(const QString& map);
    QString map() const; // "%ACTBASKAT%", "Norra", "%1%"
    QLineEdit* EditKartNamn;
    std::function<void()> changed;

private:
    void show();
    QComboBox* kind_;
};

class SheetsField : public QWidget { // FILVAL
public:
    explicit SheetsField(const TDelbladUrval& sheets);
    TDelbladUrval sheets;
    std::function<void()> changed;
};

class ExtentField : public QWidget { // KAPREKT
public:
    explicit ExtentField(const TUtbredning& extent);
    TUtbredning extent;
    std::function<void()> changed;
};

class FileField : public QWidget {
public:
    // `kind` is "S_", a selection of codes, or that of a table of codes: "Sa", "Sd", "Sm".
    FileField(const QString& kind, const QString& spec);
    const QString kind;
    QString spec() const; // of a selection also "-", none, and "R", the drawing program's; of a table empty without one
    std::function<void()> changed;

private:
    void show(QString spec);
    QComboBox* files_;
};
