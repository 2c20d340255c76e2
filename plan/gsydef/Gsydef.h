// Makes a project folder, a property with its registers and first plan year, or a further property: from a window, or
// from the command line.
#pragma once

#include "plan/data/property/NewProperty.h"

#include <QDialog>

class QComboBox;
class QLineEdit;
class QSpinBox;

// With arguments no window is needed: 0 done, 1 refused (the reason on stderr), 2 arguments that make no sense.
int RunGsydef(int argc, char** argv);

class TFormNyFastighet : public QDialog {
    Q_OBJECT
public:
    explicit TFormNyFastighet(const QString& projectFolder);

private:
    void create();
    void chooseFolder();
    QLineEdit *EditProjekt, *EditNamn, *EditBeteckning, *EditAgare;
    QSpinBox* EditAr;
    QComboBox* ComboBoxLan;
};
