#include "plan/mapwindow/dialogs/DialogRows.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/windows/FrmInsRe.h"
#include "plan/mapedit/windows/FrmRamRu.h"
#include "plan/mapwindow/dialogs/FrmBytBl.h"
#include "plan/mapwindow/dialogs/FrmRitSa.h"
#include "plan/mapwindow/legend/TFormLegender.h"
#include "plan/mapwindow/raster/RasterBackground.h"
#include "plan/mapwindow/window/RedrawModes.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"

#include <QCoreApplication>

// The picture follows the drawing modes; a fresh one ends what was chosen for once.
static void drawByMode() {
    ViewMain::drawing() = {.layers = RedrawModes::layers, .under = RasterBackground::paint};
    const MapCommand* known = MapCommands::find(QStringLiteral("UppdateraBildskarm"));
    if (!known)
        return;
    MapCommand refresh = *known;
    refresh.run = [draw = known->run] {
        RedrawModes::endTemporary();
        draw();
        if (TVIEWFORM* window = ViewMain::window())
            window->setStatus(1, RedrawModes::status(window->filledAreas()));
    };
    MapCommands::add(refresh);
}

void addDialogRows() {
    drawByMode();
    MapCommands::add({.name = "Legender",
                      .menu = QStringLiteral("&Redigera"),
                      .text = "L&egender...",
                      .run = FrmLegen::ShowLegends,
                      .separator = true,
                      .order = 90});
    const QString view = QStringLiteral("&Visa");
    MapCommands::add({.name = "BytSkikt",
                      .menu = view,
                      .text = "&Byt skikt / delblad...",
                      .run = [] { FrmBytBl::RunBytDelblad(); },
                      .order = 51});
    MapCommands::add({.name = "UppritningsSatt",
                      .menu = view,
                      .text = "&Uppritningssätt...",
                      .run = FrmRitSa::ShowDrawingModeDialog,
                      .order = 52});
    MapCommands::add({.name = "InstallningarRedigering",
                      .menu = QStringLiteral("&Inställningar"),
                      .text = "&Redigering...",
                      .run =
                          [] {
                              if (FrmInsRe::RunInsRedigering() && ViewMain::window())
                                  ViewMain::window()->redraw();
                          },
                      .order = 10});
    MapCommands::add({.name = "RamRutnat",
                      .menu = QStringLiteral("V&erktyg/S&pecial symboler"),
                      .text = "&Ram/Meridianer/Rutnät...",
                      .changesMap = true,
                      .run = FrmRamRu::RunRamRutnat,
                      .separator = true,
                      .order = 80});
    MapCommands::add({.name = "Om", .menu = QStringLiteral("&Hjälp"), .text = "&Om...", .needsMap = false, .run = [] {
                          messages().info(
                              QStringLiteral("RIVY - Ritvy projekthanterare\ntill\nKartredigerings delen\nVersion: ") +
                                  QCoreApplication::applicationVersion(),
                              QStringLiteral("Om"));
                      }});
}
