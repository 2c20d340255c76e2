#include "plan/mapedit/windows/FrmAttri.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/Counter.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/StandStep.h"
#include "plan/mapedit/edit/ToolState.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FocusRules.h"

#include <QApplication>
#include <QCheckBox>
#include <QCoreApplication>
#include <QDoubleSpinBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QTableWidget>
#include <QToolButton>
#include <QWindow>

namespace {

// Names the current object whatever has been changed of it; 0: there is none. With a code, only one of that code: tools
// choose codes for what is to come, too.
quint32 currentObject(ObjectType type, int code = -1) {
    return toolState().current.visit(type, [&]<class Object>(Ref<Object> ref) -> quint32 {
        const MapStore& store = mapStore();
        const auto isOfCode = [&] {
            return StoredObjects::of<Object>(store.objects()).listOf(ref) ==
                   MapStore::listOf(type, code, store.activeSet());
        };
        return store.find(ref) && (code < 0 || isOfCode()) ? ref.generation : 0;
    });
}

// Where the label of an object stands that has none yet.
Node labelPlace(const PointObject& point) {
    return point.at;
}
Node labelPlace(const Line& line) {
    return line.nodes.front();
}
Node labelPlace(const Area& area) {
    return AreaShapes::innerPoint(AreaShapes::ringsOf(area)).value_or(area.rings.front().nodes.front());
}
Node labelPlace(const TextGroup&) {
    return {0, 0};
}

// A field's own mask: L letter, A letter or digit, C any character, 0 digit; small letters and 9 where it may be
// missing.
QString inputMask(const QString& mask) {
    const QString theirs = QStringLiteral("LlAaCc09"), ours = QStringLiteral("AaNnXx90");
    QString qt;
    for (qsizetype i = 0; i < mask.size() && mask[i] != u';'; ++i) {
        if (mask[i] == u'\\' && i + 1 < mask.size())
            (qt += u'\\') += mask[++i];
        else if (const qsizetype known = theirs.indexOf(mask[i]); known >= 0)
            qt += ours[known];
        else if (mask.sliced(i).startsWith(u"<>"))
            qt += u'!', ++i;
        else if (mask[i] == u'#' || mask[i] == u'<' || mask[i] == u'>')
            qt += mask[i];
        else if (mask[i] != u'!')
            (qt += u'\\') += mask[i];
    }
    return qt.isEmpty() ? qt : qt + QStringLiteral("; ");
}

// Without the blanks that fill the field up.
QString shownValue(const TRivAttriEditFData& field, const QByteArray& data) {
    return data.isEmpty() ? QString() : LagraKod::FormatFieldValue(field, data).trimmed();
}

// Lakes and houses have names.
bool isStand(ObjectType type, const QByteArray& data) {
    return type == ObjectType::Area && data.size() == standKeyLength;
}

std::optional<QByteArray> shownStand() {
    return shownStandKey ? shownStandKey() : std::nullopt;
}

class ValueDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
        auto* edit = new QLineEdit(parent);
        edit->setFrame(false);
        edit->setInputMask(inputMask(index.data(Qt::UserRole).toString()));
        return edit;
    }
};

} // namespace

