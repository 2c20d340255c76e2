#include "plan/stands/economy/VolumeQuestion.h"

#include "platform/base/Numbers.h"

#include <QBoxLayout>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

bool FragaUppdateraVolym(double productiveArea, double totalVolume, double historyArea, double historyVolume) {
    QDialog window;
    window.setObjectName(QStringLiteral("frmUppdateraVolym"));
    window.setWindowTitle(QStringLiteral("Uppdatera volymer?"));
    auto* column = new QVBoxLayout(&window);
    column->setSpacing(12);
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(24);
    column->addLayout(grid);
    grid->addWidget(new QLabel(QStringLiteral("Tot")), 0, 1, Qt::AlignRight);
    grid->addWidget(new QLabel(QStringLiteral("/ha")), 0, 2, Qt::AlignRight);
    struct Line {
        const char *name, *text;
        double volume, area;
    };
    const double after = totalVolume - historyVolume;
    const Line lines[] = {{"Fore", "Volym före avverkning", totalVolume, productiveArea},
                          {"Avverkad", "Avverkad volym", historyVolume, historyArea},
                          {"Efter", "Volym efter avverkning", after > 0 ? after : 0, productiveArea}};
    int row = 0;
    for (const Line& line : lines) {
        grid->addWidget(new QLabel(QString::fromUtf8(line.text)), ++row, 0);
        auto* total = new QLabel(Numbers::formatFixedSv(line.volume, 0));
        total->setObjectName(QStringLiteral("lbl%1Tot").arg(QString::fromLatin1(line.name)));
        // Without an area there is no volume per hectare.
        auto* perHectare = new QLabel(line.area > 0 ? Numbers::formatFixedSv(line.volume / line.area, 0) : QString());
        perHectare->setObjectName(QStringLiteral("lbl%1Ha").arg(QString::fromLatin1(line.name)));
        grid->addWidget(total, row, 1, Qt::AlignRight);
        grid->addWidget(perHectare, row, 2, Qt::AlignRight);
    }
    auto* question = new QLabel(QStringLiteral("<b>Vill du uppdatera beståndsförrådet?</b><br>"
                                               "Glöm inte att uppdatera övriga beståndsvariabler!"));
    question->setTextFormat(Qt::RichText);
    column->addWidget(question);
    QDialogButtonBox buttons;
    QPushButton* yes = buttons.addButton(QStringLiteral("&Ja"), QDialogButtonBox::YesRole);
    QPushButton* no = buttons.addButton(QStringLiteral("&Nej"), QDialogButtonBox::NoRole);
    yes->setObjectName(QStringLiteral("btnJa"));
    no->setObjectName(QStringLiteral("btnNej"));
    yes->setAutoDefault(false);
    no->setDefault(true);
    column->addWidget(&buttons);
    no->setFocus();
    QObject::connect(yes, &QPushButton::clicked, &window, &QDialog::accept);
    QObject::connect(no, &QPushButton::clicked, &window, &QDialog::reject);
    return window.exec() == QDialog::Accepted;
}
