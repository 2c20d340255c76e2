// pcSKOG's tables as its users have them, made and read by pxlib: a template property "GSYMall", and "Granliden" with a
// stand, a note and a measure. Nothing of the code under test is used here.
#pragma once

#include <QMap>
#include <QString>
#include <QStringList>
#include <vector>

namespace PcSkog {

using Row = QMap<QString, QString>; // by field, as text; dates yyyy-MM-dd, logicals 1 or 0

// Each field is "name:type": A20 text, S short, I long, N number, L logical, D date, M20 memo, + automatic, B packed
// decimal. The first `keys` fields are the key.
void makeTable(const QString& path, const QStringList& fields, int keys, const std::vector<Row>& rows);
// In the order of the table; empty values are left out. Fails the test when the table is damaged or its index is not
// its.
std::vector<Row> read(const QString& path);
int readThrough(const QString& path);           // only pxlib's part of it; returns the number of rows
QByteArrayList storedRows(const QString& path); // their bytes

// The folders Plan, System and Map below `folder`, with all seventeen tables, and the settings that name them.
void install(const QString& folder);
QStringList fieldsOf(const QString& table); // what install() makes of "avd.db"

} // namespace PcSkog
