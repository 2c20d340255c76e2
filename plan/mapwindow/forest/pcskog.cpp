#include "plan/mapwindow/forest/pcskog.h"

#include "kvstod2/Host.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"

#include <QDesktopServices>
#include <QUrl>

namespace {

QString errorList() {
    return Paths::join(Paths::programFolder(), QStringLiteral("pcskog-export-errors.txt"));
}

// The export reads the register: what has been typed must be there.
bool storeStand() {
    TFormMdiFplAvd* window = AktuelltAvdFonster();
    return !window || !DataModule1().TableAVD.isEditing() || window->MenuSparaClick();
}

// The property with the settings that the new one gets; empty when the user wants none.
QString chooseTemplate(const QStringList& properties) {
    const QString usual = QStringLiteral("GSYMall");
    if (properties.contains(usual))
        return usual;
    const int chosen = messages().chooseFromList(
        QStringLiteral("Export till pcSKOG"), QStringLiteral("Välj fastighet som skall användas som mall för exporten"),
        properties);
    return properties.value(chosen);
}

// True when there are none, or the user goes on all the same.
bool showErrors(bool exported) {
    if (!Paths::fileExists(errorList()))
        return true;
    ShowInfo(QStringLiteral("Det gick lite galet vid export, en fellista kommer att öppnas..."));
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(errorList())))
        ShowWarning(QStringLiteral("Fellistan kan inte öppnas. Den ligger i %1.").arg(errorList()));
    return !exported || messages().ask(QStringLiteral("Vill du exportera kartan, trots problemen?"), Answer::No,
                                       true) == Answer::Yes;
}

bool exportMap(const QString& folder, const QString& usedTemplate) {
    Log(QStringLiteral("pcskogexport.karta.3 [%1]").arg(folder));
    const QString written = Paths::join(Paths::programFolder(), QStringLiteral("pcSkog_ut"));
    if (!Files::emptyFolder(folder) || !Files::emptyFolder(written)) {
        ShowError(QStringLiteral("Ingen karta exporterad. Kunde inte hitta eller skapa\r\n") + folder);
        return false;
    }
    if (!viewsko::OpenSkogKarta() || !rivysupport::RunImportScript(QStringLiteral("E_PCSKOG.ins")))
        return false;
    QString error;
    const bool copied = Files::copyInto(written, folder, &error).value_or(0) > 0;
    if (copied)
        pcSkogCopySkogviewFilesToDir();
    if (copied && pcSkogIdefix())
        return true;
    Log(QStringLiteral("pcskogexport.karta.x ") + error);
    ShowError(QStringLiteral("Något gick fel när kartfilerna skulle kopieras fråm\r\npcskog_ut till ") + usedTemplate);
    return false;
}

void rebuildTables() {
    Log(QStringLiteral("dags att städa upp paradoxtabellerna..."));
    const QStringList tables = SupportLibrary::pcSkogTables();
    if (tables.isEmpty()) {
        ShowWarning(
            QStringLiteral("Kan inte städa upp paradoxtabellerna, det är inte säkert att exporten har fungerat."));
        return;
    }
    {
        const WaitCursor hourglass;
        for (const QString& table : tables)
            Log((pcSkogRebuildTable(table.toUtf8().constData()) ? QStringLiteral("Rebuild of %1 was successful.")
                                                                : QStringLiteral("Rebuild of %1 was not successful."))
                    .arg(table));
    }
    ShowInfo(QStringLiteral("Export till pcSKOG är klar!"));
}

} // namespace

// The export is the support library's: it has to know the property, and speaks to the user as the program does.
static void tellSupportLibrary(TDataModule1& plan) {
    const TActProjPara& project = plan.project();
    SupportLibrary::showMessages();
    SupportLibrary::setPaths(project.programFolder, project.projectFolder, project.property, AvdFilnamn(project.year));
    SetFastBuf(nullptr, plan.TableFAST.record().data());
}

void pcskog::ExportToPcSkog() {
    tellSupportLibrary(DataModule1()); // first of all: it looks for pcSKOG by the program folder
    if (pcSkogIsRunning()) {
        ShowError(QStringLiteral("pcSKOG får inte köras samtidigt"));
        return;
    }
    if (!storeStand())
        return;
    const QStringList properties = SupportLibrary::pcSkogProperties();
    if (properties.isEmpty()) {
        ShowWarning(QStringLiteral("Kunde inte hitta pcSkogs fastighetskatalog"));
        return;
    }
    const QString usedTemplate = chooseTemplate(properties);
    if (usedTemplate.isEmpty())
        return;
    QString folder;
    {
        const WaitCursor hourglass;
        folder = SupportLibrary::exportToPcSkog(usedTemplate);
    }
    const bool goesOn = showErrors(!folder.isEmpty());
    if (!folder.isEmpty() && goesOn && exportMap(folder, usedTemplate))
        rebuildTables();
}
