// The base of the editors of runs: a settings file with its sections as pages. It is seen in three ways: one page a
// kind of section, a list of sections where there are several of a kind, or the whole file as text. A section may take
// its lines from another file; then its page only shows them.
#pragma once

#include "maplib/dialogs/settings/GrundIns.h"
#include "rivycmd/cmd/SettingsText.h"
#include "rivycmd/cmd/window/SettingsPage.h"

class QComboBox;
class QLineEdit;
class QPlainTextEdit;
class QTabWidget;
class QToolButton;
class QTreeWidget;

class TfmCmdGrund : public TfmGrundIns {
    Q_OBJECT
public:
    // `run` is the run's letter; its settings files have the prefix "K_", its linked sections "Kf".
    TfmCmdGrund(char run, const QString& caption, const QString& helpTopic, QWidget* parent = nullptr);

    // In their order in a new file. `name` makes the names of the page's controls: "Karta" gives EditKartaNotering.
    void addPage(char letter, const QString& name, const QString& caption, const QString& heading, SettingsPage* page);
    // Shows the window until it is closed: for a settings file, or a new one when `spec` is empty. `spec` is the file
    // opened or saved last; false: none was.
    bool EditFile(QString& spec);

    // The same for sections that somebody else keeps, the one of letter `front` first: "Ok" and "Avbryt" in place of
    // the file menu, no notes. True after "Ok".
    bool EditSections(char front, QStringList& lines);
    SettingsText text();    // as it stands in the window
    bool keepsText = false; // keys that nobody has changed stay as the file has them, however the page would write them

    QTabWidget* PageControl1;
    QPlainTextEdit* MemoNotering;
    QWidget* PanelMultipel;
    QTreeWidget* ListViewMultipel;
    QComboBox* ComboBoxLaggTillPara;
    QPushButton *ButtonLaggTillPara, *ButtonTaBortPara;
    QToolButton *BitBtnUppPara, *BitBtnNerPara;
    QPushButton *BitBtnOk, *BitBtnAvbryt;
    QAction *MenuOppnaLank, *MenuSparaLank, *MenuStyrRubriker, *MenuMultiplaAvsnitt, *MenuVisaSomText;

protected:
    void setLines(const QStringList& lines) override;
    QStringList lines() override { return text().lines(); }
    int deepestLink() override { return text().deepestLink(); }
    bool maySave() override;
    void SetReadOnly(bool readOnly) override;
    void updateButtons() override;

private:
    struct TSectionPage {
        char letter;
        QString caption, heading;
        QWidget* tab;
        SettingsPage* page; // null: the notes
        QLineEdit* note;
        QPushButton* unlink;
        QLabel* link;
        int section = -1; // that it shows; -1: none, it would be a new one
        bool touched = false;
        QStringList written = {}; // by the page, before it was touched
    };
    TSectionPage* pageOf(char letter);
    TSectionPage& front();
    void show(TSectionPage& page, int section);
    void showLink(TSectionPage& page);
    void store(TSectionPage& page); // into its section, if a person has changed it
    void storeAll();
    void touch(TSectionPage& page);
    void showSections(bool multiple);
    void showTabs();
    void fillList(int current);
    void chooseSection(int section);
    void moveSection(int by);
    void checkPages();
    bool needsList() const; // several sections of a kind
    bool multiple() const { return !PanelMultipel->isHidden(); }
    bool asText() const { return MenuVisaSomText->isChecked(); }

    void ButtonLaggTillParaClick();
    void ButtonTaBortParaClick();
    void ButtonUpphavClick(TSectionPage& page);
    void MenuOppnaLankClick();
    void MenuSparaLankClick();
    void MenuStyrRubrikerClick();
    void MenuVisaSomTextClick();

    SettingsText text_;
    std::vector<std::unique_ptr<TSectionPage>> pages_;
    Faults faults_;
    bool filling_ = false, dialog_ = false;
};

namespace CmdStyrR {
// What a person is asked for the parameters 1 to `count`. True after "Ok".
bool EditPromptHeadings(QStringList& prompts, int count);
} // namespace CmdStyrR
