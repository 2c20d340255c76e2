#include "plan/exchange/access/frmadoexport.h"

#include "plan/data/property/DataModule2.h"
#include "plan/exchange/access/ADOExport.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "ui_FrmAdoExport.h"

#include <QPushButton>

namespace {

const QString settingsKey = Settings::root + QStringLiteral("\\Export av hjälpregister"),
              fileValue = QStringLiteral("Access"), namesValue = QStringLiteral("Rubriker"),
              codesValue = QStringLiteral("Numeriska koder");

class TFrmHelp2ADO : public QDialog {
public:
    TFrmHelp2ADO();
    QString file() const;
    bool displayNames() const { return ui_.bRubriker->isChecked(); }
    bool plainText() const { return ui_.bKlartext->isChecked(); }

private:
    void chooseFile();
    void accept() override;
    void done(int result) override;
    Ui::FrmAdoExport ui_;
};

TFrmHelp2ADO::TFrmHelp2ADO() {
    ui_.setupUi(this);
    QPushButton* run = ui_.Buttons->addButton(QStringLiteral("&Exportera"), QDialogButtonBox::AcceptRole);
    run->setObjectName(QStringLiteral("btnOk"));
    ui_.Buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole)
        ->setObjectName(QStringLiteral("btnCancel"));
    connect(ui_.Buttons, &QDialogButtonBox::accepted, this, &TFrmHelp2ADO::accept);
    connect(ui_.Buttons, &QDialogButtonBox::rejected, this, &TFrmHelp2ADO::reject);
    connect(ui_.Button1, &QPushButton::clicked, this, [this] { chooseFile(); });
    const auto enable = [this, run] { run->setEnabled(!file().isEmpty()); };
    connect(ui_.Edit1, &QLineEdit::textChanged, this, enable);
    ui_.Edit1->setText(Settings::text(settingsKey, fileValue));
    ui_.bRubriker->setChecked(Settings::integer(settingsKey, namesValue, 1) == 0);
    ui_.bKlartext->setChecked(Settings::integer(settingsKey, codesValue, 1) == 0);
    enable();
    RestoreFormPos(this);
}

// Without a folder it lies in the program folder, without an ending it is an ".mdb".
QString TFrmHelp2ADO::file() const {
    const QString name = ui_.Edit1->text().trimmed();
    if (name.isEmpty())
        return {};
    const QString whole = Paths::folderOf(name).isEmpty() ? Paths::join(Paths::programFolder(), name) : name;
    return Paths::extensionOf(whole).isEmpty() ? whole + QStringLiteral(".mdb") : whole;
}

void TFrmHelp2ADO::chooseFile() {
    const QString chosen =
        messages().saveFile(windowTitle(), file(), QStringLiteral("Access (*.mdb);;Alla filer (*.*)"));
    if (!chosen.isEmpty())
        ui_.Edit1->setText(chosen);
}

void TFrmHelp2ADO::accept() {
    Settings::setText(settingsKey, fileValue, ui_.Edit1->text());
    Settings::setInteger(settingsKey, namesValue, !displayNames());
    Settings::setInteger(settingsKey, codesValue, !plainText());
    QDialog::accept();
}

void TFrmHelp2ADO::done(int result) {
    SaveFormPos(this);
    QDialog::done(result);
}

constexpr struct {
    CodeRegister number;
    const char* table;
} registers[] = {{CodeRegister::BONITET, "Bonitetsregister"},   {CodeRegister::BESKRIV, "Beskrivningskoder"},
                 {CodeRegister::TREESLAG, "Trädslagsregister"}, {CodeRegister::LANDUSE, "Ägoslagsregister"},
                 {CodeRegister::SORTIM, "Sortimentsregister"},  {CodeRegister::RESURS, "Resursregister"},
                 {CodeRegister::COUNTY, "Länssregister"},       {CodeRegister::KVCUT, "Åtgärdsregister"}};

// Closed again unless a window has it open; what is being typed there goes along.
void exportRegister(CodeRegister number, const QString& name, JetFile& to, bool displayNames, bool plainText) {
    const bool wasOpen = DataModule2().table(number).isOpen();
    Table& reg = Datapaket::Oppna(number);
    if (reg.isEditing())
        reg.post();
    ADOExport::ExportTable(reg, to, name, !displayNames,
                           plainText ? ADOExport::Format::CodesAsTexts : ADOExport::Format::Codes);
    if (!wasOpen)
        reg.close();
}

} // namespace

bool frmadoexport::ExportHelpRegisters(const QString& file, bool displayNames, bool plainText) {
    const WaitCursor hourglass;
    QString problem;
    try {
        LongRun run(QStringLiteral("Export till Access"), std::size(registers) + 2);
        run.setText(QStringLiteral("Skapar ") + file);
        JetFile database;
        for (const auto& [number, table] : registers) {
            const QString name = QString::fromUtf8(table);
            run.setText(QStringLiteral("Exporterar ") + name);
            if (!run.step())
                return false;
            exportRegister(number, name, database, displayNames, plainText);
        }
        if (database.save(file, &problem)) {
            messages().status(QStringLiteral("Hjälpregistren ligger i ") + file);
            return true;
        }
        problem = QStringLiteral("Kunde inte skriva \"%1\".\r\n%2").arg(file, problem);
    } catch (const std::runtime_error& error) {
        problem = QString::fromUtf8(error.what());
    }
    ShowError(problem);
    return false;
}

void frmadoexport::ShowAccessExport() {
    TFrmHelp2ADO dialog;
    if (dialog.exec() == QDialog::Accepted)
        ExportHelpRegisters(dialog.file(), dialog.displayNames(), dialog.plainText());
}
