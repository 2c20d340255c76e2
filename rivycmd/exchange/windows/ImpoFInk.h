// "Import inkörning": a file that an import reads, what of it, and into which sheet.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/exchange/import/ImportJob.h"

#include <QDialog>
#include <memory>

class QCheckBox;

namespace Ui {
class ImpoFInk;
}

class TFormImpoInkorPara : public QDialog {
    Q_OBJECT
public:
    TFormImpoInkorPara(const TInkorPara& input, bool withSheet, const QString& folder);
    ~TFormImpoInkorPara() override;
    TInkorPara input() const;

private:
    void SetEnabled1();

    std::unique_ptr<Ui::ImpoFInk> ui_;
    std::vector<QCheckBox*> types_; // by ObjectType
    const TInkorPara before_;
    const QString folder_; // where files are looked for
    Faults faults_;
};

namespace ImpoFInk {
// `withSheet`: the input may go into a sheet of its own. True after "Ok".
bool EditInputRun(TInkorPara& input, bool withSheet, const QString& folder);
} // namespace ImpoFInk
