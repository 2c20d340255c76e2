// "Spara inställningar": on which project level, and under which name, a settings file is saved.
#pragma once

#include <QDialog>
#include <memory>

namespace Ui {
class CmdSpara;
}

class TFormCmdSpara : public QDialog {
    Q_OBJECT
public:
    // `kind` is a file prefix ("K_", "Dd"), `spec` the current name ("P Skog") or empty. Levels above `deepestLink`
    // cannot see the files that the settings link to.
    TFormCmdSpara(const QString& caption, const QString& kind, const QString& spec, int deepestLink, bool levelChoice);
    ~TFormCmdSpara() override;
    QString spec() const; // as chosen

private:
    void ListSettingsFiles();
    void UpdateControls();
    void accept() override; // asks before another file is replaced

    std::unique_ptr<Ui::CmdSpara> ui_;
    const QString kind_, before_;
    const int deepestLink_;
};

namespace CmdSpara {
// True when the user chose a name that may be written.
bool AskSettingsName(const QString& caption, const QString& kind, QString& spec, int deepestLink = 0,
                     bool levelChoice = true);
} // namespace CmdSpara
