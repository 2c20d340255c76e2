// Formulas: a small typed language in which one value is computed from others.
//
//     AREAL * 2        'T' + STRING(18)        OM(ALDER > 80 OCH VOLHA > 100; 'S1'; HKL)
//
// Decimal comma, texts between single quotes, parameters separated by ";". OCH, ELLER, INTE and OM are the same as AND,
// OR, NOT and IF. Names that the language does not know are given to the caller's resolver.
#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <stdexcept>
#include <vector>

// The order matters: two operands are taken as the type of theirs that comes first here.
enum class ExpressionType { String, Float, Integer, Boolean };
QString typeName(ExpressionType type); // "String", ...

class EExpression : public std::runtime_error {
public:
    explicit EExpression(const QString& text, int place = -1);
    QString text() const { return QString::fromUtf8(what()); }
    int place() const { return place_; } // index of the character in the formula; -1: not known

private:
    int place_;
};

// A value, computed each time it is read. Ask for its type first: a read that the type does not allow throws
// EExpression. Whole numbers have 32 bits; a result that does not fit, and a division by zero, throw too.
class TExpression {
public:
    virtual ~TExpression() = default;
    virtual QString AsString() const; // numbers as people write them, logicals as TRUE and FALSE
    virtual double AsFloat() const;
    virtual int AsInteger() const;
    virtual bool AsBoolean() const;
    virtual ExpressionType ValueType() const = 0;
    int place = -1; // where it begins in the formula

protected:
    [[noreturn]] void fail(const QString& text) const { throw EExpression(text, place); }
    [[noreturn]] void cannotRead(const char* as) const;
};
using Expression = std::unique_ptr<TExpression>;

class TStringLiteral : public TExpression {
public:
    explicit TStringLiteral(QString value) : value_(std::move(value)) {}
    QString AsString() const override { return value_; }
    ExpressionType ValueType() const override { return ExpressionType::String; }

private:
    QString value_;
};

class TFloatLiteral : public TExpression {
public:
    explicit TFloatLiteral(double value) : value_(value) {}
    double AsFloat() const override { return value_; }
    ExpressionType ValueType() const override { return ExpressionType::Float; }

private:
    double value_;
};

class TIntegerLiteral : public TExpression {
public:
    explicit TIntegerLiteral(int value) : value_(value) {}
    int AsInteger() const override { return value_; }
    ExpressionType ValueType() const override { return ExpressionType::Integer; }

private:
    int value_;
};

class TBooleanLiteral : public TExpression {
public:
    explicit TBooleanLiteral(bool value) : value_(value) {}
    bool AsBoolean() const override { return value_; }
    ExpressionType ValueType() const override { return ExpressionType::Boolean; }

private:
    bool value_;
};

using TParameterList = std::vector<Expression>; // none of them null

// `name` is in upper case, also with a point in it (AVD.ALDER); `parameters` is null when the name stands without
// parentheses, and lives only during the call, but its expressions may be taken. Null: no such name.
using IdentifierResolver = std::function<Expression(const QString& name, TParameterList* parameters)>;

// Null for an empty text; throws EExpression for one that cannot be read.
Expression ExpressionFromText(const QString& text, const IdentifierResolver& resolver);
