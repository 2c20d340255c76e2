// The ways of a form: focus, Enter, remembered places, messages and long runs.
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/Chart.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/MdiWindows.h"
#include "platform/widgets/WindowHost.h"
#include "tests/support/FullDisk.h"
#include "tests/support/Hands.h"
#include "tests/support/TestSupport.h"

#include <QChartView>
#include <QCheckBox>
#include <QComboBox>
#include <QDateEdit>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>
#include <QXYSeries>
#include <gtest/gtest.h>

namespace {

// A panel with two fields, and more fields outside it.
struct Form : QWidget {
    QWidget* panel = new QWidget;
    QLineEdit *first = new QLineEdit(QStringLiteral("1")), *second = new QLineEdit(QStringLiteral("2")),
              *third = new QLineEdit;
    QDateEdit* date = new QDateEdit;
    QPlainTextEdit* memo = new QPlainTextEdit;
    QStringList events;
    Form() {
        auto* column = new QVBoxLayout(this);
        auto* inner = new QVBoxLayout(panel);
        inner->addWidget(first);
        inner->addWidget(second);
        column->addWidget(panel);
        column->addWidget(third);
        column->addWidget(date);
        column->addWidget(memo);
        const std::pair<const char*, QWidget*> named[] = {{"panel", panel}, {"first", first}, {"second", second},
                                                          {"third", third}, {"date", date},   {"memo", memo}};
        for (const auto& [name, widget] : named) {
            widget->setObjectName(QString::fromLatin1(name));
            FocusWatch::of(this)->onEnter(widget, [this, widget = widget] { events += u'+' + widget->objectName(); });
            FocusWatch::of(this)->onExit(widget, [this](const FieldExit& exit) {
                events += u'-' + exit.field->objectName() + (exit.changed ? QStringLiteral("*") : QString()) +
                          (exit.withEnter ? QStringLiteral("!") : QString()) + u'>' + exit.next->objectName();
            });
        }
        show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
        first->setFocus();
        events.clear();
    }
    QString take() { return std::exchange(events, {}).join(u' '); }
};

} // namespace

TEST(HouseStyleTest, LabelsAndMessagesShowNamesAsTheyAre) {
    useHouseStyle();
    QMessageBox box;
    box.setText(QStringLiteral("<img src='/dev/zero'>"));
    QLabel label(QStringLiteral("<b>Norra</b>"), &box);
    box.show();
    const QList<QLabel*> labels = box.findChildren<QLabel*>();
    EXPECT_GE(labels.size(), 2);
    for (const QLabel* each : labels)
        EXPECT_EQ(each->textFormat(), Qt::PlainText) << each->objectName().toStdString();
}

TEST(HouseStyleTest, TheWheelChangesNoValueInPassing) {
    useHouseStyle();
    QWidget form;
    QVBoxLayout column(&form);
    QComboBox list;
    QSpinBox number;
    list.addItems({"Ek", "Al", "Bok"});
    list.setCurrentIndex(1);
    number.setValue(5);
    column.addWidget(&list);
    column.addWidget(&number);
    form.show();
    list.setFocus();
    for (QWidget* field : {static_cast<QWidget*>(&list), static_cast<QWidget*>(&number)}) {
        EXPECT_FALSE(field->focusPolicy() == Qt::WheelFocus);
        Hands::turnWheel(field, -1);
    }
    EXPECT_EQ(list.currentIndex(), 1);
    EXPECT_EQ(number.value(), 5);
}

