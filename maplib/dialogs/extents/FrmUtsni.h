// The window of a map's named extracts (maplib/definitions/Extracts.h): to choose one, to keep a rectangle under a
// name, and to change, copy or delete them in a table beside their picture.
#pragma once

#include "maplib/definitions/Extracts.h"
#include "maplib/dialogs/Faults.h"

#include <QDialog>
#include <memory>

class QTableWidgetItem;

namespace Ui {
class FrmUtsni;
}

class TFormUtsnitt : public QDialog {
    Q_OBJECT
public:
    // Without `given` one is chosen; with it that rectangle gets a name. `latest`: the rectangle last given in the
    // drawing program may be chosen too.
    TFormUtsnitt(const QString& name, const std::optional<Box>& given, bool latest);
    ~TFormUtsnitt() override;
    QString name() const;
    const TUtsnittsData& extracts() const { return extracts_; }

    // The extract copied to the right and downwards, as far as `map` reaches; lengths in metres. The first of them is
    // the extract itself, named "..._0_0".
    static TUtsnittsData copies(const TUtsnitt& extract, int right, int down, double overlapRight, double overlapDown,
                                const TUtsnitt& map);

private:
    void fillGrid();
    void fillRow(int row);
    void cellChanged(QTableWidgetItem* item);
    void choose(int row);
    int rowOfName() const;
    void UpdateControls();
    void readPrintScale();
    double toMetres(double length) const; // of a length as the table has it
    void ButtonKopieraClick();
    void ButtonHamtaFranAnnanKartaClick();
    void ButtonTaBortClick();
    bool shouldSave() const;
    void save();
    void accept() override;
    void reject() override;

    std::unique_ptr<Ui::FrmUtsni> ui_;
    TUtsnittsData extracts_;
    const QString before_;
    const std::optional<Box> given_;
    double unitMm_ = 0; // millimetres a map unit at the chosen print scale
    bool changed_ = false, filling_ = false;
    Faults faults_;
};

namespace FrmUtsni {
// `choose`: true when the user chose an extract; `name` and `rect` are its own then. Else `rect` is kept under the name
// that the user gives, and the answer is false.
bool EditUtsnitt(bool choose, bool latest, QString& name, Box& rect);
} // namespace FrmUtsni
