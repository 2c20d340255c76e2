#include "rivycmd/cmd/window/FieldsForm.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/WindowHost.h"
#include "rivycmd/cmd/frProjektion.h"
#include "rivycmd/cmd/window/ChoiceFields.h"
#include "rivycmd/cmd/window/TFrameProjektion.h"

#include <QAction>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

namespace {

const QStringList noFile{QStringLiteral("-")};

bool isMacro(const QString& text) {
    return text.contains(u'%');
}

QString yesOrNo(bool yes) {
    return yes ? QStringLiteral("Ja") : QStringLiteral("Nej");
}

QString shortNumber(double value, int decimals) {
    const QString fixed = Numbers::formatFixed(value, decimals);
    return Numbers::parse(fixed) == value ? fixed : Numbers::formatGeneral(value);
}

} // namespace

FieldsForm::FieldsForm(QWidget& page, Walk walk)
    : page_(page), columns_(new QHBoxLayout(&page)), walk_(std::move(walk)) {
    columns_->setSpacing(24);
    startColumn();
}

FieldsForm::~FieldsForm() = default;

void FieldsForm::show(const QStringList& texts) {
    remove(0);
    given_ = texts;
    this->walk();
    given_.clear();
}

void FieldsForm::walk() {
    filling_ = true;
    at_ = 0;
    key_ = -1;
    column_ = -1;
    startColumn();
    line_ = nullptr;
    enabled_ = true;
    walk_(*this);
    remove(at_);
    filling_ = false;
}

void FieldsForm::edited(bool others) {
    if (filling_)
        return;
    if (others) {
        // What stands in the fields behind it may mean something else now.
        walk();
    }
    if (changed)
        changed();
}

// ---- controls ----

void FieldsForm::startKey(int line) {
    key_ = line;
    line_ = nullptr;
    enabled_ = true;
}

void FieldsForm::again() {
    startKey(key_ + 1);
}

void FieldsForm::startColumn() {
    if (++column_ == columns_->count()) {
        auto* column = new QVBoxLayout;
        auto* grid = new QGridLayout;
        grid->setColumnStretch(1, 1);
        grid->setVerticalSpacing(6); // else that between the columns
        column->addLayout(grid);
        column->addStretch(1);
        columns_->addLayout(column, 1);
    }
    grid_ = static_cast<QGridLayout*>(columns_->itemAt(column_)->layout()->itemAt(0)->layout());
}

void FieldsForm::remove(std::size_t from) {
    const auto away = [](QWidget* widget) {
        widget->hide();
        widget->setObjectName({});
        widget->deleteLater(); // it may be the one that is telling of its change
    };
    for (std::size_t i = from; i < rows_.size(); ++i) {
        for (QWidget* widget : std::initializer_list<QWidget*>{rows_[i].label, rows_[i].control, rows_[i].unit})
            away(widget);
        if (rows_[i].line && (i == 0 || rows_[i - 1].line != rows_[i].line))
            away(rows_[i].line);
    }
    rows_.resize(std::min(from, rows_.size()));
}

template <class Control> Control* FieldsForm::next(const Name& name) {
    if (at_ < rows_.size() && rows_[at_].caption == name.caption && rows_[at_].key == key_)
        if (auto* control = dynamic_cast<Control*>(rows_[at_].control)) {
            line_ = rows_[at_].line;
            lineCaption_.clear();
            control->setEnabled(enabled_);
            rows_[at_].label->setEnabled(enabled_);
            rows_[at_].unit->setEnabled(enabled_);
            ++at_;
            return control;
        }
    remove(at_);
    return nullptr;
}

void FieldsForm::add(const Name& name, QWidget* control, bool captionInside) {
    const QString caption = captionInside ? std::exchange(lineCaption_, {}) : name.caption;
    Row row{name.caption, {}, key_, nullptr, new QLabel(caption), control, new QLabel};
    control->setObjectName(name.control ? QString::fromLatin1(name.control)
                           : key_ < 0   ? QStringLiteral("Field%1").arg(at_ + 1)
                           : !line_     ? QStringLiteral("Key%1").arg(key_)
                                        : QStringLiteral("Key%1_%2").arg(key_).arg(at_));
    row.label->setBuddy(control);
    if (captionInside)
        row.label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    for (QWidget* part : std::initializer_list<QWidget*>{control, row.label, row.unit})
        part->setEnabled(enabled_);
    if (key_ < 0) {
        const bool wide = dynamic_cast<TFrameProjektion*>(control);
        grid_->addWidget(row.label, int(at_), 0);
        row.label->setVisible(!wide);
        grid_->addWidget(control, int(at_), wide ? 0 : 1, 1, wide ? 3 : 1);
        grid_->addWidget(row.unit, int(at_), 2);
    } else {
        const bool first = !line_;
        if (first) {
            line_ = new QWidget;
            auto* line = new QHBoxLayout(line_);
            constexpr int space = 3;
            line->setContentsMargins(0, space, 0, space);
            grid_->setVerticalSpacing(0); // the lines of keys that are not there would have some, too
            line->addStretch();
            if (!caption.isEmpty())
                grid_->addWidget(row.label, key_, 0);
            grid_->addWidget(line_, key_, caption.isEmpty() ? 0 : 1, 1, caption.isEmpty() ? 2 : 1);
        }
        auto* line = static_cast<QHBoxLayout*>(line_->layout());
        const auto place = [&](QWidget* widget, int stretch = 0) {
            line->insertWidget(line->count() - 1, widget, stretch);
        };
        if (!first || caption.isEmpty())
            place(row.label);
        const bool wide = !dynamic_cast<QCheckBox*>(control) && control->maximumWidth() > 10000;
        place(control, wide ? 100 : 0);
        place(row.unit);
        row.label->setVisible(!caption.isEmpty());
        row.unit->hide();
    }
    row.line = line_;
    rows_.push_back(row);
    ++at_;
}

