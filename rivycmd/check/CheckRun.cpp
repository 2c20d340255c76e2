#include "rivycmd/check/CheckRun.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/FileError.h"
#include "platform/base/Paths.h"
#include "rivycmd/check/AdvancedSelection.h"
#include "rivycmd/check/CheckMap.h"
#include "rivycmd/cmd/OpenSheet.h"
#include "rivycmd/cmd/SectionLines.h"

using KommTolk::ReportError;

namespace {

const QString separator = QStringLiteral(" ; ");

} // namespace

void KontFrm::RunCheck(const QString& spec, const QStringList& arguments) {
    CheckRun run(spec, arguments);
    if (run.prepare())
        run.execute();
}

CheckRun::CheckRun(const QString& spec, const QStringList& arguments)
    : Run('K', spec, arguments),
      lastFunction_(KontHant::Functions().front().title() + separator + QStringLiteral("Nej")) {}

CheckRun::~CheckRun() = default;

bool CheckRun::prepare() {
    return findMap(settings_.sheets);
}

// ---- the settings file ----

void CheckRun::section(char letter, const QString& link) {
    if (letter == 'f')
        settings_.functionList = link;
}

SettingsHooks::Value CheckRun::value(const QString& key, const QString& value, int number) {
    if (const auto made = mapKeys_.value(key, value, number))
        return *made;
    if (key == QLatin1String("BASKAT"))
        return {.ok = KommTolk::LoadBaseMap()};
    if (key == QLatin1String("FILVAL"))
        return {.ok = readSheets(value, settings_.sheets)};
    if (key == QLatin1String("SELEKT"))
        return selection(value, number);
    if (KontHant::IsFunctionName(key)) {
        settings_.functions += key + separator + value;
        return {};
    }
    return {.ok = false};
}

// "E -" every code, "E R" as the drawing program has left them, "E 'P VÄGAR'" a selection, "A 'P STÄDA'" one for each
// function.
SettingsHooks::Value CheckRun::selection(const QString& value, int number) {
    if (number == 1) {
        settings_.simpleSelection = value != QLatin1String("A");
        return {.ok = true, .wantsMore = true};
    }
    settings_.selectionFile.clear();
    if (settings_.simpleSelection && value.size() == 1) {
        settings_.codes = value == QLatin1String("-") ? CheckSettings::All : CheckSettings::AsLeft;
        return {};
    }
    settings_.codes = CheckSettings::File;
    settings_.selectionFile = KommTolk::SpecInTree(value);
    return {};
}

void CheckRun::start(bool startNow, bool showWindow) {
    Run::start(startNow, showWindow);
    if (startNow)
        settings_.functions.clear();
}

QStringList CheckRun::description() const {
    QStringList lines{QStringLiteral("Karta: ") + ProjUtil::ActiveProject().mapName,
                      QStringLiteral("Delblad: ") + sheetsText(settings_.sheets),
                      selectionText(),
                      {}};
    return lines + settings_.functions;
}

QStringList CheckRun::settingsLines() const {
    SectionLines map(QStringLiteral("#KARTA ;"));
    map.add(QStringLiteral("BASKAT: %ACTBASKAT%"));
    map.add(RivUrval::SelectionText(settings_.sheets));
    const QString file = CmdUtils::QuoteValue(settings_.selectionFile);
    map.add(QStringLiteral("SELEKT: ") + (!settings_.simpleSelection                 ? QStringLiteral("A ") + file
                                          : settings_.codes == CheckSettings::File   ? QStringLiteral("E ") + file
                                          : settings_.codes == CheckSettings::AsLeft ? QStringLiteral("E R")
                                                                                     : QStringLiteral("E -")));
    const bool linked = !settings_.functionList.isEmpty();
    SectionLines functions(QStringLiteral("#FUNKTIONER ;") + (linked ? u'#' + settings_.functionList : QString()));
    for (const QString& line : settings_.functions)
        if (const auto [name, parameters] = UbeUtils::SplitValueComment(line); !linked)
            functions.add(name + QStringLiteral(": '") + parameters + u'\'');
    functions.add(QStringLiteral("STARTMENY: "));
    return map.lines() + functions.lines();
}

const CheckFunction* CheckRun::functionOf(const QString& line) {
    const auto [name, parameters] = UbeUtils::SplitValueComment(line);
    const CheckFunction* function = KontHant::FindFunction(name);
    return function && KontKomm::ParseParameters(*function, parameters, para_) ? function : nullptr;
}

