#include "platform/expression/Nodes.h"
#include "platform/base/Numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace {

using Type = ExpressionType;

struct OperatorName {
    const char *name, *written;
};
constexpr OperatorName operators[] = {
    {"opNot", "NOT"}, {"opMult", "*"},  {"opDivide", "/"}, {"opDiv", "DIV"}, {"opMod", "MOD"}, {"opAnd", "AND"},
    {"opShl", "SHL"}, {"opShr", "SHR"}, {"opPlus", "+"},   {"opMinus", "-"}, {"opOr", "OR"},   {"opXor", "XOR"},
    {"opEq", "="},    {"opNEQ", "<>"},  {"opLT", "<"},     {"opGT", ">"},    {"opLTE", "<="},  {"opGTE", ">="}};

} // namespace

QString nameOf(Operator op) {
    return QString::fromLatin1(operators[op].name);
}

Operator operatorOf(const QString& written) {
    for (int op = 0; op < noOperator; ++op)
        if (written == QLatin1String(operators[op].written))
            return Operator(op);
    return noOperator;
}

namespace {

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

} // namespace

Expression makeUnary(Expression operand, Operator op) {
    return std::make_unique<TUnaryOp>(std::move(operand), op);
}

Expression makeBinary(Expression left, Expression right, Operator op) {
    if (op >= opEq)
        return std::make_unique<TRelationalOp>(std::move(left), std::move(right), op);
    return std::make_unique<TBinaryOp>(std::move(left), std::move(right), op);
}

Expression makeFunction(const QString& name, TParameterList& parameters) {
    if (Expression known = builtIn<TTypeCast>(name, parameters))
        return known;
    if (Expression known = builtIn<TMathExpression>(name, parameters))
        return known;
    if (Expression known = builtIn<TStringExpression>(name, parameters))
        return known;
    return name == QLatin1String("IF") ? std::make_unique<TConditional>(name, std::move(parameters)) : nullptr;
}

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