QString FieldsForm::start(const QString& otherwise) const {
    return given_.value(qsizetype(at_), otherwise);
}

QLineEdit& FieldsForm::edit(const Name& name, const QString& text) {
    auto* edit = next<QLineEdit>(name);
    if (!edit) {
        edit = new QLineEdit(start(text));
        if (name.inside)
            edit->setPlaceholderText(name.caption);
        QObject::connect(edit, &QLineEdit::textEdited, &page_, [this] { edited(false); });
        add(name, edit, name.inside);
    }
    return *edit;
}

QComboBox& FieldsForm::combo(const Name& name, const QStringList& choices) {
    auto* combo = next<QComboBox>(name);
    if (!combo) {
        combo = new QComboBox;
        combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        QObject::connect(combo, &QComboBox::activated, &page_, [this] { edited(true); });
        add(name, combo);
    }
    if (combo->property("choices").toStringList() != choices) {
        combo->setProperty("choices", choices);
        combo->clear();
        combo->addItems(choices);
        combo->setCurrentIndex(-1);
    }
    return *combo;
}

QString FieldsForm::textOf(const Row& row) const {
    if (const auto* box = qobject_cast<QCheckBox*>(row.control))
        return !row.word.isEmpty() ? row.word : yesOrNo(box->isChecked());
    if (const auto* combo = qobject_cast<QComboBox*>(row.control))
        return combo->currentData().isValid() ? combo->currentData().toString() : combo->currentText();
    if (const auto* frame = qobject_cast<TFrameProjektion*>(row.control))
        return frProjektion::ProjectionText(frame->GetProjection());
    if (const auto* field = dynamic_cast<ExtentField*>(row.control)) {
        const TUtbredning& e = field->extent;
        QStringList texts{QString(QLatin1Char(e.kind))};
        if (e.kind == 'E')
            texts += e.extract;
        else if (e.kind == 'I')
            texts += {QString::number(e.row), QString::number(e.column)};
        else if (e.kind == 'K')
            for (const double metres : {e.west, e.east, e.south, e.north})
                texts += Numbers::formatGeneral(metres);
        return texts.join(QStringLiteral(" ; "));
    }
    const auto* edit = qobject_cast<QLineEdit*>(row.control);
    return edit ? edit->text().trimmed() : QString();
}

QStringList FieldsForm::texts() const {
    QStringList all;
    for (const Row& row : rows_)
        if (row.word.isEmpty() || static_cast<QCheckBox*>(row.control)->isChecked())
            all += textOf(row);
    return all;
}

bool FieldsForm::hasMacros() const {
    const QStringList all = texts();
    return std::any_of(all.begin(), all.end(), isMacro);
}

// ---- faults ----

void FieldsForm::check(Faults& faults) {
    faults_ = &faults;
    walk();
    faults_ = nullptr;
}

QWidget* FieldsForm::wrong() {
    Faults faults;
    check(faults);
    QWidget* first = faults.first();
    faults.clear();
    return first;
}

void FieldsForm::require(bool good, const QString& reason) {
    if (faults_ && at_ > 0 && enabled_)
        faults_->require(*rows_[at_ - 1].control, good, reason);
}

void FieldsForm::requireQuotable(const QString& text) {
    const QString reason = Faults::unquotable(text);
    require(reason.isEmpty(), reason);
}

void FieldsForm::refuse(const QString& error) {
    if (at_ > 0)
        require(isMacro(textOf(rows_[at_ - 1])), error.isEmpty() ? QStringLiteral("Saknas eller är fel") : error);
}

void FieldsForm::note(const QString& text) {
    rows_[at_ - 1].unit->setText(text);
    rows_[at_ - 1].unit->show();
}