TfmAttribut::TfmAttribut(QWidget* parent) : QWidget(parent, Qt::Tool) {
    setObjectName(QStringLiteral("fmAttribut"));
    setWindowTitle(QStringLiteral("Attribut"));
    auto* rows = new QVBoxLayout(this);
    grid_ = new QTableWidget(0, 2, this);
    grid_->setObjectName(QStringLiteral("DrawGrid1"));
    grid_->setHorizontalHeaderLabels({QStringLiteral("Fält"), QStringLiteral("Värde")});
    grid_->horizontalHeader()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    grid_->horizontalHeader()->setStretchLastSection(true);
    grid_->verticalHeader()->hide();
    grid_->setSelectionMode(QAbstractItemView::SingleSelection);
    grid_->setTabKeyNavigation(false);
    grid_->verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    grid_->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    connect(grid_, &QTableWidget::cellChanged, this, [this](int row, int) { edited(row); });
    auto* values = new ValueDelegate(grid_);
    grid_->setItemDelegateForColumn(1, values);
    connect(
        values, &QAbstractItemDelegate::closeEditor, this,
        [this](QWidget*, QAbstractItemDelegate::EndEditHint hint) {
            if (hint == QAbstractItemDelegate::SubmitModelCache) // Enter
                apply_->click();
        },
        Qt::QueuedConnection);
    rows->addWidget(grid_);

    auto* steps = new QHBoxLayout;
    steps->addWidget(new QLabel(QStringLiteral("Löpnummer:"), this));
    const auto step = [&](const QString& name, Qt::ArrowType arrow, bool up) {
        auto* button = new QToolButton(this);
        button->setObjectName(name);
        button->setArrowType(arrow);
        connect(button, &QToolButton::clicked, this, [this, up] { StepCounter(up); });
        steps->addWidget(button);
        return button;
    };
    up_ = step(QStringLiteral("UpDown1Upp"), Qt::UpArrow, true);
    down_ = step(QStringLiteral("UpDown1Ned"), Qt::DownArrow, false);
    steps->addStretch();
    rows->addLayout(steps);

    label_ = new QWidget(this);
    label_->setObjectName(QStringLiteral("PanelRitaKey"));
    auto* look = new QGridLayout(label_);
    look->setContentsMargins(0, 0, 0, 0);
    const auto letter = [&](const QString& name, const QString& text, int column) {
        auto* button = new QToolButton(label_);
        button->setObjectName(name);
        button->setText(text);
        button->setCheckable(true);
        connect(button, &QToolButton::toggled, this, &TfmAttribut::changed);
        connect(button, &QToolButton::clicked, this, &TfmAttribut::typed);
        look->addWidget(button, 0, column);
        return button;
    };
    italic_ = letter(QStringLiteral("SpeedButtonKursivt"), QStringLiteral("K"), 0);
    bold_ = letter(QStringLiteral("SpeedButtonFet"), QStringLiteral("F"), 1);
    underline_ = letter(QStringLiteral("SpeedButtonUnderstryk"), QStringLiteral("U"), 2);
    height_ = new QDoubleSpinBox(label_);
    height_->setObjectName(QStringLiteral("EditStl"));
    height_->setRange(0.1, 25.5);
    height_->setDecimals(1);
    height_->setSuffix(QStringLiteral(" mm"));
    look->addWidget(height_, 0, 3);
    formula_ = new QLineEdit(label_);
    formula_->setObjectName(QStringLiteral("EditFormel"));
    formula_->setMaxLength(5);
    formula_->setPlaceholderText(QStringLiteral("Formel"));
    look->addWidget(formula_, 0, 4);
    shown_ = new QCheckBox(QStringLiteral("&Visa på kartan"), label_);
    shown_->setObjectName(QStringLiteral("CheckBoxVisaPaKartan"));
    look->addWidget(shown_, 1, 0, 1, 4);
    move_ = new QPushButton(QStringLiteral("&Flytta"), label_);
    move_->setObjectName(QStringLiteral("SpeedButtonFlytta"));
    look->addWidget(move_, 1, 4);
    rows->addWidget(label_);
    connect(height_, &QDoubleSpinBox::valueChanged, this, &TfmAttribut::changed);
    connect(formula_, &QLineEdit::textChanged, this, &TfmAttribut::changed);
    connect(shown_, &QCheckBox::toggled, this, &TfmAttribut::changed);
    connect(shown_, &QCheckBox::clicked, this, &TfmAttribut::typed);
    connect(height_, &QDoubleSpinBox::editingFinished, this, &TfmAttribut::typed);
    connect(formula_, &QLineEdit::editingFinished, this, &TfmAttribut::typed);
    connect(move_, &QPushButton::clicked, this, [this] {
        if (moveLabel && !editSession().defer(moveLabel))
            moveLabel();
    });

    auto* buttons = new QHBoxLayout;
    const auto button = [&](const QString& name, const QString& text, auto run) {
        auto* made = new QPushButton(text, this);
        made->setObjectName(name);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, run);
        buttons->addWidget(made);
        return made;
    };
    apply_ = button(QStringLiteral("ButtonAndra"), QStringLiteral("&Ändra"), &TfmAttribut::apply);
    default_ = button(QStringLiteral("ButtonDefault"), QStringLiteral("&Default"), &TfmAttribut::defaults);
    remove_ = button(QStringLiteral("ButtonTaBort"), QStringLiteral("Ta &bort"), [this] { put({}); });
    rows->addLayout(buttons);
    resize(280, 360);
    updateButtons();
    newAttributes = this;
    new KeyPreview(this, [this](QKeyEvent* event) { // an open cell would keep the keys of commands
        const bool command = event->key() > Qt::Key_F2 && event->key() <= Qt::Key_F12;
        if (command) {
            endTyping();
            keyPressEvent(event);
        }
        return command;
    });
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] {
        if (!editSession().running())
            followStand();
    });
}

