#include "plan/exchange/handheld/ExportSeamlessToPDA.h"

#include "plan/data/property/PlanSession.h"
#include "plan/exchange/handheld/MTPForm.h"
#include "plan/exchange/handheld/Sending.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"
#include "ui_FrmExportSeamlessToPDA.h"

#include <QDialog>
#include <QRegularExpressionValidator>

namespace {

const QString tiles = QStringLiteral("rivo*.jpg;rivd*.jpg;raster.dat"),
              backgrounds = QStringLiteral("Raster\\Anpassad"),
              sourceSetting = QStringLiteral("bibliotek för sömlös bakgrund"),
              targetSetting = QStringLiteral("pdabibliotek för sömlös bakgrund");

bool isTile(const QString& name) {
    const QStringList masks = tiles.split(u';');
    return std::any_of(masks.begin(), masks.end(),
                       [&](const QString& mask) { return Text::wildcardMatch(mask, name, Qt::CaseInsensitive); });
}

class TfrmExportSeamlessToPDA : public QDialog {
public:
    explicit TfrmExportSeamlessToPDA(Handheld& device);
    ~TfrmExportSeamlessToPDA() override { SaveFormPos(this); }

private:
    bool isDrive() const { return device_.kind == Handheld::Drive; }
    QString target() const { return ui_.Edit2->text().trimmed(); }
    void scanSource();
    void scanTarget();
    void check(const std::function<bool(const QString&)>& wanted);
    QStringList checked() const;
    void updateControls();
    void pickSource();
    void pickTarget();
    bool copy();
    void removeTarget();

