// A planner's first hour with a property of his own, as he has it: real windows with a window manager, real keys and a
// real mouse. Tests of the rooms look closer; this one sees what only a window system shows.
#include "platform/base/Files.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QElapsedTimer>
#include <QLocalSocket>
#include <QProcess>
#include <QTest>
#include <functional>
#include <gtest/gtest.h>

namespace {

class Hour : public testing::Test {
protected:
    void SetUp() override {
        home = TestSupport::copyOfInstallation();
        ASSERT_TRUE(QDir(home->path()).mkpath("run"));
        QFile::setPermissions(home->filePath("run"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        surroundings = QProcessEnvironment::systemEnvironment();
        surroundings.remove("WAYLAND_DISPLAY");
        for (const auto& [name, value] : {std::pair("HOME", home->path()),
                                          {"XDG_RUNTIME_DIR", home->filePath("run")},
                                          {"GRANSYN_HOME", home->path()},
                                          {"QT_QPA_PLATFORM", "xcb"},
                                          {"QT_PLUGIN_PATH", PLUGINS},
                                          {"QT_QPA_GENERIC_PLUGINS", "eyes:" + home->filePath("eyes")}})
            surroundings.insert(name, value);

        start(screen, "Xvfb", {"-displayfd", "1", "-screen", "0", "1400x1000x24", "-nolisten", "tcp", "-noreset"});
        ASSERT_TRUE(until([this] { return screen.canReadLine(); })) << "no display";
        surroundings.insert("DISPLAY", ':' + QString::fromLatin1(screen.readLine()).trimmed());
        run("setxkbmap", {"-layout", "se"});
        start(manager, "openbox", {"--sm-disable"});
        ASSERT_TRUE(until([this] {
            QProcess asked;
            start(asked, "xdotool", {"get_num_desktops"});
            return asked.waitForFinished() && asked.exitCode() == 0;
        })) << "no window manager";
    }
    void TearDown() override {
        for (QProcess* process : {&program, &manager, &screen}) {
            process->terminate();
            if (!process->waitForFinished(5000))
                process->kill();
            process->waitForFinished(5000);
        }
    }

    void start(QProcess& process, const QString& name, const QStringList& arguments) {
        process.setProcessEnvironment(surroundings);
        process.setWorkingDirectory(home->path());
        process.setStandardErrorFile(QProcess::nullDevice());
        process.start(name, arguments);
        ASSERT_TRUE(process.waitForStarted()) << name.toStdString();
    }
    QString run(const QString& name, const QStringList& arguments) {
        QProcess process;
        start(process, name, arguments);
        EXPECT_TRUE(process.waitForFinished() && process.exitCode() == 0)
            << name.toStdString() << ' ' << arguments.join(' ').toStdString();
        return QString::fromUtf8(process.readAllStandardOutput());
    }
    QString own(const QString& name, const QStringList& arguments) {
        return run(TestSupport::installationFolder() + '/' + name, arguments);
    }

    static bool until(const std::function<bool()>& holds) { return QTest::qWaitFor(holds, 20000); }

    // Eyes.
    struct Seen {
        QString name;
        QPoint middle;
        QString text;
    };
    Seen see(const QString& name) {
        if (eyes.state() != QLocalSocket::ConnectedState) {
            eyes.connectToServer(home->filePath("eyes-" + watched));
            if (!eyes.waitForConnected(1000))
                return {};
        }
        eyes.write(name.toUtf8() + '\n');
        while (!eyes.canReadLine())
            if (!eyes.waitForReadyRead(20000))
                return {};
        const QStringList said = QString::fromUtf8(eyes.readLine()).chopped(1).split('\t');
        return said.size() == 4 ? Seen{said[0], {said[1].toInt(), said[2].toInt()}, said[3]} : Seen();
    }
    bool shown(const QString& name) {
        return until([&] { return !see(name).middle.isNull(); });
    }
    bool asked(const QString& preset) {
        return until([&] { return see("focus").text == preset; });
    }
    testing::AssertionResult writingIn(const QString& name) {
        if (until([&] { return see("focus").name == name; }))
            return testing::AssertionSuccess();
        const Seen at = see("focus");
        return testing::AssertionFailure()
               << "the keyboard is at " << at.name.toStdString() << " \"" << at.text.toStdString() << '"';
    }

    void watch(const QString& program) {
        eyes.close();
        watched = program;
    }

    // Hands.
    void press(const QStringList& keys) { run("xdotool", QStringList{"key", "--delay", "20"} + keys); }
    void type(const QString& text) { run("xdotool", {"type", "--delay", "20", text}); }
    // A new window may still be moved by the desktop.
    void clickOn(const QString& name) {
        QPoint at;
        EXPECT_TRUE(until([&] {
            const QPoint before = std::exchange(at, see(name).middle);
            if (!at.isNull() && at == before)
                return true;
            QTest::qWait(300);
            return false;
        })) << name.toStdString();
        click(at);
    }
    void clickMap(QPoint fromMiddle, int button = 1) {
        ASSERT_TRUE(shown("Karta"));
        click(see("Karta").middle + fromMiddle, button);
    }
    void click(QPoint at, int button = 1) {
        run("xdotool",
            {"mousemove", QString::number(at.x()), QString::number(at.y()), "click", QString::number(button)});
    }

    std::unique_ptr<QTemporaryDir> home;
    QProcessEnvironment surroundings;
    QProcess screen, manager, program;
    QLocalSocket eyes;
    QString watched = "plan";
};

} // namespace

TEST_F(Hour, APlannersFirst) {
    const QString note = "Spara 2 ekar; Örjan vet {NV}";
    const QString project = home->filePath("Planer");
    for (const QString& name : {QStringLiteral("Grannen"), QStringLiteral("Åsen")})
        own("gsydef", {"--project", project, "--property", name, "--county", "7", "--year", "2025"});
    ASSERT_TRUE(Files::writeAll(home->filePath("PLANSTAR.INI"), project.toUtf8() + " ; " + project.toUtf8() + " ; \n"));
    start(program, TestSupport::installationFolder() + "/plan", {});

    // The second property of the list; parcel 1, stand 12.
    ASSERT_TRUE(writingIn("ListViewMitt"));
    press({"Down", "Return"});
    ASSERT_TRUE(writingIn("EditAvdNr"));
    press({"alt+s"});
    ASSERT_TRUE(writingIn("EditSkifte"));
    type("1");
    press({"Return"});
    type("12");
    press({"Return", "Return"});
    ASSERT_TRUE(writingIn("edAreal"));
    for (const char* value : {"4,5", "61", "T24", "", "150"}) {
        type(value);
        press({"Return"});
    }
    clickOn("DBEditNot");
    ASSERT_TRUE(writingIn("DBEditNot"));
    type(note);
    press({"Return"});

    // A wrong entry, and out of it.
    clickOn("DBEditTsl1");
    ASSERT_TRUE(writingIn("DBEditTsl1"));
    press({"ctrl+a"});
    type("165");
    press({"Return"});
    ASSERT_TRUE(asked("OK"));
    press({"Return"});
    ASSERT_TRUE(writingIn("DBEditTsl1"));
    press({"Escape"});
    EXPECT_TRUE(until([this] { return see("DBEditTsl1").text == "0"; }));
    type("100");
    press({"Return"});

    // The cutting class, sought in the table by its letters.
    press({"F6"});
    ASSERT_TRUE(writingIn("DBGridAvd"));
    press({"Home"});
    press(QStringList(8, "Right"));
    type("S2");
    press({"Return"});
    ASSERT_TRUE(until([this] { return see("DBComboBoxHKL").text == "S2"; }));
    press({"F6"});
    ASSERT_TRUE(writingIn("EditAvdNr"));

    // The map.
    press({"F8"});
    ASSERT_TRUE(asked("Nej"));
    press({"alt+j"});
    ASSERT_TRUE(writingIn("ewest"));
    for (const char* km : {"500", "505", "6360", "6365"}) {
        type(km);
        press({"Tab"});
    }
    ASSERT_TRUE(writingIn("btnSkapa"));
    press({"Return"});
    ASSERT_TRUE(writingIn("Karta"));
    clickOn("Rit verktyg");
    ASSERT_TRUE(asked("Nej"));
    press({"alt+j"});
    ASSERT_TRUE(shown("FormRitaVerktyg"));
    const auto toolSays = [this](const QString& text) { return until([&] { return see("LabelGron").text == text; }); };
    ASSERT_TRUE(toolSays("Börja på en linje/yta"));
    for (const QPoint corner : {QPoint(-60, -60), {60, -60}, {60, 60}, {-60, 60}, {-60, -60}}) {
        clickMap(corner);
        ASSERT_TRUE(toolSays("Följ linje/yta"));
    }
    clickMap({}, 3);
    ASSERT_TRUE(toolSays("Börja på en linje/yta"));
    press({"y"});
    ASSERT_TRUE(until([this] { return see("LabelRod").text == "Börja med ytpunkt"; }));
    clickOn("ComboBoxFunktion");
    type("Sk");
    press({"Return"});
    // The boundary, the area and the number's place, each with a click; then the next one may begin.
    ASSERT_TRUE(toolSays("Flytta kod"));
    for (const char* next : {"Sudda linje", "--\"--", "Flytta", "Flytta kod"}) {
        clickMap({}, 3);
        ASSERT_TRUE(toolSays(next)) << next;
    }
    const auto saved = [&](int areas) { // of stand 12
        press({"F6"});
        return until([&] {
            const QString map = own("kardump", {project + "/Åsen/Åsen0101.KAR"});
            return map.count("\nyta ") == areas && map.count("     12 0 0") == areas;
        });
    };
    EXPECT_TRUE(saved(1));
    for (const auto& [key, areas] : {std::pair("z", 0), {"y", 1}}) { // Ctrl goes up first
        run("xdotool", {"keydown", "ctrl", "keydown", key, "keyup", "ctrl", "keyup", key});
        EXPECT_TRUE(saved(areas)) << key;
    }

    // Calculated, and a report to a file.
    clickOn("panel0"); // of the main window
    press({"F9"});
    ASSERT_TRUE(writingIn("DBCheckBoxTslvis"));
    press({"Return"});
    ASSERT_TRUE(shown("Siffrorna är från beräkningen av planen 2025."));
    press({"Return"});
    ASSERT_TRUE(writingIn("EditAvdNr"));
    press({"ctrl+r"});
    watch("rapskriv");
    ASSERT_TRUE(writingIn("ListBoxInbyggda"));
    press({"alt+e", "alt+k"});
    ASSERT_TRUE(writingIn("rbSkrivare"));
    clickOn("ButtonSkrivUt");
    ASSERT_TRUE(writingIn("fileNameEdit"));
    const QString report = home->filePath("Min plan.pdf");
    press({"ctrl+a"});
    type(report);
    press({"Return"});
    ASSERT_TRUE(until([&] { return QFile::exists(report); }));
    EXPECT_TRUE(run("pdftotext", {report, "-"}).contains("Åsen"));

    const QString stands = own("regdump", {project + "/Åsen/AV22025.btr"});
    for (const QString& line : {"NOT=" + note, QStringLiteral("AVDNR=12"), QStringLiteral("ALDER=61"),
                                QStringLiteral("TSL1=100"), QStringLiteral("VOLHA=150")})
        EXPECT_TRUE(stands.contains(line)) << line.toStdString() << '\n' << stands.toStdString();
}
