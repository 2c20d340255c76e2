// The small window that tells what a run is doing.
#pragma once

#include <QDialog>

class QLabel;

class TFormInfoText : public QDialog {
    Q_OBJECT
public:
    explicit TFormInfoText(QWidget* parent = nullptr);
    QLabel* LabelInfo;
};

namespace MyInfTxt {

// `text` is the window's title; status texts appear in the window until it is closed. An unattended run has no window:
// there the text is a status text itself.
void ShowInfoText(const QString& text);
void CloseInfoText();

} // namespace MyInfTxt
