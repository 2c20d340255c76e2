// KF-85: records of fixed fields between commas, a place as "K,north,east" from the origin that the H record tells.
#include "platform/base/Dates.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QDate>

namespace {

struct Out {
    QString officer = {}, message = {}, system = QStringLiteral("RIKETS NÄT");
};

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job)
        : job_(job), own_(job.parameters.of<Out>()), file_(path),
          origin_(std::floor(job.extent.west), std::floor(job.extent.south)) {
        head();
    }

    void write(const ExchangeObject& object) override {
        if (object.type == ObjectType::Line || object.type == ObjectType::Area) {
            for (const auto& part : object.parts)
                line(object, part);
            return;
        }
        const PointD at = object.parts[0][0];
        const double gon = Angles::gonOf(object);
        if (object.type == ObjectType::Point) {
            right(u"S", 1);
            right(name(object, 10), 9);
            right(Numbers::formatFixed(gon, 2), 6);
            right(u"1.00", 5);
            right(u"1.00", 5);
            place(at);
            last(u" ", 8);
            return;
        }
        left(u"T", 1);
        right(name(object, 60), 9);
        left(QString::number(otherRows(object.alignment)), 1); // from above, as the map
        right(Numbers::formatFixed(gon, 2), 6);
        right(Numbers::formatFixed(object.height, 2), 5);
        right(Numbers::formatFixed(object.width, 2), 5);
        right(u" ", 5);
        place(at);
        last(u" ", 8);
        left(u"U", 1);
        left(u" ", 2);
        const QString text = oneLine(object.text);
        last(text, text.size());
    }
    void finish() override {
        last(u"E", 1);
        ExchangeFile::finish({&file_});
    }

private:
    void put(const QString& text, char end) {
        file_.text(text);
        file_.put(QByteArrayView(&end, 1));
    }
    void left(QStringView text, qsizetype width) { put(text.toString().leftJustified(width, u' ', true), ','); }
    void right(QStringView text, qsizetype width) { put(text.toString().rightJustified(width, u' ', true), ','); }
    void last(QStringView text, qsizetype width) {
        put(text.toString().rightJustified(width, u' ', true), ';');
        file_.line();
    }
    static QString whole(double value) { return Numbers::formatFixed(value, 0) + u'.'; }

    void head() {
        const double scale = job_.unitMm > 0 ? job_.unitGround * 1000 / job_.unitMm : 0;
        left(u"G", 1);
        left(u"RITVY", 16);
        left(job_.mapName, 6);
        left(u"G", 1);
        left(own_.system, 32);
        left(u"K", 1);
        last(u" 0", 2);
        left(u"H", 1);
        right(whole(origin_.y), 8);
        right(whole(origin_.x), 8);
        right(u"0.", 8);
        right(u"0.", 8);
        right(whole(job_.extent.north - origin_.y), 8);
        right(whole(job_.extent.east - origin_.x), 8);
        right(Numbers::formatFixed(scale, 0), 8);
        last(u"0", 3);
        left(u"J", 1);
        left(own_.officer, 16);
        left(u" ", 16);
        left(u" ", 6);
        last(QDate::currentDate().toString(Qt::ISODate), 10);
        left(u"F", 1);
        put(own_.message.leftJustified(62, u' ', true), ';');
        file_.line();
    }

    static QString name(const ExchangeObject& object, int kind) {
        return !object.name.isEmpty() ? object.name
                                      : QStringLiteral("0000%1%2").arg(object.code, 3, 10, QLatin1Char('0')).arg(kind);
    }
    void fill(PointD at) { // the row's two numbers
        constexpr qsizetype width = 11;
        char* field = row_.data() + 4;
        for (const double value : {at.y - origin_.y, at.x - origin_.x}) {
            number_.resize(0);
            Numbers::appendFixed(number_, value, job_.decimals);
            if (job_.decimals <= 0)
                number_ += '.';
            const qsizetype length = std::min(number_.size(), width);
            std::copy_n(number_.constData(), length, std::fill_n(field, width - length, ' '));
            field += width + 1;
        }
    }
    void place(PointD at) { // "K, 6344000.00, 1450000.00,"
        fill(at);
        file_.put(QByteArrayView(row_).sliced(2, 26));
    }
    void line(const ExchangeObject& object, const ExchangeObject::Part& part) {
        right(u"L", 1);
        right(name(object, object.source == ObjectType::Area ? 40 : 20), 9);
        file_.put("        , 0.00, 0.00,0,  0.00, 0.00, 0.00,            ;\r\n");
        for (std::size_t i = 0; i < part.size(); ++i) {
            fill(part[i]);
            row_[row_.size() - 4] = i + 1 < part.size() ? 'L' : 'E';
            file_.put(row_);
        }
    }

    const ExportJob& job_;
    const Out& own_;
    ExchangeFile file_;
    const PointD origin_;                                                     // as it is written
    QByteArray number_, row_ = "M,K,           ,           ,        ,L;\r\n"; // of a line's node
};

// ---- reading; columns are counted from 1 ----

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink) : file_(path), job_(job), sink_(sink) {}

    void read() {
        QByteArrayView line;
        bool whole = false;
        while (!whole && file_.ReadLine(line)) {
            whole = line.startsWith('E');
            const char kind = line.isEmpty() ? ' ' : line[0];
            if (kind != 'M')
                give();
            if (kind == 'H') {
                NumbersIn numbers(from(line, 3));
                if (!numbers.place(origin_.y, origin_.x))
                    origin_ = {};
            } else if (kind == 'L') {
                name_ = nameOf(line);
                arc_.reset();
            } else if (kind == 'M') {
                node(line);
            } else if (kind == 'S') {
                point(line);
            } else if (kind == 'T') {
                text(line);
            }
        }
        give();
        if (!whole)
            throw CutFileError();
    }

