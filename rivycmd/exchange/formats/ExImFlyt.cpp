// Transfer files: records of groups, each a number, its length and fixed fields, all big-endian. Places are whole
// metres or millimetres from the origin that the first record tells, north first; angles are 2e9 to the circle.
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QDateTime>
#include <QtEndian>

namespace {

constexpr int noWord = 32767, noLong = 2147483647, registerRole = 32767;
constexpr double turn = 2e9;
enum ObjectKind { PointKind = 1000, LineKind = 1001, OtherPoint = 1002, TextKind = 1003 };

struct Out {
    QString title = {}, signature = {}, system = {};
    int scale = 0, precision = 0, origin = 0, checkIn = 0, technique = 1, underlay = 0;
};

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job)
        : job_(job), own_(job.parameters.of<Out>()), file_(path),
          origin_(std::floor(job.sheetCorner.x), std::floor(job.sheetCorner.y)), unit_(own_.precision == 1 ? 1000 : 1),
          producer_(own_.signature.isEmpty() ? QStringLiteral("RIV") : own_.signature) {
        const QDateTime now = QDateTime::currentDateTime();
        const QDate day = now.date();
        time_ = qint32(day.year()) * 599040 + day.month() * 46080 + day.day() * 1440 + now.time().hour() * 60 +
                now.time().minute();
        head();
    }

    void write(const ExchangeObject& object) override {
        if (object.type == ObjectType::Line || object.type == ObjectType::Area) {
            for (const auto& part : object.parts)
                line(object, part);
        } else if (object.type == ObjectType::Point) {
            const bool turned = object.towards.has_value();
            begin(PointKind, object);
            times();
            group13();
            if (turned) {
                group(15, 16);
                angle(object);
                word(noWord);
                text({}, 6);
            }
            places(object.parts[0], false);
            end(turned ? 7 : 6);
        } else {
            textObject(object);
        }
    }

    void finish() override {
        group(1, 6);
        word(12);
        group(2, 6);
        word(2);
        flush();
        ExchangeFile::finish({&file_});
    }

