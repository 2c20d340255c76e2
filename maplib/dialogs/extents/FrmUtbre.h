// "Utbredning / Kapning": the rectangle that a run works inside (maplib/definitions/Extent.h).
#pragma once

#include "maplib/definitions/Extent.h"
#include "maplib/dialogs/Faults.h"

#include <QDialog>
#include <functional>
#include <memory>

class QComboBox;
class QRadioButton;

namespace Ui {
class FrmUtbre;
}

class TFormUtbredning : public QDialog {
    Q_OBJECT
public:
    explicit TFormUtbredning(const TUtbredning& extent);
    ~TFormUtbredning() override;
    const TUtbredning& extent() const { return extent_; }

private:
    void ReadControls();
    void showSize();
    void ButtonStartExtraUtsnittClick();

    std::unique_ptr<Ui::FrmUtbre> ui_;
    std::vector<QRadioButton*> kinds_;
    TUtbredning extent_;
    Faults faults_;
};

namespace FrmUtbre {
// With `show` the user may change the extent. In any case the combo box gets the choices, the current one chosen. True
// after "Ok".
bool EditUtbredning(bool show, QComboBox* combo, TUtbredning& extent);
int ItemOfKind(const TUtbredning& extent); // in the combo box
char KindOfItem(int item, char runLetter);
} // namespace FrmUtbre
