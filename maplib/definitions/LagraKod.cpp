#include "maplib/definitions/LagraKod.h"

#include "maplib/MapSession.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraPun.h"
#include "maplib/store/LagraTxt.h"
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

// "5-16": first byte and length, kept inside the 64.
struct Span {
    int start = 0, length = 0;
};
Span readSpan(const QString& text) {
    const auto dash = text.indexOf(u'-');
    const int first = number(dash < 0 ? text : text.left(dash)),
              last = dash < 0 ? first : number(text.sliced(dash + 1));
    if (first < 1 || last < first || last > LagraKod::dataLength)
        throw BadBlock();
    return {first, last - first + 1};
}

struct Pending {
    QByteArray data;
    AttributeStyle style{};
    Node point;
};

// The objects of a type in the order of their keys.
struct KeyWalk {
    struct Entry {
        QByteArray key, data;
        int code = 0;
        AttributeStyle style{};
        Node anchor;
        Ref<Line> line;
        Ref<Area> area;
        Ref<PointObject> point;
        Ref<TextGroup> group;
    };
    ObjectType type = ObjectType::Point;
    std::vector<Entry> entries;
    std::size_t at = 0; // the current entry; the walk is over when it is behind the last
};

struct AttributeState {
    QString fileName;
    QStringList lines;
    bool database = false; // the first data byte names the definition
    char run = ' ';
    std::vector<AttributeDefinition> definitions;
    std::array<std::array<qint8, 400>, Codes::types> codes;

