#include "plan/mapwindow/bridge/SheetsAside.h"
#include "maplib/store/MapStore.h"

#include "platform/base/Messages.h"
#include "platform/widgets/Application.h"

SheetsAside::SheetsAside(Unsaved unsaved) {
    TVIEWFORM* window = ViewMain::window();
    if (!window || !window->mapPresent())
        return;
    window->EndOperation();
    if (window->unsaved()) {
        const QString question = QStringLiteral("Kartan %1 har ändringar som inte är sparade. De måste sparas först.\n"
                                                "Vill du spara kartan och gå vidare?")
                                     .arg(window->property().property);
        free_ = (unsaved == Unsaved::Stores || messages().ask(question) == Answer::Yes) && window->save();
        if (!free_)
            return;
    }
    shown_ = {window->property(), window->place()};
    if (unsaved == Unsaved::Asks)
        steps_ = mapHistory().aside();
    window->emptyMap();
}

SheetsAside::~SheetsAside() {
    TVIEWFORM* window = ViewMain::window();
    if (!shown_ || !window)
        return;
    guarded(QStringLiteral("SheetsAside"), [&] {
        if (!window->openMap(shown_->first))
            return;
        if (steps_)
            mapHistory().back(*steps_);
        window->showAgain(shown_->second);
        window->redraw();
    });
}