TEST(HouseStyleTest, ANumberBoxSaysWhatItDoesNotTake) {
    useHouseStyle();
    useSwedishTexts();
    ScriptedMessages says;
    QSpinBox years;
    years.setRange(1, 10);
    QDoubleSpinBox degrees;
    degrees.setDecimals(1);
    QSpinBox year;
    year.setRange(1950, 2150);
    const std::tuple<QAbstractSpinBox*, const char*, const char*, const char*> cases[]{
        {&years, "7", "7", ""},
        {&years, "2,", "2", "hela tal från 1 till 10"},
        {&years, "15", "1", "hela tal från 1 till 10"},
        {&degrees, "57,2", "57,2", ""},
        {&degrees, "57.3", "57,3", ""},
        {&degrees, "57,25", "57,2", "högst en decimal"},
        {&year, "25", "25", "hela tal från 1950 till 2150"}};
    for (const auto& [box, typed, held, said] : cases) {
        says.clear();
        box->show();
        box->selectAll();
        Hands::type(box, QString::fromUtf8(typed));
        Hands::press(box, Qt::Key_Return);
        EXPECT_EQ(box->text(), held) << typed;
        EXPECT_EQ(says.said().size(), *said ? 1 : 0) << typed;
        EXPECT_TRUE(!*said || says.last().contains(QString::fromUtf8(said))) << says.last().toStdString();
    }
}

TEST(HouseStyleTest, WhoClicksAvbrytIsNotAskedForANumber) {
    useHouseStyle();
    ScriptedMessages says;
    QDialog window;
    QVBoxLayout column(&window);
    QSpinBox year;
    year.setRange(1950, 2150);
    QDialogButtonBox buttons;
    QPushButton* close = buttons.addButton("Stäng", QDialogButtonBox::RejectRole); // may store what is there
    QPushButton* cancel = buttons.addButton("Avbryt", QDialogButtonBox::RejectRole);
    column.addWidget(&year);
    column.addWidget(&buttons);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (QPushButton* button : {cancel, close}) {
        year.selectAll();
        Hands::type(&year, "25");
        QTest::mouseClick(button, Qt::LeftButton);
        EXPECT_EQ(says.said().size(), button == close);
    }
}

TEST(FocusWatch, TellsWhatWasLeftWhereToAndWhetherItChanged) {
    Form form;
    form.second->setFocus();
    EXPECT_EQ(form.take(), "-first>second +second");
    Hands::type(form.second, QStringLiteral("3"));
    form.third->setFocus();
    EXPECT_EQ(form.take(), "-second*>third -panel*>third +third");
    form.second->setFocus();
    form.second->setText(QStringLiteral("by the program"));
    form.take();
    form.third->setFocus();
    EXPECT_EQ(form.take(), "-second>third -panel>third +third");
}

TEST(FocusWatch, AnotherWindowIsNoExitAndAHandlerMayMoveTheFocus) {
    Form form;
    QLineEdit other;
    other.show();
    other.activateWindow();
    other.setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&other));
    EXPECT_EQ(form.take(), "");
    form.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    EXPECT_EQ(form.take(), "");
    FocusWatch::of(&form)->onExit(form.first, [&](const FieldExit&) { form.date->setFocus(); });
    form.third->setFocus();
    EXPECT_TRUE(form.date->hasFocus());
    EXPECT_EQ(form.take(), "-first>third -panel>third +date");
}

TEST(FocusWatch, AFieldThatRefusesKeepsItsUser) {
    Form form;
    FocusWatch::of(&form)->beforeExit([&](const FieldExit& exit) { return exit.field != form.first; });
    form.third->setFocus();
    EXPECT_TRUE(form.first->hasFocus());
    EXPECT_EQ(form.take(), "");
}

TEST(MinEnter, MovesThroughTheFieldsButNotOutOfALongText) {
    Form form;
    TMinEnter enter(&form);
    Hands::press(form.first, Qt::Key_Return);
    EXPECT_TRUE(form.second->hasFocus());
    EXPECT_TRUE(enter.leftWithEnter);
    EXPECT_EQ(form.take(), "-first!>second +second");
    form.third->setFocus();
    EXPECT_FALSE(enter.leftWithEnter);
    Hands::press(form.third, Qt::KeypadModifier | Qt::Key_Enter);
    EXPECT_TRUE(form.date->hasFocus());
    Hands::press(form.date, Qt::Key_Return); // the whole date, not from year to month
    EXPECT_TRUE(form.memo->hasFocus());
    Hands::press(form.memo, Qt::Key_Return);
    EXPECT_TRUE(form.memo->hasFocus());
    EXPECT_EQ(form.memo->toPlainText(), "\n");
}

