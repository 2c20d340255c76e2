#include "plan/gsydef/Gsydef.h"

#include "common/Project.h"
#include "common/records/CodeRecords.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/WindowHost.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QCommandLineParser>
#include <QDate>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QToolButton>
#include <cstdio>

namespace {

// A property's county says where its normal yields come from.
bool knownCounty(int code) {
    try {
        RegisterWalk counties(Paths::join(HelpregDir(), QStringLiteral("county.btr")), County::definition());
        return code > 0 && counties.isOpen() && counties.find({code});
    } catch (const RegisterError& error) {
        fprintf(stderr, "%s\n", error.what());
        return false;
    }
}

} // namespace

TFormNyFastighet::TFormNyFastighet(const QString& projectFolder) {
    setObjectName(QStringLiteral("TFormNyFastighet"));
    setWindowTitle(QStringLiteral("Ny fastighet"));
    setWindowIcon(icon(QStringLiteral("property")));
    auto* column = new QVBoxLayout(this);
    auto* form = new QFormLayout;
    column->addLayout(form);
    const auto edit = [&](const char* name, const QString& label, int longest) {
        auto* line = new QLineEdit;
        line->setObjectName(QString::fromLatin1(name));
        line->setMaxLength(longest);
        form->addRow(label, line);
        return line;
    };
    auto* project = new QHBoxLayout;
    EditProjekt = new QLineEdit(projectFolder);
    EditProjekt->setObjectName(QStringLiteral("EditProjekt"));
    auto* browse = new QToolButton;
    browse->setObjectName(QStringLiteral("btnMapp"));
    browse->setIcon(icon(QStringLiteral("open")));
    browse->setToolTip(QStringLiteral("Välj mapp"));
    project->addWidget(EditProjekt);
    project->addWidget(browse);
    auto* label = new QLabel(QStringLiteral("&Projektets mapp:"));
    label->setBuddy(EditProjekt);
    form->addRow(label, project);
    EditNamn = edit("EditNamn", QStringLiteral("Fastighetens &namn:"), 40);
    EditBeteckning = edit("EditBeteckning", QStringLiteral("&Beteckning:"), 79);
    EditAgare = edit("EditAgare", QStringLiteral("Ä&gare:"), 79);
    ComboBoxLan = new QComboBox;
    ComboBoxLan->setObjectName(QStringLiteral("ComboBoxLan"));
    ComboBoxLan->addItem(QString(), 0);
    guarded(QStringLiteral("Län"), [this] {
        RegisterWalk counties(Paths::join(HelpregDir(), QStringLiteral("county.btr")), County::definition());
        while (counties.isOpen() && counties.next())
            ComboBoxLan->addItem(counties.row<County>().COUNTY.text(), int(counties.row<County>().COUNTYKOD));
    });
    form->addRow(QStringLiteral("&Län:"), ComboBoxLan);
    EditAr = new QSpinBox;
    EditAr->setObjectName(QStringLiteral("EditAr"));
    EditAr->setRange(1950, 2150);
    EditAr->setValue(QDate::currentDate().year());
    form->addRow(QStringLiteral("Plan&år:"), EditAr);
    EditProjekt->setMinimumWidth(fontMetrics().averageCharWidth() * 50);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    auto* make = buttons->addButton(QStringLiteral("&Skapa"), QDialogButtonBox::ActionRole);
    make->setObjectName(QStringLiteral("btnSkapa"));
    make->setDefault(true);
    buttons->button(QDialogButtonBox::Close)->setAutoDefault(false);
    auto* missing = new QLabel; // or what "Skapa" does without a name
    missing->setObjectName(QStringLiteral("LabelSaknas"));
    auto* lastRow = new QHBoxLayout;
    lastRow->addWidget(missing, 1);
    lastRow->addWidget(buttons);
    column->addLayout(lastRow);
    const auto follow = [this, make, missing] {
        const bool projectOnly = EditNamn->text().trimmed().isEmpty();
        QStringList wanted;
        if (EditProjekt->text().trimmed().isEmpty())
            wanted << QStringLiteral("projektets mapp");
        if (!projectOnly && ComboBoxLan->currentData().toInt() <= 0)
            wanted << QStringLiteral("län");
        make->setEnabled(wanted.isEmpty());
        missing->setText(!wanted.isEmpty() ? QStringLiteral("Saknas: ") + wanted.join(QStringLiteral(", "))
                         : projectOnly     ? QStringLiteral("Utan namn skapas bara projektet.")
                                           : QString());
    };
    follow();
    connect(EditProjekt, &QLineEdit::textChanged, this, follow);
    connect(EditNamn, &QLineEdit::textChanged, this, follow);
    connect(ComboBoxLan, &QComboBox::currentIndexChanged, this, follow);
    connect(browse, &QToolButton::clicked, this, [this] { chooseFolder(); });
    connect(make, &QPushButton::clicked, this, [this] { create(); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    RestoreFormPos(this, true, false);
    EditNamn->setFocus();
}

void TFormNyFastighet::chooseFolder() {
    if (const QString folder = messages().chooseFolder(QStringLiteral("Projektets mapp"), EditProjekt->text());
        !folder.isEmpty())
        EditProjekt->setText(folder);
}

void TFormNyFastighet::create() {
    // Whole, since the program may be started in another folder next time.
    const QString name = EditNamn->text().trimmed(), project = Paths::resolve(EditProjekt->text().trimmed());
    EditProjekt->setText(project);
    const auto offer = [&](const QString& property) {
        PublishNewProperty({.programFolder = Paths::programFolder(),
                            .projectFolder = project,
                            .property = property,
                            .year = QString::number(EditAr->value())});
    };
    QString error;
    if (name.isEmpty()) {
        if (!PropertyMaker::createProject(project, &error))
            return messages().error(error);
        offer({});
        return messages().info(
            QStringLiteral("Projektet %1 finns nu att välja med Arkiv, Öppna fastighet.").arg(project));
    }
    if (!PropertyMaker::create({.projectFolder = project,
                                .name = name,
                                .year = EditAr->value(),
                                .title = EditBeteckning->text().trimmed(),
                                .owner = EditAgare->text().trimmed(),
                                .county = ComboBoxLan->currentData().toInt()},
                               &error)) {
        messages().error(error);
        return;
    }
    offer(PropertyMaker::folderName(name));
    messages().info(QStringLiteral("%1 är skapad. Den öppnas med Arkiv, Öppna fastighet.").arg(name));
    EditNamn->clear(); // the next one
    EditBeteckning->clear();
    EditNamn->setFocus();
}

int RunGsydef(int argc, char** argv) {
    if (argc < 2) {
        Application app(argc, argv, QStringLiteral("Gsydef"));
        installWindowHost();
        const QString last = PublishedProject().projectFolder;
        QString proposed = Paths::proposedFolder();
        if (!Paths::samePath(proposed, Paths::programFolder())) // among the user's documents
            proposed = Paths::join(proposed, QStringLiteral("Skogsbruksplaner"));
        TFormNyFastighet form(!Paths::folderExists(last) || Paths::samePath(last, Paths::programFolder()) ? proposed
                                                                                                          : last);
        form.exec();
        SaveFormPos(&form);
        return 0;
    }
    const QCoreApplication app(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription(
        QStringLiteral("Skapar projekt och fastigheter. Utan argument visas ett fönster."));
    const auto option = [&](const char* name, const char* text, const char* value) {
        parser.addOption({QString::fromLatin1(name), QString::fromUtf8(text), QString::fromUtf8(value)});
    };
    option("project", "Projektets mapp; skapas om den saknas.", "MAPP");
    option("property", "Fastighetens namn. Utan det skapas bara projektet.", "NAMN");
    option("year", "Planår; annars innevarande år.", "ÅR");
    option("title", "Fastighetsbeteckning.", "TEXT");
    option("owner", "Ägare.", "TEXT");
    option("county", "Länets kod; behövs för en fastighet.", "KOD");
    parser.addHelpOption();
    parser.process(app);
    const QString folder = parser.value(QStringLiteral("project")), name = parser.value(QStringLiteral("property"));
    const auto number = [&](const char* option, int otherwise) {
        const QString text = parser.value(QString::fromLatin1(option));
        bool good = true;
        const int value = text.isEmpty() ? otherwise : text.toInt(&good);
        return good ? value : -1;
    };
    const int year = number("year", QDate::currentDate().year()), county = number("county", 0);
    if (folder.isEmpty() || year < 0 || county < 0 || !parser.positionalArguments().isEmpty()) {
        fputs(parser.helpText().toLocal8Bit().constData(), stderr);
        return 2;
    }
    if (!name.isEmpty() && !knownCounty(county)) {
        const QString given = parser.value(QStringLiteral("county"));
        fprintf(stderr, "%s\n",
                (given.isEmpty() ? QStringLiteral("Länets kod saknas (--county).")
                                 : QStringLiteral("%1 är ingen känd länskod.").arg(given))
                    .toUtf8()
                    .constData());
        return 1;
    }
    const QString path = Paths::resolve(folder);
    QString error;
    if (name.isEmpty() ? PropertyMaker::createProject(path, &error)
                       : PropertyMaker::create({.projectFolder = path,
                                                .name = name,
                                                .year = year,
                                                .title = parser.value(QStringLiteral("title")),
                                                .owner = parser.value(QStringLiteral("owner")),
                                                .county = county},
                                               &error))
        return 0;
    fprintf(stderr, "%s\n", error.toUtf8().constData());
    return 1;
}
