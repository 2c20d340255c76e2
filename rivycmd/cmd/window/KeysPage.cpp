#include "rivycmd/cmd/window/KeysPage.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/project/CmdPUtil.h"
#include "rivycmd/cmd/window/ChoiceFields.h"
#include "rivycmd/cmd/window/FieldsForm.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>

namespace {

constexpr int linesOfKey = 10; // some keys stand there several times

// What stands behind a key, as a person wrote it: no macro is expanded, and what is switched off keeps its values.
class EditorReader : public KeyReader {
public:
    EditorReader(const QString& value, int number, std::map<const void*, QString>& unread, bool& given)
        : KeyReader(value, number), unread_(unread), given_(given) {}

    bool number(double& value, Range range, const Name& name, int decimals, Unit unit) override {
        return !macro(&value) && KeyReader::number(value, range, name, decimals, unit);
    }
    bool integer(int& value, Range range, const Name& name) override {
        return !macro(&value) && KeyReader::integer(value, range, name);
    }
    bool colour(Cmyk& value, const Name& name) override {
        if (!value_.contains(u'%'))
            return KeyReader::colour(value, name);
        if (mine())
            refuse({});
        return false;
    }
    bool map(QString& value, const Name&) override {
        if (mine())
            value = value_;
        return false;
    }
    bool sheets(TDelbladUrval& value, const Name&) override {
        bool ok = true;
        if (!mine())
            return false;
        const TDelbladUrval read = RivUrval::ParseSelection(value_, &ok);
        ok ? void(value = read) : refuse({});
        return ok;
    }
    bool on(bool& flag, const Name&) override {
        if (number_ != 1)
            return true;
        flag = !value_.startsWith(u'N', Qt::CaseInsensitive);
        if (!flag)
            value_.remove(0, 1);
        if (value_.isEmpty()) { // "N" alone
            ++at_;
            return false;
        }
        return true;
    }
    bool follows(bool) override { return true; }
    bool own(bool, const Name&) override { return given_ = true; }
    void refuse(const QString&) override { ok_ = false; }

private:
    bool macro(const void* value) {
        if (at_ + 1 != number_ || !value_.contains(u'%'))
            return false;
        ++at_;
        unread_[value] = value_;
        return true;
    }
    std::map<const void*, QString>& unread_;
    bool& given_;
};

class EditorWriter : public KeyWriter {
public:
    EditorWriter(const QString& key, const std::map<const void*, QString>& unread, bool given)
        : KeyWriter(key), unread_(unread), given_(given) {}

    bool number(double& value, Range range, const Name& name, int decimals, Unit unit) override {
        const auto text = unread_.find(&value);
        return text != unread_.end() ? add(text->second) : KeyWriter::number(value, range, name, decimals, unit);
    }
    bool integer(int& value, Range range, const Name& name) override {
        const auto text = unread_.find(&value);
        return text != unread_.end() ? add(text->second) : KeyWriter::integer(value, range, name);
    }
    bool own(bool, const Name&) override { return given_; }

private:
    const std::map<const void*, QString>& unread_;
    const bool given_;
};

bool keyFollows(const QString& line, qsizetype at) {
    while (at < line.size() && line[at] == u' ')
        ++at;
    const bool quoted = at < line.size() && line[at] == u'\'';
    return !quoted && CmdPUtil::NextToken(at, line).value_or(QString()).endsWith(u':');
}

QStringList keysIn(const QString& line) {
    QStringList keys;
    qsizetype at = 0;
    while (const auto key = CmdPUtil::NextKey(at, line))
        keys += *key;
    return keys;
}

} // namespace

KeysPage::KeysPage(std::vector<Key> keys, std::function<void()> reset)
    : keys_(std::move(keys)), reset_(std::move(reset)) {
    auto* fields = new QWidget;
    form_ = std::make_unique<FieldsForm>(*fields, [this](Fields& form) { walk(form); });
    form_->changed = [this] {
        if (changed)
            changed();
    };
    othersLine_ = new QWidget;
    others_ = new QLineEdit;
    others_->setObjectName(QStringLiteral("EditOvrigt"));
    others_->setToolTip(QStringLiteral("Nycklar som inte har något eget fält"));
    auto* row = new QHBoxLayout(othersLine_);
    row->addWidget(new QLabel(QStringLiteral("Övrigt:")));
    row->addWidget(others_);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(fields);
    column->addWidget(othersLine_);
    column->addStretch();
    connect(others_, &QLineEdit::textEdited, this, [this] {
        form_->show({});
        form_->changed();
    });
}

KeysPage::~KeysPage() = default;

