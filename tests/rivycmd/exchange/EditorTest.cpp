// The editors and run windows of exports and imports, worked in as a person would.
#include "maplib/dialogs/settings/FrameLista.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/cmd/window/RunWindow.h"
#include "rivycmd/cmd/window/SectionLists.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/export/ExpoKomm.h"
#include "rivycmd/exchange/import/ImpoFrm.h"
#include "rivycmd/exchange/import/ImpoKomm.h"
#include "rivycmd/exchange/windows/ExpoFIns.h"
#include "rivycmd/exchange/windows/ImpoFIns.h"
#include "tests/rivycmd/SettingsEditor.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableView>
#include <QToolButton>

void add_exchange_runs();

namespace {

class ExchangeEditor : public SettingsEditor {
protected:
    void SetUp() override {
        SettingsEditor::SetUp();
        runState() = {};
        runState().para.interactive = false;
    }
    void TearDown() override { runState() = {}; }
    QStringList delivered(const QString& kind) const {
        return QDir(home_->filePath(QStringLiteral("RITVY.UBE"))).entryList({kind + QStringLiteral("*.INS")});
    }
    static QString edit(const QString& fileName, const std::function<void(TfmCmdGrund&)>& work) {
        const QString spec = fileName.isEmpty() ? QString() : QStringLiteral("R ") + fileName.mid(2).chopped(4);
        return SettingsEditor::edit(
            fileName.startsWith(u'O') ? ImpoFIns::EditImportSettings : ExpoFIns::EditExportSettings, spec, work);
    }
    static void pictures(TfmCmdGrund& editor, const QString& name) {
        if (qEnvironmentVariableIsSet("GRANSYN_PICTURES"))
            for (int i = 0; i < editor.PageControl1->count(); ++i) {
                editor.PageControl1->setCurrentIndex(i);
                picture(editor, name + QString::number(i));
            }
    }
    static void type(QLineEdit& edit, const QString& text) {
        edit.setText(text);
        Q_EMIT edit.textEdited(text);
    }
    static void choose(QComboBox& combo, const QString& text) {
        combo.setCurrentText(text);
        Q_EMIT combo.activated(combo.currentIndex());
    }
};

} // namespace

// What a run window saves is what a run reads.
TEST_F(ExchangeEditor, EverySettingIsWrittenAsItIsRead) {
    const auto writes = [](const QStringList& items, const auto& keys, auto job, char letter, const auto& write) {
        EXPECT_TRUE(SettingsKeys::readSections(letter, keys, job, items)) << items.join(u'\n').toStdString();
        QStringList written;
        for (const char section : {'f', 'p', 'a', 'k', 'u'})
            written += write(job, section);
        for (const QString& item : items)
            EXPECT_TRUE(written.join(u'\n').contains(item)) << item.toStdString() << '\n'
                                                            << written.join(u'\n').toStdString();
    };
    for (const char* format :
         {"DXF|'1'|'0'", "FF|'Titel'|'JK'|'RT 90'|'5000'|'1'|'1'|'1'|'2'|'4'", "KF|'JK'|'Hej'|'SWEREF'", "GEN|'J'",
          "SHAPE|'J'|'Kod'|'N'|'8'|'87'", "ORTNAMN|'gammal.tor'|'JK'"}) {
        const QStringList parts = QString::fromUtf8(format).split(u'|');
        QStringList items{QStringLiteral("UTFORMAT: ") + parts[0]};
        for (qsizetype i = 1; i < parts.size(); ++i)
            items += QStringLiteral("F_PARA: %1 ").arg(i) + parts[i];
        writes(items, ExpoKomm::Keys(), ExportJob(), 'E', ExpoKomm::WriteExportSection);
    }
    writes({QStringLiteral("DELA_AVSTAVAD_TEXT: J"), QStringLiteral("DELA_BOJD_TEXT: J"),
            QStringLiteral("TXTSYM_HOJDFAKTOR: 1.5"), QStringLiteral("VINK_KONV: 400 J 1"),
            QStringLiteral("FILE_LOCK: J"), QStringLiteral("ANTAL_DECI: 3"), QStringLiteral("UPPEHALLS_KOD: 3"),
            QStringLiteral("ALTKOORD: J 10 20"), QStringLiteral("SELEKT: E R"),
            QStringLiteral("EXPORT: ';Pl Yp Ab1,2 F5=1;*'"), QStringLiteral("UTKAT: 'UT'")},
           ExpoKomm::Keys(), ExportJob(), 'E', ExpoKomm::WriteExportSection);
    writes({QStringLiteral("INFORMAT: DXF"), QStringLiteral("F_PARA: 1 '0'"), QStringLiteral("F_PARA: 2 'J'"),
            QStringLiteral("NYA_KODER: 2 1 2 3 4 -1"), QStringLiteral("KOD_VIA_FILNAMN: J"),
            QStringLiteral("DOSTEXT: J"), QStringLiteral("HOJDSKAL: 2.5000"),
            QStringLiteral("FALTNR_MAP_ATTRI: KOD 2 3 4 5 6"),
            QStringLiteral("KOORDKONV: J 1.0000 2.0000 1450.0000 6345.0000 0.500000000"),
            QStringLiteral("Skapa_Karta: J J 10000 0.02000"), QStringLiteral("RENSA_BASFIL: S"),
            QStringLiteral("INKAT: 'IN'"), QStringLiteral("IMPORT: '0101;P L A1,2;fil.dxf'")},
           ImpoKomm::Keys(), ImportJob(), 'O', ImpoKomm::WriteImportSection);
}

