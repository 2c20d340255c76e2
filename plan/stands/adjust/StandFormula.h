// Formulas over the fields of a stand, and their results as new values of a field. Besides the fields, by the names of
// the field catalogue, a formula knows HELTAL(x), the nearest whole number, and AVDNR('12') and SKIFTE('1'), texts as
// the keys have them.
#pragma once

#include "plan/data/property/PlanSession.h"
#include "platform/expression/Expression.h"

#include <QHash>

class StandFormula {
public:
    explicit StandFormula(TDataModule1& plan);

    const QStringList& names() const { return names_; }
    Field* field(const QString& name) const; // by its name in formulas; null: unknown
    // The texts that stand for the field's codes; null when it has none or is a plain number.
    const Choices* valueList(const Field& field) const;

    // A tree with this stand's values in it; null for an empty formula.
    Expression parse(const QString& formula, QByteArrayView stand) const;
    // Throws EExpression or RegisterError; the record is then unchanged.
    void SkrivVarde(const TExpression& value, const Field& target, QByteArray& record) const;

private:
    Expression HamtaVariabel(const QString& name, const TParameterList* parameters, QByteArrayView stand) const;
    TDataModule1& plan_;
    QStringList names_;
    QHash<QString, Field*> fields_; // by upper-case name
};