TfmAttribut::~TfmAttribut() {
    if (newAttributes == this)
        newAttributes = nullptr;
}

bool TfmAttribut::isCurrent() const {
    return object_ && object_ == currentObject(type_);
}

void TfmAttribut::ShowAttributes(ObjectType type, int code, bool withObject) {
    const quint64 object = withObject ? currentObject(type, code) : 0;
    if (const QString map = ProjUtil::MapFolder(); std::exchange(map_, map) != map) {
        // Another property's first stand may have the same key.
        next_ = {};
        numbered_.clear();
        agreed_.clear();
        goesOn_.clear();
    } else if (type == type_ && code == code_ && object == object_ && definition_ >= 0 && fetched_ == (object != 0)) {
        return;
    }
    int definition = code < 0 ? -1 : LagraKod::DefinitionOfCode(type, code);
    type_ = type;
    code_ = definition < 0 ? -1 : code;
    object_ = definition < 0 ? 0 : object;
    fetched_ = object_;
    const AttributeRecords* records = object_ ? toolState().current.attributes(type) : nullptr;
    data_ = records ? LagraKod::DataOf(*records, definition)
            : definition == next_.definition && next_.shownStand == shownStand() ? next_.data
                                                                                 : QByteArray();
    if (definition != definition_) {
        definition_ = definition;
        const AttributeDefinition* fields = LagraKod::Definition(definition);
        counter_ = fields ? fields->fieldNumber : 0;
        fields_ = fields ? fields->fields : std::vector<TRivAttriEditFData>();
    }
    const bool labelled =
        type == ObjectType::Area && definition_ >= 0 && LagraKod::GetDefaultStyle(definition_)[0] != 0;
    label_->setVisible(labelled);
    showStyle(records && !data_.isEmpty() ? records->front().style
              : definition_ >= 0          ? LagraKod::GetDefaultStyle(definition_)
                                          : AttributeStyle{});
    fillGrid();
    showAllRows();
    changed_ = false;
    updateButtons();
}

// As far as the screen reaches.
void TfmAttribut::showAllRows() {
    const int rows =
        grid_->horizontalHeader()->sizeHint().height() + grid_->verticalHeader()->length() + 2 * grid_->frameWidth();
    const int wanted = sizeHint().height() - grid_->sizeHint().height() + rows;
    if (height() < wanted && y() + wanted < screen()->availableGeometry().bottom())
        resize(width(), wanted);
}

void TfmAttribut::fillGrid() {
    showing_ = true;
    grid_->setRowCount(int(fields_.size()));
    for (int row = 0; row < int(fields_.size()); ++row) {
        const TRivAttriEditFData& field = fields_[size_t(row)];
        auto* name = new QTableWidgetItem(field.name);
        name->setFlags(Qt::ItemIsEnabled);
        auto* value = new QTableWidgetItem(shownValue(field, data_));
        const bool number = field.type() != 's' || Numbers::parse(value->text());
        value->setTextAlignment(Qt::AlignVCenter | (number ? Qt::AlignRight : Qt::AlignLeft));
        value->setData(Qt::UserRole, field.fourth);
        if (!field.editable || data_.isEmpty()) {
            value->setFlags(Qt::ItemIsEnabled);
            value->setBackground(palette().color(QPalette::Button));
        }
        grid_->setItem(row, 0, name);
        grid_->setItem(row, 1, value);
    }
    showing_ = false;
}

void TfmAttribut::edited(int row) {
    if (showing_)
        return;
    const TRivAttriEditFData& field = fields_[size_t(row)];
    LagraKod::PutFieldValue(field, data_, grid_->item(row, 1)->text());
    remember();
    showing_ = true;
    grid_->item(row, 1)->setText(shownValue(field, data_)); // as it is stored
    showing_ = false;
    changed();
    typed();
}

