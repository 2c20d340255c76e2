#include "plan/mapwindow/bridge/SkapaNyKarta.h"

#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NewProperty.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

TfrmSkapaKarta::TfrmSkapaKarta() {
    setObjectName(QStringLiteral("TfrmSkapaKarta"));
    setWindowTitle(QStringLiteral("Skapa karta"));
    auto* column = new QVBoxLayout(this);
    auto* explanation =
        new QLabel(QStringLiteral("Kartans utbredning anges med hela kilometer. Ett ekonomiskt blad är 5*5 km.\r\n\r\n"
                                  "Du kan exempelvis ange Väst 1350, Öst 1355, Syd 6230 och Norr 6235.\r\n\r\n"
                                  "Du bör undvika att ange utbredning större än 30*30 km.\r\n\r\n"
                                  "I SWEREF 99 TM, som kartor har sedan 2007, kan det vara Väst 500, Öst 505, Syd 6360 "
                                  "och Norr 6365."));
    column->addWidget(explanation);

    // As they lie on the map; Tab follows the text above, and west and south fill in the side across them.
    auto* sides = new QGridLayout;
    column->addLayout(sides);
    const auto edit = [&](const char* name, const QString& text, int row, int place) {
        auto* line = new QLineEdit;
        line->setObjectName(QString::fromLatin1(name));
        line->setMaxLength(6);
        line->setFixedWidth(fontMetrics().averageCharWidth() * 14);
        auto* label = new QLabel(text);
        label->setBuddy(line);
        sides->addWidget(label, row * 2, place);
        sides->addWidget(line, row * 2 + 1, place);
        return line;
    };
    enorth = edit("enorth", QStringLiteral("&Nord"), 0, 1);
    ewest = edit("ewest", QStringLiteral("&Väst"), 1, 0);
    eeast = edit("eeast", QStringLiteral("&Öst"), 1, 2);
    esouth = edit("esouth", QStringLiteral("&Syd"), 2, 1);
    sides->setColumnStretch(3, 1);
    setTabOrder(ewest, eeast);
    setTabOrder(eeast, esouth);
    setTabOrder(esouth, enorth);

    auto* buttons = new QDialogButtonBox;
    auto* create = buttons->addButton(QStringLiteral("Skapa"), QDialogButtonBox::AcceptRole);
    create->setObjectName(QStringLiteral("btnSkapa"));
    create->setDefault(true);
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &TfrmSkapaKarta::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    constexpr int economicSheet = 5; // km
    const auto completes = [this](QLineEdit* from, QLineEdit* other) {
        connect(from, &QLineEdit::editingFinished, this, [=] {
            bool number = false;
            const int value = from->text().trimmed().toInt(&number);
            if (number && other->text().isEmpty())
                other->setText(QString::number(value + economicSheet));
        });
    };
    completes(ewest, eeast);
    completes(esouth, enorth);
    ewest->setFocus();
}

MapExtent TfrmSkapaKarta::extent() const {
    const auto km = [](const QLineEdit* edit) { return edit->text().trimmed().toInt(); };
    return {km(ewest), km(eeast), km(esouth), km(enorth)};
}

void TfrmSkapaKarta::accept() {
    if (extent().good())
        QDialog::accept();
    else
        messages().error(QStringLiteral("Felaktiga koordinater. Ange riktiga koordinater, tack"));
}

std::optional<MapExtent> SkapaNyKarta::AskMapExtent() {
    TfrmSkapaKarta dialog;
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.extent()) : std::nullopt;
}

static const QString script = QStringLiteral("K_KVKARTA.INS");

static bool makeMap(const TActProjPara& property) {
    const std::optional<MapExtent> extent = SkapaNyKarta::AskMapExtent();
    if (!extent)
        return false;
    if (!extent->good()) {
        ShowError(QStringLiteral("Felaktiga koordinater. Ingen karta kommer att skapas."));
        return false;
    }
    // Older projects lack what the map program looks for there.
    if (QString error; !PropertyMaker::createProject(property.projectFolder, &error)) {
        ShowError(error);
        return false;
    }
    return rivysupport::RunScript(script,
                                  QStringLiteral("west=%1,east=%2,south=%3,north=%4")
                                      .arg(extent->west)
                                      .arg(extent->east)
                                      .arg(extent->south)
                                      .arg(extent->north),
                                  property) &&
           MapKeys::hasMap(property);
}

bool SkapaNyKarta::offerMap(const TActProjPara& property) {
    if (!Settings::boolean(Settings::root, QStringLiteral("SkapaKarta"), true) || !rivysupport::InsFileExists(script)) {
        ShowInfo(QStringLiteral("Fastigheten har ingen karta."));
        return false;
    }
    return messages().ask(QStringLiteral("Det verkar inte finnas någon karta.\r\nVill du skapa en?")) == Answer::Yes &&
           makeMap(property);
}

void SkapaNyKarta::makeAnew(const TActProjPara& property) {
    if (messages().ask(QStringLiteral("Kartan är tom.\r\nVill du skapa om den med en annan utbredning?")) ==
        Answer::Yes)
        makeMap(property);
}