    Handheld& device_;
    Ui::FrmExportSeamlessToPDA ui_;
};

TfrmExportSeamlessToPDA::TfrmExportSeamlessToPDA(Handheld& device)
    : QDialog(QApplication::activeWindow()), device_(device) {
    ui_.setupUi(this);
    setWindowTitle(QStringLiteral("Kopiera sömlös bakgrund till ") + device.name);
    ui_.Label2->setText(ui_.Label2->text().arg(device.name));
    for (QToolButton* again : {ui_.btnRescanMapDirectory, ui_.btnRescanTargetDirectory})
        again->setIcon(icon(QStringLiteral("refresh")));
    // On a drive the target is a whole path, which is pointed at.
    ui_.btnPickTarget->setEnabled(isDrive());
    ui_.Edit2->setReadOnly(isDrive());
    ui_.ListBox1->setEnabled(!isDrive());
    ui_.Edit1->setText(ReadSetting(sourceSetting, Paths::programFolder()));
    const QString last = ReadSetting(targetSetting, DataModule1().project().property), name = Paths::nameOf(last);
    if (!isDrive()) {
        ui_.Edit2->setValidator(
            new QRegularExpressionValidator(QRegularExpression(QStringLiteral("[^*/:<>?\\\\]*")), ui_.Edit2));
        ui_.Edit2->setText(name);
    } else {
        const QString list = mapListOn(device.drive), home = list.isEmpty() ? device.drive : Paths::folderOf(list);
        ui_.Edit2->setText(Paths::resolve(last).startsWith(home + u'/')
                               ? last
                               : Paths::join(home, QStringLiteral("Raster/Anpassad"), name));
    }

    connect(ui_.pickmapdir_, &QToolButton::clicked, this, [this] { pickSource(); });
    connect(ui_.btnPickTarget, &QToolButton::clicked, this, [this] { pickTarget(); });
    connect(ui_.btnRescanMapDirectory, &QToolButton::clicked, this, [this] { scanSource(); });
    connect(ui_.btnRescanTargetDirectory, &QToolButton::clicked, this, [this] { scanTarget(); });
    connect(ui_.btnAll, &QPushButton::clicked, this, [this] { check([](const QString&) { return true; }); });
    connect(ui_.btnNone, &QPushButton::clicked, this, [this] { check([](const QString&) { return false; }); });
    connect(ui_.btnOnlyMap, &QPushButton::clicked, this, [this] { check(isTile); });
    connect(ui_.CheckListBox1, &QListWidget::itemChanged, this, [this] { updateControls(); });
    connect(ui_.Edit2, &QLineEdit::textChanged, this, [this] { updateControls(); });
    const auto take = [this](const QListWidgetItem* item) {
        if (item && !isDrive())
            ui_.Edit2->setText(item->text());
    };
    connect(ui_.ListBox1, &QListWidget::currentItemChanged, this, take);
    connect(ui_.ListBox1, &QListWidget::itemClicked, this, take); // also the current one
    connect(ui_.btnCopy, &QPushButton::clicked, this, [this] {
        if (copy()) {
            ShowInfo(QStringLiteral("Klart!"));
            check([](const QString&) { return false; });
            scanTarget();
        }
    });
    connect(ui_.btnDelete, &QPushButton::clicked, this, [this] { removeTarget(); });
    connect(ui_.btnClose, &QPushButton::clicked, this, &QDialog::reject);
    scanSource();
    scanTarget();
    RestoreFormPos(this);
}

void TfrmExportSeamlessToPDA::scanSource() {
    ui_.CheckListBox1->clear();
    for (const QString& path : Paths::find(ui_.Edit1->text(), tiles))
        ui_.CheckListBox1->addItem(Paths::nameOf(path));
    check(isTile);
}

void TfrmExportSeamlessToPDA::scanTarget() {
    const WaitCursor wait;
    QStringList names;
    if (isDrive())
        for (const QString& folder : Paths::findFolders(target()))
            names << Paths::nameOf(folder);
    else
        for (const DeviceStore::Entry& entry : device_.list(backgrounds))
            if (entry.folder)
                names << Text::upper(entry.name);
    std::sort(names.begin(), names.end(), [](const QString& a, const QString& b) { return Text::compare(a, b) < 0; });
    const QSignalBlocker quiet(ui_.ListBox1); // the name that was written stays
    ui_.ListBox1->clear();
    ui_.ListBox1->addItems(names);
    updateControls();
}

void TfrmExportSeamlessToPDA::check(const std::function<bool(const QString&)>& wanted) {
    const QSignalBlocker quiet(ui_.CheckListBox1);
    for (int i = 0; i < ui_.CheckListBox1->count(); ++i) {
        QListWidgetItem* item = ui_.CheckListBox1->item(i);
        item->setCheckState(wanted(item->text()) ? Qt::Checked : Qt::Unchecked);
    }
    updateControls();
}

QStringList TfrmExportSeamlessToPDA::checked() const {
    QStringList files;
    for (int i = 0; i < ui_.CheckListBox1->count(); ++i)
        if (const QListWidgetItem* item = ui_.CheckListBox1->item(i); item->checkState() == Qt::Checked)
            files << Paths::join(ui_.Edit1->text(), item->text());
    return files;
}

void TfrmExportSeamlessToPDA::updateControls() {
    const bool ready = !target().isEmpty() && !checked().isEmpty();
    ui_.btnCopy->setVisible(ready);
    ui_.btnCopy->setEnabled(ready);
    ui_.btnDelete->setEnabled(!isDrive() && !ui_.ListBox1->findItems(target(), Qt::MatchFixedString).isEmpty());
}

void TfrmExportSeamlessToPDA::pickSource() {
    const QString folder = messages().chooseFolder(ui_.pickmapdir_->toolTip(), ui_.Edit1->text());
    if (folder.isEmpty())
        return;
    ui_.Edit1->setText(folder);
    scanSource();
}

void TfrmExportSeamlessToPDA::pickTarget() {
    const QString folder = messages().chooseFolder(QStringLiteral("Kopiera kartfiler till ..."), target());
    if (folder.isEmpty())
        return;
    ui_.Edit2->setText(folder);
    scanTarget();
}

bool TfrmExportSeamlessToPDA::copy() {
    WriteSetting(sourceSetting, ui_.Edit1->text());
    WriteSetting(targetSetting, target());
    const std::unique_ptr<Handheld> drive = isDrive() ? openDrive(target(), device_.name) : nullptr;
    if (!drive && !Paths::isPlainName(target())) {
        ShowError(QStringLiteral("\"%1\" är inget namn på en mapp.").arg(target()));
        return false;
    }
    Handheld& device = drive ? *drive : device_;
    const QString folder = drive ? QString() : Paths::join(backgrounds, target());
    if (drive ? !Files::makeFolder(target()) : !device.makeFolder(folder)) {
        ShowError(QStringLiteral("Mappen %1 kan inte skapas i handdatorn.").arg(target()));
        return false;
    }
    Sending sending(device, folder);
    const bool done = sending.send(checked());
    if (done)
        sending.done();
    return done;
}

void TfrmExportSeamlessToPDA::removeTarget() {
    if (!Paths::isPlainName(target()) ||
        messages().ask(QStringLiteral("Vill du verkligen radera katalogen %1").arg(target())) != Answer::Yes)
        return;
    if (!device_.removeFolder(Paths::join(backgrounds, target())))
        ShowError(QStringLiteral("Allt i %1 kan inte raderas.").arg(target()));
    scanTarget();
}

} // namespace

void ExportSeamlessToPDA::Run(const QString& caption) {
    const std::unique_ptr<Handheld> device = MTPForm::QueryDevice(caption);
    if (!device)
        return;
    if (device->kind != Handheld::Drive && (!device->FindDeviceFolders() || !device->makeFolder(backgrounds)))
        return ShowError(QStringLiteral("Kunde inte hitta biblioteket för PDX i handdatorn"));
    TfrmExportSeamlessToPDA(*device).exec();
}