TEST(KeyPreview, TheWindowSeesAKeyOnceAndMayKeepIt) {
    Form form;
    QList<int> keys;
    KeyPreview preview(&form, [&](QKeyEvent* event) {
        keys += event->key();
        return event->key() == Qt::Key_A;
    });
    Hands::type(form.first, QStringLiteral("ab"));
    Hands::press(form.first, Qt::Key_F11);
    EXPECT_EQ(keys, QList<int>({Qt::Key_A, Qt::Key_B, Qt::Key_F11}));
    EXPECT_TRUE(form.first->text().contains(u'b'));
    EXPECT_FALSE(form.first->text().contains(u'a'));
}

TEST(FormState, ComesBackWhereItWasAndNeverOutOfSight) {
    QWidget form;
    form.setObjectName(QStringLiteral("FormPlats"));
    form.setGeometry(40, 50, 320, 210);
    SaveFormPos(&form);
    const QString key = Settings::root + QStringLiteral("\\FormPlats\\Form");
    EXPECT_EQ(Settings::integer(key, QStringLiteral("Width"), 0), 320);
    QWidget again;
    again.setObjectName(QStringLiteral("FormPlats"));
    again.setGeometry(0, 0, 100, 100);
    RestoreFormPos(&again, false, true);
    EXPECT_EQ(again.geometry(), QRect(0, 0, 320, 210));
    RestoreFormPos(&again);
    EXPECT_EQ(again.geometry(), QRect(40, 50, 320, 210));
    Settings::setInteger(key, QStringLiteral("Left"), 90000); // a screen that is no longer there
    RestoreFormPos(&again);
    EXPECT_TRUE(again.screen()->availableGeometry().intersects(again.geometry()));
}

TEST(FormState, AMaximisedWindowComesBackMaximisedAndKeepsItsOwnPlace) {
    QWidget form;
    form.setObjectName(QStringLiteral("FormStor"));
    form.setGeometry(40, 50, 320, 210);
    form.showMaximized();
    SaveFormPos(&form);
    QWidget again;
    again.setObjectName(QStringLiteral("FormStor"));
    EXPECT_TRUE(RestoreFormPos(&again));
    EXPECT_EQ(again.geometry(), QRect(40, 50, 320, 210));
    again.show();
    EXPECT_TRUE(again.isMaximized());
}

TEST(FormState, AWindowWithItsFrameIsInsideTheScreen) {
    const QRect space(0, 24, 1366, 744); // below a panel
    const QMargins frame(4, 30, 4, 4);
    const struct {
        QRect asked, got;
    } cases[] = {{{100, 100, 400, 300}, {100, 100, 400, 300}},
                 {{0, 0, 1180, 800}, {4, 54, 1180, 710}},
                 {{1200, 700, 400, 300}, {962, 464, 400, 300}},
                 {{-50, 60, 3000, 20}, {4, 60, 1358, 20}}};
    for (const auto& [asked, got] : cases)
        EXPECT_EQ(insideOf(space, asked, frame), got);
}

TEST(MdiWindows, ClosingAFormDeletesItAndOneMayRefuse) {
    QMdiArea area;
    area.resize(600, 400);
    area.show();
    MdiWindows windows(&area);
    QStringList fronts;
    QObject::connect(&windows, &MdiWindows::activated,
                     [&](QWidget* form) { fronts += form ? form->objectName() : QStringLiteral("none"); });
    struct Stubborn : QWidget {
        bool stays = true;
        void closeEvent(QCloseEvent* event) override { event->setAccepted(!stays); }
    };
    QPointer<QWidget> plain = new QWidget;
    plain->setObjectName(QStringLiteral("plain"));
    auto* stubborn = new Stubborn;
    stubborn->setObjectName(QStringLiteral("stubborn"));
    windows.add(plain, false);
    windows.add(stubborn, false);
    EXPECT_EQ(windows.active(), stubborn);
    windows.activate(plain);
    EXPECT_EQ(windows.active(), plain);
    EXPECT_FALSE(windows.closeAll());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(plain);
    EXPECT_EQ(windows.forms(), QList<QWidget*>{stubborn});
    stubborn->stays = false;
    EXPECT_TRUE(windows.closeAll());
    EXPECT_EQ(fronts.last(), "none");
}

