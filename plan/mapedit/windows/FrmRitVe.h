// The drawing-tool window: which kind of object is worked on, with which code and which function. Every click in the
// map then is one pass of the tool that belongs to them (tools/Passes.h). Also runs the command words that choose a
// tool.
#pragma once

#include "maplib/Codes.h"
#include "plan/mapedit/edit/KnappMen.h"

class QComboBox;
class QLabel;
class QPushButton;
class QToolButton;
class TFormSokText;
class TextPanel;
class TfmAttribut;
class ToolPlace;
struct Pass;

class TFormRitaVerktyg : public TFormGrundKnappMeny {
public:
    explicit TFormRitaVerktyg(QWidget* parent = nullptr);

    // "#RITLINJE" and its kin. A code of 0 or more becomes that of the word's kind; one below -1 is offered in the list
    // of codes first. False: not a word of this window.
    bool ExecuteCommand(const QString& word, int code = -1);
    void BeginMoveLabel();  // that of the current area, from click to click until "Återställ"
    void definitionsRead(); // codes may have come or gone

    void pointerModeSet() override;
    void finish() override;
    void mapClicked(Node at) override;
    void inputWithoutClick() override;
    void codeChosen(ObjectType type, int code) override;
    void objectMade(ObjectType type) override;

protected:
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    ObjectType kind() const;
    const Pass* pass() const;
    void buildTop();
    void showKind(ObjectType kind);
    void fillCodes();
    void fillFunctions();
    void layTextsOut();
    void showCentre();
    void selectCode(ObjectType type, int code);
    void codeSelected();
    void takeCode();
    void chooseFunction(ObjectType kind, int function);
    void chooseCode(ObjectType type, int code);
    void showWhatAreasGet(); // their attributes are those in the window
    void runPass();
    void lock(bool running);
    void update();
    QString statusText() const;
    void showStatus() const;
    void fetchBuffer(bool ask);
    void moveLabel(Node to);
    void showAttributes(bool shown);
    QPoint placeBelow(const QWidget& other) const;
    void fit();
    void searchTexts();

    std::array<QToolButton*, Codes::types> kinds_{};
    QComboBox *codes_, *functions_, *centre_;
    QLabel* centreText_;
    QToolButton* attributes_;
    QPushButton *reset_, *buffer_, *search_;
    TextPanel* text_;
    TfmAttribut* attributeWindow_ = nullptr; // made when it is first wanted, as the next ones
    ToolPlace* attributePlace_ = nullptr;
    TFormSokText* searchWindow_ = nullptr;
    ObjectType listed_ = ObjectType::Line; // whose codes the list shows: a tool may report another kind
    std::array<int, Codes::types> function_{};
    bool movesLabel_ = false;
};
