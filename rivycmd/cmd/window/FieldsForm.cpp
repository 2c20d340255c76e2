#include "rivycmd/cmd/window/FieldsForm.h"

#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"
#include "rivycmd/cmd/frProjektion.h"
#include "rivycmd/cmd/window/TFrameProjektion.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

namespace {

bool isMacro(const QString& text) {
    return text.contains(u'%');
}

} // namespace

FieldsForm::FieldsForm(QWidget& page, Walk walk) : page_(page), grid_(new QGridLayout(&page)), walk_(std::move(walk)) {
    grid_->setColumnStretch(1, 1);
    grid_->setRowStretch(99, 1);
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
    walk_(*this);
    remove(at_);
    filling_ = false;
}

void FieldsForm::remove(std::size_t from) {
    for (std::size_t i = from; i < rows_.size(); ++i)
        for (QWidget* widget : std::initializer_list<QWidget*>{rows_[i].label, rows_[i].control, rows_[i].unit}) {
            widget->hide();
            widget->deleteLater(); // it may be the one that is telling of its change
        }
    rows_.resize(std::min(from, rows_.size()));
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

FieldsForm::Row& FieldsForm::next(Kind kind, const Name& name, const QString& start) {
    const std::size_t at = at_++;
    if (at < rows_.size() && rows_[at].kind == kind && rows_[at].caption == name.caption)
        return rows_[at];
    remove(at);
    Row row{kind, name.caption, {}, new QLabel(kind == Check ? QString() : name.caption), nullptr, new QLabel};
    const QString text = given_.value(qsizetype(at), start);
    switch (kind) {
    case Check: {
        auto* box = new QCheckBox(name.caption);
        QObject::connect(box, &QCheckBox::toggled, &page_, [this] { edited(true); });
        row.control = box;
        break;
    }
    case Edit: {
        auto* edit = new QLineEdit;
        QObject::connect(edit, &QLineEdit::textEdited, &page_, [this] { edited(false); });
        row.control = edit;
        break;
    }
    case Choice: {
        auto* combo = new QComboBox;
        QObject::connect(combo, &QComboBox::activated, &page_, [this] { edited(true); });
        row.control = combo;
        break;
    }
    case Projection: {
        auto* frame = new TFrameProjektion;
        frame->changed = [this] { edited(false); };
        row.control = frame;
        break;
    }
    }
    row.control->setObjectName(name.control ? QString::fromLatin1(name.control)
                                            : QStringLiteral("Field%1").arg(at + 1));
    row.label->setBuddy(row.control);
    grid_->addWidget(row.label, int(at), 0);
    grid_->addWidget(row.control, int(at), kind == Projection ? 0 : 1, 1, kind == Projection ? 3 : 1);
    grid_->addWidget(row.unit, int(at), 2);
    rows_.push_back(row);
    setText(rows_.back(), text);
    return rows_.back();
}

void FieldsForm::setText(Row& row, const QString& text) {
    if (auto* box = qobject_cast<QCheckBox*>(row.control))
        box->setChecked(text.startsWith(u'J', Qt::CaseInsensitive));
    else if (auto* edit = qobject_cast<QLineEdit*>(row.control))
        edit->setText(text);
    else if (auto* frame = qobject_cast<TFrameProjektion*>(row.control))
        frame->SetProjection(frProjektion::ParseProjection(text).value_or(TProjektion()));
    else
        row.control->setProperty("text", text); // of a choice, until its words are known
}

QString FieldsForm::textOf(const Row& row) const {
    if (const auto* box = qobject_cast<QCheckBox*>(row.control))
        return !row.word.isEmpty() ? row.word : box->isChecked() ? QStringLiteral("Ja") : QStringLiteral("Nej");
    if (const auto* combo = qobject_cast<QComboBox*>(row.control))
        return combo->currentData().toString();
    if (const auto* frame = qobject_cast<TFrameProjektion*>(row.control))
        return frProjektion::ProjectionText(frame->GetProjection());
    return static_cast<QLineEdit*>(row.control)->text().trimmed();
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

void FieldsForm::refuse() {
    if (faults_ && at_ > 0)
        faults_->require(*rows_[at_ - 1].control, textOf(rows_[at_ - 1]).contains(u'%'),
                         QStringLiteral("Saknas eller är fel"));
}

// ---- fields ----

bool FieldsForm::yesNo(bool& value, const Name& name) {
    Row& row = next(Check, name, value ? QStringLiteral("Ja") : QStringLiteral("Nej"));
    value = static_cast<QCheckBox*>(row.control)->isChecked();
    return true;
}

bool FieldsForm::instead(bool& flag, const QString& word, const Name& name) {
    Row& row = next(Check, name, flag ? QStringLiteral("Ja") : QStringLiteral("Nej"));
    if (row.word.isEmpty() && given_.value(qsizetype(at_) - 1) == word)
        static_cast<QCheckBox*>(row.control)->setChecked(true);
    if (row.word.isEmpty() && !static_cast<QCheckBox*>(row.control)->isChecked() && !given_.isEmpty())
        given_.insert(qsizetype(at_) - 1, {}); // the text is that of the field behind it
    row.word = word;
    return flag = static_cast<QCheckBox*>(row.control)->isChecked();
}

bool FieldsForm::number(double& value, Range range, const Name& name, int decimals, Unit unit) {
    const QString fixed = Numbers::formatFixed(value, decimals);
    Row& row = next(Edit, name, Numbers::parse(fixed) == value ? fixed : Numbers::formatGeneral(value));
    auto& edit = *static_cast<QLineEdit*>(row.control);
    if (isMacro(edit.text()))
        return false;
    if (faults_)
        faults_->number(edit, range.editMin, range.editMax);
    const auto read = UbeUtils::StrToFloatRange(edit.text().trimmed(), range.min, range.max);
    value = read.value_or(value);
    if (read)
        row.unit->setText(unitText(value, unit).trimmed());
    return read.has_value();
}

bool FieldsForm::integer(int& value, Range range, const Name& name) {
    double read = value;
    const bool ok = number(read, range, name, 0, None);
    if (ok)
        value = Numbers::toInt32(read);
    return ok;
}

bool FieldsForm::word(int& value, const std::vector<Word>& words, int otherwise, const Name& name) {
    Row& row = next(Choice, name, words[std::size_t(std::clamp(value, 0, int(words.size()) - 1))].written);
    auto& combo = *static_cast<QComboBox*>(row.control);
    if (combo.count() == 0) {
        const QString text = combo.property("text").toString();
        int chosen = otherwise >= 0 ? otherwise : value;
        for (std::size_t i = 0; i < words.size(); ++i) {
            combo.addItem(words[i].shown, words[i].written);
            if (text.startsWith(words[i].written[0], Qt::CaseInsensitive))
                chosen = int(i);
        }
        combo.setCurrentIndex(std::clamp(chosen, 0, int(words.size()) - 1));
    }
    value = combo.currentIndex();
    return true;
}

bool FieldsForm::letter(QChar& value, const Name& name) {
    QString text(value);
    this->text(text, name);
    if (faults_)
        faults_->require(*rows_[at_ - 1].control, text.size() == 1, QStringLiteral("Ska vara ett enda tecken"));
    if (!text.isEmpty())
        value = text[0];
    return !text.isEmpty();
}

bool FieldsForm::text(QString& value, const Name& name) {
    Row& row = next(Edit, name, value);
    value = static_cast<QLineEdit*>(row.control)->text().trimmed();
    if (faults_) // it would end the field, or the whole value
        faults_->require(*row.control, !value.contains(u';') && !value.contains(u'\''),
                         QStringLiteral("Får inte innehålla ; eller '"));
    return true;
}

bool FieldsForm::rest(QString& value, const Name& name) {
    Row& row = next(Edit, name, value);
    value = static_cast<QLineEdit*>(row.control)->text().trimmed();
    if (faults_)
        faults_->require(*row.control, !value.contains(u'\''), QStringLiteral("Får inte innehålla '"));
    return true;
}

bool FieldsForm::projection(TProjektion& value, const Name& name) {
    Row& row = next(Projection, name, frProjektion::ProjectionText(value));
    auto& frame = *static_cast<TFrameProjektion*>(row.control);
    if (faults_)
        faults_->require(frame, frame.valid(), QStringLiteral("Projektionen är inte rätt angiven"));
    value = frame.GetProjection();
    return true;
}
