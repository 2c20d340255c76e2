#include "platform/registers/Filter.h"
#include "platform/base/Dates.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/Table.h"

namespace {

using Test = std::function<bool(QByteArrayView record)>;

class Parser {
public:
    Parser(const QString& text, const Table& table) : text_(text), table_(table) {}

    Test parse() {
        Test test = either();
        if (!peek().isEmpty())
            fail();
        return test;
    }

private:
    enum Kind { End, Word, Quoted, Sign };

    Test either() {
        Test left = both();
        while (takeWord("OR"))
            left = [left, right = both()](QByteArrayView r) { return left(r) || right(r); };
        return left;
    }
    Test both() {
        Test left = single();
        while (takeWord("AND"))
            left = [left, right = single()](QByteArrayView r) { return left(r) && right(r); };
        return left;
    }
    Test single() {
        if (++depth_ > 200)
            fail();
        Test test;
        if (takeWord("NOT")) {
            test = [inner = single()](QByteArrayView r) { return !inner(r); };
        } else if (peek() == u"(") {
            take();
            test = either();
            if (take() != u")")
                fail();
        } else {
            test = comparison();
        }
        --depth_;
        return test;
    }
    Test comparison() {
        const QString name = take();
        const Field* field = kind_ == Word ? table_.findField(name) : nullptr;
        if (!field)
            fail();
        const QString sign = take();
        if (kind_ != Sign || sign == u"(" || sign == u")")
            fail();
        const QString value = take();
        if (kind_ != Word && kind_ != Quoted)
            fail();
        const auto holds = [sign](auto order) { // order: field against value
            return sign == u"="    ? order == 0
                   : sign == u"<>" ? order != 0
                   : sign == u"<"  ? order < 0
                   : sign == u">"  ? order > 0
                   : sign == u"<=" ? order <= 0
                                   : order >= 0;
        };
        if (field->definition().isText()) {
            const QString wanted = value.trimmed();
            if (wanted.endsWith(u'*') && (sign == u"=" || sign == u"<>"))
                return [field, start = wanted.chopped(1), equal = sign == u"="](QByteArrayView r) {
                    return Text::startsWithText(field->value(r).toString().trimmed(), start) == equal;
                };
            return [=](QByteArrayView r) { return holds(Text::compare(field->value(r).toString().trimmed(), wanted)); };
        }
        if (field->type() == FieldType::Date) {
            const QDate date = Dates::parse(value);
            if (!date.isValid() && !value.trimmed().isEmpty())
                fail();
            return [=](QByteArrayView r) {
                const QDate found = field->value(r).toDate();
                return holds(found == date ? 0 : found < date ? -1 : 1);
            };
        }
        std::optional<double> number = Numbers::parse(value);
        if (!number && field->type() == FieldType::Boolean)
            number = Text::sameText(value, u"True") || Text::sameText(value, u"Sant") ? 1 : 0;
        if (!number)
            fail();
        const double wanted = field->size() == 4 && field->type() == FieldType::Float ? float(*number) : *number;
        return [=](QByteArrayView r) {
            const double found = field->value(r).toDouble();
            return holds(found == wanted ? 0 : found < wanted ? -1 : 1);
        };
    }

    QString peek() {
        const qsizetype at = at_;
        const Kind kind = kind_;
        const QString token = take();
        at_ = at;
        return std::exchange(kind_, kind) == Quoted ? QLatin1Char('\'') + token : token;
    }
    bool takeWord(const char* word) {
        const qsizetype at = at_;
        if (take().compare(QLatin1String(word), Qt::CaseInsensitive) == 0 && kind_ == Word)
            return true;
        at_ = at;
        return false;
    }
    QString take() {
        while (at_ < text_.size() && text_[at_].isSpace())
            ++at_;
        start_ = at_;
        if (at_ == text_.size()) {
            kind_ = End;
            return {};
        }
        const QChar c = text_[at_];
        if (c == u'\'' || c == u'"' || c == u'[') { // a doubled quote stands for one
            const QChar end = c == u'[' ? u']' : c;
            QString token;
            for (++at_; at_ < text_.size(); ++at_) {
                if (text_[at_] != end)
                    token += text_[at_];
                else if (end != u']' && at_ + 1 < text_.size() && text_[at_ + 1] == end)
                    token += text_[++at_];
                else
                    break;
            }
            if (at_++ == text_.size())
                fail();
            kind_ = c == u'[' ? Word : Quoted;
            return token;
        }
        if (QStringView(u"=<>()").contains(c)) {
            kind_ = Sign;
            ++at_;
            const QChar second = at_ < text_.size() ? text_[at_] : QChar();
            if ((c == u'<' && second == u'>') || ((c == u'<' || c == u'>') && second == u'='))
                ++at_;
            return text_.mid(start_, at_ - start_);
        }
        while (at_ < text_.size() && !text_[at_].isSpace() && !QStringView(u"=<>()'\"").contains(text_[at_]))
            ++at_;
        kind_ = Word;
        return text_.mid(start_, at_ - start_);
    }
    [[noreturn]] void fail() const {
        throw RegisterError(
            RegisterStatus::InvalidKey,
            QStringLiteral("Felaktigt filter: \"%1\", tecken %2").arg(text_).arg(std::min(start_, text_.size()) + 1));
    }

    QString text_;
    const Table& table_;
    qsizetype at_ = 0, start_ = 0;
    Kind kind_ = End;
    int depth_ = 0;
};

} // namespace

std::function<bool(QByteArrayView record)> compileFilter(const QString& text, const Table& table) {
    return Parser(text, table).parse();
}
