// The window "Definiera temakarta".
#include "common/records/Fast.h"
#include "maplib/definitions/OpenMap.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/dialogs/settings/FrmSparO.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapwindow/theme/FplDefTe.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/selection/SelectionFile.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "ui_FormDefinieraTemaKarta.h"

#include <QComboBox>
#include <QMenuBar>

namespace {

enum Column { File, Condition, Title, Colour };
using FplDefTe::Row;

// The colours of the map, in a cell and in the list that opens over it.
class ColourCells : public FrmGetOb::CodeDelegate {
    static constexpr const char* chosen = "chosen";

public:
    using CodeDelegate::CodeDelegate;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        if (index.data(Code).isValid())
            CodeDelegate::paint(painter, option, index);
        else
            QStyledItemDelegate::paint(painter, option, index);
    }
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
        auto* list = new QComboBox(parent);
        list->setObjectName(QStringLiteral("ComboBoxFargKod"));
        const QVariant code = index.data(Code);
        FrmGetOb::FillCodes(*list, ObjectType::Area, FrmGetOb::Defined, code.isValid() ? code.toInt() : -1);
        if (const int work = list->findData(0); work >= 0) // for what is being drawn
            list->removeItem(work);
        if (!code.isValid())
            list->setCurrentIndex(-1);
        connect(list, &QComboBox::activated, this, [this, list] {
            list->setProperty(chosen, true);
            auto* self = const_cast<ColourCells*>(this);
            Q_EMIT self->commitData(list);
            Q_EMIT self->closeEditor(list);
        });
        return list;
    }
    void setEditorData(QWidget*, const QModelIndex&) const override {}
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override {
        if (!editor->property(chosen).toBool()) // only looked at
            return;
        const int code = static_cast<QComboBox*>(editor)->currentData().toInt();
        model->setData(index, int(ObjectType::Area), Type);
        model->setData(index, code, Code);
    }
};

class TFormDefinieraTemaKarta : public QDialog {
public:
    explicit TFormDefinieraTemaKarta(TDataModule1& plan);

private:
    void addMenu();
    void ListBoxUrvalClick(const QString& name);
    void addRow(const Row& row);
    std::vector<Row> rows() const;
    void removeRows(bool all);
    void UpdateButtons();
    void setFile(const QString& file);
    void setModified(bool modified) { setWindowModified(modified && !filling_); }

    void AskSaveChanges();
    void MenuNyClick();
    void MenuOppnaClick();
    void MenuSparaClick();
    void MenuSparaSomClick();
    bool SaveToFile(const QString& file);
    void MenuVerkstallClick();
    void done(int result) override;

    TDataModule1& plan_;
    struct Colours { // of a map that isn't open; it is the current one meanwhile
        explicit Colours(const MapPlace& place) : map(place), here(map.session()) {}
        OpenMap map;
        SessionScope here;
    };
    std::unique_ptr<Colours> colours_;
    Ui::FormDefinieraTemaKarta ui_;
    QAction* apply_ = nullptr;
    QString file_;
    bool filling_ = false;
};

TFormDefinieraTemaKarta::TFormDefinieraTemaKarta(TDataModule1& plan) : plan_(plan) {
    ui_.setupUi(this);
    addMenu();
    if (FrmGetOb::ListCodes(ObjectType::Area, FrmGetOb::Defined).empty())
        colours_ = std::make_unique<Colours>(MapPlace{plan.project().projectFolder, plan.project().property, {}});
    if (FrmGetOb::ListCodes(ObjectType::Area, FrmGetOb::Defined).empty())
        ShowError(QStringLiteral("Gick ej att läsa in ytmaneret"));
    ui_.StringGrid1->setHorizontalHeaderLabels(
        {QStringLiteral("Fil"), QStringLiteral("Villkor"), QStringLiteral("Titel"), QStringLiteral("Färg")});
    ui_.StringGrid1->setItemDelegateForColumn(Colour, new ColourCells(ui_.StringGrid1));
    ui_.StringGrid1->setEditTriggers(QAbstractItemView::AllEditTriggers);
    ui_.StringGrid1->setColumnWidth(File, 100); // the colours, with their names, have what is left
    ui_.StringGrid1->setColumnWidth(Condition, 180);
    ui_.StringGrid1->setColumnWidth(Title, 130);
    ui_.ListBoxUrval->addItems(lagradeUrval(plan));

    connect(ui_.ListBoxUrval, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* item) { ListBoxUrvalClick(item->text()); });
    connect(ui_.ListBoxUrval, &QListWidget::itemActivated, this,
            [this](const QListWidgetItem* item) { ListBoxUrvalClick(item->text()); });
    connect(ui_.StringGrid1, &QTableWidget::itemChanged, this, [this](QTableWidgetItem* item) {
        if (filling_)
            return;
        if (item->column() == Title && item->text().contains(u';')) {
            ShowError(QStringLiteral("En titel får inte innehålla \";\"."));
            item->setText(item->text().remove(u';'));
        }
        setModified(true);
    });
    connect(ui_.ButtonTaBortEnRad, &QPushButton::clicked, this, [this] { removeRows(false); });
    connect(ui_.btnTaBortAlla, &QPushButton::clicked, this, [this] { removeRows(true); });
    connect(ui_.ButtonVerkstall, &QPushButton::clicked, this, [this] { MenuVerkstallClick(); });
    connect(ui_.ButtonStang, &QPushButton::clicked, this, &QDialog::close);
    setFile({});
    UpdateButtons();
    resize(900, 420);
    RestoreFormPos(this);
}

