// The small window that tells what a run is doing, and the question that Escape asks.
#pragma once

#include <QDialog>

class QLabel;

class TFormInfoText : public QDialog {
    Q_OBJECT
public:
    explicit TFormInfoText(QWidget* parent = nullptr);
    QLabel* LabelInfo;
};

class TFormJaNej : public QDialog {
    Q_OBJECT
public:
    explicit TFormJaNej(QWidget* parent = nullptr);
    QLabel* LabelInfo;
};

namespace MyInfTxt {

void ShowInfoText(const QString& text); // status texts then appear in the window
void CloseInfoText();

} // namespace MyInfTxt

namespace MyJaNej {

bool AskJaNej(const QString& text);

} // namespace MyJaNej
