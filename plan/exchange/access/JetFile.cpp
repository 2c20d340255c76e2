#include "plan/exchange/access/JetFile.h"

#include "platform/base/Files.h"

#include <QtEndian>
#include <algorithm>

// The documentation of mdbtools describes the format. Numbers are little-endian, a page has 4096 bytes, and a row is
// found by its page's number times 256 and its own. Page 0 is the head, page 1 tells which pages are free, and 2 to 5
// define the system's tables.
namespace {

constexpr qsizetype pageSize = 4096, pageHead = 14, longestRow = 4060, mostRows = 255;
constexpr quint32 noteOwner = 0x4c41564c;                                   // "LVAL"
constexpr qint32 mark = 1625;                                               // before each part of a definition
constexpr quint32 objects = 2, permissions = 3, queries = 4, relations = 5; // definitions of the system's tables
constexpr quint32 root = 0x0f000000, tableFolder = root + 1, databaseFolder = root + 2, relationFolder = root + 3;

bool isFixed(JetFile::Type type) {
    return type < JetFile::Binary;
}
bool isNote(JetFile::Type type) {
    return type == JetFile::Ole || type == JetFile::Memo;
}

int bytesOf(const JetFile::Column& column) {
    switch (column.type) {
    case JetFile::Logical:
    case JetFile::Byte:
        return 1;
    case JetFile::Integer:
        return 2;
    case JetFile::Long:
        return 4;
    case JetFile::Text:
        return 2 * column.width;
    case JetFile::Binary:
        return column.width;
    case JetFile::Ole:
    case JetFile::Memo:
        return 0;
    default:
        return 8;
    }
}

template <class T> void set(QByteArray& page, qsizetype at, T value) {
    qToLittleEndian(value, page.data() + at);
}
template <class T> T get(const QByteArray& page, qsizetype at) {
    return qFromLittleEndian<T>(page.data() + at);
}
void setBit(QByteArray& page, qsizetype start, qsizetype bit) {
    page[start + bit / 8] = char(page[start + bit / 8] | 1 << bit % 8);
}

QByteArray utf16(const QString& text) {
    return {reinterpret_cast<const char*>(text.utf16()), 2 * text.size()};
}

double daysOf(const QDateTime& time) { // since 30 December 1899
    return double(QDate(1899, 12, 30).daysTo(time.date())) + time.time().msecsSinceStartOfDay() / 86400000.0;
}

void putFixed(ByteWriter& row, JetFile::Type type, const QVariant& value) {
    switch (type) {
    case JetFile::Logical:
        return; // told by a bit at the row's end
    case JetFile::Byte:
        return row.u8(value.toInt());
    case JetFile::Integer:
        return row.i16(value.toInt());
    case JetFile::Long:
        return row.i32(value.toLongLong());
    case JetFile::Currency: {
        const qint64 parts = qRound64(value.toDouble() * 10000);
        return row.i32(parts), row.i32(parts >> 32);
    }
    case JetFile::Date:
        return row.f64(value.isNull() ? 0 : daysOf(value.toDateTime()));
    default:
        return row.f64(value.toDouble());
    }
}

// RC4 with the key that all such files have.
void hide(char* bytes, int count) {
    static constexpr quint8 key[] = {0xc7, 0xda, 0x39, 0x6b};
    std::array<quint8, 256> state;
    for (size_t i = 0; i < 256; ++i)
        state[i] = quint8(i);
    quint8 j = 0;
    for (size_t i = 0; i < 256; ++i) {
        j = quint8(j + state[i] + key[i % 4]);
        std::swap(state[i], state[j]);
    }
    j = 0;
    for (quint8 i = 1; count-- > 0; ++i, ++bytes) {
        j = quint8(j + state[i]);
        std::swap(state[i], state[j]);
        *bytes = char(*bytes ^ state[quint8(state[i] + state[j])]);
    }
}

QByteArray head(const QDateTime& now) {
    QByteArray page(pageSize, '\0');
    static constexpr char start[] = "\0\1\0\0Standard Jet DB\0\1";
    page.replace(0, sizeof(start), QByteArray(start, sizeof(start)));
    for (quint32 row = 0; row < 2; ++row)
        set(page, 0x18 + 4 * row, 0x100 + row);
    for (quint32 table = objects; table <= relations; ++table)
        set(page, 0x18 + 4 * table, table);
    set<quint16>(page, 0x3c, 1252);
    const double days = daysOf(now);
    for (int at = 0x42; at < 0x6a; at += 4) // where a password would stand, hidden by the date
        set(page, at, quint32(days));
    set<quint32>(page, 0x6e, 1033); // texts sort by the order "General"
    set(page, 0x72, days);
    hide(page.data() + 0x18, 128);
    return page;
}

// Bytes that sort as the texts do: the letters' weights, then their accents.
QByteArray sortKey(const QString& text) {
    static constexpr quint8 letters[] = {74, 76,  77,  79,  81,  83,  85,  87,  89,  91,  92,  94,  96,
                                         98, 100, 102, 104, 105, 107, 109, 111, 113, 115, 117, 118, 120};
    static const std::map<char16_t, char> accents{{u'\u0301', 14}, {u'\u0300', 15}, {u'\u0302', 18},
                                                  {u'\u0308', 19}, {u'\u0303', 25}, {u'\u030a', 26}};
    constexpr char blank = 7, noAccent = 2;
    QByteArray weights, marks;
    for (const QChar c : text.normalized(QString::NormalizationForm_D).toUpper()) {
        if (const auto accent = accents.find(c.unicode()); accent != accents.end())
            marks = marks.leftJustified(weights.size() - 1, noAccent) + accent->second;
        else if (c >= u'A' && c <= u'Z')
            weights += char(letters[c.unicode() - u'A']);
        else
            weights += c >= u'0' && c <= u'9' ? char(54 + 2 * (c.unicode() - u'0')) : blank;
    }
    return weights + '\1' + marks + '\0';
}

QByteArray sortKey(const QVariant& value, JetFile::Type type) {
    if (type == JetFile::Text)
        return '\x7f' + sortKey(value.toString());
    QByteArray number(4, '\0');
    qToBigEndian(value.toUInt() ^ 0x80000000u, number.data());
    return '\x7f' + number;
}

void putName(ByteWriter& definition, const QString& name) {
    const QByteArray text = utf16(name);
    definition.u16(int(text.size()));
    definition.bytes(text);
}

} // namespace

