// Place names, a line each: 'O',key...,'Lomsjön',6344500,1451200,2,... An export brings an older file up to date: each
// of its names comes back with what has become of it, then those that it did not have.
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QDate>

namespace {

constexpr qsizetype sameKey = 17, keySize = 64;
// Where the fields of a name's key lie in its 64 characters, behind the "O".
constexpr std::pair<int, int> keyFields[]{{1, 10}, {11, 6}, {17, 2}, {19, 2}, {21, 2}, {23, 2}};
constexpr int digitAt = 25;

// A field in quotes ends at the next quote before a comma.
QStringList fieldsOf(const QString& line) {
    QStringList fields;
    for (qsizetype at = 0; at <= line.size();) {
        const bool quoted = at < line.size() && line[at] == u'\'';
        qsizetype end = line.indexOf(quoted ? QStringLiteral("',") : QStringLiteral(","), at + quoted);
        if (end < 0)
            end = line.size() - (quoted && line.size() > at + 1 && line.endsWith(u'\''));
        fields += line.mid(at + quoted, end - at - quoted);
        at = end + 1 + quoted;
        if (end >= line.size() - quoted)
            break;
    }
    return fields;
}

QString quoted(const QString& text) {
    return u'\'' + oneLine(text).trimmed() + u'\'';
}

QByteArray keyOf(const QStringList& fields) {
    QByteArray key(keySize, '\0');
    key[0] = 'O';
    for (int i = 0; i < int(std::size(keyFields)); ++i) {
        const auto [at, length] = keyFields[i];
        key.replace(at, length, Text::encode(fields.value(i + 1)).leftJustified(length, ' ', true));
    }
    return key;
}

struct Out {
    QString oldFile = {}, user = {};
};

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job) : job_(job), old_(readOld(path, job)), file_(path) {}

    void write(const ExchangeObject& object) override {
        ExchangeObject name = object;
        name.key = object.key.leftJustified(keySize, '\0', true);
        const bool known = name.key[0] == 'O';
        names_.push_back({std::move(name), !known});
    }

    void finish() override {
        for (const QString& line : old_) {
            const QChar kind = line.size() >= 10 ? line[1] : QChar();
            if (kind == u'H')
                file_.line(header(line));
            else if (kind == u'O')
                update(line);
        }
        for (const Name& name : names_)
            if (!name.written)
                file_.line(place(name.object, u'N'));
        for (const Name& name : names_)
            if (name.object.key[0] != 'O')
                file_.line(other(name.object));
        ExchangeFile::finish({&file_});
    }

private:
    struct Name {
        ExchangeObject object;
        bool written; // or none that the other register knows
    };

    static QStringList readOld(const QString& path, const ExportJob& job) {
        const QString& old = job.parameters.of<Out>().oldFile;
        if (old.isEmpty())
            throw ExchangeError(QStringLiteral("Ej inskriven gammal oraclefil"));
        if (Paths::samePath(old, path))
            throw ExchangeError(QStringLiteral("Samma in och ut namn"));
        const Text::Lines file = Text::readLines(old);
        if (!file.ok)
            throw ExchangeError(QStringLiteral("Kunde ej öppna: ") + old);
        return file.lines;
    }

    QString header(const QString& line) const {
        constexpr qsizetype kept = 5;
        const QStringList fields = fieldsOf(line);
        if (fields.size() < kept)
            return line;
        QStringList result;
        for (const QString& field : fields.first(kept))
            result += quoted(field);
        result << quoted(QStringLiteral("RIVY")) << QDate::currentDate().toString(QStringLiteral("yyyyMMdd"))
               << quoted(job_.parameters.of<Out>().user) << quoted(QStringLiteral("Anm:"));
        return result.join(u',');
    }

    void update(const QString& line) {
        const QStringList fields = fieldsOf(line);
        const QByteArray key = keyOf(fields).first(sameKey);
        const int code = Numbers::parseIntOr(fields.value(10), 0);
        Name* found = nullptr;
        for (Name& name : names_) {
            if (name.written || !name.object.key.startsWith(key))
                continue;
            if (!found || name.object.code == code)
                found = &name;
            if (name.object.code == code)
                break;
        }
        if (!found) {
            const auto same = [&](const QByteArray& kept) { return kept.startsWith(key); };
            if (std::any_of(job_.keptNames.begin(), job_.keptNames.end(), same))
                return;
            file_.line(line.left(line.lastIndexOf(u',') + 1) + quoted(QStringLiteral("B")));
            return;
        }
        found->written = true;
        const QString same = place(found->object, u'X');
        const auto content = [](const QString& text) { return text.left(text.lastIndexOf(u',')); };
        file_.line(content(same) == content(line) ? same : place(found->object, u'S'));
    }

    static QString seven(double value) { return Numbers::formatFixed(value, 0).leftJustified(7); }
    static QString fourteen(PointD at) { return seven(at.y) + seven(at.x); }

    QStringList shape(const ExchangeObject& object) const {
        constexpr std::size_t most = 30;
        QString bend;
        for (std::size_t i = 0; i < std::min(most, object.bend.size()); ++i)
            bend += fourteen(object.bend[i]);
        return {quoted(object.towards ? fourteen(*object.towards) : QString()),
                quoted(object.stretched ? QStringLiteral("J") : QStringLiteral("N")), quoted(bend)};
    }
    QString place(const ExchangeObject& object, char16_t status) const {
        const QByteArray& key = object.key;
        QStringList fields{QStringLiteral("'O'")};
        for (const auto& [at, length] : keyFields) {
            const QString value = Text::decodeField(QByteArrayView(key).sliced(at, length)).trimmed();
            fields += at == 23 ? quoted(value) : value;
        }
        const PointD at = object.parts[0][0];
        const QString known = object.group.isEmpty() ? object.text : object.group;
        const char digit = key[digitAt];
        fields << quoted(known) << seven(at.y) << seven(at.x) << QString::number(object.code)
               << QString(QLatin1Char(digit >= '0' && digit <= '9' ? digit : '0')) << QString::number(object.alignment)
               << quoted(object.text == known ? QString() : object.text);
        fields += shape(object);
        fields += quoted(QString(QChar(status)));
        return fields.join(u',');
    }
    QString other(const ExchangeObject& object) const {
        const PointD at = object.parts[0][0];
        QStringList fields{QStringLiteral("'U'"),
                           quoted(object.text),
                           Text::decodeField(QByteArrayView(object.key).sliced(1, 6)).trimmed(),
                           seven(at.y),
                           seven(at.x),
                           QString::number(object.code),
                           QString::number(object.alignment)};
        return (fields + shape(object)).join(u',') + u',';
    }

    const ExportJob& job_;
    const QStringList old_;
    ExchangeFile file_;
    std::vector<Name> names_;
};

