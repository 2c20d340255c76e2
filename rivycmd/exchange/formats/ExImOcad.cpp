// OCAD maps: objects with symbol numbers, found through a chain of index blocks of 256. Places are hundredths of a
// paper millimetre from the map's offset, shifted left by eight bits that hold flags: holes and curves.
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QSet>

namespace {

constexpr int fileMark = 0x0CAD, unknownSymbol = 7000;
constexpr qint64 setupAt = 19272, setupSize = 1096, firstIndex = setupAt + setupSize;
constexpr int entries = 256, entrySize = 24, indexSize = 4 + entries * entrySize, headSize = 32;
enum Kind { PointKind = 1, LineKind, AreaKind, TextKind, FormattedTextKind };
constexpr double boxHeight = 1.47; // of a text, in heights of its letters

struct Item {
    qint32 x = 0, y = 0;
};
enum XFlag { FirstControl = 1, SecondControl = 2 };
constexpr int newHole = 2; // in y

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job)
        : job_(job), file_(path), mm_(job.ground(1)),
          offset_(std::nearbyint((job.extent.west + job.extent.east) / 2000) * 1000,
                  std::nearbyint((job.extent.south + job.extent.north) / 2000) * 1000) {
        ByteWriter head;
        head.u16(fileMark);
        head.u16(0);
        head.u16(6);
        head.u16(0);
        head.i32(0);
        head.i32(firstIndex);
        head.i32(setupAt);
        head.i32(setupSize);
        head.zeros(setupAt - head.data().size());
        head.zeros(24);
        head.f64(job.unitGround * 1000 / job.unitMm);
        head.f64(offset_.x);
        head.f64(offset_.y);
        head.zeros(firstIndex - head.data().size());
        file_.put(head.data());
        startIndex();
    }

    void write(const ExchangeObject& object) override {
        const int angle = int(std::nearbyint(Angles::degrees(Angles::gonOf(object)) * 10));
        switch (object.type) {
        case ObjectType::Line:
            for (const auto& part : object.parts)
                line(object, part);
            return;
        case ObjectType::Area:
            return area(object);
        case ObjectType::Point:
            return put(PointKind, object, angle, {item(object.parts[0][0])});
        case ObjectType::Text:
        case ObjectType::Symbol:
            return text(object, angle);
        }
    }

    void finish() override {
        writeIndex(0);
        ExchangeFile::finish({&file_});
    }
    QString leftOut() const override { return leftOut_; }

