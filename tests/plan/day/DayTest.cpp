// A planner's day with a property of his own, from nothing to the printed plan and on to another computer, through the
// programs' windows. Each room's tests look closer; this one holds the ways between them.
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "maplib/state/RivData.h"
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/Calculation.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/backup/Backup.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/runs/Projection.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "plan/valuation/windows/ValueInt.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "rapskriv/windows/printset.h"
#include "tests/support/Hands.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QEventLoop>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QProcess>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>

void add_stands_commands();
void add_mapwindow_commands();

namespace {

// The support library has settings of its own and reads their place once.
const QTemporaryDir settingsFolder;
const bool named = qputenv("GRANSYN_SETTINGS", settingsFolder.filePath("settings.ini").toUtf8());

constexpr PointD northWest{501000, 6363000}; // SWEREF 99 TM
constexpr int side = 200, columns = 5, stands = 10, further = 3;

class Day : public testing::Test {
protected:
    void SetUp() override { installed(); }
    void TearDown() override { closed(); }

    // A computer with the programs.
    void installed() {
        home = TestSupport::copyOfInstallation();
        QFile::link(TestSupport::installationFolder() + "/rivycmd", home->filePath("rivycmd"));
        MainCommands::clear();
        mainHooks() = {};
        add_stands_commands();
        add_mapwindow_commands();
        main = std::make_unique<TMainForm>();
        main->show();
        QApplication::setActiveWindow(main.get());
    }
    void closed() {
        ViewMain::CloseMapWindow();
        delete ViewMain::window();
        main.reset();
        installStandMap(nullptr);
        mainHooks() = {};
        MainCommands::clear();
    }
    void open(const QString& folder) {
        property = {home->path(), folder, {}, QStringLiteral("0101"), year};
        for (const PropertyLine& line : FastighetsLista(folder))
            if (line.title == title)
                property.property = line.name;
        activeProject() = property;
        main->openProperty(property);
        ASSERT_TRUE(AktuelltAvdFonster()) << said();
    }
    std::string said() { return user.said().join('\n').toStdString(); }
    static QString run(const QString& program, const QStringList& arguments, const QString& folder = {}) {
        QProcess process;
        process.setWorkingDirectory(folder);
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(program, arguments);
        process.waitForFinished();
        EXPECT_EQ(process.exitCode(), 0) << program.toStdString();
        return QString::fromUtf8(process.readAll());
    }
    QString program(const QString& name, const QStringList& arguments) {
        qputenv("GRANSYN_HOME", home->path().toUtf8());
        const QString page = run(TestSupport::installationFolder() + '/' + name, arguments, home->path());
        qunsetenv("GRANSYN_HOME");
        return page;
    }
    // As inWindow(), for one that comes after another.
    static void whenShown(const QString& name, const std::function<void(QDialog&)>& work) {
        QTimer::singleShot(10, qApp, [=] {
            auto* window = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            if (!window || window->objectName() != name)
                return whenShown(name, work);
            work(*window);
            window->close();
        });
    }
    static void command(const char* name) {
        for (const MainCommand& command : MainCommands::all())
            if (command.name == QLatin1String(name)) {
                ASSERT_TRUE(!command.enabled || command.enabled()) << name;
                return command.run();
            }
        ADD_FAILURE() << name;
    }
    // What a colleague has drawn, in the format of the file's ending.
    QString drawn(const QString& name, const char* type, const QStringList& shapes) {
        QStringList features;
        for (const QString& shape : shapes)
            features +=
                QStringLiteral("{\"type\":\"Feature\",\"properties\":{\"kod\":%1},\"geometry\":{\"type\":\"%2\","
                               "\"coordinates\":%3}}")
                    .arg(QLatin1String(type) == "Polygon" ? 0 : boundary)
                    .arg(type, shape);
        const QString file = home->filePath(name), json = file + ".json";
        Files::writeAll(json, "{\"type\":\"FeatureCollection\",\"features\":[" + features.join(',').toUtf8() + "]}");
        run("ogr2ogr",
            {"-f", name.endsWith("mif") ? "MapInfo File" : "ESRI Shapefile", "-a_srs", "EPSG:3006", file, json});
        return file;
    }
    static QString at(double east, double south) { // in sides of a stand
        return QStringLiteral("[%1,%2]").arg(northWest.x + east * side).arg(northWest.y - south * side);
    }
    // Stands' areas, one after another. A tool waits within the click that began it, so the user goes on from the event
    // loop: to the next one when the button says "Skapa" again.
    void drawStands(int count) {
        QEventLoop loop;
        constexpr int most = 20; // clicks for a stand
        std::function<void(int, int)> step = [&](int stand, int clicks) {
            const bool ready = viewsko::window()->findChild<QLabel*>("LabelBla")->text() == "Skapa";
            if (clicks > 0 && ready)
                ++stand, clicks = 0;
            if (stand == count || clicks > most)
                return loop.quit();
            QTimer::singleShot(0, [&step, stand, clicks] { step(stand, clicks + 1); });
            click(middleOf(stand), Qt::RightButton);
        };
        QTimer::singleShot(0, [&] { step(0, 0); });
        loop.exec();
    }
    static PointD middleOf(int stand) {
        return {northWest.x + (stand % columns + 0.5) * side, northWest.y - (stand / columns + 0.5) * side};
    }
    void click(PointD world, Qt::MouseButton button) {
        TVIEWFORM& map = *viewsko::window();
        QTest::mouseClick(map.canvas().viewport(), button, {},
                          map.graf().WindowToScreen(RivData::ToInternalInt(world)).toPoint());
    }
    QSet<QString> keysOnMap() {
        QSet<QString> keys;
        for (const MapKeys::Area& area : MapKeys::areas(property))
            keys.insert(area.key.text());
        return keys;
    }
    static QSet<QString> keysInRegister() {
        QSet<QString> keys;
        for (RegisterWalk walk(DataModule1().TableAVD); walk.next();)
            keys.insert(StandKey::of(walk.row<Avd>()).text());
        return keys;
    }

