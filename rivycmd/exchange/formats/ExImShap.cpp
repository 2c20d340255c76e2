// The shapefile: shapes (*.shp), where each of them begins (*.shx) and a dBase record for each (*.dbf). Lengths and
// places in the files are counted in 16-bit words; what tells them is big-endian, all else little-endian.
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/frProjektion.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/TDbfUbe.h"
#include "rivycmd/exchange/files/TWktUbe.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QtEndian>

namespace {

enum Shape : qint32 { Null = 0, Point = 1, Polyline = 3, Polygon = 5, Multipoint = 8 };
constexpr qint32 fileCode = 9994, version = 1000;
constexpr qint64 headSize = 100;

// Where a text that is drawn as a line stands beside its place, by its angle in gon.
PointD textOffset(double gon, double height) {
    if (gon == 0)
        return {};
    const double h = std::min(height, 40.0), d = 400 - gon;
    if (d < 200)
        return {h * d / (d > 45 ? 60 : 45), 0};
    const double rest = 400 - d;
    return {0, h * h * rest / (rest > 45 ? 25 : 20) / 20};
}

// Behind the code field stand TEXT and HEIGHT.
bool isTextTable(const QStringList& names) {
    return names.value(1).compare(u"TEXT", Qt::CaseInsensitive) == 0 &&
           names.value(2).compare(u"HEIGHT", Qt::CaseInsensitive) == 0;
}

// Points and texts may be lines of two places, which tell their direction.
struct Out {
    bool directionLines = false;
    QString field = QStringLiteral("Objektkod");
    QChar type = u'C';
    int length = 20, language = 21;
};
struct In {
    bool directedPoints = false;
};

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QStringList& paths, const ExportJob& job)
        : job_(job), own_(job.parameters.of<Out>()), kind_(job.output.oneKind().value_or(ObjectType::Point)),
          shape_(shapeOf()), shapes_(paths[0]), index_(paths[2]), table_(paths[1], columns(), own_.language) {
        head(shapes_);
        head(index_);
    }

    void write(const ExchangeObject& object) override {
        record_.resize(0);
        put(qint32(shape_));
        if (object.type == ObjectType::Line || object.type == ObjectType::Area)
            rings(object);
        else if (shape_ == Point)
            place(object.parts[0][0]);
        else
            directed(object);
        writeRecord();
        table_.writeRecord(values(object));
    }

    void finish() override {
        for (ExchangeFile* file : {&shapes_, &index_}) {
            const qint32 words = qToBigEndian(qint32(file->position() / 2));
            file->patch(24, bytesOf(words));
        }
        ExchangeFile::finish({&shapes_, &index_, &table_.finish()});
    }

