#include "plan/exchange/text/StandColumns.h"

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "platform/base/FileError.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

namespace {

const QString share = QStringLiteral("*TSLKOD"), kind = QStringLiteral("*TYP"), when = QStringLiteral("*PRI");

bool isNumber(FieldType type) {
    return type == FieldType::Smallint || type == FieldType::Integer || type == FieldType::Word;
}

StandColumn columnOf(const TDataModule1& plan, const Field& field, const QString& title) {
    return {&field, field.name(), title, isNumber(field.type()) && plan.choicesOf(field)};
}

} // namespace

StandColumns StandColumns::chosen(TDataModule1& plan, bool fieldNames) {
    StandColumns columns(plan);
    const auto catalogue = readFieldCatalogue(AktivaFaltFil(plan.project()));
    for (const auto& field : plan.TableAVD.fields()) {
        QString title = field->displayLabel();
        bool exported = false;
        if (catalogue)
            for (const CatalogueField& entry : *catalogue)
                if (entry.exported && Text::sameText(entry.field, field->name())) {
                    exported = true;
                    title = entry.name;
                }
        if (exported)
            columns.columns_.push_back(columnOf(plan, *field, fieldNames ? field->name() : title));
    }
    return columns;
}

StandColumns StandColumns::mapped(TDataModule1& plan, const QString& path) {
    const Text::Lines file = Text::readLines(path);
    if (!file.ok)
        throw FileError(
            QStringLiteral("Kunde inte läsa in filen(%1) som talar om vilka fält som skall exporteras och under "
                           "vilka namn\n%2")
                .arg(path, file.error));
    StandColumns columns(plan);
    for (const QString& line : file.lines) {
        const qsizetype equals = line.indexOf(u'=');
        if (equals <= 0)
            continue;
        StandColumn column{nullptr, line.left(equals).trimmed().toUpper(),
                           line.mid(equals + 1).left(255).replace(u' ', u'_'), false};
        if (!column.source.startsWith(u'*'))
            for (const auto& field : plan.TableAVD.fields())
                if (Text::sameText(field->name(), column.source))
                    column = columnOf(plan, *field, column.title);
        if (column.field || column.source.startsWith(u'*'))
            columns.columns_.push_back(column);
        else
            columns.unknown_ += column.source;
    }
    return columns;
}

void StandColumns::drop(const QStringList& fields) {
    std::erase_if(columns_,
                  [&](const StandColumn& column) { return fields.contains(column.source, Qt::CaseInsensitive); });
}

bool StandColumn::isNumber(const TextFormat& format) const {
    return field && (field->type() == FieldType::Boolean || field->type() == FieldType::Float ||
                     field->type() == FieldType::Currency || (::isNumber(field->type()) && (!code || format.numbers)));
}

void StandColumns::measure() {
    for (StandColumn& column : columns_)
        if (column.field)
            column.width = std::clamp(column.field->displayWidth(), 1, 254);
    for (RegisterWalk stands(plan_->TableAVD); stands.next();)
        for (StandColumn& column : columns_)
            if (column.field)
                column.width = std::clamp(int(column.field->displayText(stands.record()).size()), column.width, 254);
}

// What would end the text or the row becomes another quote, or blanks.
QByteArray StandColumns::quoted(const QString& text, const TextFormat& format) {
    QString out = text;
    out.replace(QStringLiteral("\r\n"), QStringLiteral("  "));
    for (const QChar lineEnd : {u'\r', u'\n'})
        out.replace(lineEnd, QStringLiteral("  "));
    if (format.text.isNull())
        out.replace(format.field, u' ');
    else
        out = format.text + out.replace(format.text, format.text == u'"' ? u'\'' : u'"') + format.text;
    return Text::encode(out, format.oem ? Text::CodePage::Oem850 : Text::CodePage::Ansi1252);
}

// Measures and species of outside systems, which want a column for each.
QString StandColumns::computed(const StandColumn& column, QByteArrayView record) const {
    const Avd& stand = *reinterpret_cast<const Avd*>(record.data());
    const int number = QStringView(column.source).sliced(column.source.startsWith(share) ? share.size() : 4).toInt();
    if (column.source.startsWith(share)) {
        for (int row = 1; row <= 6; ++row)
            if (GetTslKod(row, stand) == number)
                return QString::number(GetTsl(row, stand));
        return QStringLiteral("0");
    }
    if (number < 1 || number > 4)
        return {};
    const int measure = stand.CUT[number - 1], priority = stand.PRI[number - 1];
    if (column.source.startsWith(kind))
        return measure < 1 ? QString() : priority > 0 ? QStringLiteral("P") : QStringLiteral("U");
    const QString target = Text::lower(column.title);
    if (!target.contains(u"år"))
        return target.contains(u"månad") ? QStringLiteral("oktober") : QStringLiteral("1");
    if (measure < 1)
        return QStringLiteral("1901");
    const int year = plan_->project().year.toInt();
    const bool byYear = !plan_->TableFAST.isEmpty() && plan_->TableFAST.row<Fast>().PRIORITET;
    return QString::number(byYear ? year + priority - 1 : year + 4 * priority + 1);
}

QByteArray StandColumns::value(const StandColumn& column, QByteArrayView record, const TextFormat& format) const {
    if (!column.field) {
        const QString text = computed(column, record);
        const bool word = column.source.startsWith(kind) || text == QStringLiteral("oktober");
        return word ? quoted(text, format) : text.toLatin1();
    }
    const Field& field = *column.field;
    switch (field.type()) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        return column.code && !format.numbers ? quoted(field.displayText(record).trimmed(), format)
                                              : QByteArray::number(field.value(record).toLongLong());
    case FieldType::Boolean:
        return field.value(record).toBool() ? "1" : "0";
    case FieldType::Float:
    case FieldType::Currency: {
        QString number = field.displayText(record).trimmed();
        number.remove(u' ').remove(QChar::Nbsp).replace(u',', u'.');
        return number.isEmpty() ? QByteArray("0") : number.toLatin1();
    }
    case FieldType::Date:
        return quoted(field.value(record).toDate().toString(QStringLiteral("yyyyMMdd")), format);
    default:
        return quoted(format.numbers && !field.value(record).isNull() ? field.value(record).toString().trimmed()
                                                                      : field.displayText(record).trimmed(),
                      format);
    }
}
