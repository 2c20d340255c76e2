// DXF drawings as text: groups of two lines, a code and a value. Code 0 begins an entity, 8 names its layer, which is
// an object's code.
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/files/Records.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <charconv>

namespace {

struct Out {
    bool byColour = false, insert = false;
};
struct In {
    bool codeFromLayer = false, textsAsCodes = false;
};

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job) : job_(job), own_(job.parameters.of<Out>()), file_(path) {
        head();
    }

    void write(const ExchangeObject& object) override {
        layer_ = own_.byColour ? layerOfType(object.type) : name(object);
        if (object.type == ObjectType::Line || object.type == ObjectType::Area)
            for (const auto& part : object.parts)
                polyline(object, part);
        else if (object.type == ObjectType::Text)
            text(object);
        else
            insert(object);
    }
    void finish() override {
        group(0, "ENDSEC");
        group(0, "EOF");
        ExchangeFile::finish({&file_});
    }

private:
    void group(int code, QByteArrayView value) {
        file_.put(QByteArray::number(code).rightJustified(3));
        file_.put("\r\n");
        file_.put(value);
        file_.put("\r\n");
    }
    void said(int code, const QString& value) { group(code, Text::encode(oneLine(value))); }
    void real(int code, double value) {
        file_.put(QByteArray::number(code).rightJustified(3));
        file_.put("\r\n");
        file_.number(value, job_.decimals);
        file_.put("\r\n");
    }
    void place(PointD at) {
        real(10, at.x);
        real(20, at.y);
    }
    void begin(const char* section, const char* name) {
        group(0, section);
        group(2, name);
    }

    static QString name(const ExchangeObject& object) {
        return object.name.isEmpty() ? object.letterOfCode() + QString::number(object.code) : object.name;
    }
    static QString layerOfType(ObjectType type) {
        static const QStringList names{QStringLiteral("PUNKT"), QStringLiteral("LINJE"), QStringLiteral("YTA"),
                                       QStringLiteral("TEXT"), QStringLiteral("SYM")};
        return names[int(type)];
    }

    QStringList layers() const {
        QStringList names;
        for (const auto& [type, code] : job_.usedCodes) {
            ExchangeObject object;
            object.type = object.source = type;
            object.code = code;
            for (const bool gap : {false, true}) {
                if (gap && (type != ObjectType::Line || job_.gaps != ExportJob::AsCode))
                    continue;
                object.gap = gap;
                object.name = job_.simpleSelection ? QString() : job_.names.of(object).name;
                names += own_.byColour ? layerOfType(type) : name(object);
            }
        }
        names.removeDuplicates();
        return names;
    }

    void head() {
        begin("SECTION", "HEADER");
        for (const char* corner : {"$EXTM", "$LIMM"})
            for (const bool greatest : {false, true}) {
                group(9, QByteArray(corner) + (greatest ? "AX" : "IN"));
                place(greatest ? PointD(job_.extent.east, job_.extent.north)
                               : PointD(job_.extent.west, job_.extent.south));
            }
        group(0, "ENDSEC");
        begin("SECTION", "TABLES");
        begin("TABLE", "LTYPE");
        group(70, "1");
        begin("LTYPE", "CONTINUOUS");
        for (const auto& [code, value] : {std::pair(70, "64"), std::pair(3, "Solid line"), std::pair(72, "65"),
                                          std::pair(73, "0"), std::pair(40, "0.0")})
            group(code, value);
        group(0, "ENDTAB");
        for (const char* table : {"STYLE", "VIEW"}) {
            begin("TABLE", table);
            group(70, "0");
            group(0, "ENDTAB");
        }
        const QStringList names = layers();
        begin("TABLE", "LAYER");
        group(70, QByteArray::number(names.size()).rightJustified(6));
        for (const QString& layer : names) {
            group(0, "LAYER");
            said(2, layer);
            group(70, "    64");
            group(62, "     0");
            group(6, "CONTINUOUS");
        }
        group(0, "ENDTAB");
        group(0, "ENDSEC");
        begin("SECTION", "BLOCKS");
        group(0, "ENDSEC");
        begin("SECTION", "ENTITIES");
    }

    void polyline(const ExchangeObject& object, const ExchangeObject::Part& part) {
        constexpr double width = 0.125;
        group(0, "POLYLINE");
        said(8, layer_);
        if (own_.byColour)
            said(62, QString::number(Numbers::parseInt(object.name).value_or(1)));
        group(66, "  1");
        real(40, width);
        real(41, width);
        const QByteArray layer = Text::encode(oneLine(layer_));
        for (const PointD& at : part) {
            group(0, "VERTEX");
            group(8, QByteArrayView(layer));
            place(at);
        }
        group(0, "SEQEND");
        said(8, layer_);
    }

    void insert(const ExchangeObject& object) {
        group(0, own_.insert ? "INSERT" : "SHAPE");
        said(8, layer_);
        said(2, object.type == ObjectType::Symbol ? object.text : name(object));
        place(object.parts[0][0]);
        turn(object);
    }

    void text(const ExchangeObject& object) {
        constexpr double slanted = -10; // degrees
        group(0, "TEXT");
        said(8, layer_);
        said(1, object.text);
        place(object.parts[0][0]);
        real(40, job_.ground(object.height));
        turn(object);
        if (object.italic)
            real(51, slanted);
    }

    void turn(const ExchangeObject& object) {
        if (const double angle = Angles::degrees(Angles::gonOf(object)); angle != 0)
            real(50, angle);
    }

    const ExportJob& job_;
    const Out& own_;
    ExchangeFile file_;
    QString layer_;
};

