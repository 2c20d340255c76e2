#include "platform/base/Text.h"
#include "platform/expression/Nodes.h"

#include <algorithm>
#include <cmath>

namespace {

bool isLetter(QChar c) {
    return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || c == u'_' || QStringView(u"ÄÅÖäåö").contains(c);
}
bool isDigit(QChar c) {
    return c >= u'0' && c <= u'9';
}

class Parser {
public:
    Parser(const QString& text, const IdentifierResolver& resolver) : text_(text), resolver_(resolver) {}

    Expression all() {
        Expression result = expression();
        if (at_ < text_.size() && !text_[at_].isNull())
            fail(QStringLiteral("%1 not appropriate").arg(text_[at_]));
        return result;
    }

private:
    // Formulas are typed by people; deeper nesting than this is a slip, and would use up the stack.
    static constexpr int deepest = 200, longest = 10000; // operators between operands: each lies in the next one

    [[noreturn]] void fail(const QString& text, int place = -1) const {
        throw EExpression(text, place < 0 ? int(at_) : place);
    }
    QChar next() {
        while (at_ < text_.size() && text_[at_] >= QChar(1) && text_[at_] <= u' ')
            ++at_;
        return here();
    }
    QChar here() const { return at_ < text_.size() ? text_[at_] : QChar(); }
    bool ended() {
        const QChar c = next();
        return c.isNull() || c == u')' || c == u';';
    }
    // The word that begins here, in upper case and with Swedish words translated; the place stays before it.
    QString word(qsizetype& end) const {
        end = at_;
        const auto follows = [&](qsizetype at) { return at < text_.size() && isLetter(text_[at]); };
        while (follows(end) || (end < text_.size() && isDigit(text_[end])) ||
               (end > at_ && end < text_.size() && text_[end] == u'.' && follows(end + 1)))
            ++end;
        const QString found = Text::upper(QStringView(text_).sliced(at_, end - at_));
        constexpr std::pair<const char*, const char*> swedish[] = {
            {"OCH", "AND"}, {"ELLER", "OR"}, {"INTE", "NOT"}, {"ICKE", "NOT"}, {"OM", "IF"}};
        for (const auto& [theirs, ours] : swedish)
            if (found == QLatin1String(theirs))
                return QString::fromLatin1(ours);
        return found;
    }
    static bool isLogical(const QString& word) {
        return word == QLatin1String("TRUE") || word == QLatin1String("FALSE");
    }

    Expression joined(Expression left, Expression right, Operator op, qsizetype place) {
        if (++joined_ > longest)
            fail(QStringLiteral("Syntax error"));
        return placed(makeBinary(std::move(left), std::move(right), op), place);
    }
    // An operator between two operands, passed over when it is one of the wanted ones; a word that is none is an error.
    Operator between(std::initializer_list<Operator> wanted) {
        const QChar c = next();
        qsizetype end = at_ + 1;
        Operator op = noOperator;
        if (isLetter(c)) {
            const QString found = word(end);
            op = operatorOf(found);
            if (op == noOperator)
                fail(isLogical(found) ? QStringLiteral("Boolean literal not allowed here")
                                      : QStringLiteral("Identifier %1 not allowed here").arg(found));
        } else if (QStringView(u"*/+-").contains(c) && !c.isNull()) {
            op = operatorOf(c);
        }
        if (std::find(wanted.begin(), wanted.end(), op) == wanted.end())
            return noOperator;
        at_ = end;
        return op;
    }

    Expression expression() {
        if (ended())
            return nullptr;
        if (++depth_ > deepest)
            fail(QStringLiteral("Syntax error"));
        Expression left = simple();
        const QChar c = next();
        if (c == u'<' || c == u'=' || c == u'>') {
            const qsizetype from = at_++;
            if (here() == u'<' || here() == u'=' || here() == u'>')
                ++at_;
            const QString written = text_.sliced(from, at_ - from);
            const Operator op = operatorOf(written);
            if (op == noOperator)
                fail(QStringLiteral("%1 not a valid operator").arg(written), int(from));
            left = placed(makeBinary(std::move(left), simple(), op), from);
        }
        if (!ended()) { // only another comparison or a NOT can stand here
            qsizetype end;
            fail(isLetter(here()) ? QStringLiteral("%1 not allowed here").arg(nameOf(operatorOf(word(end))))
                                  : QStringLiteral("Syntax error"));
        }
        --depth_;
        return left;
    }
    Expression simple() {
        Expression left = term();
        for (;;) {
            next();
            const qsizetype place = at_;
            const Operator op = between({opPlus, opMinus, opOr, opXor});
            if (op == noOperator)
                return left;
            left = joined(std::move(left), term(), op, place);
        }
    }
    Expression term() {
        Expression left = factor();
        for (;;) {
            const QChar c = next();
            if (!c.isNull() && !isLetter(c) && !QStringView(u"*+-/<=>);").contains(c))
                fail(QStringLiteral("char %1 in input stream").arg(c));
            const qsizetype place = at_;
            const Operator op = between({opMult, opDivide, opDiv, opMod, opAnd, opShl, opShr});
            if (op == noOperator)
                return left;
            left = joined(std::move(left), factor(), op, place);
        }
    }