TEST_F(ExchangeEditor, OfADeliveredFileOnlyTheChangedFieldsTextDiffers) {
    const QStringList files = delivered(QStringLiteral("E_")) + delivered(QStringLiteral("O_"));
    ASSERT_GE(files.size(), 16);
    for (const QString& name : files) {
        const QStringList before = file(name);
        edit(name, [&](TfmCmdGrund& editor) {
            EXPECT_EQ(editor.text().lines(), before) << name.toStdString();
            EXPECT_TRUE(editor.LabelEjRatt->isHidden()) << name.toStdString();
            pictures(editor, name);
            auto& log = in<QCheckBox>(editor, "CheckBoxLogfilLagraAuto");
            if (!log.isChecked())
                return;
            type(in<QLineEdit>(editor, "EditLogFilnamn"), QStringLiteral("ANNAN.LOG"));
            editor.ButtonSpara->click();
        });
        const QStringList after = file(name);
        QStringList expected = before;
        expected.replaceInStrings(QRegularExpression(QStringLiteral("'[A-Z]+\\.LOG'")), QStringLiteral("'ANNAN.LOG'"));
        EXPECT_EQ(after, expected) << name.toStdString();
    }
    EXPECT_EQ(said_.said(), QStringList());
}

TEST_F(ExchangeEditor, AFormatsParametersFollowTheFormat) {
    edit(QStringLiteral("E_Arcview.INS"), [&](TfmCmdGrund& editor) {
        choose(in<QComboBox>(editor, "ComboBoxFormat"), QStringLiteral("MIF (MapInfo interchanged format)"));
        EXPECT_EQ(editor.PageControl1->tabText(1), QStringLiteral("Format = MIF (MapInfo interchanged format)"));
        EXPECT_EQ(in<QPlainTextEdit>(editor, "MemoRader").toPlainText(), // as in a new file
                  QStringLiteral("Columns 1\n   Objekt_Name Char(9)"));
        for (const char* box : {"CheckBoxAttributNyckel", "CheckBoxAttributKoord"})
            in<QCheckBox>(editor, box).click();
        in<QPushButton>(editor, "ButtonSkapa").click();
        editor.ButtonSpara->click();
    });
    const QStringList after = file(QStringLiteral("E_Arcview.INS"));
    const QStringList format = SettingsText('E', after).sections[1].lines;
    const QString all = format.join(u'\n');
    EXPECT_TRUE(all.startsWith(QStringLiteral("UTFORMAT: MIF  F_PARA: 1 "))) << all.toStdString();
    EXPECT_TRUE(all.contains(QStringLiteral("F_PARA: 4 'Columns 4'"))) << all.toStdString();
    EXPECT_EQ(all.count(QStringLiteral("F_PARA: 5 ")), 4) << all.toStdString();
    EXPECT_FALSE(all.contains(QStringLiteral("'87'")));
}

