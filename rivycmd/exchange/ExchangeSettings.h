// What the settings of exports and imports have in common when they are written and described.
#pragma once

#include "maplib/definitions/Extent.h"
#include "rivycmd/cmd/SettingsKey.h"
#include "rivycmd/exchange/ExchangeObject.h"

namespace ExchangeSettings {

// A section with its keys; `alone` stands on lines of its own. Throws for a value that would fall apart when the file
// is read again.
template <class Job>
SectionLines write(const std::vector<SettingsKey<Job>>& keys, Job job, char section, const QString& heading,
                   QStringView alone) {
    SectionLines lines(heading);
    for (const SettingsKey<Job>& key : keys) {
        if (key.section != section || (key.applies && !key.applies(job)))
            continue;
        KeyWriter writer(QString::fromUtf16(key.name));
        key.fields(writer, job);
        for (const QString& item : writer.items()) {
            if (item.contains(u'\'') && (item.count(u'\'') != 2 || !item.endsWith(u'\'')))
                throw ExchangeError(QStringLiteral("Ett värde kan inte innehålla ': ") + item);
            alone == QStringView(key.name) || writer.alone() ? lines.addAlone(item) : lines.add(item);
        }
    }
    return lines;
}

inline QString describeClip(const TUtbredning& clip, const QString& otherwise) {
    return clip.kind == 'A'   ? QStringLiteral("Enligt angivet utsnitt.")
           : clip.kind == 'E' ? QStringLiteral("Extra utsnitt: ") + clip.extract
           : clip.kind == 'I' ? QStringLiteral("Inpassnings rektangel %1 %2").arg(clip.row).arg(clip.column)
           : clip.kind == 'K' ? QStringLiteral("Egna koordinater.")
                              : otherwise;
}

} // namespace ExchangeSettings