void TFormDefinieraTemaKarta::addMenu() {
    auto* bar = new QMenuBar;
    layout()->setMenuBar(bar);
    QMenu* menu = bar->addMenu(QStringLiteral("&Arkiv"));
    const auto add = [&](const char* name, const char* text, QKeySequence key, auto run) {
        QAction* action = menu->addAction(QString::fromUtf8(text));
        action->setObjectName(QString::fromLatin1(name));
        action->setShortcut(key);
        connect(action, &QAction::triggered, this, run);
        return action;
    };
    add("MenuNy", "&Ny", QKeySequence::New, [this] { MenuNyClick(); });
    add("MenuOppna", "&Öppna...", QKeySequence::Open, [this] { MenuOppnaClick(); });
    add("MenuSpara", "&Spara", QKeySequence::Save, [this] { MenuSparaClick(); });
    add("MenuSparaSom", "Spara s&om...", {}, [this] { MenuSparaSomClick(); });
    menu->addSeparator();
    apply_ = add("MenuVerkstall", "&Verkställ", {}, [this] { MenuVerkstallClick(); });
    menu->addSeparator();
    add("MenuStang", "S&täng", {}, [this] { close(); });
}

// ---- rows ----

void TFormDefinieraTemaKarta::addRow(const Row& row) {
    filling_ = true;
    QTableWidget* grid = ui_.StringGrid1;
    const int line = grid->rowCount();
    grid->insertRow(line);
    for (const auto& [column, text] :
         {std::pair(File, row.selection), {Condition, row.condition}, {Title, row.title}, {Colour, QString()}}) {
        auto* cell = new QTableWidgetItem(text);
        if (column < Title)
            cell->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
        if (column == Condition)
            cell->setToolTip(text);
        grid->setItem(line, column, cell);
    }
    if (row.areaCode) {
        grid->item(line, Colour)->setData(FrmGetOb::CodeDelegate::Type, int(ObjectType::Area));
        grid->item(line, Colour)->setData(FrmGetOb::CodeDelegate::Code, *row.areaCode);
    }
    filling_ = false;
}

std::vector<Row> TFormDefinieraTemaKarta::rows() const {
    std::vector<Row> rows;
    for (int line = 0; line < ui_.StringGrid1->rowCount(); ++line) {
        const auto text = [&](int column) { return ui_.StringGrid1->item(line, column)->text().trimmed(); };
        Row row{text(File), text(Condition), text(Title), {}};
        if (const QVariant code = ui_.StringGrid1->item(line, Colour)->data(FrmGetOb::CodeDelegate::Code);
            code.isValid())
            row.areaCode = code.toInt();
        rows.push_back(row);
    }
    return rows;
}

void TFormDefinieraTemaKarta::ListBoxUrvalClick(const QString& name) {
    QTableWidget* grid = ui_.StringGrid1;
    int line = 0;
    while (line < grid->rowCount() && grid->item(line, File)->text() != name)
        ++line;
    if (line == grid->rowCount()) {
        QString error;
        const auto selection = LasUrvalsfil(urvalsSokvag(name, plan_), &error);
        if (!selection)
            return ShowError(error);
        Row row{name, selection->villkor, QString(selection->titel).remove(u';'), {}};
        if (selection->farg > 0)
            row.areaCode = selection->farg;
        addRow(row);
        setModified(true);
        UpdateButtons();
    }
    grid->setCurrentCell(line, Title, QItemSelectionModel::ClearAndSelect);
}