TEST_F(ExchangeEditor, CodesComeFromASelectionOrATableOfNames) {
    edit(QStringLiteral("E_Arcview.INS"), [&](TfmCmdGrund& editor) {
        in<QCheckBox>(editor, "CheckBoxAvanceradSelekt").click();
        auto& table = *in<QWidget>(editor, "ComboBoxAvanceradSelekt").findChild<QComboBox*>();
        choose(table, QStringLiteral("R GARMIN"));
        EXPECT_TRUE(editor.text().lines().join(u'\n').contains(QStringLiteral("SELEKT: A 'R GARMIN'")));
        in<QCheckBox>(editor, "CheckBoxAvanceradSelekt").click();
        auto& selection = *in<QWidget>(editor, "ComboBoxEnkelSelekt").findChild<QComboBox*>();
        choose(selection, QStringLiteral("<Enligt rita programmet>"));
        editor.ButtonSpara->click();
    });
    EXPECT_TRUE(file(QStringLiteral("E_Arcview.INS")).contains("BASKAT: %ACTBASKAT%  FILVAL: '*'  SELEKT: E R"))
        << file(QStringLiteral("E_Arcview.INS")).join(u'\n').toStdString();
}

TEST_F(ExchangeEditor, WhatTheRunWouldRefuseCannotBeSaved) {
    const struct {
        const char *file, *control, *wrong, *right;
    } cases[] = {
        {"E_Arcview.INS", "EditKodFaltLangd", "300", "254"},
        {"E_Arcview.INS", "ComboBoxUtMapp", "", "x"},
        {"O_Mapinfo.INS", "EditLogFilnamn", "a'b", "ab"},
    };
    for (const auto& [name, control, wrong, right] : cases)
        edit(QString::fromLatin1(name), [&](TfmCmdGrund& editor) {
            auto* field = editor.findChild<QWidget*>(QLatin1String(control));
            ASSERT_TRUE(field) << control;
            auto* edit = qobject_cast<QLineEdit*>(field);
            edit = edit ? edit : field->findChild<QLineEdit*>();
            ASSERT_TRUE(edit) << control;
            type(*edit, QString::fromLatin1(wrong));
            EXPECT_FALSE(editor.LabelEjRatt->isHidden()) << control;
            EXPECT_FALSE(editor.ButtonSpara->isEnabled()) << control;
            type(*edit, QString::fromLatin1(right));
            EXPECT_TRUE(editor.ButtonSpara->isEnabled()) << control;
            said_.answer(Answer::No); // to the changes
        });
}

TEST_F(ExchangeEditor, AnOutputIsEditedInItsDialog) {
    edit(QStringLiteral("E_Arcview.INS"), [&](TfmCmdGrund& editor) {
        auto& list = in<TFrameLista>(editor, "FrameLstUtkor");
        list.DrawGrid1->selectRow(3);
        inWindow([&](QDialog& dialog) {
            picture(dialog, QStringLiteral("TFormExpoUtkorPara"));
            EXPECT_EQ(in<QSpinBox>(dialog, "EditOversattning").value(), 0);
            in<QAbstractButton>(dialog, "CheckBoxLinjer").click();
            in<QAbstractButton>(dialog, "RadioUtfil2").click();
            in<QLineEdit>(dialog, "EditFilnamn").clear();
            EXPECT_FALSE(in<QPushButton>(dialog, "BitBtnOk").isEnabled());
            in<QLineEdit>(dialog, "EditFilnamn").setText(QStringLiteral("Allt"));
            in<QPushButton>(dialog, "BitBtnOk").click();
        });
        list.ButtonEdit->click();
        editor.ButtonSpara->click();
    });
    const QString all = file(QStringLiteral("E_Arcview.INS")).join(u'\n');
    EXPECT_TRUE(all.contains(QStringLiteral("EXPORT: ';T;texter'\nEXPORT: ';L Y Ab0,0 F56-56<1;Allt'\nUTKAT:")))
        << all.toStdString();
}

