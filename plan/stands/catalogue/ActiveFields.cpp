#include "plan/stands/catalogue/ActiveFields.h"

#include "plan/data/MainForm.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/MdiWindows.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QSet>
#include <QTableWidget>

// ---- the form and the table ----------------------------------------------------------------------------------------

void ActiveFields::propertyChanged() {
    for (const auto& control : std::exchange(hidden_, {}))
        if (control)
            control->setVisible(true);
    const auto catalogue = readFieldCatalogue(AktivaFaltFil(window().session().project));
    if (!catalogue)
        return;
    Table& stands = window().stands();
    const ControlsGuard still(stands);
    static const QStringList always{QStringLiteral("SKIFTE"), QStringLiteral("AVDNR"), QStringLiteral("AVDDEL"),
                                    QStringLiteral("AVDSKIKT")};
    QSet<const Field*> shown, notInForm;
    for (const QString& name : always)
        shown.insert(&stands.field(name));
    for (const CatalogueField& line : *catalogue) {
        Field* field = stands.findField(line.field);
        if (!field)
            continue;
        field->setDisplayLabel(line.name);
        field->setDisplayWidth(std::max(field->displayWidth(), int(line.name.size())));
        if (line.table)
            shown.insert(field);
        else
            shown.remove(field);
        if (!line.form)
            notInForm.insert(field);
    }
    for (const auto& field : stands.fields())
        field->setVisible(shown.contains(field.get()));

    for (QWidget* control : window().findChildren<QWidget*>()) {
        const Field* field = nullptr;
        if (qobject_cast<QLabel*>(control)) {
            if (control->objectName().startsWith(u"Label"))
                field = stands.findField(control->objectName().mid(5));
            if (field && field->name() != control->objectName().mid(5))
                field = nullptr; // another word that only looks alike: LabelAvdnr
        } else if (qobject_cast<QLineEdit*>(control) || qobject_cast<QComboBox*>(control) ||
                   qobject_cast<QCheckBox*>(control)) {
            field = window().binder().fieldOf(control);
            if (!field && control->objectName().startsWith(u"DBEdit")) // its part writes it: DIAM, HOJD
                field = stands.findField(control->objectName().mid(6));
        }
        if (field && notInForm.contains(field))
            hidden_.emplace_back(control);
    }
    refresh();
}

// Other parts show and hide controls by what the stand holds.
void ActiveFields::refresh() {
    for (const auto& control : hidden_)
        if (control && !control->isHidden())
            control->hide();
}

// ---- the window ----------------------------------------------------------------------------------------------------

namespace {

enum Column { Variable, Name, FirstFlag, ColumnCount = 7 };
constexpr bool CatalogueField::*flags[] = {&CatalogueField::table, &CatalogueField::form, &CatalogueField::filter,
                                           &CatalogueField::isProtected, &CatalogueField::exported};

class TFormAktivaFalt : public QDialog {
public:
    explicit TFormAktivaFalt(std::vector<CatalogueField> fields) : fields_(std::move(fields)) {
        setObjectName(QStringLiteral("TFormAktivaFalt"));
        setWindowTitle(QStringLiteral("Aktiva fält"));
        auto* column = new QVBoxLayout(this);
        grid_ = new QTableWidget(int(fields_.size()), ColumnCount);
        grid_->setObjectName(QStringLiteral("Grid"));
        grid_->setHorizontalHeaderLabels({QStringLiteral("Variabel"), QStringLiteral("Namn"), QStringLiteral("Tabell"),
                                          QStringLiteral("Formulär"), QStringLiteral("Filter"),
                                          QStringLiteral("Skyddat"), QStringLiteral("Export")});
        grid_->setTabKeyNavigation(false); // Tab goes on to "OK"
        grid_->verticalHeader()->hide();
        grid_->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
        grid_->horizontalHeader()->setHighlightSections(false);
        grid_->setEditTriggers(QAbstractItemView::AllEditTriggers);
        for (int row = 0; row < grid_->rowCount(); ++row) {
            const CatalogueField& field = fields_[size_t(row)];
            auto* variable = new QTableWidgetItem(field.field);
            variable->setFlags(Qt::ItemIsEnabled);
            grid_->setItem(row, Variable, variable);
            grid_->setItem(row, Name, new QTableWidgetItem(field.name));
            for (int flag = 0; flag < 5; ++flag) {
                auto* cell = new QTableWidgetItem;
                cell->setFlags(Qt::ItemIsEnabled | Qt::ItemIsUserCheckable);
                cell->setCheckState(field.*flags[flag] ? Qt::Checked : Qt::Unchecked);
                grid_->setItem(row, FirstFlag + flag, cell);
            }
        }
        connect(grid_->horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int section) {
            if (section >= FirstFlag)
                toggleColumn(section);
        });
        grid_->horizontalHeader()->setSectionsClickable(true);
        grid_->setColumnWidth(Variable, 160);
        grid_->horizontalHeader()->setSectionResizeMode(Name, QHeaderView::Stretch);
        for (int section = FirstFlag; section < ColumnCount; ++section) {
            grid_->setColumnWidth(section, fontMetrics().horizontalAdvance(QStringLiteral("Formulär")) + 20);
            grid_->horizontalHeaderItem(section)->setToolTip(QStringLiteral("Klicka för att märka eller tömma alla"));
        }
        column->addWidget(grid_);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        resize(780, 560);
        RestoreFormPos(this);
    }

    std::vector<CatalogueField> fields() const {
        std::vector<CatalogueField> edited = fields_;
        for (size_t row = 0; row < edited.size(); ++row) {
            edited[row].name = grid_->item(int(row), Name)->text().trimmed();
            for (int flag = 0; flag < 5; ++flag)
                edited[row].*flags[flag] = grid_->item(int(row), FirstFlag + flag)->checkState() == Qt::Checked;
        }
        return edited;
    }

    void done(int result) override {
        setFocus(); // ends an edit in its cell
        SaveFormPos(this);
        QDialog::done(result);
    }

private:
    void toggleColumn(int column) {
        bool all = true;
        for (int row = 0; row < grid_->rowCount(); ++row)
            all = all && grid_->item(row, column)->checkState() == Qt::Checked;
        for (int row = 0; row < grid_->rowCount(); ++row)
            grid_->item(row, column)->setCheckState(all ? Qt::Unchecked : Qt::Checked);
    }
    std::vector<CatalogueField> fields_;
    QTableWidget* grid_;
};

// Without a catalogue every field is in the form and the filter; "Ok" then changes nothing.
std::vector<CatalogueField> presentState(const Table& stands) {
    std::vector<CatalogueField> fields;
    for (const auto& field : stands.fields())
        fields.push_back({field->name(), field->displayLabel(), field->isVisible(), true, true, false, false});
    return fields;
}

} // namespace

void VisaAktivaFalt(TFormMdiFplAvd& window) {
    const QString path = AktivaFaltFil(window.session().project);
    QString error;
    const auto catalogue = readFieldCatalogue(path, &error);
    if (!error.isEmpty()) {
        ShowError(error);
        return;
    }
    TFormAktivaFalt form(catalogue ? *catalogue : presentState(window.stands()));
    if (form.exec() != QDialog::Accepted)
        return;
    const WaitCursor hourglass;
    if (!writeFieldCatalogue(path, form.fields(), &error)) {
        ShowError(error);
        return;
    }
    window.propertyChanged();
}
