#include "plan/data/property/BudgetItems.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RegisterWalk.h"

namespace {

const QStringList columns{QStringLiteral("ID,N,6,0"), QStringLiteral("TEXT,C,40,0"), QStringLiteral("AREAL,N,12,2"),
                          QStringLiteral("NETTOHA,N,14,2"), QStringLiteral("NETTOFAST,N,14,2")};

[[noreturn]] void refuse(RegisterStatus status, const QString& path) {
    throw RegisterError(status, QStringLiteral("Budgetposterna kan inte läsas eller sparas: %1\n%2 (BPOSTER2)")
                                    .arg(registerStatusText(status), path));
}

} // namespace

BudgetItems::BudgetItems(Table& table) : table_(table) {
    table_.onAfterPost = table_.onAfterDelete = [this] { save(); };
}

bool BudgetItems::create(const QString& path, QString* error) {
    return RDb3File::create(path, columns, error);
}

void BudgetItems::open(const QString& path) {
    close();
    RDb3File file;
    if (!file.open(path, true))
        refuse(Paths::fileExists(path) ? RegisterStatus::NotARegister : RegisterStatus::FileNotFound, path);

    const QString copy = folder_.filePath(QStringLiteral("bposter.btr"));
    Register reg;
    RegisterStatus status = Register::create(copy, Assets::definition(), true);
    if (status == RegisterStatus::Ok)
        status = reg.open(copy, Assets::definition());
    if (status != RegisterStatus::Ok)
        refuse(status, copy);
    RegisterTransaction all(reg);
    for (int i = 0; i < file.recordCount() && file.goTo(i); ++i) {
        if (file.isDeleted())
            continue;
        QByteArray record = Assets::definition().emptyRecord();
        Assets& row = *reinterpret_cast<Assets*>(record.data());
        row.ID = qint16(file.value(QStringLiteral("ID")).toInt());
        row.TEXT.set(file.value(QStringLiteral("TEXT")).toString());
        row.AREAL = file.value(QStringLiteral("AREAL")).toFloat();
        row.NETTOHA = file.value(QStringLiteral("NETTOHA")).toDouble();
        row.NETTOFAST = file.value(QStringLiteral("NETTOFAST")).toDouble();
        if (status = reg.insert(record); status != RegisterStatus::Ok)
            refuse(status, copy);
    }
    if (status = all.commit(); status != RegisterStatus::Ok)
        refuse(status, copy);
    reg.close();
    path_ = path;
    table_.open(copy);
}

void BudgetItems::close() {
    table_.close();
    path_.clear();
}

// Beside the old file and renamed, so that a full disk costs nothing that was there.
void BudgetItems::save() {
    if (path_.isEmpty())
        return;
    const QString beside = Paths::withExtension(path_, QStringLiteral(".DB$"));
    RDb3File file;
    bool good = create(beside) && file.open(beside);
    for (RegisterWalk walk(table_); good && walk.next();) {
        const Assets& row = walk.row<Assets>();
        good = file.append();
        file.setNextField(0);
        file.writeNextInteger(row.ID);
        file.writeNextText(row.TEXT.text());
        file.writeNextFloat(row.AREAL);
        file.writeNextFloat(row.NETTOHA);
        file.writeNextFloat(row.NETTOFAST);
    }
    good = file.close() && good && Files::rename(beside, path_);
    if (!good) {
        Files::remove(beside);
        refuse(RegisterStatus::IoError, path_);
    }
}
