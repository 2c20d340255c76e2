// The editors of settings files, worked in as a person would.
#include "maplib/definitions/RivUrval.h"
#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/codes/ManFPkt.h"
#include "maplib/dialogs/settings/FrameLista.h"
#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/draw/RasterUtil.h"
#include "maplib/store/KarFile.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/check/windows/CheckPage.h"
#include "rivycmd/check/windows/KontFIns.h"
#include "rivycmd/cmd/frProjektion.h"
#include "rivycmd/cmd/window/FieldsForm.h"
#include "rivycmd/cmd/window/RunWindow.h"
#include "rivycmd/cmd/window/TFormKartLaggTill.h"
#include "rivycmd/cmd/window/TFrameProjektion.h"
#include "rivycmd/tools/InsRaster.h"
#include "tests/rivycmd/SettingsEditor.h"
#include "tests/support/Hands.h"

#include <QCheckBox>
#include <QComboBox>
#include <QImage>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProcess>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QTableView>
#include <QTableWidget>
#include <QTest>
#include <QToolButton>
#include <QTreeWidget>

void add_check_runs();

namespace {

class Editor : public SettingsEditor {
protected:
    static QString edit(const QString& spec, const std::function<void(TfmCmdGrund&)>& work) {
        return SettingsEditor::edit(KontFIns::EditCheckSettings, spec, [&](TfmCmdGrund& editor) {
            work(editor);
            picture(editor, editor.objectName() + spec);
        });
    }
};

} // namespace

TEST_F(Editor, DeliveredFilesSaveAsTheyWereButForWhatIsChanged) {
    for (const char* name : {"KONTROLL", "KVKARTA", "RAKNA", "RENSA"}) {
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
        const auto withoutLog = [](const QStringList& lines) {
            return lines.join(u'\n').remove(QRegularExpression(QStringLiteral("\\s*LOGFIL: \\S+"))).toStdString();
        };
        EXPECT_NE(file(fileName), before) << name;
        EXPECT_EQ(withoutLog(file(fileName)), withoutLog(before)) << name;
    }
    EXPECT_EQ(said_.said(), QStringList());
}

TEST_F(Editor, MacrosAndStartsComeBackAsThePageHasThem) {
    const struct {
        const char *map, *start, *mapAgain, *startAgain;
    } cases[] = {
        {"BASKAT: %2% FILVAL: '*M'", "INTERAKTIVT: STARTDIREKT:", "BASKAT: %1% FILVAL: '*M'",
         "INTERAKTIVT: STARTDIREKT:"},
        {"BASKAT: 'Norra' SELEKT: A 'P STÄDA'", "STARTMENY:", "BASKAT: 'Norra'", "STARTMENY:"},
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
        EXPECT_FALSE(editor.MenuMultiplaAvsnitt->isEnabled()); // a section in front would hide it
        for (const auto& [text, good] :
             {std::pair{"..\\\\Norra", false}, {"50 %", false}, {"%3%", true}, {"Norra", true}}) {
            name.setText(QLatin1String(text));
            Q_EMIT name.textEdited({});
            EXPECT_EQ(name.toolTip().isEmpty(), good) << text;
        }
        EXPECT_TRUE(editor.ButtonSpara->isEnabled());
        ASSERT_TRUE(Files::writeAll(path(QStringLiteral("K_RAKNA.INS")), "by another")); // meanwhile
        editor.ButtonSpara->click();
        EXPECT_TRUE(said_.last().contains(QStringLiteral("har ändrats av någon annan")));
        said_.answer(Answer::No);
    });
    EXPECT_EQ(file(QStringLiteral("K_RAKNA.INS")), QStringList{"by another"});
}

