#include "maplib/state/Meny.h"
#include "plan/mapedit/windows/ValjMeny.h"
#include "tests/maplib/store/StoreFixture.h"

#include <QApplication>
#include <QLabel>
#include <QTest>
#include <QTimer>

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
                QTest::keyClick(&window, key);
        };
    };
    EXPECT_EQ(menu(1,
                   [&](QWidget& window) {
                       EXPECT_EQ(window.windowTitle(), "Block kommandon");
                       picture(window);
                       QTest::keyClick(&window, Qt::Key_Return);
                   }),
              1);
    EXPECT_EQ(menu(0, keys({Qt::Key_Up, Qt::Key_Up, Qt::Key_Return})), 1); // round over the last
    EXPECT_EQ(menu(99, keys({Qt::Key_Tab, Qt::Key_Return})), 1);           // from the first
    EXPECT_EQ(menu(0, keys({Qt::Key_Escape})), 2);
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

} // namespace