    Expression factor() {
        if (ended())
            fail(QStringLiteral("Unexpected end of factor"));
        if (++depth_ > deepest)
            fail(QStringLiteral("Syntax error"));
        const qsizetype from = at_;
        Expression result = placed(bareFactor(), from);
        --depth_;
        return result;
    }
    Expression bareFactor() {
        const QChar c = here();
        if (c == u'+' || c == u'-') {
            ++at_;
            return makeUnary(factor(), c == u'+' ? opPlus : opMinus);
        }
        if (c == u'\'')
            return std::make_unique<TStringLiteral>(quoted());
        if (isDigit(c))
            return number();
        if (c == u'(') {
            ++at_;
            Expression inside = expression();
            if (!inside)
                fail(QStringLiteral("invalid sub-expression"));
            if (next() != u')')
                fail(QStringLiteral(" ) expected"));
            ++at_;
            return inside;
        }
        if (!isLetter(c))
            fail(QStringLiteral("Syntax error"));
        const int from = int(at_);
        qsizetype end;
        const QString name = word(end);
        at_ = end;
        if (const Operator op = operatorOf(name); op == opNot)
            return makeUnary(factor(), opNot);
        else if (op != noOperator)
            fail(QStringLiteral("%1 not allowed here").arg(nameOf(op)), from);
        if (isLogical(name))
            return std::make_unique<TBooleanLiteral>(name == QLatin1String("TRUE"));
        return named(name, from);
    }

    Expression named(const QString& name, int from) {
        TParameterList parameters;
        const qsizetype behind = at_;
        const bool listed = next() == u'(';
        if (!listed)
            at_ = behind;
        while (listed && here() != u')') {
            ++at_;
            Expression parameter = expression();
            if (next() != u')' && here() != u';')
                fail(QStringLiteral("Incorrectly formed parameters"));
            if (parameter)
                parameters.push_back(std::move(parameter));
            else if (name != QLatin1String("PI"))
                fail(QStringLiteral("Incorrectly formed parameters"));
        }
        at_ += listed;
        if (Expression known = makeFunction(name, parameters))
            return known;
        try {
            if (Expression known = resolver_ ? resolver_(name, listed ? &parameters : nullptr) : nullptr)
                return known;
        } catch (const EExpression& error) {
            fail(error.text(), error.place() < 0 ? from : error.place());
        }
        fail(QStringLiteral("Unknown Identifier %1").arg(name), from);
    }

    Expression number() {
        const qsizetype from = at_;
        bool separator = false, exponent = false;
        const auto bad = [&] { fail(QStringLiteral("Bad numeric format"), int(from)); };
        for (;; ++at_) {
            const QChar c = here();
            if (c == u',') {
                if (separator || exponent)
                    bad();
                separator = true;
            } else if (c == u'e' || c == u'E') {
                if (exponent)
                    bad();
                exponent = true;
                if (at_ + 1 < text_.size() && text_[at_ + 1] == u'-')
                    ++at_;
                if (at_ + 1 >= text_.size() || !isDigit(text_[at_ + 1]))
                    bad();
            } else if (!isDigit(c)) {
                break;
            }
        }
        const QString written = text_.sliced(from, at_ - from);
        if (written.size() > 28)
            bad();
        if (!separator && !exponent) {
            bool fits = false;
            const int value = written.toInt(&fits);
            if (!fits)
                bad();
            return std::make_unique<TIntegerLiteral>(value);
        }
        const double value = QString(written).replace(u',', u'.').toDouble();
        if (!std::isfinite(value))
            bad();
        return std::make_unique<TFloatLiteral>(value);
    }

    QString quoted() {
        const int from = int(at_++);
        QString value;
        for (;; ++at_) {
            if (at_ >= text_.size() || text_[at_].isNull())
                fail(QStringLiteral("Unterminated string"), from);
            if (text_[at_] == u'\'' && (++at_ >= text_.size() || text_[at_] != u'\''))
                return value;
            value += text_[at_];
            if (value.size() > 256)
                fail(QStringLiteral("String too long"), from);
        }
    }

    static Expression placed(Expression made, qsizetype place) {
        if (made->place < 0)
            made->place = int(place);
        return made;
    }

    const QString text_;
    const IdentifierResolver& resolver_;
    qsizetype at_ = 0;
    int depth_ = 0, joined_ = 0;
};

} // namespace

Expression ExpressionFromText(const QString& text, const IdentifierResolver& resolver) {
    return Parser(text, resolver).all();
}