JetFile::JetFile() : now_(QDateTime::currentDateTime()) {
    pages_.push_back(head(now_));
    storePages({}); // no page is free
    storePages({});
    addSystemTables();
}

bool JetFile::isName(const QString& name) {
    return !name.isEmpty() && name.size() <= longestName && !name.startsWith(u' ') &&
           std::none_of(name.begin(), name.end(),
                        [](QChar c) { return c < u' ' || QStringView(u".!`[]").contains(c); });
}

void JetFile::addSystemTables() {
    const auto add = [&](const std::vector<Column>& columns, const std::vector<Index>& indexes) {
        const quint32 page = newPage(2);
        tables_.push_back({page, columns, indexes, {page}});
    };
    add({{"Id", Long},
         {"ParentId", Long},
         {"Name", Text},
         {"Type", Integer},
         {"DateCreate", Date},
         {"DateUpdate", Date},
         {"Owner", Binary},
         {"Flags", Long},
         {"Database", Memo},
         {"Connect", Memo},
         {"ForeignName", Text},
         {"RmtInfoShort", Binary},
         {"RmtInfoLong", Ole},
         {"Lv", Ole},
         {"LvProp", Ole},
         {"LvModule", Ole},
         {"LvExtra", Ole}},
        {{"ParentIdName", {1, 2}, true}, {"Id", {0}, true}});
    add({{"ACM", Long}, {"FInheritable", Logical}, {"ObjectId", Long}, {"SID", Binary}}, {{"ObjectId", {2}}});
    add({{"Attribute", Byte},
         {"Expression", Memo},
         {"Flag", Integer},
         {"LvExtra", Ole},
         {"Name1", Text},
         {"Name2", Text},
         {"ObjectId", Long},
         {"Order", Binary}},
        {{"ObjectIdAttribute", {6, 0, 7}}});
    add({{"ccolumn", Long},
         {"grbit", Long},
         {"icolumn", Long},
         {"szColumn", Text},
         {"szObject", Text},
         {"szReferencedColumn", Text},
         {"szReferencedObject", Text},
         {"szRelationship", Text}},
        {{"szObject", {4}}, {"szReferencedObject", {6}}, {"szRelationship", {7}}});

    constexpr int folder = 3, database = 2, table = 1;
    constexpr qint32 ofSystem = std::numeric_limits<qint32>::min();
    addObject(tableFolder, root, QStringLiteral("Tables"), folder, ofSystem);
    addObject(databaseFolder, root, QStringLiteral("Databases"), folder, ofSystem);
    addObject(relationFolder, root, QStringLiteral("Relationships"), folder, ofSystem);
    addObject(0x10000000, databaseFolder, QStringLiteral("MSysDb"), database, ofSystem);
    addObject(objects, tableFolder, QStringLiteral("MSysObjects"), table, ofSystem);
    addObject(permissions, tableFolder, QStringLiteral("MSysACEs"), table, ofSystem);
    addObject(queries, tableFolder, QStringLiteral("MSysQueries"), table, ofSystem);
    addObject(relations, tableFolder, QStringLiteral("MSysRelationships"), table, ofSystem);
}

