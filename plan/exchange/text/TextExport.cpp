#include "plan/exchange/text/TextExport.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/exchange/Exported.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/rtf/Rtf.h"

#include <QRegularExpression>

namespace TextExport {

namespace {

constexpr qsizetype noteLength = 254; // of each of two columns

[[noreturn]] void fail(const QString& path, const QString& why) {
    throw FileError(QStringLiteral("%1 kan inte skrivas: %2").arg(path, why));
}

// ---- dBase ----

QString dbfDefinition(const StandColumn& column, const TextFormat& format) {
    static const QRegularExpression unwanted(QStringLiteral("[ ,.]"));
    const QString name = QString(column.source).remove(unwanted).left(10);
    constexpr int longestWhole = 11, longestNumber = 20;
    const auto of = [&](char type, int length, int decimals) {
        return QStringLiteral("%1,%2,%3,%4").arg(name, QString(QLatin1Char(type))).arg(length).arg(decimals);
    };
    switch (column.field->type()) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        return column.code && !format.numbers ? of('C', column.width, 0)
                                              : of('N', std::min(column.width, longestWhole), 0);
    case FieldType::Boolean:
        return of('N', 1, 0);
    case FieldType::Float:
    case FieldType::Currency:
        return of('N', std::min(column.width + 3, longestNumber), 2); // it may be shown without decimals
    case FieldType::Date:
        return of('C', 10, 0);
    default:
        return of('C', column.width, 0);
    }
}

// ---- MapInfo ----

// MapInfo refuses a table with two columns of one name.
QString mapInfoColumn(const StandColumn& column, QStringList& taken) {
    const auto named = [&](const QString& name, const QString& type) {
        QString own = name;
        for (int number = 2; taken.contains(own, Qt::CaseInsensitive); ++number)
            own = QStringLiteral("%1_%2").arg(name).arg(number);
        taken += own;
        return QStringLiteral("  %1 %2").arg(own, type);
    };
    if (!column.field) {
        const QString target = Text::lower(column.title);
        if (column.source.startsWith(QStringLiteral("*TYP")))
            return named(column.title, QStringLiteral("Char(1)"));
        if (column.source.startsWith(QStringLiteral("*PRI")) && target.contains(u"år"))
            return named(target, QStringLiteral("Decimal(4,0)"));
        if (column.source.startsWith(QStringLiteral("*PRI")) && target.contains(u"månad"))
            return named(column.title, QStringLiteral("Char(20)"));
        return named(column.title, column.source.startsWith(QStringLiteral("*PRI")) ? QStringLiteral("Decimal(2,0)")
                                                                                    : QStringLiteral("Decimal(3,0)"));
    }
    QString name;
    for (const QChar c : column.title)
        if (c >= u'0' && !QStringView(u" ,.").contains(c))
            name += c;
    const QString format = column.field->displayFormat();
    const qsizetype point = format.indexOf(u'.');
    const int decimals = point >= 0              ? int(format.size() - point - 1)
                         : format.contains(u'#') ? 0
                                                 : 3,
              width = column.width;
    switch (column.field->type()) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        return named(name, column.code ? QStringLiteral("Char(%1)").arg(width)
                                       : QStringLiteral("Decimal(%1,0)").arg(std::max(width, 6)));
    case FieldType::Boolean:
        return named(name, QStringLiteral("Decimal(1,0)"));
    case FieldType::Float:
    case FieldType::Currency:
        return named(name, QStringLiteral("Decimal(%1,%2)").arg(std::max(width, 10)).arg(decimals));
    default:
        return named(name, QStringLiteral("Char(%1)").arg(width));
    }
}

// Fields between delimiters; texts between double quotes may hold them.
QStringList fieldsOf(const QString& line, QChar delimiter) {
    QStringList fields{{}};
    bool quoted = false;
    for (const QChar c : line) {
        if (c == u'"')
            quoted = !quoted;
        if (c == delimiter && !quoted)
            fields += QString();
        else
            fields.last() += c;
    }
    return fields;
}

QString bare(QString field) {
    field =
        field.trimmed().size() > 1 && field.trimmed().startsWith(u'"') ? field.trimmed().sliced(1).chopped(1) : field;
    return field.replace(QStringLiteral("\"\""), QStringLiteral("\""));
}

struct Head {
    QStringList lines;
    QChar delimiter = u'\t';
};

