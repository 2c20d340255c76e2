#include "rivycmd/exchange/export/ExpoFrm.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/OpenSheet.h"
#include "rivycmd/exchange/export/ExpoHant.h"
#include "rivycmd/exchange/export/ExpoKomm.h"

using KommTolk::ReportError;

void ExpoFrm::RunExport(const QString& spec, const QStringList& arguments) {
    ExportRun run(spec, arguments);
    if (run.prepare())
        run.execute();
}

ExportRun::ExportRun(const QString& spec, const QStringList& arguments) : Run('E', spec, arguments) {}

bool ExportRun::prepare() {
    return findMap(job_.sheets);
}

SettingsHooks::Value ExportRun::value(const QString& key, const QString& value, int number) {
    return SettingsKeys::read(ExpoKomm::Keys(), job_, key, value, number);
}

void ExportRun::start(bool startNow, bool showWindow) {
    Run::start(startNow, showWindow);
    if (startNow)
        job_.outputs.clear();
}

QStringList ExportRun::description() const {
    const QString selection = !job_.simpleSelection ? QStringLiteral("Avancerad selektering: ") + job_.selection
                              : job_.codes == ExportJob::All ? QStringLiteral("Selektering: <Ingen selektering>")
                              : job_.codes == ExportJob::AsLeft
                                  ? QStringLiteral("Selektering: <Enligt rita programmet>")
                                  : QStringLiteral("Selektering: ") + job_.selection;
    return {QStringLiteral("Karta:   ") + ProjUtil::ActiveProject().mapName,
            QStringLiteral("Delblad: ") + sheetsText(job_.sheets),
            QStringLiteral("Format:  ") + ExpoKomm::DescribeExportSettings(job_, 'f'),
            selection,
            QStringLiteral("Parametrar: ") + ExpoKomm::DescribeExportSettings(job_, 'p'),
            QStringLiteral("Utbredning: ") + ExpoKomm::DescribeExportSettings(job_, 'a')};
}

bool ExportRun::needsOtherSheets() const {
    const auto current = [](const TDelbladUrval& sheets) { return sheets.kind == TDelbladUrval::Current; };
    return !current(job_.sheets) || std::any_of(job_.outputs.begin(), job_.outputs.end(), [&](const QString& line) {
        const auto output = TUtkorPara::parse(line);
        return output && output->sheets && !current(*output->sheets);
    });
}

void ExportRun::work() {
    const MapState& map = RivData::map();
    keepOpen(needsOtherSheets() ? QString() : ProjUtil::SheetFileName(map.row, map.column));
    // The file says the folder in its own way; people see where it is.
    if (Paths::folderOf(job_.folder).isEmpty() && !job_.folder.isEmpty())
        job_.folder = Paths::join(ProjUtil::ActiveProject().projectFolder, job_.folder);
    for (const QString& line : description())
        report().add(line);
    if (const QString error = FrmUtbre::CheckKapRect(job_.clip); !error.isEmpty())
        ReportError(error);
    report().add(QStringLiteral("Utkatalog:  ") + Paths::resolve(job_.folder));

    ExpoHant::PrepareExport(job_);
    job_.written.clear();
    job_.inside = job_.beside = false;
    const QStringList outputs = job_.outputs.isEmpty() ? QStringList{job_.output.toText()} : job_.outputs;
    for (const QString& line : outputs) {
        const auto output = TUtkorPara::parse(line);
        if (!output) {
            ReportError(QStringLiteral("Utkörningen \"%1\" anger inget av slagen P, L, Y, T och S.").arg(line));
            continue;
        }
        job_.output = *output;
        if (outputs.size() == 1) {
            report().add(QStringLiteral("Urval: ") + line.section(u';', 1, 1).trimmed());
            exportSheets();
        } else {
            report().add(QStringLiteral("Utkörning:  ") + line);
            exportSheets();
            report().add(QString(32, u'-'));
        }
    }
    if (job_.beside && !job_.inside) // a place without texts is none to tell of
        report().add(QStringLiteral("OBS!! Inget av urvalet ligger inom utbredningen."));
    if (!job_.simpleSelection) // its file may have numbered the symbols
        LagraMan::ForgetLoadedManer();
}

void ExportRun::exportSheets() {
    const auto own = session().copy(); // sheets come and go in it
    const SessionScope here(*own);
    MapState& map = RivData::map();
    TDelbladUrval sheets = job_.output.sheets.value_or(job_.sheets);
    if (sheets.kind == TDelbladUrval::Current || sheets.kind == TDelbladUrval::None) {
        exportSheet(ProjUtil::SheetFileName(map.row, map.column), true);
        return;
    }
    const bool each = job_.output.name.isEmpty(); // else one sheet's files would take the place of another's
    TFindDelbladUrval sheet;
    bool any = false;
    for (bool found = RivUrval::FirstSheet(sheets, true, sheet); found; found = RivUrval::NextSheet(sheets, sheet)) {
        map.row = sheet.row;
        map.column = sheet.column;
        exportSheet(sheet.fileName, each);
        any = true;
    }
    if (!any)
        report().add(QStringLiteral("OBS!! Inga delblad hittades."));
    else if (!each)
        try {
            ExpoHant::ExportFiles(job_, {}, report());
        } catch (const ExchangeError& error) {
            ReportError(error.text());
        }
}

// Alone: written at once, and gone from the store afterwards. A sheet that fails does not stop the others.
void ExportRun::exportSheet(const QString& file, bool alone) {
    OpenSheet sheet(file);
    if (!sheet.refusal(job_.keepLock).isEmpty())
        return ReportError(file + QStringLiteral(" var låst av annan användare."));
    if (job_.keepLock)
        sheet.keepLock();
    if (!sheet.load(!alone))
        return ReportError(file + QStringLiteral(" kunde ej läsas in."));
    if (!alone)
        return;
    try {
        ExpoHant::ExportFiles(job_, file, report());
    } catch (const ExchangeError& error) {
        ReportError(error.text());
    }
}
