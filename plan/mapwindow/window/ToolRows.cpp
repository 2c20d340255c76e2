// The commands of the drawing and editing tools.
#include "maplib/state/Meny.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/tools/ActionSteps.h"
#include "plan/mapedit/tools/Passes.h"
#include "plan/mapedit/tools/Pixelri.h"
#include "plan/mapedit/windows/FrmAreaL.h"
#include "plan/mapedit/windows/FrmDigKn.h"
#include "plan/mapedit/windows/FrmRitVe.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "plan/mapwindow/window/WindowCommands.h"

#include <QPointer>

namespace {

// A tool's window is made when it is first wanted, and lives as long as the map window.
template <class Window> Window& toolWindow(TVIEWFORM& map) {
    static QPointer<Window> window;
    if (!window)
        window = new Window(&map);
    return *window;
}

template <class Window> Window& open(PointerMode mode) {
    TVIEWFORM& map = *ViewMain::window();
    auto& window = toolWindow<Window>(map);
    map.setTool(mode, &window);
    if (map.pointerMode() != mode) {
        map.CloseToolWindows();
        map.setPointerMode(mode);
    }
    window.show();
    return window;
}

void addDrawingWords() {
    QStringList words = Passes::words();
    words << QStringLiteral("#SKRIVNR") << QStringLiteral("#HAMTABUFFERT") << QStringLiteral("#HAMTABUFFERT_FORM");
    for (const QString& word : words)
        MapCommands::add({.name = word.sliced(1), .word = word, .changesMap = true, .runWithCode = [word](int code) {
                              open<TFormRitaVerktyg>(PointerMode::Draw).ExecuteCommand(word, code);
                          }});
}

// The places that a check has noted; mending one is another command.
void stepThroughActions() {
    const auto choose = [](const QString& caption, const QStringList& lines) {
        std::vector<TFormValjFromMeny::Item> items;
        for (const QString& line : lines)
            items.push_back({line});
        return FrmValjM::ShowChoiceMenu(caption, items, 0, true);
    };
    std::optional<ActionSteps::Tool> tool;
    ViewMain::window()->CloseToolWindows();
    FrmDigKn::window().run(
        QStringLiteral("Behandla åtgärdsfilen"), [&](ToolIo& io) { tool = ActionSteps::step(io, choose); },
        [&] {
            if (tool)
                ViewMain::window()->ExecuteCommand(tool->word, tool->code);
        });
}

// Areas round points are painted over the map.
void paintAreas() {
    if (Meny::AskYesNo(QStringLiteral("Vill Du rita upp flera ytor")))
        return Pixelri::FillAllAreas();
    ViewMain::window()->CloseToolWindows();
    FrmDigKn::window().start(QStringLiteral("Punkt ythantering"), [](ToolIo& io) {
        while (Pixelri::FillAreas(io))
            ;
    });
}

} // namespace

void addToolRows() {
    const QString menu = QStringLiteral("V&erktyg");
    MapCommands::add({.name = "RitVerktyg",
                      .menu = menu,
                      .text = "&Rit verktyg",
                      .changesMap = true,
                      .run = [] { open<TFormRitaVerktyg>(PointerMode::Draw); },
                      .icon = "pen",
                      .separator = true,
                      .order = 60});
    MapCommands::add({.name = "LangdArea",
                      .word = "#LANGDAREA",
                      .menu = menu,
                      .text = "&Längd / Areal",
                      .run = [] { open<TFormAreaLangd>(PointerMode::Measure); },
                      .icon = "ruler",
                      .order = 61});
    addDrawingWords();
    MapCommands::add({.name = "BehandlaAtgardsfilen",
                      .word = "#GETATGFIL",
                      .menu = menu,
                      .text = "Be&handla åtgärdsfilen",
                      .changesMap = true,
                      .run = stepThroughActions,
                      .order = 90});
    MapCommands::add({.name = "PunktYthantering", .word = "#PKTYTHANT", .run = paintAreas});
}
