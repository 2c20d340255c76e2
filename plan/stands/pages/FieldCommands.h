// "Välj" and "Egenskaper" of the window's popup menu: what they do depends on the field the user is in.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

class FieldCommands : public StandPart {
public:
    explicit FieldCommands(TFormMdiFplAvd& window);

    enum FieldKind {
        Parcel,
        HistoryDate,
        SiteIndex,
        Description,
        Measure,
        Diameter,
        Height,
        BasalArea,
        Stems,
        Other = -1
    };
    FieldKind AktivtFaltTyp() const; // of the field with the focus
    void MenuPopValjClick();
    void MenuPopEgenskaperClick();

private:
    void take(const char16_t* calculated, double factor, int decimals);
};
