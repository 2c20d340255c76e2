#include "plan/mapwindow/window/WindowCommands.h"

#include "maplib/store/Lagra.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapwindow/window/ViewMain.h"

static auto inWindow(void (*work)(TVIEWFORM&)) {
    return [work] {
        if (TVIEWFORM* window = ViewMain::window())
            work(*window);
    };
}

static void addFileRows() {
    const QString menu = QStringLiteral("&Arkiv");
    MapCommands::add({.name = "Spara",
                      .word = "#LAGRA",
                      .menu = menu,
                      .text = "&Spara",
                      .shortcut = QKeySequence::Save,
                      .run = inWindow([](TVIEWFORM& window) { window.save(); }),
                      .enabled = [] { return Lagra::IsChanged(); },
                      .icon = "save",
                      .order = 20});
    MapCommands::add({.name = "Avsluta",
                      .word = "#AVSLUT",
                      .menu = menu,
                      .text = "&Avsluta",
                      .needsMap = false,
                      .run = inWindow([](TVIEWFORM& window) { window.close(); }),
                      .separator = true,
                      .order = 900});
}

static void addViewRows() {
    const QString menu = QStringLiteral("&Visa");
    MapCommands::add({.name = "UppdateraBildskarm",
                      .word = "#UPPDATERA_SKARM",
                      .menu = menu,
                      .text = "Upp&datera bildskärm",
                      .run = inWindow([](TVIEWFORM& window) { window.redraw(); }),
                      .icon = "refresh",
                      .order = 10});
    MapCommands::add({.name = "HelaKartan",
                      .menu = menu,
                      .text = "&Hela kartan",
                      .run = inWindow([](TVIEWFORM& window) { window.showWholeSheet(); }),
                      .order = 30});
    MapCommands::add({.name = "HelaKartanPaSkarmen",
                      .menu = menu,
                      .text = "H&ela kartan på skärmen",
                      .run = inWindow([](TVIEWFORM& window) { window.showWholeInWindow(); }),
                      .order = 31});
    MapCommands::add({.name = "FarglagdaYtor",
                      .menu = menu,
                      .text = "Med &färglagda ytor",
                      .run = inWindow([](TVIEWFORM& window) {
                          window.setFilledAreas(!window.filledAreas());
                          window.redraw();
                      }),
                      .checked = [] { return ViewMain::window() && ViewMain::window()->filledAreas(); },
                      .separator = true,
                      .order = 80});
    MapCommands::add({.name = "Rullningslister",
                      .menu = menu,
                      .text = "Med &rullningslister",
                      .run = inWindow([](TVIEWFORM& window) { window.canvas().setBars(!window.canvas().bars()); }),
                      .checked = [] { return ViewMain::window() && ViewMain::window()->canvas().bars(); },
                      .order = 81});
}

static void addPointerRows() {
    const struct {
        const char *name, *text;
        void (*run)(TVIEWFORM&);
    } rows[] = {
        {"Panorera", "&Panorera", [](TVIEWFORM& window) { window.setPointerMode(PointerMode::Pan); }},
        {"ZoomaInPeka", "Zooma &in - Peka", [](TVIEWFORM& window) { window.setPointerMode(PointerMode::ZoomIn); }},
        {"ZoomaUtPeka", "Zooma &ut - Peka", [](TVIEWFORM& window) { window.setPointerMode(PointerMode::ZoomOut); }},
    };
    int order = 10;
    for (const auto& [name, text, run] : rows)
        MapCommands::add({.name = name,
                          .menu = QStringLiteral("V&erktyg"),
                          .text = QString::fromUtf8(text),
                          .run = inWindow(run),
                          .order = order++});
}

void addWindowCommands() {
    addFileRows();
    addViewRows();
    addPointerRows();
}
