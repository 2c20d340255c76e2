// Opens or saves a plain file of one folder, chosen from a list.
#pragma once

#include <QDialog>
#include <memory>

namespace Ui {
class FrmSparO;
}

class TFormSparaOppna : public QDialog {
    Q_OBJECT
public:
    TFormSparaOppna(bool open, const QString& info, const QString& folder, const QString& fileName,
                    const QString& pattern);
    ~TFormSparaOppna() override;
    QString path() const; // of the chosen file

private:
    void FillList();
    void UpdateControls();
    void ButtonTaBortClick();

    std::unique_ptr<Ui::FrmSparO> ui_;
    const bool open_;
    const QString folder_, pattern_;
};

namespace FrmSparO {
bool IsValidFileName(const QString& name); // a full stop may stand in it
// `pattern` is "*.LIB": its ending is added to a name without one. `fileName` becomes the whole path.
bool AskFileName(bool open, const QString& info, const QString& folder, QString& fileName, const QString& pattern);
} // namespace FrmSparO
