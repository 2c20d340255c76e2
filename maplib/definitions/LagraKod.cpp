#include "maplib/definitions/LagraKod.h"

#include "maplib/MapSession.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "platform/base/Format.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int maxDefinitions = 9, noDefinition = -1;

// Thrown while a block is read: its line cannot be understood.
struct BadBlock {};

int number(const QString& text) {
    const auto value = Numbers::parseInt(text);
    if (!value)
        throw BadBlock();
    return int(std::clamp<qint64>(*value, -32768, 32767));
}

struct Span {
    int start = 0, length = 0;
};
Span readSpan(const QString& text) {
    const auto span = LagraKod::ReadSpan(text);
    if (!span)
        throw BadBlock();
    return {span->first, span->second};
}

struct AttributeState {
    QString fileName;
    QStringList lines;
    bool database = false; // the first data byte names the definition
    std::vector<AttributeDefinition> definitions;
    std::array<std::array<qint8, 400>, Codes::types> codes;

    AttributeState() { clearCodes(); }
    void clearCodes() {
        for (auto& type : codes)
            type.fill(noDefinition);
    }
};

AttributeState& state() {
    return session().part<AttributeState>();
}

const AttributeDefinition* find(int definition) {
    const auto& all = state().definitions;
    return definition >= 0 && definition < int(all.size()) ? &all[definition] : nullptr;
}

// What follows "ATTRI1:".
QStringList fieldItems(const QString& line) {
    return LagraKod::PartsOf(line.section(u':', 1));
}

TRivAttriEditFData readField(const QString& line) {
    const QStringList parts = fieldItems(line);
    const Span span = readSpan(parts.value(1));
    TRivAttriEditFData field{parts[0], span.start, span.length, parts.value(2), parts.value(3), parts.value(4), true};
    field.editable = parts.size() < 6 || parts[5].isEmpty() || parts[5].startsWith(u'E');
    return field;
}

// The lines from `first` on that begin so.
QStringList linesFrom(qsizetype first, QLatin1StringView begin) {
    const QStringList& lines = state().lines;
    qsizetype end = first;
    while (end < lines.size() && lines[end].startsWith(begin))
        ++end;
    return lines.sliced(first, end - first);
}

TRivAttriShowFData readDisplay(const QString& line, const std::vector<TRivAttriEditFData>& fields) {
    const QStringList parts = LagraKod::PartsOf(line);
    TRivAttriShowFData display{parts[0], {}};
    for (const QString& part : parts.sliced(1)) {
        if (part.isEmpty())
            break;
        if (part.contains(u'-')) {
            const Span span = readSpan(part);
            display.references.push_back({span.start, span.length, 's'});
            continue;
        }
        const int field = number(part);
        if (field < 1 || field > int(fields.size()))
            throw BadBlock();
        const TRivAttriEditFData& f = fields[field - 1];
        display.references.push_back({f.start, f.length, f.type()});
    }
    return display;
}

// "JF--2,6": letters at fixed places, then the height in millimetres.
void readHead(const QStringList& parts, AttributeDefinition& d) {
    if (const QString& style = parts[0]; style.size() > 4) {
        using namespace LabelFlag;
        d.flags = quint8(Shown | (style[0] == u'J' ? 0 : Hidden) | (style[1] == u'F' ? Bold : 0) |
                         (style[2] == u'K' ? Italic : 0) | (style[3] == u'U' ? Underline : 0));
        const auto height = UbeUtils::StrToFloatRange(style.sliced(4), 0.1, 25.5);
        d.height = quint8(Numbers::toInt32(height.value_or(2.0) * 10));
    }
    d.fieldNumber = parts.value(2).isEmpty() ? 0 : number(parts[2]);
    d.trimZeros = parts.value(3) == u"J";
    const QString condition = parts.value(4);
    if (condition.isEmpty())
        return;
    static const QStringList operators{QStringLiteral("="), QStringLiteral("<>"), QStringLiteral("<"),
                                       QStringLiteral(">")};
    qsizetype at = 0;
    while (at < condition.size() && condition[at].isDigit())
        ++at;
    d.position = number(condition.left(at));
    const QString rest = condition.sliced(at);
    d.comparison = rest.startsWith(u"<>") ? 1 : int(operators.indexOf(rest.left(1)));
    const QString character = rest.sliced(std::min<qsizetype>(d.comparison == 1 ? 2 : 1, rest.size()));
    if (d.comparison < 0 || character.isEmpty() || d.position < 1 || d.position > LagraKod::dataLength)
        throw BadBlock();
    d.character = character.size() > 1 && character[0] == u'#' ? quint8(number(character.sliced(1)))
                                                               : quint8(Text::encode(character.left(1))[0]);
}

