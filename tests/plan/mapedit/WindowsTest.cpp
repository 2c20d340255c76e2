#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/state/Meny.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/windows/FrmAreaL.h"
#include "plan/mapedit/windows/FrmRitVe.h"
#include "plan/mapedit/windows/FrmSymbo.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "plan/mapedit/windows/GetObjekt.h"
#include "platform/base/Text.h"
#include "tests/maplib/store/StoreFixture.h"
#include "tests/support/Hands.h"

#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QToolButton>

namespace {

void picture(QWidget& window) {
    if (const QByteArray folder = qgetenv("GRANSYN_PICTURES"); !folder.isEmpty())
        window.grab().save(QString::fromLocal8Bit(folder) + u'/' + window.objectName() + QStringLiteral(".png"));
}

// The user in front of a menu that opens meanwhile.
void whenShown(const std::function<void(QWidget&)>& user) {
    QTimer::singleShot(0, [=] {
        QWidget* menu = nullptr;
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->objectName() == "FormValjFromMeny" && window->isVisible())
                menu = window;
        if (menu)
            user(*menu);
        else
            whenShown(user);
    });
}

class Menus : public MapTest {};

TEST_F(Menus, areUsedByKeysAndMouse) {
    const auto menu = [](int selected, const std::function<void(QWidget&)>& user) {
        whenShown(user);
        return FrmValjM::ShowChoiceMenu("&Block kommandon...",
                                        {{"Spara"}, {"Spara inte", "ändringarna försvinner"}, {"Gå ur"}}, selected);
    };
    const auto keys = [](std::vector<Qt::Key> all) {
        return [=](QWidget& window) {
            for (const Qt::Key key : all)
                Hands::press(&window, key);
        };
    };
    EXPECT_EQ(menu(1,
                   [&](QWidget& window) {
                       EXPECT_EQ(window.windowTitle(), "Block kommandon");
                       picture(window);
                       Hands::press(&window, Qt::Key_Return);
                   }),
              1);
    EXPECT_EQ(menu(0, keys({Qt::Key_Up, Qt::Key_Up, Qt::Key_Return})), 1); // round over the last
    EXPECT_EQ(menu(99, keys({Qt::Key_Tab, Qt::Key_Return})), 1);           // from the first
    EXPECT_EQ(menu(0, keys({Qt::Key_Escape})), 2);
    EXPECT_EQ(menu(0,
                   [](QWidget& window) { // it has opened under the pointer
                       QEnterEvent enter({5, 5}, {5, 5}, {5, 5});
                       QApplication::sendEvent(window.findChild<QLabel*>("Panel1"), &enter);
                       Hands::press(&window, Qt::Key_Return);
                   }),
              0);
    EXPECT_EQ(menu(0, [](QWidget& window) { QTest::mouseClick(window.findChild<QLabel*>("Label1"), Qt::LeftButton); }),
              1);
    EXPECT_EQ(menu(0, [](QWidget& window) { QTest::mouseClick(window.findChild<QLabel*>("Panel1"), Qt::RightButton); }),
              2);
}

TEST_F(Menus, leadToACommandWord) {
    Meny::InitMenus();
    const auto chosen = [](QString word, const QStringList& captions) {
        for (const QString& caption : captions) // one menu after the other
            QTimer::singleShot(0, [=] {
                whenShown([=](QWidget& window) {
                    for (QLabel* label : window.findChildren<QLabel*>())
                        if (label->text() == caption)
                            return QTest::mouseClick(label, Qt::LeftButton);
                    ADD_FAILURE() << caption.toStdString();
                });
            });
        return FrmValjM::RunMenuCommand(word) ? word : "another word";
    };
    EXPECT_EQ(chosen("#MENY0", {"Meny1", "Texthantering"}), "#TEXTHANT");
    EXPECT_EQ(chosen("#MENY4", {"Gå ur"}), "");
    EXPECT_EQ(chosen("#MENY7", {}), "");
    EXPECT_EQ(chosen("#MENY", {}), "#MENY");
    EXPECT_EQ(chosen("#RITALLT", {}), "another word");
}