// "63445001451200": north and east in seven letters each.
std::optional<PointD> placeOf(QStringView text) {
    const auto north = Numbers::parse(text.left(7)), east = Numbers::parse(text.mid(7, 7));
    return north && east ? std::optional(PointD(*east, *north)) : std::nullopt;
}

} // namespace

static void read(const QString& path, const ImportJob&, ImportSink& sink) {
    TFIOUbe file(path);
    QByteArrayView bytes;
    while (file.ReadLine(bytes)) {
        const QString line = Text::decode(bytes);
        const bool name = line.size() >= 10 && line[1] == u'O';
        if (line.size() < 10 || (!name && line[1] != u'U'))
            continue;
        const QStringList fields = fieldsOf(line);
        const qsizetype at = name ? 8 : 3; // of the position
        const auto north = Numbers::parse(fields.value(at)), east = Numbers::parse(fields.value(at + 1));
        const bool removed = name && (line.endsWith(u'B') || line[line.size() - 2] == u'B');
        if (!north || !east || removed)
            continue;
        ExchangeObject object;
        object.type = ObjectType::Text;
        object.parts = {{{*east, *north}}};
        const int code = Numbers::parseIntOr(fields.value(at + 2), 0);
        object.code = Codes::valid(ObjectType::Text, code) ? code : 0;
        qsizetype next = at + 3;
        if (name) {
            object.key = keyOf(fields);
            const QString digit = fields.value(next++).trimmed();
            object.key[digitAt] = digit.size() == 1 && digit[0].isDigit() ? digit[0].toLatin1() : '9';
            object.group = fields.value(7);
        } else {
            object.key = QByteArray(keySize, '\0');
            object.key[0] = 'U';
            object.key.replace(1, 6, Text::encode(fields.value(2)).leftJustified(6, ' ', true));
            object.group = fields.value(1);
        }
        const int alignment = Numbers::parseIntOr(fields.value(next++), 1);
        object.alignment = alignment >= 1 && alignment <= 9 ? alignment : 1;
        object.text = name ? fields.value(next++) : QString();
        if (object.text.trimmed().isEmpty())
            object.text = object.group;
        object.towards = placeOf(fields.value(next));
        object.stretched = object.towards && fields.value(next + 1) == QLatin1String("J");
        const QString bend = fields.value(next + 2);
        for (qsizetype i = 0; i + 14 <= bend.size(); i += 14)
            if (const auto place = placeOf(QStringView(bend).sliced(i, 14)))
                object.bend.push_back(*place);
        sink.take(std::move(object));
    }
}

MapFormat ExImOrtN::format() {
    // clang-format off
    return {.word = QStringLiteral("ORTNAMN"), .caption = QStringLiteral("ORTNAMN"), .importCaption = QStringLiteral("ORTNAMN"),
        .endings = {QStringLiteral(".tor")},
        .writer = Format::writesFile<Writer>,
        .exportParameters = {
            {1, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().oldFile, QStringLiteral("Den gamla filens namn:")); }},
            {2, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().user, QStringLiteral("Användar ID:")); }}},
        .read = read, .openEnd = true, .tellsChanges = true,
        .fresh = [](ExportJob& j) { j.parameters.of<Out>() = {.oldFile = QStringLiteral("%ACTPROJKAT%\\%BASKAT%\\%BASKAT%.FOR")}; }};
    // clang-format on
}