// --- messages and long runs ------------------------------------------------------------------------------------------

namespace {
struct Windows : testing::Test {
    Windows() {
        installWindowHost([this](const QString& text) { status = text; });
    }
    ~Windows() override {
        installMessages(std::make_unique<UnattendedMessages>());
        setEventPump({});
    }
    // Waits for the window that the next call opens.
    template <class Work> void whenOpen(Work work) {
        QTimer::singleShot(0, qApp, [work] {
            QWidget* window = QApplication::activeModalWidget();
            ASSERT_TRUE(window);
            work(window);
        });
    }
    static QStringList buttons(QWidget* window) {
        QStringList texts;
        for (QPushButton* button : window->findChildren<QPushButton*>())
            if (button->isVisible())
                texts += button->text();
        return texts;
    }
    QString status;
};
} // namespace

TEST_F(Windows, AsksWithSwedishButtonsAndTheSafeAnswerPreset) {
    QStringList texts;
    whenOpen([&](QWidget* window) {
        texts = buttons(window);
        Hands::press(window, Qt::Key_Return);
    });
    EXPECT_EQ(messages().ask(QStringLiteral("Ta bort beståndet?"), Answer::No, true), Answer::No);
    texts.sort();
    EXPECT_EQ(texts, QStringList({QStringLiteral("&Ja"), QStringLiteral("&Nej"), QStringLiteral("Avbryt")}));
    whenOpen([&](QWidget* window) { Hands::press(window, Qt::Key_Escape); });
    EXPECT_EQ(messages().ask(QStringLiteral("Spara?"), Answer::Yes, true), Answer::Cancel);
    whenOpen([&](QWidget* window) {
        window->findChild<QLineEdit*>()->setText(QStringLiteral("Åkern"));
        Hands::press(window->findChild<QLineEdit*>(), Qt::Key_Return);
    });
    EXPECT_EQ(messages().inputText(QStringLiteral("Skifte"), QStringLiteral("Namn:"), {}), QStringLiteral("Åkern"));
    whenOpen([&](QWidget* window) {
        window->findChild<QListWidget*>()->setCurrentRow(1);
        static_cast<QDialog*>(window)->reject();
    });
    EXPECT_EQ(messages().chooseFromList(QStringLiteral("Val"), QStringLiteral("Välj"),
                                        {QStringLiteral("a"), QStringLiteral("b")}),
              -1);
}

TEST_F(Windows, ALongRunPaintsButTakesNoInputExceptToStop) {
    QPushButton work(QStringLiteral("Arbeta"));
    int clicks = 0, ticks = 0;
    QObject::connect(&work, &QPushButton::clicked, [&] { ++clicks; });
    work.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&work));
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] { ++ticks; });
    timer.start(10);
    LongRun run(QStringLiteral("Beräknar"), 1'000'000'000);
    bool stopped = false;
    QElapsedTimer clock;
    clock.start();
    while (!stopped && clock.elapsed() < 10000) {
        stopped = !run.step();
        if (ticks == 3) {
            // As the window system would deliver them: while the run breathes.
            QCoreApplication::postEvent(&work, new QMouseEvent(QEvent::MouseButtonPress, QPointF(5, 5), QPointF(5, 5),
                                                               Qt::LeftButton, Qt::LeftButton, {}));
            QCoreApplication::postEvent(&work, new QMouseEvent(QEvent::MouseButtonRelease, QPointF(5, 5), QPointF(5, 5),
                                                               Qt::LeftButton, {}, {}));
            ++ticks;
        }
        if (auto* progress = QApplication::topLevelWidgets().isEmpty() ? nullptr : work.findChild<TfrmProgress*>())
            progress->btnAvbryt->click();
    }
    EXPECT_TRUE(stopped);
    EXPECT_LT(clock.elapsed(), 9000);
    EXPECT_EQ(clicks, 0);
    EXPECT_GT(ticks, 3);
}