// ---- the drawing-tool window ----

// A map window on paper: its user is a script.
struct View : MapView {
    View() { installMapView(this); }
    ~View() override {
        installMapView(nullptr);
        Meny::setStatusReceiver({});
    }
    Box visible() const override { return {-1000, -1000, 1000, 1000}; }
    double unitsPerPixel() const override { return 1; }
    void centre(Node, double) override {}
    void redraw() override {}
    void refresh(const Box& box) override { refreshed = box; }
    void setPointerMode(PointerMode) override {}
    bool run(const QString&, int) override { return false; }
    void setStatus(int panel, const QString& text) override { (panel == 0 ? status : said) = text; }
    void pointTo(std::optional<Node> at) override { pointed = at; }
    std::unique_ptr<ToolIo> toolIo(TFormGrundKnappMeny& window) override {
        struct User : ToolScript {
            User(const QString& script, TFormGrundKnappMeny& w) : ToolScript(script), window(w) {}
            void labels(const ButtonLabels& labels) override { window.SetButtonLabels(labels); }
            void codeChosen(ObjectType type, int code) override { window.codeChosen(type, code); }
            void objectMade(ObjectType type) override { window.objectMade(type); }
            TFormGrundKnappMeny& window;
        };
        Meny::setStatusReceiver([this](const QString& text) { setStatus(1, text); });
        return std::make_unique<User>(script, window);
    }

    QString script, status, said;
    Box refreshed;
    std::optional<Node> pointed;
};

class DrawingWindow : public MapTest {
protected:
    DrawingWindow() {
        toolState() = {};
        RivData::SelectAll();
        LagraMan::SetDefaultDefinitions();
        define(ObjectType::Line, 12, "Bäck");
        define(ObjectType::Line, 35, "Väg");
        define(ObjectType::Area, 42, "Bestånd");
        define(ObjectType::Point, 3, "Källa");
        LagraMan::RebuildLevelTables(*LagraMan::Set());
    }
    static void define(ObjectType type, int code, const char* name) {
        TManerDef definition(type);
        definition.Code = code;
        definition.Name = QString(name);
        LagraMan::Set()->add(definition);
    }
    template <class Widget> static Widget& in(QWidget& window, const char* name) {
        auto* found = window.findChild<Widget*>(QLatin1String(name));
        EXPECT_TRUE(found) << name;
        return *found;
    }
    View view;
};

TEST_F(DrawingWindow, everyClickIsAPassOfTheChosenTool) {
    TFormRitaVerktyg window;
    window.show();
    picture(window);
    EXPECT_EQ(view.status, "Rita linjer - 12 Bäck");
    EXPECT_EQ(in<QLabel>(window, "LabelVit").text(), "Börja");
    view.script = "vit 0,0; vit 50,0; blå 0,0";
    window.mapClicked({0, 0});
    EXPECT_EQ(text().trimmed(), "linje 12 0,0 50,0");
    EXPECT_EQ(view.refreshed, (Box{0, 0, 50, 0}));
    EXPECT_EQ(in<QLabel>(window, "LabelVit").text(), "Börja");
    view.script = "grön 900,900";
    window.inputWithoutClick();
    EXPECT_EQ(view.said, "Går ej att följa"); // until the next click

    EXPECT_TRUE(window.ExecuteCommand("#RITYT", 42));
    EXPECT_EQ(view.said, "");
    EXPECT_EQ(window.windowTitle(), "Rita ytor");
    EXPECT_EQ(in<QLabel>(window, "LabelRod").text(), "Börja med ytpunkt");
    view.script = "vit 0,0; vit 50,0; vit 50,50";
    window.inputWithoutClick();
    EXPECT_EQ(text().trimmed(), "linje 12 0,0 50,0\nyta 42 0,0 50,0 50,50 0,0");
    EXPECT_FALSE(window.ExecuteCommand("#RITALLT"));

    RivData::map().fileActive = false;
    window.inputWithoutClick();
    EXPECT_TRUE(messages.last().contains("låst"));
}

