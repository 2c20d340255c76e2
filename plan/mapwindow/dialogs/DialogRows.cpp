#include "plan/mapwindow/dialogs/DialogRows.h"

#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapwindow/legend/TFormLegender.h"

void addDialogRows() {
    MapCommands::add({.name = "Legender",
                      .menu = QStringLiteral("&Redigera"),
                      .text = "L&egender...",
                      .run = FrmLegen::ShowLegends,
                      .separator = true,
                      .order = 90});
}
