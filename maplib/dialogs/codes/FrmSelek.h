// Which object codes take part in drawing, checking or exporting. The selection is the program's own, a file ("S_"), or
// a text that a settings file keeps ("P3-5,9L10Y").
#pragma once

#include "maplib/Codes.h"
#include "maplib/dialogs/settings/GrundIns.h"

class QComboBox;
class QTabBar;
class QTableWidget;

class TFormSelektering : public TfmGrundIns {
    Q_OBJECT
public:
    // `needsCode`: a text without any code would read as every code, so "Ok" waits for one.
    TFormSelektering(const TKodSelektering& selection, bool needsCode);
    const TKodSelektering& selection() const { return selection_; }

    QTabBar* TabControlManerTyp;
    QTableWidget* DrawGridNr;
    QPushButton *BitBtnOk, *BitBtnAvbryt;
    QAction* MenuSymbol; // edits the symbol of the point code in front

protected:
    void setLines(const QStringList&) override; // of a new file: every code
    QStringList lines() override { return {}; }
    bool readFile(const QString& path) override;
    bool writeFile(const QString& path) override;
    void updateButtons() override;
    void accept() override;

private:
    bool typesShown() const; // the page "Koder"
    void fillGrid();
    bool& flag(int row);
    void toggle(int row);
    void change(int type, bool invert); // all codes of a type; -1: of all, 5: the type flags

    TKodSelektering selection_;
    const bool needsCode_;
};

namespace FrmSelek {
// With `global` the user changes the program's own selection, or the file that `text` names ("P Vägar"); else the
// selection that `text` holds. True after "Ok".
bool ShowSelection(bool global, QString& text);
// A drop-down list of what a run may take: no selection, the program's own, or a file.
void FillChoices(QComboBox& combo);
// Edits the file that it shows, or the program's own selection, and chooses that.
void EditChoice(QComboBox& combo);
// For a run that is about to start: whatever was edited, saved or not, is the selection now.
void EditForRun(QComboBox& combo);
} // namespace FrmSelek
