#include "platform/expression/Expression.h"

#include <gtest/gtest.h>

namespace {

// A few names, as a window would give them.
Expression known(const QString& name, const TParameterList* parameters) {
    if (name == "AREAL")
        return std::make_unique<TFloatLiteral>(2.5);
    if (name == "HKL")
        return std::make_unique<TStringLiteral>("S1");
    if (name == "DUBBLA" && parameters && parameters->size() == 1)
        return std::make_unique<TIntegerLiteral>(2 * parameters->front()->AsInteger());
    return nullptr;
}

// "Type text", or "! message @place".
QString evaluated(const QString& formula) {
    try {
        const Expression tree = ExpressionFromText(formula, known);
        return tree ? typeName(tree->ValueType()) + " " + tree->AsString() : "nothing";
    } catch (const EExpression& error) {
        return QString("! %1 @%2").arg(error.text()).arg(error.place());
    }
}

} // namespace

TEST(ExpressionTest, ComputesValuesWithTheirTypes) {
    const std::pair<const char*, const char*> cases[] = {
        {"2+3*4", "Integer 14"},
        {"(2+3)*4", "Integer 20"},
        {"7/2", "Float 3,5"},
        {"7 DIV 2", "Integer 3"},
        {"-7 MOD 2", "Integer -1"},
        {"-1 SHR 28", "Integer 15"},
        {"'ab'+'c'", "String abc"},
        {"'it''s'", "String it's"},
        {"'a'+1", "String a1"},
        {"1+TRUE", "Integer 2"},
        {"1,5e1 * 2", "Float 30"},
        {"areal * 2", "Float 5"},
        {"Dubbla(4)+1", "Integer 9"},
        {"1 < 2 ", "Boolean TRUE"},
        {"'B' < 'a'", "Boolean TRUE"},
        {"TRUE OCH (1 > 2) ELLER FALSE", "Boolean FALSE"},
        {"INTE (1 > 2)", "Boolean TRUE"},
        {"INTE(1 > 2)", "Boolean TRUE"},
        {"NOT 5", "Integer -6"},
        {"ROUND(2,5)*10+ROUND(3,5)", "Integer 24"},
        {"TRUNC(-2,5)", "Integer -2"},
        {"INT(PI())", "Float 3"},
        {"OM(1 > 2; 'x'; 5)", "Integer 5"},
        {"IF(HKL = 'S1'; AREAL; 1/0)", "Float 2,5"},
        {"COPY('Ekbacken'; 3; 4) + UPPER('åa')", "String backåA"},
        {"POS('b'; 'abb') + LENGTH('')", "Integer 2"},
        {"STRING(2,25) + ' ha'", "String 2,25 ha"},
        {"  ", "nothing"},
    };
    for (const auto& [formula, expected] : cases)
        EXPECT_EQ(evaluated(QString::fromUtf8(formula)), QString::fromUtf8(expected)) << formula;
}

TEST(ExpressionTest, SaysWhatIsWrongAndWhere) {
    const std::pair<QString, const char*> cases[] = {
        {"'a'-'b'", "! Operator opMinus incompatible with String @3"},
        {"AREAL * BREDD", "! Unknown Identifier BREDD @8"},
        {"(1+2))", "! ) not appropriate @5"},
        {"(1+2", "!  ) expected @4"},
        {"1+", "! Unexpected end of factor @2"},
        {"1 2", "! char 2 in input stream @2"},
        {"1 AREAL", "! Identifier AREAL not allowed here @2"},
        {"1 => 2", "! => not a valid operator @2"},
        {"1 < 2 NOT 3", "! opNot not allowed here @6"},
        {"1 < 2 < 3", "! Syntax error @6"},
        {"IF(1; 2; 3)", "! Invalid parameters to If @0"},
        {"1 + SQRT('4')", "! Invalid parameter to SQRT @4"},
        {"DUBBLA()", "! Incorrectly formed parameters @7"},
        {"1 + BOOLEAN(1)", "! Cannot read Integer as boolean @12"},
        {"1 + 1/0", "! Division by zero @5"},
        {"LN(0)", "! Invalid floating point operation @0"},
        {"2000000000 * 2", "! Integer overflow @11"},
        {"1,2,3", "! Bad numeric format @0"},
        {QString(29, '1'), "! Bad numeric format @0"},
        {"'" + QString(257, 'a') + "'", "! String too long @0"},
        {"1 + 'a", "! Unterminated string @4"},
        {QString(100000, '('), "! Syntax error @100"},
        {"1" + QString("+1").repeated(100000), "! Syntax error @20003"},
        {"1" + QString("+1").repeated(10000), "Integer 10001"},
    };
    for (const auto& [formula, expected] : cases)
        EXPECT_EQ(evaluated(formula), QString(expected)) << formula.left(60).toStdString();
}