private:
    template <class T> static QByteArrayView bytesOf(const T& value) {
        return {reinterpret_cast<const char*>(&value), sizeof value};
    }
    template <class T> void put(T value) { record_.append(bytesOf(value)); }
    void place(PointD at) {
        put(at.x);
        put(at.y);
    }
    bool textLike() const { return kind_ == ObjectType::Text || kind_ == ObjectType::Symbol; }

    Shape shapeOf() const {
        if (kind_ == ObjectType::Area)
            return Polygon;
        return kind_ == ObjectType::Line || own_.directionLines ? Polyline : Point;
    }

    std::vector<DbfWriter::Field> columns() {
        std::vector<DbfWriter::Field> fields;
        for (const ExportColumn& column : job_.columns)
            fields.push_back({column.name, column.type == 'S' ? 'C' : 'N', column.width, column.decimals});
        if (fields.empty()) {
            const char type = own_.type == u'C' ? 'C' : 'N';
            fields.push_back({own_.field, type, own_.length, 0});
            const bool shapes = kind_ == ObjectType::Line || kind_ == ObjectType::Area;
            if (!shapes && !own_.directionLines)
                fields.push_back({QStringLiteral("ANGLE"), 'N', 6, 2});
            if (textLike()) {
                fields.push_back({QStringLiteral("HEIGHT"), 'N', 9, 2});
                fields.push_back({QStringLiteral("EXTENTION"), 'C', 5, 0});
                fields.push_back(kind_ == ObjectType::Symbol ? DbfWriter::Field{QStringLiteral("SYMBOL"), 'C', 5, 0}
                                                             : DbfWriter::Field{QStringLiteral("TEXT"), 'C', 254, 0});
            }
        }
        QStringList names;
        for (const DbfWriter::Field& field : fields)
            names += field.name;
        textTable_ = isTextTable(names);
        return fields;
    }

    QStringList values(const ExchangeObject& object) const {
        QStringList values;
        if (!job_.columns.empty()) {
            for (qsizetype i = 0; i < qsizetype(job_.columns.size()); ++i)
                values += job_.columns[std::size_t(i)].isName ? object.nameOrNumber() : object.attributes.value(i);
            return values;
        }
        values += object.nameOrNumber();
        const bool shapes = object.type == ObjectType::Line || object.type == ObjectType::Area;
        if (!shapes && !own_.directionLines)
            values += Numbers::formatFixed(job_.angleOf(object), 2);
        if (object.isTextLike()) {
            values += Numbers::formatFixed(job_.ground(object.height), 2);
            const QString alignment = QString::number(object.alignment);
            values += object.type == ObjectType::Symbol
                          ? alignment
                          : alignment + (object.spread > 0 ? u'U' : u'-') + QStringLiteral("---");
            values += object.text;
        }
        return values;
    }

    void head(ExchangeFile& file) const {
        QByteArray head(headSize, '\0');
        const double box[]{job_.extent.west, job_.extent.south, job_.extent.east, job_.extent.north};
        qToBigEndian(fileCode, head.data());
        qToLittleEndian(version, head.data() + 28);
        qToLittleEndian(qint32(shape_), head.data() + 32);
        memcpy(head.data() + 36, box, sizeof box);
        file.put(head);
    }

    // Outer rings run clockwise and holes the other way.
    static bool clockwise(const ExchangeObject::Part& ring) {
        double twice = 0;
        const PointD origin = ring[0]; // large coordinates would drown a small ring
        for (std::size_t i = 1; i < ring.size(); ++i) {
            const PointD a = ring[i - 1] - origin, b = ring[i] - origin;
            twice += a.x * b.y - b.x * a.y;
        }
        return twice < 0;
    }

    void rings(const ExchangeObject& object) {
        double box[]{1e300, 1e300, -1e300, -1e300};
        qint32 count = 0;
        for (const auto& part : object.parts) {
            for (const PointD& at : part) {
                box[0] = std::min(box[0], at.x);
                box[1] = std::min(box[1], at.y);
                box[2] = std::max(box[2], at.x);
                box[3] = std::max(box[3], at.y);
            }
            count += qint32(part.size());
        }
        record_.append(reinterpret_cast<const char*>(box), sizeof box);
        put(qint32(object.parts.size()));
        put(count);
        qint32 first = 0;
        for (const auto& part : object.parts) {
            put(first);
            first += qint32(part.size());
        }
        static_assert(sizeof(PointD) == 16, "places are written as they lie in memory");
        for (std::size_t i = 0; i < object.parts.size(); ++i) {
            const auto& part = object.parts[i];
            const bool outer = std::find(object.outer.begin(), object.outer.end(), int(i)) != object.outer.end();
            if (shape_ == Polygon && clockwise(part) != outer)
                for (auto at = part.rbegin(); at != part.rend(); ++at)
                    place(*at);
            else
                record_.append(reinterpret_cast<const char*>(part.data()), qsizetype(part.size() * sizeof(PointD)));
        }
    }

    void directed(const ExchangeObject& object) {
        constexpr double reach = 100;
        ExchangeObject line;
        const double gon = Angles::gonOf(object);
        PointD at = object.parts[0][0];
        if (object.isTextLike() && textTable_)
            at = at - textOffset(gon, job_.ground(object.height));
        line.parts = {{at, Angles::along(at, gon, object.isTextLike() ? job_.ground(object.width) : reach)}};
        rings(line);
    }

    void writeRecord() {
        const qint32 words = qToBigEndian(qint32(record_.size() / 2));
        const qint32 offset = qToBigEndian(qint32(shapes_.position() / 2)), number = qToBigEndian(++count_);
        shapes_.put(bytesOf(number));
        shapes_.put(bytesOf(words));
        shapes_.put(record_);
        index_.put(bytesOf(offset));
        index_.put(bytesOf(words));
    }

    const ExportJob& job_;
    const Out& own_;
    const ObjectType kind_;
    const Shape shape_;
    ExchangeFile shapes_, index_;
    bool textTable_ = false;
    DbfWriter table_;
    QByteArray record_;
    qint32 count_ = 0;
};

// ---- the projection beside it ----

