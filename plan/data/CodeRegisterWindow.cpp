#include "plan/data/CodeRegisterWindow.h"

#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/TableGrid.h"
#include "platform/widgets/TableNavigator.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTableWidget>

namespace {

struct Look {
    const char* title;
    QStringList columns; // of the grid
};

Look lookOf(CodeRegister number) {
    switch (number) {
    case CodeRegister::BONITET:
        return {"Boniteter", {"H100", "BONITET1", "BONITET2", "BONITET3", "AGETILLBRH"}};
    case CodeRegister::KVCUT:
        return {"Åtgärder",
                {"ATGKOD", "ATGNAMN", "ATGKLASS", "ATGSORT", "KOSTHA", "ATGKOMB1", "ATGKOMB2", "ATGKOMB3",
                 "BidragAktivt", "ATGOSI", "ATGEGEN", "ATGSTAND", "SVSKOD"}};
    case CodeRegister::TREESLAG:
        return {"Trädslag", {"KOD", "NAMN", "SUMMA", "SORT1", "SORT2", "SORT3", "SORT4", "SORT5"}};
    case CodeRegister::BESKRIV:
        return {"Beskrivningar",
                {"KVISKOD", "BESKRTXT", "KATEGORI", "AGOSLAG", "COLOR", "OSIKOD", "EGENKOD", "STANDARD", "SVSKOD"}};
    case CodeRegister::COUNTY:
        return {"Län", {"COUNTYKOD", "COUNTY", "BREDDGRAD", "HOJDOHAVET", "GRPBONITET"}};
    case CodeRegister::LANDUSE:
        return {"Ägoslag", {"AGOSLAGSKOD", "LANDUSE", "GRUPPKOD", "VARDEHA"}};
    case CodeRegister::SORTIM:
        return {"Sortiment",
                {"SORTID", "SORTTEXT", "SORTKOD", "SORTENHET", "PRISLISTTYP", "Pris", "OMFTALM3FUB", "MINDIAM"}};
    case CodeRegister::RESURS:
        return {"Resurser", {"FRKOD", "FRNAMN", "FRMENHET", "FRTENHET", "FRPREST", "FRKOST"}};
    default:
        return {"Biotoper", {"ID", "KOD", "TEXT"}};
    }
}

// Prices of the current assortment: a row for each quality, a column for each top diameter, and the quality's
// surcharge first.
class PriceGrid : public QTableWidget {
public:
    PriceGrid(Table& table, QWidget* parent) : QTableWidget(5, 22, parent), table_(table) {
        setObjectName(QStringLiteral("GridPriser"));
        QStringList titles{QStringLiteral("Tillägg %")}, rows;
        for (int diameter = 10; diameter <= 50; diameter += 2)
            titles << QStringLiteral("%1 cm").arg(diameter);
        for (int quality = 1; quality <= 5; ++quality)
            rows << QStringLiteral("Kvalitet %1").arg(quality);
        setHorizontalHeaderLabels(titles);
        setVerticalHeaderLabels(rows);
        horizontalHeader()->setDefaultSectionSize(fontMetrics().horizontalAdvance(QStringLiteral("99 cm")) + 18);
        setColumnWidth(0, fontMetrics().horizontalAdvance(titles[0]) + 18);
        verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
        setFixedHeight(horizontalHeader()->sizeHint().height() + 5 * verticalHeader()->defaultSectionSize() +
                       style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 4);
        connect(&table, &Table::recordChanged, this, [this] { showPrices(); });
        connect(&table, &Table::fieldChanged, this, [this](Field* field) {
            if (field->name() == u"PRISLISTTYP")
                showPrices();
        });
        connect(this, &QTableWidget::cellChanged, this, [this](int row, int column) { store(row, column); });
        showPrices();
    }

private:
    Field& fieldAt(int row, int column) const {
        return table_.field(column ? QStringLiteral("PRIS_KVAL_DIAM_%1%2").arg(row + 1).arg(8 + 2 * column)
                                   : QStringLiteral("PRIS_KVAL_%1").arg(row + 1));
    }
    void showPrices() {
        const QSignalBlocker still(this);
        const bool any = !table_.record().isEmpty();
        setEnabled(any && !table_.row<Sortim>().PRISLISTTYP);
        for (int row = 0; row < rowCount(); ++row)
            for (int column = 0; column < columnCount(); ++column) {
                auto* cell = new QTableWidgetItem(any ? fieldAt(row, column).editText() : QString());
                cell->setTextAlignment(Qt::AlignRight | Qt::AlignVCenter);
                setItem(row, column, cell);
            }
    }
    void store(int row, int column) {
        try {
            table_.edit();
            fieldAt(row, column).setEditText(item(row, column)->text());
        } catch (const RegisterError& error) {
            messages().error(error.text());
            showPrices();
        }
    }
    Table& table_;
};

class TFormKodregister : public QDialog {
public:
    TFormKodregister(CodeRegister number, bool choosing)
        : table_(Datapaket::Oppna(number)), searched_(lookOf(number).columns) {
        const Look look = lookOf(number);
        setObjectName(QStringLiteral("TFormKodregister%1").arg(int(number)) + (choosing ? "Val" : ""));
        setWindowTitle(QString::fromUtf8(look.title));
        auto* column = new QVBoxLayout(this);
        auto* head = new QHBoxLayout;
        column->addLayout(head);
        auto* label = new QLabel(QStringLiteral("&Sök:"));
        search_ = new QLineEdit;
        search_->setObjectName(QStringLiteral("EditSok"));
        search_->setClearButtonEnabled(true);
        label->setBuddy(search_);
        head->addWidget(label);
        head->addWidget(search_, 1);

        grid_ = new TableGrid;
        grid_->setObjectName(QStringLiteral("Grid"));
        column->addWidget(grid_, 1);
        showColumns(number, choosing, look);
        grid_->setTable(&table_);

        auto* buttons =
            new QDialogButtonBox(choosing ? QDialogButtonBox::Ok | QDialogButtonBox::Cancel : QDialogButtonBox::Close);
        if (choosing) {
            connect(grid_, &QAbstractItemView::doubleClicked, this, [this] { accept(); });
        } else {
            auto* navigator = new TableNavigator;
            navigator->setObjectName(QStringLiteral("DBNavigator"));
            navigator->setTable(&table_);
            head->addWidget(navigator);
            buttons->button(QDialogButtonBox::Close)->setAutoDefault(false); // Enter ends a search or an entry
            if (number == CodeRegister::SORTIM)
                column->addWidget(new PriceGrid(table_, this));
            auto* file = new QLabel(HelpregSokvag(number, DataModule1()));
            file->setObjectName(QStringLiteral("LabelFil"));
            file->setTextInteractionFlags(Qt::TextSelectableByMouse);
            column->addWidget(file);
        }
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(search_, &QLineEdit::textChanged, this, [this](const QString& text) { filter(text.trimmed()); });
        resize(choosing ? QSize(460, 520) : QSize(860, 560));
        RestoreFormPos(this);
        (choosing ? static_cast<QWidget*>(search_) : grid_)->setFocus();
    }
    ~TFormKodregister() override {
        grid_->setTable(nullptr);
        table_.setFilter({});
        table_.setFiltered(false);
        table_.close();
    }

