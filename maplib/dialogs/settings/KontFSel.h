// The editor of selection tables: which codes each check function works on ("Sa"), or how codes come out in an export
// ("Sd"). Each line names a code and what is to become of it: "-L12 VÄG". They are edited as a text, or as a table that
// shows the codes as the map draws them.
#pragma once

#include "maplib/Codes.h"
#include "maplib/dialogs/settings/GrundIns.h"

#include <optional>

class QComboBox;
class QPlainTextEdit;
class QTableWidget;

class TFormKontSelekt : public TfmGrundIns {
    Q_OBJECT
public:
    explicit TFormKontSelekt(const QString& kind);
    QPlainTextEdit* Memo1;
    QTableWidget* DrawGrid1;
    QAction* MenuVisaSomText;

    struct CodeLine {
        bool skipped; // "-": the code is not processed
        ObjectType type;
        int code;
        QString rest; // behind the code, with its blank
    };
    static std::optional<CodeLine> ParseLine(const QString& line); // nothing: a head, or no code of its type

protected:
    void setLines(const QStringList& lines) override;
    QStringList lines() override;

private:
    void fillGrid();
    void codeChosen(int row, int code);
    bool filling_ = false;
};

namespace KontFSel {
void EditAdvancedSelection(const QString& kind, QString& spec); // `kind` is "Sa" or "Sd"; `spec` the file edited last
void FillSettingsCombo(const QString& kind, QComboBox* combo);  // edits the file that it shows, then lists all anew
} // namespace KontFSel
