// The editors of settings files, worked in as a person would.
#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/settings/FrameLista.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/check/windows/KontFIns.h"
#include "rivycmd/cmd/window/CmdGrund.h"
#include "rivycmd/cmd/window/FieldsForm.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTreeWidget>

namespace {

class Editor : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(ProjUtil::LoadStartSettings(home_->filePath(QStringLiteral("RIVYSTAR.INI"))));
        ASSERT_TRUE(DefFiler::LoadDefinitions() && DefFiler::LoadSheetIndex());
    }
    QString path(const QString& name) const { return home_->filePath(QStringLiteral("RITVY.UBE/") + name); }
    QStringList file(const QString& name) const { return CmdPUtil::ReadSettings(path(name)).lines; }
    void write(const QString& name, const QString& text) {
        ASSERT_TRUE(Text::writeLines(path(name), text.split(u'\n')));
    }
    // Opens a check file, works in the window, and closes it.
    QString edit(QString spec, const std::function<void(TfmCmdGrund&)>& work) {
        inWindow([&](QDialog& window) {
            auto* editor = qobject_cast<TfmCmdGrund*>(&window);
            ASSERT_TRUE(editor);
            work(*editor);
            if (const QByteArray folder = qgetenv("GRANSYN_PICTURES"); !folder.isEmpty())
                window.grab().save(QString::fromLocal8Bit(folder) + u'/' + window.objectName() + spec +
                                   QStringLiteral(".png"));
        });
        KontFIns::EditCheckSettings(spec);
        return spec;
    }
    template <class Widget> static Widget& in(QWidget& window, const char* name) {
        auto* found = window.findChild<Widget*>(QLatin1String(name));
        EXPECT_TRUE(found) << name;
        return *found;
    }

    std::unique_ptr<QTemporaryDir> home_ = TestSupport::copyOfInstallation();
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said_;
};

} // namespace

TEST_F(Editor, DeliveredFilesSaveAsTheyWereButForWhatIsChanged) {
    for (const char* name : {"KVKARTA", "RAKNA", "RENSA"}) {
        const QString fileName = QStringLiteral("K_%1.INS").arg(QLatin1String(name));
        const QStringList before = file(fileName);
        edit(QStringLiteral("R ") + QLatin1String(name), [&](TfmCmdGrund& editor) {
            EXPECT_EQ(editor.text().lines(), before) << name;
            EXPECT_FALSE(editor.ButtonSpara->isEnabled());
            in<QCheckBox>(editor, "CheckBoxLogfilLagraAuto").click(); // on or off
            EXPECT_TRUE(editor.ButtonSpara->isEnabled());
            editor.ButtonSpara->click();
            EXPECT_FALSE(editor.ButtonSpara->isEnabled());
        });
        const SettingsText old('K', before), now('K', file(fileName));
        ASSERT_EQ(now.sections.size(), old.sections.size());
        for (std::size_t i = 0; i < old.sections.size(); ++i)
            EXPECT_EQ(now.sections[i].text() == old.sections[i].text(), old.sections[i].letter != 'k') << name << i;
    }
    EXPECT_TRUE(file(QStringLiteral("K_KVKARTA.INS")).join(u'\n').contains(QStringLiteral("SKAPAKARTA: '%1%' '10000")));
    EXPECT_EQ(said_.said(), QStringList());
}

TEST_F(Editor, MacrosAndStartsComeBackAsThePageHasThem) {
    const struct {
        const char *map, *start, *mapAgain, *startAgain;
    } cases[] = {
        {"BASKAT: %2% FILVAL: '*M'", "INTERAKTIVT: STARTDIREKT:", "BASKAT: %1%  FILVAL: *M",
         "INTERAKTIVT: STARTDIREKT: "},
        {"BASKAT: 'Norra' SELEKT: A 'P STÄDA'", "STARTMENY:", "BASKAT: 'Norra'", "STARTMENY: "},
    };
    for (const auto& [map, start, mapAgain, startAgain] : cases) {
        write(QStringLiteral("K_EGEN.INS"), QStringLiteral("#KARTA ;\n%1\n#FUNKTIONER ;\nKOLLAOBJEKT: 'Nej'\n%2")
                                                .arg(QString::fromUtf8(map), QString::fromUtf8(start)));
        edit(QStringLiteral("R EGEN"), [&](TfmCmdGrund& editor) {
            in<QLineEdit>(editor, "EditKartaNotering").setText(QStringLiteral("min"));
            Q_EMIT in<QLineEdit>(editor, "EditKartaNotering").textEdited({});
            Q_EMIT in<QLineEdit>(editor, "EditFunktionerNotering").textEdited({});
            const QString text = editor.text().lines().join(u'\n');
            EXPECT_TRUE(text.contains(QStringLiteral("#KARTA ;min\n") + QString::fromUtf8(mapAgain)))
                << text.toStdString();
            EXPECT_TRUE(text.contains(QStringLiteral("KOLLAOBJEKT: 'Nej'\n") + QString::fromUtf8(startAgain)))
                << text.toStdString();
            said_.answer(Answer::No); // to the changes
        });
    }
}