private:
    static constexpr std::size_t mostItems = (32767 - headSize) / 8; // the length is a word

    Item item(PointD at, int flags = 0) const {
        const auto value = [&](double metres) { return qint32(Numbers::toInt32(metres / mm_ * 100) * 256LL); };
        return {value(at.x - offset_.x), value(at.y - offset_.y) | flags};
    }
    static int symbolOf(QString name) {
        if (const qsizetype at = name.indexOf(u'?'); at >= 0)
            name[at] = u'0';
        if (const qsizetype at = name.indexOf(u'*'); at >= 0)
            name[at] = u'0';
        const auto number = Numbers::parseInt(name);
        return number && *number >= -32768 && *number <= 32767 ? int(*number) : unknownSymbol;
    }

    void line(const ExchangeObject& object, const ExchangeObject::Part& part) {
        for (std::size_t from = 0; from + 1 < part.size(); from += mostItems - 1) {
            std::vector<Item> items;
            for (std::size_t i = from; i < std::min(part.size(), from + mostItems); ++i)
                items.push_back(item(part[i]));
            put(LineKind, object, 0, items);
        }
    }

    // Each ring without its last place, which repeats the first.
    void area(const ExchangeObject& object) {
        for (std::size_t i = 0; i < object.outer.size(); ++i) {
            const std::size_t end =
                i + 1 < object.outer.size() ? std::size_t(object.outer[i + 1]) : object.parts.size();
            std::vector<Item> items;
            for (std::size_t ring = std::size_t(object.outer[i]); ring < end; ++ring)
                for (std::size_t n = 0; n + 1 < object.parts[ring].size(); ++n)
                    items.push_back(item(object.parts[ring][n], n == 0 && !items.empty() ? newHole : 0));
            if (items.size() > mostItems) {
                leftOut_ = QStringLiteral("En yta med %1 koordinater får inte plats i en OCAD-fil (högst %2).")
                               .arg(items.size())
                               .arg(mostItems);
                continue;
            }
            put(AreaKind, object, 0, items);
        }
    }

    void text(const ExchangeObject& object, int angle) {
        QByteArray letters = Text::encode(oneLine(object.text));
        letters.resize((letters.size() / 8 + 1) * 8, '\0');
        std::vector<Item> texts(std::size_t(letters.size() / 8));
        memcpy(texts.data(), letters.data(), std::size_t(letters.size()));
        std::vector<Item> items;
        if (object.bend.size() > 1) {
            for (const PointD& at : object.bend)
                items.push_back(item(at));
            return put(LineKind, object, 0, items, texts);
        }
        const PointD at = object.parts[0][0];
        const double height = job_.ground(object.height) * boxHeight, width = job_.ground(object.width);
        const double turn = angle / 10.0 * std::numbers::pi / 180;
        items.push_back(item(at));
        for (const PointD corner : {PointD(0, -0.2 * height), PointD(width, -0.2 * height), PointD(width, 0.8 * height),
                                    PointD(0, 0.8 * height)})
            items.push_back(item(at + PointD(corner.x * std::cos(turn) - corner.y * std::sin(turn),
                                             corner.x * std::sin(turn) + corner.y * std::cos(turn))));
        put(TextKind, object, angle, items, texts);
    }

    void put(int kind, const ExchangeObject& object, int angle, const std::vector<Item>& items,
             const std::vector<Item>& texts = {}) {
        if (items.empty())
            return;
        if (used_ == entries) {
            writeIndex(file_.position());
            startIndex();
        }
        const int symbol = symbolOf(object.name), length = int(headSize + 8 * (items.size() + texts.size()));
        Item least = items[0], greatest = items[0];
        for (const Item& one : items) {
            least = {std::min(least.x, one.x), std::min(least.y, one.y)};
            greatest = {std::max(greatest.x, one.x), std::max(greatest.y, one.y)};
        }
        for (const qint32 value : {least.x, least.y, greatest.x, greatest.y, qint32(file_.position())})
            index_.i32(value);
        index_.u16(length);
        index_.u16(symbol);
        ++used_;

        ByteWriter record;
        record.u16(symbol);
        record.u8(kind);
        record.u8(0);
        record.u16(int(items.size()));
        record.u16(int(texts.size()));
        record.u16(angle);
        record.zeros(headSize - record.data().size());
        for (const auto* list : {&items, &texts})
            record.bytes({reinterpret_cast<const char*>(list->data()), qsizetype(list->size() * sizeof(Item))});
        file_.put(record.data());
    }

    void startIndex() {
        indexAt_ = file_.position();
        index_ = {};
        used_ = 0;
        file_.put(QByteArray(indexSize, '\0'));
    }
    void writeIndex(qint64 next) {
        ByteWriter block;
        block.i32(next);
        block.bytes(index_.data());
        file_.patch(indexAt_, block.data());
    }

    const ExportJob& job_;
    ExchangeFile file_;
    const double mm_; // metres on the ground
    const PointD offset_;
    qint64 indexAt_ = 0;
    ByteWriter index_;
    int used_ = 0;
    QString leftOut_;
};

// ---- reading ----

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink) : file_(path), job_(job), sink_(sink) {}

    void read() {
        const QByteArray head = file_.Read(48).toByteArray();
        ByteReader values(head);
        if (values.u16() != fileMark)
            throw ExchangeError(QStringLiteral("Ej en Ocad fil"));
        values.skip(2);
        version_ = values.u16();
        if (version_ < 5 || version_ > 8)
            throw ExchangeError(QStringLiteral("Ej version 5,6,7 eller 8"));
        if (version_ == 5) {
            oldObjects();
        } else {
            values.seek(12);
            const quint32 index = values.u32(), setup = values.u32();
            setUp(setup);
            objects(index);
        }
        if (!error_.isEmpty())
            throw ExchangeError(error_ + QStringLiteral(". Allt har inte kommit med"));
    }