private:
    void word(int value) {
        const qint16 big = qToBigEndian(qint16(value));
        record_.append(reinterpret_cast<const char*>(&big), sizeof big);
    }
    void number(double value) {
        const qint32 big = qToBigEndian(Numbers::toInt32(value));
        record_.append(reinterpret_cast<const char*>(&big), sizeof big);
    }
    void text(const QString& value, int length) {
        record_ += Text::encode(oneLine(value)).leftJustified(length, ' ', true);
    }
    void packed(double value) { // sixteen letters, two in a byte
        QByteArray digits =
            Numbers::formatFixed(std::abs(value), 0).toLatin1().rightJustified(value < 0 ? 15 : 16, '0');
        if (value < 0)
            digits.prepend('-');
        for (int i = 0; i < 16; i += 2) {
            const auto code = [](char c) { return c == '-' ? 11 : c == '.' ? 10 : c - '0'; };
            record_ += char(code(digits[i]) * 16 + code(digits[i + 1]));
        }
    }
    void group(int kind, int length) {
        word(kind);
        word(length);
    }
    void place(PointD at) {
        number((at.y - origin_.y) * unit_);
        number((at.x - origin_.x) * unit_);
    }
    void angle(const ExchangeObject& object) {
        double gon = Angles::gonOf(object) + 100;
        gon = gon > 400 ? gon - 400 : gon;
        number(gon * turn / 400);
    }
    void flush() {
        file_.put(record_);
        record_.resize(0);
    }

    void head() {
        const QString title = own_.title.isEmpty()
                                  ? QStringLiteral("Flyttfil med texter från Ritvy. Karta: ") + job_.mapName
                                  : own_.title;
        group(0, 538);
        word(544);
        word(8);
        word(1);
        text(title, 80);
        number(time_);
        text(producer_, 80);
        word(11);
        text({}, 80);
        text(job_.mapName, 80);
        text(own_.system.isEmpty() ? QStringLiteral("Rikets system") : own_.system, 80);
        text({}, 80);
        word(own_.precision == 1 ? -3 : 0);
        packed(origin_.y);
        packed(origin_.x);
        word(-3);
        packed(0);
        word(64);
        number(time_);
        text(producer_, 8);
        group(2, 6);
        word(2);
        flush();
    }

    void begin(int kind, const ExchangeObject& object) {
        const QString name = !object.name.isEmpty()
                                 ? object.name
                                 : (object.gap ? QStringLiteral("U") : QString()) + QString::number(object.number());
        group(10, 34);
        word(0); // the record's length, when it is known
        word(0);
        word(own_.checkIn);
        number(++serial_);
        text(name, 10);
        word(0);
        word(kind);
        word(noWord);
        number(noLong);
    }
    void end(int groups) {
        const double scale = own_.scale > 0 ? own_.scale : job_.unitGround * 1000 / job_.unitMm;
        group(38, 24);
        word(1);
        word(own_.origin);
        number(noLong);
        word(3);
        word(8);
        word(own_.technique);
        word(0);
        number(scale);
        group(2, 6);
        word(groups);
        qToBigEndian(quint16(record_.size()), record_.data() + 4);
        flush();
    }
    void times() {
        group(12, 30);
        for (int i = 0; i < 2; ++i) {
            number(time_);
            text(producer_, 8);
        }
        word(0);
    }
    void group13() {
        group(13, 14);
        number(0);
        number(0);
        word(noWord);
    }
    void places(const ExchangeObject::Part& part, bool withBox) {
        const int count = int(part.size()) + (withBox ? 2 : 0);
        group(31, 6 + 8 * count);
        word(count);
        if (withBox) {
            PointD least = part[0], greatest = part[0];
            for (const PointD& at : part) {
                least = {std::min(least.x, at.x), std::min(least.y, at.y)};
                greatest = {std::max(greatest.x, at.x), std::max(greatest.y, at.y)};
            }
            place(least);
            place(greatest);
        }
        for (const PointD& at : part)
            place(at);
    }

    // Long lines are two, and as many more as the lengths have room for; each begins where the one before ends.
    void line(const ExchangeObject& object, const ExchangeObject::Part& part) {
        constexpr std::size_t isLong = 400, most = 4000;
        std::size_t from = 0, length = part.size() >= isLong ? std::min(part.size(), 2 * isLong) / 2 : part.size();
        for (;;) {
            const std::size_t to = std::min(from + length, part.size());
            begin(LineKind, object);
            times();
            group13();
            places({part.begin() + qsizetype(from), part.begin() + qsizetype(to)}, true);
            end(6);
            if (to >= part.size())
                return;
            from = to - 1;
            length = most;
        }
    }

    void textObject(const ExchangeObject& object) {
        const QString& name = object.group;
        const auto digit = [&](int i) { return i < name.size() && name[i].isDigit(); };
        const bool tag = digit(0) && digit(1) && digit(2) && digit(3) && name.mid(4, 1) == QLatin1String(">");
        begin(TextKind, object);
        if (tag) {
            group(11, 72);
            word(64);
            word(3);
            text(name, 64);
        }
        times();
        group(17, 26);
        angle(object);
        word(object.alignment);
        number(noLong);
        word(int(std::nearbyint(std::min(object.height, 300.0) * 100)));
        word(noWord);
        word(int(std::min(object.spread, 30000.0)));
        for (int i = 0; i < 3; ++i)
            word(noWord);
        const bool bent = object.bend.size() > 1;
        places(bent ? object.bend : object.parts[0], bent);

        const QByteArray shown = evenText(object.text), known = evenText(name);
        const bool two = !tag && !name.isEmpty() && known != shown;
        group(35, two ? int(26 + shown.size() + known.size()) : int(16 + shown.size()));
        word(two ? 2 : 1);
        if (two)
            block(known, registerRole, noWord);
        block(shown, 1, bent ? int(object.bend.size()) : noWord);
        end(tag ? 8 : 7);
    }
    static QByteArray evenText(const QString& text) {
        QByteArray bytes = Text::encode(oneLine(text)).left(1000);
        if (bytes.size() % 2)
            bytes += ' ';
        return bytes;
    }
    void block(const QByteArray& text, int role, int bends) {
        word(0);
        word(role);
        word(bends);
        word(int(text.size()));
        record_ += text;
        word(0);
    }

    const ExportJob& job_;
    const Out& own_;
    ExchangeFile file_;
    const PointD origin_; // as it is written
    const double unit_;
    const QString producer_;
    qint32 time_ = 0, serial_ = 0;
    QByteArray record_;
};

// ---- reading ----