TEST_F(DrawingWindow, keysOfTheMapLeaveTheListsAlone) {
    TFormRitaVerktyg window;
    window.show();
    auto& codes = in<QComboBox>(window, "ComboBoxManer");
    codes.setCurrentIndex(codes.findData(35));
    window.activateWindow();
    codes.setFocus();
    ASSERT_TRUE(QTest::qWaitFor([&] { return codes.hasFocus(); }));
    Hands::press(&codes, Qt::Key_1);
    EXPECT_EQ(codes.currentData(), 35);
    Hands::press(&codes, Qt::Key_Up);
    EXPECT_EQ(codes.currentData(), 12);
}

TEST_F(DrawingWindow, bringsBackWhatWasTakenAway) {
    deletedObjects().line = Line({{0, 0}, {50, 0}});
    TFormRitaVerktyg window;
    window.show();
    messages.answer(Answer::Cancel);
    in<QPushButton>(window, "BitBtnBuffert").click();
    EXPECT_EQ(text().trimmed(), "");
    messages.answer(Answer::Yes);
    in<QPushButton>(window, "BitBtnBuffert").click();
    EXPECT_EQ(text().trimmed(), "linje 12 0,0 50,0"); // of the code that is chosen now
    EXPECT_EQ(view.pointed, Node(0, 0));
    in<QPushButton>(window, "BitBtnAterstall").click();
    EXPECT_FALSE(view.pointed);
    EXPECT_FALSE(in<QPushButton>(window, "BitBtnBuffert").isEnabled());
}

TEST_F(DrawingWindow, writesAndChangesTexts) {
    define(ObjectType::Text, 7, "Namn");
    LagraMan::GetDefinition(ObjectType::Text, 7)->StylePrefix = true;
    TFormRitaVerktyg window;
    window.show();
    ASSERT_TRUE(window.ExecuteCommand("#ANDRATEXT", 7));
    in<QLineEdit>(window, "EditTextInmat").setText("Ekbacken");
    in<QSpinBox>(window, "EditLage").setValue(1);
    picture(window);
    view.script = "röd 10,20; vit 50,60";
    window.mapClicked({10, 20});
    EXPECT_TRUE(text().startsWith("text 7 \"\" plats \"Ekbacken\" 50,60 ")) << text().toStdString();
    in<QLineEdit>(window, "EditTextInmat").setText("Ekebacken");
    in<QPushButton>(window, "BitBtnAndraText").click();
    EXPECT_TRUE(text().contains("\"Ekebacken\" 50,60")) << text().toStdString();
    EXPECT_EQ(text().count("plats"), 1);

    in<QLineEdit>(window, "EditTextInmat").setText("Annat");
    view.script = "grön 50,60; röd 0,0"; // fetched, and left where it is
    window.mapClicked({50, 60});
    EXPECT_EQ(in<QLineEdit>(window, "EditTextInmat").text(), "Ekebacken");
    in<QLineEdit>(window, "EditTextInmat").setText("Ekebo");
    in<QPushButton>(window, "BitBtnAndraText").click();
    EXPECT_TRUE(text().contains("\"Ekebo\" 50,60")) << text().toStdString();
}

// The user in front of a dialog that opens meanwhile.
void inDialog(const std::function<void(QWidget&)>& user) {
    QTimer::singleShot(0, [=] {
        if (QWidget* dialog = QApplication::activeModalWidget())
            user(*dialog);
        else
            inDialog(user);
    });
}