// The five lines that begin a block, after its "#A", and its fields.
AttributeDefinition readDefinition(int block, int first) {
    const QStringList& lines = state().lines;
    AttributeDefinition d;
    d.block = block;
    const QStringList fieldLines = linesFrom(first + 5, QLatin1StringView("ATTRI"));
    for (const QString& line : fieldLines)
        d.fields.push_back(readField(line));
    d.conversions = linesFrom(first + 5 + fieldLines.size(), QLatin1StringView("CONV"));
    const QStringList head = LagraKod::PartsOf(lines[first + 2]);
    readHead(head, d);
    const int keyFields = head.value(1).isEmpty() ? 0 : number(head[1]);
    for (int i = 0; i < int(d.fields.size()); ++i) {
        const int end = d.fields[i].start + d.fields[i].length - 1;
        d.recordLength = std::max(d.recordLength, end);
        if (i < keyFields)
            d.keyLength = std::max(d.keyLength, end);
    }
    if (!d.fields.empty())
        for (int i = 0; i < 2; ++i)
            d.display[i] = readDisplay(lines[first + 3 + i], d.fields);
    if (d.fieldNumber > int(d.fields.size()))
        d.fieldNumber = 0;
    return d;
}

bool selects(const QString& selection, const QString& sheet) {
    try {
        return sheet == u"*" || RivUrval::SheetInSelection(sheet, selection.trimmed());
    } catch (const std::exception&) {
        throw BadBlock(); // a saved list that is not there
    }
}

QString textOf(QByteArrayView bytes) {
    return Text::decodeField(bytes).trimmed();
}

FormatArg valueOf(char type, QByteArrayView bytes) {
    if (type == 'd') {
        // Up to four bytes are a 32-bit number, more a 64-bit one; missing high bytes are zero.
        qint64 value = 0;
        std::memcpy(&value, bytes.data(), std::size_t(std::min<qsizetype>(bytes.size(), 8)));
        return bytes.size() > 4 ? FormatArg(qlonglong(value)) : FormatArg(int(qint32(value)));
    }
    if (type == 'f') {
        if (bytes.size() > 7) {
            double value;
            std::memcpy(&value, bytes.data(), sizeof value);
            return value;
        }
        float value = 0;
        if (bytes.size() >= 4)
            std::memcpy(&value, bytes.data(), sizeof value);
        return double(value);
    }
    return textOf(bytes);
}

// The data under their definition; `definition` moves on to a sub-definition when the data ask for it.
QByteArray dataOf(const TAttriRec& record, int& definition) {
    const auto read = [&] {
        const AttributeDefinition* d = find(definition);
        return d ? QByteArray(record.data.data(), std::min(d->recordLength, LagraKod::dataLength)) : QByteArray();
    };
    QByteArray data = read();
    if (state().database) {
        if (!data.isEmpty())
            definition = quint8(data[0]);
        return read();
    }
    const auto asksForNext = [&](const AttributeDefinition& d) {
        if (d.position < 1 || d.position > data.size())
            return false;
        const quint8 c = quint8(data[d.position - 1]);
        return d.comparison == 0   ? c == d.character
               : d.comparison == 1 ? c != d.character
               : d.comparison == 2 ? c < d.character
                                   : c > d.character;
    };
    while (find(definition) && asksForNext(*find(definition)) && find(definition + 1) &&
           find(definition + 1)->recordLength != 0) {
        ++definition;
        data = read();
    }
    return data;
}

} // namespace

char TRivAttriEditFData::type() const {
    return format.isEmpty() ? 's' : format.back().toLatin1();
}

// ---- definitions ----

void LagraKod::LoadAttributeDefs(const QString& fileName) {
    AttributeState& s = state();
    if (!s.fileName.isEmpty() && Paths::samePath(s.fileName, fileName))
        return;
    const Text::Lines file = Paths::fileExists(fileName) ? Text::readLines(fileName) : Text::Lines();
    s.lines = file.lines;
    s.fileName = file.ok ? fileName : QString();
    s.database = Text::sameText(Paths::nameOf(fileName), QStringLiteral("IaSQLite.INS"));
    s.definitions.clear();
    s.clearCodes();
}

