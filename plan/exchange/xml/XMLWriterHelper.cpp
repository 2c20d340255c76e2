#include "plan/exchange/xml/XMLWriterHelper.h"
#include "plan/exchange/Exported.h"

#include "common/records/Avd.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/base/Xml.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"

namespace XMLWriterHelper {

QByteArray attributeName(const Field& field) {
    return field.name() == QStringLiteral("BESKRTXT") ? QByteArray("beskrivning") : field.name().toLower().toLatin1();
}

void AddField(TXmlWriter& xml, QByteArrayView name, const Field& field, QByteArrayView record, bool keepCase) {
    const FieldDefinition& stored = field.definition();
    const auto number = [&] { return field.isCalculated() ? field.value(record).toDouble() : stored.number(record); };
    switch (field.type()) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        return xml.AddIntegerAttribute(name, qint64(number()));
    case FieldType::Boolean:
        return xml.AddBooleanAttribute(name, number() != 0);
    case FieldType::Float:
    case FieldType::Currency:
        // What is calculated comes from stored values of four bytes.
        return stored.size == 4 || field.isCalculated() ? xml.AddFloatAttribute(name, float(number()))
                                                        : xml.AddFloatAttribute(name, number());
    default:
        const QString text = field.isCalculated() ? field.value(record).toString() : stored.text(record);
        return xml.AddAttribute(name, keepCase ? text : Text::lower(text));
    }
}

void WriteDefinition(const Table& table, TXmlWriter& xml, const std::vector<const Field*>& fields) {
    const auto& keys = table.definition().keys;
    const QStringList indexed = table.indexFields();
    xml.PushNoOptimize();
    xml.AddAttribute("tablename", Paths::nameOf(table.path()));
    xml.AddAttribute("databasename",
                     &table.definition() == &Avd::definition() ? QStringLiteral("plan") : QStringLiteral("helpreg"));
    xml.AddAttribute("indexname", size_t(table.index()) < keys.size() ? keys[size_t(table.index())].name : QString());
    xml.AddBooleanAttribute("filtered", table.isFiltered());
    xml.AddAttribute("filter", QString()); // selections are no texts
    xml.AddAttribute("indexfieldnames", indexed.join(u';'));
    if (!fields.empty()) {
        xml.StartElement("fields");
        for (const Field* field : fields) {
            xml.StartElement("field");
            xml.AddAttribute("name", QString::fromLatin1(attributeName(*field)));
            xml.AddAttribute("caption", field->displayLabel());
            xml.AddAttribute("type", fieldTypeName(field->type()));
            xml.AddIntegerAttribute("size", field->size());
            xml.AddBooleanAttribute("readonly", field->isReadOnly());
            xml.AddBooleanAttribute("visible", field->isVisible());
            xml.AddAttribute("default", {});
            xml.AddBooleanAttribute("is_index", indexed.contains(field->name()));
            xml.AddBooleanAttribute("required", false);
            xml.AddBooleanAttribute("calculated", field->isCalculated());
            xml.EndElement();
        }
        xml.EndElement();
    }
    xml.PopOptimize();
}

void WriteTable(const Table& table, TXmlWriter& xml, const QString& name, const Rows& rows) {
    std::vector<const Field*> fields;
    std::vector<QByteArray> names;
    for (const auto& field : table.fields())
        if (const QByteArray attribute = attributeName(*field);
            rows.fields.isEmpty() || rows.fields.contains(QString::fromLatin1(attribute), Qt::CaseInsensitive)) {
            fields.push_back(field.get());
            names.push_back(attribute);
        }
    const Field* const wanted = rows.onlyWhere.isEmpty() ? nullptr : table.findField(rows.onlyWhere);
    xml.StartElement("table");
    xml.AddAttribute("name", name);
    WriteDefinition(table, xml, rows.definitions ? fields : std::vector<const Field*>());
    xml.StartElement("rows");
    if (table.isOpen())
        for (RegisterWalk walk(table, RegisterWalk::Shown); walk.next();)
            if (!wanted || wanted->definition().number(walk.record()) != 0) {
                xml.StartElement("row");
                const QByteArray record = exported(table.definition(), walk.record());
                for (size_t i = 0; i < fields.size(); ++i)
                    AddField(xml, names[i], *fields[i], record, rows.keepCase);
                xml.EndElement();
            }
    xml.EndElement();
    xml.EndElement();
}

void WriteAllFields(const Table& table, TXmlWriter& xml, const QString& name) {
    WriteTable(table, xml, name, {.definitions = true});
}

void WriteSomeFields(const Table& table, TXmlWriter& xml, const QString& name, bool definitions,
                     const QStringList& fields) {
    WriteTable(table, xml, name, {.fields = fields, .definitions = definitions});
}

void WriteNatureValues(TXmlWriter& xml, const QString& zone) {
    const QString path = Paths::join(Paths::programFolder(), QStringLiteral("naturevalues.xml"));
    if (zone.isEmpty() || !Paths::fileExists(path))
        return;
    const auto document = Xml::load(path);
    if (!document)
        return;
    std::vector<pugi::xml_node> rows;
    for (const auto& table : Xml::select(*document, "//table[@name='nature_values']"))
        if (Xml::attribute(table, "vegetational_zone") == zone)
            for (const auto& row : Xml::select(table, "rows/row"))
                rows.push_back(row);
    if (rows.empty())
        return;
    xml.StartElement("table");
    xml.AddAttribute("name", u"nature_values");
    xml.AddAttribute("vegetational_zone", zone);
    xml.StartElement("rows");
    for (const auto& row : rows) {
        xml.StartElement("row");
        for (const auto& attribute : row.attributes())
            xml.AddAttribute(attribute.name(), QString::fromUtf8(attribute.value()));
        xml.EndElement();
    }
    xml.EndElement();
    xml.EndElement();
}

} // namespace XMLWriterHelper
