#include "rivycmd/cmd/Run.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Dates.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/SheetsBefore.h"

#include <QDateTime>

namespace {

std::function<void(Run&, bool modal)>& windowHost() {
    static std::function<void(Run&, bool)> show;
    return show;
}

} // namespace

void SetRunWindow(std::function<void(Run&, bool mayStart)> show) {
    windowHost() = std::move(show);
}

Run::Run(char letter, const QString& spec, const QStringList& arguments)
    : letter_(letter), spec_(spec), arguments_(arguments) {
    if (!runState().para.copyTo)
        report_.added = runState().output;
    KommTolk::ResetMessages(&report_);
}

Run::~Run() {
    if (runState().openSheet.isEmpty())
        mapStore().clear();
    KommTolk::TransferMessages();
    runState().para.messages = nullptr;
}

void Run::execute() {
    auto end = KommTolk::End::Menu;
    if (!spec_.isEmpty()) {
        const QString kind = QString(QLatin1Char(letter_)) + u'_';
        end = KommTolk::InterpretCommandFile(letter_, ProjUtil::SettingsFilePath(kind, spec_), arguments_, *this);
    }
    if (end == KommTolk::End::Menu)
        showWindow(true);
    else if (end == KommTolk::End::Done)
        settingsRead();
    if (end == KommTolk::End::Done && report_.lines().isEmpty())
        report_.add(QStringLiteral("OBS!! Inställningsfilen startar ingenting: STARTDIREKT: saknas"));
}

std::optional<QString> Run::macro(const QString& name) {
    if (name == QLatin1String("LOGFIL"))
        return name;
    KommTolk::ReportError(QStringLiteral("Styrparameter"));
    return {};
}

void Run::start(bool startNow, bool) {
    startNow ? startOnce() : showWindow(false);
}

void Run::showWindow(bool mayStart) {
    if (!windowHost() || runState().para.copyTo)
        report_.add(QStringLiteral("OBS!! Körningen väntar på att startas i sitt fönster, men ingen är här."));
    else
        windowHost()(*this, mayStart);
}

QString Run::logFile() const {
    const QString& given = runState().para.logFileName;
    return given.isEmpty() ? Paths::join(ProjUtil::MapFolder(), defaultLog()) : given;
}

void Run::startOnce() {
    KommTolk::TransferMessages(); // what reading the settings has said
    report_.clear();
    if (!runState().para.copyTo)
        SheetsBefore::newRun();
    writeHead();
    MapState& map = RivData::map();
    const auto [row, column] = std::pair(map.row, map.column);
    try {
        work();
    } catch (const std::exception& error) {
        KommTolk::ReportError(QString::fromUtf8(error.what()));
    }
    map.row = row;
    map.column = column;
    if (const QStringList files = SheetsBefore::ofThisRun(); !files.isEmpty() && !runState().para.copyTo)
        report_.add(QStringLiteral("Som det var före körningen: %1.FORE").arg(files.join(QStringLiteral(".FORE, "))));
    if (runState().para.logFileGiven)
        KommTolk::AppendLog(&report_.lines(), logFile());
    KommTolk::TransferMessages();
}

QString Run::sheetsText(const TDelbladUrval& sheets) {
    const MapState& map = RivData::map();
    return sheets.kind == TDelbladUrval::Current ? ProjUtil::SheetNumberText(map.row, map.column)
                                                 : RivUrval::SelectionValueText(sheets);
}

void Run::writeHead() {
    report_.add(HeadLine(u'=', QStringLiteral("Körning: %1  ").arg(++runState().para.runCounter)));
}

bool Run::findMap(TDelbladUrval& sheets) {
    const auto& project = ProjUtil::ActiveProject();
    const auto sheet = ProjUtil::ParseSheetNumber(project.sheet);
    if (project.projectFolder.isEmpty() || project.mapName.isEmpty() || !sheet) {
        KommTolk::ReportError(QStringLiteral("Karta ej angiven."));
        return false;
    }
    RivData::map().row = sheet->row;
    RivData::map().column = sheet->column;
    sheets.kind = TDelbladUrval::Current;
    sheets.fromRow = sheets.toRow = sheet->row;
    sheets.fromColumn = sheets.toColumn = sheet->column;
    if (!DefFiler::LoadProject(project.projectFolder)) {
        KommTolk::ReportError(QStringLiteral("Fel vid inläsning av filen \"rivdef.dat\"."));
        return false;
    }
    return KommTolk::LoadBaseMap();
}

bool Run::readSheets(const QString& value, TDelbladUrval& sheets) {
    bool ok = true;
    if (value == ProjUtil::ActiveProject().sheet)
        sheets.kind = TDelbladUrval::Current;
    else
        sheets = RivUrval::ParseSelection(value, &ok);
    return ok;
}

bool Run::keepOpen(const QString& wanted, bool warn) {
    if (runState().holds(wanted))
        return true;
    if (const QString file = std::exchange(runState().openSheet, {}); !file.isEmpty()) {
        if (mapStore().changed)
            report_.add((warn ? QStringLiteral("OBS!! ") : QString()) +
                        QStringLiteral("%1 var ändrad och stängdes utan att sparas.").arg(Paths::nameOf(file)));
        mapStore().clear();
        sheetFile().giveBack();
    }
    return false;
}

bool Run::setDescription(const QStringList&) {
    return false;
}

QString Run::HeadLine(QChar filling, const QString& text) {
    const QString middle = text + Dates::isoDateTime(QDateTime::currentDateTime());
    return (QString(15, filling) + middle).leftJustified(55, filling);
}
