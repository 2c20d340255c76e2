#include "rapskriv/run/Locations.h"

#include "common/CodeLists.h"
#include "common/records/Fast.h"
#include "kvstod2/registers/Renumbering.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/valuation/data/MVData.h"
#include "platform/base/Ini.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rapskriv/run/HistorySettings.h"
#include "rapskriv/run/PrintRun.h"

#include <algorithm>

namespace {

// ---- parts of several reports --------------------------------------------------------------------------------------

// The register of free texts to print from. Where the plain ones can't be made, as in a folder that is only read, the
// formatted ones serve.
QString PrepareFritext(PrintRun& run) {
    const QString formatted = QStringLiteral("FRITEXT.BTR"), plain = QStringLiteral("PLAINTXT.BTR");
    const QString folder = FastighetsFil({}, run.project());
    if (run.choices.keepFormat) {
        Log(QStringLiteral("PrepareFritext(\"%1\") -- KeepRTF --> No Action").arg(folder));
        return formatted;
    }
    int result = -1;
    try {
        result = Renumbering::copyPlainTexts(Paths::join(folder, formatted), Paths::join(folder, plain));
    } catch (const RegisterError& error) {
        Log(error.text());
    }
    Log(QStringLiteral("PrepareFritext(\"%1\") -- result: %2").arg(folder).arg(result));
    return result >= 0 ? plain : formatted;
}

void SetLogtypeLocation(PrintRun& run, int section) {
    Log(QStringLiteral("SetLogtypeLocation(%1, 0)").arg(section));
    PrintJob* sub = run.OpenSectionSubreport(run.job, section);
    run.SetTableLocation(sub, 0, Paths::join(HelpregDir(), QStringLiteral("REDUVUZO.MDB")));
    if (const LogoTable::Company* company = run.words().logos.current())
        run.SetFormula(sub, QStringLiteral("Log_Key"), company->key1);
}

// A subreport over the property's own row.
void property(PrintRun& run, int section) {
    PrintJob* sub = run.OpenSectionSubreport(run.job, section);
    run.SetFastLocation(sub, 0);
    run.SetYearFormula(sub);
}

void freeTexts(PrintRun& run, std::initializer_list<int> sections) {
    const QString file = PrepareFritext(run);
    for (const int section : sections)
        run.SetPropertyTableLocation(run.OpenSectionSubreport(run.job, section), 0, file);
}

void SetStandardSelectionFormula(PrintRun& run, const QString& condition) {
    const Fast& fast = run.property();
    run.SetFormula(run.job, QStringLiteral("Prior"), bool(fast.PRIORITET));
    run.SetFormula(run.job, QStringLiteral("Avd_Typ"), int(fast.AVTTYP));
    run.SetFormula(run.job, QStringLiteral("Kod_System"), int(fast.KODSYSTEM));
    run.SetFormula(run.job, QStringLiteral("Print_Flagg"), run.words().flags.text());
    run.SetFormula(run.job, QStringLiteral("Multi_Plan"), int(fast.MULTIPLAN));
    run.SetFormula(run.job, QStringLiteral("TSL_ANDEL"), bool(fast.ANDELAR));
    QString terms = condition;
    if (run.choices.currentSelection)
        terms = AddSelectionTerm(terms, QStringLiteral("{OMNUMRERING.AVDNR1} > \"             0\""));
    if (run.choices.natureOnly)
        terms = AddSelectionTerm(terms, QStringLiteral("{AVD.MALKLASS} in 3 to 4"));
    run.SetSelectionFormula(run.job, terms);
}

void standTables(PrintRun& run) {
    run.SetAvdLocation(run.job, 0);
    run.SetTableLocation(run.job, 1, run.words().registerFile(QStringLiteral("OMNUMRERING")));
}

QString listTitle(const PrintRun& run) {
    return run.choices.natureOnly ? QStringLiteral("Bestånd med höga naturvärden")
                                  : QStringLiteral("Beståndsbeskrivning");
}

// ---- the reports ---------------------------------------------------------------------------------------------------

void SetLocationStandList(PrintRun& run) {
    standTables(run);
    const PrintChoices& choices = run.choices;
    const auto variables = [&run](const QString& kind, const PrintChoices::Measures& shown) {
        run.SetFormula(run.job, kind + QStringLiteral("Variables_diam"), int(shown.diam));
        run.SetFormula(run.job, kind + QStringLiteral("Variables_hojd"), int(shown.hojd));
        run.SetFormula(run.job, kind + QStringLiteral("Variables_gyta"), int(shown.gyta));
        run.SetFormula(run.job, kind + QStringLiteral("Variables_stam"), int(shown.stam));
    };
    run.SetFormula(run.job, QStringLiteral("TreeVariables"), int(choices.bySpecies));
    variables(QStringLiteral("Tree"), choices.species);
    variables(QStringLiteral("Stand"), choices.stand);
    run.SetYearFormula(run.job);
    run.SetJobTitle(listTitle(run));
    SetStandardSelectionFormula(run, {});
    SetLogtypeLocation(run, 1);
    freeTexts(run, {2, 5, 6, 7, 8});
    PrintJob* history = run.OpenSectionSubreport(run.job, 9);
    run.SetPropertyTableLocation(history, 0, QStringLiteral("HISTORIK.BTR"));
    run.SetFastLocation(history, 1);
    run.AddYearSelection(history);
    property(run, 14);
}

void codeList(PrintRun& run, CodeRegister number, const QString& title) {
    run.SetTableLocation(run.job, 0, run.HelpregPath(number));
    run.SetFormula(run.job, QStringLiteral("Kod_System"), int(run.property().KODSYSTEM));
    run.SetJobTitle(title);
}
void SetLocationBeskrivningskoder(PrintRun& run) {
    codeList(run, CodeRegister::BESKRIV, QStringLiteral("Beskrivningskoder"));
}
void SetLocationAtgardskoder(PrintRun& run) {
    codeList(run, CodeRegister::KVCUT, QStringLiteral("Åtgärdskoder"));
}

void SetLocationPlannedMeasures(PrintRun& run) {
    standTables(run);
    run.SetYearFormula(run.job);
    SetLogtypeLocation(run, 1);
    property(run, 8);
    SetStandardSelectionFormula(run, QStringLiteral("{AVD.PRI1} <> 0.0"));
}

void SetLocationBudget(PrintRun& run) {
    run.SetPropertyTableLocation(run.job, 0, QStringLiteral("RESULTAT.BTR"));
    SetLogtypeLocation(run, 1);
    run.SetFormula(run.job, QStringLiteral("Print_Flagg"), run.words().flags.text());
    run.SetPropertyTableLocation(run.OpenSectionSubreport(run.job, 35), 0, QStringLiteral("BPOSTER2.DBF"));
    property(run, 37);
}

void SetLocationValue(PrintRun& run) {
    ValuationParts parts;
    if (!run.questions.valuation(parts)) {
        run.cancelled = true;
        return;
    }
    const QString values = QStringLiteral("resvarde.btr"), parameters = QStringLiteral("mvparams.btr");
    run.SetPropertyTableLocation(run.job, 0, values);
    run.SetPropertyTableLocation(run.job, 1, parameters);
    const std::pair<int, bool> sections[] = {{6, parts.comments},
                                             {7, parts.species},
                                             {8, parts.period},
                                             {9, parts.periodSpecies},
                                             {10, parts.periodSpeciesChart},
                                             {11, parts.cuttings},
                                             {12, parts.cuttingsChart},
                                             {13, parts.assortments},
                                             {15, parts.assortmentsChart},
                                             {16, parts.resources},
                                             {17, parts.resourcesChart},
                                             {18, parts.stands}};
    for (const auto& [section, shown] : sections)
        if (!shown)
            run.job->showSection(section, false);
    for (const int section : {6, 7, 8, 9, 10, 11, 12, 13, 15, 16, 17, 18}) {
        PrintJob* sub = run.OpenSectionSubreport(run.job, section);
        run.SetFormula(sub, QStringLiteral("FASTYEAR"), run.words().valuation().yearOr(run.project().year));
        run.SetPropertyTableLocation(sub, 0, section == 6 ? parameters : values);
    }
    for (const int section : {2, 19, 5})
        property(run, section);
    run.SetPropertyTableLocation(run.OpenSubreport(run.job, 5, 1), 0, parameters);
    run.SetJobTitle(QStringLiteral("Värdering"));
}

void SetLocationSkotselmall(PrintRun& run) {
    run.SetTableLocation(run.job, 0, SkotselmallPath(run.project()));
    run.SetTableLocation(run.job, 1, run.HelpregPath(CodeRegister::KVCUT));
    run.SetTableLocation(run.job, 2, run.HelpregPath(CodeRegister::TREESLAG));
    run.SetPropertyTableLocation(run.job, 3, QStringLiteral("MVPARAMS.BTR"));
    run.SetJobTitle(QStringLiteral("Värdesberäkning"));
}

void SetLocationSimpleList(PrintRun& run) {
    standTables(run);
    run.SetJobTitle(listTitle(run));
    run.SetYearFormula(run.job);
    SetStandardSelectionFormula(run, {});
    freeTexts(run, {2});
    SetLogtypeLocation(run, 1);
    property(run, 8);
}

void SetLocationPrislista(PrintRun& run) {
    run.SetTableLocation(run.job, 0, run.HelpregPath(CodeRegister::SORTIM));
    run.SetTableLocation(run.job, 1, run.HelpregPath(CodeRegister::LANDUSE));
    run.SetJobTitle(QStringLiteral("Prislista"));
}

void SetLocationAgoslag(PrintRun& run) {
    run.SetTableLocation(run.job, 0, run.HelpregPath(CodeRegister::LANDUSE));
    run.SetJobTitle(QStringLiteral("Ägoslagslista"));
}

void SetLocationFelrapport(PrintRun& run) {
    run.SetPropertyTableLocation(run.job, 0, QStringLiteral("fellog.btr"));
    run.SetFormula(run.job, QStringLiteral("AVTTYP"), int(run.property().AVTTYP));
    property(run, 4);
}

void SetLocationKommentarNaturvardProduktionTomSida(PrintRun& run) {
    Log(QStringLiteral("SetLocationKommentarNaturvardProduktionTomSida ENTER"));
    const QString file = PrepareFritext(run);
    Log(QStringLiteral("SetLocationKommentarNaturvardProduktionTomSida Fritextfilnamn: ") + file);
    run.SetPropertyTableLocation(run.job, 0, file);
    run.SetFastLocation(run.job, 1);
    SetLogtypeLocation(run, 1);
    run.SetYearFormula(run.job);
    Log(QStringLiteral("SetLocationKommentarNaturvardProduktionTomSida EXIT"));
}

void SetLocationBudgetList(PrintRun& run) {
    standTables(run);
    SetStandardSelectionFormula(run, {});
    SetLogtypeLocation(run, 1);
    property(run, 14);
}

void SetLocationDbfTest(PrintRun& run) {
    run.SetPropertyTableLocation(run.job, 0, QStringLiteral("BPOSTER2.DBF"));
}

void SetLocationStandDevelopment(PrintRun& run) {
    run.SetPropertyTableLocation(run.job, 0, QStringLiteral("resvarde.btr"));
    property(run, 5);
}

void SetLocationHistorik(PrintRun& run) {
    const int classes = int(CodeLists::CuttingClasses().size());
    HistoryChoice choice = LoadHistorikSettings(classes, run.words().year());
    if (!run.questions.history(choice)) {
        run.cancelled = true;
        return;
    }
    const QString chosen = SaveHistorikSettings(choice, classes);
    run.SetPropertyTableLocation(run.job, 0, QStringLiteral("HISTORIK.BTR"));
    run.SetTableLocation(run.job, 1, run.HelpregPath(CodeRegister::KVCUT));
    run.SetYearFormula(run.job);
    run.SetFormula(run.job, QStringLiteral("Kod_System"), int(run.property().KODSYSTEM));
    run.SetFormula(run.job, QStringLiteral("AVT_TYP"), int(run.property().AVTTYP));
    run.SetFormula(run.job, QStringLiteral("CUT_FROM"), choice.from.toString(Qt::ISODate));
    run.SetFormula(run.job, QStringLiteral("CUT_TO"), choice.to.toString(Qt::ISODate));
    run.SetFormula(run.job, QStringLiteral("CUT_CLASS"), chosen);
    property(run, 9);
}

} // namespace