// ---- reading ----

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink)
        : file_(path), job_(job), own_(job.parameters.of<In>()), sink_(sink) {}

    void read() {
        do {
            next();
            constexpr int variable = 9;
            if (code_ == variable && value_.trimmed() == "$ACADVER") {
                next();
                letters_.setUtf8(value_.trimmed() >= QByteArrayView("AC1021")); // from 2007 on
            }
        } while (!(is("SECTION") && (next(), is("ENTITIES"))));
        next();
        while (!is("ENDSEC")) {
            if (code_ != 0) {
                next();
                continue;
            }
            const QByteArray name = value_.toByteArray();
            if (name != "LINE")
                giveChain();
            if (name == "LWPOLYLINE")
                lightPolyline();
            else if (name == "HATCH")
                hatch();
            else
                entity(name);
        }
        giveChain();
        if (unread_ > 0)
            sink_.note(QStringLiteral("OBS!! %1 objekt av slag som inte kan läsas: %2")
                           .arg(unread_)
                           .arg(unreadKinds_.join(QStringLiteral(", "))));
        if (!error_.isEmpty())
            throw ExchangeError(error_);
    }

private:
    // What an entity's groups say; a later one with the same code counts.
    struct Entity {
        QString text, block, layer; // 1, 2, 8
        std::array<std::optional<double>, 80> number;
        QStringList attributes;
        bool attributePlace = false;
        double at(int code, double otherwise = 0) const { return number[std::size_t(code)].value_or(otherwise); }
        bool has(int code) const { return number[std::size_t(code)].has_value(); }
        PointD place(int code) const { return {at(code), at(code + 10)}; }
    };

    void next() {
        QByteArrayView line;
        if (!file_.ReadLine(line))
            throw CutFileError(QStringLiteral("Fel på filen2"));
        line = line.trimmed();
        const auto [end, error] = std::from_chars(line.begin(), line.end(), code_);
        if (error != std::errc() || end != line.end())
            throw ExchangeError(oneLine(Text::decode(line.first(std::min<qsizetype>(line.size(), 80)))) +
                                QStringLiteral(" Fel på filen1"));
        if (!file_.ReadLine(value_))
            throw CutFileError(QStringLiteral("Fel på filen2"));
    }
    bool is(const char* value) const {
        return code_ == 0 || code_ == 2 ? value_.trimmed() == QByteArrayView(value) : false;
    }
    std::optional<double> number() const { return NumbersIn(value_).next(); }

    // The groups up to the next entity, whose name is current then.
    Entity groups() {
        Entity entity;
        for (next(); code_ != 0; next())
            store(entity);
        return entity;
    }
    void store(Entity& entity) const {
        constexpr int attributeRecord = 1000, attributeNorth = 1021;
        if (code_ == 1)
            entity.text = letters_(value_);
        else if (code_ == 2)
            entity.block = letters_(value_).trimmed();
        else if (code_ == 8)
            entity.layer = letters_(value_).trimmed();
        else if (code_ >= 10 && code_ < 80)
            entity.number[std::size_t(code_)] = real();
        else if (code_ == attributeRecord)
            entity.attributes = Records::split(letters_(value_), u',');
        else if (code_ == attributeNorth)
            entity.attributePlace = true;
    }
    std::optional<double> real() const { // other programs write exponents
        const QByteArrayView text = value_.trimmed();
        if (const auto plain = plainNumber(text))
            return plain;
        double value = 0;
        const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
        return error == std::errc() && std::isfinite(value) ? std::optional(value) : std::nullopt;
    }

    void give(ObjectType type, const Entity& entity, std::vector<ExchangeObject::Part> parts) {
        ExchangeObject object;
        object.type = type;
        object.name = entity.layer;
        object.attributes = entity.attributes;
        object.parts = std::move(parts);
        sink_.take(std::move(object));
    }

    void entity(const QByteArray& name) {
        const Entity e = groups();
        const double angle = e.at(50) * std::numbers::pi / 180, end = e.at(51) * std::numbers::pi / 180;
        const PointD at = e.place(10);
        const auto around = [&](double radians) {
            return at + PointD(std::cos(radians), std::sin(radians)) * e.at(40);
        };
        if (name == "TEXT" || name == "INSERT" || name == "SHAPE" || name == "POINT") {
            if (e.has(10) && e.has(20))
                point(name, e);
        } else if (name == "LINE") {
            if (e.has(10) && e.has(20) && e.has(11) && e.has(21))
                segment(e, at, e.place(11));
        } else if (name == "POLYLINE") {
            polyline(e);
        } else if (name == "CIRCLE") {
            if (e.at(40) > 0)
                give(ObjectType::Line, e, {arcPoints(at, around(0), around(0), false, job_.tolerance())});
        } else if (name == "ARC") {
            if (e.at(40) > 0 && e.at(50) != e.at(51))
                give(ObjectType::Line, e, {arcPoints(at, around(angle), around(end), false, job_.tolerance())});
        } else if (name != "SEQEND" && name != "ATTRIB" && name != "VERTEX" && name != "VIEWPORT") { // parts of others
            ++unread_;
            if (const QString kind = oneLine(letters_(name)).left(40); !unreadKinds_.contains(kind))
                unreadKinds_ += kind;
        }
    }

    void point(const QByteArray& name, const Entity& e) {
        ExchangeObject object;
        object.attributes = e.attributes;
        object.parts = {{e.place(10)}};
        object.name = e.layer;
        if (name == "TEXT") {
            if (own_.textsAsCodes && sink_.named(ObjectType::Point, e.text)) {
                object.name = e.text;
            } else {
                object.type = ObjectType::Text;
                object.text = e.text;
                object.height = e.at(40) / job_.unitGround * job_.unitMm * job_.heightScale;
            }
        } else if (name != "POINT" && !own_.codeFromLayer) {
            object.name = e.block;
        }
        if (name != "POINT")
            object.angle = e.at(50);
        sink_.take(std::move(object));
    }

    // ---- lines ----

    static bool closed(const Entity& e) { return int(std::clamp(e.at(70), 0.0, 65535.0)) & 1; } // beside other flags

    // What lies between two places whose line has a bulge: the tangent of a quarter of the arc's angle.
    void add(ExchangeObject::Part& part, PointD at, double bulge) const {
        if (bulge == 0 || part.empty() || part.back() == at) {
            part.push_back(at);
            return;
        }
        const PointD from = part.back(), chord = at - from;
        const double away = (1 - bulge * bulge) / (4 * bulge); // of the centre from the chord, in chords
        const PointD centre = (from + at) * 0.5 + PointD(-chord.y, chord.x) * away;
        const auto arc = arcPoints(centre, from, at, bulge < 0, job_.tolerance());
        part.insert(part.end(), arc.begin() + 1, arc.end());
    }

    void polyline(const Entity& e) {
        if (!is("VERTEX")) {
            error_ = QStringLiteral("Fel 2 i GetPolyLine");
            return;
        }
        ExchangeObject::Part part;
        double bulge = 0;
        for (;;) {
            if (!is("VERTEX")) {
                if (is("SEQEND"))
                    break;
                if (is("ENDSEC") || is("EOF"))
                    return;
                error_ = QStringLiteral("Fel 1 i GetPolyLine");
            }
            std::optional<double> x, y, nextBulge; // an Entity would cost more than all the rest
            for (next(); code_ != 0; next())
                if (code_ == 10)
                    x = real();
                else if (code_ == 20)
                    y = real();
                else if (code_ == 42)
                    nextBulge = real();
            if (!x || !y)
                continue;
            add(part, PointD(*x, *y), bulge);
            bulge = nextBulge.value_or(0);
        }
        if (closed(e) && !part.empty())
            add(part, PointD(part.front()), bulge);
        groups(); // of SEQEND
        constexpr int areaCode = 12;
        if (e.attributePlace && job_.input.attributes) {
            ExchangeObject object;
            object.type = ObjectType::Area;
            object.code = areaCode;
            object.attributes = e.attributes;
            object.parts = {std::move(part)};
            sink_.take(std::move(object));
            return;
        }
        give(ObjectType::Line, e, {std::move(part)});
    }

    void lightPolyline() {
        Entity e;
        ExchangeObject::Part part;
        double x = 0, bulge = 0;
        for (next(); code_ != 0; next()) {
            store(e);
            if (code_ == 10)
                x = e.at(10);
            else if (code_ == 20)
                add(part, {x, e.at(20)}, std::exchange(bulge, 0));
            else if (code_ == 42)
                bulge = e.at(42);
        }
        if (closed(e) && !part.empty())
            add(part, PointD(part.front()), bulge);
        give(ObjectType::Line, e, {std::move(part)});
    }

    // Segments that meet are one line, whichever way they run.
    void segment(const Entity& e, PointD a, PointD b) {
        if (e.layer != chained_.layer)
            giveChain();
        if (chain_.size() == 2 && (chain_[0] == a || chain_[0] == b) && chain_[1] != a && chain_[1] != b)
            std::swap(chain_[0], chain_[1]);
        if (!chain_.empty() && (chain_.back() == a || chain_.back() == b)) {
            chain_.push_back(chain_.back() == a ? b : a);
            return;
        }
        giveChain();
        chained_ = e;
        chain_ = {a, b};
    }
    void giveChain() {
        if (!chain_.empty())
            give(ObjectType::Line, chained_, {std::exchange(chain_, {})});
    }

    // ---- hatches ----

    void hatch() {
        constexpr int polylinePath = 2; // a bit of group 92
        Entity e;
        std::vector<ExchangeObject::Part> rings;
        bool inside = false, asPolyline = false;
        double x = 0, bulge = 0;
        const auto close = [&] {
            if (!rings.empty() && !rings.back().empty())
                add(rings.back(), PointD(rings.back().front()), std::exchange(bulge, 0));
        };
        for (next(); code_ != 0; next()) {
            store(e);
            if (code_ == 91) {
                inside = true;
            } else if (code_ == 98) {
                inside = false;
            } else if (code_ == 92 && inside) {
                close();
                rings.emplace_back();
                asPolyline = int(number().value_or(0)) & polylinePath;
                e.number[72] = {};
            } else if (rings.empty() || !inside) {
                continue;
            } else if (code_ == 10) {
                x = e.at(10);
            } else if (code_ == 20 && (asPolyline || e.at(72) <= 1)) {
                add(rings.back(), {x, e.at(20)}, std::exchange(bulge, 0));
            } else if (code_ == 42 && asPolyline) {
                bulge = e.at(42);
            } else if (code_ == 73 && !asPolyline && e.at(72) == 2) {
                arcEdge(e, rings.back());
            }
        }
        close();
        std::erase_if(rings, [](const auto& ring) { return ring.size() < 4; });
        if (rings.empty())
            return;
        ExchangeObject object;
        object.type = ObjectType::Area;
        object.name = e.layer;
        object.attributes = e.attributes;
        object.regroup = rings.size() > 1;
        object.parts = std::move(rings);
        sink_.take(std::move(object));
    }

    void arcEdge(const Entity& e, ExchangeObject::Part& ring) const {
        const bool counterClockwise = e.at(73) == 1;
        const double sign = counterClockwise ? 1 : -1, degree = sign * std::numbers::pi / 180;
        const PointD centre = e.place(10);
        const auto on = [&](int code) {
            return centre + PointD(std::cos(e.at(code) * degree), std::sin(e.at(code) * degree)) * e.at(40);
        };
        const auto arc = arcPoints(centre, on(50), on(51), !counterClockwise, job_.tolerance());
        ring.insert(ring.end(), arc.begin(), arc.end());
    }

    TFIOUbe file_;
    FileLetters letters_;
    const ImportJob& job_;
    const In& own_;
    ImportSink& sink_;
    int code_ = -1;
    QByteArrayView value_;
    Entity chained_;
    ExchangeObject::Part chain_;
    int unread_ = 0; // entities of kinds that we don't know
    QStringList unreadKinds_;
    QString error_; // a small fault; reading went on
};

} // namespace

