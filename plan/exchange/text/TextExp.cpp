#include "plan/exchange/text/TextExp.h"

#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "platform/base/FileError.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/FormState.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

namespace {

constexpr int filesKept = 10;

QString fileList() {
    return Paths::join(Paths::programFolder(), QStringLiteral("TEXTEXP.LST"));
}

} // namespace

TfrmTextExport::TfrmTextExport(Mode mode, const QString& file, TDataModule1& plan)
    : mode_(mode), file_(file), plan_(plan) {
    setObjectName(QStringLiteral("frmTextExport"));
    const TActProjPara& property = plan.project();
    setWindowTitle(
        mode == Mode::Text
            ? QStringLiteral("Exportera %1 som text").arg(Paths::join(property.projectFolder, property.property))
            : QStringLiteral("%1-export(%2)")
                  .arg(mode == Mode::ArcView ? QStringLiteral("ArcView") : QStringLiteral("MapInfo"),
                       Paths::nameOf(file)));
    buildChoices();
    RestoreFormPos(this);
    if (mode == Mode::Text) {
        const QStringList used = Text::readLines(fileList()).lines;
        cbFiles->addItems(used.mid(std::max<qsizetype>(0, used.size() - filesKept)));
        cbFiles->setEditText(property.property + QStringLiteral(".txt"));
        return;
    }
    cbFiles->setEditText(file);
    for (QWidget* fixed : std::initializer_list<QWidget*>{cbFiles, delimField, delimText, delimPost, bHeader, bDBHeader,
                                                          findChild<QPushButton*>(QStringLiteral("btnPickFile")),
                                                          findChild<QPushButton*>(QStringLiteral("btnDefault"))})
        fixed->setEnabled(false);
    bOEM->setEnabled(mode == Mode::ArcView);
    bText->setCurrentIndex(mode == Mode::ArcView ? 0 : 1);
    bHeader->setChecked(mode == Mode::ArcView);
}

void TfrmTextExport::buildChoices() {
    auto* column = new QVBoxLayout(this);
    auto* form = new QFormLayout;
    column->addLayout(form);
    cbFiles = new QComboBox;
    cbFiles->setObjectName(QStringLiteral("cbFiles"));
    cbFiles->setEditable(true);
    cbFiles->setMinimumWidth(fontMetrics().averageCharWidth() * 44);
    auto* pick = new QPushButton(QStringLiteral("&Bläddra..."));
    pick->setObjectName(QStringLiteral("btnPickFile"));
    auto* place = new QHBoxLayout;
    place->addWidget(cbFiles, 1);
    place->addWidget(pick);
    auto* file = new QLabel(QStringLiteral("&Fil:"));
    file->setBuddy(cbFiles);
    form->addRow(file, place);
    const auto choice = [&](const char* name, const QString& caption, const QStringList& items) {
        auto* combo = new QComboBox;
        combo->setObjectName(QString::fromLatin1(name));
        combo->addItems(items);
        form->addRow(caption, combo);
        return combo;
    };
    delimField = choice(
        "delimField", QStringLiteral("Fältskiljetecken"),
        {QStringLiteral("kommatecken ( , )"), QStringLiteral("semikolon ( ; )"), QStringLiteral("tabulator ( ^t )")});
    delimText =
        choice("delimText", QStringLiteral("Textavgränsare"),
               {QStringLiteral("situationstecken ( \" )"), QStringLiteral("apostrof ( ' )"), QStringLiteral("inget")});
    bOEM = choice("bOEM", QStringLiteral("Textformat"), {QStringLiteral("ANSI"), QStringLiteral("OEM")});
    delimPost = choice("delimPost", QStringLiteral("Postavskiljare"),
                       {QStringLiteral("CR/LF"), QStringLiteral("LF/CR"), QStringLiteral("CR"), QStringLiteral("LF")});
    bText = choice("bText", QStringLiteral("Kod/Klartext"),
                   {QStringLiteral("Numeriska koder"), QStringLiteral("Klartext")});
    bHeader = new QCheckBox(QStringLiteral("Inkludera"));
    bHeader->setObjectName(QStringLiteral("bHeader"));
    form->addRow(QStringLiteral("Rubrik"), bHeader);
    bDBHeader = choice("bDBHeader", {}, {QStringLiteral("Namn"), QStringLiteral("Variabel")});

    lResult = new QLabel;
    lResult->setObjectName(QStringLiteral("lResult"));
    lResult->setWordWrap(true);
    lResult->setTextInteractionFlags(Qt::TextSelectableByMouse);
    column->addWidget(lResult);
    auto* buttons = new QDialogButtonBox;
    btnOk = buttons->addButton(QStringLiteral("&Exportera"), QDialogButtonBox::ActionRole);
    btnOk->setObjectName(QStringLiteral("btnOk"));
    btnOk->setDefault(true);
    auto* standard = buttons->addButton(QStringLiteral("S&tandard"), QDialogButtonBox::ActionRole);
    standard->setObjectName(QStringLiteral("btnDefault"));
    buttons->addButton(QStringLiteral("&Stäng"), QDialogButtonBox::RejectRole)
        ->setObjectName(QStringLiteral("btnCancel"));
    column->addWidget(buttons);
    Standard();

    connect(pick, &QPushButton::clicked, this, &TfrmTextExport::btnPickFileClick);
    connect(btnOk, &QPushButton::clicked, this, &TfrmTextExport::btnOkClick);
    connect(standard, &QPushButton::clicked, this, &TfrmTextExport::Standard);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(bHeader, &QCheckBox::toggled, bDBHeader, &QWidget::setEnabled);
    connect(cbFiles, &QComboBox::editTextChanged, this,
            [this](const QString& text) { btnOk->setEnabled(!text.isEmpty()); });
}