const std::vector<ReportLocation>& reportLocations() {
    static const std::vector<ReportLocation> all{
        {u"Beståndslista (LA4).rpt", 0, true, SetLocationStandList},
        {u"Beskrivningskoder.rpt", 1, false, SetLocationBeskrivningskoder},
        {u"Åtgärdskoder.rpt", 2, false, SetLocationAtgardskoder},
        {u"Planerade åtgärder (LA4).rpt", 3, true, SetLocationPlannedMeasures},
        {u"KVBudget.rpt", 4, false, SetLocationBudget},
        {u"KVValue.rpt", 5, false, SetLocationValue},
        {u"Skötselmall.rpt", 6, false, SetLocationSkotselmall},
        {u"Enkel lista (SA4).rpt", 7, false, SetLocationSimpleList},
        {u"Enkeltestlogotype.rpt", 8, false, SetLocationSimpleList},
        {u"Enkel lista (LA4).rpt", 9, true, SetLocationStandList},
        {u"Prislista.rpt", 10, false, SetLocationPrislista},
        {u"Ägoslagslista.rpt", 11, false, SetLocationAgoslag},
        {u"Beståndsvis Felrapport.rpt", 12, false, SetLocationFelrapport},
        {u"Kommentar till Fastigheten.rpt", 13, false, SetLocationKommentarNaturvardProduktionTomSida},
        {u"Naturvårdsmål.rpt", 13, false, SetLocationKommentarNaturvardProduktionTomSida},
        {u"Produktionsmål.rpt", 13, false, SetLocationKommentarNaturvardProduktionTomSida},
        {u"Budget lista (LA4).rpt", 14, true, SetLocationBudgetList},
        {u"Test_DBF.rpt", 15, true, SetLocationDbfTest},
        {u"MV Beståndsutveckling.rpt", 16, false, SetLocationStandDevelopment},
        {u"Tom Sida.rpt", 13, false, SetLocationKommentarNaturvardProduktionTomSida},
        {u"Innehållsförteckning.rpt", 13, false, SetLocationKommentarNaturvardProduktionTomSida},
        {u"Historik.rpt", 17, false, SetLocationHistorik}};
    return all;
}