// The fields of a group; what lies behind its end reads as 0.
class Group {
public:
    Group(int kind, QByteArrayView bytes) : kind(kind), bytes_(bytes) {}
    const int kind;
    int word(qsizetype at) const { return at + 2 <= bytes_.size() ? qFromBigEndian<qint16>(bytes_.data() + at) : 0; }
    qint32 number(qsizetype at) const {
        return at + 4 <= bytes_.size() ? qFromBigEndian<qint32>(bytes_.data() + at) : 0;
    }
    QString text(qsizetype at, qsizetype length) const {
        at = std::clamp<qsizetype>(at, 0, bytes_.size());
        return Text::decode(bytes_.sliced(at, std::clamp<qsizetype>(length, 0, bytes_.size() - at))).trimmed();
    }
    double packed(qsizetype at) const {
        QByteArray digits;
        for (qsizetype i = at; i < at + 8 && i < bytes_.size(); ++i)
            for (const int code : {uchar(bytes_[i]) >> 4, uchar(bytes_[i]) & 15})
                digits += "0123456789.-E000"[code];
        while (digits.size() > 1 && digits[0] == '0' && digits[1] != '.') // older files have zeros before the sign
            digits.remove(0, 1);
        return Numbers::parseOr(QString::fromLatin1(digits), 0);
    }
    qsizetype size() const { return bytes_.size(); }

private:
    const QByteArrayView bytes_; // with number and length
};

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink) : file_(path), job_(job), sink_(sink) {}

    void read() {
        for (;;) {
            constexpr qsizetype least = 4;
            const QByteArrayView head = file_.Read(least);
            if (head.size() != least)
                throw CutFileError(QStringLiteral("Flyttfilen avslutas fel"));
            const int kind = qFromBigEndian<qint16>(head.data()), length = qFromBigEndian<quint16>(head.data() + 2);
            if (length < least)
                throw ExchangeError(QStringLiteral("Flyttfilen avslutas fel"));
            file_.Seek(file_.Position() - least);
            const QByteArrayView bytes = file_.Read(length);
            if (bytes.size() != length)
                throw CutFileError(QStringLiteral("Flyttfilen avslutas fel"));
            if (kind == 1)
                break;
            group(Group(kind, bytes));
        }
        if (!error_.isEmpty())
            throw ExchangeError(error_);
    }

private:
    struct Arc {
        PointD centre;
        double start, sweep; // radians
    };

    PointD place(const Group& g, qsizetype at) const { // north first
        return origin_ + PointD(g.number(at + 4), g.number(at)) * unit_;
    }
    static double degrees(qint32 angle) { // counter-clockwise from east
        const double fraction = std::abs(angle / turn) > 1 ? 0.25 : angle / turn;
        const double value = std::fmod(90 - 360 * fraction, 360);
        return value < 0 ? value + 360 : value;
    }

    void group(const Group& g) {
        switch (g.kind) {
        case 0:
            unit_ = g.word(496) == 0 ? 1 : 0.001;
            origin_ = {g.packed(506), g.packed(498)};
            return;
        case 10:
            object_ = {};
            arcs_.clear();
            kind_ = g.word(26);
            object_.name = g.text(14, 10);
            return;
        case 11:
            tag_ = g.text(8, g.word(4));
            return;
        case 15:
            object_.angle = degrees(g.number(4));
            return;
        case 17:
            object_.angle = degrees(g.number(4));
            object_.alignment = g.word(8) >= 1 && g.word(8) <= 9 ? g.word(8) : 1;
            object_.height = g.word(14) == noWord ? 0 : g.word(14) / 100.0;
            object_.spread = g.word(18) > 30000 ? 0 : g.word(18);
            return;
        case 31:
            return places(g);
        case 33:
            return arcs(g);
        case 35:
            return texts(g);
        case 2:
            return give();
        default:
            return;
        }
    }

    void places(const Group& g) {
        const qsizetype count = std::min<qsizetype>(quint16(g.word(4)), (g.size() - 6) / 8);
        object_.parts = {{}};
        for (qsizetype i = 0; i < count; ++i)
            object_.parts[0].push_back(place(g, 6 + 8 * i));
    }
    void arcs(const Group& g) {
        constexpr qsizetype size = 20;
        const qsizetype count = std::min<qsizetype>(quint16(g.word(4)), (g.size() - 6) / size);
        for (qsizetype i = 0; i < count; ++i) {
            const qsizetype at = 6 + size * i;
            constexpr double radians = 2 * std::numbers::pi / turn;
            const Arc arc{place(g, at + 4), g.number(at + 12) * radians, g.number(at + 16) * radians};
            if (!arcs_.emplace(g.word(at), arc).second)
                error_ = QStringLiteral("Fel i båge");
        }
    }
    void texts(const Group& g) {
        const int blocks = g.word(4);
        if (blocks == 0)
            error_ = QStringLiteral("AntTextBlock=0");
        qsizetype at = 6;
        for (int i = 0; i < blocks && at + 8 <= g.size(); ++i) {
            const int role = g.word(at + 2), length = g.word(at + 6);
            if (length < 0)
                break;
            const QString text = g.text(at + 8, length);
            if (g.word(at) != 0)
                error_ = QStringLiteral("TextTyp<>0. Text blir nog fel.");
            if (role == registerRole)
                object_.group = text;
            else
                object_.text += (object_.text.isEmpty() || role == 1 ? QString() : QStringLiteral("\n")) + text;
            at += 8 + length + 2;
        }
        if (blocks == 1)
            object_.text = object_.group = object_.text.isEmpty() ? object_.group : object_.text;
        hasText_ = true;
    }

    void give() {
        ExchangeObject object = std::exchange(object_, {});
        const QString tag = std::exchange(tag_, {});
        const bool hasText = std::exchange(hasText_, false);
        const int kind = std::exchange(kind_, 0);
        if (kind == 0 || object.parts.empty() || object.parts[0].empty())
            return;
        ExchangeObject::Part& part = object.parts[0];
        if (kind == LineKind) {
            constexpr std::size_t box = 2;
            if (part.size() < box + 2)
                return;
            part.erase(part.begin(), part.begin() + box);
            object.type = ObjectType::Line;
            addArcs(part);
        } else if (kind == TextKind) {
            if (!hasText) {
                error_ = QStringLiteral("TextPaket saknas");
                return;
            }
            if (part.size() > 3) { // a box, then the line that the text follows
                part.erase(part.begin(), part.begin() + 2);
                object.bend = part;
            }
            part.resize(1);
            object.type = ObjectType::Text;
            if (!tag.isEmpty())
                object.group = tag;
        } else if (kind != PointKind && kind != OtherPoint) {
            return;
        }
        sink_.take(std::move(object));
    }

    // An arc's entry names the place that ends it, from 1.
    void addArcs(ExchangeObject::Part& part) const {
        if (arcs_.empty())
            return;
        ExchangeObject::Part whole;
        for (std::size_t i = 0; i < part.size(); ++i) {
            if (const auto found = arcs_.find(int(i) + 1); found != arcs_.end() && !whole.empty()) {
                const Arc& arc = found->second;
                constexpr double most = 10000;
                const double radius = RivMath::Distance(whole.back(), arc.centre), mm = job_.unitGround / job_.unitMm;
                const int n =
                    int(std::min(most, 4 * std::sqrt(radius / mm) * std::abs(arc.sweep) / (2 * std::numbers::pi)));
                for (int k = 1; k <= n; ++k) {
                    const double angle = -(arc.start - std::numbers::pi / 2 + k * arc.sweep / (n + 1));
                    whole.push_back(arc.centre + PointD(std::cos(angle), std::sin(angle)) * radius);
                }
            }
            whole.push_back(part[i]);
        }
        part = std::move(whole);
    }

    TFIOUbe file_;
    const ImportJob& job_;
    ImportSink& sink_;
    PointD origin_;
    double unit_ = 1; // metres
    int kind_ = 0;
    ExchangeObject object_;
    std::map<int, Arc> arcs_;
    QString tag_, error_;
    bool hasText_ = false;
};

} // namespace