// ---- the run ----

QString CheckRun::selectionText() const {
    if (!settings_.simpleSelection)
        return QStringLiteral("Avancerad selektering: ") + settings_.selectionFile;
    static const QStringList kinds{QStringLiteral("<Ingen selektering>"), QStringLiteral("<Enligt rita programmet>")};
    return QStringLiteral("Selektering: ") + kinds.value(settings_.codes, settings_.selectionFile);
}

void CheckRun::writeHead() {
    Run::writeHead();
    for (const QString& line : description().first(3))
        report().add(line);
    report().add({});
}

bool CheckRun::prepareSelection() {
    counters_ = {};
    if (!settings_.simpleSelection || settings_.codes == CheckSettings::AsLeft)
        return true;
    if (settings_.codes == CheckSettings::All) {
        RivData::SelectAll();
        return true;
    }
    if (RivUrval::LoadCodeSelection(settings_.selectionFile, RivData::map().selection))
        return true;
    ReportError(QStringLiteral("Kunde ej läsa in: ") + settings_.selectionFile);
    return false;
}

void CheckRun::work() {
    ran_ = false;
    if (settings_.functions.isEmpty() && settings_.functionList.isEmpty())
        settings_.functions = {lastFunction_};
    if (settings_.functions.isEmpty()) {
        ReportError(QStringLiteral("Parametrar"));
        return;
    }
    // One line alone is one function, whose counts sum over the sheets; a list reports on each sheet.
    const CheckFunction* only = nullptr;
    if (settings_.functions.size() == 1 && settings_.functionList.isEmpty()) {
        lastFunction_ = settings_.functions.first();
        only = functionOf(lastFunction_);
        if (!only) {
            ReportError(lastFunction_);
            return;
        }
        writeFunction(*only);
        if (const QString reason = refusal(*only); !reason.isEmpty()) {
            ReportError(reason);
            return;
        }
    }
    const MapState& map = RivData::map();
    const bool current = settings_.sheets.kind == TDelbladUrval::Current && !(only && only->runMap);
    keepOpen(current ? ProjUtil::SheetFileName(map.row, map.column) : QString());
    if (!prepareSelection())
        return;
    LagraKod::SetupAttributeCodes(RivUrval::FirstSheetNumber(RivUrval::SelectionValueText(settings_.sheets)));
    if (only && only->runMap)
        runMap(*only);
    else
        runSheets(only);
    if (only && ran_)
        writeReport(*only);
    if (!settings_.simpleSelection)
        LagraMan::ForgetLoadedManer(); // the selection file may have renamed its codes
}

void CheckRun::runMap(const CheckFunction& function) {
    ran_ = true;
    CheckMap map(para_);
    try {
        if (!map.lock()) {
            report().add(QStringLiteral("Låst av annan användare"));
            functionError_ = map.error;
            return;
        }
        function.runMap(map);
        functionError_ = map.error;
        if (!map.remark.isEmpty())
            report().add(map.remark);
    } catch (const FileError& error) {
        functionError_ = error.text();
    }
    for (const QString& file : map.written())
        runState().noteWritten(file);
}

void CheckRun::runSheets(const CheckFunction* only) {
    MapState& map = RivData::map();
    if (settings_.sheets.kind == TDelbladUrval::Current) {
        settings_.sheets.count = 1;
        if (!map.currentSheet().exists)
            report().add(QStringLiteral("OBS!! Delblad %1 finns inte i kartan.")
                             .arg(ProjUtil::SheetNumberText(map.row, map.column)));
        runSheet(ProjUtil::SheetFileName(map.row, map.column), only);
        return;
    }
    RivUrval::LoadSelectedSheets(false, settings_.sheets);
    TFindDelbladUrval sheet;
    if (settings_.sheets.count == 0 && !RivUrval::FirstSheet(settings_.sheets, false, sheet))
        report().add(QStringLiteral("OBS!! Inga delblad hittades."));
    const bool withFile = !only || !only->is(u"LASIN");
    for (bool found = RivUrval::FirstSheet(settings_.sheets, withFile, sheet); found;
         found = RivUrval::NextSheet(settings_.sheets, sheet)) {
        map.row = sheet.row;
        map.column = sheet.column;
        runSheet(sheet.fileName, only);
        if (!only && settings_.sheets.count > 1)
            report().add(QStringLiteral("-=-=-=-=-=-=-=-=-=-=-=-=-=-=-=-=-=-=-"));
    }
}