TProjektion::Ellipsoid ellipsoidOf(double axis, double inverseFlattening) {
    TProjektion known;
    for (const auto ellipsoid : {TProjektion::Grs80, TProjektion::Bessel, TProjektion::Wgs84}) {
        known.ellipsoid = ellipsoid;
        known = frProjektion::OnEllipsoid(known);
        if (std::abs(known.axis - axis) < 0.0005 && std::abs(known.inverseFlattening - inverseFlattening) < 5e-8)
            return ellipsoid;
    }
    return TProjektion::Own;
}

// Nothing when it is none that we can compute with.
std::optional<TProjektion> projectionOf(const QByteArray& text) {
    TProjektion result;
    result.falseNorthing = result.falseEasting = 0;
    std::optional<double> axis, flattening, scale, meridian;
    QStringList inside;
    TWktUbe description(text);
    while (const auto node = description.NextNode()) {
        const QString name = node->name.toUpper(), value = node->text.toLower();
        if (name == QLatin1String("SPHEROID") && !node->isEnd) {
            axis = TWktUbe::Value(*node, 0);
            flattening = TWktUbe::Value(*node, 1);
        } else if (name == QLatin1String("PROJECTION")) {
            if (value != QLatin1String("transverse_mercator"))
                return {};
        } else if (name == QLatin1String("PARAMETER")) {
            const double number = TWktUbe::Value(*node, 0);
            if (value == QLatin1String("false_easting"))
                result.falseEasting = number;
            else if (value == QLatin1String("false_northing"))
                result.falseNorthing = number;
            else if (value == QLatin1String("scale_factor"))
                scale = number;
            else if (value == QLatin1String("central_meridian"))
                meridian = number;
            else if (value == QLatin1String("latitude_of_origin") && number != 0)
                return {};
        } else if (name == QLatin1String("GEOGCS")) {
            inside = node->isEnd ? QStringList() : QStringList{name};
        } else if (name == QLatin1String("UNIT") && inside.isEmpty()) {
            if (!value.startsWith(u'm') || TWktUbe::Value(*node, 0) != 1)
                return {};
        }
    }
    if (!axis || !flattening || !scale || !meridian)
        return {};
    result.axis = *axis;
    result.inverseFlattening = *flattening;
    result.scale = *scale;
    result.meridian = RivMath::FormatDms(*meridian);
    result.ellipsoid = ellipsoidOf(*axis, *flattening);
    return result;
}

QString companion(const QString& path, const QString& extension) { // whatever its case; empty when there is none
    const QString name = Paths::withExtension(path, extension);
    return Paths::fileExists(name) ? name : QString();
}

void readPrj(const QString& path, ImportSink& sink) {
    const QString file = companion(path, QStringLiteral(".prj"));
    const auto text = file.isEmpty() ? std::nullopt : Files::readAll(file);
    if (!text)
        return;
    try {
        sink.projection(projectionOf(*text));
    } catch (const ExchangeError& error) {
        sink.note(QStringLiteral("Prj fel: ") + error.text());
    }
}

// ---- reading ----

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink) : job_(job), sink_(sink), shapes_(path) {
        if (const QString index = companion(path, QStringLiteral(".SHX")); !index.isEmpty()) {
            index_.emplace(index);
            cut_ = promised(*index_) > index_->size();
            index_->Seek(headSize);
        }
        if (const QString table = companion(path, QStringLiteral(".DBF")); table.isEmpty()) {
            sink.note(QStringLiteral("OBS!! Attribut filen %1 saknas.")
                          .arg(Paths::nameOf(Paths::withExtension(path, QStringLiteral(".dbf")))));
        } else {
            try {
                table_.emplace(table);
                if (const QString page = companion(path, QStringLiteral(".cpg")); !page.isEmpty())
                    table_->letters.setUtf8(Files::readAll(page).value_or(QByteArray()));
            } catch (const ExchangeError& error) { // the shapes are there all the same
                tableError_ = error.text();
            }
        }
    }

    void read() {
        if (table_)
            fields();
        head();
        while (nextRecord()) {
            ExchangeObject object;
            if (table_) {
                if (!table_->next(object.attributes))
                    throw ExchangeError(QStringLiteral("Poster saknas i dbBase filen."));
                object.recordNames = true;
            } else {
                object.name = shape_ == Point      ? QStringLiteral("PUNKT")
                              : shape_ == Polyline ? QStringLiteral("LINJE")
                              : shape_ == Polygon  ? QStringLiteral("YTA")
                                                   : QStringLiteral("MULPUNKT");
            }
            if (content_ > 4 && !(table_ && table_->isDeleted())) // else a shape without a place
                shape(object);
            if (!index_)
                shapes_.Seek(next_);
        }
        if (!tableError_.isEmpty())
            throw ExchangeError(tableError_);
        if (table_ ? !table_->atEnd() : cut_) // a table tells it for sure
            throw CutFileError();
    }

