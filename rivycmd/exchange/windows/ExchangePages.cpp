#include "rivycmd/exchange/windows/ExchangePages.h"

#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/extents/FrmUtbre.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/window/FieldsForm.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/export/ExpoKomm.h"
#include "rivycmd/exchange/import/ImpoFrm.h"
#include "rivycmd/exchange/import/ImpoKomm.h"

#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QScrollArea>
#include <QTabBar>
#include <QTabWidget>
#include <QToolButton>

namespace {

// What the two pages share: a drop-down list of formats with the parameters of the one that is chosen, and the tabs.
template <class Job> class Page : public RunPage {
public:
    explicit Page(const Job& job) : job_(job) {
        tabs_ = new QTabWidget;
        tabs_->tabBar()->setObjectName(QStringLiteral("TabControl1"));
        auto* main = new QWidget;
        rows_ = new QFormLayout(main);
        tabs_->addTab(main, QStringLiteral("Parametrar"));
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(tabs_);
    }

protected:
    template <class Control> Control* row(const QString& caption, const char* name, QWidget* beside = nullptr) {
        auto* control = new Control;
        control->setObjectName(QLatin1String(name));
        if (!beside) {
            rows_->addRow(caption, control);
            return control;
        }
        auto* line = new QHBoxLayout;
        line->addWidget(control, 1);
        line->addWidget(beside);
        rows_->addRow(caption, line);
        return control;
    }
    static QToolButton* dots(const char* name) {
        auto* button = new QToolButton;
        button->setObjectName(QLatin1String(name));
        button->setText(QStringLiteral(".."));
        return button;
    }
    QLineEdit* edit(const QString& caption, const char* name, const QString& text, QWidget* beside = nullptr) {
        auto* control = row<QLineEdit>(caption, name, beside);
        control->setText(text);
        connect(control, &QLineEdit::textChanged, this, [this] { tell(); });
        return control;
    }

    void formats(QString MapFormat::*caption, const std::vector<FormatParameter<Job>> MapFormat::*parameters) {
        auto* combo = row<QComboBox>(QStringLiteral("Filformat:"), "ComboBoxFormat");
        for (const MapFormat& format : mapFormats())
            if (!(format.*caption).isEmpty())
                combo->addItem(format.*caption, format.word);
        combo->setCurrentIndex(combo->findData(job_.format->word));
        format_ = tab(QStringLiteral("Format"), [this, parameters](Fields& f) {
            for (const FormatParameter<Job>& parameter : job_.format->*parameters)
                parameter.fields(f, job_);
        });
        connect(combo, &QComboBox::activated, this, [this, combo] {
            job_.format = mapFormat(combo->currentData().toString());
            format_->show({});
            tell();
        });
    }
    std::unique_ptr<FieldsForm> tab(const QString& caption, FieldsForm::Walk walk) {
        auto* area = new QScrollArea;
        auto* inside = new QWidget;
        area->setWidget(inside);
        area->setWidgetResizable(true);
        area->setFrameShape(QFrame::NoFrame);
        auto form = std::make_unique<FieldsForm>(*inside, std::move(walk));
        form->show({});
        form->changed = [this] { tell(); };
        tabs_->addTab(area, caption);
        return form;
    }
    void extent() {
        auto* combo = row<QComboBox>(QStringLiteral("Utbredning:"), "ComboBoxUtbredning");
        FrmUtbre::EditUtbredning(false, combo, job_.clip);
        connect(combo, &QComboBox::activated, this, [this, combo](int item) {
            job_.clip.kind = FrmUtbre::KindOfItem(item, job_.clip.runLetter);
            if (QByteArrayView("EIK").contains(job_.clip.kind))
                FrmUtbre::EditUtbredning(true, combo, job_.clip);
            tell();
        });
    }
    void tell() {
        if (changed)
            changed();
    }

    Job job_;
    QTabWidget* tabs_;
    QFormLayout* rows_;
    std::unique_ptr<FieldsForm> format_, para_;
};

class ExportPage : public Page<ExportJob> {
public:
    explicit ExportPage(ExportRun& run) : Page(run.job()), run_(run) {
        QToolButton *sheets = dots("ButtonDelbladSkikt"), *codes = dots("ButtonSelekt");
        sheets_ = row<QComboBox>(QStringLiteral("Delblad / skikt:"), "ComboBoxDelblad", sheets);
        FrmBlaUr::EditDelbladUrval(false, true, sheets_, job_.sheets);
        connect(sheets_, &QComboBox::activated, this, [this](int item) {
            job_.sheets.kind = TDelbladUrval::Kind(item + 1);
            FrmBlaUr::EditDelbladUrval(false, true, sheets_, job_.sheets);
            tell();
        });
        connect(sheets, &QToolButton::clicked, this, [this] {
            FrmBlaUr::EditDelbladUrval(true, true, sheets_, job_.sheets);
            tell();
        });
        formats(&MapFormat::caption, &MapFormat::exportParameters);
        codes_ = row<QComboBox>(QStringLiteral("Selektering:"), "ComboBoxEnkelSelekt", codes);
        FrmSelek::FillChoices(*codes_);
        const QStringList tables = ProjUtil::ListSettingsFiles(QStringLiteral("Sd"), 0, true);
        simple_ = codes_->count();
        for (const QString& table : tables)
            codes_->addItem(QStringLiteral("Namn enligt ") + table, table);
        codes_->setCurrentIndex(!job_.simpleSelection           ? codes_->findData(job_.selection)
                                : job_.codes == ExportJob::File ? codes_->findText(job_.selection)
                                                                : int(job_.codes));
        connect(codes_, &QComboBox::activated, this, [this] { tell(); });
        connect(codes, &QToolButton::clicked, this, [this] {
            if (codes_->currentIndex() < simple_)
                FrmSelek::EditChoice(*codes_);
            tell();
        });
        extent();
        const auto output = TUtkorPara::parse(job_.outputs.value(0)).value_or(TUtkorPara());
        types_ = edit(QStringLiteral("Urval:"), "EditUrval", output.toText().section(u';', 1, 1));
        types_->setToolTip(QStringLiteral("P punkter, L linjer, Y ytor, T texter, S symboler"));
        file_ = edit(QStringLiteral("Filnamn:"), "EditFilnamn", output.name);
        file_->setPlaceholderText(QStringLiteral("Delbladets namn; * en fil för varje kod"));
        QToolButton* folder = dots("ButtonUtMapp");
        folder_ = edit(QStringLiteral("Ut mapp:"), "EditUtMapp",
                       job_.folder.isEmpty() ? QString() : Paths::resolve(job_.folder), folder);
        connect(folder, &QToolButton::clicked, this, [this] {
            const QString chosen = QFileDialog::getExistingDirectory(this, {}, Paths::resolve(folder_->text()));
            if (!chosen.isEmpty())
                folder_->setText(chosen);
        });
        para_ = tab(QStringLiteral("Övrigt"), [this](Fields& f) {
            for (const auto& key : ExpoKomm::Keys())
                if (key.section == 'p')
                    key.fields(f, job_);
        });
    }