    int definition = noDefinition; // of the conversion that is loaded
    std::vector<TRivAttriEditFData> fields;
    std::vector<ConversionItem> items;
    int codeItem = -1;
    Span filter;
    int filterField = 0;
    QString filterValue;
    Pending pending;
    std::size_t nextItem = 0;
    KeyWalk walk;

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

QStringList items(const QString& line) {
    QStringList parts = line.split(u';');
    for (QString& part : parts)
        part = part.trimmed();
    return parts;
}

// What follows "ATTRI1:".
QStringList fieldItems(const QString& line) {
    return items(line.section(u':', 1));
}

TRivAttriEditFData readField(const QString& line) {
    const QStringList parts = fieldItems(line);
    const Span span = readSpan(parts.value(1));
    TRivAttriEditFData field{parts[0], span.start, span.length, parts.value(2), parts.value(3), parts.value(4), true};
    field.editable = parts.size() < 6 || parts[5].isEmpty() || parts[5].startsWith(u'E');
    return field;
}

int countFields(int first) {
    const QStringList& lines = state().lines;
    int count = 0;
    while (first + count < lines.size() && lines[first + count].startsWith(u"ATTRI"))
        ++count;
    return count;
}

std::vector<TRivAttriEditFData> readFields(int first) {
    std::vector<TRivAttriEditFData> fields;
    for (int i = 0, count = countFields(first); i < count; ++i)
        fields.push_back(readField(state().lines[first + i]));
    return fields;
}

TRivAttriShowFData readDisplay(const QString& line, const std::vector<TRivAttriEditFData>& fields) {
    const QStringList parts = items(line);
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
        d.flags = quint8(2 | (style[0] == u'J' ? 0 : 32) | (style[1] == u'F' ? 4 : 0) | (style[2] == u'K' ? 1 : 0) |
                         (style[3] == u'U' ? 8 : 0));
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
    d.firstField = first + 5;
    const QStringList head = items(lines[first + 2]);
    readHead(head, d);
    const int keyFields = head.value(1).isEmpty() ? 0 : number(head[1]);
    const auto fields = readFields(d.firstField);
    for (int i = 0; i < int(fields.size()); ++i) {
        const int end = fields[i].start + fields[i].length - 1;
        d.recordLength = std::max(d.recordLength, end);
        if (i < keyFields)
            d.keyLength = std::max(d.keyLength, end);
    }
    if (!fields.empty())
        for (int i = 0; i < 2; ++i)
            d.display[i] = readDisplay(lines[first + 3 + i], fields);
    return d;
}

bool selects(const QString& selection, const QString& sheet) {
    try {
        return sheet == u"*" || RivUrval::SheetInSelection(sheet, selection.trimmed());
    } catch (const std::exception&) {
        throw BadBlock(); // a saved list that is not there
    }
}

QByteArrayView bytesAt(const QByteArray& data, int start, int length) {
    if (start < 1 || start > data.size())
        return {};
    return QByteArrayView(data).sliced(start - 1, std::min<qsizetype>(length, data.size() - start + 1));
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

const TAttriRec* recordOf(ObjectType type) {
    const AttributeRecords* records = Lagra::AttributesOfCurrent(type);
    return records && !records->empty() ? &records->front() : nullptr;
}

// The current object's record, made when it has none; nullptr without an object. The map counts as changed.
TAttriRec* changeRecord(ObjectType type, bool create = true) {
    AttributeRecords* records = Lagra::AttributesOfCurrent(type);
    if (!records || (records->empty() && !create))
        return nullptr;
    if (records->empty())
        records->emplace_back();
    Lagra::CurrentChanged(type);
    return &records->front();
}

void removeRecord(ObjectType type) {
    Lagra::CurrentChanged(type);
    if (AttributeRecords* records = Lagra::AttributesOfCurrent(type))
        records->clear();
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

bool passesFilter(const QByteArray& data) {
    const AttributeState& s = state();
    if (s.database && (data.isEmpty() || quint8(data[0]) != s.definition))
        return false;
    if (s.filterField > 0)
        return LagraKod::FormatFieldValue(s.fields[s.filterField - 1], data).trimmed() == s.filterValue;
    if (s.filter.length > 0)
        return bytesAt(data, s.filter.start, s.filter.length) == QByteArrayView(Text::encode(s.filterValue));
    return true;
}

int kindOf(const QString& name) {
    static const std::pair<const char16_t*, int> exact[]{{u"AltX", ConversionItem::OtherX},
                                                         {u"AltY", ConversionItem::OtherY},
                                                         {u"FilAttri", ConversionItem::Outside},
                                                         {u"TextLage", ConversionItem::Placement}};
    for (const auto& [word, kind] : exact)
        if (name == QStringView(word))
            return kind;
    if (name.startsWith(u"Detalj2"))
        return ConversionItem::SecondName;
    static const std::pair<char16_t, int> letters[]{{u'A', ConversionItem::Attribute},
                                                    {u'E', ConversionItem::Constant},
                                                    {u'F', ConversionItem::Style},
                                                    {u'H', ConversionItem::Height},
                                                    {u'I', ConversionItem::Number},
                                                    {u'L', ConversionItem::LineWidth},
                                                    {u'P', ConversionItem::Code},
                                                    {u'R', ConversionItem::SecondText},
                                                    {u'T', ConversionItem::Text},
                                                    {u'V', ConversionItem::Direction},
                                                    {u'X', ConversionItem::X},
                                                    {u'Y', ConversionItem::Y}};
    for (const auto& [letter, kind] : letters)
        if (name.startsWith(QChar(letter)))
            return kind;
    return ConversionItem::Name;
}

// `parts` from the type letter on.
bool readTypeAndSize(const QStringList& parts, ConversionItem& item) {
    if (parts.value(0).isEmpty())
        return false;
    item.type = parts[0][0].toLatin1();
    item.count = Numbers::parseIntOr(parts.value(1), 1);
    item.number = Numbers::parseIntOr(parts.value(2), 0);
    return true;
}

void walkObjects(ObjectType type, int code, KeyWalk& walk, int keyLength) {
    const auto visit = [&](const auto& range, auto KeyWalk::Entry::*ref) {
        for (auto object = range.begin(); object != range.end(); ++object) {
            if (object->attributes.empty())
                continue;
            const TAttriRec& record = object->attributes.front();
            KeyWalk::Entry entry;
            entry.data = QByteArray(record.data.data(), LagraKod::dataLength);
            entry.key = entry.data.left(keyLength);
            if (!passesFilter(entry.data) || entry.key == QByteArray(keyLength, '\0'))
                continue;
            entry.code = code;
            entry.style = record.style;
            entry.anchor = record.anchor;
            entry.*ref = object.ref();
            walk.entries.push_back(entry);
        }
    };
    const MapStore& store = mapStore();
    switch (type) {
    case ObjectType::Point:
        return visit(store.points(code), &KeyWalk::Entry::point);
    case ObjectType::Line:
        return visit(store.lines(code), &KeyWalk::Entry::line);
    case ObjectType::Area:
        return visit(store.areas(code), &KeyWalk::Entry::area);
    case ObjectType::Text:
        return visit(store.texts(code), &KeyWalk::Entry::group);
    case ObjectType::Symbol:
        return visit(store.symbols(code), &KeyWalk::Entry::group);
    }
}

// Makes the walk's object current, its data the pending ones. Its code, or -1 at the end.
int takeEntry() {
    AttributeState& s = state();
    KeyWalk& walk = s.walk;
    if (walk.at >= walk.entries.size())
        return -1;
    const KeyWalk::Entry& entry = walk.entries[walk.at];
    switch (walk.type) {
    case ObjectType::Point:
        LagraPun::SelectCode(entry.code);
        LagraPun::SetCurrentPoint(entry.point);
        break;
    case ObjectType::Line:
        Lagra::SelectCode(Lagra::Lines, entry.code);
        Lagra::SetCurrentLine(LineRef{entry.line, {}});
        break;
    case ObjectType::Area:
        Lagra::SelectCode(Lagra::Areas, entry.code);
        Lagra::SetCurrentArea(entry.area);
        break;
    case ObjectType::Text:
    case ObjectType::Symbol:
        LagraTxt::Buffer().code = entry.code;
        LagraTxt::SetCurrentGroup(entry.group);
        break;
    }
    s.pending = {entry.data, entry.style, entry.anchor};
    return entry.code;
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

void LagraKod::ReloadAttributeDefs(const QString& fileName) {
    state().fileName.clear();
    LoadAttributeDefs(fileName);
}

bool LagraKod::HasAttributeDefs() {
    return RivData::map().program.attributes && !state().lines.isEmpty();
}

void LagraKod::SetupAttributeCodes(char runLetter, const QString& sheet) {
    if (!HasAttributeDefs())
        return;
    AttributeState& s = state();
    s.run = runLetter;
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

bool LagraKod::AttributesOutdated(char runLetter) {
    return state().run != ' ' && state().run != runLetter;
}

int LagraKod::DefinitionOfCode(ObjectType type, int code) {
    return Codes::valid(type, code) ? state().codes[int(type)][code] : noDefinition;
}

const AttributeDefinition* LagraKod::Definition(int index) {
    return find(index);
}

int LagraKod::CountDefFields(int definition) {
    const AttributeDefinition* d = find(definition);
    return d ? countFields(d->firstField) : 0;
}

std::vector<TRivAttriEditFData> LagraKod::ReadDefFields(int definition, int* fieldNumber) {
    const AttributeDefinition* d = find(definition);
    auto fields = d ? readFields(d->firstField) : std::vector<TRivAttriEditFData>();
    if (fieldNumber)
        *fieldNumber = d && d->fieldNumber <= int(fields.size()) ? d->fieldNumber : 0;
    return fields;
}

// ---- the current object ----

bool LagraKod::HasAttributes(ObjectType type) {
    return recordOf(type) != nullptr;
}

QByteArray LagraKod::GetAttributeData(int& definition, ObjectType type) {
    const TAttriRec* record = recordOf(type);
    return record ? dataOf(*record, definition) : QByteArray();
}

void LagraKod::SetAttributeData(int definition, ObjectType type, const QByteArray& data) {
    if (data.isEmpty())
        return removeRecord(type);
    const AttributeDefinition* d = find(definition);
    const qsizetype length = std::min<qsizetype>({d ? d->recordLength : dataLength, data.size(), dataLength});
    if (TAttriRec* record = changeRecord(type))
        std::copy_n(data.begin(), length, record->data.begin());
}

AttributeStyle LagraKod::GetAttributeStyle(ObjectType type) {
    const TAttriRec* record = recordOf(type);
    return record ? record->style : AttributeStyle{};
}

void LagraKod::SetAttributeStyle(ObjectType type, const AttributeStyle& style) {
    const Lagra::SameKeysScope keys;
    if (TAttriRec* record = changeRecord(type, type == ObjectType::Text || type == ObjectType::Symbol))
        record->style = style;
}

Node LagraKod::GetAttributePoint(ObjectType type) {
    const TAttriRec* record = recordOf(type);
    return record ? record->anchor : Node();
}

void LagraKod::SetAttributePoint(ObjectType type, Node point) {
    const Lagra::SameKeysScope keys;
    const Area* area = Lagra::CurrentArea();
    if (type == ObjectType::Area && point.x == ownPlace && area && !area->rings.empty() &&
        !area->rings.front().nodes.empty())
        point = area->rings.front().nodes.front();
    else if (type == ObjectType::Point)
        point = LagraPun::GetPoint().at;
    else if (type == ObjectType::Line)
        point =
            Lagra::CurrentLine() && !Lagra::CurrentLine()->nodes.empty() ? Lagra::CurrentLine()->nodes.front() : Node();
    else if (type != ObjectType::Area)
        point = {0, 0};
    if (TAttriRec* record = changeRecord(type, type == ObjectType::Text || type == ObjectType::Symbol))
        record->anchor = point;
}

void LagraKod::SetAreaAttributeData(const QByteArray& data) {
    if (!RivData::map().program.attributes)
        return;
    if (data.isEmpty() || data[0] == '\0')
        return removeRecord(ObjectType::Area);
    if (TAttriRec* record = changeRecord(ObjectType::Area)) {
        record->setBytes(data);
        record->flag = 0;
    }
}

void LagraKod::SetAreaAttributeStyle(const AttributeStyle& style, Node anchor) {
    if (TAttriRec* record = changeRecord(ObjectType::Area, false)) {
        record->style = style;
        record->anchor = anchor;
    }
}

static QString textOf(const TAttriRec* record, ObjectType type, int code, int display) {
    int definition = LagraKod::DefinitionOfCode(type, code);
    if (!record || !LagraKod::HasAttributeDefs() || definition == noDefinition)
        return {};
    const QByteArray data = dataOf(*record, definition);
    return data.isEmpty() || !find(definition) ? QString() : LagraKod::DisplayText(*find(definition), display, data);
}

QString LagraKod::AttributeText(ObjectType type, int code) {
    return textOf(recordOf(type), type, code, 1);
}

QString LagraKod::AttributeShortText(ObjectType type, int code) {
    return textOf(recordOf(type), type, code, 0);
}

std::optional<LagraKod::Label> LagraKod::LabelOf(const AttributeRecords& records, ObjectType type, int code) {
    if (records.empty())
        return {};
    const QString text = textOf(&records.front(), type, code, 1);
    return text.isEmpty() ? std::nullopt : std::optional(Label{text, records.front().style, records.front().anchor});
}

AttributeStyle LagraKod::GetDefaultStyle(int definition) {
    const AttributeDefinition* d = find(definition);
    return d ? AttributeStyle{d->flags, d->height} : AttributeStyle{};
}

bool LagraKod::AttributeDataStartsWith(ObjectType type, int code, QByteArrayView text) {
    const TAttriRec* record = recordOf(type);
    const AttributeDefinition* d = find(DefinitionOfCode(type, code));
    return record && d && text.size() >= d->keyLength &&
           record->bytes().first(std::min(d->keyLength, dataLength)) == text.first(std::min(d->keyLength, dataLength));
}

QByteArray LagraKod::GetAttributeKey() {
    const TAttriRec* record = RivData::map().program.attributes ? recordOf(ObjectType::Area) : nullptr;
    return record && record->data[0] ? record->bytes().toByteArray() : QByteArray();
}

std::optional<int> LagraKod::FindAttributeKey(QByteArrayView key) {
    const auto found = RivData::map().program.attributes ? Lagra::AreasWithKey(key) : std::vector<Lagra::KeyedArea>();
    if (found.empty())
        return {};
    Lagra::SelectCode(Lagra::Areas, found.front().code);
    Lagra::SetCurrentArea(found.front().area);
    return found.front().code;
}

std::optional<int> LagraKod::FindNearestAnchor(Node at, bool anyStyle) {
    std::optional<int> found;
    Ref<Area> nearest;
    quint32 best = std::numeric_limits<quint32>::max();
    for (int code = 1; code < Codes::of(ObjectType::Area); ++code) {
        const auto areas = mapStore().areas(code);
        for (auto area = areas.begin(); area != areas.end(); ++area) {
            const TAttriRec* record = area->attributes.empty() ? nullptr : &area->attributes.front();
            if (record && record->data[0] && (anyStyle || record->style[0] == 2) &&
                RivMath::KeepIfNearer(record->anchor, at, best)) {
                found = code;
                nearest = area.ref();
            }
        }
    }
    if (found)
        Lagra::SelectCode(Lagra::Areas, *found);
    Lagra::SetCurrentArea(nearest);
    return found;
}

// ---- data ----

QString LagraKod::DisplayText(const AttributeDefinition& definition, int display, const QByteArray& data) {
    const TRivAttriShowFData& show = definition.display[display];
    std::array<FormatArg, 12> values; // more than a label can hold
    for (std::size_t i = 0; i < std::min(values.size(), show.references.size()); ++i) {
        const auto& reference = show.references[i];
        values[i] = valueOf(reference.type, bytesAt(data, reference.start, reference.length));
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
    return FormatPrintf(format, {valueOf(field.type(), bytesAt(data, field.start, field.length))});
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

// ---- conversion ----

bool LagraKod::LoadConversion(int block, int number) {
    AttributeState& s = state();
    const auto definition =
        std::find_if(s.definitions.begin(), s.definitions.end(), [&](const auto& d) { return d.block == block; });
    if (definition == s.definitions.end())
        return false;
    s.definition = int(definition - s.definitions.begin());
    s.fields = readFields(definition->firstField);
    s.items.clear();
    s.codeItem = -1;
    s.pending = {};
    s.pending.style = {definition->flags, definition->height};
    SetConversionFilter({});

    const QString prefix = QStringLiteral("CONV%1F:").arg(number);
    for (int line = definition->firstField + int(s.fields.size());
         line < s.lines.size() && s.lines[line].startsWith(u"CONV"); ++line) {
        if (!s.lines[line].startsWith(prefix))
            continue;
        const QStringList parts = items(s.lines[line].sliced(prefix.size()));
        ConversionItem item;
        item.target = parts[0].left(25);
        item.kind = kindOf(parts.value(1));
        item.source = parts.value(2).left(25);
        if (!readTypeAndSize(parts.sliced(std::min<qsizetype>(3, parts.size())), item))
            return false;
        if (item.kind == ConversionItem::Name)
            s.codeItem = int(s.items.size());
        if (item.kind == ConversionItem::Attribute) {
            QString source = item.source;
            item.twoDecimals = source.contains(u'.');
            source.remove(u'.');
            if (source.startsWith(u'D')) {
                s.codeItem = int(s.items.size());
                if (source.size() > 1 && source[1].isDigit())
                    source.remove(0, 1);
            }
            try {
                if (source.contains(u'-')) {
                    const Span span = readSpan(source);
                    item.start = span.start;
                    item.length = span.length;
                } else if (const auto field = Numbers::parseInt(source)) {
                    if (*field < 1 || *field > qint64(s.fields.size()))
                        return false;
                    item.field = int(*field);
                }
            } catch (const BadBlock&) {
                return false;
            }
        }
        s.items.push_back(item);
    }
    return true;
}

int LagraKod::AddDataConversions(int position, QStringList& lines) {
    auto& all = state().items;
    int added = 0;
    while (!lines.isEmpty()) {
        const QString line = lines.takeFirst();
        if (line.startsWith(u"DATA:"))
            break;
        const QStringList parts = items(line);
        ConversionItem item;
        item.target = parts[0].left(25);
        item.kind = ConversionItem::Outside;
        item.source = parts.value(1).left(25);
        if (readTypeAndSize(parts.sliced(std::min<qsizetype>(2, parts.size())), item)) {
            const auto at = std::clamp<qsizetype>(position + added, 0, qsizetype(all.size()));
            all.insert(all.begin() + at, item);
            state().codeItem += state().codeItem >= int(at);
            ++added;
        }
    }
    return added;
}

bool LagraKod::SetConversionFilter(const QString& text) {
    AttributeState& s = state();
    s.filter = {};
    s.filterField = 0;
    s.filterValue.clear();
    if (text.trimmed().isEmpty())
        return true;
    const auto equals = text.indexOf(u'=');
    if (equals < 1)
        return false;
    const QString where = text.left(equals).trimmed(), value = text.sliced(equals + 1);
    if (!where.contains(u'-')) {
        const int field = Numbers::parseIntOr(where, 0);
        if (field < 1 || field > int(s.fields.size()))
            return false;
        s.filterField = field;
        s.filterValue = value.trimmed();
        return true;
    }
    const int first = Numbers::parseIntOr(where.section(u'-', 0, 0), 0),
              last = std::min(Numbers::parseIntOr(where.section(u'-', 1), 0), dataLength);
    if (first < 1 || last < first || value.size() != last - first + 1)
        return false;
    s.filter = {first, last - first + 1};
    s.filterValue = value;
    return true;
}

int LagraKod::ConversionIndex() {
    return state().codeItem;
}

std::optional<ConversionItem> LagraKod::GetConversionData(int index) {
    const auto& all = state().items;
    if (index < 0 || index >= int(all.size()))
        return {};
    return all[index];
}

bool LagraKod::SetConversionValue(int index, const QString& text) {
    const auto found = GetConversionData(index);
    if (!found)
        return false;
    AttributeState& s = state();
    const ConversionItem& item = *found;
    if (item.kind == ConversionItem::Style) {
        const QByteArray style = Text::encode(text).left(5);
        std::fill(s.pending.style.begin() + 2, s.pending.style.end(), quint8(0));
        std::copy(style.begin(), style.end(), s.pending.style.begin() + 2);
        return true;
    }
    if (item.kind != ConversionItem::Attribute || (item.field == 0 && item.length == 0))
        return false;
    if (item.field == 0) {
        // The bytes as they stand: a key's leading blanks belong to it.
        const int end = item.start - 1 + item.length;
        if (s.pending.data.size() < end)
            s.pending.data.resize(end, '\0');
        s.pending.data.replace(item.start - 1, item.length, Text::encode(text).leftJustified(item.length, ' ', true));
        return true;
    }
    const TRivAttriEditFData& field = s.fields[item.field - 1];
    QString value = text;
    if (const auto point = text.indexOf(u'.'); item.twoDecimals && point >= 0) {
        // The decimals have fields of their own, of two bytes each, behind this one.
        value = text.left(point);
        const QByteArray decimals = Text::encode(text.sliced(point + 1));
        for (int i = 0; i < 2 && i < decimals.size(); ++i) {
            const int at = field.start + field.length + 1 + 2 * i; // from 1
            if (at > dataLength)
                break;
            if (s.pending.data.size() < at)
                s.pending.data.resize(at, '\0');
            s.pending.data[at - 1] = decimals[i];
        }
    }
    PutFieldValue(field, s.pending.data, value);
    return true;
}

void LagraKod::ComposePendingData() {
    AttributeState& s = state();
    const AttributeDefinition* d = find(s.definition);
    s.pending.data = QByteArray(d ? std::min(d->recordLength, dataLength) : 0, '\0');
}

void LagraKod::SetPendingPoint(Node point) {
    state().pending.point = point;
}

void LagraKod::ApplyPendingAttributes(ObjectType type) {
    const AttributeState& s = state();
    const bool empty = std::all_of(s.pending.data.begin(), s.pending.data.end(), [](char c) { return c == '\0'; });
    SetAttributeData(s.definition, type, empty ? QByteArray() : s.pending.data);
    if (empty)
        return;
    SetAttributeStyle(type, s.pending.style);
    SetAttributePoint(type, s.pending.point);
}

std::optional<LagraKod::ConversionValue> LagraKod::FirstConversionItem() {
    state().nextItem = 0;
    return NextConversionItem();
}

std::optional<LagraKod::ConversionValue> LagraKod::NextConversionItem() {
    AttributeState& s = state();
    if (s.nextItem >= s.items.size())
        return {};
    const ConversionItem& item = s.items[s.nextItem++];
    const QByteArray& data = s.pending.data;
    ConversionValue value{item, {}, item.type, 0};
    if (item.kind == ConversionItem::Style) {
        const auto& style = s.pending.style;
        value.text = textOf(QByteArray(reinterpret_cast<const char*>(style.data()) + 2, 5));
        value.type = 'S';
        value.length = 5;
    } else if (item.kind == ConversionItem::Attribute && item.field > 0) {
        const TRivAttriEditFData& field = s.fields[item.field - 1];
        value.text = FormatFieldValue(field, data);
        value.type = field.type();
        value.length = field.length;
        if (item.twoDecimals) {
            const int after = field.start + field.length;
            const QByteArray decimals =
                bytesAt(data, after + 1, 1).toByteArray() + bytesAt(data, after + 3, 1).toByteArray();
            if (decimals.size() == 2 && !decimals.contains('\0') && decimals != "00")
                value.text = value.text.trimmed() + u'.' + Text::decode(decimals);
        }
    } else if (item.kind == ConversionItem::Attribute && item.length > 0) {
        value.text = Text::decodeField(bytesAt(data, item.start, item.length)); // a key's blanks belong to it
        if (value.text.trimmed().isEmpty())
            value.text.clear();
        value.type = 's';
        value.length = item.length;
    }
    if (value.text.isEmpty())
        value.text = QStringLiteral(" ");
    return value;
}

// ---- key walk ----

int LagraKod::StartKeySearch(ObjectType type) {
    AttributeState& s = state();
    s.walk = {};
    s.walk.type = type;
    const AttributeDefinition* d = find(s.definition);
    if (!d || int(type) >= Codes::types)
        return -1;
    for (int code = 0; code < Codes::of(type); ++code)
        if (s.codes[int(type)][code] == s.definition || (s.database && type == ObjectType::Point))
            walkObjects(type, code, s.walk, d->keyLength);
    // Of the objects that share a key those with a shown label come first.
    std::stable_sort(s.walk.entries.begin(), s.walk.entries.end(), [](const auto& a, const auto& b) {
        return a.key != b.key ? a.key < b.key : (a.style[0] < 32 && b.style[0] >= 32);
    });
    return takeEntry();
}

int LagraKod::NextKey() {
    KeyWalk& walk = state().walk;
    const QByteArray key = CurrentKey();
    while (walk.at < walk.entries.size() && walk.entries[walk.at].key == key)
        ++walk.at;
    return takeEntry();
}

int LagraKod::FindNextSameKey() {
    KeyWalk& walk = state().walk;
    if (walk.at + 1 >= walk.entries.size() || walk.entries[walk.at + 1].key != walk.entries[walk.at].key)
        return -1;
    ++walk.at;
    return takeEntry();
}

int LagraKod::CountSameKey() {
    const auto& entries = state().walk.entries; // equal keys stand side by side
    const QByteArray key = CurrentKey();
    int count = 0;
    const auto before = [](const KeyWalk::Entry& entry, const QByteArray& k) { return entry.key < k; };
    for (auto entry = std::lower_bound(entries.begin(), entries.end(), key, before);
         !key.isEmpty() && entry != entries.end() && entry->key == key; ++entry) {
        const Area* area = mapStore().areaSlots().find(entry->area);
        count += area ? int(area->rings.size()) : 1;
    }
    return count;
}

QByteArray LagraKod::CurrentKey() {
    const KeyWalk& walk = state().walk;
    return walk.at < walk.entries.size() ? walk.entries[walk.at].key : QByteArray();
}