void TfrmTextExport::Standard() {
    delimField->setCurrentIndex(1);
    bText->setCurrentIndex(1);
    bHeader->setChecked(true);
    for (QComboBox* first : {delimText, bOEM, delimPost, bDBHeader})
        first->setCurrentIndex(0);
}

// A name without a folder lies in the property's.
QString TfrmTextExport::target() const {
    const QString name = cbFiles->currentText().trimmed();
    return name.isEmpty() || !Paths::folderOf(name).isEmpty() ? name : FastighetsFil(name, plan_.project());
}

void TfrmTextExport::btnPickFileClick() {
    const QString chosen = messages().saveFile(QStringLiteral("Exportera till..."), target(),
                                               QStringLiteral("Textfiler (*.txt *.csv);;Alla filer (*)"));
    if (chosen.isEmpty())
        return;
    if (cbFiles->findText(chosen) < 0)
        cbFiles->addItem(chosen);
    cbFiles->setCurrentIndex(cbFiles->findText(chosen));
}

TextFormat TfrmTextExport::format() const {
    static const QByteArray records[] = {"\r\n", "\n\r", "\r", "\n"};
    return {QStringLiteral(",;\t")[delimField->currentIndex()],
            delimText->currentIndex() == 2 ? QChar() : QStringLiteral("\"'")[delimText->currentIndex()],
            records[delimPost->currentIndex()], bOEM->currentIndex() == 1, bText->currentIndex() == 0};
}

TextExport::Outcome TfrmTextExport::run(LongRun& run) {
    if (mode_ == Mode::FieldMap) {
        const QString names = Paths::join(Paths::programFolder(), QStringLiteral("gsy2lif.fields"));
        const StandColumns columns = StandColumns::mapped(plan_, names);
        if (!columns.unknown().isEmpty())
            ShowWarning(QStringLiteral("Beståndsregistret saknar fält som nämns i %1. De får ingen kolumn.\r\n%2")
                            .arg(names, columns.unknown().join(QStringLiteral(", "))));
        return TextExport::addToMid(file_, columns, true, format(), plan_, run);
    }
    const StandColumns columns = StandColumns::chosen(plan_, bDBHeader->currentIndex() == 1);
    if (columns.all().empty() && mode_ != Mode::MapInfo) // which gets the stands' numbers and notes all the same
        throw FileError(QStringLiteral("Inga fält är valda för export. Kryssa för dem under \"Aktiva fält...\"."));
    switch (mode_) {
    case Mode::ArcView:
        return TextExport::addToDbf(file_, columns, format(), plan_, run);
    case Mode::MapInfo:
        return TextExport::addToMid(file_, columns, false, format(), plan_, run);
    default:
        return TextExport::writeText(target(), columns, format(), bHeader->isChecked(), plan_, run);
    }
}

void TfrmTextExport::btnOkClick() {
    if (target().isEmpty()) {
        ShowError(QStringLiteral("Du måste ange en fil att skriva resultatet till!"));
        return;
    }
    if (mode_ == Mode::Text && cbFiles->findText(cbFiles->currentText()) < 0)
        cbFiles->addItem(cbFiles->currentText());
    lResult->clear();
    TextExport::Outcome outcome;
    try {
        const RunScope scope(plan_);
        LongRun progress(QStringLiteral("Exporterar..."), AntalBestand(plan_));
        outcome = run(progress);
    } catch (const FileError& error) {
        ShowError(error.text());
        return;
    }
    if (!outcome.complete)
        ShowWarning(QStringLiteral("Export avbruten!"));
    if (!outcome.missing.isEmpty()) {
        const QString list = Paths::join(Paths::programFolder(), QStringLiteral("missing.lst"));
        Text::writeLines(list, outcome.missing);
        ShowError(QStringLiteral("Poster saknades, de är sparade i .\\missing.lst.\r\n%1").arg(Paths::resolve(list)));
    }
    if (mode_ != Mode::Text)
        accept();
    else if (outcome.complete)
        lResult->setText(QStringLiteral("%1 är skriven.").arg(Paths::resolve(target())));
}

void TfrmTextExport::done(int result) {
    SaveFormPos(this);
    if (mode_ == Mode::Text) {
        QStringList files;
        for (int i = 0; i < cbFiles->count(); ++i)
            files += cbFiles->itemText(i);
        Text::writeLines(fileList(), files);
    }
    QDialog::done(result);
}

void TfrmTextExport::ExportText(TDataModule1& plan) {
    TfrmTextExport(Mode::Text, {}, plan).exec();
}
void TfrmTextExport::ExportArcViewAttributes(const QString& dbf, TDataModule1& plan) {
    TfrmTextExport(Mode::ArcView, dbf, plan).exec();
}
void TfrmTextExport::ExportMapInfoAttributes(const QString& mid, TDataModule1& plan) {
    TfrmTextExport(Mode::MapInfo, mid, plan).exec();
}
void TfrmTextExport::ReadFieldNameMap(const QString& mid, TDataModule1& plan) {
    TfrmTextExport(Mode::FieldMap, mid, plan).exec();
}
