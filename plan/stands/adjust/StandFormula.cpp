#include "plan/stands/adjust/StandFormula.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

namespace {

// Whole-number fields that formulas see as texts. All others are numbers, whatever windows show for them.
const QStringList& codeFields() {
    static const QStringList names = [] {
        QStringList list{"AGOSLAG",  "ASIO",        "FUKTKLASS", "JORDART",  "LUTN",   "MAINTREE",
                         "MALKLASS", "MAINTREETYP", "MARKSLAG",  "NATURTYP", "VEGTYP", "YTF"};
        for (const auto& [family, count] : {std::pair("AVDRKOD", 3), {"BKOD", 5}, {"CUT", 4}, {"TSLKOD", 6}})
            for (int i = 1; i <= count; ++i)
                list << QString::fromLatin1(family) + QString::number(i);
        return list;
    }();
    return names;
}

} // namespace

StandFormula::StandFormula(TDataModule1& plan) : plan_(plan) {
    QStringList fields;
    LasFilterFalt(names_, fields, plan);
    for (qsizetype i = 0; i < names_.size(); ++i)
        fields_.insert(Text::upper(names_[i]), plan.TableAVD.findField(fields[i]));
}

Field* StandFormula::field(const QString& name) const {
    return fields_.value(Text::upper(name));
}

const Choices* StandFormula::valueList(const Field& field) const {
    return field.definition().isText() || codeFields().contains(field.name()) ? plan_.choicesOf(field) : nullptr;
}

Expression StandFormula::parse(const QString& formula, QByteArrayView stand) const {
    return ExpressionFromText(formula, [&](const QString& name, const TParameterList* parameters) {
        return HamtaVariabel(name, parameters, stand);
    });
}

Expression StandFormula::HamtaVariabel(const QString& name, const TParameterList* parameters,
                                       QByteArrayView stand) const {
    const TExpression* one = parameters && parameters->size() == 1 ? parameters->front().get() : nullptr;
    if (one && (name == QLatin1String("AVDNR") || name == QLatin1String("SKIFTE"))) {
        if (one->ValueType() != ExpressionType::String)
            throw EExpression(
                QStringLiteral("%1 högerjusterar ett _textvärde_, inte %2!").arg(name, typeName(one->ValueType())));
        return std::make_unique<TStringLiteral>(Text::rightAdjust(plan_.TableAVD.field(name).size(), one->AsString()));
    }
    if (one && name == QLatin1String("HELTAL")) {
        if (one->ValueType() == ExpressionType::String) {
            const std::optional<qint64> number = Numbers::parseInt(one->AsString());
            if (!number || *number != int(*number))
                throw EExpression(QStringLiteral("Kunde inte omvandla %1 till ett heltal!").arg(one->AsString()));
            return std::make_unique<TIntegerLiteral>(int(*number));
        }
        if (one->ValueType() != ExpressionType::Float)
            return std::make_unique<TIntegerLiteral>(one->AsInteger());
        const double rounded = Numbers::roundHalfEven(one->AsFloat());
        if (rounded != Numbers::toInt32(rounded))
            throw EExpression(QStringLiteral("Kunde inte omvandla %1 till ett heltal!").arg(one->AsString()));
        return std::make_unique<TIntegerLiteral>(int(rounded));
    }
    const Field* variable = fields_.value(name);
    if (!variable)
        return nullptr;
    if (parameters)
        throw EExpression(QStringLiteral("%1 är en variabel och skall inte ha några parameterar!").arg(name));
    switch (variable->type()) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        if (valueList(*variable))
            return std::make_unique<TStringLiteral>(variable->displayText(stand).trimmed());
        return std::make_unique<TIntegerLiteral>(variable->value(stand).toInt());
    case FieldType::Boolean:
        return std::make_unique<TBooleanLiteral>(variable->value(stand).toBool());
    case FieldType::Float:
    case FieldType::Currency:
        // By its shortest decimal: 7,3 stays 7,3 though the register keeps four bytes.
        return std::make_unique<TFloatLiteral>(variable->isCalculated()
                                                   ? variable->value(stand).toDouble()
                                                   : variable->definition().text(stand).toDouble());
    case FieldType::Date:
        return std::make_unique<TStringLiteral>(variable->definition().text(stand));
    case FieldType::String:
    case FieldType::Memo:
        return std::make_unique<TStringLiteral>(variable->value(stand).toString());
    default:
        throw EExpression(
            QStringLiteral(
                "Variabel %1 använder en oväntad datatyp (%2).\r\nVidarbefodra till Kvistrama, tack på förhand")
                .arg(name)
                .arg(int(variable->type())));
    }
}

void StandFormula::SkrivVarde(const TExpression& value, const Field& target, QByteArray& record) const {
    const FieldDefinition& definition = target.definition();
    const QByteArray before = record;
    bool fits = !target.isReadOnly();
    QString written;
    if (fits && (definition.isText() || target.type() == FieldType::Date)) {
        written = target.storedForm ? target.storedForm(value.AsString()) : value.AsString();
        // Stored texts are as long as the field; a longer one would lose its end without a word.
        fits = (target.type() == FieldType::Date || !definition.size ||
                Text::encode(definition.rightAdjusted ? written.trimmed() : written).size() <= definition.size) &&
               definition.setText(record, written);
    } else if (fits && target.type() == FieldType::Boolean) {
        fits = definition.setNumber(record, value.AsBoolean());
    } else if (fits && (target.type() == FieldType::Float || target.type() == FieldType::Currency)) {
        fits = definition.setNumber(record, value.AsFloat());
        written = value.AsString();
    } else if (fits) {
        const Choices* list = valueList(target);
        const QString text = list ? value.AsString() : QString();
        const auto entry =
            list ? std::find_if(list->begin(), list->end(), [&](const Choice& choice) { return choice.text == text; })
                 : Choices::const_iterator();
        fits = definition.setNumber(record, list && entry != list->end() ? entry->code.toInt() : value.AsInteger());
        written = value.AsString();
    }
    const QString refused =
        fits ? target.refusal(record, before)
             : QStringLiteral("\"%1\" är inget giltigt värde för %2").arg(written, target.displayLabel());
    if (!refused.isEmpty()) {
        record = before;
        throw RegisterError(RegisterStatus::WrongLength, refused);
    }
}