TEST_F(ExchangeEditor, AnInputsFolderGoesToItsField) {
    write(QStringLiteral("O_EGEN.INS"),
          "#FORMAT ;\nINFORMAT: MIF\n#KARTA ;\nskapa_karta: N N  BASKAT: %1%  FILVAL: %3%  OKAND: 'x y'\n"
          "#INKORNING ;\nRENSA_BASFIL: N  INKAT: '%1%'\nIMPORT: '0101; P L Y T ; a.mif'\nSTARTDIREKT:");
    edit(QStringLiteral("O_EGEN.INS"), [&](TfmCmdGrund& editor) {
        auto& list = in<TFrameLista>(editor, "FrameLstInkor");
        list.DrawGrid1->selectRow(0);
        inWindow([&](QDialog& dialog) {
            in<QLineEdit>(dialog, "EditInFil").setText(QStringLiteral("/data/kartor/b.mif"));
            in<QLineEdit>(dialog, "EditDelblad").setText(QStringLiteral("99"));
            EXPECT_FALSE(in<QPushButton>(dialog, "BitBtnOk").isEnabled());
            in<QAbstractButton>(dialog, "CheckBoxNyttDelblad").click();
            in<QPushButton>(dialog, "BitBtnOk").click();
        });
        list.ButtonEdit->click();
        EXPECT_EQ(in<QComboBox>(editor, "ComboBoxInMapp").currentText(), QStringLiteral("/data/kartor"));
        choose(in<QComboBox>(editor, "RadioGroupDelblad"), QStringLiteral("Fast"));
        editor.ButtonSpara->click();
    });
    EXPECT_EQ(file(QStringLiteral("O_EGEN.INS")).join(u'\n').toStdString(),
              "#FORMAT ;\nINFORMAT: MIF\n#KARTA ;\nskapa_karta: N N  BASKAT: %1%  FILVAL: 0101  OKAND: 'x y'\n"
              "#INKORNING ;\nRENSA_BASFIL: N  INKAT: '/data/kartor'\nIMPORT: ';P L Y T ;b.mif'\nSTARTDIREKT:");
}

TEST_F(ExchangeEditor, AnExportIsPutTogetherSavedAndRunInItsWindow) {
    add_exchange_runs();
    ExportRun run({}, {});
    ASSERT_TRUE(run.prepare());
    RunWindow window(run, true);
    window.show();
    auto& start = in<QPushButton>(window, "ButtonStarta");
    in<QLineEdit>(window, "EditUrval").setText(QStringLiteral("x"));
    EXPECT_FALSE(start.isEnabled());
    EXPECT_EQ(in<QLabel>(window, "LabelSaknas").text(), QStringLiteral("Saknas: Urval"));
    in<QLineEdit>(window, "EditUrval").setText(QStringLiteral("Y"));
    in<QLineEdit>(window, "EditFilnamn").setText(QStringLiteral("ytor"));
    inWindow([&](QDialog& editor) { // the format is chosen in the sections' editor
        choose(in<QComboBox>(editor, "ComboBoxFormat"), QStringLiteral("V/G-KART"));
        picture(editor, QStringLiteral("TFormExpoIns"));
        in<QPushButton>(editor, "BitBtnOk").click();
    });
    in<QToolButton>(window, "ButtonFormat").click();
    EXPECT_EQ(in<QComboBox>(window, "ComboBoxFormat").currentText(), QStringLiteral("V/G-KART"));
    inWindow([](QDialog& selection) { in<QPushButton>(selection, "BitBtnOk").click(); });
    in<QToolButton>(window, "ButtonSelekt").click();
    EXPECT_EQ(in<QComboBox>(window, "ComboBoxEnkelSelekt").currentText(), QStringLiteral("<Senaste angivna>"));
    picture(window, QStringLiteral("TFormExport"));
    in<QTabWidget>(window, "PageControlExport").setCurrentIndex(1);
    picture(window, QStringLiteral("TFormExport2"));
    said_.answer(Answer::Yes);
    start.click();
    const QString result = in<QPlainTextEdit>(window, "MemoResultat").toPlainText();
    EXPECT_TRUE(result.contains(QStringLiteral("Format:  V/G-KART"))) << result.toStdString();
    EXPECT_FALSE(result.contains(QStringLiteral("FEL: "))) << result.toStdString();
    const QString made = Paths::resolve(run.job().folder) + QStringLiteral("/ytor.riv");
    const auto first = Files::readAll(made);
    ASSERT_TRUE(first) << result.toStdString();

    // The same as a settings file, started without a window.
    const QString settings = runWindowsOf('E')->page(run)->settings().join(u'\n');
    write(QStringLiteral("E_SAMMA.INS"),
          QString(settings).replace(QStringLiteral("STARTMENY:"), QStringLiteral("STARTDIREKT:")).toUtf8().constData());
    QFile::remove(made);
    ExportRun again(QStringLiteral("R SAMMA"), {});
    ASSERT_TRUE(again.prepare());
    again.execute();
    EXPECT_EQ(Files::readAll(made), first) << settings.toStdString();
}