private:
    template <class T> T number(TFIOUbe& file) {
        T value{};
        if (!file.Read(&value, sizeof value))
            throw CutFileError();
        return value;
    }
    static qint64 promised(TFIOUbe& file) { // its length, as its head tells it
        const QByteArrayView head = file.Read(headSize);
        return head.size() == headSize ? qint64(qFromBigEndian<quint32>(head.data() + 24)) * 2 : headSize;
    }
    qint32 big(TFIOUbe& file) { return qFromBigEndian(number<qint32>(file)); }

    void fields() {
        QStringList names;
        for (const auto& field : table_->fields())
            names += table_->letters(Text::encode(field.name));
        sink_.fieldNames(names, QStringLiteral("dBasefilen"), [this](int field) { return table_->allDiffer(field); });
        for (std::size_t i = 0; i < table_->fields().size(); ++i)
            if (const auto& field = table_->fields()[i]; !sink_.checkField(int(i), names[qsizetype(i)], field.length))
                break;
        textTable_ = isTextTable(names);
    }

    void head() {
        const qint64 told = promised(shapes_);
        shapes_.Seek(0);
        const QByteArrayView head = shapes_.Read(headSize);
        if (head.size() != headSize || qFromBigEndian<qint32>(head.data()) != fileCode)
            throw ExchangeError(QStringLiteral("Inte en ArcView shape fil."));
        end_ = std::min(told, shapes_.size());
        cut_ |= end_ < told;
        const qint32 type = qFromLittleEndian<qint32>(head.data() + 32);
        constexpr qint32 withHeights = 10; // their heights stand behind the places
        shape_ =
            index_ && (type == Point + withHeights || type == Polyline + withHeights || type == Polygon + withHeights)
                ? type - withHeights
                : type;
        if (shape_ != Point && shape_ != Polyline && shape_ != Polygon && shape_ != Multipoint)
            throw ExchangeError(QStringLiteral("Ej supportad shapetype: %1").arg(type));
    }

    bool nextRecord() {
        constexpr qint64 least = 10;
        if (index_) {
            qint32 entry[2];
            if (!index_->Read(entry, sizeof entry))
                return false;
            shapes_.Seek(qint64(qFromBigEndian<quint32>(&entry[0])) * 2);
        }
        if (shapes_.Position() >= end_ - least)
            return false;
        big(shapes_); // its number
        content_ = qint64(quint32(big(shapes_))) * 2;
        next_ = shapes_.Position() + content_;
        if (next_ > shapes_.size())
            throw CutFileError();
        return true;
    }

    void shape(ExchangeObject& object) {
        if (number<qint32>(shapes_) == Null)
            return;
        if (shape_ == Point) {
            for (const PointD& at : places(1))
                point(object, at);
            return;
        }
        number<std::array<double, 4>>(shapes_); // its extent
        if (shape_ == Multipoint) {
            const qint32 count = number<qint32>(shapes_);
            fits(count, 0);
            for (const PointD& at : places(count))
                point(object, at);
            return;
        }
        const qint32 parts = number<qint32>(shapes_), count = number<qint32>(shapes_);
        fits(count, parts);
        std::vector<qint32> first(std::size_t(parts) + 1, count);
        if (!shapes_.Read(first.data(), parts * qint32(sizeof(qint32))))
            throw ExchangeError(QStringLiteral("Oväntat filslut."));
        if (first[0] != 0 || !std::is_sorted(first.begin(), first.end()))
            throw ExchangeError(QStringLiteral("Oväntat filslut."));
        object.type = shape_ == Polygon ? ObjectType::Area : ObjectType::Line;
        for (std::size_t i = 0; i + 1 < first.size(); ++i)
            if (auto part = places(first[i + 1] - first[i]); !part.empty())
                object.parts.push_back(std::move(part));
        if (object.type == ObjectType::Line && job_.parameters.of<In>().directedPoints)
            return directed(object);
        object.regroup = object.parts.size() > 1; // a ring that lies outside the others is an area of its own
        sink_.take(std::move(object));
    }

    // Counts are believed only as far as the record reaches.
    void fits(qint32 places, qint32 parts) const {
        if (places < 0 || parts < 0 || qint64(places) * 16 + qint64(parts) * 4 > content_)
            throw ExchangeError(QStringLiteral("Oväntat filslut."));
    }

    ExchangeObject::Part places(qint32 count) {
        ExchangeObject::Part part(static_cast<std::size_t>(count));
        if (!shapes_.Read(part.data(), qsizetype(part.size() * sizeof(PointD))))
            throw CutFileError();
        std::erase_if(part, [](PointD at) { return !(std::abs(at.x) < 1e15 && std::abs(at.y) < 1e15); });
        return part;
    }

    void point(const ExchangeObject& like, PointD at) {
        ExchangeObject object = like;
        object.type = ObjectType::Point;
        object.parts = {{at}};
        sink_.take(std::move(object));
    }

    // A line stands for a point and its direction.
    void directed(const ExchangeObject& line) {
        for (const ExchangeObject::Part& part : line.parts) {
            PointD at = part.front();
            const PointD end = part.back();
            const double gon = Angles::gon(at, end);
            if (textTable_ && !job_.input.reads(ObjectType::Point) && !line.attributes.value(1).trimmed().isEmpty())
                if (const auto height = Numbers::parse(line.attributes.value(2)))
                    at = at + textOffset(gon, *height);
            ExchangeObject object = line;
            object.type = ObjectType::Point;
            object.parts = {{at}};
            object.angle = Angles::degrees(gon);
            sink_.take(std::move(object));
        }
    }

    const ImportJob& job_;
    ImportSink& sink_;
    TFIOUbe shapes_;
    std::optional<TFIOUbe> index_;
    std::optional<DbfReader> table_;
    QString tableError_;
    bool textTable_ = false;
    qint32 shape_ = Point;
    bool cut_ = false; // a file is shorter than its head tells
    qint64 end_ = 0, content_ = 0, next_ = 0;
};

