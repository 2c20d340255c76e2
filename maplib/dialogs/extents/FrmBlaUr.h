// "Delblad / skikt": which sheets of the map a run works on.
#pragma once

#include "maplib/definitions/SheetSelection.h"
#include "maplib/dialogs/Faults.h"

#include <QDialog>
#include <memory>

class QComboBox;
class QRadioButton;

namespace Ui {
class FrmBlaUr;
}

class TFormDelbladUrval : public QDialog {
    Q_OBJECT
public:
    // `counts`: for a run, which knows the current sheet and takes no parameters; a settings file does.
    TFormDelbladUrval(const TDelbladUrval& selection, bool counts);
    ~TFormDelbladUrval() override;
    const TDelbladUrval& selection() const { return selection_; }

private:
    void ShowRecord();
    void ReadControls();
    void FillSavedList(bool reload);
    void ButtonSparaEgenClick();

    std::unique_ptr<Ui::FrmBlaUr> ui_;
    std::vector<QRadioButton*> kinds_; // by TDelbladUrval::Kind, from Current on
    TDelbladUrval selection_;
    Faults faults_;
    bool filling_ = false;
};

namespace FrmBlaUr {
// With `show` the user may change the selection. In any case the combo box gets the choices, the current one said in
// full; its index is the selection's kind less 1.
bool EditDelbladUrval(bool show, bool counts, QComboBox* combo, TDelbladUrval& selection);
} // namespace FrmBlaUr
