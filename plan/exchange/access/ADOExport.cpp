#include "plan/exchange/access/ADOExport.h"
#include "plan/exchange/Exported.h"

#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>

namespace {

using ADOExport::Format;

struct Exported {
    const Field* field;
    bool asText;
};

JetFile::Type typeOf(const Field& field) {
    switch (field.type()) {
    case FieldType::String:
        return JetFile::Text;
    case FieldType::Smallint:
        return JetFile::Integer;
    case FieldType::Integer:
    case FieldType::Word:
        return JetFile::Long; // Access has no 16 bits without a sign
    case FieldType::Boolean:
        return JetFile::Logical;
    case FieldType::Float:
        return JetFile::Double;
    case FieldType::Currency:
        return JetFile::Currency;
    case FieldType::Date:
        return JetFile::Date;
    case FieldType::Memo:
        return JetFile::Memo;
    case FieldType::Unknown:
        break;
    }
    throw JetError(
        QStringLiteral("Kan inte översätta BDEtypen %1 till motsvarande ADO-typ.").arg(fieldTypeName(field.type())));
}

QVariant valueOf(const Exported& column, QByteArrayView record) {
    const Field& field = *column.field;
    const QVariant value = field.value(record);
    if (field.isCalculated() ? value.isNull() : field.definition().isNull(record))
        return {};
    if (column.asText)
        return field.displayText(record).trimmed();
    if (value.typeId() == QMetaType::QString)
        return value.toString().trimmed();
    // A number of four bytes is what it is printed as.
    if (field.type() == FieldType::Float && !field.isCalculated())
        return Numbers::parseOr(field.definition().text(record), 0);
    return value;
}

bool isTaken(const std::vector<JetFile::Column>& columns, const QString& name) {
    return std::ranges::any_of(columns, [&](const JetFile::Column& c) { return Text::sameText(c.name, name); });
}

// Room for what is shown, and for twice the longest text where that is longer. Beyond Access's widest text a memo.
void fitWidth(JetFile::Column& column, const Exported& exported, qsizetype longest) {
    const Field& field = *exported.field;
    int width = JetFile::longestText;
    if (exported.asText) {
        width = field.displayWidth() ? 4 * field.displayWidth() : field.size();
        width = longest > width ? int(2 * longest) : width ? width : 50;
    }
    column.width = std::min(width, JetFile::longestText);
    if (longest > JetFile::longestText)
        column.type = JetFile::Memo;
}

} // namespace

void ADOExport::ExportTable(const Table& reg, JetFile& to, const QString& name, bool fieldNames, Format format) {
    std::vector<Exported> fields;
    std::vector<JetFile::Column> columns;
    for (const auto& field : reg.fields()) {
        if (!field->isVisible() || columns.size() == JetFile::mostColumns)
            continue;
        const QString label = field->displayLabel().trimmed();
        const auto tell = [&](const char* what, const QString& why) {
            ShowError(QStringLiteral("%1: %2\r\n%3, %4, %5")
                          .arg(QString::fromLatin1(what), why)
                          .arg(field->index())
                          .arg(label, field->name()));
        };
        const bool asText = format == Format::Texts || (format == Format::CodesAsTexts && field->onGetText);
        JetFile::Column column{fieldNames || label.isEmpty() ? field->name() : label, JetFile::Text};
        try {
            if (!asText)
                column.type = typeOf(*field);
        } catch (const JetError& error) {
            tell("AddField", QString::fromUtf8(error.what()));
            continue;
        }
        if (!JetFile::isName(column.name) || isTaken(columns, column.name)) {
            tell("Append", QStringLiteral("Access tar inte emot kolumnens namn."));
            continue;
        }
        fields.push_back({field.get(), asText});
        columns.push_back(column);
    }

    std::vector<std::vector<QVariant>> rows;
    std::vector<qsizetype> longest(columns.size());
    for (RegisterWalk walk(reg); walk.next();) {
        const QByteArray record = exported(reg.definition(), walk.record());
        std::vector<QVariant>& row = rows.emplace_back();
        for (size_t i = 0; i < fields.size(); ++i) {
            row.push_back(valueOf(fields[i], record));
            if (columns[i].type == JetFile::Text)
                longest[i] = std::max(longest[i], row[i].toString().size());
        }
    }
    for (size_t i = 0; i < fields.size(); ++i)
        if (columns[i].type == JetFile::Text)
            fitWidth(columns[i], fields[i], longest[i]);
    to.addTable(name, columns);
    for (const std::vector<QVariant>& row : rows)
        to.addRow(row);
}