void TfmAttribut::endTyping() {
    if (grid_->isAncestorOf(QApplication::focusWidget()))
        grid_->setFocus();
}

// After a new object, what is typed is for the next one.
void TfmAttribut::typed() {
    if (fetched_ && apply_->isEnabled())
        apply();
}

void TfmAttribut::changed() {
    if (showing_)
        return;
    changed_ = true;
    updateButtons();
}

void TfmAttribut::updateButtons() {
    const bool fields = !fields_.empty(), data = fields && !data_.isEmpty();
    default_->setEnabled(fields);
    remove_->setEnabled(data);
    grid_->setEnabled(fields);
    up_->setEnabled(data && counter_ > 0);
    down_->setEnabled(data && counter_ > 0);
    move_->setEnabled(data && isCurrent() && shown_->isChecked());
    apply_->setEnabled(fields && isCurrent() && changed_);
}

void TfmAttribut::showStyle(const AttributeStyle& style) {
    using namespace LabelFlag;
    showing_ = true;
    shown_->setChecked(style[0] >= 1 && style[0] < Hidden);
    italic_->setChecked(style[0] & Italic);
    bold_->setChecked(style[0] & Bold);
    underline_->setChecked(style[0] & Underline);
    height_->setValue(style[1] ? style[1] / 10.0 : 2.5);
    QByteArray formula(reinterpret_cast<const char*>(&style[2]), 5);
    formula_->setText(QString::fromLatin1(formula.left(qstrnlen(formula.constData(), 5))));
    showing_ = false;
}

AttributeStyle TfmAttribut::style() const {
    using namespace LabelFlag;
    AttributeStyle style{};
    style[0] = quint8((shown_->isChecked() ? Shown : Hidden) + (italic_->isChecked() ? Italic : 0) +
                      (bold_->isChecked() ? Bold : 0) + (underline_->isChecked() ? Underline : 0));
    style[1] = quint8(height_->value() * 10 + 0.001);
    QString formula = formula_->text();
    if (!formula.isEmpty() && formula[0] != u'_' && formula[0] != u'/')
        formula.prepend(u'_');
    const QByteArray bytes = formula.left(5).toLatin1();
    std::copy_n(bytes.begin(), std::min<qsizetype>(bytes.size(), 5), style.begin() + 2);
    return style;
}

void TfmAttribut::defaults() {
    QByteArray data = LagraKod::BuildAttributeData(definition_, fields_);
    if (const auto key = isStand(type_, data) ? shownStand() : std::nullopt)
        data = *key;
    showStyle(LagraKod::GetDefaultStyle(definition_));
    put(data);
}

void TfmAttribut::put(const QByteArray& data) {
    data_ = data;
    remember();
    fillGrid();
    changed();
}

void TfmAttribut::remember() {
    if (!fetched_ && counter_ > 0)
        next_ = {definition_, data_, shownStand()};
}

// Who goes to another stand means its number.
void TfmAttribut::followStand() {
    if (fetched_ || !isStand(type_, data_))
        return;
    if (const auto key = shownStand(); key && key != next_.shownStand)
        put(*key);
}

void TfmAttribut::apply() {
    if (!isCurrent() || !mapMayChange())
        return;
    MapEdit edit;
    toolState().current.visit(type_, [&](auto ref) {
        auto* object = edit.change(ref);
        const bool had = !object->attributes.empty();
        LagraKod::PutData(object->attributes, definition_, data_);
        if (data_.isEmpty())
            return;
        object->attributes.front().style = style();
        if (!had)
            object->attributes.front().anchor = labelPlace(*object);
    });
    if (!carryOut(edit))
        return;
    if (const size_t areas = isStand(type_, data_) ? mapStore().areasWithKey(data_).size() : 0; areas > 1)
        Meny::ShowStatus(QStringLiteral("Bestånd %1 har nu %2 ytor på kartan.").arg(counter()).arg(areas));
    changed_ = false;
    updateButtons();
}

void TfmAttribut::ApplyToObject(ObjectType type) {
    if (type != type_ || data_.isEmpty() || !isVisible())
        return;
    const MapStep step(MapStep::WithLastChange); // the object and what it gets, also when a question lies between
    EndEditing();
    if (!numberAgreed())
        return;
    object_ = currentObject(type);
    if (object_)
        apply();
}

