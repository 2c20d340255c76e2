#include "plan/mapwindow/bridge/SkapaNyKarta.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/Extracts.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NewProperty.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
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

    // They lie as on the map, and are made in the order that Tab goes and the text above tells.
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
    ewest = edit("ewest", QStringLiteral("&Väst"), 1, 0);
    eeast = edit("eeast", QStringLiteral("&Öst"), 1, 2);
    esouth = edit("esouth", QStringLiteral("&Syd"), 2, 1);
    enorth = edit("enorth", QStringLiteral("&Nord"), 0, 1);
    sides->setColumnStretch(3, 1);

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
    constexpr int largest = 30; // km
    const MapExtent wanted = extent();
    const int width = wanted.east - wanted.west, height = wanted.north - wanted.south;
    if (!wanted.good())
        messages().error(QStringLiteral("Felaktiga koordinater. Ange riktiga koordinater, tack"));
    else if (std::max(width, height) <= largest ||
             messages().ask(QStringLiteral("Kartan blir %1 km bred och %2 km hög. Står koordinaterna i rätt rutor?\n\n"
                                           "Vill du skapa en så stor karta?")
                                .arg(width)
                                .arg(height)) == Answer::Yes)
        QDialog::accept();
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

// The map program replaces only what is new: a single sheet, and no sections.
static QString whyNotAnew(const TActProjPara& property) {
    MapState map;
    QStringList sheets;
    if (const auto index = Files::readAll(DefFiler::SheetIndexPath(property.projectFolder, property.property));
        index && SheetIndex::read(*index, map))
        for (int row = 1; row <= MapState::rows; ++row)
            for (int column = 1; column <= MapState::columns; ++column)
                if (map.sheet(row, column).exists)
                    sheets += ProjUtil::SheetNumberText(row, column);
    if (sheets.size() > 1)
        return QStringLiteral("Det öppna delbladet är tomt, men kartan har fler: %1.")
            .arg(sheets.join(QStringLiteral(", ")));
    return Paths::fileExists(FastighetsFil(FrmUtsni::listName, property))
               ? QStringLiteral("Kartan har sparade utsnitt.")
               : QString();
}

void SkapaNyKarta::makeAnew(const TActProjPara& property) {
    if (const QString why = whyNotAnew(property); !why.isEmpty())
        return ShowInfo(why + QStringLiteral("\r\nDärför kan den inte skapas om med en annan utbredning."));
    if (messages().ask(QStringLiteral("Kartan är tom.\r\nVill du skapa om den med en annan utbredning?")) ==
            Answer::Yes &&
        makeMap(property) && ViewMain::window())
        ViewMain::window()->showStartView(); // not where the old one was looked at
}
