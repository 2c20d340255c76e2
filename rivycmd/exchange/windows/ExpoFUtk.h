// "Export utkörning": what one file of an export takes out of the map, and as what.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/exchange/export/ExportJob.h"

#include <QDialog>
#include <memory>

class QCheckBox;
class QComboBox;
class QRadioButton;

namespace Ui {
class ExpoFUtk;
}

class TFormExpoUtkorPara : public QDialog {
    Q_OBJECT
public:
    TFormExpoUtkorPara(const TUtkorPara& output, bool withSheets);
    ~TFormExpoUtkorPara() override;
    TUtkorPara output() const;

private:
    void UpdateControls();

    struct TypeRow { // by ObjectType
        QCheckBox* box;
        QComboBox* as; // null: always itself
        std::vector<TUtkorPara::As> items;
    };
    std::unique_ptr<Ui::ExpoFUtk> ui_;
    std::vector<TypeRow> types_;
    std::vector<QRadioButton*> attributes_;
    TUtkorPara before_;
    TDelbladUrval sheets_;
    Faults faults_;
};

namespace ExpoFUtk {
// `withSheets`: the output may have sheets of its own. True after "Ok".
bool EditOutput(TUtkorPara& output, bool withSheets);
} // namespace ExpoFUtk
