// The settings dialog: which receiver, on which port, how fast. Texts are written only after OK.
#pragma once

#include <QDialog>

class QComboBox;
class QPlainTextEdit;
class QPushButton;

class TfrmGpsSettings : public QDialog {
public:
    explicit TfrmGpsSettings(QWidget* owner);

private:
    void FormShow();
    void cbxGPSChange();
    void btnOkClick();
    void btnCancelClick() { reject(); }

    QComboBox *cbxGPS, *cbxComport, *cbxBaud;
    QPlainTextEdit* memoStatus; // stays empty
    QPushButton *btnOk, *btnCancel;
    bool baudChosen_ = false;
};