void TfmAttribut::EndEditing() {
    endTyping();
    object_ = 0;
    fetched_ = false;
    updateButtons();
}

bool TfmAttribut::prepare() {
    if (definition_ < 0 || fields_.empty())
        return false;
    if (fetched_) // as when its label was moved: the numbers go on
        ShowAttributes(type_, code_, false);
    EndEditing();
    followStand();
    if (data_.isEmpty())
        defaults();
    return true;
}

bool TfmAttribut::numberAgreed() {
    if (!isStand(type_, data_) || !freeStandKey || data_ == agreed_ || mapStore().areasWithKey(data_).empty())
        return true;
    const auto free = freeStandKey(data_);
    if (!free)
        return true;
    if (data_ == goesOn_) {
        put(goesOn_ = *free);
        return true;
    }
    const QString taken = counter();
    const QByteArray wanted = std::exchange(data_, *free);
    const QString number = counter();
    data_ = wanted;
    const Answer answer =
        messages().ask(QStringLiteral("Bestånd %1 har redan en yta på kartan.\n\nJa: den nya ytan får "
                                      "nästa lediga nummer, %2.\nNej: bestånd %1 får en yta till.")
                           .arg(taken, number),
                       Answer::Cancel, true);
    if (answer == Answer::Yes) {
        if (!numbered_.empty() && numbered_.back().next == data_)
            numbered_.back().next = *free;
        put(goesOn_ = *free);
    } else if (answer == Answer::No)
        agreed_ = data_;
    return answer != Answer::Cancel;
}

void TfmAttribut::mapWentBack() {
    for (Numbered& one : numbered_) {
        const bool there = mapStore().find(one.area);
        if (std::exchange(one.there, there) == there || next_.data != (there ? one.data : one.next))
            continue;
        const QByteArray data = there ? one.next : one.data;
        if (isStand(ObjectType::Area, data) && showStandOfKey)
            showStandOfKey(data);
        if (data_ == next_.data && !fetched_)
            put(data);
        else
            next_ = {next_.definition, data, shownStand()};
    }
    if (fetched_) { // what it had is not written back with the next field
        object_ = 0;
        ShowAttributes(type_, code_, true);
    }
    updateButtons();
}

QString TfmAttribut::counter() const {
    const bool counted = counter_ > 0 && counter_ <= int(fields_.size()) && !data_.isEmpty();
    return counted ? LagraKod::FormatFieldValue(fields_[size_t(counter_) - 1], data_).trimmed() : QString();
}

void TfmAttribut::StepCounter(bool up) {
    endTyping();
    QByteArray next = data_;
    if (isStand(type_, data_) && stepStandKey)
        next = stepStandKey(data_, up ? 1 : -1).value_or(data_);
    else if (counter_ > 0 && counter_ <= int(fields_.size()) && !data_.isEmpty())
        LagraKod::PutFieldValue(fields_[size_t(counter_) - 1], next, steppedCounter(counter(), up));
    if (next == data_)
        return;
    if (type_ == ObjectType::Area && isCurrent() && !fetched_) {
        const Ref<Area> area = toolState().current.area;
        if (numbered_.empty() || numbered_.back().area != area)
            numbered_.push_back({area, data_, {}});
        numbered_.back().next = next;
    }
    put(next);
}

void TfmAttribut::keyPressEvent(QKeyEvent* event) {
    // The first key of a value opens its field, and comes on to here: "4" deletes in the map.
    const QWidget* field = QApplication::focusWidget();
    const QString typed = event->text();
    if (field != grid_ && grid_->isAncestorOf(field) && !typed.isEmpty() && typed[0].isPrint())
        return;
    if (event->key() == Qt::Key_Escape && editSession().running() && finish)
        finish();
    else if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && apply_->isEnabled())
        apply();
    else if (parentWidget() && event->key() != Qt::Key_Delete) // the keys of the map's commands work here, too
        QCoreApplication::sendEvent(parentWidget(), event);
}

void TfmAttribut::closeEvent(QCloseEvent* event) {
    QWidget::closeEvent(event);
    if (closed)
        closed();
}
