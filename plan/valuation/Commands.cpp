#include "plan/data/MainCommands.h"
#include "plan/valuation/windows/Assets.h"
#include "plan/valuation/windows/ValueInt.h"

void add_valuation_commands() {
    using MainCommands::add, MainCommands::propertyIsOpen;
    const QString menu = QStringLiteral("&Värdering");
    add({.name = "MenuVardering",
         .menu = menu,
         .text = "Värde&ra...",
         .hint = "Vad skogen är värd",
         .icon = "value",
         .toolbar = true,
         .order = 10,
         .run = ValueInt::Visa,
         .enabled = propertyIsOpen});
    add({.name = "MenuVardeslag",
         .menu = menu,
         .text = "&Värdeslag",
         .hint = "Fastighetens värden utanför skogen",
         .separator = true,
         .order = 20,
         .run = ValueTypes::VisaVardeslag,
         .enabled = propertyIsOpen});
    add({.name = "MenuBudgetposter",
         .menu = menu,
         .text = "&Budgetposter",
         .order = 30,
         .run = ValueTypes::VisaBudgetposter,
         .enabled = propertyIsOpen});
}
