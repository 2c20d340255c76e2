#include "plan/data/property/CalculationBasis.h"

#include "common/records/CodeRecords.h"
#include "plan/data/property/DataModule1.h"

#include <cstring>

CalculationBasis TDataModule1::basis() {
    CalculationBasis basis;
    const QByteArray row = TableFAST.isOpen() && TableFAST.cursor().position() ? TableFAST.cursor().record()
                                                                               : Fast::definition().emptyRecord();
    memcpy(static_cast<void*>(&basis.property), row.constData(), sizeof basis.property);
    basis.codes = codes();
    return basis;
}

std::shared_ptr<const HelpRegisters::Tables> TDataModule1::codes() {
    std::shared_ptr<HelpRegisters::Tables> changed; // whoever has the old ones keeps them
    for (int number = 0; number < CodeRegisters::count; ++number) {
        Table& table = codeTable(CodeRegister(number));
        const CodeState now{table.isOpen() ? table.path() : QString(), table.cursor().changeCount()};
        if (codes_ && codeStates_[size_t(number)] == now)
            continue;
        if (!changed)
            changed =
                codes_ ? std::make_shared<HelpRegisters::Tables>(*codes_) : std::make_shared<HelpRegisters::Tables>();
        changed->load(CodeRegister(number), now.first); // one that is closed is empty
        codeStates_[size_t(number)] = now;
    }
    if (changed)
        codes_ = std::move(changed);
    return codes_;
}
