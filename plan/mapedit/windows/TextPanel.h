// What new texts and symbol strings say and how they look, in the drawing-tool window; "Ändra" gives it to the text
// that was placed or fetched last.
#pragma once

#include <QWidget>

class QDoubleSpinBox;
class QLineEdit;
class QPushButton;
class QSpinBox;
class QToolButton;

class TextPanel : public QWidget {
public:
    explicit TextPanel(QWidget* parent);
    void showKind(bool symbols); // texts or symbol strings
    void showStyle();            // whether the chosen code leaves it free
    void setSelected(bool selected);
    void load(); // the text that a tool has fetched, to be changed

private:
    void store();
    void change();

    QLineEdit *text_, *group_;
    QDoubleSpinBox* size_;
    QSpinBox* place_;
    QToolButton *italic_, *bold_, *underline_;
    QPushButton* change_;
    bool symbols_ = false, showing_ = false;
};
