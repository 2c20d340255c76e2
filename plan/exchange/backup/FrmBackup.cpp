#include "plan/exchange/backup/FrmBackup.h"

#include "plan/data/property/PropertyFiles.h"
#include "plan/exchange/backup/Backup.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/devices/Email.h"
#include "platform/widgets/FormState.h"
#include "ui_FrmBackup.h"

#include <QDate>
#include <QFileInfo>
#include <QPushButton>
#include <QScopeGuard>

namespace {

QString besidePrograms(const QString& name) {
    return Paths::join(Paths::programFolder(), name);
}

// The names used last, ten at most, in a file beside the programs.
void loadNames(QComboBox& box, const QString& file) {
    QStringList names = Text::readLines(besidePrograms(file)).lines;
    names.removeAll(QString());
    box.addItems(names.mid(std::max<qsizetype>(0, names.size() - 10)));
}

void saveNames(const QComboBox& box, const QString& file) {
    QStringList names;
    for (int i = 0; i < box.count(); ++i)
        names << box.itemText(i);
    Text::writeLines(besidePrograms(file), names);
}

void remember(QComboBox& box, const QString& name) {
    if (!name.isEmpty() && box.findText(name) < 0)
        box.addItem(name);
    box.setCurrentText(name);
}

class TfrmBackup : public QDialog {
public:
    TfrmBackup(const QString& projectFolder, const QString& property);

private:
    void updateControls();
    void pickFile();
    void run();
    bool copyTo(const QStringList& files, QString& target);
    QString chooseTarget(const QString& first);
    void done(int result) override;
    bool byMail() const { return ui_.bEMail->isChecked(); }
    QStringList files() const;

    const QString projectFolder_, property_, mailArchive_;
    QString chosen_; // in the file dialog, which asks before a file is replaced
    Ui::FrmBackup ui_;
    QPushButton* copy_;
};

TfrmBackup::TfrmBackup(const QString& projectFolder, const QString& property)
    : projectFolder_(projectFolder), property_(property),
      mailArchive_(Paths::join(Paths::proposedFolder(),
                               property + u'-' + QDate::currentDate().toString(Qt::ISODate) + QStringLiteral(".zip"))) {
    ui_.setupUi(this);
    setWindowTitle(QStringLiteral("Säkerhetskopiera ") + Paths::join(projectFolder, property));
    copy_ = ui_.Buttons->addButton(QStringLiteral("&Kopiera"), QDialogButtonBox::ActionRole);
    copy_->setObjectName(QStringLiteral("btnOk"));
    copy_->setDefault(true);
    QPushButton* close = ui_.Buttons->addButton(QStringLiteral("Stäng"), QDialogButtonBox::RejectRole);
    close->setObjectName(QStringLiteral("btnCancel"));

    loadNames(*ui_.cbFiles, QStringLiteral("BACKUP.LST"));
    loadNames(*ui_.cbAddresses, QStringLiteral("ADDRESS.LST"));
    for (QComboBox* box : {ui_.cbFiles, ui_.cbAddresses})
        box->setCompleter(nullptr); // a folder that is typed would become the archive that was put into it
    ui_.cbFiles->setCurrentText(Paths::join(Paths::proposedFolder(), property + QStringLiteral(".zip")));
    ui_.cbAddresses->setCurrentText({});
    for (const QString& year : PlanAr(projectFolder, property)) {
        auto* item = new QListWidgetItem(year, ui_.clbYears);
        item->setCheckState(Qt::Unchecked);
    }
    if (const int years = ui_.clbYears->count())
        ui_.clbYears->item(years - 1)->setCheckState(Qt::Checked);

    connect(ui_.clbYears, &QListWidget::itemChanged, this, [this] { updateControls(); });
    connect(copy_, &QPushButton::clicked, this, [this] { run(); });
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_.btnPickFile, &QPushButton::clicked, this, [this] { pickFile(); });
    connect(ui_.bEMail, &QRadioButton::toggled, this, [this](bool on) {
        if (on)
            ui_.bCompress->setChecked(true);
    });
    for (QAbstractButton* box : {static_cast<QAbstractButton*>(ui_.bCompress), static_cast<QAbstractButton*>(ui_.bFile),
                                 static_cast<QAbstractButton*>(ui_.bEMail), static_cast<QAbstractButton*>(ui_.bAvd)})
        connect(box, &QAbstractButton::toggled, this, [this] { updateControls(); });
    updateControls();
    RestoreFormPos(this);
}

void TfrmBackup::updateControls() {
    const bool packed = ui_.bCompress->isChecked();
    ui_.bEMail->setEnabled(packed);
    if (!packed)
        ui_.bFile->setChecked(true);
    ui_.cbFiles->setEnabled(!byMail());
    ui_.btnPickFile->setEnabled(!byMail());
    ui_.cbAddresses->setEnabled(packed && byMail());
    ui_.clbYears->setEnabled(ui_.bAvd->isChecked());
    QStringList left;
    for (int i = 0; i < ui_.clbYears->count(); ++i)
        if (const QListWidgetItem& year = *ui_.clbYears->item(i); year.checkState() != Qt::Checked)
            left << year.text();
    ui_.LabelYears->setText(QStringLiteral("Planår som inte kommer med: ") + left.join(QStringLiteral(", ")));
    ui_.LabelYears->setVisible(ui_.bAvd->isChecked() && !left.isEmpty());
}

