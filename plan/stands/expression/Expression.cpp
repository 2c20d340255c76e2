#include "plan/stands/expression/Expression.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

using Type = ExpressionType;

enum Operator {
    opNot,
    opMult,
    opDivide,
    opDiv,
    opMod,
    opAnd,
    opShl,
    opShr,
    opPlus,
    opMinus,
    opOr,
    opXor,
    opEq,
    opNEQ,
    opLT,
    opGT,
    opLTE,
    opGTE,
    noOperator
};

struct OperatorName {
    const char *name, *written;
};
constexpr OperatorName operators[] = {
    {"opNot", "NOT"}, {"opMult", "*"},  {"opDivide", "/"}, {"opDiv", "DIV"}, {"opMod", "MOD"}, {"opAnd", "AND"},
    {"opShl", "SHL"}, {"opShr", "SHR"}, {"opPlus", "+"},   {"opMinus", "-"}, {"opOr", "OR"},   {"opXor", "XOR"},
    {"opEq", "="},    {"opNEQ", "<>"},  {"opLT", "<"},     {"opGT", ">"},    {"opLTE", "<="},  {"opGTE", ">="}};

QString nameOf(Operator op) {
    return QString::fromLatin1(operators[op].name);
}

Operator operatorOf(const QString& written) {
    for (int op = 0; op < noOperator; ++op)
        if (written == QLatin1String(operators[op].written))
            return Operator(op);
    return noOperator;
}

// What an operator makes of an operand type, the common one where there are two.
Type resultOf(Operator op, Type type, int place) {
    const bool relational = op >= opEq && op < noOperator;
    switch (type) {
    case Type::String:
        if (op == opPlus)
            return Type::String;
        if (relational)
            return Type::Boolean;
        break;
    case Type::Float:
        if (op == opMult || op == opDivide || op == opPlus || op == opMinus)
            return Type::Float;
        if (relational)
            return Type::Boolean;
        break;
    case Type::Integer:
        return op == opDivide ? Type::Float : relational ? Type::Boolean : Type::Integer;
    case Type::Boolean:
        if (op == opNot || op == opAnd || op == opOr || op == opXor || op == opEq || op == opNEQ)
            return Type::Boolean;
        break;
    }
    throw EExpression(QStringLiteral("Operator %1 incompatible with %2").arg(nameOf(op), typeName(type)), place);
}

double finite(double value, int place) {
    if (!std::isfinite(value))
        throw EExpression(QStringLiteral("Invalid floating point operation"), place);
    return value;
}

int whole(double value, int place) {
    if (!(value >= std::numeric_limits<int>::min() && value <= std::numeric_limits<int>::max()))
        throw EExpression(QStringLiteral("Integer overflow"), place);
    return int(value);
}

QString latinCase(QString text, bool upper) {
    for (QChar& c : text)
        if (upper ? c >= u'a' && c <= u'z' : c >= u'A' && c <= u'Z')
            c = QChar(c.unicode() ^ 0x20);
    return text;
}

// ---- operators -----------------------------------------------------------------------------------------------------

class TUnaryOp : public TExpression {
public:
    TUnaryOp(Expression operand, Operator op) : operand_(std::move(operand)), op_(op), type_(operand_->ValueType()) {}
    Type ValueType() const override { return resultOf(op_, type_, place); }
    QString AsString() const override {
        return ValueType() == Type::String ? operand_->AsString() : TExpression::AsString();
    }
    double AsFloat() const override {
        if (ValueType() != Type::Float)
            return TExpression::AsFloat();
        return op_ == opMinus ? -operand_->AsFloat() : operand_->AsFloat();
    }
    int AsInteger() const override {
        if (ValueType() != Type::Integer)
            return TExpression::AsInteger();
        const int value = operand_->AsInteger();
        return op_ == opNot ? ~value : op_ == opMinus ? whole(-double(value), place) : value;
    }
    bool AsBoolean() const override {
        return ValueType() == Type::Boolean ? !operand_->AsBoolean() : TExpression::AsBoolean();
    }

private:
    Expression operand_;
    Operator op_;
    Type type_;
};

