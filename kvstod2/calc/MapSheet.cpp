#include "kvstod2/calc/MapSheet.h"

namespace MapSheet {

QString economic(int easting, int northing) {
    const int east = easting - 1200000, north = northing - 6100000;
    if (east < 0 || north < 0 || east >= 14 * 50000 || north >= 32 * 50000)
        return {};
    return QStringLiteral("%1%2 %3%4")
        .arg(north / 50000 + 1)
        .arg(QChar(u'A' + east / 50000))
        .arg(north % 50000 / 5000)
        .arg(QChar(u'a' + east % 50000 / 5000));
}

} // namespace MapSheet