private:
    struct Place {
        PointD at;
        bool hole = false;
        int control = 0; // 1, 2: of a curve
    };

    void setUp(quint32 at) {
        constexpr qsizetype needed = 56; // scale, offset and angle
        file_.Seek(at);
        const QByteArray bytes = file_.Read(needed).toByteArray();
        ByteReader values(bytes);
        values.seek(24);
        const double scale = values.f64(), x = values.f64(), y = values.f64(), angle = values.f64();
        if (values.failed())
            return;
        factor_ = scale > 0 && std::isfinite(scale) ? scale / 100000 : factor_;
        if (std::isfinite(x) && std::isfinite(y))
            offset_ = {x, y};
        turn_ = std::isfinite(angle) ? angle : 0;
    }

    void objects(quint32 index) {
        QSet<quint32> seen; // a damaged chain may be a ring
        while (index != 0 && !seen.contains(index)) {
            seen.insert(index);
            file_.Seek(index);
            const QByteArray block = file_.Read(indexSize).toByteArray();
            if (block.size() != indexSize) {
                error_ = QStringLiteral("Oväntat filslut");
                return;
            }
            ByteReader values(block);
            index = values.u32();
            for (int i = 0; i < entries; ++i) {
                values.skip(16);
                const quint32 at = values.u32();
                const int length = values.u16(), symbol = values.i16();
                const qint64 size = version_ == 8 ? 8LL * length + headSize : length;
                if (symbol != 0 && size > headSize)
                    object(at, size);
            }
        }
    }

    void object(quint32 at, qint64 size) {
        file_.Seek(at);
        QByteArray bytes(size > file_.size() ? 0 : size, '\0');
        if (bytes.isEmpty() || !file_.Read(bytes.data(), bytes.size())) {
            error_ = QStringLiteral("För stort element");
            return;
        }
        ByteReader head(bytes);
        const int symbol = head.i16(), kind = head.u8();
        head.skip(1);
        qsizetype count = head.u16();
        const qsizetype texts = head.u16();
        const double angle = head.i16() / 10.0;
        const qsizetype room = (bytes.size() - headSize) / 8;
        if (count > room) {
            error_ = QStringLiteral("För stort element");
            count = room;
        }
        std::vector<Place> places;
        head.seek(headSize);
        for (qsizetype i = 0; i < count; ++i) {
            const qint32 x = head.i32(), y = head.i32();
            places.push_back(
                {place((x & ~0xff) / 256, (y & ~0xff) / 256), (y & newHole) != 0, x & (FirstControl | SecondControl)});
        }
        QString text;
        if (texts > 0) {
            if (count + texts > room)
                error_ = QStringLiteral("För stort text element");
            const QByteArrayView letters = QByteArrayView(bytes).sliced(headSize + count * 8);
            for (const char letter : letters.first(qsizetype(qstrnlen(letters.data(), size_t(letters.size())))))
                if (letter == '\r')
                    text += u'\n';
                else if (uchar(letter) >= ' ')
                    text += Text::decode(QByteArrayView(&letter, 1));
        }
        give(symbol, kind, angle - turn_, places, text);
    }

    PointD place(double x, double y) const {
        const double turn = -turn_ * std::numbers::pi / 180;
        return offset_ +
               PointD(x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn)) * factor_;
    }

    void give(int symbol, int kind, double angle, const std::vector<Place>& places, const QString& text) {
        if (places.empty() || kind < PointKind || kind > FormattedTextKind)
            return;
        ExchangeObject object;
        object.name = QString::number(symbol);
        object.angle = angle;
        const bool onLine = kind == LineKind && !text.isEmpty();
        if (kind == PointKind || kind >= TextKind || onLine) {
            object.parts = {{places[0].at}};
            if (kind != PointKind) {
                object.type = ObjectType::Text;
                object.text = text;
                object.height = 2;
                if (kind == TextKind && places.size() > 3)
                    object.height =
                        RivMath::Distance(places[2].at, places[3].at) / boxHeight / job_.unitGround * job_.unitMm;
                if (text.isEmpty())
                    return;
            }
            if (onLine && places.size() > 1)
                object.towards = places[1].at;
            if (onLine && places.size() > 2)
                object.bend = curves(places).front();
        } else {
            object.type = kind == AreaKind ? ObjectType::Area : ObjectType::Line;
            object.parts = curves(places);
            object.regroup = kind == AreaKind && object.parts.size() > 1;
        }
        sink_.take(std::move(object));
    }

    // The rings or the line, curves as chords.
    std::vector<ExchangeObject::Part> curves(const std::vector<Place>& places) const {
        std::vector<ExchangeObject::Part> parts(1);
        std::array<PointD, 2> control;
        int controls = 0;
        for (const Place& place : places) {
            if (place.hole && !parts.back().empty()) {
                parts.emplace_back();
                controls = 0;
            }
            ExchangeObject::Part& part = parts.back();
            if (place.control == FirstControl || place.control == SecondControl) {
                control[std::size_t(place.control) - 1] = place.at;
                controls |= place.control;
                continue;
            }
            if (controls == (FirstControl | SecondControl) && !part.empty())
                addCurve(part, control, place.at);
            part.push_back(place.at);
            controls = 0;
        }
        return parts;
    }
    // A chord of a step h is off by h² / 8 of what the curve bends, and that is greatest at one of its ends.
    void addCurve(ExchangeObject::Part& part, const std::array<PointD, 2>& control, PointD end) const {
        constexpr double most = 10000;
        const PointD start = part.back(), first = start - control[0] * 2 + control[1],
                     last = control[0] - control[1] * 2 + end;
        const double bends = 6 * std::max(std::hypot(first.x, first.y), std::hypot(last.x, last.y));
        const int n = int(std::clamp(std::ceil(std::sqrt(bends / 8 / job_.tolerance())), 1.0, most));
        for (int i = 1; i < n; ++i) {
            const double t = double(i) / n, u = 1 - t;
            part.push_back(start * (u * u * u) + control[0] * (3 * u * u * t) + control[1] * (3 * u * t * t) +
                           end * (t * t * t));
        }
    }

    // Version 5: a table of objects, places as pairs of words.
    void oldObjects() {
        constexpr int tableEntry = 24;
        const auto entry = [this](qint64 i) {
            file_.Seek(i * tableEntry);
            return file_.Read(tableEntry).toByteArray();
        };
        const QByteArray first = entry(0);
        ByteReader start(first);
        start.seek(8);
        const qint64 data = start.u32();
        for (qint64 i = 1; i < std::min(data, file_.size()) / tableEntry; ++i) {
            const QByteArray bytes = entry(i);
            ByteReader values(bytes);
            values.seek(8);
            const qint64 at = data + 4LL * values.u32();
            const int size = values.u16();
            if (size > 3 && at < file_.size())
                oldObject(at, size * 4);
        }
    }
    void oldObject(qint64 at, qsizetype size) {
        file_.Seek(at);
        QByteArray bytes(size, '\0');
        if (!file_.Read(bytes.data(), size)) {
            error_ = QStringLiteral("För stort element");
            return;
        }
        ByteReader values(bytes);
        const int symbol = values.i16(), kind = values.i16();
        qsizetype count = values.u16();
        values.skip(2);
        const double angle = values.i16();
        values.skip(2);
        if (count > values.left() / 4)
            count = values.left() / 4;
        std::vector<Place> places;
        int curve = 0;
        bool hole = false;
        for (qsizetype i = 0; i < count; ++i) {
            const int x = values.i16(), y = values.u16();
            constexpr int marks = -32764;
            if (x == -32768 || y == 32768) {
                hole = true;
            } else if (x == -32766 && (y == 32769 || y == 32770)) {
                curve = 1;
            } else if (x >= marks) {
                places.push_back({{double(x), double(qint16(y))}, hole, curve});
                hole = false;
                curve = curve == 1 ? 2 : 0;
            }
        }
        give(symbol, kind, angle, places, {});
    }

    TFIOUbe file_;
    const ImportJob& job_;
    ImportSink& sink_;
    int version_ = 0;
    double factor_ = 0.15, turn_ = 0; // metres of a unit; degrees
    PointD offset_;
    QString error_;
};

} // namespace

MapFormat ExImOcad::format() {
    // clang-format off
    return {.word = QStringLiteral("OCAD"), .caption = QStringLiteral("OCAD"), .importCaption = QStringLiteral("OCAD"),
        .endings = {QStringLiteral(".ocd")},
        .writer = Format::writesFile<Writer>,
        .read = Format::reads<Reader>,
        .lowerLeft = [](const ExportJob&) { return true; }};
    // clang-format on
}
