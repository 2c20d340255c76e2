// The base of all editors of settings files: the file menu, opening and saving, the read-only state, and the question
// before anything is lost. What a file looks like in the window is the derived editor's.
#pragma once

#include "platform/base/Files.h"

#include <QDialog>
#include <QStringList>

class QAction;
class QHBoxLayout;
class QLabel;
class QMenu;
class QMenuBar;
class QPushButton;
class QVBoxLayout;

class TfmGrundIns : public QDialog {
    Q_OBJECT
public:
    // `helpTopic` is a page of the help "Rivy". `kind`: as SetSettingsFile() has it, for a window that is also shown
    // without a file.
    TfmGrundIns(const QString& caption, const QString& helpTopic, QWidget* parent = nullptr, const QString& kind = {});

    // With `kinds` the editor works on settings files of all project levels: `kind` is their prefix ("K_") and `name` a
    // spec ("P Skog"). Else on the files of one folder: `kind` is a pattern ("C:\Skog\*.LIB") and `name` a path. A
    // name whose file does not exist leaves the editor with its defaults.
    void SetSettingsFile(bool kinds, const QString& kind, const QString& name);
    QString SettingsPath() const;
    const QString& settingsName() const { return name_; } // of the file opened or saved last; empty for a new one
    const QString& kind() const { return kind_; }

    static bool WriteSettings(const QString& path, const QStringList& lines); // false after a message

    void MarkChanged();
    bool IsChanged() const { return changed_; }
    bool IsReadOnly() const { return readOnly_; }
    bool openOnActivate = false; // the open dialog comes first, unless there is nothing to open

    QMenuBar* menuBar;
    QMenu* MenuArkiv;
    QAction *MenuNy, *MenuOppna, *MenuSpara, *MenuSparaSom, *MenuStang;
    QLabel* LabelEjRatt; // "Ej rätt definierat"
    QPushButton *ButtonSpara, *ButtonStang;

protected:
    virtual void setLines(const QStringList& lines) = 0; // of a file, or none for a new one
    virtual QStringList lines() = 0;                     // what is to be saved
    // For files that are no text. False after a message; nothing has changed then.
    virtual bool readFile(const QString& path);
    virtual bool writeFile(const QString& path);
    virtual void SetReadOnly(bool readOnly);
    virtual int deepestLink() { return 0; } // see CmdSpara::AskSettingsName
    virtual bool maySave() { return true; } // under the current name; false after a message
    virtual void updateButtons();
    virtual void showHelp();

    void setWrong(bool wrong); // something in the window would be refused by the run: it cannot be saved
    void storeCell();          // that somebody is typing in; a shortcut or menu leaves it open
    bool ConfirmSaveChanges(); // true: go on
    void MenuNyClick();
    void MenuOppnaClick();
    bool MenuSparaClick(); // true when it is saved
    bool MenuSparaSomClick();
    void reject() override; // Escape, "Stäng" and the window's cross
    void showEvent(QShowEvent* event) override;

    QVBoxLayout* body; // of the derived editor, between menu and buttons
    QWidget* PanelBottomRight;
    QHBoxLayout* bottom;

private:
    bool LoadSettings(const QString& path);
    bool SaveSettings(const QString& path);
    void showCaption();

    const QString baseCaption_;
    QString helpTopic_, kind_, name_;
    bool kinds_ = true, readOnly_ = false, changed_ = false, wrong_ = false;
    Files::Stamp stamp_; // of the file as it was read or saved
};
