// The group "Utkörning" or "Inkörning" of a run's window: the folder, and what one file takes or gives. In place of the
// one file there may be several: those of a settings file of their own ("Eu", "Oi"), or what the run's settings list.
#pragma once

#include "rivycmd/cmd/Run.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QToolButton;

class RunRows {
public:
    struct Controls {
        QCheckBox* own;   // "Egen definierade"
        QComboBox* files; // that have lists of their own
        QLineEdit *folder, *types, *file;
        QToolButton* chooseFolder;
        QLabel *labelTypes, *labelFile, *help;
    };
    // `kind` is that of the files ("Eu"), `key` what their rows stand behind ("EXPORT").
    RunRows(const Controls& controls, const QString& kind, const QString& key, const Run& run, const QString& folder,
            const QStringList& rows);

    QString folder() const;
    QStringList rows() const; // values of the key; none: the file has none
    bool single() const { return which() == One; }
    void show(const QString& row); // the one file: "0101;P L;Vägar"
    void update(const QString& help);
    void tell(const QString& head) const; // in a box, where there are several
    static QString logFile();             // that the run's settings have named, as a settings file has it; empty: none
    QStringList section(const QStringList& written) const; // as a settings file has it, linked where it is a file's

private:
    enum Which { One, OfFile, Given };
    Which which() const;

    const Controls c_;
    const QString kind_, key_;
    const QStringList given_;
    QString sheets_; // the one file's own
};