class TBinaryOp : public TExpression {
public:
    TBinaryOp(Expression left, Expression right, Operator op)
        : left_(std::move(left)), right_(std::move(right)), op_(op),
          common_(std::min(left_->ValueType(), right_->ValueType())) {}
    Type ValueType() const override { return resultOf(op_, common_, place); }
    QString AsString() const override {
        return ValueType() == Type::String ? left_->AsString() + right_->AsString() : TExpression::AsString();
    }
    double AsFloat() const override {
        if (ValueType() != Type::Float)
            return TExpression::AsFloat();
        const double a = left_->AsFloat(), b = right_->AsFloat();
        if (op_ == opDivide && b == 0)
            fail(QStringLiteral("Division by zero"));
        return finite(op_ == opMult ? a * b : op_ == opDivide ? a / b : op_ == opPlus ? a + b : a - b, place);
    }
    int AsInteger() const override {
        if (ValueType() != Type::Integer)
            return TExpression::AsInteger();
        const qint64 a = left_->AsInteger(), b = right_->AsInteger();
        if ((op_ == opDiv || op_ == opMod) && b == 0)
            fail(QStringLiteral("Division by zero"));
        switch (op_) {
        case opMult:
            return whole(double(a * b), place);
        case opDiv:
            return whole(double(a / b), place);
        case opMod:
            return int(a % b);
        case opAnd:
            return int(a & b);
        case opShl:
            return int(quint32(a) << (b & 31));
        case opShr:
            return int(quint32(a) >> (b & 31));
        case opPlus:
            return whole(double(a + b), place);
        case opMinus:
            return whole(double(a - b), place);
        case opOr:
            return int(a | b);
        default:
            return int(a ^ b);
        }
    }
    bool AsBoolean() const override {
        if (ValueType() != Type::Boolean)
            return TExpression::AsBoolean();
        const bool left = left_->AsBoolean();
        if (op_ == opXor)
            return left != right_->AsBoolean();
        return left == (op_ == opOr) ? left : right_->AsBoolean();
    }

private:
    Expression left_, right_;
    Operator op_;
    Type common_;
};

class TRelationalOp : public TExpression {
public:
    TRelationalOp(Expression left, Expression right, Operator op)
        : left_(std::move(left)), right_(std::move(right)), op_(op) {}
    Type ValueType() const override { return Type::Boolean; }
    bool AsBoolean() const override {
        switch (std::min(left_->ValueType(), right_->ValueType())) {
        case Type::String:
            return holds(left_->AsString().compare(right_->AsString()), 0);
        case Type::Float:
            return holds(left_->AsFloat(), right_->AsFloat());
        case Type::Integer:
            return holds(left_->AsInteger(), right_->AsInteger());
        default:
            if (op_ != opEq && op_ != opNEQ)
                fail(QStringLiteral("cannot apply %1 to boolean operands").arg(nameOf(op_)));
            return (left_->AsBoolean() == right_->AsBoolean()) == (op_ == opEq);
        }
    }

private:
    template <class T> bool holds(T a, T b) const {
        switch (op_) {
        case opEq:
            return a == b;
        case opNEQ:
            return a != b;
        case opLT:
            return a < b;
        case opGT:
            return a > b;
        case opLTE:
            return a <= b;
        default:
            return a >= b;
        }
    }
    Expression left_, right_;
    Operator op_;
};

// ---- functions -----------------------------------------------------------------------------------------------------

class TFunction : public TExpression {
public:
    TFunction(QString name, TParameterList parameters) : name_(std::move(name)), parameters_(std::move(parameters)) {}

protected:
    const TExpression& parameter(size_t n) const { return *parameters_[n]; }
    void require(bool valid) const {
        if (!valid)
            fail(QStringLiteral("Invalid parameter to %1").arg(name_));
    }
    bool isWhole(size_t n) const { return parameter(n).ValueType() >= Type::Integer; }
    QString name_;
    TParameterList parameters_;
};

