#include "plan/data/property/RunScope.h"

#include "platform/base/Log.h"

RunScope::RunScope(TDataModule1& plan)
    : tables_{&plan.TableAVD, &plan.TableFAST, &plan.TableHIS, &plan.TableHIS2, &plan.TableTLG} {
    for (Table* table : tables_)
        if (table->isEditing())
            table->refresh(); // stores it; what nothing was written in goes
    for (Table* table : tables_)
        still_.emplace_back(std::make_unique<ControlsGuard>(*table));
}

RunScope::~RunScope() {
    for (Table* table : tables_) {
        try {
            if (table->isEditing())
                table->cancel();
            if (table->isOpen())
                table->refresh();
        } catch (const RegisterError& error) {
            Log(error.text()); // the next use of the table tells of it
        }
    }
}
