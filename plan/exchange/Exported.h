#pragma once

#include "common/records/Avd.h"

// A record as other programs know it. They have no word for a measure that a projection has left overdue (priority -1),
// and take it as one without priority.
inline QByteArray exported(const RecordDefinition& definition, QByteArrayView record) {
    QByteArray copy = record.toByteArray();
    if (&definition == &Avd::definition())
        for (qint16& priority : reinterpret_cast<Avd*>(copy.data())->PRI)
            priority = std::max<qint16>(priority, 0);
    return copy;
}
