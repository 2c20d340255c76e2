// Whole registers in an XML document, with their definitions when wanted. Reads without moving the tables.
#pragma once

#include "plan/exchange/xml/TXmlWriter.h"

class Field;
class Table;

namespace XMLWriterHelper {

struct Rows {
    QStringList fields = {};  // none: all
    bool definitions = false; // of the fields, before the rows
    bool keepCase = false;    // else texts are lower-cased
    QString onlyWhere = {};   // rows where this field is not 0
};
// A closed table has no rows.
void WriteTable(const Table& table, TXmlWriter& xml, const QString& name, const Rows& rows);
void WriteAllFields(const Table& table, TXmlWriter& xml, const QString& name);
void WriteSomeFields(const Table& table, TXmlWriter& xml, const QString& name, bool definitions,
                     const QStringList& fields);
// The attributes that tell of a table, and its fields, in the element that is open.
void WriteDefinition(const Table& table, TXmlWriter& xml, const std::vector<const Field*>& fields);

// What the program's naturevalues.xml lists for a vegetation zone; nothing when it has none.
void WriteNatureValues(TXmlWriter& xml, const QString& zone);

QByteArray attributeName(const Field& field);
void AddField(TXmlWriter& xml, QByteArrayView name, const Field& field, QByteArrayView record, bool keepCase = true);

} // namespace XMLWriterHelper
