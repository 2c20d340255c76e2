#include "plan/valuation/data/ResultStore.h"

#include "common/Dictionary.h"
#include "common/records/Avd.h"
#include "plan/data/property/RunScope.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

namespace {

template <class Row> QByteArrayView bytesOf(const Row& row) {
    return {reinterpret_cast<const char*>(&row), sizeof row};
}

bool isDamaged(RegisterStatus status) {
    return status == RegisterStatus::NotARegister || status == RegisterStatus::WrongLength ||
           status == RegisterStatus::IoError;
}

} // namespace

void OppnaVarderingsregister(Register& reg, const QString& fileName, const RecordDefinition& definition,
                             const TActProjPara& project) {
    const QString path = FastighetsFil(fileName, project);
    RegisterStatus status = RegisterStatus::FileNotFound;
    if (Paths::fileExists(path)) {
        status = reg.open(path, definition);
        if (isDamaged(status)) {
            const QString old = path + QStringLiteral(".OLD");
            if (!Files::rename(path, old))
                CheckRegister(reg, status);
            ShowWarning(QStringLiteral("Vi kunde inte öppna %1 (%2) men kommer nu att försöka skapa den.\n"
                                       "Den gamla filen finns kvar som %3.")
                            .arg(path, registerStatusText(status), Paths::nameOf(old)));
            status = RegisterStatus::FileNotFound;
        }
    }
    if (status == RegisterStatus::FileNotFound) {
        status = Register::create(path, definition);
        if (status == RegisterStatus::Ok)
            status = reg.open(path, definition);
        if (status != RegisterStatus::Ok)
            throw RegisterError(status, path + QStringLiteral(" orsakade ") + registerStatusText(status));
    }
    CheckRegister(reg, status);
    UppdateDDF(PlanDir(), definition.name, path);
}

ResultStore::ResultStore(TDataModule1& plan) try {
    OppnaVarderingsregister(rows_, QStringLiteral("resvarde.btr"), Resvarde::definition(), plan.project());
    OppnaVarderingsregister(parameters_, QStringLiteral("mvparams.btr"), Mvparams::definition(), plan.project());
    CheckRegister(stands_, stands_.open(plan.TableAVD.path(), plan.TableAVD.definition()));
    CheckRegister(stands_, RegisterTransaction(stands_, {&rows_, &parameters_}).status());
} catch (const RegisterError& error) {
    throw RegisterError(error.status(), QStringLiteral("Kunde inte skapa resultatregister!\n") + error.text());
}

void ResultStore::write(const std::vector<Resvarde>& rows, const std::function<void(Mvparams&)>& setParameters,
                        const std::vector<Value>& values) {
    RegisterTransaction all(stands_, {&rows_, &parameters_});
    CheckRegister(stands_, all.status());

    CheckRegister(rows_, rows_.clear());
    for (const Resvarde& row : rows)
        CheckRegister(rows_, rows_.insert(bytesOf(row)));

    const RegisterStatus first = parameters_.first();
    QByteArray record = first == RegisterStatus::Ok ? parameters_.record() : Mvparams::definition().emptyRecord();
    setParameters(*reinterpret_cast<Mvparams*>(record.data()));
    CheckRegister(parameters_, first == RegisterStatus::Ok ? parameters_.update(record) : parameters_.insert(record));

    for (const Value& value : values) {
        if (stands_.goTo(value.stand) != RegisterStatus::Ok || stands_.row<Avd>().VARDENU == value.kronor)
            continue;
        record = stands_.record();
        reinterpret_cast<Avd*>(record.data())->VARDENU = value.kronor;
        CheckRegister(stands_, stands_.update(record));
    }
    CheckRegister(stands_, all.commit());
}
