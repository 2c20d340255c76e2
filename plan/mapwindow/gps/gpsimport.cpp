#include "plan/mapwindow/gps/gpsimport.h"

#include "maplib/state/RivData.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapwindow/gps/GpsObjects.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/widgets/FormState.h"
#include "satlink/Host.h"

#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFile>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QProcess>
#include <QPushButton>
#include <QStandardPaths>
#include <QTabWidget>

using GPSSupport::CoordinateType, GPSSupport::DataType;

namespace {

const QString settingsKey = Settings::root + QStringLiteral("\\GPS\\Import");

QString inProgramFolder(const char* name) {
    return Paths::join(Paths::programFolder(), QString::fromLatin1(name));
}

QPushButton* button(const char* name, const QString& text, std::function<void()> run) {
    auto* made = new QPushButton(text);
    made->setObjectName(QString::fromLatin1(name));
    made->setAutoDefault(false);
    QObject::connect(made, &QPushButton::clicked, made, std::move(run));
    return made;
}

// Which lines of a file are wanted; all, to begin with.
class TfrmGPSValueSelection : public QDialog {
public:
    TfrmGPSValueSelection(QWidget* owner, const QStringList& lines, const QString& action) : QDialog(owner) {
        setObjectName(QStringLiteral("TfrmGPSValueSelection"));
        setWindowTitle(QStringLiteral("Välj vilka värden som skall tas med"));
        auto* column = new QVBoxLayout(this);
        list_ = new QListWidget;
        list_->setObjectName(QStringLiteral("values"));
        list_->setUniformItemSizes(true);
        list_->addItems(lines);
        column->addWidget(list_);
        auto* row = new QHBoxLayout;
        column->addLayout(row);
        const auto choice = [&](const char* name, const char* text, std::function<bool(bool)> tick) {
            row->addWidget(button(name, QString::fromUtf8(text), [this, tick] { setTicks(tick); }));
        };
        choice("btnAll", "Välj &alla", [](bool) { return true; });
        choice("btnNone", "Välj i&nga", [](bool) { return false; });
        choice("btnInvert", "&Tvärtom", [](bool ticked) { return !ticked; });
        row->addStretch();
        auto* buttons = new QDialogButtonBox;
        buttons->addButton(action, QDialogButtonBox::AcceptRole)->setObjectName(QStringLiteral("btnOk"));
        buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
        row->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        setTicks([](bool) { return true; });
        resize(640, 420);
        RestoreFormPos(this);
    }
    bool wanted(int row) const { return list_->item(row)->checkState() == Qt::Checked; }

private:
    void setTicks(const std::function<bool(bool)>& tick) {
        for (int row = 0; row < list_->count(); ++row)
            list_->item(row)->setCheckState(tick(wanted(row)) ? Qt::Checked : Qt::Unchecked);
    }
    void done(int result) override {
        SaveFormPos(this);
        QDialog::done(result);
    }
    QListWidget* list_;
};

class TfrmGPSImport : public QDialog {
public:
    explicit TfrmGPSImport(QWidget* owner);

private:
    QWidget* receiverPage();
    QWidget* filePage();
    QWidget* coordinatePage();
    QComboBox* choices(const char* name, const QStringList& items, const QString& setting, int otherwise);

    void enableImport();
    void chooseFile();
    void import();
    void importFromReceiver();
    void importFile(const QString& path, CoordinateType type);
    void importList(const QString& path, CoordinateType type);
    bool ImportFromGPX(const QString& path); // false after an error
    bool importTable(const GpsTable& table, CoordinateType type);
    void runConverter();
    void done(int result) override;

