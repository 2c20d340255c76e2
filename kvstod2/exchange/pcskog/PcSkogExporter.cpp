#include "kvstod2/exchange/pcskog/PcSkogExporter.h"

#include "common/records/Avd.h"
#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/exchange/pcskog/Property.h"
#include "kvstod2/exchange/pcskog/PropertyTexts.h"
#include "kvstod2/exchange/pcskog/Stands.h"
#include "kvstod2/session/Library.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace {

QString errorFile() {
    return Paths::join(Paths::programFolder(), QStringLiteral("pcskog-export-errors.txt"));
}

bool hasMapFolder(PcSkogExporter& exporter) {
    if (!PcSkogMapFolderIsWhole())
        exporter.AddExportError(
            QStringLiteral("pcSkogs kartkatalog (MapDataDB) är inte angiven med hela sin sökväg: \"{0}\""),
            {PcSkogMapDataFolder()});
    return PcSkogMapFolderIsWhole();
}

bool writeTables(PcSkogExporter& exporter) {
    try {
        return exporter.tables.commit();
    } catch (const FileError& e) {
        exporter.AddExportError(QString::fromUtf8(e.what()));
        Library::instance().say(nullptr, Library::Kind::Error, QStringLiteral("pcSkog-export"),
                                QStringLiteral("Databasfel, avbryter exporten. Avsluta GSY, ta en kopia på PLAN.LOG "
                                               "och kontakta Kvistrama"));
        return false;
    }
}

bool runSteps(PcSkogExporter& exporter) {
    const auto succeeded = [](PcSkogExporter& e, void (*step)(PcSkogExporter&)) { return step(e), true; };
    const std::function<bool()> steps[] = {
        [&] { return load_transactiontables(exporter); },
        [&] { return MapLandUse(exporter); },
        [&] { return create_fastighet(exporter); },
        [&] { return clone_installningar(exporter); },
        [&] { return succeeded(exporter, copy_skiftesnamn); },
        [&] { return succeeded(exporter, copy_fastighetskommentar); },
        [&] { return copy_fastighet(exporter); },
    };
    int number = 0;
    for (const auto& step : steps) {
        Library::instance().log().writeLine(FormatText(QStringLiteral("Export {0}[7]"), {++number}));
        if (exporter.run.cancelled() || !step())
            return false;
    }
    return writeTables(exporter);
}

} // namespace

PcSkogRun& pcSkogRun() {
    static PcSkogRun run;
    return run;
}

PcSkogExporter::PcSkogExporter(const QString& templateName)
    : templateName(templateName), time(QDateTime::currentDateTime()), settings(PcSkogExportIniPath()) {
    pcSkogRun().fastid = 0;
    pcSkogRun().fastidext = 0;
}

PcSkogExporter::~PcSkogExporter() {
    if (errors_.isEmpty()) {
        Files::remove(errorFile());
        return;
    }
    AddExportError(QStringLiteral("Kartkatalog är {0}"), {PcSkogMapFolder(pcSkogRun().fastid)});
    if (QString error; !Text::writeLines(errorFile(), errors_, Text::CodePage::Ansi1252, &error))
        Library::instance().log().writeLine(errorFile() + QStringLiteral(": ") + error);
}

px::Table& PcSkogExporter::plan(const char* file) {
    px::Table& table = tables.plan(QString::fromLatin1(file));
    if (!table.IsOpen() && Paths::fileExists(table.path()) && !errors_.contains(table.error()))
        AddExportError(table.error());
    return table;
}

void PcSkogExporter::AddExportError(const QString& text) {
    Library::instance().log().writeLine(FormatText(QStringLiteral("Error {0}"), {text}));
    errors_ += text;
}

void PcSkogExporter::AddExportError(const QString& format, std::initializer_list<FormatArg> arguments) {
    AddExportError(FormatText(format, arguments));
}

void PcSkogExporter::setStand(const Avd* stand) {
    stand_ = stand ? FormatText(QStringLiteral("Avdelning {0}/{1}.{2}, {3}"),
                                {PlanFieldText(stand->SKIFTE), PlanFieldText(stand->AVDNR),
                                 PlanFieldText(stand->AVDDEL), PlanFieldText(stand->AVDSKIKT)})
                   : QString();
}

void PcSkogExporter::ReportStandHeader() {
    if (!stand_.isEmpty())
        AddExportError(std::exchange(stand_, {}));
}

void PcSkogExporter::beginRow(px::Table& table) const {
    table.NewRecord();
    if (table.HasField("fastidext"))
        table.Field("fastidext").SetInt64(pcSkogRun().fastidext);
    table.Field("fastid").SetInt(pcSkogRun().fastid);
}

bool PcSkogExporter::endRow(px::Table& table) {
    if (!table.KeyTaken())
        return table.Post();
    ReportStandHeader();
    AddExportError(QStringLiteral("{0}: pcSkog har redan en rad med samma nyckel... Raden ignoreras"),
                   {Paths::nameOf(table.path())});
    return false;
}

void PcSkogExporter::stampRow(px::Table& table) const {
    table.Field("datum").SetDate(time);
    table.Field("klockan").SetText(time.toString(QStringLiteral("HH.mm.ss")));
}

bool RunPcSkogExport(PcSkogExporter& exporter) {
    const LogScope scope(Library::instance().log(), QStringLiteral("Export to pcSkog"));
    const auto fail = [&](const char* kind, const char* text) {
        exporter.ReportStandHeader(); // where it happened
        exporter.AddExportError(QStringLiteral("Exception{0} \"{1}\" ") + QString(53, u'*'), {kind, text});
        return false;
    };
    try {
        FileSwap::recover(PcSkogPlanDataFolder());
        return hasMapFolder(exporter) && runSteps(exporter);
    } catch (const px::invalid_value& e) {
        exporter.ReportStandHeader();
        exporter.AddExportError(QStringLiteral("Värdet {0} får inte plats i fältet {1} i pcSkogs tabell {2}"),
                                {e.value, e.field, e.table});
        return fail(" invalid_value", e.what());
    } catch (const px::index_error& e) {
        return fail(" index_error", e.what());
    } catch (const px::fieldname_error& e) {
        return fail(" fieldname_error", e.what());
    } catch (const std::exception& e) {
        return fail("", e.what());
    } catch (...) {
        exporter.ReportStandHeader();
        exporter.AddExportError(QStringLiteral("Exception unknown ") + QString(51, u'*'));
        return false;
    }
}
