#include "plan/stands/runs/PriorityChange.h"

#include "common/records/Avd.h"
#include "plan/data/property/RunScope.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/widgets/Application.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QPushButton>
#include <QSpinBox>
#include <QVBoxLayout>

static QString settingsKey(bool fromYears) {
    return Settings::root + (fromYears ? QStringLiteral("\\Prioritet\\1-10") : QStringLiteral("\\Prioritet\\1-3"));
}

PriorityTable::PriorityTable(bool fromYears)
    : values(fromYears ? std::vector<int>{1, 1, 1, 2, 2, 2, 2, 3, 3, 3} : std::vector<int>{1, 4, 8}),
      fromYears_(fromYears) {
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = Settings::integer(settingsKey(fromYears), QString::number(i + 1), values[i]);
}

void PriorityTable::remember() const {
    for (size_t i = 0; i < values.size(); ++i)
        Settings::setInteger(settingsKey(fromYears_), QString::number(i + 1), values[i]);
}

int PriorityTable::translate(int priority) const {
    if (priority < 1)
        return priority;
    if (priority <= int(values.size()))
        return values[size_t(priority - 1)];
    return fromYears_ ? 4 : 11;
}

bool BytPrioriteter(TDataModule1& plan, const PriorityTable& table, LongRun& run) {
    const RunScope scope(plan);
    Register stands;
    CheckRegister(stands, stands.open(plan.TableAVD.path(), plan.TableAVD.definition()));
    RegisterTransaction transaction(stands);
    CheckRegister(stands, transaction.status());
    const std::vector<qint64> rows = stands.positions();
    run.setMaximum(qint64(rows.size()));
    for (const qint64 row : rows) {
        CheckRegister(stands, stands.goTo(row));
        QByteArray record = stands.record();
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        for (qint16& priority : stand.PRI)
            priority = qint16(table.translate(priority));
        if (record != stands.record()) {
            stand.SENASTDATUM.set(QDate::currentDate());
            CheckRegister(stands, stands.update(record));
        }
        if (!run.step())
            return false;
    }
    CheckRegister(stands, transaction.commit());
    return true;
}

namespace {

class TfrmChangePriority : public QDialog {
public:
    explicit TfrmChangePriority(bool fromYears) : table_(fromYears) {
        setObjectName(QStringLiteral("frmChangePriority"));
        setWindowTitle(QStringLiteral("Byte av prioritet"));
        auto* column = new QVBoxLayout(this);
        auto* group = new QGroupBox(fromYears ? QStringLiteral("Byte från 1-10") : QStringLiteral("Byte från 1-3"));
        column->addWidget(group);
        auto* lines = new QFormLayout(group);
        for (size_t i = 0; i < table_.values.size(); ++i) {
            auto* edit = new QSpinBox;
            edit->setObjectName(QStringLiteral("ed%1%2").arg(fromYears ? 1 : 3).arg((i + 1) % 10)); // ed10 is the tenth
            edit->setRange(0, fromYears ? 3 : 10);
            edit->setValue(table_.values[i]);
            lines->addRow(QStringLiteral("Prioritet %1 blir").arg(i + 1), edit);
            edits_.push_back(edit);
        }
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        auto* go = buttons->addButton(QStringLiteral("&Verkställ"), QDialogButtonBox::AcceptRole);
        go->setObjectName(QStringLiteral("btnGo"));
        column->addWidget(buttons);
        go->setDefault(true);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] { btnGoClick(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }

private:
    void btnGoClick() {
        for (size_t i = 0; i < edits_.size(); ++i)
            table_.values[i] = edits_[i]->value();
        table_.remember();
        const WaitCursor hourglass;
        try {
            LongRun run(windowTitle());
            if (BytPrioriteter(DataModule1(), table_, run))
                accept();
        } catch (const RegisterError& error) {
            ShowError(QStringLiteral("Bestånden har kvar sina prioriteter.\n") + error.text());
        }
    }
    PriorityTable table_;
    std::vector<QSpinBox*> edits_;
};

} // namespace

bool VisaBytePrioritet(bool fromYears) {
    return TfrmChangePriority(fromYears).exec() == QDialog::Accepted;
}
