// The plot window, as a person works in it.
#include "platform/base/Messages.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/cmd/window/CmdGrund.h"
#include "rivycmd/cmd/window/RunWindow.h"
#include "tests/rivycmd/plot/PlotJob.h"
#include "tests/support/InWindow.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

namespace {

class PlotWindow : public PlotJob {
protected:
    PlotWindow() {
        SetRunWindow([](::Run& run, bool mayStart) { RunWindow(run, mayStart).exec(); });
    }
    ~PlotWindow() override { SetRunWindow({}); }
    int start(const QString& name) {
        runState() = {};
        return FormCmd::RunJob({name}, {});
    }
    template <class Widget> static Widget& in(QWidget& window, const char* name) {
        auto* found = window.findChild<Widget*>(QLatin1String(name));
        EXPECT_TRUE(found) << name;
        return *found;
    }
    static void picture(QWidget& window, const QString& name) {
        if (const QByteArray folder = qgetenv("GRANSYN_PICTURES"); !folder.isEmpty())
            window.grab().save(QString::fromLocal8Bit(folder) + u'/' + name + QStringLiteral(".png"));
    }
    static void type(QLineEdit& edit, const QString& text) {
        edit.setText(text);
        Q_EMIT edit.textEdited(text);
    }

    ScriptedMessages said_;
};

} // namespace

TEST_F(PlotWindow, ASheetMadeInTheWindowIsPlottedAlikeByItsFile) {
    QByteArray byWindow;
    inWindow([&](QDialog& window) {
        auto& start = in<QPushButton>(window, "ButtonStarta");
        EXPECT_TRUE(start.isEnabled()) << start.toolTip().toStdString();
        EXPECT_EQ(in<QLabel>(window, "LabelKartStorlek").text(), "294 * 191 mm");
        type(in<QLineEdit>(window, "EditKartSkala"), QStringLiteral("20000"));
        EXPECT_EQ(in<QLabel>(window, "LabelKartStorlek").text(), "147 * 95 mm");
        type(in<QLineEdit>(window, "EditKartSkala"), QStringLiteral("x"));
        EXPECT_FALSE(start.isEnabled());
        type(in<QLineEdit>(window, "EditKartSkala"), QStringLiteral("15000"));
        inWindow([&](QDialog& layout) {
            for (QCheckBox* box : layout.findChildren<QCheckBox*>())
                if (box->isVisible() && !box->text().startsWith(QLatin1String("Med pass")) &&
                    box->text() != QLatin1String("Som klammrar"))
                    box->click();
            for (QLineEdit* edit : layout.findChildren<QLineEdit*>())
                if (edit->isVisible() && edit->objectName() == QLatin1String("Key0")) {
                    type(*edit, QStringLiteral("50 % gran")); // would be half a parameter in the file
                    EXPECT_FALSE(in<QPushButton>(layout, "BitBtnOk").isEnabled());
                    type(*edit, QStringLiteral("Skogskarta (2024)"));
                }
            picture(layout, QStringLiteral("layout"));
            in<QPushButton>(layout, "BitBtnOk").click();
        });
        in<QToolButton>(window, "ButtonLayout").click();
        EXPECT_EQ(in<QComboBox>(window, "ComboBoxLayout").currentText(), "Rubrik Ram Kryss");
        picture(window, QStringLiteral("plotwindow"));
        said_.answer(Answer::Yes); // to "Starta utkörningen"
        start.click();
        byWindow = bytes(QStringLiteral("Ekbacken.EPS"));
        EXPECT_TRUE(byWindow.contains("Skogskarta"));
        in<QPushButton>(window, "ButtonNyKorning").click();
        inWindow([&](QDialog& save) {
            type(in<QLineEdit>(save, "Edit1"), QStringLiteral("EGEN"));
            picture(save, QStringLiteral("plotsave"));
            inWindow([&](QDialog& editor) { picture(editor, QStringLiteral("ploteditor")); });
            in<QPushButton>(save, "ButtonSpara").click();
        });
        in<QPushButton>(window, "ButtonSparaInst").click();
    });
    EXPECT_EQ(start(QStringLiteral("P_PLOTTA")), 0);

    ASSERT_TRUE(QFile::remove(file(QStringLiteral("Ekbacken.EPS"))));
    const QString settings = home->filePath(QStringLiteral("RITVY.UBE/P_EGEN.INS"));
    const QByteArray saved = Files::readAll(settings).value_or(QByteArray());
    ASSERT_TRUE(saved.contains("STARTMENY:")) << saved.toStdString();
    ASSERT_TRUE(Files::writeAll(settings, QByteArray(saved).replace("STARTMENY:", "STARTDIREKT:")));
    EXPECT_EQ(start(QStringLiteral("P_EGEN")), 0);
    EXPECT_EQ(bytes(QStringLiteral("Ekbacken.EPS")), byWindow);
}

TEST_F(PlotWindow, ALookBeforeTheStartMayChangeIt) {
    const QString settings = home->filePath(QStringLiteral("RITVY.UBE/P_TITTA.INS"));
    ASSERT_TRUE(Files::writeAll(settings, "UTFORMAT: PostScript\nBASKAT: Ekbacken FILVAL: *\nTillFil: J PLOTFILE\n"
                                          "INTERAKTIVT: STARTDIREKT:\n"));
    inWindow([&](QDialog& window) {
        EXPECT_TRUE(in<QPushButton>(window, "ButtonStarta").isHidden());
        type(in<QLineEdit>(window, "EditFilRubrikNamn"), QStringLiteral("SEDD"));
    });
    said_.answer(Answer::Yes); // "Fortsätt med kommandofilen"
    EXPECT_EQ(start(QStringLiteral("P_TITTA")), 0);
    EXPECT_EQ(files(), QStringList("SEDD.EPS"));
}
