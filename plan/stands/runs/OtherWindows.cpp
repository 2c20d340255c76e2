#include "plan/stands/runs/OtherWindows.h"

#include "plan/data/MainForm.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/MdiWindows.h"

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