// Stands are numbered one after the other; what is typed for one stays for the next.
TEST_F(DrawingWindow, attributesGoOnToEveryNewArea) {
    QTemporaryDir folder;
    const QString path = folder.filePath("IaTEST.INS");
    ASSERT_TRUE(Text::writeLines(
        path, {"Nummer", "#A", "*", "Y42", "JF--2,5;1;1;J;", "%s;1", "%s;1", "ATTRI1:Nummer;1-4;-4s;>LL99;A9"}));
    RivData::map().program.attributes = true;
    LagraKod::LoadAttributeDefs({}); // forgets what was read before
    LagraKod::LoadAttributeDefs(path);
    LagraKod::SetupAttributeCodes("*");

    TFormRitaVerktyg window;
    ASSERT_TRUE(window.ExecuteCommand("#RITYT", 42));
    in<QToolButton>(window, "SpeedButtonAttribut").click();
    auto& attributes = in<QWidget>(window, "fmAttribut");
    in<QPushButton>(attributes, "ButtonDefault").click();
    for (const char* square : {"vit 0,0; vit 50,0; vit 50,50", "vit 100,0; vit 150,0; vit 150,50"}) {
        view.script = square;
        window.inputWithoutClick();
        in<QToolButton>(attributes, "UpDown1Upp").click();
    }
    picture(attributes);
    EXPECT_TRUE(text().contains("\"A9 ") && text().contains("\"B0 ")) << text().toStdString();

    auto& grid = in<QTableWidget>(attributes, "DrawGrid1"); // the last one is still at hand
    grid.editItem(grid.item(0, 1));
    auto& field = in<QLineEdit>(*grid.viewport(), "");
    field.selectAll();
    Hands::type(&field, "xy12");
    Hands::press(&field, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([&] { return text().contains("\"XY12\""); })) << text().toStdString();

    // What is typed for an area that was fetched is its own; the numbers of new ones go on as they were.
    view.script = "gul 40,10; röd 40,10";
    window.inputWithoutClick();
    grid.editItem(grid.item(0, 1));
    auto& own = in<QLineEdit>(*grid.viewport(), "");
    own.selectAll();
    Hands::type(&own, "qz7");
    Hands::press(&own, Qt::Key_Tab);
    EXPECT_TRUE(text().contains("\"QZ7 ")) << text().toStdString();
    in<QToolButton>(attributes, "UpDown1Upp").click();
    EXPECT_TRUE(text().contains("\"QZ7 ")) << text().toStdString();

    // Keys of the map's commands go on to the map, but not the one that begins a value.
    struct Map : QObject {
        QList<int> keys;
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::KeyPress)
                keys += static_cast<QKeyEvent*>(event)->key();
            return false;
        }
    } map;
    window.installEventFilter(&map);
    grid.setCurrentCell(0, 1);
    Hands::type(&grid, "41");
    EXPECT_EQ(in<QLineEdit>(*grid.viewport(), "").text().trimmed(), "41");
    Hands::press(Qt::Key_F6);
    EXPECT_EQ(map.keys, QList<int>{Qt::Key_F6});
}

TEST_F(DrawingWindow, textsOfOneNameChangeTogetherOrPart) {
    define(ObjectType::Text, 7, "Namn");
    const char* map = "text 7 \"Ek\" plats \"A\" 10,20 10,20 10,20 plats \"B\" 300,20 300,20 300,20 plats \"C\" 600,20 "
                      "600,20 600,20";
    for (const bool together : {true, false}) {
        load(map);
        TFormRitaVerktyg window;
        window.show();
        ASSERT_TRUE(window.ExecuteCommand("#TEXTHANT", 7));
        view.script = "blå 300,20; gul 300,20"; // fetched, and on to the dialog
        inDialog([&](QWidget& dialog) {
            EXPECT_EQ(in<QLabel>(dialog, "LabelAntal").text(), "3");
            in<QPlainTextEdit>(dialog, "MemoKartText").setPlainText("Ekbacken \n\n norra");
            picture(dialog);
            messages.answer(together ? Answer::Yes : Answer::No);
            if (!together)
                messages.answer(Answer::Yes);
            dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
        });
        window.mapClicked({300, 20});
        picture(window);
        EXPECT_EQ(text().count("Ekbacken|norra"), together ? 3 : 1) << text().toStdString();
        EXPECT_EQ(text().count("text 7"), together ? 1 : 2) << text().toStdString();
        EXPECT_EQ(in<QLabel>(window, "LabelAntKarttext").text(), together ? "3" : "1");
    }
}

