#include "plan/mapwindow/gps/nmea.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapwindow/gps/GpsObjects.h"
#include "plan/mapwindow/gps/NmeaLog.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"

#include <QComboBox>
#include <QDialog>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

const QString settingsKey = Settings::root + QStringLiteral("\\NMEA"), fileValue = QStringLiteral("file");

class TfrmNMEAImport : public QDialog {
public:
    explicit TfrmNMEAImport(QWidget* owner);
    ~TfrmNMEAImport() override { Settings::setText(settingsKey, fileValue, filename_->text()); }

private:
    void PickClick();
    void FilnamnChange() { read_->setEnabled(Paths::fileExists(filename_->text())); }
    void LasInClick();
    void done(int result) override {
        SaveFormPos(this);
        QDialog::done(result);
    }

    QLineEdit* filename_;
    QComboBox *format_, *coordinates_;
    QPushButton* read_;
};

QComboBox* choices(const char* name, const QStringList& items) {
    auto* combo = new QComboBox;
    combo->setObjectName(QString::fromLatin1(name));
    combo->addItems(items);
    return combo;
}

QPushButton* button(const char* name, const char* text) {
    auto* made = new QPushButton(QString::fromUtf8(text));
    made->setObjectName(QString::fromLatin1(name));
    made->setAutoDefault(false);
    return made;
}

TfrmNMEAImport::TfrmNMEAImport(QWidget* owner) : QDialog(owner) {
    setObjectName(QStringLiteral("TfrmNMEAImport"));
    setWindowTitle(QStringLiteral("Import av filer enligt NMEA-standarden"));
    auto* form = new QFormLayout(this);

    filename_ = new QLineEdit(Settings::text(settingsKey, fileValue, Paths::join(Paths::programFolder(), "*.pos")));
    filename_->setObjectName(QStringLiteral("Filnamn"));
    filename_->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    auto* file = new QHBoxLayout;
    QPushButton* pick = button("Pick", "...");
    file->addWidget(filename_);
    file->addWidget(pick);
    auto* fileLabel = new QLabel(QStringLiteral("Fi&l:"));
    fileLabel->setBuddy(filename_);
    form->addRow(fileLabel, file);

    format_ =
        choices("Format", {QStringLiteral("Ashtech POS ($PASHR,POS)"), QStringLiteral("Latitud/longitud ($GPGLL)"),
                           QStringLiteral("GSP position info ($GPGGA)")});
    form->addRow(QStringLiteral("&Format:"), format_);
    coordinates_ = choices("Koordinattyp", {QStringLiteral("WGS84 latitud/(longitud/altitud)"),
                                            QStringLiteral("RT90 (rikets nät, 2.5 gon V)")});
    form->addRow(QStringLiteral("&Projektion på koordinater:"), coordinates_);

    auto* buttons = new QHBoxLayout;
    read_ = button("LasIn", "Läs &in");
    read_->setDefault(true);
    QPushButton* stop = button("Stang", "&Stäng");
    buttons->addStretch();
    buttons->addWidget(read_);
    buttons->addWidget(stop);
    form->addRow(buttons);

    connect(pick, &QPushButton::clicked, this, [this] { PickClick(); });
    connect(filename_, &QLineEdit::textChanged, this, [this] { FilnamnChange(); });
    connect(read_, &QPushButton::clicked, this, [this] { LasInClick(); });
    connect(stop, &QPushButton::clicked, this, &QDialog::close);
    FilnamnChange();
    RestoreFormPos(this);
}

void TfrmNMEAImport::PickClick() {
    const QString path =
        messages().openFile(windowTitle(), Paths::folderOf(filename_->text()),
                            QStringLiteral("GPS-loggar (*.pos *.nmea *.nma *.txt *.log);;Alla filer (*.*)"));
    if (!path.isEmpty())
        filename_->setText(path);
}

void TfrmNMEAImport::LasInClick() {
    const QString path = filename_->text();
    const Text::Lines file = Text::readLines(path);
    if (!file.ok)
        return ShowError(QStringLiteral("Kunde inte läsa in \"%1\"!").arg(path));
    const auto positions = NmeaLog::positions(file.lines, NmeaLog::Format(format_->currentIndex()));
    if (positions.empty())
        return ShowError(QStringLiteral("Kunde inte hitta någon data som passade enligt valt format!"));
    const GPSSupport::MapGrid grid(coordinates_->currentIndex() == 0 ? GPSSupport::Nmea : GPSSupport::Rt90,
                                   RivData::map().projection);
    std::vector<GpsObjects::Place> places;
    for (const auto& position : positions)
        if (const auto at = position ? grid.place(*position) : std::nullopt)
            places.push_back({*at});
    const auto count = GpsObjects::add(places, GPSSupport::Waypoints, mapView()->drawingArea());
    if (!count)
        return;
    mapView()->redraw();
    messages().status(QStringLiteral("%1 punkter har lagts in.").arg(count->inside));
    if (const int all = int(positions.size()); count->inside < all)
        ShowWarning(QStringLiteral("%1 punkter av %2 ligger utanför kartan.").arg(all - count->inside).arg(all));
}

} // namespace

void nmea::ShowNmeaImport(QWidget* owner) {
    TfrmNMEAImport(owner).exec();
}