// ---- fields ----

bool FieldsForm::yesNo(bool& value, const Name& name) {
    auto* box = next<QCheckBox>(name);
    if (!box) {
        box = new QCheckBox(name.caption);
        box->setChecked(start(yesOrNo(value)).startsWith(u'J', Qt::CaseInsensitive));
        QObject::connect(box, &QCheckBox::toggled, &page_, [this] { edited(true); });
        add(name, box, true);
        box->setVisible(!name.caption.isEmpty()); // some values nobody chooses
    }
    value = box->isChecked();
    return true;
}

bool FieldsForm::instead(bool& flag, const QString& word, const Name& name) {
    const QString text = start(yesOrNo(flag));
    yesNo(flag, name);
    Row& row = rows_[at_ - 1];
    auto& box = *static_cast<QCheckBox*>(row.control);
    if (row.word.isEmpty() && text == word)
        box.setChecked(true);
    if (row.word.isEmpty() && !box.isChecked() && !given_.isEmpty())
        given_.insert(qsizetype(at_) - 1, {}); // the text is that of the field behind it
    row.word = word;
    return flag = box.isChecked();
}

bool FieldsForm::on(bool& flag, const Name& name) {
    const bool there = enabled_;
    yesNo(flag, name);
    return key_ < 0 ? flag : follows(there && flag);
}

bool FieldsForm::follows(bool on) {
    enabled_ = on;
    return true;
}

bool FieldsForm::own(bool, const Name& name) {
    if (key_ < 0)
        return true;
    yesNo(given[key_], name);
    return follows(given[key_]);
}

bool FieldsForm::numberField(const void* value, QString start, Range range, const Name& name, double& read) {
    if (const auto instead = unread.find(value); instead != unread.end())
        start = instead->second;
    QLineEdit& edit = this->edit(name, start);
    if (key_ >= 0)
        edit.setFixedWidth(70);
    const QString text = edit.text().trimmed();
    if (faults_ && enabled_ && !isMacro(text))
        faults_->number(edit, range.editMin, range.editMax);
    const auto number = isMacro(text) ? std::nullopt : UbeUtils::StrToFloatRange(text, range.min, range.max);
    if (number)
        unread.erase(value);
    else
        unread[value] = text;
    read = number.value_or(read);
    return number.has_value();
}

bool FieldsForm::number(double& value, Range range, const Name& name, int decimals, Unit unit) {
    // What a form without keys shows is the file's own text.
    const QString text = key_ < 0 ? shortNumber(value, decimals) : Numbers::formatGeneral(value).replace(u'.', u',');
    const bool read = numberField(&value, text, range, name, value);
    if (read && unit != None)
        note(unitText(value, unit).trimmed());
    return read;
}

bool FieldsForm::integer(int& value, Range range, const Name& name) {
    double read = value;
    const bool ok = numberField(&value, QString::number(value), range, name, read);
    if (ok)
        value = Numbers::toInt32(read);
    return ok;
}

bool FieldsForm::word(int& value, const std::vector<Word>& words, int otherwise, const Name& name) {
    QStringList shown;
    for (const Word& word : words)
        shown += word.shown;
    const QString text = given_.value(qsizetype(at_));
    QComboBox& combo = this->combo(name, shown);
    if (combo.currentIndex() < 0) {
        for (std::size_t i = 0; i < words.size(); ++i)
            combo.setItemData(int(i), words[i].written);
        const int found = find(words, text), chosen = found >= 0                        ? found
                                                      : text.isEmpty() || otherwise < 0 ? value
                                                                                        : otherwise;
        combo.setCurrentIndex(std::clamp(chosen, 0, int(words.size()) - 1));
    }
    value = combo.currentIndex();
    return true;
}

bool FieldsForm::choice(int& value, const QStringList& words, const Name& name) {
    const QString text = start(words.value(value));
    QComboBox& combo = this->combo(name, words);
    if (combo.currentIndex() < 0)
        combo.setCurrentIndex(std::max(0, combo.findText(text, Qt::MatchFixedString)));
    value = combo.currentIndex();
    return true;
}

bool FieldsForm::letter(QChar& value, const Name& name) {
    QString text(value);
    this->text(text, name);
    require(text.size() == 1, QStringLiteral("Ska vara ett enda tecken"));
    if (!text.isEmpty())
        value = text[0];
    return !text.isEmpty();
}

bool FieldsForm::text(QString& value, const Name& name) {
    value = edit(name, value).text().trimmed();
    if (key_ < 0) // it would end the field
        require(!value.contains(u';'), QStringLiteral("Får inte innehålla ;"));
    requireQuotable(value);
    return true;
}

bool FieldsForm::file(QString& value, const Name& name) {
    text(value, name);
    auto* edit = static_cast<QLineEdit*>(rows_[at_ - 1].control);
    if (!edit->findChild<QAction*>(QStringLiteral("choosePath")))
        offerPath(edit, false);
    return true;
}