TEST_F(DrawingWindow, aNewTextFollowsTheOneThatWasPlaced) {
    define(ObjectType::Text, 7, "Namn");
    TFormRitaVerktyg window;
    window.show();
    ASSERT_TRUE(window.ExecuteCommand("#TEXTHANT", 7));
    auto &map = in<QLineEdit>(window, "EditTextInmat"), &name = in<QLineEdit>(window, "EditTextRegInmat");
    map.setText("Ekbacken");
    in<QPushButton>(window, "ButtonRegLikaKartText").click();
    EXPECT_EQ(name.text(), "Ekbacken");
    view.script = "röd 10,20; vit 10,20";
    window.mapClicked({10, 20});
    EXPECT_TRUE(text().startsWith("text 7 \"Ekbacken\" plats \"Ekbacken\" 10,20")) << text().toStdString();
    EXPECT_EQ(map.text() + name.text(), "");
}

TEST_F(DrawingWindow, symbolStringsArePutTogether) {
    QString symbols;
    int at = 0;
    for (const char* token : {"3", "4", "|", "5"})
        at = FrmSymbo::insertToken(symbols, at, 0, token);
    EXPECT_EQ(symbols, "3 4 | 5");
    EXPECT_EQ(FrmSymbo::insertToken(symbols, 2, 1, "12"), 4); // in place of what is selected
    EXPECT_EQ(symbols, "3 12 | 5");
}

TEST_F(DrawingWindow, findsAndReplacesTexts) {
    define(ObjectType::Text, 5, "Namn");
    define(ObjectType::Text, 7, "Ort");
    load("text 5 \"Sjö\" plats \"Skogen\" 10,20 10,20 10,20 plats \"Ån\" 30,40 30,40 30,40\ntext 7 \"\" plats \"skog\" "
         "50,60 50,60 50,60\n"
         "text 7 \"\" plats \"Långt bort\" 5000,60 5000,60 5000,60");
    TFormRitaVerktyg window;
    window.show();
    ASSERT_TRUE(window.ExecuteCommand("#ANDRATEXT", 7));
    in<QPushButton>(window, "ButtonSokText").click();
    const auto click = [&](const char* name) { in<QPushButton>(window, name).click(); };
    const auto search = [&](const char* pattern) {
        in<QLineEdit>(window, "EditSok").setText(pattern);
        click("ButtonSok");
        return in<QLabel>(window, "LabelAntTraffar").text();
    };
    EXPECT_FALSE(in<QPushButton>(window, "ButtonSok").isEnabled());
    EXPECT_EQ(search("SK*"), "2 träffar");
    picture(in<QWidget>(window, "FormSokText"));
    EXPECT_EQ(in<QLineEdit>(window, "EditTextInmat").text(), "Skogen");
    click("ButtonNasta");
    EXPECT_EQ(in<QLineEdit>(window, "EditTextInmat").text(), "skog");
    in<QLineEdit>(window, "EditErsatt").setText("Skogsbo ");
    click("ButtonErsatt");
    EXPECT_TRUE(text().contains("plats \"Skogsbo\" 50,60")) << text().toStdString();
    EXPECT_EQ(in<QLabel>(window, "LabelAntTraffar").text(), "1 träffar");
    EXPECT_EQ(in<QLineEdit>(window, "EditTextInmat").text(), "Skogen");

    EXPECT_EQ(search("?n"), "1 träffar"); // also national letters
    EXPECT_EQ(search("långt*"), "1 träffar");
    EXPECT_EQ(in<QLabel>(window, "LabelInfo").text(), "Utanför ritarean.");
    in<QRadioButton>(window, "RadioButtonRegText").click();
    EXPECT_EQ(search("sjö"), "2 träffar"); // one for each place
    in<QRadioButton>(window, "RadioButtonKarttext").click();
    search("Sko*");
    in<QLineEdit>(window, "EditErsatt").clear();
    click("ButtonErsattAlla"); // they would all go
    EXPECT_EQ(messages.last(), "Ask: Ta bort 2 texter?");
    EXPECT_TRUE(text().contains("Skogen"));
    messages.answer(Answer::Yes);
    click("ButtonErsattAlla");
    EXPECT_FALSE(text().contains("Sko")) << text().toStdString();
    EXPECT_EQ(in<QLabel>(window, "LabelAntTraffar").text(), "");
}