    // The edit is stored when the window closes; one that is refused keeps it open.
    void done(int result) override {
        if (table_.isEditing()) {
            try {
                table_.post();
            } catch (const RegisterError& error) {
                if (messages().ask(error.text() + QStringLiteral("\n\nVill du ta tillbaka ändringen?")) != Answer::Yes)
                    return;
                table_.cancel();
            }
        }
        SaveFormPos(this);
        QDialog::done(result);
    }

private:
    // A choice needs what the property uses: its own code system, and the yield where it lies.
    void showColumns(CodeRegister number, bool choosing, const Look& look) {
        const TDataModule2& module = DataModule2();
        QStringList columns = look.columns;
        if (choosing) {
            const TDataModule1& plan = DataModule1();
            if (number == CodeRegister::KVCUT)
                columns = {plan.KdosystemCutFieldname(), "ATGNAMN", "ATGKLASS"};
            else if (number == CodeRegister::BESKRIV)
                columns = {plan.KdosystemBeskFieldname(), "BESKRTXT", "KATEGORI"};
            else if (number == CodeRegister::BONITET)
                columns = {"H100", QStringLiteral("BONITET%1").arg(yieldGroup(DataModule1())), "AGETILLBRH"};
        }
        grid_->setColumns(columns);
        grid_->setEditable(!choosing);
        for (const QString& name : columns)
            if (const Choices* choices = module.choicesOf(table_.field(name))) {
                QStringList texts;
                for (const Choice& choice : *choices)
                    texts << choice.text;
                grid_->setChoices(name, texts);
            }
        // Stands and lists hold these codes.
        const bool fixed = number != CodeRegister::BONITET && number != CodeRegister::COUNTY;
        const QString code = look.columns.first();
        grid_->canEdit = [fixed, code](const Field& field, QByteArrayView) { return !fixed || field.name() != code; };
    }

    void filter(const QString& text) {
        if (text.isEmpty()) {
            table_.setFiltered(false);
            return;
        }
        table_.setFilter([this, text](QByteArrayView record) {
            for (const QString& name : searched_)
                if (Text::lower(table_.field(name).displayText(record)).contains(Text::lower(text)))
                    return true;
            return false;
        });
        table_.setFiltered(true);
    }

    Table& table_;
    QStringList searched_;
    QLineEdit* search_;
    TableGrid* grid_;
};

// The register's row with this value, or the chosen row's value in its place.
bool choose(CodeRegister number, const QString& field, QVariant& value) {
    try {
        TFormKodregister window(number, true);
        Table& table = DataModule2().table(number);
        table.locate(field, value);
        if (window.exec() != QDialog::Accepted || table.record().isEmpty())
            return false;
        value = table.field(field).value();
        return true;
    } catch (const RegisterError& error) {
        ShowError(error.text());
        return false;
    }
}

bool choose(CodeRegister number, const QString& field, int& code) {
    QVariant value = code;
    if (!choose(number, field, value))
        return false;
    code = value.toInt();
    return true;
}

} // namespace

void VisaKodregister(CodeRegister number) {
    try {
        TFormKodregister(number, false).exec();
    } catch (const RegisterError& error) {
        ShowError(error.text());
    }
}

bool ValjBonitet(QString& h100) {
    QVariant value = h100.trimmed();
    if (!choose(CodeRegister::BONITET, QStringLiteral("H100"), value))
        return false;
    h100 = value.toString().trimmed();
    return true;
}

bool ValjAtgard(int& code) {
    return choose(CodeRegister::KVCUT, DataModule1().KdosystemCutFieldname(), code);
}

bool ValjBeskrivning(int& code) {
    return choose(CodeRegister::BESKRIV, DataModule1().KdosystemBeskFieldname(), code);
}