MapFormat ExImDxf::format() {
    // clang-format off
    return {.word = QStringLiteral("DXF"), .caption = QStringLiteral("DXF"), .importCaption = QStringLiteral("DXF"),
        .endings = {QStringLiteral(".dxf")},
        .writer = Format::writesFile<Writer>,
        .exportParameters = {
            {1, [](Fields& f, ExportJob& j) { FormatFields::oneOf(f, j.parameters.of<Out>().byColour, {QStringLiteral("Layer"), QStringLiteral("Color nr")}, QStringLiteral("Kodning sätt")); }},
            {2, [](Fields& f, ExportJob& j) { bool& insert = j.parameters.of<Out>().insert; bool shape = !insert; FormatFields::oneOf(f, shape, {QStringLiteral("Insert"), QStringLiteral("Shape")}, QStringLiteral("Punkter som")); insert = !shape; }}},
        .read = Format::reads<Reader>,
        .importParameters = {
            {1, [](Fields& f, ImportJob& j) { bool& layer = j.parameters.of<In>().codeFromLayer; bool name = !layer; FormatFields::oneOf(f, name, {QStringLiteral("Layer"), QStringLiteral("INSERT/SHAPE namn")}, QStringLiteral("Vid INSERT/SHAPE detalj-kod från:")); layer = !name; }},
            {2, [](Fields& f, ImportJob& j) { FormatFields::yesNo(f, j.parameters.of<In>().textsAsCodes, QStringLiteral("Koll om text sträng är en punktkod")); }}},
        .lowerLeft = [](const ExportJob&) { return true; }};
    // clang-format on
}
