#include "plan/exchange/handheld/MTPForm.h"

#include "kvstod2/kvstod2.h"
#include "plan/exchange/handheld/PPC.h"
#include "platform/base/Messages.h"
#include "platform/devices/RemovableDrives.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <future>

namespace {

struct Device {
    Handheld::Kind kind;
    QString name, place; // an id of the support library's, or a folder
    bool operator==(const Device&) const = default;
};

std::vector<Device> portableDevices() {
    QByteArray names, ids;
    for (int length = 32766; length >= names.size();
         length = mtpDevices(unsigned(names.size()), names.data(), ids.data()))
        names.fill('\0', length + 1), ids.fill('\0', length + 1);
    std::vector<Device> devices;
    const QStringList allNames = QString::fromUtf8(names.constData()).split(u';'),
                      allIds = QString::fromUtf8(ids.constData()).split(u';');
    for (qsizetype i = 0; i < std::min(allNames.size(), allIds.size()); ++i)
        if (!allIds[i].isEmpty())
            devices.push_back({Handheld::Portable, allNames[i], allIds[i]});
    return devices;
}

std::vector<Device> otherDevices() {
    std::vector<Device> devices;
    for (const RemovableDrive& drive : removableDrives())
        devices.push_back({Handheld::Drive, QStringLiteral("%1(%2)").arg(drive.name, drive.root), drive.root});
    if (const auto old = openDesktopSync())
        devices.push_back({Handheld::DesktopSync, old->name, {}});
    return devices;
}

// A phone may take seconds to answer: it is asked on another thread, and again as long as the list is open, so that one
// that is plugged in now comes into it.
class TFormMTP : public QDialog {
public:
    explicit TFormMTP(const QString& caption);
    ~TFormMTP() override {
        if (asking_.valid())
            asking_.wait(); // the library has one call at a time
        SaveFormPos(this);
    }
    const Device* chosen() const { return chosen_ ? &*chosen_ : nullptr; }

private:
    void look();
    void show(std::vector<Device> devices);

    QListWidget* const list_ = new QListWidget;
    QLabel* const hint_ = new QLabel;
    std::vector<Device> portable_, shown_;
    std::optional<Device> chosen_;
    std::future<std::vector<Device>> asking_;
    QElapsedTimer changed_; // since the list was last changed
    int looks_ = 0;
};

TFormMTP::TFormMTP(const QString& caption) : QDialog(QApplication::activeWindow()) {
    setObjectName(QStringLiteral("TFormMTP"));
    setWindowTitle(QString(caption).remove(u'&'));
    list_->setObjectName(QStringLiteral("ListBox1"));
    hint_->setObjectName(QStringLiteral("Label1"));
    hint_->setWordWrap(true);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole)->setAutoDefault(false);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(list_);
    layout->addWidget(hint_);
    layout->addWidget(buttons);
    resize(360, 240);
    RestoreFormPos(this);

    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    const auto choose = [this](QListWidgetItem* item) {
        constexpr int blink = 300; // ms: a list that has just moved under the mouse
        if (changed_.elapsed() < blink)
            return;
        chosen_ = shown_[size_t(list_->row(item))];
        accept();
    };
    connect(list_, &QListWidget::itemClicked, this, choose);
    connect(list_, &QListWidget::itemActivated, this, choose);
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &TFormMTP::look);
    timer->start(100);
    look();
}

void TFormMTP::look() {
    constexpr int interval = 20; // looks between two questions
    if (asking_.valid() && asking_.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
        portable_ = asking_.get();
    else if (!asking_.valid() && looks_++ % interval == 0)
        asking_ = std::async(std::launch::async, portableDevices);
    else if (looks_ > 1)
        return;
    std::vector<Device> devices = portable_, others = otherDevices();
    devices.insert(devices.end(), others.begin(), others.end());
    show(std::move(devices));
}

void TFormMTP::show(std::vector<Device> devices) {
    hint_->setText(!devices.empty()  ? QStringLiteral("Välj den enhet som har fältprogrammet.")
                   : asking_.valid() ? QStringLiteral("Letar efter enheter...")
                                     : QStringLiteral("Ingen enhet hittades. Anslut handdatorn, eller sätt i dess "
                                                      "minneskort: den visas här så snart den svarar."));
    if (devices == shown_)
        return;
    const int row = list_->currentRow();
    const std::optional<Device> current = row >= 0 ? std::optional(shown_[size_t(row)]) : std::nullopt;
    changed_.start();
    shown_ = std::move(devices);
    list_->clear();
    for (const Device& device : shown_)
        list_->addItem(device.name);
    const auto same = std::find(shown_.begin(), shown_.end(), current.value_or(Device()));
    list_->setCurrentRow(same == shown_.end() ? 0 : int(same - shown_.begin()));
}

} // namespace

std::unique_ptr<Handheld> MTPForm::QueryDevice(const QString& caption) {
    std::optional<Device> device;
    {
        TFormMTP form(caption);
        if (form.exec() == QDialog::Accepted && form.chosen())
            device = *form.chosen();
    }
    if (!device)
        return nullptr;
    const WaitCursor wait;
    switch (device->kind) {
    case Handheld::Portable:
        return openPortable(device->place, device->name);
    case Handheld::Drive:
        return openDrive(device->place, device->name);
    case Handheld::DesktopSync:
        break;
    }
    auto old = openDesktopSync();
    if (!old)
        ShowError(QStringLiteral("Kunde inte få kontakt med handdatorn. Avbryter!"));
    return old;
}

void MTPForm::ExportToDevice(const QString& caption) {
    if (const auto device = QueryDevice(caption))
        PPC::Export(*device, DataModule1());
}

void MTPForm::ImportFromDevice(const QString& caption, bool changesOnly) {
    if (const auto device = QueryDevice(caption))
        PPC::Import(*device, changesOnly, DataModule1());
}
