// The dialog in which the user picks a code of the map: one ("Välj kod"), or one that is to take another's place or to
// go ("Byt ut").
#pragma once

#include "maplib/Codes.h"

#include <QDialog>

class QComboBox;
class QDialogButtonBox;
class QLabel;
class QListWidget;
class QRadioButton;

struct CodeChoice {
    ObjectType type = ObjectType::Line;
    int from = -1;            // the code that is picked or replaced
    int to = -1;              // what takes its place; -1: the objects go
    bool fromIsGiven = false; // and can't be chosen
    bool replace = false;
    // `from` and `to` are symbols that symbol strings show, of the library that the symbol code `library` draws with.
    bool symbols = false;
    int library = 0;
};

// Only OK changes the choice, and OK waits until all codes are chosen.
bool chooseCodes(CodeChoice& choice, QWidget* parent = nullptr);
// Of one object that has the code `from`: the code it is to get, or -1 for none. Nothing after "Avbryt".
std::optional<int> chooseReplacement(ObjectType type, int from, int to);

class TFormGetObjekt : public QDialog {
public:
    TFormGetObjekt(const CodeChoice& choice, QWidget* parent);
    CodeChoice choice() const;

private:
    bool symbols() const; // "Utseende" is chosen
    void fill(QListWidget& list, int code);
    void showType();
    void updateLabels();

    CodeChoice given_;
    QComboBox *type_, *library_;
    QLabel* libraryText_;
    QListWidget *from_, *to_;
    QLabel *fromText_, *toText_;
    QRadioButton *replaces_, *deletes_;
    QDialogButtonBox* buttons_;
};