void KeysPage::addStart() {
    start_ = new QComboBox;
    start_->setObjectName(QStringLiteral("ComboBoxVidStart"));
    start_->addItems({QStringLiteral("Direkt"), QStringLiteral("Direkt + verifiera"), QStringLiteral("Via meny")});
    auto* row = new QHBoxLayout;
    row->setContentsMargins(layout()->spacing() + 3, 0, 0, 0);
    auto* label = new QLabel(QStringLiteral("Vid start&a:"));
    label->setBuddy(start_);
    row->addWidget(label);
    row->addWidget(start_);
    row->addStretch();
    static_cast<QVBoxLayout*>(layout())->insertLayout(2, row);
    connect(start_, &QComboBox::activated, this, [this] { form_->changed(); });
}

void KeysPage::walk(Fields&) {
    if (before)
        before();
    const QStringList others = keysIn(others_->text());
    for (int i = 0; i < int(keys_.size()); ++i) {
        const Key& key = keys_[std::size_t(i)];
        if (key.name == second_)
            form_->startColumn();
        if ((key.applies && !key.applies()) || others.contains(key.name, Qt::CaseInsensitive))
            continue;
        form_->startKey(i * linesOfKey);
        key.fields(*form_);
    }
}

void KeysPage::showValues() {
    form_->show({});
}

// ---- reading ----

void KeysPage::setLines(const QStringList& lines) {
    reset_();
    form_->unread.clear();
    form_->given.clear();
    others_->clear();
    if (start_)
        start_->setCurrentIndex(lines.isEmpty() ? 2 : 0);
    for (const QString& line : lines)
        readLine(line);
    othersLine_->setVisible(!others_->text().isEmpty());
    form_->show({});
}

void KeysPage::readLine(const QString& line) {
    qsizetype at = 0;
    for (qsizetype from = 0; const auto name = CmdPUtil::NextKey(at, line); from = at) {
        if (readStart(*name))
            continue;
        const qsizetype values = at;
        const auto key = std::find_if(keys_.begin(), keys_.end(), [&](const Key& key) {
            return key.name.compare(*name, Qt::CaseInsensitive) == 0;
        });
        if (key != keys_.end() && readKey(int(key - keys_.begin()), at, line))
            continue;
        at = values;
        while (!keyFollows(line, at) && CmdPUtil::NextToken(at, line)) {
        }
        QString item = line.mid(from, at - from).trimmed();
        if (item.count(u'\'') % 2) // a quote that ends with its line
            item += u'\'';
        others_->setText((others_->text() + QStringLiteral("  ") + item).trimmed());
    }
}

bool KeysPage::readStart(const QString& key) {
    if (!start_)
        return false;
    if (key == QLatin1String("INTERAKTIVT") || key == QLatin1String("STARTMENY"))
        start_->setCurrentIndex(2);
    else if (key == QLatin1String("STARTDIREKT"))
        start_->setCurrentIndex(start_->currentIndex() == 2 ? 1 : 0);
    else
        return false;
    return true;
}

bool KeysPage::readKey(int key, qsizetype& at, const QString& line) {
    SettingsHooks::Value result{.wantsMore = true};
    for (int number = 0; result.wantsMore; ++number) {
        std::optional<QString> value;
        if (number > 0) {
            if (result.mayEnd && keyFollows(line, at))
                return true;
            value = CmdPUtil::NextToken(at, line);
            if (!value)
                return result.mayEnd;
        }
        EditorReader reader(value.value_or(QString()), number, form_->unread, form_->given[key * linesOfKey]);
        keys_[std::size_t(key)].fields(reader);
        result = reader.result();
        if (!result.ok)
            return false;
    }
    return true;
}

// ---- writing ----

QStringList KeysPage::lines() const {
    SectionLines lines{{}};
    const QStringList others = keysIn(others_->text());
    for (int i = 0; i < int(keys_.size()); ++i) {
        const Key& key = keys_[std::size_t(i)];
        if ((key.applies && !key.applies()) || others.contains(key.name, Qt::CaseInsensitive))
            continue;
        EditorWriter writer(key.name, form_->unread, form_->given[i * linesOfKey]);
        key.fields(writer);
        for (const QString& item : writer.items())
            writer.alone() ? lines.addAlone(item) : lines.add(item);
    }
    if (!others_->text().trimmed().isEmpty())
        lines.addAlone(others_->text().trimmed());
    if (start_)
        lines.addAlone(start_->currentIndex() == 0              ? QStringLiteral("STARTDIREKT: ")
                       : start_->currentIndex() == 1 || several ? QStringLiteral("INTERAKTIVT: STARTDIREKT: ")
                                                                : QStringLiteral("STARTMENY: "));
    return lines.lines().sliced(1) + (lines.lines().last().isEmpty() ? QStringList() : QStringList{{}});
}

void KeysPage::check(Faults& faults) {
    form_->check(faults);
}