void SetLocation(PrintRun& run, const QString& report) {
    Log(QStringLiteral("SetLocation(%1)").arg(report));
    int row = 0;
    for (const ReportLocation& location : reportLocations()) {
        const QString name = QString::fromUtf16(location.file);
        Log(QStringLiteral("%1 %2 \"%3\"").arg(++row).arg(location.code).arg(name));
        if (!Text::sameText(name, report))
            continue;
        Log(QStringLiteral("InitReport(%1)").arg(location.code));
        run.job->setLandscape(location.landscape);
        location.locate(run);
        return;
    }
    const CIni ini(Paths::join(Paths::programFolder(), QStringLiteral("KVISTRAMA.INI")));
    const QString telephone = ini.value(QStringLiteral("PrintReport"), QStringLiteral("Telefon"));
    ShowError(QStringLiteral("Internt fel(#0009.1)!\nOväntad rapport för SetLocation(\"%1\")!\n"
                             "Vänligen kontakta Kvistrama, %2, ange felkod 0009:1, värde %1.")
                  .arg(report, telephone));
}

void SetLocationMain(PrintRun& run) {
    Log(QStringLiteral("SetLocationMain"));
    PrintJob* job = run.job;
    job->setLandscape(false);
    run.SetFastLocation(job, 0);
    run.SetTableLocation(job, 1, run.HelpregPath(CodeRegister::COUNTY));
    run.SetPropertyTableLocation(job, 2, QStringLiteral("RESULTAT.btr"));
    SetLogtypeLocation(run, 1);
    SetLogtypeLocation(run, 6);
    const bool propertyPage = run.words().flags.is(1);
    const struct {
        int section;
        bool shown;
        const char* refusal;
    } pages[] = {{2, propertyPage, "Kan inte hämta information i section GH1a"},
                 {3, false, "Kan inte sätta sidfoten i section GH1b"},
                 {19, propertyPage, "Kan inte sätta sidfoten i section b"},
                 {20, false, "Kan inte sätta sidfoten i section c"}};
    for (const auto& [section, shown, refusal] : pages)
        if (!job->showSection(section, shown))
            ShowWarning(QString::fromUtf8(refusal));
    run.SetSelectionFormula(job, QStringLiteral("{FAST.YEAR} = %1").arg(run.words().year()));
    for (int section = 7; section <= 17; ++section)
        run.SetPropertyTableLocation(run.OpenSectionSubreport(job, section), 0, QStringLiteral("RESULTAT.btr"));
    Log(QStringLiteral("SetLocationMain.Done"));
}

QString AddSelectionTerm(const QString& terms, const QString& term) {
    return terms.isEmpty() || term.isEmpty() ? terms + term : terms + QStringLiteral(" and ") + term;
}

QString SkotselmallPath(const TActProjPara& project) {
    const QStringList folders{FastighetsFil({}, project), project.projectFolder, project.programFolder};
    MVData::SetPaths(project.programFolder, project.projectFolder, folders[0]);
    for (const QString& folder : folders) { // the choice for this property goes first
        const CIni files(Paths::join(folder, QStringLiteral("mvfiler.ini")));
        const QString chosen = MVData::fileIn(files, QStringLiteral("Skötselmall"));
        if (!chosen.isEmpty() && Paths::fileExists(chosen))
            return chosen;
    }
    const QString own = Paths::join(project.projectFolder, QStringLiteral("helpreg"));
    const QString standard =
        Paths::findInFolders(QStringLiteral("default.sm"), QStringList{own, HelpregDir()} + folders);
    return standard.isEmpty() ? Paths::join(own, QStringLiteral("value.sm")) : standard;
}