bool FieldsForm::rest(QString& value, const Name& name) {
    value = edit(name, value).text().trimmed();
    requireQuotable(value);
    return true;
}

bool FieldsForm::oneOf(QString& value, const QStringList& proposals, const Name& name) {
    const QString text = start(value);
    QComboBox& combo = this->combo(name, proposals);
    if (combo.currentIndex() < 0 && !combo.isEditable()) {
        combo.setEditable(true);
        combo.setMinimumContentsLength(30);
        combo.setEditText(text);
        QObject::connect(&combo, &QComboBox::editTextChanged, &page_, [this] { edited(false); });
    }
    value = combo.currentText().trimmed();
    requireQuotable(value);
    return true;
}

bool FieldsForm::colour(Cmyk& value, const Name& name) {
    QString written;
    bool tens = true;
    for (const qint8 percent : value) {
        const int tenth = std::max<int>(percent, 0) / 10;
        tens = tens && tenth * 10 == std::max<int>(percent, 0);
        written += percent < 0 ? u'B' : tenth == 10 ? u'A' : QChar(u'0' + tenth);
    }
    if (!tens)
        written = QStringLiteral("%1:%2:%3:%4").arg(value[0]).arg(value[1]).arg(value[2]).arg(value[3]);
    QLineEdit& edit = this->edit(name, written);
    edit.setFixedWidth(90);
    const QString text = edit.text().trimmed();
    static const QRegularExpression colour(QStringLiteral("^([0-9Aa]{4}|(100|[0-9]{1,2})(:(100|[0-9]{1,2})){3})$"));
    const bool good = colour.match(text).hasMatch();
    require(good || isMacro(text),
            QStringLiteral("Fyra tecken 0-9 eller A, ett för var tionde procent av cyan, magenta, gul och svart, eller "
                           "procent med : emellan"));
    if (good)
        FieldsForm::readColour(text, value);
    QPixmap sample(22, 14);
    sample.fill(QColor(Grafikli::CmykToRgb(value)));
    rows_[at_ - 1].unit->setPixmap(sample);
    rows_[at_ - 1].unit->show();
    return good;
}

bool FieldsForm::spec(QString& value, const Name& name, const QString& kind) {
    if (kind.isEmpty())
        return text(value, name);
    if (kind.startsWith(u'S')) { // there is an editor for them
        auto* field = next<FileField>(name);
        if (field && field->kind != kind) {
            remove(--at_);
            field = nullptr;
        }
        if (!field) {
            field = new FileField(kind, value);
            field->changed = [this] { edited(true); };
            add(name, field);
        }
        value = field->spec();
        return true;
    }
    QStringList files = noFile + ProjUtil::ListSettingsFiles(kind, 0, true);
    if (!value.isEmpty() && !files.contains(value, Qt::CaseInsensitive))
        files += value; // a file that is missing here is not forgotten
    QComboBox& combo = this->combo(name, files);
    if (combo.currentIndex() < 0)
        combo.setCurrentIndex(std::max(0, combo.findText(value, Qt::MatchFixedString)));
    value = combo.currentIndex() > 0 ? combo.currentText() : QString();
    return true;
}

bool FieldsForm::projection(TProjektion& value, const Name& name) {
    auto* frame = next<TFrameProjektion>(name);
    if (!frame) {
        frame = new TFrameProjektion;
        frame->SetProjection(
            frProjektion::ParseProjection(start(frProjektion::ProjectionText(value))).value_or(TProjektion()));
        frame->changed = [this] { edited(false); };
        add(name, frame);
    }
    require(frame->valid(), QStringLiteral("Projektionen är inte rätt angiven"));
    value = frame->GetProjection();
    return true;
}

bool FieldsForm::map(QString& value, const Name& name) {
    auto* field = next<MapField>(name);
    if (!field) {
        field = new MapField(value);
        field->changed = [this] { edited(false); };
        add(name, field);
    }
    value = field->map();
    if (faults_)
        if (const QString reason = Faults::notAMap(value); !reason.isEmpty())
            faults_->require(*field->EditKartNamn, false, reason);
    return false; // nobody goes there now
}

bool FieldsForm::sheets(TDelbladUrval& value, const Name& name) {
    auto* field = next<SheetsField>(name);
    if (!field) {
        field = new SheetsField(value);
        field->changed = [this] { edited(false); };
        add(name, field);
    }
    value = field->sheets;
    return true;
}

bool FieldsForm::extent(TUtbredning& value, const Name& name) {
    auto* field = next<ExtentField>(name);
    if (!field) {
        field = new ExtentField(value);
        field->changed = [this] { edited(false); };
        add(name, field);
    }
    value = field->extent;
    return true;
}