MapFormat ExImFlyt::format() {
    // clang-format off
    return {.word = QStringLiteral("FF"), .caption = QStringLiteral("FlyttFil"), .importCaption = QStringLiteral("FlyttFil"),
        .endings = {QStringLiteral(".ff")},
        .writer = Format::writesFile<Writer>,
        .exportParameters = {
            {1, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().title, QStringLiteral("Rubrik:")); }},
            {2, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().signature, QStringLiteral("SkapSign:")); }},
            {3, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().system, QStringLiteral("Plan system:")); }},
            {4, [](Fields& f, ExportJob& j) { FormatFields::integer(f, j.parameters.of<Out>().scale, 0, 999999999, QStringLiteral("Orginalskala:")); }},
            {5, [](Fields& f, ExportJob& j) { FormatFields::oneOf(f, j.parameters.of<Out>().precision, {QStringLiteral("0"), QStringLiteral("-3")}, QStringLiteral("BasXYPrec")); }},
            {6, [](Fields& f, ExportJob& j) { FormatFields::oneOf(f, j.parameters.of<Out>().origin, {QStringLiteral("Plan"), QStringLiteral("Höjd")}, QStringLiteral("Ursprungs typ")); }},
            {7, [](Fields& f, ExportJob& j) { FormatFields::oneOf(f, j.parameters.of<Out>().checkIn, {QStringLiteral("Ospecificerad"), QStringLiteral("Till geodatabanken")}, QStringLiteral("Check in mark")); }},
            {8, [](Fields& f, ExportJob& j) { FormatFields::oneOf(f, j.parameters.of<Out>().technique, {QStringLiteral("Ospecificerad"), QStringLiteral("Bordsdigitaliserning"), QStringLiteral("Skärmdigitaliserning"), QStringLiteral("Scanning")}, QStringLiteral("Teknik")); }},
            {9, [](Fields& f, ExportJob& j) { FormatFields::oneOf(f, j.parameters.of<Out>().underlay, {QStringLiteral("Ospecificerat"), QStringLiteral("Äldre geodetiskt"), QStringLiteral("Moderernt geodetiskt"), QStringLiteral("Fotogrammetriskt"), QStringLiteral("Ortofoto")}, QStringLiteral("Underlag")); }}},
        .read = Format::reads<Reader>,
        .fresh = [](ExportJob& j) { j.parameters.of<Out>() = {.signature = QStringLiteral("RIV"), .system = QStringLiteral("Rikets system")}; }};
    // clang-format on
}
