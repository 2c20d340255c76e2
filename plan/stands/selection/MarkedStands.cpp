#include "plan/stands/selection/MarkedStands.h"
#include "common/records/Avd.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"

#include <QHeaderView>

namespace {

constexpr const char* columns[] = {"SKIFTE",   "AVDNR", "AREAL", "ALDER", "VOLTOT", "H100", "DIAM",
                                   "MALKLASS", "TSL1",  "TSL2",  "TSL3",  "TSL4",   "TSL5", "TSL6"};

constexpr int areaRole = Qt::UserRole, volumeRole = Qt::UserRole + 1; // of the first column

QString cellText(const Field& field, QByteArrayView stand) {
    const double number = field.definition().number(stand);
    if (field.name() == QLatin1String("AREAL"))
        return Numbers::formatFixedSv(number, 2, 7);
    if (field.name() == QLatin1String("VOLTOT"))
        return Numbers::formatFixedSv(number, 0, 7);
    if (field.name() == QLatin1String("DIAM"))
        return Numbers::formatFixedSv(number / 10, 0); // cm
    return field.displayText(stand);
}

} // namespace

MarkedStands::MarkedStands(QWidget* parent) : QTableWidget(0, 1 + int(std::size(columns)), parent) {
    QStringList titles{QStringLiteral(" ")};
    for (const char* column : columns)
        titles << DataModule1().TableAVD.field(QString::fromLatin1(column)).displayLabel();
    setHorizontalHeaderLabels(titles);
    setColumnHidden(0, true);
    horizontalHeader()->setHighlightSections(false);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    for (int i = 1; i < columnCount(); ++i)
        setColumnWidth(i, std::max(44, fontMetrics().horizontalAdvance(titles[i]) + 14));
}

void MarkedStands::append(const StandKey& key, RegisterWalk& stands) {
    const int row = rowCount();
    insertRow(row);
    marked_.insert(key);
    setItem(row, 0, new QTableWidgetItem(key.text()));
    const auto cell = [&](int column, const QString& text, bool number) {
        auto* item = new QTableWidgetItem(text);
        item->setTextAlignment((number ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
        setItem(row, column, item);
    };
    if (stands.isOpen() && stands.find(key.values())) {
        const Avd& stand = stands.row<Avd>();
        item(row, 0)->setData(areaRole, double(stand.AREAL));
        item(row, 0)->setData(volumeRole, double(stand.VOLTOT));
        area_ += stand.AREAL;
        volume_ += stand.VOLTOT;
        for (size_t i = 0; i < std::size(columns); ++i) {
            const Field& field = DataModule1().TableAVD.field(QString::fromLatin1(columns[i]));
            cell(int(i) + 1, cellText(field, stands.record()),
                 i < 2 || (field.definition().isNumber() && !field.onGetText));
        }
    } else {
        cell(1, key.part(StandKey::SKIFTE), true);
        cell(2, key.part(StandKey::AVDNR), true);
        cell(3, QStringLiteral("Saknas"), true);
    }
}

void MarkedStands::setStands(const QStringList& keys) {
    clearStands();
    setUpdatesEnabled(false);
    RegisterWalk stands(DataModule1().TableAVD);
    for (const QString& key : keys)
        if (!marked_.contains(StandKey(key)))
            append(StandKey(key), stands);
    setUpdatesEnabled(true);
    Q_EMIT changed();
}

void MarkedStands::add(const StandKey& key) {
    if (!marked_.contains(key)) {
        RegisterWalk stands(DataModule1().TableAVD);
        append(key, stands);
        Q_EMIT changed();
    }
    setCurrentCell(int(keys().indexOf(key.text())), 1);
}

void MarkedStands::removeCurrent() {
    const int row = currentRow();
    if (row < 0)
        return;
    marked_.remove(current());
    area_ -= item(row, 0)->data(areaRole).toDouble();
    volume_ -= item(row, 0)->data(volumeRole).toDouble();
    removeRow(row);
    Q_EMIT changed();
}

void MarkedStands::clearStands() {
    setRowCount(0);
    marked_.clear();
    area_ = volume_ = 0;
    Q_EMIT changed();
}

QStringList MarkedStands::keys() const {
    QStringList keys;
    for (int row = 0; row < rowCount(); ++row)
        keys << item(row, 0)->text();
    return keys;
}

StandKey MarkedStands::current() const {
    return currentRow() < 0 ? StandKey() : StandKey(item(currentRow(), 0)->text());
}
