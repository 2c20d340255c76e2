// What new texts and symbol strings say and how they look, in the drawing-tool window; "Ändra" gives it to the text
// that was placed or fetched last.
#pragma once

#include <QWidget>
#include <functional>

class QDoubleSpinBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QSpinBox;
class QToolButton;

class TextPanel : public QWidget {
public:
    explicit TextPanel(QWidget* parent);
    void showKind(bool symbols, bool named); // texts or symbol strings; `named`: with their name in the register
    void showStyle();                        // whether the chosen code leaves it free
    void setSelected(bool selected);         // the store's current text may be changed
    void showSelected();                     // it may have been moved or deleted
    void load();                             // the text that a tool has fetched, to be changed
    void beginNew();                         // "Ny"
    void openForm();                         // "Karttext:", "Symboler:"

    // Of the drawing-tool window: ends what the tool is at; comes to where it is seen.
    std::function<void()> finish, comeForward;

private:
    QLineEdit* textField(const QString& name, int longest);
    QPushButton* button(const QString& name, const QString& text, const QString& hint, void (TextPanel::*run)());
    void store();
    void change();
    void editText();
    void nameAsText();
    void textAsName();
    bool placeNames() const; // the code's texts are names of a register of places
    int code() const;

    QPushButton *form_, *change_, *new_, *nameAsText_, *textAsName_;
    QLineEdit *text_, *group_, *parish_;
    QLabel *groupLabel_, *sizeLabel_, *count_;
    QDoubleSpinBox* size_;
    QSpinBox* place_;
    QToolButton *italic_, *bold_, *underline_;
    bool symbols_ = false, selected_ = false, showing_ = false;
};