bool LagraKod::HasAttributeDefs() {
    return RivData::map().program.attributes && !state().lines.isEmpty();
}

void LagraKod::SetupAttributeCodes(const QString& sheet) {
    if (!HasAttributeDefs())
        return;
    AttributeState& s = state();
    s.definitions.clear();
    s.clearCodes();
    int block = 0;
    for (int line = 0; line < s.lines.size() && int(s.definitions.size()) < maxDefinitions; ++line) {
        if (!s.lines[line].startsWith(u"#A"))
            continue;
        const int first = line + 1;
        if (first + 5 > s.lines.size())
            break;
        try {
            if (selects(s.lines[first], sheet)) {
                AttributeDefinition definition = readDefinition(block, first);
                const qint8 index = qint8(s.definitions.size());
                RivUrval::ScanCodes(s.lines[first + 1], [&](ObjectType type, int from, int to) {
                    for (int code = from; code <= to; ++code)
                        if (qint8& entry = s.codes[int(type)][code]; entry == noDefinition)
                            entry = index;
                });
                s.definitions.push_back(std::move(definition));
                line += 5;
            }
        } catch (const BadBlock&) {
            messages().error(FormatPrintf(QStringLiteral("Fel i filen %s. Rad:%d och framåt. Det kommer inte fungera."),
                                          {s.fileName, first}));
            return;
        }
        ++block;
    }
}

int LagraKod::DefinitionOfCode(ObjectType type, int code) {
    return Codes::valid(type, code) ? state().codes[int(type)][code] : noDefinition;
}

int LagraKod::DefinitionOfBlock(int block) {
    const auto& all = state().definitions;
    const auto found = std::find_if(all.begin(), all.end(), [&](const auto& d) { return d.block == block; });
    return found == all.end() ? noDefinition : int(found - all.begin());
}

const AttributeDefinition* LagraKod::Definition(int index) {
    return find(index);
}

bool LagraKod::DefinitionsAreInData() {
    return state().database;
}

// ---- an object's records ----

QByteArray LagraKod::DataOf(const AttributeRecords& records, int& definition) {
    return records.empty() ? QByteArray() : dataOf(records.front(), definition);
}

void LagraKod::PutData(AttributeRecords& records, int definition, const QByteArray& data) {
    if (data.isEmpty())
        return records.clear();
    const AttributeDefinition* d = find(definition);
    const qsizetype length = std::min<qsizetype>({d ? d->recordLength : dataLength, data.size(), dataLength});
    if (records.empty())
        records.emplace_back();
    std::copy_n(data.begin(), length, records.front().data.begin());
}

static QString shownBy(int display, const AttributeRecords& records, ObjectType type, int code) {
    int definition = LagraKod::DefinitionOfCode(type, code);
    if (records.empty() || !LagraKod::HasAttributeDefs() || definition == noDefinition)
        return {};
    const QByteArray data = dataOf(records.front(), definition);
    return data.isEmpty() || !find(definition) ? QString() : LagraKod::DisplayText(*find(definition), display, data);
}

QString LagraKod::TextOf(const AttributeRecords& records, ObjectType type, int code) {
    return shownBy(1, records, type, code);
}

QString LagraKod::ShortTextOf(const AttributeRecords& records, ObjectType type, int code) {
    return shownBy(0, records, type, code);
}

std::optional<LagraKod::Label> LagraKod::LabelOf(const AttributeRecords& records, ObjectType type, int code) {
    const QString text = TextOf(records, type, code);
    return text.isEmpty() ? std::nullopt : std::optional(Label{text, records.front().style, records.front().anchor});
}

AttributeStyle LagraKod::GetDefaultStyle(int definition) {
    const AttributeDefinition* d = find(definition);
    return d ? AttributeStyle{d->flags, d->height} : AttributeStyle{};
}

bool LagraKod::StartsWith(const AttributeRecords& records, ObjectType type, int code, QByteArrayView text) {
    const AttributeDefinition* d = find(DefinitionOfCode(type, code));
    if (records.empty() || !d || text.size() < d->keyLength)
        return false;
    const int length = std::min(d->keyLength, dataLength);
    return records.front().bytes().first(length) == text.first(length);
}