TEST_F(Editor, AFaultShowsAtItsFieldAndNothingIsSaved) {
    edit(QStringLiteral("R RAKNA"), [&](TfmCmdGrund& editor) {
        in<QAbstractButton>(editor, "RadioKarta1").click(); // a fixed map, without its name
        auto& name = in<QLineEdit>(editor, "EditKartNamn");
        EXPECT_FALSE(name.toolTip().isEmpty());
        EXPECT_FALSE(editor.LabelEjRatt->isHidden());
        EXPECT_FALSE(editor.ButtonSpara->isEnabled());
        name.setText(QStringLiteral("Norra"));
        Q_EMIT name.textEdited({});
        EXPECT_TRUE(name.toolTip().isEmpty());
        EXPECT_TRUE(editor.ButtonSpara->isEnabled());
        ASSERT_TRUE(Files::writeAll(path(QStringLiteral("K_RAKNA.INS")), "by another")); // meanwhile
        editor.ButtonSpara->click();
        EXPECT_TRUE(said_.last().contains(QStringLiteral("har ändrats av någon annan")));
        said_.answer(Answer::No);
    });
    EXPECT_EQ(file(QStringLiteral("K_RAKNA.INS")), QStringList{"by another"});
}

TEST_F(Editor, SeveralSectionsOfAKindAreAList) {
    write(QStringLiteral("K_FLERA.INS"),
          QStringLiteral("#KARTA ;\n#FUNKTIONER ;ett\nKOLLAOBJEKT: 'Nej'\n#FUNKTIONER ;två\n"
                         "KOLLAOBJEKT: 'Ja'\nSTARTDIREKT: \n"));
    edit(QStringLiteral("R FLERA"), [&](TfmCmdGrund& editor) {
        EXPECT_TRUE(editor.PanelMultipel->isVisible());
        EXPECT_FALSE(editor.MenuMultiplaAvsnitt->isEnabled());
        ASSERT_EQ(editor.ListViewMultipel->topLevelItemCount(), 3);
        editor.ListViewMultipel->setCurrentItem(editor.ListViewMultipel->topLevelItem(2));
        EXPECT_EQ(in<TFrameLista>(editor, "FrameLstFunk").rows, QStringList{"KOLLAOBJEKT: ; Ja"});
        editor.ButtonLaggTillPara->click();
        EXPECT_EQ(editor.text().sections.size(), 4u);
        editor.ButtonTaBortPara->click();
        const SettingsText text = editor.text();
        ASSERT_EQ(text.sections.size(), 3u);
        EXPECT_EQ(text.sections[1].lines, QStringList{"KOLLAOBJEKT: 'Nej'"});
        EXPECT_EQ(text.sections[2].note, "två");
        editor.MenuVisaSomText->trigger();
        EXPECT_EQ(editor.MemoNotering->toPlainText(), text.lines().join(u'\n'));
        editor.MenuVisaSomText->trigger();
        EXPECT_EQ(editor.text().lines(), text.lines());
        said_.answer(Answer::No);
    });
}

TEST_F(Editor, ALinkShowsItsFileUntilItIsTakenOver) {
    write(QStringLiteral("KfSTADA.INS"), QStringLiteral("#FUNKTIONER ;\nRENSADUBBLETTER: 'Nej'"));
    write(QStringLiteral("K_LANK.INS"), QStringLiteral("#KARTA ;\n#FUNKTIONER ;#R STADA\n"));
    edit(QStringLiteral("R LANK"), [&](TfmCmdGrund& editor) {
        editor.PageControl1->setCurrentIndex(2);
        auto& list = in<TFrameLista>(editor, "FrameLstFunk");
        EXPECT_EQ(list.rows, QStringList{"RENSADUBBLETTER: ; Nej"});
        EXPECT_FALSE(list.ButtonRemove->isEnabled() && list.isEnabled());
        EXPECT_EQ(editor.text().sections[1].link, "R STADA");
        said_.answer(Answer::Yes);
        in<QPushButton>(editor, "ButtonFunktionerUpphav").click();
        const SettingsText text = editor.text();
        EXPECT_EQ(text.sections[1].link, "");
        EXPECT_TRUE(text.sections[1].lines.contains(QStringLiteral("RENSADUBBLETTER: 'Nej'")));
        said_.answer(Answer::No);
    });
}

TEST_F(Editor, EachCheckFunctionTakesItsParametersFromItsForm) {
    for (const CheckFunction& function : KontHant::Functions()) {
        CheckParameters para;
        ASSERT_TRUE(KontKomm::ParseParameters(function, KontKomm::DefaultParameters(function.title()), para));
        const QString written = KontKomm::FunctionParameters(function, para);
        QWidget page;
        FieldsForm form(page, [&](Fields& f) { function.fields(f, para); });
        form.show({});
        EXPECT_EQ(form.wrong(), nullptr) << function.title().toStdString();
        EXPECT_EQ(KontKomm::FunctionParameters(function, para), written) << function.title().toStdString();
        CheckParameters again;
        EXPECT_TRUE(form.texts().isEmpty() ||
                    KontKomm::ParseParameters(function, form.texts().join(QStringLiteral(" ; ")), again))
            << function.title().toStdString();
    }
    QString parameters = QStringLiteral("2.000 ; 1.000 ; Nej");
    inWindow([&](QDialog& window) {
        auto& distance = in<QLineEdit>(window, "EditDela1");
        auto& ok = in<QPushButton>(window, "BitBtnOk");
        for (const auto& [text, good] : {std::pair{"x", false}, {"100000", false}, {"%2%", true}, {"3,5", true}}) {
            distance.setText(QLatin1String(text));
            Q_EMIT distance.textEdited({});
            EXPECT_EQ(ok.isEnabled(), good) << text;
        }
        ok.click();
    });
    EXPECT_TRUE(KontFPara::EditParameters(*KontHant::FindFunction(QStringLiteral("DELA")), parameters));
    EXPECT_EQ(parameters, "3.500 ; 1.000 ; Nej");
}