TEST_F(Editor, ACellIsSavedWhileSomebodyStillTypesInIt) {
    edit(QStringLiteral("R KVKARTA"), [&](TfmCmdGrund& editor) {
        auto& list = in<TFrameLista>(editor, "FrameLstSkapaDelblad");
        list.ButtonInsert->click();
        const int last = int(list.rows.size()) - 1;
        EXPECT_TRUE(QTest::qWaitForWindowActive(&editor));
        list.DrawGrid1->setFocus();
        Hands::press(list.DrawGrid1, Qt::Key_Return);
        auto* cell = qobject_cast<QLineEdit*>(editor.focusWidget());
        EXPECT_TRUE(cell);
        if (cell)
            Hands::type(cell, QStringLiteral("0;2'04")); // ";" would end the column, "'" the value
        editor.MenuSpara->trigger();
        EXPECT_EQ(list.rows[last], "0204;1351;1352;6201;6202");
        EXPECT_FALSE(editor.IsChanged());
    });
    EXPECT_TRUE(file(QStringLiteral("K_KVKARTA.INS")).contains("SKAPADELBLAD: '0204;1351;1352;6201;6202'"));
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
        EXPECT_FALSE(editor.BitBtnUppPara->isEnabled());
        editor.ComboBoxLaggTillPara->setCurrentText(QStringLiteral("Karta"));
        editor.ButtonLaggTillPara->click();
        editor.BitBtnUppPara->click();
        ASSERT_EQ(editor.text().sections.size(), 4u);
        EXPECT_EQ(editor.text().sections[2].letter, 'k');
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

TEST_F(Editor, ASecondSectionRunsThoughTheFirstStartedFromTheMenu) {
    edit(QStringLiteral("R KONTROLL"), [&](TfmCmdGrund& editor) {
        editor.MenuMultiplaAvsnitt->trigger();
        editor.ComboBoxLaggTillPara->setCurrentText(QStringLiteral("Funktioner"));
        editor.ButtonLaggTillPara->click();
        EXPECT_FALSE(editor.text().lines().join(u' ').contains(QStringLiteral("STARTMENY")));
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

// From the window to the map: what is added, saved and started has been done.
TEST_F(Editor, AFunctionThatAPersonAddsRuns) {
    const auto lines = [this] {
        const auto bytes = Files::readAll(home_->filePath(QStringLiteral("Ekbacken/Ekba0101.KAR")));
        ByteReader reader(*bytes);
        MapContents map;
        QString error;
        EXPECT_TRUE(KarFile::read(reader, map, error));
        size_t count = 0;
        for (const auto& code : map.lines)
            count += code.size();
        return count;
    };
    const size_t before = lines();
    edit(QStringLiteral("R RAKNA"), [&](TfmCmdGrund& editor) {
        auto& list = in<TFrameLista>(editor, "FrameLstFunk");
        auto& function = in<QComboBox>(editor, "ComboBoxFunktion");
        function.setCurrentIndex(function.findData(QStringLiteral("DELA")));
        list.ButtonInsert->click();
        editor.ButtonSpara->click();
    });
    QProcess program;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("GRANSYN_HOME"), home_->path());
    program.setProcessEnvironment(environment);
    program.start(TestSupport::installationFolder() + QStringLiteral("/rivycmd"), {QStringLiteral("K_RAKNA")});
    ASSERT_TRUE(program.waitForFinished(60000));
    const QString page = QString::fromUtf8(program.readAllStandardOutput());
    EXPECT_EQ(program.exitCode(), 0) << page.toStdString();
    EXPECT_TRUE(page.contains(QStringLiteral("objekt fanns totalt."))) << page.toStdString();
    EXPECT_GT(lines(), before) << page.toStdString();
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
    const struct {
        const char *function, *texts;
        bool good;
    } cases[] = {{"ANDRA_TEXTLAGE", "A;9", true},
                 {"ANDRA_TEXTLAGE", "B;D", false},
                 {"BYTA_PUNKT_TEXT", "Pkt;3;;Txt;3;", true},
                 {"BYTA_PUNKT_TEXT", "Pkt;3;;Pkt;3;", false},
                 {"BYTA_PUNKT_TEXT", "Sym;100;;Txt;3;", false},
                 {"SET_ATTRIBUT", "JA;P0;", false},
                 {"SET_ATTRIBUT", "JA;;1", false},
                 {"SET_ATTRIBUT", "JA;%2%;1", true}};
    for (const auto& [name, texts, good] : cases) {
        CheckParameters para;
        QWidget page;
        FieldsForm form(page, [&](Fields& f) { KontHant::FindFunction(QString::fromLatin1(name))->fields(f, para); });
        form.show(QString::fromLatin1(texts).split(u';'));
        EXPECT_EQ(!form.wrong(), good) << name << ' ' << texts;
    }
    QString parameters = QStringLiteral("2.000 ; 1.000 ; Nej");
    inWindow([&](QDialog& window) {
        auto& distance = in<QLineEdit>(window, "EditDela1");
        picture(window, window.objectName());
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

TEST_F(Editor, AProjectionIsKnownByItsNameOrItsOwnValues) {
    TFrameProjektion frame;
    auto& ellipsoid = in<QComboBox>(frame, "ComboBoxEllipsoid");
    ellipsoid.setCurrentIndex(TProjektion::Bessel);
    EXPECT_EQ(in<QComboBox>(frame, "ComboBoxSystem").currentText(), "2.5 gon V RT90");
    EXPECT_EQ(frame.GetProjection().meridian, "154829.8");
    EXPECT_FALSE(in<QLineEdit>(frame, "EditLong0").isEnabled());
    ellipsoid.setCurrentIndex(TProjektion::Own);
    const struct {
        const char *edit, *text;
        bool good;
    } cases[] = {{"Edita", "6378137,0", true}, {"EditfInv", "", false},    {"EditfInv", "298", true},
                 {"EditK0", "0", false},       {"EditK0", "0,9996", true}, {"EditLong0", "x", false},
                 {"EditLong0", "15", true}};
    for (const auto& [edit, text, good] : cases) {
        in<QLineEdit>(frame, edit).setText(QLatin1String(text));
        EXPECT_EQ(frame.valid(), good) << edit << text;
    }
    EXPECT_EQ(frame.GetProjection().axis, 6378137);
    TProjektion close = *frProjektion::ParseProjection("0 ; 1 ; 0 ; 0 ; 1500 ; 1 ; 0 ; 150000");
    frame.SetProjection(close);
    EXPECT_EQ(in<QComboBox>(frame, "ComboBoxSystem").currentText(), "SWEREF 99 15 00");
    close.falseEasting = 150001;
    frame.SetProjection(close);
    EXPECT_EQ(in<QComboBox>(frame, "ComboBoxSystem").currentText(), "Egen");
}

TEST_F(Editor, AMapsParametersGoThroughTheirWindowUnchanged) {
    const QString before =
        QStringLiteral("Norra ; 15000 ; 10000 ; 0.0333333333 ; 1350.1234567 ; 1355 ; 6200 ; 6205 ; 1 ; 1 ; 1 ; 1 ; 32");
    QString text = before;
    inWindow([&](QDialog& window) {
        auto& ok = in<QPushButton>(window, "BitBtnOk");
        const auto type = [&](const char* edit, const char* value) {
            in<QLineEdit>(window, edit).setText(QLatin1String(value));
            Q_EMIT in<QLineEdit>(window, edit).textEdited({});
            return ok.isEnabled();
        };
        picture(window, QStringLiteral("TFormKartLaggTill"));
        EXPECT_TRUE(ok.isEnabled());
        EXPECT_FALSE(type("EditKartMapp", "Ekbacken"));
        EXPECT_FALSE(in<QLabel>(window, "LabelMappFinnsRedan").isHidden());
        EXPECT_TRUE(type("EditKartMapp", "Norra"));
        EXPECT_FALSE(type("EditRikeOst", "1350,2")); // too small
        EXPECT_TRUE(type("EditRikeOst", "1355"));
        ok.click();
    });
    EXPECT_TRUE(FrmKarLa::EditSkapaKartaPara(text));
    EXPECT_TRUE(text.startsWith(before)) << text.toStdString();
}

TEST_F(Editor, ParametersOfAScriptStayAndGetTheirPrompts) {
    const QString parameters = QStringLiteral("%1%;10000 ; 10000 ; 0.01 ; %2% ; %3% ; %4% ; %5% ; 1 ; 1 ; 1 ; 1 ; 32");
    QString text = parameters;
    EXPECT_FALSE(FrmKarLa::EditSkapaKartaPara(text)); // the window has numbers only
    EXPECT_EQ(text, parameters);
    EXPECT_TRUE(said_.last().contains(QStringLiteral("styrparametrar")));

    write(QStringLiteral("K_STYR.INS"), QStringLiteral("#KARTA ;\nBASKAT: %1%\n"));
    edit(QStringLiteral("R STYR"), [&](TfmCmdGrund& editor) {
        inWindow([](QDialog& prompts) { in<QPushButton>(prompts, "BitBtnOk").click(); }); // as proposed
        editor.MenuStyrRubriker->trigger();
        EXPECT_TRUE(editor.IsChanged());
        EXPECT_EQ(editor.text().prompts, QStringList{"Ange karta"});
        said_.answer(Answer::No);
    });
}

TEST_F(Editor, CodesAreChosenAsTheMapDrawsThem) {
    const struct { const char* text; } cases[] = {{"PLYTS"}, {"L0-5,398-399"}, {"P3-5,9L10Y"}, {""}};
    for (const auto& [text] : cases) {
        TKodSelektering selection;
        if (*text)
            selection = RivUrval::ParseCodeSelection(QLatin1String(text));
        EXPECT_EQ(RivUrval::CodeSelectionText(selection), text);
    }
    QString text = QStringLiteral("P3Y144");
    inWindow([&](QDialog& window) {
        auto& ok = in<QPushButton>(window, "BitBtnOk");
        auto& grid = in<QTableWidget>(window, "DrawGridNr");
        for (const int page : {0, 1, 3, 4, 2}) {
            in<QTabBar>(window, "TabControlManerTyp").setCurrentIndex(page);
            picture(window, QStringLiteral("TFormSelektering%1").arg(page));
        }
        for (int row = 0; row < grid.rowCount(); ++row)
            if (grid.item(row, 1)->text() == "X")
                Q_EMIT grid.cellClicked(row, 1);
        EXPECT_TRUE(ok.isEnabled());
        in<QTabBar>(window, "TabControlManerTyp").setCurrentIndex(0);
        for (int row = 0; row < grid.rowCount(); ++row)
            if (grid.item(row, 1)->text() == "X")
                Q_EMIT grid.cellClicked(row, 1);
        EXPECT_FALSE(ok.isEnabled()); // no code at all would read as every code
        Q_EMIT grid.cellClicked(0, 1);
        ok.click();
    });
    EXPECT_TRUE(FrmSelek::ShowSelection(false, text));
    EXPECT_TRUE(text.startsWith(u'P') && !text.contains(u'Y')) << text.toStdString();

    ASSERT_TRUE(
        RivUrval::SaveCodeSelection(path(QStringLiteral("S_EGEN.INS")), RivUrval::ParseCodeSelection("P3Y144")));
    EXPECT_EQ(Files::readAll(path(QStringLiteral("S_EGEN.INS")))->size(), 1119);
    TKodSelektering read;
    EXPECT_TRUE(RivUrval::LoadCodeSelection(QStringLiteral("R EGEN"), read));
    EXPECT_EQ(RivUrval::CodeSelectionText(read), "P3Y144");

    QString spec = QStringLiteral("R EGEN");
    inWindow([&](QDialog& window) {
        auto& grid = in<QTableWidget>(window, "DrawGridNr");
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
        grid.setFocus();
        grid.setCurrentCell(0, 0);
        Hands::press(&grid, Qt::Key_Space);
        said_.answer(Answer::Yes); // to saving
        in<QPushButton>(window, "BitBtnOk").click();
    });
    EXPECT_TRUE(FrmSelek::ShowSelection(true, spec));
    EXPECT_TRUE(RivUrval::LoadCodeSelection(spec, read));
    EXPECT_EQ(RivUrval::CodeSelectionText(read), "P0,3Y144");

    QString first; // the map's own, saved for the first time
    inWindow([&](QDialog& window) {
        inWindow([](QDialog& save) {
            in<QLineEdit>(save, "Edit1").setText(QStringLiteral("RENSA"));
            in<QPushButton>(save, "ButtonSpara").click();
        });
        static_cast<TfmGrundIns&>(window).MenuSparaSom->trigger();
        in<QPushButton>(window, "BitBtnOk").click();
    });
    EXPECT_TRUE(FrmSelek::ShowSelection(true, first));
    EXPECT_TRUE(QFile::exists(path(QStringLiteral("S_RENSA.INS")))) << said_.last().toStdString();

    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("S_KAPAD.INS")), "\2\0\0\0\310"));
    spec = QStringLiteral("R KAPAD");
    inWindow([&](QDialog& window) { in<QPushButton>(window, "BitBtnOk").click(); });
    EXPECT_TRUE(FrmSelek::ShowSelection(true, spec));
    EXPECT_TRUE(said_.last().contains(QStringLiteral("S_KAPAD.INS kunde ej läsas")));
    EXPECT_EQ(spec, "");
}

TEST_F(Editor, APointsSymbolIsKeptInTheMapsSymbology) {
    const auto before = LagraMan::Set();
    const auto count = before->definitions[0].size();
    for (const Answer answer : {Answer::No, Answer::Yes}) {
        inWindow([&](QDialog& window) {
            in<QLineEdit>(window, "EditSkalfaktor").setText(QStringLiteral("2,5"));
            picture(window, QStringLiteral("TFormManerPkt2"));
            in<QPushButton>(window, "BitBtnOk").click();
        });
        said_.answer(answer);
        ManFPkt::EditPointSymbol(2);
        EXPECT_EQ(LagraMan::GetDefinition(ObjectType::Point, 2)->PointSize, answer == Answer::Yes ? 2.5F : 1);
    }
    EXPECT_EQ(before->find(ObjectType::Point, 2)->PointSize, 1); // somebody may be drawing with it
    LagraMan::ForgetLoadedManer();
    ASSERT_TRUE(DefFiler::LoadManerForMap());
    EXPECT_EQ(LagraMan::Set()->definitions[0].size(), count);
    EXPECT_EQ(LagraMan::GetDefinition(ObjectType::Point, 2)->PointSize, 2.5F);
    EXPECT_EQ(LagraMan::GetDefinition(ObjectType::Point, 2)->PointDrawing,
              before->find(ObjectType::Point, 2)->PointDrawing);
}

TEST_F(Editor, ASelectionTableKeepsWhatStandsBehindACode) {
    write(QStringLiteral("SaEGEN.INS"), QStringLiteral("BYTAOBJEKT ; byt\n-L12 VÄG\nY144 145\nSLUT"));
    QString spec = QStringLiteral("R EGEN");
    inWindow([&](QDialog& window) {
        auto& form = static_cast<TFormKontSelekt&>(window);
        form.MenuVisaSomText->setChecked(false);
        picture(window, QStringLiteral("TFormKontSelekt"));
        form.DrawGrid1->editItem(form.DrawGrid1->item(1, 0));
        auto* codes = form.DrawGrid1->viewport()->findChild<QComboBox*>();
        ASSERT_TRUE(codes);
        codes->setCurrentIndex(codes->currentIndex() == 0 ? 1 : 0);
        const int code = codes->currentData().toInt();
        Q_EMIT codes->activated(codes->currentIndex());
        EXPECT_EQ(form.Memo1->toPlainText().split(u'\n')[1], QStringLiteral("-L%1 VÄG").arg(code));
        form.ButtonSpara->click();
    });
    KontFSel::EditAdvancedSelection(QStringLiteral("Sa"), spec);
    EXPECT_EQ(file(QStringLiteral("SaEGEN.INS")).first(), "BYTAOBJEKT ; byt");
    EXPECT_NE(file(QStringLiteral("SaEGEN.INS"))[1], QStringLiteral("-L12 VÄG"));
}

TEST_F(Editor, ACheckIsPutTogetherAndStartedInItsWindow) {
    add_check_runs();
    runState() = {};
    runState().para.interactive = false;
    CheckRun run({}, {});
    ASSERT_TRUE(run.prepare());
    RunWindow window(run, true);
    window.show();
    auto& start = in<QPushButton>(window, "ButtonStarta");
    auto& function = in<QComboBox>(window, "ComboBoxFunktion");
    function.setCurrentText(QStringLiteral("BYTAOBJEKT"));
    EXPECT_FALSE(start.isEnabled());
    function.setCurrentText(QStringLiteral("KOLLAOBJEKT"));
    EXPECT_TRUE(start.isEnabled());
    in<QComboBox>(window, "ComboBoxEnkelSelekt").setCurrentIndex(0);
    picture(window, QStringLiteral("TFormKontroll"));
    said_.answer(Answer::Yes);
    start.click();
    EXPECT_TRUE(in<QPlainTextEdit>(window, "MemoResultat").toPlainText().contains(" objekt fanns totalt."));
    picture(window, QStringLiteral("TFormKontrollResultat"));
    runState() = {};
}

// What a person changes before a job goes on is what runs, so the window cannot be left half filled in.
TEST_F(Editor, ALookBeforeTheStartEndsOnlyWhenNothingIsMissing) {
    add_check_runs();
    runState() = {};
    runState().para.interactive = false;
    CheckRun run({}, {});
    ASSERT_TRUE(run.prepare());
    run.settings().functions = {QStringLiteral("SLASAMYTOR ; -")};
    run.report().add(QStringLiteral("En plott före"));
    {
        RunWindow window(run, false);
        window.show();
        EXPECT_EQ(in<QTabWidget>(window, "PageControl1").currentIndex(), 0); // not on what ran before
        auto& function = in<QComboBox>(window, "ComboBoxFunktion");
        function.setCurrentText(QStringLiteral("BYTAOBJEKT"));
        in<QPushButton>(window, "ButtonStang").click();
        EXPECT_TRUE(window.isVisible());
        EXPECT_TRUE(said_.last().contains(QStringLiteral("Saknas: Funktionen kräver"))) << said_.last().toStdString();
        function.setCurrentText(QStringLiteral("KOLLAOBJEKT"));
        in<QPushButton>(window, "ButtonStang").click();
        EXPECT_FALSE(window.isVisible());
    }
    EXPECT_TRUE(run.settings().functions.value(0).startsWith(QStringLiteral("KOLLAOBJEKT")));
    runState() = {};
}

TEST_F(Editor, ARunThatHasChangedTheMapIsTakenBackFromItsPage) {
    add_check_runs();
    runState() = {};
    runState().para.interactive = false;
    CheckRun run({}, {});
    ASSERT_TRUE(run.prepare());
    RunWindow window(run, true);
    window.show();
    const QString sheet = home_->filePath(QStringLiteral("Ekbacken/Ekba0101.KAR"));
    const QByteArray before = *Files::readAll(sheet);
    auto& back = in<QPushButton>(window, "ButtonAngraKorning");
    const auto clean = [&] {
        in<QTabWidget>(window, "PageControl1").setCurrentIndex(0);
        in<QComboBox>(window, "ComboBoxFunktion").setCurrentText(QStringLiteral("DELA"));
        in<QComboBox>(window, "ComboBoxEnkelSelekt").setCurrentIndex(0);
        said_.answer(Answer::Yes);
        in<QPushButton>(window, "ButtonStarta").click();
        EXPECT_TRUE(said_.last().contains(QStringLiteral("Den ändrar kartans filer."))) << said_.last().toStdString();
        EXPECT_NE(*Files::readAll(sheet), before);
        EXPECT_TRUE(back.isVisible());
        EXPECT_EQ(window.focusWidget()->objectName(), QStringLiteral("ButtonStang")); // Enter takes nothing back
        picture(window, QStringLiteral("TFormKontrollAngra"));
    };
    clean();
    said_.answer(Answer::Yes);
    back.click();
    EXPECT_EQ(*Files::readAll(sheet), before);
    EXPECT_FALSE(back.isVisible());

    clean();
    in<QTabWidget>(window, "PageControl1").setCurrentIndex(0);
    in<QComboBox>(window, "ComboBoxFunktion").setCurrentText(QStringLiteral("KOLLAOBJEKT"));
    said_.answer(Answer::Yes);
    in<QPushButton>(window, "ButtonStarta").click();
    EXPECT_FALSE(back.isVisible()) << "it would take back the run before the one on the page";
    ASSERT_TRUE(Files::writeAll(sheet, before));

    clean();
    ASSERT_TRUE(Files::writeAll(sheet, before + 'x')); // by somebody else
    said_.answer(Answer::Yes);
    back.click();
    EXPECT_TRUE(said_.last().contains(QStringLiteral("Ekba0101.KAR har ändrats efter körningen")));
    EXPECT_EQ(*Files::readAll(sheet), before + 'x');
    runState() = {};
}

TEST_F(Editor, HelpButtonsHaveTheirPages) {
    for (const char* topic : {"Kontroll_inst_llningsfil", "Kontroll_meny", "Skapa_karta_med_inst_llningsfil",
                              "Delblad_urval", "Kapning_och_utbredning", "Lagg_till_karta", "Selektera_objekt",
                              "Kontroll_seleketrings_tabell", "Detaljtabell"})
        EXPECT_TRUE(QFile::exists(home_->filePath(QStringLiteral("Rivy/%1.html").arg(QLatin1String(topic))))) << topic;
}

TEST_F(Editor, PicturesAreCutIntoTilesForTheMapFromTheWindow) {
    ASSERT_EQ(ProjUtil::ActiveProject().mapName, "Ekbacken");
    const QString folder = home_->filePath(QStringLiteral("Orto")), tile = ProjUtil::MapFolder() + "/RivD0.jpg";
    ASSERT_TRUE(QDir().mkpath(folder));
    QImage orto(400, 300, QImage::Format_RGB32);
    orto.fill(Qt::green);
    ASSERT_TRUE(orto.save(folder + QStringLiteral("/a.jpg")));
    ASSERT_TRUE(Files::writeAll(folder + QStringLiteral("/a.jgw"), "10\n0\n0\n-10\n1449500\n6347500\n"));
    write(QStringLiteral("IrORTO.INS"), QStringLiteral("PARA: 20.0 ; 10.0 ; 1 ; 20 ; 15.000"));
    TRasterCache old;
    old.name = QStringLiteral("R ORTO");
    ASSERT_TRUE(RasterUtil::WriteRasterDat(ProjUtil::MapFolder(), old));
    said_.input(folder).input(folder + QStringLiteral("/a.jpg")).input(folder + QStringLiteral("/b.jpg"));
    inWindow([&](QDialog& window) {
        auto& make = in<QPushButton>(window, "ButtonSkapaCache");
        EXPECT_FALSE(make.isEnabled()); // no pictures yet
        in<QPushButton>(window, "ButtonLaggTillMapp").click();
        EXPECT_EQ(said_.said(), QStringList{"Folder: Välj mapp med rasterfiler i."});
        EXPECT_TRUE(make.isEnabled());
        picture(window, window.objectName());
        for (const auto& [detail, good] : {std::pair{"20", false}, {"0", false}, {"10", true}}) {
            auto& edit = in<QLineEdit>(window, "EditDetaljUppl");
            edit.setText(QLatin1String(detail));
            Q_EMIT edit.textEdited({});
            EXPECT_EQ(make.isEnabled(), good) << detail;
            EXPECT_EQ(in<QLabel>(window, "LabelEjRatt").isHidden(), good) << detail;
        }
        in<QPushButton>(window, "ButtonInsert").click();
        EXPECT_EQ(said_.last(), "Info: Fanns redan. Har blivit uppdaterad.");
        in<QPushButton>(window, "ButtonInsert").click();
        EXPECT_TRUE(said_.last().startsWith(QStringLiteral("Error: "))) << said_.last().toStdString();
        in<QPushButton>(window, "ButtonSpara").click();
        EXPECT_EQ(RasterUtil::ReadRasterDat(ProjUtil::MapFolder())->memoryPixels, 20);
        make.click();
        EXPECT_TRUE(QFile::exists(tile));
        said_.answer(Answer::Yes);
        in<QPushButton>(window, "ButtonTaBortCache").click();
        EXPECT_FALSE(QFile::exists(tile));
    });
    InsRaster::EditRasterSettings();
    EXPECT_EQ(file(QStringLiteral("IrORTO.INS")).size(), 2);
}