std::optional<LagraKod::LabelledArea> LagraKod::FindNearestAnchor(Node at, bool anyStyle) {
    std::optional<LabelledArea> nearest;
    quint32 best = std::numeric_limits<quint32>::max();
    for (int code = 1; code < Codes::of(ObjectType::Area); ++code) {
        const auto areas = mapStore().areas(code);
        for (auto area = areas.begin(); area != areas.end(); ++area) {
            const TAttriRec* record = area->attributes.empty() ? nullptr : &area->attributes.front();
            if (record && record->data[0] && (anyStyle || record->style[0] == 2) &&
                RivMath::KeepIfNearer(record->anchor, at, best))
                nearest = {code, area.ref()};
        }
    }
    return nearest;
}

// ---- data ----

QStringList LagraKod::PartsOf(const QString& line) {
    QStringList parts = line.split(u';');
    for (QString& part : parts)
        part = part.trimmed();
    return parts;
}

std::optional<std::pair<int, int>> LagraKod::ReadSpan(const QString& text) {
    const auto dash = text.indexOf(u'-');
    const auto first = Numbers::parseInt(dash < 0 ? text : text.left(dash)),
               last = dash < 0 ? first : Numbers::parseInt(text.sliced(dash + 1));
    if (!first || !last || *first < 1 || *last < *first || *last > dataLength)
        return {};
    return std::pair(int(*first), int(*last - *first + 1));
}

QByteArrayView LagraKod::BytesAt(const QByteArray& data, int start, int length) {
    if (start < 1 || start > data.size())
        return {};
    return QByteArrayView(data).sliced(start - 1, std::min<qsizetype>(length, data.size() - start + 1));
}

QString LagraKod::DisplayText(const AttributeDefinition& definition, int display, const QByteArray& data) {
    const TRivAttriShowFData& show = definition.display[display];
    std::array<FormatArg, 12> values; // more than a label can hold
    for (std::size_t i = 0; i < std::min(values.size(), show.references.size()); ++i) {
        const auto& reference = show.references[i];
        values[i] = valueOf(reference.type, LagraKod::BytesAt(data, reference.start, reference.length));
    }
    const auto& v = values;
    QString text =
        FormatPrintf(show.format, {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7], v[8], v[9], v[10], v[11]});
    if (const auto point = text.indexOf(u'.'); definition.trimZeros && point >= 0) {
        if (QStringView(text).sliced(point + 1).startsWith(u"00"))
            text.remove(point, 3);
        else if (point + 2 < text.size() && text[point + 2] == u'0')
            text.remove(point + 2, 1);
    }
    return text;
}

QString LagraKod::FormatFieldValue(const TRivAttriEditFData& field, const QByteArray& data) {
    const QString format = u'%' + (field.format.isEmpty() ? QStringLiteral("s") : field.format);
    return FormatPrintf(format, {valueOf(field.type(), LagraKod::BytesAt(data, field.start, field.length))});
}

void LagraKod::PutFieldValue(const TRivAttriEditFData& field, QByteArray& data, const QString& text) {
    const int length = std::min(field.length, dataLength - field.start + 1);
    if (field.start < 1 || length < 1)
        return;
    if (data.size() < field.start - 1 + length)
        data.resize(field.start - 1 + length, '\0');
    char* const at = data.data() + field.start - 1;
    switch (field.type()) {
    case 'd': {
        const qint64 value = Numbers::parseInt(text).value_or(0);
        std::memset(at, 0, std::size_t(length));
        std::memcpy(at, &value, std::size_t(std::min(length, 8)));
        break;
    }
    case 'f':
        if (const auto value = Numbers::parse(text); value && std::abs(*value) <= 1e300) {
            const float single = float(*value);
            if (length > 7)
                std::memcpy(at, &*value, sizeof *value);
            else if (length >= 4)
                std::memcpy(at, &single, sizeof single);
        }
        break;
    default: {
        const QByteArray bytes = Text::encode(text.trimmed());
        const QByteArray padded =
            field.format.startsWith(u'-') ? bytes.leftJustified(length, ' ') : bytes.rightJustified(length, ' ');
        std::memcpy(at, padded.data(), std::size_t(length));
    }
    }
}

QByteArray LagraKod::BuildAttributeData(int definition, const std::vector<TRivAttriEditFData>& fields) {
    const AttributeDefinition* d = find(definition);
    QByteArray data(d ? std::min(d->recordLength, dataLength) : 0, '\0');
    for (const TRivAttriEditFData& field : fields)
        PutFieldValue(field, data, field.value);
    return data;
}
