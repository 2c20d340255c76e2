// The editor of plot settings files, worked in as a person would.
#include "maplib/dialogs/settings/GrundIns.h"
#include "rivycmd/cmd/window/KeysPage.h"
#include "rivycmd/plot/PlotKomm.h"
#include "rivycmd/plot/windows/PlotFIns.h"
#include "tests/rivycmd/SettingsEditor.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>

namespace {

class PlotEditor : public SettingsEditor {
protected:
    static QString edit(const QString& spec, const std::function<void(TfmCmdGrund&)>& work) {
        return SettingsEditor::edit(PlotFIns::EditSettingsFile, spec, work);
    }
};

} // namespace

TEST_F(PlotEditor, DeliveredFilesSaveAsTheyWereButForWhatIsChanged) {
    for (const QString& name : QDir(path({})).entryList({QStringLiteral("P_*.INS")})) {
        const QStringList before = file(name);
        edit(QStringLiteral("R ") + name.mid(2).chopped(4), [&](TfmCmdGrund& editor) {
            EXPECT_EQ(editor.text().lines(), before) << name.toStdString();
            EXPECT_TRUE(editor.LabelEjRatt->isHidden()) << name.toStdString();
            for (int i = 1; i < editor.PageControl1->count(); ++i) {
                editor.PageControl1->setCurrentIndex(i);
                QCoreApplication::processEvents();
                picture(editor, name + QString::number(i));
            }
            auto& own = *editor.findChild<QLineEdit*>(QStringLiteral("EditUtkörningNotering"));
            own.setText(QStringLiteral("min"));
            Q_EMIT own.textEdited({});
            editor.ButtonSpara->click();
        });
        const SettingsText old('P', before), now('P', file(name));
        ASSERT_EQ(now.sections.size(), old.sections.size());
        for (std::size_t i = 0; i < old.sections.size(); ++i)
            EXPECT_EQ(now.sections[i].text() == old.sections[i].text(), old.sections[i].letter != 'u') << i;
    }
    EXPECT_EQ(said_.said(), QStringList());
}

TEST_F(PlotEditor, WhatThePageCannotShowStaysInTheFile) {
    const struct {
        char section;
        const char *lines, *again;
    } cases[] = {
        // Macros, also for numbers; what is switched off keeps its values.
        {'l', "Rubrik: '%BASKAT% %2%' Ram: N2.5 %3% 5 07A0 J 12",
         "Rubrik: '%BASKAT% %2%'  Passmarke: N\nRam: N2.5 %3% 5 0:70:100:0 J 12\nRamKoord: N3 25:70:100:0\n"
         "Kryss: N10 1000 N"},
        {'k', "BASKAT: %3%  FILVAL: '%2%' Skala: %4%", "BASKAT: %1%  FILVAL: %2%  Skala: %4%  ManerFil: -"},
        {'k', "BASKAT: 'Norra'  FILVAL: '0101' ManerSkala: 1 2 3",
         "BASKAT: 'Norra'  FILVAL: '0101'  ManerSkala: 1.00 2.00 3.00  ManerFil: -"},
        {'o', "FontNamn: 2FK 'Egen-Fet' FontNamn: 0 'Noll'",
         "RENSA_FONTNAMN:  FontNamn: 0    'Noll'  FontNamn: 2FK  'Egen-Fet'  Bokstav: N"},
        {'k', "Rubrik: 'öppen\nSkala: 5000",
         "BASKAT: %ACTBASKAT%  FILVAL: %ACTFILVAL%  Skala: 5000  ManerFil: -\n"
         "Rubrik: 'öppen'"},
        // Keys without a field, and one that only a macro gives.
        {'u', "KapRekt: E 'Norra' Copies: 3 TillFil: %2% 'x' INTERAKTIVT: STARTDIREKT:",
         "KapRekt: E 'Norra'  ViaPlotlog: N -\nCopies: 3  TillFil: %2% 'x'\nINTERAKTIVT: STARTDIREKT: "},
    };
    for (const auto& [section, lines, again] : cases) {
        JobPage<AnvParaType> page(PlotKomm::Keys(), section, AnvParaType());
        if (section == 'u')
            page.addStart();
        page.setLines(QString::fromUtf8(lines).split(u'\n'));
        EXPECT_EQ(page.lines().join(u'\n').trimmed(), QString::fromUtf8(again).trimmed());
    }
}

TEST_F(PlotEditor, AFaultShowsAtItsFieldAndOnlyWhereItCounts) {
    write(QStringLiteral("P_EGEN.INS"),
          QStringLiteral("#LAYOUT ;\nRam: 0 0.1 7 000A N 10\n#UTKORNING ;\nTillFil: N -"));
    edit(QStringLiteral("R EGEN"), [&](TfmCmdGrund& editor) {
        const auto colour = [&] {
            for (QLineEdit* edit : editor.findChildren<QLineEdit*>())
                if (edit->text() == QLatin1String("000A") || edit->text() == QLatin1String("0x9"))
                    return edit;
            return static_cast<QLineEdit*>(nullptr);
        };
        ASSERT_TRUE(colour());
        colour()->setText(QStringLiteral("0x9"));
        Q_EMIT colour()->textEdited({});
        EXPECT_FALSE(colour()->toolTip().isEmpty());
        EXPECT_FALSE(editor.ButtonSpara->isEnabled());
        for (QCheckBox* box : editor.findChildren<QCheckBox*>())
            if (box->text() == QLatin1String("Med ram"))
                box->click();
        EXPECT_FALSE(colour()->isEnabled());
        EXPECT_TRUE(editor.ButtonSpara->isEnabled());
        said_.answer(Answer::No);
    });
}