void TFormDefinieraTemaKarta::removeRows(bool all) {
    QTableWidget* grid = ui_.StringGrid1;
    if (all)
        grid->setRowCount(0);
    else if (grid->currentRow() >= 0)
        grid->removeRow(grid->currentRow());
    setModified(true);
    UpdateButtons();
}

void TFormDefinieraTemaKarta::UpdateButtons() {
    const bool any = ui_.StringGrid1->rowCount() > 0;
    for (QWidget* button : {ui_.ButtonVerkstall, ui_.ButtonTaBortEnRad, ui_.btnTaBortAlla})
        button->setEnabled(any);
    apply_->setEnabled(any);
}

// ---- files ----

void TFormDefinieraTemaKarta::setFile(const QString& file) {
    file_ = file;
    const QString caption = QStringLiteral("Definiera temakarta");
    setWindowTitle((file.isEmpty() ? caption : caption + QStringLiteral(" - ") + Paths::nameOf(file)) +
                   QStringLiteral("[*]"));
}

void TFormDefinieraTemaKarta::AskSaveChanges() {
    if (isWindowModified() && messages().ask(QStringLiteral("Spara ändringarna")) == Answer::Yes)
        MenuSparaClick();
    setModified(false);
}

void TFormDefinieraTemaKarta::MenuNyClick() {
    AskSaveChanges();
    ui_.StringGrid1->setRowCount(0);
    setFile({});
    UpdateButtons();
}

void TFormDefinieraTemaKarta::MenuOppnaClick() {
    AskSaveChanges();
    QString file;
    if (!FrmSparO::AskFileName(true, QStringLiteral("Tema kartor"), FastighetsFil({}, plan_.project()), file,
                               QStringLiteral("*.TEM")))
        return;
    const Text::Lines text = Text::readLines(file);
    if (!text.ok)
        return ShowError(text.error);
    MenuNyClick();
    for (const QString& line : text.lines)
        if (const Row row = FplDefTe::rowOf(line); !row.selection.isEmpty())
            addRow(row);
    setFile(file);
    UpdateButtons();
}

bool TFormDefinieraTemaKarta::SaveToFile(const QString& file) {
    QStringList lines;
    for (const Row& row : rows())
        lines += FplDefTe::lineOf(row);
    QString error;
    if (!Text::writeLines(file, lines, Text::CodePage::Ansi1252, &error)) {
        ShowError(error);
        return false;
    }
    setFile(file);
    setModified(false);
    return true;
}

void TFormDefinieraTemaKarta::MenuSparaClick() {
    if (file_.isEmpty())
        MenuSparaSomClick();
    else
        SaveToFile(file_);
}

void TFormDefinieraTemaKarta::MenuSparaSomClick() {
    QString file = file_;
    if (FrmSparO::AskFileName(false, QStringLiteral("Tema kartor"), FastighetsFil({}, plan_.project()), file,
                              QStringLiteral("*.TEM")))
        SaveToFile(file);
}

// ---- the map ----

void TFormDefinieraTemaKarta::MenuVerkstallClick() {
    colours_.reset();
    if (!standMap().open(true) || !mapMayChange())
        return;
    standMap().clearMarkedStand();
    const QString error = FplDefTe::WriteThemeLegend(rows(), TemaLegendStorlek(plan_),
                                                     FastighetsFil(QStringLiteral("TEMA.LEG"), plan_.project()));
    if (!error.isEmpty())
        return ShowError(error);
    QStringList wrong;
    {
        LongRun run(QStringLiteral("Skapar temakarta..."));
        FplDefTe::colourStands(rows(), plan_, run, &wrong);
    }
    FrmTemaK::ShowLegend(QStringLiteral("TEMA.LEG"), plan_);
    standMap().showFilledAreas();
    if (!wrong.isEmpty())
        ShowWarning(QStringLiteral("Villkoret i urvalet %1 kan inte tolkas. Inga bestånd fick dess färg.")
                        .arg(wrong.join(QStringLiteral(", "))));
    close();
}

void TFormDefinieraTemaKarta::done(int result) {
    AskSaveChanges();
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

void FplDefTe::ShowDefineThemeMap() {
    TDataModule1& plan = DataModule1();
    if (!plan.isOpen())
        return ShowError(QStringLiteral("Ingen fastighet är öppen."));
    TFormDefinieraTemaKarta(plan).exec();
}
