#include "plan/data/property/BudgetItems.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Lock.h"
#include "platform/base/Numbers.h"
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

// As the file gives it back.
QByteArray asStored(QByteArrayView record) {
    QByteArray bytes = record.toByteArray();
    Assets& row = *reinterpret_cast<Assets*>(bytes.data());
    const auto rounded = [](double value) { return Numbers::formatFixed(value, 2, 15).toDouble(); };
    QString text = row.TEXT.text();
    while (text.endsWith(u' '))
        text.chop(1);
    row.TEXT.set(text);
    row.AREAL = float(rounded(row.AREAL));
    row.NETTOHA = rounded(row.NETTOHA);
    row.NETTOFAST = rounded(row.NETTOFAST);
    return bytes;
}

std::vector<QByteArray> readRows(const QString& path) {
    RDb3File file;
    if (!file.open(path, true))
        refuse(Paths::fileExists(path) ? RegisterStatus::NotARegister : RegisterStatus::FileNotFound, path);
    std::vector<QByteArray> rows;
    for (int i = 0; i < file.recordCount() && file.goTo(i); ++i) {
        if (file.isDeleted())
            continue;
        rows.push_back(Assets::definition().emptyRecord());
        Assets& row = *reinterpret_cast<Assets*>(rows.back().data());
        row.ID = qint16(file.value(QStringLiteral("ID")).toInt());
        row.TEXT.set(file.value(QStringLiteral("TEXT")).toString());
        row.AREAL = file.value(QStringLiteral("AREAL")).toFloat();
        row.NETTOHA = file.value(QStringLiteral("NETTOHA")).toDouble();
        row.NETTOFAST = file.value(QStringLiteral("NETTOFAST")).toDouble();
        rows.back() = asStored(rows.back());
    }
    return rows;
}

// Beside the old file and renamed, so that a full disk costs nothing that was there.
void writeRows(const QString& path, const std::vector<QByteArray>& rows) {
    const QString beside = Paths::withExtension(path, QStringLiteral(".DB$"));
    RDb3File file;
    bool good = BudgetItems::create(beside) && file.open(beside);
    for (size_t i = 0; good && i < rows.size(); ++i) {
        const Assets& row = *reinterpret_cast<const Assets*>(rows[i].constData());
        good = file.append();
        file.setNextField(0);
        file.writeNextInteger(row.ID);
        file.writeNextText(row.TEXT.text());
        file.writeNextFloat(row.AREAL);
        file.writeNextFloat(row.NETTOHA);
        file.writeNextFloat(row.NETTOFAST);
    }
    if (!file.close() || !good || !Files::rename(beside, path)) {
        Files::remove(beside);
        refuse(RegisterStatus::IoError, path);
    }
}

// The rows of `all` without those of `others`, each as often as it is there.
std::vector<QByteArray> without(std::vector<QByteArray> all, const std::vector<QByteArray>& others) {
    for (const QByteArray& row : others)
        if (const auto it = std::find(all.begin(), all.end(), row); it != all.end())
            all.erase(it);
    return all;
}

void checked(RegisterStatus status, const QString& path) {
    if (status != RegisterStatus::Ok)
        refuse(status, path);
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
    const Files::Stamp stamp = Files::Stamp::of(path);
    const Rows rows = readRows(path);
    Register own;
    checked(own.openInMemory(Assets::definition()), path);
    table_.open(own.path());
    path_ = path;
    stamp_ = stamp;
    take(rows);
}

void BudgetItems::close() {
    table_.close();
    path_.clear();
    known_.clear();
}

void BudgetItems::catchUp() {
    if (path_.isEmpty() || table_.isEditing() || Files::Stamp::of(path_) == stamp_)
        return;
    stamp_ = Files::Stamp::of(path_);
    take(readRows(path_));
}

// Rows that stay keep their places, so that the table stays where it is.
void BudgetItems::take(const Rows& file) {
    Register own;
    checked(own.open(table_.path(), Assets::definition()), path_);
    RegisterTransaction all(own);
    Rows gone = without(known_, file);
    const Rows come = without(file, known_);
    known_ = file;
    if (gone.empty() && come.empty())
        return;
    for (auto status = own.stepFirst(); !gone.empty() && status == RegisterStatus::Ok; status = own.stepNext())
        if (const auto it = std::find(gone.begin(), gone.end(), asStored(own.record())); it != gone.end()) {
            gone.erase(it);
            checked(own.remove(), path_);
        }
    for (const QByteArray& row : come)
        checked(own.insert(row), path_);
    checked(all.commit(), path_);
    table_.refresh();
}

// Only what has changed in the table is changed in the file: a colleague may have written it meanwhile. A row that both
// have changed is there twice afterwards, and nothing is lost.
void BudgetItems::save() {
    if (path_.isEmpty())
        return;
    Rows own;
    for (RegisterWalk walk(table_); walk.next();)
        own.push_back(asStored(walk.record()));
    Files::Lock alone;
    alone.await(Paths::withExtension(path_, QStringLiteral(".LCK")), 5000, Files::Lock::fromAnybody);
    if (!alone.held())
        refuse(RegisterStatus::Busy, path_);
    Rows file = Files::Stamp::of(path_) == stamp_ ? known_ : readRows(path_);
    const Rows added = without(own, known_);
    file = without(std::move(file), without(known_, own));
    file.insert(file.end(), added.begin(), added.end());
    std::stable_sort(file.begin(), file.end(), [](const QByteArray& a, const QByteArray& b) {
        return reinterpret_cast<const Assets*>(a.constData())->ID < reinterpret_cast<const Assets*>(b.constData())->ID;
    });
    writeRows(path_, file);
    stamp_ = Files::Stamp::of(path_);
    known_ = std::move(own);
    take(file);
}