private:
    static QByteArrayView from(QByteArrayView line, qsizetype column) {
        return line.sliced(std::min(column - 1, line.size()));
    }
    static char at(QByteArrayView line, qsizetype column) { return column <= line.size() ? line[column - 1] : ' '; }
    static QString nameOf(QByteArrayView line) {
        return Text::decode(from(line, 3).first(std::min<qsizetype>(9, from(line, 3).size()))).trimmed();
    }
    // A number whose field ends at a column or before.
    static std::optional<double> field(QByteArrayView line, qsizetype column, qsizetype end) {
        const QByteArrayView there = from(line, column);
        const qsizetype comma = std::find(there.begin(), there.end(), ',') - there.begin();
        return column + comma - 1 <= end ? NumbersIn(there.first(comma)).next() : std::nullopt;
    }
    std::optional<PointD> place(QByteArrayView line, qsizetype column) const {
        PointD place;
        if (at(line, column) != 'K' || !NumbersIn(from(line, column + 2)).place(place.y, place.x))
            return {};
        return place + origin_;
    }

    void node(QByteArrayView line) {
        const auto here = place(line, 3);
        if (!here)
            return;
        if (arc_ && !part_.empty())
            addArc(*here);
        else
            part_.push_back(*here);
        arc_.reset();
        const char kind = at(line, 38);
        if (kind == 'M') {
            PointD centre;
            if (NumbersIn(from(line, 43)).place(centre.y, centre.x))
                arc_ = Arc{centre + origin_, 0, at(line, 40) != '-', false};
        } else if (kind == 'R' || kind == 'S') {
            if (const auto radius = NumbersIn(from(line, 40)).next(); radius && *radius != 0)
                arc_ = Arc{{}, std::abs(*radius), *radius > 0, kind == 'S'};
        }
    }

    void addArc(PointD to) {
        const PointD from = part_.back(), chord = to - from;
        PointD centre = arc_->centre;
        if (arc_->radius > 0) {
            const double half = RivMath::Distance(from, to) / 2;
            if (half <= 0 || arc_->radius < half) { // there is no such arc
                part_.push_back(to);
                return;
            }
            const double away = std::sqrt(arc_->radius * arc_->radius - half * half) / (2 * half);
            const double side = arc_->clockwise != arc_->large ? -away : away;
            centre = (from + to) * 0.5 + PointD(-chord.y, chord.x) * side;
        }
        const auto arc = arcPoints(centre, from, to, arc_->clockwise, job_.tolerance());
        part_.insert(part_.end(), arc.begin() + 1, arc.end());
    }

    void point(QByteArrayView line) {
        const auto here = place(line, 32);
        if (!here)
            return;
        ExchangeObject object;
        object.name = nameOf(line);
        object.parts = {{*here}};
        object.angle = Angles::degrees(field(line, 13, 23).value_or(0));
        sink_.take(std::move(object));
    }

    void text(QByteArrayView line) {
        const auto here = place(line, 40);
        if (!here)
            return;
        constexpr double plain = 2, least = 0.1;
        ExchangeObject object;
        object.type = ObjectType::Text;
        object.name = nameOf(line);
        object.parts = {{*here}};
        object.angle = Angles::degrees(field(line, 15, 23).value_or(0));
        const double height = field(line, 22, 29).value_or(0);
        object.height = height >= least ? height : plain;
        const char alignment = at(line, 13);
        object.alignment = otherRows(alignment >= '1' && alignment <= '9' ? alignment - '0' : 7);
        QByteArrayView next;
        if (!file_.ReadLine(next) || !next.startsWith('U') || next.size() < 7)
            return;
        object.text = Text::decode(next.sliced(5).chopped(1));
        sink_.take(std::move(object));
    }

    void give() {
        if (part_.empty())
            return;
        ExchangeObject object;
        object.type = ObjectType::Line;
        object.name = name_;
        object.parts = {std::exchange(part_, {})};
        sink_.take(std::move(object));
    }

    struct Arc {
        PointD centre;
        double radius; // 0: the centre is known
        bool clockwise, large;
    };
    TFIOUbe file_;
    const ImportJob& job_;
    ImportSink& sink_;
    PointD origin_;
    QString name_;
    ExchangeObject::Part part_;
    std::optional<Arc> arc_;
};

} // namespace

MapFormat Kf::format() {
    // clang-format off
    return {.word = QStringLiteral("KF"), .caption = QStringLiteral("KF-85"), .importCaption = QStringLiteral("KF-85"),
        .endings = {QStringLiteral(".kf")},
        .writer = Format::writesFile<Writer>,
        .exportParameters = {
            {1, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().officer, QStringLiteral("Handläggare:")); }},
            {2, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().message, QStringLiteral("Övriga meddelande:")); }},
            {3, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().system, QStringLiteral("Koordinatsystem:")); }}},
        .read = Format::reads<Reader>,
        .fresh = [](ExportJob& j) { j.parameters.of<Out>() = {.system = QStringLiteral("Rikets system")}; }};
    // clang-format on
}