class TTypeCast : public TFunction {
public:
    static constexpr const char* names[] = {"STRING", "FLOAT", "INTEGER", "BOOLEAN"};
    TTypeCast(const QString& name, TParameterList parameters, int target)
        : TFunction(name, std::move(parameters)), target_(Type(target)) {}
    Type ValueType() const override {
        require(parameters_.size() == 1);
        return target_;
    }
    QString AsString() const override {
        return ValueType() == Type::String ? parameter(0).AsString() : TExpression::AsString();
    }
    double AsFloat() const override {
        return ValueType() == Type::Float ? parameter(0).AsFloat() : TExpression::AsFloat();
    }
    int AsInteger() const override {
        return ValueType() == Type::Integer ? parameter(0).AsInteger() : TExpression::AsInteger();
    }
    bool AsBoolean() const override {
        return ValueType() == Type::Boolean ? parameter(0).AsBoolean() : TExpression::AsBoolean();
    }

private:
    Type target_;
};

class TMathExpression : public TFunction {
public:
    static constexpr const char* names[] = {"TRUNC", "ROUND", "ABS", "ARCTAN", "COS", "EXP",  "FRAC",
                                            "INT",   "LN",    "PI",  "SIN",    "SQR", "SQRT", "POWER"};
    enum Function { Trunc, Round, Abs, Arctan, Cos, Exp, Frac, Int, Ln, Pi, Sin, Sqr, Sqrt, Power };
    TMathExpression(const QString& name, TParameterList parameters, int function)
        : TFunction(name, std::move(parameters)), function_(Function(function)) {}
    Type ValueType() const override { return function_ <= Round ? Type::Integer : Type::Float; }
    int AsInteger() const override {
        if (function_ > Round)
            return TExpression::AsInteger();
        const double x = argument();
        return whole(function_ == Trunc ? std::trunc(x) : Numbers::roundHalfEven(x), place);
    }
    double AsFloat() const override {
        if (function_ <= Round)
            return TExpression::AsFloat();
        if (function_ == Pi)
            return std::numbers::pi;
        const double x = argument();
        switch (function_) {
        case Abs:
            return std::abs(x);
        case Arctan:
            return std::atan(x);
        case Cos:
            return std::cos(x);
        case Exp:
            return finite(std::exp(x), place);
        case Frac:
            return x - std::trunc(x);
        case Int:
            return std::trunc(x);
        case Ln:
            return finite(std::log(x), place);
        case Sin:
            return std::sin(x);
        case Sqr:
            return finite(x * x, place);
        case Sqrt:
            return finite(std::sqrt(x), place);
        default:
            return finite(std::exp(finite(parameter(1).AsFloat() * std::log(x), place)), place);
        }
    }

private:
    double argument() const {
        require(parameters_.size() == (function_ == Power ? 2 : 1));
        for (const Expression& each : parameters_)
            require(each->ValueType() != Type::String);
        return parameter(0).AsFloat();
    }
    Function function_;
};

class TStringExpression : public TFunction {
public:
    static constexpr const char* names[] = {"UPPER", "LOWER", "COPY", "POS", "LENGTH"};
    enum Function { Upper, Lower, Copy, Pos, Length };
    TStringExpression(const QString& name, TParameterList parameters, int function)
        : TFunction(name, std::move(parameters)), function_(Function(function)) {}
    Type ValueType() const override { return function_ >= Pos ? Type::Integer : Type::String; }
    QString AsString() const override {
        if (function_ >= Pos)
            return TExpression::AsString();
        const QString text = argument();
        if (function_ != Copy)
            return latinCase(text, function_ == Upper);
        const int index = std::max(parameter(1).AsInteger(), 1), count = std::max(parameter(2).AsInteger(), 0);
        return text.mid(index - 1, count);
    }
    int AsInteger() const override {
        if (function_ < Pos)
            return TExpression::AsInteger();
        const QString text = argument();
        return int(function_ == Length ? text.size() : parameter(1).AsString().indexOf(text) + 1);
    }

private:
    QString argument() const {
        require(parameters_.size() == (function_ == Copy ? 3 : function_ == Pos ? 2 : 1));
        require(function_ != Copy || (isWhole(1) && isWhole(2)));
        return parameter(0).AsString();
    }
    Function function_;
};

