#include "plan/stands/runs/RunScope.h"

#include "plan/data/MainForm.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/MdiWindows.h"

RunScope::RunScope(TDataModule1& plan)
    : tables_{&plan.TableAVD, &plan.TableFAST, &plan.TableHIS, &plan.TableHIS2, &plan.TableTLG} {
    for (Table* table : tables_)
        if (table->isEditing())
            table->post();
    for (Table* table : tables_)
        table->disableControls();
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
        table->enableControls();
    }
}

void CheckRegister(const Register& reg, RegisterStatus status) {
    if (status != RegisterStatus::Ok)
        throw RegisterError(status, reg.errorText());
}

bool OppenIAnnatFonster(const TDataModule1& plan, const QString& year) {
    if (!MainForm())
        return false;
    const QString standFile = FastighetsFil(AvdFilnamn(year), plan.project());
    for (QWidget* form : MainForm()->windows().forms())
        if (const auto* window = qobject_cast<TFormMdiFplAvd*>(form);
            window && &window->plan() != &plan && Paths::samePath(window->stands().path(), standFile)) {
            ShowError(QStringLiteral("%1 %2 är öppen i ett annat fönster. Stäng det först.")
                          .arg(plan.project().property, year));
            return true;
        }
    return false;
}
