#include "platform/report/Formulas.h"

#include "platform/base/Numbers.h"

#include <QDate>

#include <charconv>
#include <cmath>

namespace {

using Type = ExpressionType;

// A 32-bit number is what it is written as: 7.3, not 7.30000019.
double asWritten(float value) {
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, value);
    double written = value;
    std::from_chars(text, end.ptr, written);
    return written;
}

// A value that a function of the program gives at each reading.
class Computed : public TExpression {
public:
    Computed(Type type, std::function<QVariant()> value) : type_(type), value_(std::move(value)) {}
    Type ValueType() const override { return type_; }
    QString AsString() const override { return type_ == Type::String ? value_().toString() : TExpression::AsString(); }
    double AsFloat() const override { return type_ == Type::Float ? value_().toDouble() : TExpression::AsFloat(); }
    int AsInteger() const override { return type_ == Type::Integer ? value_().toInt() : TExpression::AsInteger(); }
    bool AsBoolean() const override { return type_ == Type::Boolean ? value_().toBool() : TExpression::AsBoolean(); }

private:
    Type type_;
    std::function<QVariant()> value_;
};

class FieldValue : public TExpression {
public:
    FieldValue(const Source& source, const Field& field) : source(source), field(field) {
        const FieldDefinition& f = field.definition();
        type_ = f.type == FieldType::Boolean                                  ? Type::Boolean
                : f.type == FieldType::Float || f.type == FieldType::Currency ? Type::Float
                : f.isNumber()                                                ? Type::Integer
                                                                              : Type::String;
    }
    Type ValueType() const override { return type_; }
    QString AsString() const override {
        if (type_ != Type::String)
            return TExpression::AsString();
        const QString text = field.definition().text(source.record);
        return field.definition().rightAdjusted ? text.trimmed() : text;
    }
    double AsFloat() const override {
        if (type_ != Type::Float)
            return TExpression::AsFloat();
        const double value = field.definition().number(source.record);
        return field.definition().size == 4 ? asWritten(float(value)) : value;
    }
    int AsInteger() const override {
        return type_ == Type::Integer ? int(field.definition().integer(source.record)) : TExpression::AsInteger();
    }
    bool AsBoolean() const override {
        return type_ == Type::Boolean ? field.definition().number(source.record) != 0 : TExpression::AsBoolean();
    }
    const Source& source;
    const Field& field;

private:
    Type type_;
};

} // namespace

Expression reportValue(ExpressionType type, std::function<QVariant()> value) {
    return std::make_unique<Computed>(type, std::move(value));
}

void Aggregate::add() {
    ++count;
    try {
        if (what)
            sum += what->AsFloat();
    } catch (const EExpression&) { // a row without such a value
    }
}

QString printedNumber(double value, int decimals) {
    QString text = Numbers::formatFixedSv(value, std::clamp(decimals, 0, 6));
    const qsizetype comma = text.indexOf(u','), first = text.startsWith(u'-') ? 1 : 0;
    for (qsizetype at = (comma < 0 ? text.size() : comma) - 3; at > first; at -= 3)
        text.insert(at, QChar(QChar::Nbsp));
    return text;
}

// ---- formulas ------------------------------------------------------------------------------------------------------

void Compiled::add(Compiled&& other) {
    decimals = std::max(decimals, other.decimals);
    expression = reportValue(Type::Float, [one = std::shared_ptr(std::move(expression)),
                                           two = std::shared_ptr(std::move(other.expression))] {
        return QVariant(one->AsFloat() + two->AsFloat());
    });
}

QString Compiled::text(int wanted, bool zeros) const {
    if (!expression)
        return {};
    const int shown = wanted >= 0 ? wanted : decimals;
    try {
        if (field) {
            const FieldDefinition& f = field->definition();
            if (field->onGetText || f.isText() || f.type == FieldType::Date)
                return field->displayText(source->record).trimmed();
            if (f.type != FieldType::Boolean && wanted < 0 && !field->displayFormat().isEmpty())
                return f.number(source->record) != 0 || zeros ? field->displayText(source->record) : QString();
        }
        switch (expression->ValueType()) {
        case Type::String:
            return expression->AsString();
        case Type::Boolean:
            return expression->AsBoolean() ? QStringLiteral("Ja") : QString();
        default:
            const double value = expression->AsFloat();
            const QString text = printedNumber(value, shown);
            const bool nothing =
                !zeros && std::none_of(text.begin(), text.end(), [](QChar c) { return c >= u'1' && c <= u'9'; });
            return nothing ? QString() : text;
        }
    } catch (const EExpression&) {
        return {};
    }
}

double Compiled::number() const {
    try {
        return expression && expression->ValueType() != Type::String ? expression->AsFloat() : 0;
    } catch (const EExpression&) {
        return 0;
    }
}

bool Compiled::holds() const {
    try {
        return !expression || expression->AsBoolean();
    } catch (const EExpression&) {
        return false;
    }
}

// ---- names ---------------------------------------------------------------------------------------------------------

Source& Scope::addTable(const ReportTable& table) {
    const RecordDefinition* definition = host_.definition(table.name);
    if (!definition)
        throw ReportError(QStringLiteral("registret %1 finns inte").arg(table.name), table.line);
    tables_.push_back(
        std::make_unique<Source>(table.number, table.name, *definition,
                                 [this, name = table.name](QByteArray& record) { host_.asPrinted(name, record); }));
    host_.prepare(tables_.back()->table);
    return *tables_.back();
}

