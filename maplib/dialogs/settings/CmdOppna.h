// "Öppna inställningar": the settings files of a kind on every project level, to open, delete or rename.
#pragma once

#include <QDialog>
#include <memory>

namespace Ui {
class CmdOppna;
}

class TFormCmdOppna : public QDialog {
    Q_OBJECT
public:
    TFormCmdOppna(const QString& caption, const QString& kind); // `kind` is a file prefix: "K_"
    ~TFormCmdOppna() override;
    bool empty() const;
    QString SelectedSpec() const; // "P Skog"; empty when no file is selected

private:
    void FillList();
    void UpdateControls();
    void ButtonTaBortClick();
    void ButtonBytNamnClick();

    std::unique_ptr<Ui::CmdOppna> ui_;
    const QString kind_;
};

namespace CmdOppna {
bool AskOpenSettings(const QString& caption, const QString& kind, QString& spec);
void SetQuietOpen(); // the next call shows nothing when there is nothing to open
} // namespace CmdOppna