// Whatever goes wrong here, the sheet is as it was, and no lock stays.
void CheckRun::runSheet(const QString& file, const CheckFunction* only) {
    report().add(QStringLiteral("Fil: ") + Paths::nameOf(file));
    OpenSheet sheet(file);
    if (const QString reason = sheet.refusal(willChange(only)); !reason.isEmpty()) {
        report().add(reason);
        report().add(QStringLiteral("OBS!! %1 har inte behandlats.").arg(Paths::nameOf(file)));
        return;
    }
    if (!sheet.load()) {
        ReportError(QStringLiteral("Kunde ej läsa in: ") + file);
        return;
    }
    bool save = false;
    ActionFile actions(file);
    try {
        if (!only)
            save = runList(actions);
        else if (!runFunction(*only, actions, save))
            ReportError(QStringLiteral("Fel i funktions listan"));
    } catch (const CheckStopped&) {
        throw;
    } catch (const std::exception& error) {
        ReportError(QStringLiteral("Okänt fel"));
        report().add(QString::fromUtf8(error.what()));
        return;
    }
    if (save && !sheet.save()) {
        ReportError(QStringLiteral("%1 gick EJ att lagra").arg(file));
        return;
    }
    actions.save();
}

bool CheckRun::runList(ActionFile& actions) {
    bool wrong = false, save = false;
    for (const QString& line : std::as_const(settings_.functions)) {
        const CheckFunction* function = functionOf(line);
        const bool wholeMap = function && function->runMap;
        if (!function || wholeMap) {
            wrong = true;
            report().add(QStringLiteral("FEL : ") + line);
            if (wholeMap)
                report().add(QStringLiteral("Får ej vara i en lista"));
            continue;
        }
        writeFunction(*function);
        counters_ = {};
        if (runFunction(*function, actions, save))
            writeReport(*function);
        else
            wrong = true;
        report().add(QString(37, u'-'));
    }
    if (wrong)
        ReportError(QStringLiteral("Fel i funktions listan"));
    return save;
}

bool CheckRun::runFunction(const CheckFunction& function, ActionFile& actions, bool& save) {
    CodeOrders orders;
    if (!settings_.simpleSelection &&
        !KontHant::ReadAdvancedSelection(settings_.selectionFile, function.title(), orders)) {
        report().add(QStringLiteral("FEL : Kan ej läsa selektfilen."));
        return false;
    }
    CheckSheet sheet(para_, counters_, orders, actions);
    sheet.title = function.title();
    const qsizetype records = actions.count();
    sheet.error = refusal(function);
    // A misspelt head would make "what is not selected" the whole sheet.
    if (!settings_.simpleSelection && !orders.named && (function.is(u"TABORTOBJEKT") || function.is(u"LASIN")))
        sheet.error = QStringLiteral("Ingen rubrik i selektfilen nämner ") + function.title();
    if (sheet.error.isEmpty())
        function.run(sheet);
    ran_ = true;
    actionsStored_ |= actions.count() > records;
    for (const auto& [text, count] : sheet.remarks.asKeyValueRange())
        remarks_[text] += count;
    if (functionError_.isEmpty())
        functionError_ = sheet.error;
    save |= (sheet.error.isEmpty() || sheet.done) && changesMap(function, para_);
    return true;
}

QString CheckRun::refusal(const CheckFunction& function) const {
    if (settings_.simpleSelection && function.codesFromFile)
        return QStringLiteral("Funktionen kräver avancerad selektering");
    return {};
}

bool CheckRun::willChange(const CheckFunction* only) {
    if (only)
        return changesMap(*only, para_);
    return std::any_of(settings_.functions.begin(), settings_.functions.end(), [&](const QString& line) {
        const CheckFunction* function = functionOf(line);
        return function && changesMap(*function, para_);
    });
}

bool CheckRun::changesMap(const CheckFunction& function, const CheckParameters& para) {
    return function.changesMap || (function.is(u"DING_NOD") && para.topology.markPoint >= 0);
}

void CheckRun::writeFunction(const CheckFunction& function) {
    report().add(function.title() + QStringLiteral(" - ") + function.text());
    for (const QString& line : KontKomm::DescribeParameters(function, para_))
        report().add(line);
}