    QString missing() const override {
        if (!TUtkorPara::parse(line()))
            return QStringLiteral(" Urval");
        return folder_->text().trimmed().isEmpty() ? QStringLiteral(" Ut mapp") : QString();
    }
    void take() override { run_.job() = chosen(); }
    QStringList settings() const override {
        QStringList lines;
        for (const char section : {'f', 'p', 'a', 'k', 'u'})
            lines += ExpoKomm::WriteExportSection(chosen(), section);
        return lines;
    }

private:
    QString line() const { return u';' + types_->text() + u';' + file_->text().trimmed(); }
    ExportJob chosen() const {
        ExportJob job = job_;
        const int codes = codes_->currentIndex();
        job.simpleSelection = codes < simple_;
        job.codes = codes > 1 ? ExportJob::File : ExportJob::Codes(std::max(codes, 0));
        job.selection = codes < 2             ? QString()
                        : job.simpleSelection ? codes_->currentText()
                                              : codes_->currentData().toString();
        job.folder = folder_->text().trimmed();
        job.outputs = {line()};
        return job;
    }

    ExportRun& run_;
    QComboBox *sheets_, *codes_;
    int simple_ = 0; // choices before the tables of names
    QLineEdit *types_, *file_, *folder_;
};

class ImportPage : public Page<ImportJob> {
public:
    explicit ImportPage(ImportRun& run) : Page(run.job()), run_(run) {
        sheet_ = edit(QStringLiteral("Delblad / skikt:"), "EditDelblad", job_.sheet);
        formats(&MapFormat::importCaption, &MapFormat::importParameters);
        table_ = row<QComboBox>(QStringLiteral("Detaljtabell:"), "ComboBoxDetaljtabell");
        table_->addItem(QStringLiteral("<Ingen tabell>"));
        table_->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Sd"), 0, true));
        table_->setCurrentIndex(std::max(0, table_->findText(job_.codeFile)));
        clear_ = row<QComboBox>(QStringLiteral("Rensa KAR filen innan inläsningen:"), "RadioGroupRensa");
        clear_->addItems({QStringLiteral("JA"), QStringLiteral("Bara de i detaljtabellen"), QStringLiteral("NEJ")});
        clear_->setCurrentIndex(job_.clear);
        extent();
        const auto input = TInkorPara::parse(job_.inputs.value(0)).value_or(TInkorPara());
        types_ = edit(QStringLiteral("Urval:"), "EditUrval", input.toText().section(u';', 1, 1));
        types_->setToolTip(QStringLiteral("P punkter, L linjer, Y ytor, T texter, S symboler"));
        QToolButton* files = dots("ButtonFilnamn");
        file_ = edit(QStringLiteral("Filnamn:"), "EditFilnamn", input.file, files);
        connect(files, &QToolButton::clicked, this, [this] {
            const QString chosen = QFileDialog::getOpenFileName(this, {}, Paths::folderOf(file_->text()));
            if (!chosen.isEmpty())
                file_->setText(chosen);
        });
        para_ = tab(QStringLiteral("Övrigt"), [this](Fields& f) {
            for (const auto& key : ImpoKomm::Keys())
                if (key.section == 'p')
                    key.fields(f, job_);
        });
    }

