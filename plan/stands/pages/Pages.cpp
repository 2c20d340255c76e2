#include "plan/stands/pages/Pages.h"

#include "common/records/Avd.h"
#include "plan/stands/catalogue/ActiveFields.h"
#include "plan/stands/economy/EconomyPage.h"
#include "plan/stands/history/HistoryPage.h"
#include "plan/stands/measures/MeasuresPage.h"
#include "plan/stands/notes/NotesPage.h"
#include "plan/stands/pages/ControlPage.h"
#include "plan/stands/pages/DescriptionCodes.h"
#include "plan/stands/pages/FieldCommands.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "ui_GroundPage.h"
#include "ui_MeasureCommentPage.h"
#include "ui_NaturePage.h"
#include "ui_OwnFieldsPage.h"
#include "ui_ProductionGoalPage.h"

// The pages whose controls are all bound to fields: only their tabs have something to tell.
class PlainPages : public StandPart {
public:
    explicit PlainPages(TFormMdiFplAvd& window) : StandPart(window) {
        Ui::GroundPage().setupUi(window.page(StandPage::MarkLage));
        Ui::NaturePage().setupUi(window.page(StandPage::Naturvard));
        Ui::ProductionGoalPage().setupUi(window.page(StandPage::Produktionsmal));
        Ui::MeasureCommentPage().setupUi(window.page(StandPage::Atgardskommentar));
        Ui::OwnFieldsPage().setupUi(window.page(StandPage::EgnaFalt));
    }
    void refresh() override {
        const Avd& stand = window().stand();
        window().markPage(StandPage::MarkLage, stand.AVSTBG || stand.AVDGRUND || stand.YTF || stand.LUTN ||
                                                   stand.DRIVTYP || stand.JORDART || stand.VEGTYP || stand.MARKSLAG ||
                                                   stand.FUKTKLASS);
        window().markPage(StandPage::Naturvard, stand.NATURTYP || stand.svs_biotop || stand.ASIO || stand.Naturvarden ||
                                                    stand.svs_nyckelbiotop);
    }
};

std::vector<StandPart*> makePages(TFormMdiFplAvd& window) {
    std::vector<StandPart*> parts{new PlainPages(window),   new MeasuresPage(window), new DescriptionCodes(window),
                                  new HistoryPage(window),  new ControlPage(window),  new EconomyPage(window),
                                  new FieldCommands(window)};
    struct Note {
        StandPage page;
        int type;
        const char *text, *button;
    };
    for (const Note& note : {Note{StandPage::BeskNot, 0, "RichEditNotering", "Button2"},
                             {StandPage::Naturvard, 4, "RichEditNaturvard", "btnEditNaturvard"},
                             {StandPage::Produktionsmal, 10, "rtfProduktionsmal", "Button1"},
                             {StandPage::Atgardskommentar, 11, "rtfAtgardskommentar", "btnAtgardskommentarEdit"}})
        parts.push_back(new NotesPage(window, note.page, note.type, QString::fromLatin1(note.text),
                                      QString::fromLatin1(note.button)));
    parts.push_back(new ActiveFields(window)); // has the last word on what is shown
    return parts;
}