TEST_F(DrawingWindow, movesByTypedValues) {
    RivData::map().unitGround = 0.5;
    load("linje 12 0,0 100,0");
    TFormRitaVerktyg window;
    window.show();
    ASSERT_TRUE(window.ExecuteCommand("#SLUTENLIN", 12));
    view.script = "grön 50,2; blå 0,0; pek 10,0; gul 10,0";
    QTimer::singleShot(0, [&] {
        QWidget& dialog = *QApplication::activeModalWidget();
        EXPECT_EQ(in<QLineEdit>(dialog, "EditFlyttVO").text(), "0,005");
        in<QLineEdit>(dialog, "EditFlyttVO").setText("0,1");
        in<QLineEdit>(dialog, "EditGrader").setText("90");
        in<QLineEdit>(dialog, "EditSkalaVO").setText("1.5");
        picture(dialog);
        in<QPushButton>(dialog, "ButtonOk").click();
    });
    window.mapClicked({50, 2});
    EXPECT_EQ(text().trimmed(), "linje 12 200,0 200,150");
}

TEST_F(DrawingWindow, measures) {
    RivData::map().unitGround = 0.5;
    TFormAreaLangd window;
    window.show();
    auto& result = in<QLabel>(window, "LabelAreaLangd");
    view.script = "vit 0,0; vit 2469,0; blå 0,0";
    window.mapClicked({0, 0});
    EXPECT_EQ(result.text(), "1235 m");
    view.script = "vit 0,0";
    window.mapClicked({0, 0});
    EXPECT_EQ(result.text(), "1235 m"); // nothing was measured
    picture(window);
    in<QToolButton>(window, "SpeedButtonRitTypYta").click();
    EXPECT_EQ(result.text(), "");
    view.script = "vit 0,0; vit 400,0; vit 400,400; vit 0,400; blå 0,0";
    window.mapClicked({0, 0});
    EXPECT_EQ(result.text(), "4,00 ha");
    EXPECT_EQ(text().trimmed(), "");
}

TEST_F(DrawingWindow, okWaitsForACode) {
    TFormGetObjekt window({.type = ObjectType::Line, .replace = true}, nullptr);
    window.show();
    auto& ok = *window.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
    EXPECT_FALSE(ok.isEnabled());
    in<QListWidget>(window, "ListBoxFran").setCurrentRow(1);
    EXPECT_FALSE(ok.isEnabled());
    in<QListWidget>(window, "ListBoxTill").setCurrentRow(0);
    picture(window);
    EXPECT_TRUE(ok.isEnabled());
    EXPECT_EQ(window.choice().from, 35);
    EXPECT_EQ(window.choice().to, 12);
    in<QRadioButton>(window, "RadioButtonTaBort").click();
    EXPECT_EQ(window.choice().to, -1);
    in<QComboBox>(window, "ComboBoxTyp").setCurrentIndex(2);
    EXPECT_FALSE(ok.isEnabled());
}

} // namespace
