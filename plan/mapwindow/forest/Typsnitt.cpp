#include "plan/mapwindow/forest/Typsnitt.h"

#include "platform/base/Numbers.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

TfrmBestandsnummertypsnitt::TfrmBestandsnummertypsnitt(const StandNumbers::Font& font) {
    setObjectName(QStringLiteral("frmBestandsnummertypsnitt"));
    setWindowTitle(QStringLiteral("Typsnitt för beståndsnummer"));
    auto* column = new QVBoxLayout(this);
    auto* height = new QHBoxLayout;
    column->addLayout(height);
    auto* label = new QLabel(QStringLiteral("&Höjd i mm"));
    EditHojd = new QLineEdit(Numbers::formatFixedSv(font.millimetres, 1));
    EditHojd->setObjectName(QStringLiteral("EditHojd"));
    EditHojd->setFixedWidth(fontMetrics().averageCharWidth() * 8);
    label->setBuddy(EditHojd);
    height->addWidget(label);
    height->addWidget(EditHojd);
    height->addWidget(new QLabel(QStringLiteral("(0,1 - 25,5)")));
    height->addStretch();
    const auto box = [&](const char* name, const QString& text, bool on) {
        auto* made = new QCheckBox(text);
        made->setObjectName(QString::fromLatin1(name));
        made->setChecked(on);
        column->addWidget(made);
        return made;
    };
    CheckBoxFet = box("CheckBoxFet", QStringLiteral("&Fet"), font.bold);
    CheckBoxKursiv = box("CheckBoxKursiv", QStringLiteral("&Kursiv"), font.italic);
    CheckBoxUnderstruken = box("CheckBoxUnderstruken", QStringLiteral("&Understruken"), font.underline);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(QStringLiteral("Utför"), QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    EditHojd->selectAll();
}

StandNumbers::Font TfrmBestandsnummertypsnitt::chosen() const {
    const double height = Numbers::parse(EditHojd->text()).value_or(StandNumbers::Font().millimetres);
    return {std::clamp(height, 0.1, 25.5), CheckBoxFet->isChecked(), CheckBoxKursiv->isChecked(),
            CheckBoxUnderstruken->isChecked()};
}