// Everybody may do everything with it.
void JetFile::addObject(quint32 id, quint32 parent, const QString& name, int type, qint32 flags) {
    const QVariant none;
    addRow(tables_[0], {id, parent, name, type, now_, now_, QByteArray("\xcf\x5f"), flags, none, none, none, none, none,
                        none, none, none, none});
    addRow(tables_[1], {0xfffff, false, id, QByteArray("\xa6\x33")});
}

void JetFile::addTable(const QString& name, const std::vector<Column>& columns) {
    if (!isName(name) || columns.empty() || columns.size() > mostColumns)
        throw JetError(
            QStringLiteral("Access kan inte ha tabellen \"%1\" med %2 kolumner.").arg(name).arg(columns.size()));
    const quint32 page = newPage(2);
    tables_.push_back({page, columns, {}, {page}});
    addObject(page, tableFolder, name, 1, 0);
}

void JetFile::addRow(const std::vector<QVariant>& values) {
    addRow(tables_.back(), values);
}

// How many columns, the fixed ones, the others, where each of these ends and begins from the last to the first, their
// number, and a bit for each column that has a value.
void JetFile::addRow(Table& table, const std::vector<QVariant>& values) {
    const size_t count = table.columns.size();
    ByteWriter row;
    row.u16(int(count));
    for (size_t i = 0; i < count; ++i)
        if (isFixed(table.columns[i].type))
            putFixed(row, table.columns[i].type, values[i]);
    std::vector<qsizetype> starts;
    for (size_t i = 0; i < count; ++i) {
        const Type type = table.columns[i].type;
        if (isFixed(type))
            continue;
        starts.push_back(row.data().size());
        if (values[i].isNull())
            continue;
        const QByteArray bytes = type == Binary || type == Ole ? values[i].toByteArray() : utf16(values[i].toString());
        row.bytes(isNote(type) ? storeNote(table.notes.try_emplace(i, Rows{noteOwner}).first->second, bytes) : bytes);
    }
    if (!starts.empty()) {
        row.u16(int(row.data().size()));
        for (auto start = starts.rbegin(); start != starts.rend(); ++start)
            row.u16(int(*start));
        row.u16(int(starts.size()));
    }
    QByteArray there(qsizetype(count + 7) / 8, '\0');
    for (size_t i = 0; i < count; ++i)
        if (table.columns[i].type == Logical ? values[i].toBool() : !values[i].isNull())
            setBit(there, 0, qsizetype(i));
    row.bytes(there);
    if (row.data().size() > longestRow)
        throw JetError(QStringLiteral("En rad är längre än vad Access tar emot."));
    const quint32 at = store(table.rows, row.data());
    ++table.count;
    for (Index& index : table.indexes) {
        QByteArray key;
        for (const size_t column : index.columns)
            key += sortKey(values[column], table.columns[column].type);
        index.entries.emplace_back(key, at);
    }
}

