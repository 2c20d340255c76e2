// What pxlib does for us: the index of a finished table, and packed decimals. Rows and memos are read and written in
// ParadoxFile, since version 0.6.8 ends the program on many real files and spoils tables when it inserts.
#pragma once

#include <QByteArray>
#include <QString>

namespace PxLib {

// The .px file of a keyed table; empty when it cannot be made.
QByteArray primaryIndex(const QByteArray& table, int keyFields);

constexpr int decimalBytes = 17;
QByteArray packDecimal(const QString& number, int decimals); // with a point or without
QString unpackDecimal(QByteArrayView stored, int decimals);  // "12", "12.50"; empty for null

} // namespace PxLib
