// What the settings of exports and imports have in common when they are written and described.
#pragma once

#include "maplib/definitions/Extent.h"
#include "platform/base/Numbers.h"
#include "rivycmd/cmd/SettingsKey.h"
#include "rivycmd/exchange/MapFormat.h"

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

// UTFORMAT and INFORMAT. `caption` is what people of this job call the formats; without one a format is none of theirs.
template <class Job> void format(Fields& f, Job& job, QString MapFormat::*caption) {
    const QString name = QStringLiteral("Filformat:");
    if (!f.forming()) {
        QString word = job.format->word;
        if (f.raw(word, name))
            if (const MapFormat* found = mapFormat(word); found && !(found->*caption).isEmpty())
                job.format = found;
        return;
    }
    std::vector<const MapFormat*> formats;
    QStringList captions;
    for (const MapFormat& each : mapFormats())
        if (!(each.*caption).isEmpty()) {
            formats.push_back(&each);
            captions += each.*caption;
        }
    int chosen = int(std::find(formats.begin(), formats.end(), job.format) - formats.begin());
    f.choice(chosen, captions, {name, "ComboBoxFormat"});
    job.format = formats[std::size_t(chosen)];
}

// F_PARA: a parameter's number, then its value. Those of the format in force.
template <class Job>
void formatParameter(Fields& f, Job& job, const std::vector<FormatParameter<Job>> MapFormat::*parameters) {
    const auto& all = job.format->*parameters;
    if (f.writing() || f.forming()) {
        for (const auto& parameter : all) {
            f.again();
            if (QString number = QString::number(parameter.number); f.writing())
                f.raw(number, {});
            parameter.fields(f, job);
        }
        return;
    }
    QString number, ignored;
    if (f.raw(number, {})) {
        const auto value = Numbers::parseInt(number);
        if (!value)
            f.refuse(QStringLiteral("Format parametrar."));
        job.parameter = int(value.value_or(0));
    }
    if (const auto* parameter = FormatFields::find(all, job.parameter))
        parameter->fields(f, job);
    else
        f.raw(ignored, {});
}

// LOGFIL, which the interpreter obeys itself: only editors come here.
template <class Job> void logFile(Fields& f, Job& job, const QString& proposal) {
    const QString none = QStringLiteral("-");
    if (f.writing() && job.logFile.isEmpty())
        return;
    if (!f.forming()) {
        if (job.logFile == none)
            f.raw(job.logFile, {});
        else
            FormatFields::text(f, job.logFile, {});
        return;
    }
    bool keep = !job.logFile.isEmpty() && job.logFile != none;
    QString file = keep ? job.logFile : proposal;
    f.yesNo(keep, {QStringLiteral("Lagra automatiskt"), "CheckBoxLogfilLagraAuto"});
    f.follows(keep);
    FormatFields::text(f, file, {QStringLiteral("LogFil"), "EditLogFilnamn"});
    if (keep && file.isEmpty())
        f.refuse();
    job.logFile = keep ? file : job.logFile.isEmpty() ? QString() : none;
}

// EXPORT and IMPORT, a value a file. An editor shows them as a list beside the form.
inline void rows(Fields& f, QStringList& values) {
    if (f.writing()) {
        for (QString& value : values) {
            f.again();
            FormatFields::text(f, value, {});
        }
        return;
    }
    QString value;
    if (!f.forming() && f.raw(value, {}))
        values += value;
}

// LOAD_ATTR_FILE, which no form shows.
inline void attributeFile(Fields& f, QString& spec) {
    if (!f.forming())
        f.spec(spec, {});
}

inline QString describeClip(const TUtbredning& clip, const QString& otherwise) {
    return clip.kind == 'A'   ? QStringLiteral("Enligt angivet utsnitt.")
           : clip.kind == 'E' ? QStringLiteral("Extra utsnitt: ") + clip.extract
           : clip.kind == 'I' ? QStringLiteral("Inpassnings rektangel %1 %2").arg(clip.row).arg(clip.column)
           : clip.kind == 'K' ? QStringLiteral("Egna koordinater.")
                              : otherwise;
}

} // namespace ExchangeSettings