TEST(Chart, SavesAPictureOfItsBarsWithTheFirstOnTop) {
    const auto home = TestSupport::scratchHome();
    ChartData data;
    data.legend = false;
    data.categories = {QStringLiteral("Skog"), QStringLiteral("Åker")};
    data.series = {{QStringLiteral("ha"), ChartSeries::Kind::HorizontalBars, Qt::red, {90, 10}, {}, false, 0.8}};
    Chart chart;
    chart.setData(data);
    const QString path = home->filePath(QStringLiteral("Alla.BMP"));
    ASSERT_TRUE(chart.savePicture(path, QSize(400, 300)));
    const QImage picture(path);
    ASSERT_EQ(picture.size(), QSize(400, 300));
    const auto red = [&](int top) {
        int count = 0;
        for (int y = top; y < top + 150; ++y)
            for (int x = 0; x < 400; ++x)
                count += picture.pixelColor(x, y) == QColor(Qt::red);
        return count;
    };
    EXPECT_GT(red(0), 5 * red(150));
    EXPECT_GT(red(150), 0);
    EXPECT_FALSE(chart.savePicture(home->filePath(QStringLiteral("saknas/x.bmp"))));
    {
        const FullDisk full;
        EXPECT_FALSE(chart.savePicture(path));
    }
    EXPECT_EQ(QImage(path), picture);
}

TEST(Chart, DotsThatHideEachOtherAreOne) { // thousands of stands have the same age and volume
    ChartData data;
    data.series = {{QStringLiteral("Bestånd"), ChartSeries::Kind::Points, Qt::blue}};
    for (int stand = 0; stand < 10000; ++stand) {
        data.series[0].x.push_back(stand % 7);
        data.series[0].values.push_back(stand % 11);
    }
    Chart chart;
    chart.setData(data);
    const QList<QAbstractSeries*> drawn = chart.findChild<QChartView*>()->chart()->series();
    ASSERT_EQ(drawn.size(), 1);
    EXPECT_EQ(qobject_cast<QXYSeries*>(drawn[0])->count(), 77);
}

TEST(Application, AnExceptionInAHandlerIsShownAndTheProgramGoesOn) {
    ScriptedMessages said;
    guarded(QStringLiteral("MenuOppnaClick"), [] { throw std::runtime_error("Registret är låst"); });
    EXPECT_EQ(said.last(), QStringLiteral("Error: Registret är låst"));
}

TEST(Application, OwnTextsOfTheToolkitAreSwedish) {
    useSwedishTexts();
    QFileDialog dialog;
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    QStringList labels;
    for (const QLabel* label : dialog.findChildren<QLabel*>())
        labels += label->text();
    EXPECT_TRUE(labels.contains(QStringLiteral("Fil&namn:"))) << labels.join(u',').toStdString();
    EXPECT_EQ(QLocale().toString(1.5), "1,5");
}

TEST(SingleInstance, TheSecondStartWakesTheFirst) {
    const auto home = TestSupport::scratchHome();
    auto running = std::make_unique<SingleInstance>(QStringLiteral("prov"));
    ASSERT_TRUE(running->first());
    int raised = 0;
    QObject::connect(running.get(), &SingleInstance::raised, [&] { ++raised; });
    EXPECT_FALSE(SingleInstance(QStringLiteral("prov")).first());
    EXPECT_TRUE(QTest::qWaitFor([&] { return raised == 1; }));
    EXPECT_TRUE(SingleInstance(QStringLiteral("annat")).first());
    running.reset();
    EXPECT_TRUE(SingleInstance(QStringLiteral("prov")).first());
}