Head newHead(const QStringList& mif, const StandColumns& columns, bool keepOwn) {
    Head head;
    qsizetype i = 0;
    for (; i < mif.size() && !mif[i].startsWith(QStringLiteral("Columns "), Qt::CaseInsensitive); ++i) {
        if (mif[i].startsWith(QStringLiteral("Delimiter \""), Qt::CaseInsensitive) && mif[i].size() > 11)
            head.delimiter = mif[i][11];
        head.lines += mif[i];
    }
    if (i == mif.size())
        throw FileError(QStringLiteral("MIF-filen har inga kolumner."));
    const int own = std::clamp(mif[i].mid(8).trimmed().toInt(), 0, int(mif.size() - i - 1)),
              added = int(columns.all().size());
    head.lines += QStringLiteral("Columns %1").arg(keepOwn ? added + own + 1 : added + 6);
    QStringList first, taken{QStringLiteral("Notering"), QStringLiteral("Notering2")};
    for (int n = 1; n <= own && keepOwn; ++n)
        if (!mif[i + n].contains(QStringLiteral("GSY_Key")))
            first += mif[i + n];
    if (!keepOwn)
        for (const char* key : {"SKIFTE Char(6)", "AVDNR Char(14)", "DEL Char(2)", "SKIKT Char(2)"})
            first += QStringLiteral("  ") + QLatin1String(key);
    for (const QString& line : first)
        taken += line.trimmed().section(u' ', 0, 0);
    head.lines += first;
    for (const StandColumn& column : columns.all())
        head.lines += mapInfoColumn(column, taken);
    head.lines += {QStringLiteral("  Notering Char(254)"), QStringLiteral("  Notering2 Char(254)")};
    head.lines += mif.mid(i + 1 + own);
    return head;
}

// The stands' notes by key.
QHash<StandKey, QString> notesOf(TDataModule1& plan) {
    QHash<StandKey, QString> notes;
    if (plan.TableTLG.isOpen())
        for (RegisterWalk walk(plan.TableTLG); walk.next();)
            if (walk.row<Tillreg>().TYP == 0) {
                const Field& text = plan.TableTLG.field(u"FRITEXT");
                notes.insert(StandKey::ofRecord(walk.record()), Rtf::toPlainText(text.value(walk.record()).toString()));
            }
    return notes;
}

struct Finished {
    QString path, file, oldEnding;
};
// All files or none.
void replace(const std::vector<Finished>& files) {
    FileSwap swap(Paths::folderOf(files.front().path));
    for (const Finished& one : files)
        swap.replace(one.path, one.file, Paths::withExtension(one.path, one.oldEnding));
    swap.commit();
}

QByteArray joined(const QByteArrayList& values, QChar delimiter) {
    return values.join(QString(delimiter).toLatin1()) + "\r\n";
}

// Of a row of the map: what the new row begins with.
QByteArrayList keptFields(QStringList own, bool keepOwn) {
    if (keepOwn && own.size() > 1)
        own.removeAt(1);
    QByteArrayList kept;
    for (const QString& field : own)
        kept += Text::encode(field);
    if (!keepOwn)
        kept.resize(4);
    return kept;
}

} // namespace

Outcome writeText(const QString& path, const StandColumns& columns, const TextFormat& format, bool titles,
                  TDataModule1& plan, LongRun& run) {
    Files::AtomicWriter file(path);
    const QByteArray delimiter = QString(format.field).toLatin1();
    const auto write = [&](const auto& valueOf) {
        QByteArrayList values;
        for (const StandColumn& column : columns.all())
            values += valueOf(column);
        file.write(values.join(delimiter) + format.record);
    };
    if (titles)
        write([&](const StandColumn& column) { return StandColumns::quoted(column.title, format); });
    Outcome outcome;
    for (RegisterWalk stands(plan.TableAVD, RegisterWalk::Shown); outcome.complete && stands.next();
         outcome.complete = run.step())
        write([&, stand = exported(Avd::definition(), stands.record())](const StandColumn& column) {
            return columns.value(column, stand, format);
        });
    if (!file.commit())
        fail(path, file.error());
    return outcome;
}

Outcome addToDbf(const QString& path, StandColumns columns, const TextFormat& format, TDataModule1& plan,
                 LongRun& run) {
    RDb3File from, to;
    if (!from.open(path, true) || from.fields().empty())
        throw FileError(QStringLiteral("%1 kan inte läsas.").arg(path));
    columns.measure();
    QStringList definitions;
    for (const auto& field : from.fields())
        definitions += QStringLiteral("%1,%2,%3,%4")
                           .arg(field.name, QString(QLatin1Char(field.type)))
                           .arg(field.length)
                           .arg(field.decimals);
    for (const StandColumn& column : columns.all())
        if (column.field)
            definitions += dbfDefinition(column, format);
    const QString beside = Paths::withExtension(path, QStringLiteral(".tmp"));
    QString error;
    if (!RDb3File::create(beside, definitions, {.language = from.language()}, &error) || !to.open(beside))
        fail(beside, error);
    TextFormat plain = format;
    plain.text = plain.field = QChar(); // nothing ends a text there
    Outcome outcome;
    QHash<StandKey, QByteArray> stands;
    for (RegisterWalk walk(plan.TableAVD); walk.next();)
        stands.insert(StandKey::ofRecord(walk.record()), exported(Avd::definition(), walk.record()));
    run.setMaximum(from.recordCount());
    for (int i = 0; outcome.complete && i < from.recordCount(); ++i) {
        if (!from.goTo(i) || !to.append()) {
            to.close();
            Files::remove(beside);
            throw FileError(QStringLiteral("%1 kan inte läsas.").arg(path));
        }
        to.setNextField(0);
        for (size_t field = 0; field < from.fields().size(); ++field)
            to.writeNextText(Text::decode(from.raw(int(field))));
        const QString key = from.value(from.fields().front().name).toString();
        if (const auto stand = stands.constFind(StandKey(key)); stand != stands.constEnd()) {
            for (const StandColumn& column : columns.all())
                if (!column.field)
                    continue;
                else if (column.isNumber(plain)) // as it is, not as it is shown
                    to.writeNextFloat(column.field->value(*stand).toDouble());
                else
                    to.writeNextText(Text::decode(columns.value(column, *stand, plain)));
        } else if (!key.trimmed().isEmpty()) { // a lake has none
            outcome.missing += key;
        }
        outcome.complete = run.step();
    }
    from.close();
    const bool written = to.close();
    if (written && outcome.complete)
        replace({{path, beside, QStringLiteral(".bak")}});
    Files::remove(beside);
    if (!written)
        fail(path, QStringLiteral("disken tar inte emot filen"));
    return outcome;
}