quint32 JetFile::newPage(quint8 type) {
    if (pages_.size() >= (size_t(2) << 30) / pageSize)
        throw JetError(QStringLiteral("En databas i Access kan inte bli större än 2 GB."));
    pages_.push_back(QByteArray(pageSize, '\0'));
    pages_.back()[0] = char(type);
    pages_.back()[1] = 1;
    return quint32(pages_.size() - 1);
}

// Rows fill a page from its end, their places from its start. The number of the row's page and its own.
quint32 JetFile::store(Rows& rows, QByteArrayView row) {
    const auto fits = [&](const QByteArray& page) {
        return get<quint16>(page, 2) >= row.size() + 2 && get<quint16>(page, 12) < mostRows;
    };
    if (rows.pages.empty() || !fits(pages_[rows.pages.back()])) {
        rows.pages.push_back(newPage(1));
        set(pages_.back(), 2, quint16(pageSize - pageHead));
        set(pages_.back(), 4, rows.owner);
    }
    QByteArray& page = pages_[rows.pages.back()];
    const quint16 number = get<quint16>(page, 12), left = get<quint16>(page, 2);
    const qsizetype end = number ? get<quint16>(page, pageHead + 2 * (number - 1)) : pageSize, at = end - row.size();
    memcpy(page.data() + at, row.data(), size_t(row.size()));
    set(page, pageHead + 2 * number, quint16(at));
    set(page, 12, quint16(number + 1));
    set(page, 2, quint16(left - row.size() - 2));
    return rows.pages.back() << 8 | number;
}

// What stands in the row for a long text. A short one follows at once, others lie in rows of their own, each of which
// begins with the place of the next.
QByteArray JetFile::storeNote(Rows& notes, const QByteArray& text) {
    constexpr qsizetype longestInRow = 64, part = longestRow - 4;
    ByteWriter head;
    if (text.size() <= longestInRow) {
        head.i32(qint64(text.size()) | 0x80000000);
        head.zeros(8);
        head.bytes(text);
        return head.data();
    }
    quint32 next = 0;
    for (qsizetype start = (text.size() - 1) / part * part; start >= 0; start -= part) {
        ByteWriter row;
        row.i32(next);
        row.bytes(QByteArrayView(text).sliced(start, std::min(part, text.size() - start)));
        next = store(notes, row.data());
    }
    head.i32(text.size());
    head.i32(next);
    head.zeros(4);
    return head.data();
}

// The row that tells a set of pages, in ascending order: a bit for each, here or, when they lie far apart, in pages of
// bits.
quint32 JetFile::storePages(const std::vector<quint32>& pages) {
    constexpr quint32 here = 512, perPage = 8 * (pageSize - 4);
    QByteArray map(69, '\0');
    if (pages.empty() || pages.back() - pages.front() < here) {
        for (const quint32 page : pages)
            setBit(map, 5, page - pages.front());
        set(map, 1, pages.empty() ? 0 : pages.front());
        return store(maps_, map);
    }
    map[0] = 1;
    for (const quint32 page : pages) {
        const qsizetype place = 1 + 4 * (page / perPage);
        if (!get<quint32>(map, place))
            set(map, place, newPage(5));
        setBit(pages_[get<quint32>(map, place)], 4, page % perPage);
    }
    return store(maps_, map);
}

