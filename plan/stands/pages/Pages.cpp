#include "plan/stands/pages/Pages.h"

#include "plan/stands/standwindow/FplAvd.h"
#include "ui_ControlPage.h"
#include "ui_DescriptionsPage.h"
#include "ui_EconomyPage.h"
#include "ui_GroundPage.h"
#include "ui_HistoryPage.h"
#include "ui_MeasureCommentPage.h"
#include "ui_MeasuresPage.h"
#include "ui_NaturePage.h"
#include "ui_OwnFieldsPage.h"
#include "ui_ProductionGoalPage.h"

// A page whose controls are all bound to fields needs no part of its own.
template <class Form> static void layOut(TFormMdiFplAvd& window, StandPage page) {
    Form().setupUi(window.page(page));
}

std::vector<StandPart*> makePages(TFormMdiFplAvd& window) {
    layOut<Ui::MeasuresPage>(window, StandPage::Atgard);
    layOut<Ui::DescriptionsPage>(window, StandPage::BeskNot);
    layOut<Ui::HistoryPage>(window, StandPage::Historik);
    layOut<Ui::GroundPage>(window, StandPage::MarkLage);
    layOut<Ui::NaturePage>(window, StandPage::Naturvard);
    layOut<Ui::ControlPage>(window, StandPage::Kontroll);
    layOut<Ui::EconomyPage>(window, StandPage::Ekonomi);
    layOut<Ui::ProductionGoalPage>(window, StandPage::Produktionsmal);
    layOut<Ui::MeasureCommentPage>(window, StandPage::Atgardskommentar);
    layOut<Ui::OwnFieldsPage>(window, StandPage::EgnaFalt);
    return {};
}