    QString missing() const override {
        if (!ProjUtil::ParseSheetNumber(sheet_->text()))
            return QStringLiteral(" Delblad");
        if (file_->text().trimmed().isEmpty())
            return QStringLiteral(" Fil saknas!");
        return TInkorPara::parse(line()) ? QString() : QStringLiteral(" Urval");
    }
    void take() override { run_.job() = chosen(); }
    QStringList settings() const override {
        QStringList lines;
        for (const char section : {'f', 'p', 'a', 'k', 'u'})
            lines += ImpoKomm::WriteImportSection(chosen(), section);
        return lines;
    }

private:
    QString line() const { return u';' + types_->text() + u';' + file_->text().trimmed(); }
    ImportJob chosen() const {
        ImportJob job = job_;
        job.sheet = sheet_->text().trimmed();
        job.codeFile = table_->currentIndex() > 0 ? table_->currentText() : QString();
        job.clear = clear_->currentIndex();
        job.inputs = {line()};
        return job;
    }

    ImportRun& run_;
    QComboBox *table_, *clear_;
    QLineEdit *sheet_, *types_, *file_;
};

} // namespace

std::unique_ptr<RunPage> ExchangePages::exportPage(Run& run) {
    return std::make_unique<ExportPage>(static_cast<ExportRun&>(run));
}

std::unique_ptr<RunPage> ExchangePages::importPage(Run& run) {
    return std::make_unique<ImportPage>(static_cast<ImportRun&>(run));
}