// ---- parameters ----

// The first letter is enough.
void codeFieldType(Fields& f, ExportJob& job) {
    static const QStringList types{QStringLiteral("Character"), QStringLiteral("Float"), QStringLiteral("Number")};
    const QString caption = QStringLiteral("Typ");
    QChar& own = job.parameters.of<Out>().type;
    if (f.forming()) {
        int type = std::max<int>(0, int(QStringView(u"CFN").indexOf(own)));
        f.choice(type, types, caption);
        own = types[type][0];
        return;
    }
    QString text = own;
    if (FormatFields::text(f, text, caption) && !text.isEmpty())
        own = text[0];
}

void dbaseLanguage(Fields& f, ExportJob& job) {
    const QString caption = QStringLiteral("dBase språkkod (dlft=21)");
    int& own = job.parameters.of<Out>().language;
    if (f.forming() || f.writing()) {
        FormatFields::integer(f, own, 1, 255, caption);
        return;
    }
    int code = own; // others are passed over
    if (FormatFields::integer(f, code, -999999, 999999, caption) && code >= 1 && code <= 255)
        own = code;
}

void read(const QString& path, const ImportJob& job, ImportSink& sink) {
    readPrj(path, sink);
    Reader(path, job, sink).read();
}

} // namespace

MapFormat ExImShap::format() {
    // clang-format off
    return {.word = QStringLiteral("SHAPE"), .caption = QStringLiteral("Shape"), .importCaption = QStringLiteral("Shape (ArcView)"),
        .endings = {QStringLiteral(".shp"), QStringLiteral(".dbf"), QStringLiteral(".shx")},
        .writer = Format::writesSet<Writer>,
        .exportParameters = {
            {1, [](Fields& f, ExportJob& j) { FormatFields::yesNo(f, j.parameters.of<Out>().directionLines, QStringLiteral("Punkter och texter som 2 koordinats linje")); }},
            {2, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().field, QStringLiteral("Fältnamn")); }},
            {3, codeFieldType},
            {4, [](Fields& f, ExportJob& j) { FormatFields::integer(f, j.parameters.of<Out>().length, 1, 254, {QStringLiteral("Längd"), "EditKodFaltLangd"}); }},
            {5, dbaseLanguage}},
        .read = read,
        .importParameters = {{1, [](Fields& f, ImportJob& j) { FormatFields::yesNo(f, j.parameters.of<In>().directedPoints, QStringLiteral("Punkter och texter som 2 koordinats linje")); }}},
        .oneKind = true, .wholeLines = true, .lowerLeft = [](const ExportJob& j) { return j.withoutPlacement(); }};
    // clang-format on
}