// One page with the keys in order. A bit for each byte tells where an entry ends.
quint32 JetFile::storeIndex(quint32 table, Index& index) {
    constexpr qsizetype ends = 27, first = 0x1e0;
    std::ranges::sort(index.entries);
    const quint32 number = newPage(4);
    QByteArray& page = pages_.back();
    set(page, 4, table);
    qsizetype size = 0;
    for (const auto& [key, row] : index.entries) {
        if (first + size + key.size() + 4 > pageSize)
            throw JetError(QStringLiteral("För många tabeller."));
        memcpy(page.data() + first + size, key.data(), size_t(key.size()));
        qToBigEndian(row, page.data() + first + size + key.size());
        size += key.size() + 4;
        setBit(page, ends, size);
    }
    set(page, 2, quint16(pageSize - first - size));
    return number;
}

void JetFile::storeDefinition(Table& table) {
    const int columns = int(table.columns.size()), indexes = int(table.indexes.size());
    ByteWriter all;
    all.zeros(4); // its length, below
    all.i32(mark);
    all.i32(table.count);
    all.i32(0);
    all.i32(1);
    all.zeros(12);
    all.u8(table.page <= relations ? 'S' : 'N');
    all.u16(columns);
    all.u16(int(std::ranges::count_if(table.columns, [](const Column& c) { return !isFixed(c.type); })));
    all.u16(columns);
    all.i32(indexes);
    all.i32(indexes);
    all.i32(storePages(table.rows.pages));
    all.i32(storePages({})); // pages with room for more: none
    for (const Index& index : table.indexes) {
        all.i32(0);
        all.i32(qint64(index.entries.size()));
        all.i32(0);
    }

    int fixedBytes = 0, variable = 0;
    for (int i = 0; i < columns; ++i) {
        const Column& column = table.columns[size_t(i)];
        const bool fixed = isFixed(column.type), text = column.type == Text || column.type == Memo;
        all.u8(column.type);
        all.i32(mark);
        all.u16(i);
        all.u16(variable);
        all.u16(i);
        all.i32(text ? 1033 : 0);
        all.u8(fixed ? 3 : 2); // may be null
        all.zeros(5);
        all.u16(fixed ? fixedBytes : 0);
        all.u16(bytesOf(column));
        fixedBytes += fixed && column.type != Logical ? bytesOf(column) : 0;
        variable += !fixed;
    }
    for (const Column& column : table.columns)
        putName(all, column.name);

    for (Index& index : table.indexes) {
        all.i32(mark);
        for (size_t i = 0; i < 10; ++i) {
            all.u16(i < index.columns.size() ? int(index.columns[i]) : 0xffff);
            all.u8(i < index.columns.size());
        }
        const quint32 page = storeIndex(table.page, index);
        all.i32(storePages({page}));
        all.i32(page);
        all.u8(index.unique);
        all.zeros(9);
    }
    for (int i = 0; i < indexes; ++i) {
        all.i32(mark);
        all.i32(i);
        all.i32(i);
        all.u8(0);
        all.i32(-1); // no relation to another table
        all.zeros(11);
    }
    for (const Index& index : table.indexes)
        putName(all, index.name);
    for (int i = 0; i < columns; ++i)
        if (isNote(table.columns[size_t(i)].type)) {
            all.u16(i);
            all.i32(storePages(table.notes.try_emplace(size_t(i), Rows{noteOwner}).first->second.pages));
            all.i32(storePages({}));
        }
    all.u16(0xffff);
    set(all.data(), 0, quint32(all.data().size()));

    constexpr qsizetype start = 8, room = pageSize - start;
    quint32 page = table.page;
    for (qsizetype at = 0; at < all.data().size(); at += room) {
        const QByteArray part = all.data().mid(at, room);
        pages_[page].replace(start, part.size(), part);
        set(pages_[page], 2, quint16(room - part.size()));
        if (at + room < all.data().size()) {
            const quint32 next = newPage(2);
            set(pages_[page], 4, next);
            page = next;
        }
    }
}

bool JetFile::save(const QString& path, QString* error) {
    for (Table& table : tables_)
        storeDefinition(table);
    Files::AtomicWriter file(path);
    for (const QByteArray& page : pages_)
        file.write(page);
    const bool saved = file.commit();
    if (!saved && error)
        *error = file.error();
    return saved;
}