Source* Scope::source(const QString& table) const {
    for (const auto& each : tables_)
        if (each->name.compare(table, Qt::CaseInsensitive) == 0)
            return each.get();
    return outer_ ? outer_->source(table) : nullptr;
}

Source* Scope::own(int number) const {
    for (const auto& each : tables_)
        if (each->number == number)
            return each.get();
    return nullptr;
}

std::pair<const Source*, const Field*> Scope::field(const QString& name, int line) const {
    const Source* from = source(name.section(u'.', 0, 0));
    const Field* found = from ? from->table.findField(name.section(u'.', 1)) : nullptr;
    if (!found)
        throw ReportError(QStringLiteral("fältet %1 finns inte").arg(name), line);
    return {from, found};
}

void Scope::define(const QString& name, const ReportFormula& value) {
    const Compiled made = compile(value);
    if (!made.expression)
        throw ReportError(QStringLiteral("formeln %1 har inget värde").arg(name), value.line);
    QVariant first;
    switch (made.expression->ValueType()) {
    case Type::String:
        first = made.expression->AsString();
        break;
    case Type::Float:
        first = made.expression->AsFloat();
        break;
    case Type::Integer:
        first = made.expression->AsInteger();
        break;
    case Type::Boolean:
        first = made.expression->AsBoolean();
    }
    named_.push_back({name, made.expression->ValueType(), first});
}

const Scope::Named* Scope::named(const QString& name) const {
    for (const Named& each : named_)
        if (each.name == name)
            return &each;
    return outer_ ? outer_->named(name) : nullptr;
}

bool Scope::set(const QString& name, const QVariant& value) {
    for (Named& each : named_) {
        if (each.name.compare(name, Qt::CaseInsensitive) != 0)
            continue;
        each.value = value;
        return true;
    }
    return false;
}

bool Scope::keep(const QString& name, const QVariant& value) {
    return set(name, value) || (outer_ && outer_->keep(name, value));
}

Expression Scope::resolve(const QString& name, TParameterList* parameters, Aggregates* sums, Compiled& made) const {
    if (name.contains(u'.')) {
        const auto [from, field] = this->field(name, made.line);
        made.decimals = std::max(made.decimals, field->definition().decimals);
        return std::make_unique<FieldValue>(*from, *field);
    }
    if (const Named* known = parameters ? nullptr : named(name))
        return reportValue(known->type, [known] { return known->value; });

    const size_t count = parameters ? parameters->size() : 0;
    const bool counted = name == QLatin1String("ANTAL"), mean = name == QLatin1String("MEDEL");
    if ((counted && count == 0) || ((mean || name == QLatin1String("SUMMA")) && count == 1)) {
        if (!sums)
            throw EExpression(QStringLiteral("%1 kan bara stå i en fot").arg(name));
        sums->push_back(std::make_unique<Aggregate>());
        Aggregate* sum = sums->back().get();
        sum->mean = mean;
        if (!counted)
            sum->what = std::move(parameters->front());
        return reportValue(counted ? Type::Integer : Type::Float, [sum] { return QVariant(sum->value()); });
    }
    if (name == QLatin1String("TEXT") && count == 1) {
        const auto* field = dynamic_cast<const FieldValue*>(parameters->front().get());
        if (!field)
            throw EExpression(QStringLiteral("TEXT vill ha ett fält"));
        return reportValue(Type::String, [source = &field->source, shown = &field->field] {
            return QVariant(shown->displayText(source->record).trimmed());
        });
    }
    if (name == QLatin1String("FORMAT") && count == 2) {
        const std::shared_ptr<TExpression> value = std::move((*parameters)[0]), decimals = std::move((*parameters)[1]);
        return reportValue(Type::String, [value, decimals] {
            return QVariant(printedNumber(value->AsFloat(), decimals->AsInteger()));
        });
    }
    if (!parameters) {
        if (name == QLatin1String("SIDA"))
            return reportValue(Type::Integer, [this] { return QVariant(words_.page); });
        if (name == QLatin1String("SIDOR"))
            return reportValue(Type::Integer, [this] { return QVariant(words_.pages); });
        if (name == QLatin1String("TITEL"))
            return reportValue(Type::String, [this] { return QVariant(words_.title); });
        if (name == QLatin1String("GRUPPERAT"))
            return reportValue(Type::Boolean, [this] { return QVariant(grouped); });
        if (name == QLatin1String("DATUM"))
            return reportValue(Type::String, [] { return QVariant(QDate::currentDate().toString(Qt::ISODate)); });
    }
    return host_.word(name, parameters, [this](const QString& table) -> const QByteArray* {
        const Source* from = source(table);
        return from ? &from->record : nullptr;
    });
}

Compiled Scope::compile(const ReportFormula& formula, Aggregates* sums) const {
    Compiled made;
    made.line = formula.line;
    try {
        made.expression = ExpressionFromText(formula.text, [&](const QString& name, TParameterList* parameters) {
            return resolve(name, parameters, sums, made);
        });
    } catch (const EExpression& error) {
        throw ReportError(QStringLiteral("formeln \"%1\" kan inte läsas: %2").arg(formula.text, error.text()),
                          formula.line);
    }
    if (const auto* bare = dynamic_cast<const FieldValue*>(made.expression.get()))
        made.source = &bare->source, made.field = &bare->field;
    return made;
}
