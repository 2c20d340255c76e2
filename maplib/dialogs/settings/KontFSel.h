// The editor of selection tables: which codes each check function works on ("Sa"), or how codes come out in an export
// ("Sd"). Each line names a code and what is to become of it: "-L12 VÄG".
#pragma once

#include "maplib/dialogs/settings/GrundIns.h"

class QComboBox;
class QPlainTextEdit;

class TFormKontSelekt : public TfmGrundIns {
    Q_OBJECT
public:
    explicit TFormKontSelekt(const QString& kind);
    QPlainTextEdit* Memo1;

protected:
    void setLines(const QStringList& lines) override;
    QStringList lines() override;

private:
    bool filling_ = false;
};

namespace KontFSel {
void EditAdvancedSelection(const QString& kind, QString& spec); // `kind` is "Sa" or "Sd"; `spec` the file edited last
void FillSettingsCombo(const QString& kind, QComboBox* combo);  // edits the file that it shows, then lists all anew
} // namespace KontFSel
