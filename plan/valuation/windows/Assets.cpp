#include "plan/valuation/windows/Assets.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/PlanSession.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "ui_Assets.h"

namespace {

class TfrmAssets : public QDialog {
public:
    TfrmAssets(Table& table, const QString& caption) : table_(table) {
        ui_.setupUi(this);
        setObjectName(QStringLiteral("TfrmAssets"));
        setWindowTitle(caption);
        for (const char16_t* money : {u"NETTOHA", u"NETTOFAST"})
            table.field(money).setDisplayFormat(QStringLiteral(",0.##"));
        binder_ = new FormBinder(this);
        binder_->setTable(QStringLiteral("ASSETS"), &table);
        ui_.navMove->setVisibleButtons(
            {TableNavigator::First, TableNavigator::Prior, TableNavigator::Next, TableNavigator::Last});
        ui_.navEdit->setVisibleButtons({TableNavigator::Insert, TableNavigator::Delete, TableNavigator::Post,
                                        TableNavigator::Cancel, TableNavigator::Refresh});
        ui_.navEdit->onInsert = [this] { insert(); };
        ui_.DBGrid1->setColumns({"ID", "TEXT", "AREAL", "NETTOHA", "NETTOFAST"});
        connect(ui_.btnNy, &QPushButton::clicked, this, [this] { insert(); });
        connect(ui_.btnTaBort, &QPushButton::clicked, this, [this] {
            if (!table_.isEmpty())
                table_.remove();
        });
        connect(ui_.btnKlar, &QPushButton::clicked, this, &QDialog::accept);
        for (QLineEdit* number : {ui_.edId, ui_.edNettoFast, ui_.edAreal, ui_.edNettoHa})
            number->setMaximumWidth(fontMetrics().horizontalAdvance(QStringLiteral("-999 999 999,00")) + 16);
        new TMinEnter(this);
        resize(700, 440);
        RestoreFormPos(this);
    }

private:
    void insert() {
        int last = 0;
        for (RegisterWalk walk(table_); walk.next();)
            last = std::max<int>(last, walk.row<Assets>().ID);
        table_.insert();
        table_.field(u"ID").setInteger(last + 1);
        ui_.edText->setFocus();
    }
    void done(int result) override {
        if (!binder_->tryStore(focusWidget()))
            return;
        table_.refresh(); // stores a row that is being edited
        SaveFormPos(this);
        QDialog::done(result);
    }
    Table& table_;
    Ui::Assets ui_;
    FormBinder* binder_;
};

} // namespace

void ValueTypes::VisaVardeslag() {
    TfrmAssets(DataModule1().TableASSETS, QStringLiteral("Värdeslag")).exec();
}

void ValueTypes::VisaBudgetposter() {
    DataModule1().catchUp();
    TfrmAssets(DataModule1().TableBPOSTER, QStringLiteral("Budgetposter")).exec();
}