TEST_F(ExchangeEditor, OutputsAndSectionsMayComeFromFilesOfTheirOwn) {
    add_exchange_runs();
    write(QStringLiteral("EuLISTA.INS"), "#UTKORNING ;\nEXPORT: ';Y;ytor'  EXPORT: ';L;linjer'\nSTARTMENY:");
    write(QStringLiteral("EfKF.INS"), "#FORMAT ;\nUTFORMAT: KF");
    ExportRun run({}, {});
    ASSERT_TRUE(run.prepare());
    const auto page = runWindowsOf('E')->page(run);
    in<QCheckBox>(*page, "CheckBoxEgenDefinierade").click();
    EXPECT_TRUE(in<QLineEdit>(*page, "EditUrval").isHidden());
    choose(in<QComboBox>(*page, "ComboBoxFormat"), QStringLiteral("R KF"));
    page->take();
    EXPECT_EQ(run.job().outputs, (QStringList{QStringLiteral(";Y;ytor"), QStringLiteral(";L;linjer")}));
    EXPECT_EQ(run.job().format->word, QStringLiteral("KF"));
    const QString saved = page->settings().join(u'\n');
    EXPECT_TRUE(saved.startsWith(QStringLiteral("#FORMAT ;#R KF\n"))) << saved.toStdString();
    EXPECT_TRUE(saved.endsWith(QStringLiteral("#UTKORNING ;#R LISTA\n"))) << saved.toStdString();

    write(QStringLiteral("E_LANK.INS"),
          qPrintable(
              QString(saved).replace(QStringLiteral("#UTKORNING"), QStringLiteral("LOGFIL: 'UT.LOG'\n#UTKORNING"))));
    ExportRun again(QStringLiteral("R LANK"), {});
    ASSERT_TRUE(again.prepare());
    again.execute(); // to its menu, where nobody is
    const auto linked = runWindowsOf('E')->page(again);
    EXPECT_TRUE(in<QCheckBox>(*linked, "CheckBoxEgenDefinierade").isChecked());
    EXPECT_EQ(in<QComboBox>(*linked, "ComboBoxFormat").currentText(), QStringLiteral("R KF"));
    EXPECT_TRUE(linked->settings().join(u'\n').contains(QStringLiteral("LOGFIL: 'UT.LOG'")));
}

TEST_F(ExchangeEditor, AFormatOfOneKindSaysSoBeforeTheStart) {
    add_exchange_runs();
    ExportRun run({}, {});
    ASSERT_TRUE(run.prepare());
    run.job().format = mapFormat(u"SHAPE");
    RunWindow window(run, true);
    in<QLineEdit>(window, "EditUrval").setText(QStringLiteral("L Y"));
    EXPECT_EQ(in<QLabel>(window, "LabelSaknas").text(), QStringLiteral("Saknas: Urval: formatet tar bara en manértyp"));
    in<QLineEdit>(window, "EditUrval").setText(QStringLiteral("L"));
    EXPECT_TRUE(in<QPushButton>(window, "ButtonStarta").isEnabled());
}