Outcome addToMid(const QString& path, StandColumns columns, bool keepOwn, TextFormat format, TDataModule1& plan,
                 LongRun& run) {
    const QString headPath = Paths::withExtension(path, QStringLiteral(".mif"));
    const Text::Lines mif = Text::readLines(headPath), mid = Text::readLines(path);
    if (!mif.ok || !mid.ok)
        throw FileError(
            QStringLiteral("%1 kan inte läsas: %2").arg(mif.ok ? path : headPath, mif.ok ? mid.error : mif.error));
    if (!keepOwn)
        columns.drop(
            {QStringLiteral("SKIFTE"), QStringLiteral("AVDNR"), QStringLiteral("AVDDEL"), QStringLiteral("AVDSKIKT")});
    columns.measure();
    const Head head = newHead(mif.lines, columns, keepOwn);
    format.field = head.delimiter;
    const QHash<StandKey, QString> notes = notesOf(plan);
    const QString propertyHead = plan.PropertyKeyHead();
    Outcome outcome;
    QByteArray out;
    RegisterWalk stands(plan.TableAVD);
    run.setMaximum(mid.lines.size());
    for (const QString& line : mid.lines) {
        const QStringList own = fieldsOf(line, head.delimiter);
        StandKey key;
        if (keepOwn)
            key = StandKey(bare(own.value(1)).rightJustified(StandKey::length));
        else
            key = StandKey(propertyHead)
                      .set(StandKey::SKIFTE, bare(own.value(0)).trimmed())
                      .set(StandKey::AVDNR, bare(own.value(1)).trimmed())
                      .set(StandKey::AVDDEL, bare(own.value(2)).trimmed())
                      .set(StandKey::AVDSKIKT, bare(own.value(3)).trimmed());
        const QVariantList wanted = keepOwn ? key.values() : key.values().first(StandKey::AVDSKIKT + 1);
        if (stands.find(wanted)) {
            key = StandKey::ofRecord(stands.record());
            const QByteArray stand = exported(Avd::definition(), stands.record());
            QByteArrayList values;
            if (keepOwn)
                values = keptFields(own, keepOwn);
            else
                for (const auto part : {StandKey::SKIFTE, StandKey::AVDNR, StandKey::AVDDEL, StandKey::AVDSKIKT})
                    values += StandColumns::quoted(key.part(part), format);
            for (const StandColumn& column : columns.all())
                values += columns.value(column, stand, format);
            QString note = notes.value(key).trimmed();
            note.replace(u'\n', QStringLiteral("  ")).remove(u'\r').replace(u'"', u'\'');
            for (const qsizetype from : {qsizetype(0), noteLength})
                values += StandColumns::quoted(note.mid(from, noteLength), format);
            out += joined(values, head.delimiter);
        } else {
            const QStringList parts = keepOwn ? own.mid(1, 1) : own.first(std::min<qsizetype>(own.size(), 4));
            if (std::ranges::any_of(parts, [](const QString& part) { return !bare(part).trimmed().isEmpty(); }))
                outcome.missing += line; // a lake has no number
            QByteArrayList values = keptFields(own, keepOwn);
            values.resize(values.size() + qsizetype(columns.all().size()) + 2); // empty ones
            out += joined(values, head.delimiter);
        }
        if (!run.step())
            return {false, {}};
    }
    const QString headBeside = Paths::withExtension(path, QStringLiteral(".new")),
                  beside = Paths::withExtension(path, QStringLiteral(".tmp"));
    if (QString error; !Text::writeLines(headBeside, head.lines, Text::CodePage::Ansi1252, &error) ||
                       !Files::writeAll(beside, out, &error)) {
        Files::remove(headBeside);
        fail(path, error);
    }
    replace({{headPath, headBeside, QStringLiteral(".old")}, {path, beside, QStringLiteral(".bak")}});
    return outcome;
}

} // namespace TextExport
