#include "plan/stands/notes/ParcelNames.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "platform/base/Messages.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/rtf/Rtf.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"

#include <QBoxLayout>
#include <QDialog>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QTableWidget>

constexpr int parcelText = 1;

std::vector<ParcelName> parcelNames(TDataModule1& plan) {
    QHash<StandKey, QString> names;
    if (plan.TableTLG.isOpen()) {
        const Field& text = plan.TableTLG.field(u"FRITEXT");
        for (RegisterWalk walk(plan.TableTLG); walk.next();)
            if (walk.row<Tillreg>().TYP == parcelText)
                names.insert(StandKey::ofRecord(walk.record()),
                             Rtf::toPlainText(text.value(walk.record()).toString()).trimmed());
    }
    std::vector<ParcelName> parcels;
    QSet<StandKey> seen;
    for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        const StandKey stand = StandKey::ofRecord(walk.record()), key = fritextKey(parcelText, stand);
        if (seen.contains(key))
            continue;
        seen.insert(key);
        parcels.push_back({stand.part(StandKey::SKIFTE), names.value(key), stand});
    }
    return parcels;
}

bool storeParcelNames(const std::vector<ParcelName>& names, const std::vector<ParcelName>& shown, TDataModule1& plan) {
    const std::vector<ParcelName> stored = parcelNames(plan);
    for (const ParcelName& parcel : names) {
        const auto nameIn = [&](const std::vector<ParcelName>& list) {
            for (const ParcelName& each : list)
                if (fritextKey(parcelText, each.key) == fritextKey(parcelText, parcel.key))
                    return each.name;
            return QString();
        };
        // A name that was only looked at keeps its stored form, or the one that somebody else has given it since.
        const QString before = nameIn(shown), now = nameIn(stored);
        if (parcel.name == before)
            continue;
        if (!SparaFritext(parcelText, parcel.key, parcel.name, plan))
            return false;
        if (now != before && now != parcel.name)
            ShowWarning(QStringLiteral("Någon annan har kallat skifte %1 för \"%2\". Det som du skrev gäller nu.")
                            .arg(parcel.parcel, now));
    }
    return true;
}

namespace {

class TFormSkiftesNamn : public QDialog {
public:
    explicit TFormSkiftesNamn(bool pick) {
        setObjectName(QStringLiteral("TFormSkiftesNamn"));
        setWindowTitle(QStringLiteral("Skiftes namn"));
        auto* column = new QVBoxLayout(this);
        grid_ = new QTableWidget;
        grid_->setObjectName(QStringLiteral("Grid"));
        grid_->setColumnCount(2);
        grid_->setHorizontalHeaderLabels({QStringLiteral("Skifte"), QStringLiteral("Namn")});
        grid_->horizontalHeader()->setStretchLastSection(true);
        grid_->horizontalHeader()->setHighlightSections(false);
        grid_->setColumnWidth(0, fontMetrics().horizontalAdvance(u'0') * 10);
        grid_->verticalHeader()->hide();
        grid_->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
        grid_->setSelectionMode(QAbstractItemView::SingleSelection);
        grid_->setSelectionBehavior(pick ? QAbstractItemView::SelectRows : QAbstractItemView::SelectItems);
        grid_->setEditTriggers(pick ? QAbstractItemView::NoEditTriggers : QAbstractItemView::AllEditTriggers);
        grid_->setTabKeyNavigation(false);
        column->addWidget(grid_);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        if (pick)
            connect(grid_, &QTableWidget::cellDoubleClicked, this, &QDialog::accept);
        resize(380, 340);
        RestoreFormPos(this);
    }

    void fill(const std::vector<ParcelName>& parcels, const QString& current) {
        parcels_ = parcels;
        grid_->setRowCount(int(parcels.size()));
        for (int row = 0; row < grid_->rowCount(); ++row) {
            auto* number = new QTableWidgetItem(parcels[size_t(row)].parcel);
            number->setFlags(number->flags() & ~Qt::ItemIsEditable);
            grid_->setItem(row, 0, number);
            grid_->setItem(row, 1, new QTableWidgetItem(parcels[size_t(row)].name));
            if (parcels[size_t(row)].parcel == current)
                grid_->setCurrentCell(row, 1);
        }
        if (grid_->currentRow() < 0)
            grid_->setCurrentCell(0, 1);
    }

    int chosen() const { return grid_->currentRow(); }
    std::vector<ParcelName> parcels() const {
        std::vector<ParcelName> edited = parcels_;
        for (size_t row = 0; row < edited.size(); ++row)
            edited[row].name = grid_->item(int(row), 1)->text().trimmed();
        return edited;
    }

    void done(int result) override {
        grid_->setCurrentItem(grid_->currentItem()); // ends an edit in its cell
        setFocus();
        SaveFormPos(this);
        QDialog::done(result);
    }

private:
    QTableWidget* grid_;
    std::vector<ParcelName> parcels_;
};

} // namespace

bool VisaSkiftesNamn(bool pick, QString& parcel, QString& name) {
    TFormSkiftesNamn window(pick);
    std::vector<ParcelName> shown;
    {
        const WaitCursor hourglass;
        shown = parcelNames(DataModule1());
        window.fill(shown, parcel.trimmed());
    }
    if (window.exec() != QDialog::Accepted)
        return false;
    const std::vector<ParcelName> parcels = window.parcels();
    if (!pick)
        return storeParcelNames(parcels, shown, DataModule1());
    if (window.chosen() < 0)
        return false;
    parcel = parcels[size_t(window.chosen())].parcel;
    name = parcels[size_t(window.chosen())].name;
    return true;
}