    QTabWidget* pages_;
    QComboBox *datatype_ = nullptr, *coordinates_ = nullptr;
    QLineEdit* filename_ = nullptr;
    QPushButton* import_ = nullptr;
};

TfrmGPSImport::TfrmGPSImport(QWidget* owner) : QDialog(owner), pages_(new QTabWidget) {
    setObjectName(QStringLiteral("TfrmGPSImport"));
    setWindowTitle(QStringLiteral("Import av GPS-information"));
    auto* column = new QVBoxLayout(this);
    column->addWidget(pages_);
    pages_->addTab(receiverPage(), QStringLiteral("Direkt från &GPS"));
    pages_->addTab(filePage(), QStringLiteral("Via &fil"));
    pages_->addTab(coordinatePage(), QStringLiteral("&Koordinater"));
    auto* row = new QHBoxLayout;
    column->addLayout(row);
    row->addStretch();
    import_ = button("btnImport", QStringLiteral("I&mportera"), [this] { import(); });
    import_->setDefault(true);
    row->addWidget(import_);
    row->addWidget(button("btnClose", QStringLiteral("&Stäng"), [this] { close(); }));
    connect(pages_, &QTabWidget::currentChanged, this, [this] { enableImport(); });
    connect(filename_, &QLineEdit::textChanged, this, [this] { enableImport(); });
    pages_->setCurrentIndex(Settings::integer(settingsKey, QStringLiteral("active page"), 0));
    enableImport();
    RestoreFormPos(this);
}

// What was chosen last, by its text or its place in the list.
QComboBox* TfrmGPSImport::choices(const char* name, const QStringList& items, const QString& setting, int otherwise) {
    auto* combo = new QComboBox;
    combo->setObjectName(QString::fromLatin1(name));
    combo->addItems(items);
    const QString last = Settings::text(settingsKey, setting);
    const bool isPlace = !last.isEmpty() && last[0].isDigit();
    const int index = isPlace ? Numbers::leadingInt(last) : combo->findText(last);
    combo->setCurrentIndex(index >= 0 && index < combo->count() ? index : otherwise);
    return combo;
}

QWidget* TfrmGPSImport::receiverPage() {
    auto* page = new QWidget;
    auto* form = new QFormLayout(page);
    datatype_ = choices("datatype", {QStringLiteral("Waypoints"), QStringLiteral("Tracks"), QStringLiteral("Routes")},
                        QStringLiteral("type of data"), 0);
    form->addRow(QStringLiteral("&Typ av data:"), datatype_);
    auto* row = new QHBoxLayout;
    row->addWidget(button("btnGPSSettings", QStringLiteral("&Inställningar"), [this] {
        if (const int status = ReceiverLibrary::showSettings(this))
            ShowError(QStringLiteral("ShowSettings misslyckades med felkod %1").arg(status));
    }));
    QPushButton* usb = button("btnGarmin60cxUSB", QStringLiteral("Garmin 60cx/&USB"), [this] { runConverter(); });
    usb->setEnabled(Paths::fileExists(inProgramFolder("gpsbabel.bat")));
    row->addWidget(usb);
    row->addStretch();
    form->addRow(QStringLiteral("Mottagare:"), row);
    const QString version = ReceiverLibrary::info(2);
    form->addRow(QStringLiteral("satlink:"), new QLabel(version.isEmpty() ? QStringLiteral("Okänd...") : version));
    return page;
}

QWidget* TfrmGPSImport::filePage() {
    auto* page = new QWidget;
    auto* form = new QFormLayout(page);
    filename_ = new QLineEdit(Settings::text(settingsKey, QStringLiteral("file")));
    filename_->setObjectName(QStringLiteral("filename"));
    filename_->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
    auto* row = new QHBoxLayout;
    row->addWidget(filename_);
    row->addWidget(button("Button2", QStringLiteral("&Bläddra..."), [this] { chooseFile(); }));
    form->addRow(QStringLiteral("Fi&l:"), row);
    static_cast<QLabel*>(form->labelForField(row))->setBuddy(filename_);
    const QString converter = QStandardPaths::findExecutable(QStringLiteral("gpsbabelfe"));
    QPushButton* open = button("btnGPSBabelGUI", QStringLiteral("Kör GPSBabel GU&I"),
                               [converter] { QProcess::startDetached(converter, {}); });
    open->setEnabled(!converter.isEmpty());
    form->addRow(QString(), open);
    return page;
}

QWidget* TfrmGPSImport::coordinatePage() {
    auto* page = new QWidget;
    auto* form = new QFormLayout(page);
    coordinates_ = choices(
        "Koordinattyp",
        {QStringLiteral("WGS84 (latitud/longitud/altitud)"), QStringLiteral("RT90 (rikets nät, 2.5 gon V)"),
         QStringLiteral("Grader (latitud/longitud/altitud)"), QStringLiteral("Radianer (latitud/longitud/altitud)")},
        QStringLiteral("type of coordinates"), GPSSupport::Degrees);
    form->addRow(QStringLiteral("&Projektion på GPS:"), coordinates_);
    form->addRow(new QLabel(QStringLiteral("Gäller listfiler. Mottagare och GPX-filer ger alltid grader.")));
    return page;
}

void TfrmGPSImport::enableImport() {
    const int page = pages_->currentIndex();
    import_->setEnabled(page == 0 || (page == 1 && Paths::fileExists(filename_->text())));
}

void TfrmGPSImport::chooseFile() {
    const QString path = messages().openFile(
        QStringLiteral("Import av GPS-data"), Paths::folderOf(filename_->text()),
        QStringLiteral("GPS XML (*.gpx);;Routes (*.crt);;Tracks (*.ctr);;Waypoints (*.cwp);;Alla filer (*.*)"));
    if (!path.isEmpty())
        filename_->setText(path);
}

void TfrmGPSImport::import() {
    Settings::setText(settingsKey, QStringLiteral("file"), filename_->text());
    Settings::setInteger(settingsKey, QStringLiteral("active page"), pages_->currentIndex());
    Settings::setText(settingsKey, QStringLiteral("type of data"), datatype_->currentText());
    Settings::setText(settingsKey, QStringLiteral("type of coordinates"), coordinates_->currentText());
    import_->setEnabled(false);
    if (pages_->currentIndex() == 0)
        importFromReceiver();
    else
        importFile(filename_->text(), CoordinateType(coordinates_->currentIndex()));
    enableImport();
}

void TfrmGPSImport::importFromReceiver() {
    static constexpr const char *readNames[] = {"Waypoint", "Track", "Route"}, *saveNames[] = {"Wpt", "Trk", "Rte"};
    const auto kind = ReceiverLibrary::List(datatype_->currentIndex());
    Log(QStringLiteral("Skall läsa in data från GPS för ") + datatype_->currentText());
    int count = 0;
    int status = ReceiverLibrary::read(kind, this, &count);
    Log(QStringLiteral("Inläsningen gav följande resultat; felkod: %1, antal värden: %2").arg(status).arg(count));
    QString reason = ReceiverLibrary::failure();
    if (status == SatlinkFailed && reason.isEmpty())
        return; // the user has ended it
    if (!reason.isEmpty())
        reason = QStringLiteral("\r\n\r\n%1\r\nMottagare och port väljs under \"Inställningar\".").arg(reason);
    if (status != SatlinkOk)
        return ShowError(QStringLiteral("Get%1ListFromGPS misslyckades med felkod %2")
                             .arg(QString::fromLatin1(readNames[kind]))
                             .arg(status) +
                         reason);
    if (count < 1)
        return ShowInfo(QStringLiteral("Tyvärr, det fanns ingen data i GPS:n.") + reason);
    const QString path = inProgramFolder("gpsimport.dat");
    Log(QStringLiteral("Skall spara in data från GPS för %1 till filen %2").arg(datatype_->currentText(), path));
    status = ReceiverLibrary::save(kind, path);
    Log(QStringLiteral("Sparandet gav felkoden %1").arg(status));
    if (status != SatlinkOk)
        return ShowError(QStringLiteral("Save%1ToFile(%2) misslyckades med felkod %3")
                             .arg(QString::fromLatin1(saveNames[kind]), path)
                             .arg(status));
    importList(path, GPSSupport::Degrees);
}

void TfrmGPSImport::importFile(const QString& path, CoordinateType type) {
    const bool isGpx = Text::endsWithText(path, u".gpx") || Text::endsWithText(path, u".xml");
    if (isGpx)
        ImportFromGPX(path);
    else
        importList(path, type);
}

void TfrmGPSImport::importList(const QString& path, CoordinateType type) {
    QStringList lines = Text::readLines(path).lines;
    while (!lines.isEmpty() && lines.last().trimmed().isEmpty())
        lines.removeLast();
    if (lines.size() < 2)
        return ShowError(QStringLiteral("Ingen data!"));
    GpsTable table;
    table.columns = GpsObjects::fieldsOf(lines.takeFirst());
    const QString first = table.columns.value(0);
    table.type = GPSSupport::DataTypeOfHeader(first);
    if (table.type == GPSSupport::Unknown)
        return ShowError(QStringLiteral("Felaktig data. Okänd datatyp (\"%1\").\r\n"
                                        "Förväntade mig WAYPOINTID, TRACKID eller ROUTEID.")
                             .arg(first));
    datatype_->setCurrentIndex(table.type - 1);
    if (table.columns.size() < 5)
        return ShowError(
            QStringLiteral("Felaktig data. För få datafält i \"%1\"\r\nFörväntade mig åtminstone 4 st").arg(first));
    TfrmGPSValueSelection selection(this, lines, QStringLiteral("&Importera"));
    if (selection.exec() != QDialog::Accepted)
        return;
    for (int row = 0; row < lines.size(); ++row)
        if (selection.wanted(row))
            table.rows.push_back(GpsObjects::fieldsOf(lines[row]));
    importTable(table, type);
}

bool TfrmGPSImport::ImportFromGPX(const QString& path) {
    const MapStep step; // waypoints and tracks, whatever is asked between them
    Log(QStringLiteral("Loading file \"%1\"").arg(path));
    QString problem;
    const auto gpx = Xml::load(path, &problem);
    if (!gpx) {
        ShowError(QStringLiteral("Kunde inte läsa in\r\n\"%1\"\r\n%2").arg(path, problem));
        return false;
    }
    const GpsTable waypoints = GpsObjects::waypoints(*gpx);
    const bool hasTracks = !GpsObjects::track(*gpx, {}).rows.empty(), hasWaypoints = !waypoints.rows.empty();
    if (!hasTracks && !hasWaypoints) {
        ShowInfo(QStringLiteral("Det fanns varken waypoints eller tracks i ") + path);
        return false;
    }
    if (hasWaypoints &&
        (!hasTracks || messages().ask(QStringLiteral("Importera waypoints?"), Answer::Yes) == Answer::Yes) &&
        !importTable(waypoints, GPSSupport::Degrees))
        return false;
    if (!hasTracks || (hasWaypoints && messages().ask(QStringLiteral("Importera tracks?")) != Answer::Yes))
        return true;
    QStringList names{QStringLiteral("<Alla>")};
    for (const pugi::xml_node& name : Xml::select(*gpx, "//trk/name"))
        names << Xml::text(name);
    const int chosen =
        messages().chooseFromList(QStringLiteral("Välj track att importera"), QStringLiteral("Track:"), names);
    return chosen < 0 || importTable(GpsObjects::track(*gpx, chosen ? names[chosen] : QString()), GPSSupport::Degrees);
}

bool TfrmGPSImport::importTable(const GpsTable& table, CoordinateType type) {
    QString problem;
    const auto places = GpsObjects::places(table, type, RivData::map().projection, problem);
    if (!problem.isEmpty()) {
        ShowError(problem);
        return false;
    }
    const auto count = GpsObjects::add(places, table.type, mapView()->drawingArea());
    if (!count)
        return false;
    mapView()->redraw();
    if (count->outside > 0)
        ShowError(QStringLiteral("%1 värden av %2 möjliga ligger utanför aktuell karta.")
                      .arg(count->outside)
                      .arg(count->inside + count->outside));
    else if (count->inside > 0)
        ShowInfo(QStringLiteral("%1 värden har blivit inlagda.").arg(count->inside));
    return true;
}

// A script beside the program fetches what the receiver holds as gpsbabel.gpx.
void TfrmGPSImport::runConverter() {
    const QString result = inProgramFolder("gpsbabel.gpx");
    QFile::remove(result);
    QProcess script;
    script.setWorkingDirectory(Paths::programFolder());
    script.start(QStringLiteral("/bin/sh"), {inProgramFolder("gpsbabel.bat")});
    {
        LongRun run(QStringLiteral("Läser från GPS"));
        while (script.state() != QProcess::NotRunning && !run.cancelled())
            script.waitForFinished(50);
        if (script.state() != QProcess::NotRunning) {
            script.kill();
            script.waitForFinished();
            return;
        }
    }
    if (!Paths::fileExists(result))
        return ShowError(QStringLiteral("Något gick fel. Var GPS inkopplad?\r\n"
                                        "Det går även att köra GPSBabelGUI från fliken \"via fil\" och spara i "
                                        "GPX/XML"));
    if (ImportFromGPX(result))
        ShowInfo(QStringLiteral("Klar!"));
}

void TfrmGPSImport::done(int result) {
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

void gpsimport::ShowGpsImport(QWidget* owner) {
    TfrmGPSImport(owner).exec();
}