QString TfrmBackup::chooseTarget(const QString& first) {
    const QString title = QStringLiteral("Säkerhetskopiera till...");
    return chosen_ = ui_.bCompress->isChecked()
                         ? messages().saveFile(title, first, QStringLiteral("Arkiv (*.zip);;Alla filer (*.*)"))
                         : messages().chooseFolder(title, Paths::folderOf(first));
}

void TfrmBackup::pickFile() {
    if (const QString chosen = chooseTarget(ui_.cbFiles->currentText().trimmed()); !chosen.isEmpty())
        remember(*ui_.cbFiles, chosen);
}

QStringList TfrmBackup::files() const {
    BackupChoice choice;
    choice.map = ui_.bMap->isChecked();
    choice.property = ui_.bAvd->isChecked();
    for (int i = 0; i < ui_.clbYears->count(); ++i)
        if (ui_.clbYears->item(i)->checkState() == Qt::Checked)
            choice.years << ui_.clbYears->item(i)->text();
    return Backup::files(projectFolder_, property_, choice);
}

// What is left of a damaged property is worth keeping, but not in the place of an older copy.
bool TfrmBackup::copyTo(const QStringList& files, QString& target) {
    const bool packed = ui_.bCompress->isChecked();
    const auto copy = packed ? Backup::pack : Backup::copy;
    try {
        return copy(projectFolder_, files, target, Backup::Registers::Whole);
    } catch (const Backup::Damaged& damage) {
        if (messages().ask(QStringLiteral("%1\r\n\r\nDet som fanns i %2 är kvar som det var. Vill du spara "
                                          "fastigheten som den är, på ett annat ställe?")
                               .arg(damage.text(), target)) != Answer::Yes)
            return false;
    }
    const QString other = chooseTarget(Paths::join(Paths::folderOf(target), property_ + QStringLiteral("-skadad.zip")));
    if (other.isEmpty())
        return false;
    if (Paths::samePath(other, target)) {
        ShowError(QStringLiteral("%1 är kvar som det var. Välj ett annat namn.").arg(target));
        return false;
    }
    target = other;
    return copy(projectFolder_, files, target, Backup::Registers::AsTheyAre);
}

void TfrmBackup::run() {
    ui_.lResult->clear();
    QString target = byMail() ? mailArchive_ : ui_.cbFiles->currentText().trimmed();
    if (target.isEmpty())
        return ShowError(QStringLiteral("Du måste ange en fil att skriva resultatet till!"));
    if (Paths::folderOf(target).isEmpty())
        target = Paths::join(Paths::proposedFolder(), target);
    const bool packed = ui_.bCompress->isChecked();
    if (packed && Paths::folderExists(target))
        target = Paths::join(target, property_ + QStringLiteral(".zip"));
    if (!packed && Paths::samePath(target, projectFolder_))
        return ShowError(QStringLiteral("Fastigheten ligger redan i %1. Välj en annan mapp.").arg(target));
    if (byMail())
        remember(*ui_.cbAddresses, ui_.cbAddresses->currentText().trimmed());
    else
        remember(*ui_.cbFiles, target);

    const QStringList all = files();
    if (all.isEmpty())
        return ShowError(QStringLiteral("Det finns inga filer att kopiera. Kryssa för något under \"Inkludera\"."));
    if (packed && !byMail() && !Paths::samePath(target, chosen_) && Paths::fileExists(target) &&
        messages().ask(
            QStringLiteral("%1 finns redan, från %2. Vill du ersätta det arkivet?")
                .arg(target,
                     QFileInfo(Paths::resolve(target)).lastModified().toString(QStringLiteral("yyyy-MM-dd HH:mm")))) !=
            Answer::Yes)
        return;
    const auto copied = [&] {
        copy_->setEnabled(false);
        const auto again = qScopeGuard([this] { copy_->setEnabled(true); }); // also after an error
        return copyTo(all, target);
    };
    if (!copied())
        return ui_.lResult->setText(QStringLiteral("Säkerhetskopian blev inte klar"));
    chosen_.clear(); // the next one asks
    ui_.lResult->setText(QStringLiteral("%1 filer ligger nu i %2").arg(all.size()).arg(Paths::resolve(target)));
    if (!byMail())
        return;
    TEmail letter;
    letter.Recipient = {ui_.cbAddresses->currentText().trimmed()};
    letter.Subject = QStringLiteral("Re: ") + Paths::nameOf(target);
    letter.Attachment = {target};
    letter.TruncAttFN = false;
    // Some mail programs drop what is attached: say where it lies.
    if (QString error; openLetter(letter, &error))
        ShowInfo(QStringLiteral("Brevet öppnas i ditt e-postprogram. Finns bilagan inte med ligger den i\r\n%1")
                     .arg(target));
    else
        ShowError(QStringLiteral("Brevet kan inte skickas: %1.\r\nArkivet ligger i %2").arg(error, target));
}

void TfrmBackup::done(int result) {
    saveNames(*ui_.cbFiles, QStringLiteral("BACKUP.LST"));
    saveNames(*ui_.cbAddresses, QStringLiteral("ADDRESS.LST"));
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

void SakerhetskopieraFastighet(const QString& projectFolder, const QString& property) {
    const QString folder = Paths::join(projectFolder, property);
    if (projectFolder.trimmed().isEmpty() || property.trimmed().isEmpty() ||
        Paths::find(folder, QStringLiteral("FAST*.BTR")).isEmpty())
        return ShowError(
            QStringLiteral("Säkerhetskopiering kan enbart ske av befintlig fastighet_!\r\n(%1 finns inte!)")
                .arg(Paths::join(folder, QStringLiteral("FAST*.BTR"))));
    TfrmBackup(projectFolder, property).exec();
}
