// What formulas are made of, for their parser.
#pragma once

#include "platform/expression/Expression.h"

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
QString nameOf(Operator op);                 // "opMult"
Operator operatorOf(const QString& written); // "*"; noOperator: it is none

Expression makeUnary(Expression operand, Operator op); // "+", "-", NOT
Expression makeBinary(Expression left, Expression right, Operator op);
// Null, and the parameters are left, when the language has no such function.
Expression makeFunction(const QString& name, TParameterList& parameters);