    static constexpr int boundary = 3;
    const QString title = QStringLiteral("Stora Åsen 2:7"), year = QStringLiteral("2025");
    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages user;
    std::unique_ptr<TMainForm> main;
    TActProjPara property;
};

} // namespace

TEST_F(Day, GoesFromNothingToThePrintedPlanAndOnElsewhere) {
    const QString project = home->filePath("Mina planer");
    for (const QString& name : {QStringLiteral("Grannen"), title})
        program("gsydef", {"--project", project, "--property", name, "--county", "7", "--year", year});
    open(project);

    // Ten stands in parcel 1; the property came with 0/1.
    const auto enter = [] { Hands::press(Qt::Key_Return); };
    for (int number = 1; number <= stands; ++number) {
        if (number > 1) {
            command("MenuNyttBestand");
        } else {
            auto* parcel = AktuelltAvdFonster()->findChild<QLineEdit*>("EditSkifte");
            parcel->setFocus();
            parcel->selectAll();
            Hands::type(parcel, "1");
            enter();
        }
        enter(); // the number that is offered
        enter(); // no layer
        Table& table = DataModule1().TableAVD;
        table.edit();
        Avd& stand = table.editRow<Avd>();
        stand.ALDER = 20 + 8 * number, stand.VOLHA = 20 * number, stand.H100.set(u"T24");
        stand.TSL[0] = 100, stand.TSLKOD[0] = 1;
        table.post();
    }
    EXPECT_EQ(DataModule1().AvdAntal(), stands);
    EXPECT_TRUE(LocateAvd({"1", "10"}, DataModule1()));
    EXPECT_EQ(user.said(), QStringList());

    // The map; a colleague's boundaries of the ten, and three stands more.
    user.answer(Answer::Yes);
    inWindow([](QDialog& window) {
        for (const auto& [side, km] :
             {std::pair("ewest", "500"), {"eeast", "505"}, {"esouth", "6360"}, {"enorth", "6365"}})
            window.findChild<QLineEdit*>(side)->setText(km);
        window.accept();
    });
    command("MenuProgKarta");
    ASSERT_TRUE(viewsko::window() && MapKeys::hasMap(property)) << said();
    user.clear();
    QStringList lines, areas;
    for (int i = 0; i <= columns; ++i)
        lines += '[' + at(i, 0) + ',' + at(i, 2) + ']';
    for (int i = 0; i <= 2; ++i)
        lines += '[' + at(0, i) + ',' + at(columns, i) + ']';
    for (int i = 0; i < further; ++i)
        areas += "[[" + at(i, 3) + ',' + at(i + 1, 3) + ',' + at(i + 1, 4) + ',' + at(i, 4) + ',' + at(i, 3) + "]]";
    user.input(drawn("gränser.shp", "LineString", lines));
    EXPECT_TRUE(MapCommands::run("ImportShapeLinjer"));
    EXPECT_TRUE(user.last().startsWith("Open: ")) << said(); // no remark
    user.input(drawn("bestånd.mif", "Polygon", areas));
    EXPECT_TRUE(MapCommands::run("ImportMapinfo"));
    EXPECT_EQ(user.last(), "Warning: 1 nya detaljer fanns i filen."); // how he draws stands

    // Stands get their areas one after another, from the first one on; what the register lacks is made from the map.
    ASSERT_TRUE(LocateAvd({"1", "1"}, DataModule1()));
    user.answer(Answer::Yes);                                       // the map is ours while we draw
    for (const char* name : {"#KODSATT", "Panorera", "RitVerktyg"}) // the keys come back with the tools
        ASSERT_TRUE(MapCommands::run(name)) << name;
    viewsko::window()->showWholeInWindow();
    drawStands(stands);
    ASSERT_TRUE(MapCommands::run("Spara"));
    user.answer(Answer::Yes);
    command("MenuSkapaFranKarta");
    EXPECT_EQ(DataModule1().AvdAntal(), stands + further);
    EXPECT_EQ(keysInRegister() - keysOnMap(), QSet<QString>());
    EXPECT_EQ(keysOnMap().size(), stands + further);
    user.clear();
    user.answer(Answer::Yes);
    EXPECT_TRUE(MapCommands::run("UppdateraArealer"));
    EXPECT_TRUE(LocateAvd({"1", "10"}, DataModule1()));
    EXPECT_NEAR(DataModule1().TableAVD.row<Avd>().AREAL, side * side / 1e4, 0.2) // seen from afar
        << said();

    // Calculated, valued, printed with its map.
    {
        LongRun calculation("Beräkning");
        EXPECT_TRUE(BeraknaFastighet(DataModule1(), false, calculation).complete);
    }
    inWindow([](QDialog& window) { window.findChild<QPushButton*>("btnCalculate")->click(); });
    ValueInt::Visa();
    EXPECT_GT(DataModule1().TableAVD.row<Avd>().VARDENU, 0) << said();
    {
        PublishProject(property);
        TForm1 reports;
        reports.findChild<QRadioButton*>("rbNormal")->click();
        reports.ButtonSkrivUtClick();
        ASSERT_TRUE(reports.job()) << said();
        EXPECT_TRUE(reports.job()->text(0).contains(title));
        QImage cover(210, 297, QImage::Format_RGB32);
        cover.fill(Qt::white);
        QPainter painter(&cover);
        painter.scale(0.01, 0.01);
        reports.job()->paint(painter, 0);
        painter.end();
        int coloured = 0; // of the stands, 10 to 19
        for (int y = 0; y < cover.height(); ++y)
            for (int x = 0; x < cover.width(); ++x)
                coloured += cover.pixelColor(x, y).saturation() > 20;
        EXPECT_GT(coloured, 1000); // mm2
    }

    // Next year's plan, and the map for somebody with another program.
    {
        LongRun projection("Framskrivning");
        EXPECT_TRUE(SkrivFramFastighet(DataModule1(), 1, false, projection));
    }
    EXPECT_EQ(PlanAr(project, property.property), (QStringList{year, "2026"}));
    inWindow([](QDialog& window) { window.accept(); }); // to MapInfo, the whole map
    whenShown("frmTextExport", [](QDialog& window) { window.findChild<QPushButton*>("btnOk")->click(); });
    EXPECT_TRUE(MapCommands::run("ExportMapinfo")) << said();
    EXPECT_TRUE(viewsko::window()->findChild<QLabel*>("StatusPanel1")->text().endsWith("/EXPOFILE/Stora Åsen 2-7"));
    const QString sent = run("ogrinfo", {"-al", "-so", project + "/EXPOFILE/" + property.property + "/avd.mif"});
    EXPECT_TRUE(sent.contains("Areal: Real")) << sent.toStdString(); // and the other figures
    EXPECT_TRUE(sent.contains("Feature Count: 13") && sent.contains("Extent: (501000.0"));
    EXPECT_TRUE(sent.contains("natural origin\",15,") && sent.contains("easting\",500000,")) << sent.toStdString();

    // On another computer.
    const QString archive = settingsFolder.filePath("plan.zip");
    ASSERT_TRUE(Backup::pack(project, Backup::files(project, property.property, {.years = {year}}), archive));
    const QSet<QString> keys = keysInRegister();
    closed();
    const QString counted = program("rivycmd", {"K_RAKNA"}); // a delivered job, on the map that was open last
    EXPECT_TRUE(counted.contains("Karta: " + property.property)) << counted.toStdString();
    installed();
    const QString there = home->filePath("Hämtat");
    ASSERT_TRUE(Files::makeFolder(there));
    run("unzip", {"-q", archive, "-d", there});
    program("gsydef", {"--project", there});
    open(there);
    EXPECT_EQ(keysInRegister(), keys);
    user.clear();
    command("MenuProgKarta");
    ASSERT_TRUE(viewsko::window()) << said();
    EXPECT_EQ(keysOnMap(), keys);
    click(middleOf(1), Qt::LeftButton);
    EXPECT_EQ(+DataModule1().TableAVD.row<Avd>().ALDER, 36);
    EXPECT_EQ(user.said(), QStringList());
}
