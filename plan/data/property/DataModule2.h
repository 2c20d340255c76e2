// The code registers as they are edited: one table each, opened when first used. Changing them here changes what
// everybody else reads.
#pragma once

#include "plan/data/property/DataModule1.h"

class TDataModule2 : public QObject {
    Q_OBJECT
public:
    explicit TDataModule2(QObject* parent = nullptr);
    Table BONITET, KVCUT, TREESLAG, BESKRIV, COUNTY, LANDUSE, SORTIM, RESURS, BIOTOP;
    Table& table(CodeRegister number);
    // The pick list of a coded field; null when it has none.
    const Choices* choicesOf(const Field& field) const { return coded_.choicesOf(field); }
    void fillLists(); // after another property or register was opened

private:
    CodedFields coded_;
};
TDataModule2& DataModule2(); // made at first use

namespace Datapaket {
// Opens a register in use by the current property; throws RegisterError when it cannot be.
Table& Oppna(CodeRegister number);
inline Table& OppnaBonitet() {
    return Oppna(CodeRegister::BONITET);
}
inline Table& OppnaCutting() {
    return Oppna(CodeRegister::KVCUT);
}
inline Table& OppnaTradslag() {
    return Oppna(CodeRegister::TREESLAG);
}
inline Table& OppnaBeskrivning() {
    return Oppna(CodeRegister::BESKRIV);
}
inline Table& OppnaLan() {
    return Oppna(CodeRegister::COUNTY);
}
inline Table& OppnaLanduse() {
    return Oppna(CodeRegister::LANDUSE);
}
inline Table& OppnaSortiment() {
    return Oppna(CodeRegister::SORTIM);
}
inline Table& OppnaResurs() {
    return Oppna(CodeRegister::RESURS);
}
void StangAllaReg(); // closes them all
} // namespace Datapaket