TEST_F(ExchangeEditor, AnImportIsCheckedWithoutTouchingTheMap) {
    add_exchange_runs();
    const QString input = home_->filePath(QStringLiteral("in.mif"));
    ASSERT_TRUE(Files::writeAll(input, "Version 300\nColumns 1\n  A Char(9)\nData\nPoint 1355000 6205000\n"));
    ImportRun run({}, {});
    ASSERT_TRUE(run.prepare());
    RunWindow window(run, true);
    window.show();
    auto& check = in<QPushButton>(window, "ButtonKollaInlasningen");
    in<QLineEdit>(window, "EditFilnamn").setText(QStringLiteral("finns inte.mif"));
    EXPECT_FALSE(check.isEnabled());
    EXPECT_EQ(in<QLabel>(window, "LabelSaknas").text(), QStringLiteral("Saknas: \"finns inte.mif\" Fil saknas!"));
    inWindow([&](QDialog& editor) {
        choose(in<QComboBox>(editor, "ComboBoxFormat"), QStringLiteral("MIF (MapInfo)"));
        in<QPushButton>(editor, "BitBtnOk").click();
    });
    in<QToolButton>(window, "ButtonFormat").click();
    in<QLineEdit>(window, "EditInMapp").setText(home_->path());
    in<QLineEdit>(window, "EditFilnamn").setText(QStringLiteral("in.mif"));
    picture(window, QStringLiteral("TFormImport"));
    in<QTabWidget>(window, "PageControlImport").setCurrentIndex(1);
    in<QCheckBox>(window, "CheckBoxSkapaKarta").click();
    picture(window, QStringLiteral("TFormImport2"));
    in<QCheckBox>(window, "CheckBoxSkapaKarta").click();
    const QString sheet = ProjUtil::SheetFileName(RivData::map().row, RivData::map().column);
    const auto before = Files::readAll(Paths::resolve(sheet));
    ASSERT_TRUE(check.isEnabled());
    check.click();
    const QString result = in<QPlainTextEdit>(window, "MemoResultat").toPlainText();
    EXPECT_TRUE(result.startsWith(QStringLiteral("===============KOLL INLÄSNINGEN"))) << result.toStdString();
    EXPECT_TRUE(result.contains(QStringLiteral("Filen innehöll 1 koordinater"))) << result.toStdString();
    EXPECT_EQ(Files::readAll(Paths::resolve(sheet)), before);
}

TEST_F(ExchangeEditor, TheDeliveredImportTakesAShapefileAndCanBeTakenBack) {
    add_exchange_runs();
    ExportRun out({}, {});
    ASSERT_TRUE(out.prepare());
    out.job().format = mapFormat(u"SHAPE");
    out.job().folder = home_->path();
    out.job().outputs = {QStringLiteral(";L;linjer")};
    out.startOnce();

    ImportRun run(QStringLiteral("R IMPORT"), {});
    ASSERT_TRUE(run.prepare());
    run.execute(); // to its menu, where nobody is
    RunWindow window(run, true);
    window.show();
    EXPECT_EQ(in<QLineEdit>(window, "EditUrval").text(), QStringLiteral("L"));
    in<QLineEdit>(window, "EditInMapp").setText(home_->path());
    in<QLineEdit>(window, "EditFilnamn").setText(QStringLiteral("linjer.shp"));
    const QString sheet = Paths::resolve(ProjUtil::SheetFileName(RivData::map().row, RivData::map().column));
    const auto before = Files::readAll(sheet);
    said_.answer(Answer::Yes);
    in<QPushButton>(window, "ButtonStarta").click();
    EXPECT_NE(Files::readAll(sheet), before) << in<QPlainTextEdit>(window, "MemoResultat").toPlainText().toStdString();
    said_.answer(Answer::Yes);
    in<QPushButton>(window, "ButtonAngraKorning").click();
    EXPECT_EQ(Files::readAll(sheet), before);
}

TEST_F(ExchangeEditor, HelpButtonsHaveTheirPages) {
    for (const char* topic : {"Export_meny", "Import_meny", "Export_inst_llningsfil", "Import_inst_llningsfil"})
        EXPECT_TRUE(QFile::exists(home_->filePath(QStringLiteral("Rivy/%1.html").arg(QLatin1String(topic))))) << topic;
}
