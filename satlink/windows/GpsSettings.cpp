#include "satlink/windows/GpsSettings.h"

#include "platform/base/Settings.h"
#include "platform/devices/SerialLine.h"
#include "satlink/TdmCom.h"

#include <QComboBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {

QComboBox* combo(const char* name, const QStringList& items) {
    auto* box = new QComboBox;
    box->setObjectName(QString::fromLatin1(name));
    box->addItems(items);
    return box;
}

QLabel* label(const char* name, const char* text, QWidget* buddy) {
    auto* label = new QLabel(QString::fromLatin1(text));
    label->setObjectName(QString::fromLatin1(name));
    label->setBuddy(buddy);
    return label;
}

// A text that is not in the list is shown in a field that one can write in, and selects nothing.
void select(QComboBox* box, const QString& text) {
    box->setCurrentIndex(box->findText(text, Qt::MatchFixedString));
    if (box->currentIndex() < 0 && box->isEditable())
        box->setEditText(text);
}

} // namespace

TfrmGpsSettings::TfrmGpsSettings(QWidget* owner)
    : QDialog(owner), cbxGPS(combo("cbxGPS", {"Garmin", "Magellan", "Navigator"})),
      cbxComport(combo("cbxComport", SerialLine::ports())),
      cbxBaud(
          combo("cbxBaud", {"150", "300", "600", "1200", "2400", "4800", "9600", "19200", "38400", "57600", "115200"})),
      memoStatus(new QPlainTextEdit), btnOk(new QPushButton(QStringLiteral("&Ok"))),
      btnCancel(new QPushButton(QStringLiteral("&Cancel"))) {
    setObjectName(QStringLiteral("frmGpsSettings"));
    setWindowTitle(QStringLiteral("GPS Settings"));
    btnOk->setObjectName(QStringLiteral("btnOk"));
    btnCancel->setObjectName(QStringLiteral("btnCancel"));
    btnOk->setDefault(true);
    cbxComport->setEditable(true);
    cbxComport->setInsertPolicy(QComboBox::NoInsert);

    auto* form = new QFormLayout;
    form->addRow(label("lblGpsType", "GPS-Type:", cbxGPS), cbxGPS);
    form->addRow(label("lblComPort", "Comport:", cbxComport), cbxComport);
    form->addRow(label("Label1", "Baud:", cbxBaud), cbxBaud);
    memoStatus->setObjectName(QStringLiteral("memoStatus"));
    memoStatus->setReadOnly(true);
    memoStatus->setFocusPolicy(Qt::NoFocus);
    memoStatus->setFrameShape(QFrame::NoFrame);
    memoStatus->viewport()->setAutoFillBackground(false);
    memoStatus->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    memoStatus->setFixedHeight(16);
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(btnOk);
    buttons->addWidget(btnCancel);
    auto* column = new QVBoxLayout(this);
    column->addLayout(form);
    column->addWidget(memoStatus);
    column->addLayout(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);

    FormShow();
    connect(cbxGPS, &QComboBox::currentIndexChanged, this, [this] { cbxGPSChange(); });
    connect(cbxBaud, &QComboBox::activated, this, [this] { baudChosen_ = true; });
    connect(btnOk, &QPushButton::clicked, this, [this] { btnOkClick(); });
    connect(btnCancel, &QPushButton::clicked, this, [this] { btnCancelClick(); });
}

void TfrmGpsSettings::FormShow() {
    const QString key = satlinkKey("Setting");
    select(cbxComport, Settings::text(key, QStringLiteral("ComPort"), QStringLiteral("Com1")));
    select(cbxGPS, Settings::text(key, QStringLiteral("GPSName"), QStringLiteral("Garmin")));
    select(cbxBaud, Settings::text(key, QStringLiteral("Baud"), QStringLiteral("9600")));
}

void TfrmGpsSettings::cbxGPSChange() {
    select(cbxBaud, cbxGPS->currentIndex() == 0 ? QStringLiteral("9600") : QStringLiteral("4800"));
}

// A receiver that the list does not have keeps its type, and its speed unless one was chosen.
void TfrmGpsSettings::btnOkClick() {
    const QString key = satlinkKey("Setting");
    if (!cbxComport->currentText().isEmpty())
        Settings::setText(key, QStringLiteral("ComPort"), cbxComport->currentText());
    const bool typeChosen = cbxGPS->currentIndex() >= 0;
    if (typeChosen)
        Settings::setText(key, QStringLiteral("GPSName"), cbxGPS->currentText());
    if ((typeChosen || baudChosen_) && cbxBaud->currentIndex() >= 0)
        Settings::setText(key, QStringLiteral("Baud"), cbxBaud->currentText());
    accept();
}