class TConditional : public TFunction {
public:
    using TFunction::TFunction;
    Type ValueType() const override { return chosen().ValueType(); }
    QString AsString() const override { return chosen().AsString(); }
    double AsFloat() const override { return chosen().AsFloat(); }
    int AsInteger() const override { return chosen().AsInteger(); }
    bool AsBoolean() const override { return chosen().AsBoolean(); }

private:
    const TExpression& chosen() const {
        if (parameters_.size() != 3 || parameter(0).ValueType() != Type::Boolean)
            fail(QStringLiteral("Invalid parameters to If"));
        return parameter(parameter(0).AsBoolean() ? 1 : 2);
    }
};

template <class Function> Expression builtIn(const QString& name, TParameterList& parameters) {
    for (size_t i = 0; i < std::size(Function::names); ++i)
        if (name == QLatin1String(Function::names[i]))
            return std::make_unique<Function>(name, std::move(parameters), int(i));
    return nullptr;
}

// ---- reading -------------------------------------------------------------------------------------------------------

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
    static constexpr int deepest = 200;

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
        while (end < text_.size() && (isLetter(text_[end]) || isDigit(text_[end])))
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
            left = placed(std::make_unique<TRelationalOp>(std::move(left), simple(), op), from);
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
            left = placed(std::make_unique<TBinaryOp>(std::move(left), term(), op), place);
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
            left = placed(std::make_unique<TBinaryOp>(std::move(left), factor(), op), place);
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
            return std::make_unique<TUnaryOp>(factor(), c == u'+' ? opPlus : opMinus);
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
            return std::make_unique<TUnaryOp>(factor(), opNot);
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
        if (Expression known = builtIn<TTypeCast>(name, parameters))
            return known;
        if (Expression known = builtIn<TMathExpression>(name, parameters))
            return known;
        if (Expression known = builtIn<TStringExpression>(name, parameters))
            return known;
        if (name == QLatin1String("IF"))
            return std::make_unique<TConditional>(name, std::move(parameters));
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
        return std::make_unique<TFloatLiteral>(finite(QString(written).replace(u',', u'.').toDouble(), int(from)));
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
    int depth_ = 0;
};

} // namespace

QString typeName(ExpressionType type) {
    constexpr const char* names[] = {"String", "Float", "Integer", "Boolean"};
    return QString::fromLatin1(names[int(type)]);
}

EExpression::EExpression(const QString& text, int place) : std::runtime_error(text.toStdString()), place_(place) {}

void TExpression::cannotRead(const char* as) const {
    fail(QStringLiteral("Cannot read %1 as %2").arg(typeName(ValueType()), QString::fromLatin1(as)));
}

QString TExpression::AsString() const {
    switch (ValueType()) {
    case Type::Float:
        return Numbers::formatGeneral(AsFloat()).replace(u'.', u',');
    case Type::Integer:
        return QString::number(AsInteger());
    case Type::Boolean:
        return AsBoolean() ? QStringLiteral("TRUE") : QStringLiteral("FALSE");
    default:
        cannotRead("String");
    }
}

double TExpression::AsFloat() const {
    if (ValueType() < Type::Integer)
        cannotRead("Float");
    return AsInteger();
}

int TExpression::AsInteger() const {
    if (ValueType() != Type::Boolean)
        cannotRead("integer");
    return AsBoolean();
}

bool TExpression::AsBoolean() const {
    cannotRead("boolean");
}

Expression ExpressionFromText(const QString& text, const IdentifierResolver& resolver) {
    return Parser(text, resolver).all();
}
