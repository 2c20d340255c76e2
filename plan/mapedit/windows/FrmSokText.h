// "Sök text": finds texts of the map, shows them one after the other and replaces them.
#pragma once

#include "plan/mapedit/tools/TextSearch.h"

#include <QWidget>
#include <functional>

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

class TFormSokText : public QWidget {
public:
    explicit TFormSokText(QWidget* parent);
    std::function<void()> finish;              // ends what the drawing-tool window is doing
    std::function<void(int code)> showCurrent; // the store's current text, in that window

protected:
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override; // Escape closes it

private:
    enum Button { Search, Previous, Next, Replace, ReplaceAll, buttons };
    void clicked(Button button);
    void showHit();
    void searchChanged();
    void update();

    TextSearch search_;
    QLineEdit *pattern_, *with_;
    QRadioButton *mapText_, *registerText_;
    QCheckBox* allCodes_;
    QComboBox* codes_;
    QLabel *count_, *info_;
    std::array<QPushButton*, buttons> buttons_{};
};
