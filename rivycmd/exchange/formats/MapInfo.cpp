// MapInfo's exchange files: graphic objects as text (*.mif) and one record for each (*.mid). What an object looks like
// stands behind it, and is its code when the record does not tell it:
//
//     PLINE 2
//     1450000.00 6344000.00
//     1450100.00 6344000.00
//     PEN (1,2,0)
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/frProjektion.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/files/Records.h"
#include "rivycmd/exchange/formats/Formats.h"

namespace {

constexpr double boxHeight = 1.47; // of a text, in heights of its letters
constexpr double baseLine = 0.83;  // below the top of the box, in heights of the box

struct Datum {
    int number;
    TProjektion::Ellipsoid ellipsoid;
};
constexpr Datum datums[]{
    {33, TProjektion::Grs80}, {1011, TProjektion::Bessel}, {104, TProjektion::Wgs84}, {112, TProjektion::Bessel}};

struct Out {
    QChar delimiter = u' ';
    QString clause = QStringLiteral("Coordsys Nonearth Units \"m\"");
    QString proposed = QStringLiteral(" "); // an editor's: which columns it proposes, J or N for each
    QStringList columns = {};
    QString styles = {}; // spec of an "Sm" file
};
struct In {
    bool codeFromField = false; // of the MID file, else from the style
};

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QStringList& paths, const ExportJob& job)
        : job_(job), own_(job.parameters.of<Out>()), mif_(paths[0]), mid_(paths[1]) {
        head();
    }

    void write(const ExchangeObject& object) override {
        switch (object.type) {
        case ObjectType::Line:
            for (const auto& part : object.parts) {
                mif_.put("PLINE ");
                places(part);
                clause("PEN", style(object, u"1,2,0"));
                row(object);
            }
            return;
        case ObjectType::Area:
            return area(object);
        case ObjectType::Point:
            return point(object);
        case ObjectType::Text:
            return text(object);
        case ObjectType::Symbol:
            place("POINT ", object.parts[0][0]);
            clause("SYMBOL", object.text + u',' + style(object, u"0,20,\"Arial\",0") + u',' +
                                 Numbers::formatFixed(Angles::degrees(Angles::gonOf(object)), 2));
            return row(object);
        }
    }
    void finish() override { ExchangeFile::finish({&mif_, &mid_}); }

private:
    void head() {
        mif_.line(u"Version 300");
        mif_.line(u"Charset \"WindowsLatin1\"");
        mif_.line(QStringLiteral("Delimiter \"%1\"").arg(own_.delimiter));
        mif_.text(coordinateSystem());
        mif_.put(" Bounds (");
        const auto corner = [this](double x, double y) {
            mif_.number(x, job_.decimals);
            mif_.put(",");
            mif_.number(y, job_.decimals);
        };
        corner(job_.extent.west, job_.extent.south);
        mif_.put(") (");
        corner(job_.extent.east, job_.extent.north);
        mif_.put(")\r\n");
        for (const QString& line : columns())
            mif_.line(line);
        mif_.line(u"DATA");
    }

    QString coordinateSystem() const {
        const TProjektion& p = job_.projection;
        if (p.ellipsoid == TProjektion::Own)
            return own_.clause;
        const auto* datum = std::find_if(std::begin(datums), std::end(datums),
                                         [&](const Datum& d) { return d.ellipsoid == p.ellipsoid; });
        QStringList values{QStringLiteral("CoordSys Earth Projection 8"),
                           QString::number(datum == std::end(datums) ? 1 : datum->number), QStringLiteral("\"m\"")};
        for (const double value : {RivMath::ParseDmsDegrees(p.meridian), 0.0, p.scale, p.falseEasting, p.falseNorthing})
            values += Numbers::formatGeneral(value);
        return values.join(QStringLiteral(", "));
    }

    QStringList columns() {
        QStringList lines = own_.columns;
        const bool own = lines.value(0).startsWith(u"COLUMNS", Qt::CaseInsensitive);
        for (std::size_t i = 0; i < job_.columns.size(); ++i)
            if (job_.columns[i].isName)
                textKey_ = own ? lines.value(qsizetype(i) + 1).contains(u"CHAR(", Qt::CaseInsensitive)
                               : job_.columns[i].type == 'S';
        if (own)
            return lines.replaceInStrings(QStringLiteral("#DECI#"), QString::number(job_.decimals));
        if (job_.columns.empty())
            return lines << QStringLiteral("Columns 1") << QStringLiteral("  Objekt_Name Char(9)");
        lines += QStringLiteral("Columns %1").arg(job_.columns.size());
        for (const ExportColumn& column : job_.columns) {
            const QString type = column.type == 'F'
                                     ? QStringLiteral("Decimal(%1,%2)").arg(column.width).arg(column.decimals)
                                 : column.type == 'I' ? QStringLiteral("Integer")
                                                      : QStringLiteral("Char(%1)").arg(column.width);
            lines += QStringLiteral("  ") + column.name.left(25) + QStringLiteral("  ") + type;
        }
        return lines;
    }

    QString style(const ExchangeObject& object, QStringView otherwise) const {
        const QString& style = job_.styles.of(object).name;
        return style.isEmpty() ? otherwise.toString() : style;
    }
    void clause(const char* keyword, const QString& style) {
        mif_.put(keyword);
        mif_.put(" (");
        mif_.text(style);
        mif_.put(")\r\n");
    }
    void place(const char* keyword, PointD at) {
        mif_.put(keyword);
        mif_.place(at, job_.decimals);
        mif_.put("\r\n");
    }
    void places(const ExchangeObject::Part& part) {
        mif_.put(QByteArray::number(qulonglong(part.size())).leftJustified(9));
        mif_.put("\r\n");
        for (const PointD& at : part) {
            mif_.place(at, job_.decimals);
            mif_.put("\r\n");
        }
    }

    void area(const ExchangeObject& object) {
        mif_.put("REGION " + QByteArray::number(qulonglong(object.parts.size())) + "\r\n");
        for (const auto& ring : object.parts)
            places(ring);
        const QString both = style(object, u"4,0,255");
        if (const QString pen = both.section(u';', 1); !pen.isEmpty())
            clause("PEN", pen);
        clause("BRUSH", both.section(u';', 0, 0));
        row(object);
    }

    void point(const ExchangeObject& object) {
        place("POINT ", object.parts[0][0]);
        QString symbol = style(object, u"41,0,40");
        if (symbol.count(u',') == 4) // a letter of a font, which can be turned
            symbol += u',' + Numbers::formatFixed(Angles::degrees(Angles::gonOf(object)), 0);
        clause("SYMBOL", symbol);
        row(object);
    }

    // The box stands unturned at the text's upper left corner, about which the text is turned.
    void text(const ExchangeObject& object) {
        QString text = oneLine(object.text);
        double height = job_.ground(object.height) * boxHeight;
        if (!object.lineBreak.isNull() && object.source != ObjectType::Point) {
            height *= double(text.count(object.lineBreak) + 1);
            text.replace(object.lineBreak, QStringLiteral("\\n"));
        }
        const double angle = Angles::degrees(Angles::gonOf(object));
        const double up = (angle + 90) * std::numbers::pi / 180;
        const PointD top = object.parts[0][0] + PointD(std::cos(up), std::sin(up)) * (baseLine * height);
        mif_.text(QStringLiteral("TEXT ") + Records::quoted(text));
        mif_.put("\r\n");
        mif_.place({top.x, top.y - height}, job_.decimals);
        mif_.put(" ");
        mif_.place({top.x + job_.ground(object.width), top.y}, job_.decimals);
        mif_.put("\r\n");
        clause("FONT", style(object, u"\"Arial\",0,0,0"));
        if (angle != 0)
            mif_.line(QStringLiteral("ANGLE ") + Numbers::formatFixed(angle, 2));
        row(object);
    }

    void row(const ExchangeObject& object) {
        const QString name = !object.name.isEmpty() ? object.name
                             : textKey_             ? object.letterOfCode() + QString::number(object.code)
                                                    : QString::number(object.code);
        ++rows_;
        if (job_.columns.empty())
            return mid_.line(textKey_ ? Records::quoted(name) : name);
        QStringList values;
        for (std::size_t i = 0; i < job_.columns.size(); ++i) {
            const ExportColumn& column = job_.columns[i];
            const QString value = column.isNumber
                                      ? QString::number(rows_)
                                      : oneLine(column.isName ? name : object.attributes.value(qsizetype(i)));
            values += column.type == 'S' ? Records::quoted(value) : value.trimmed();
        }
        mid_.line(values.join(own_.delimiter));
    }

    const ExportJob& job_;
    const Out& own_;
    ExchangeFile mif_, mid_;
    bool textKey_ = true;
    int rows_ = 0;
};

// ---- reading ----

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink)
        : job_(job), sink_(sink), records_(Paths::withExtension(path, QStringLiteral(".MID"))),
          needsRecords_(job.parameters.of<In>().codeFromField || job.input.attributes), mif_(path) {
        if (Paths::fileExists(records_)) // else it only tells how many objects there should be
            mid_.emplace(records_);
        else if (needsRecords_)
            throw ExchangeError(QStringLiteral("Attribut filen %1 saknas.").arg(records_));
    }

    void read() {
        while (next())
            statement();
        give();
        cut_ |= unsure_ && !mif_.lineEnded();
        QByteArrayView line;
        while (mid_ && !cut_ && mid_->ReadLine(line))
            cut_ = !line.trimmed().isEmpty();
        if (cut_ || (rowsMissing_ && needsRecords_))
            throw CutFileError();
        if (rowsMissing_)
            sink_.note(QStringLiteral("OBS!! Rader saknas i %1.").arg(Paths::nameOf(records_)));
    }

private:
    // The next line that begins with a word.
    bool next() {
        if (std::exchange(again_, false))
            return true;
        while (mif_.ReadLine(line_)) {
            line_ = line_.trimmed();
            if (keyword())
                return true;
        }
        return false;
    }

    void statement() {
        if (keyword_ == "CHARSET")
            letters_.setUtf8(data_);
        else if (keyword_ == "DELIMITER")
            delimiter_ = data_.size() > 1 ? QLatin1Char(data_[1]) : delimiter_;
        else if (keyword_ == "COLUMNS")
            columns();
        else if (keyword_ == "COORDSYS")
            sink_.projection(coordinateSystem(letters_(data_)));
        else if (keyword_ == "PEN")
            pen_ = style();
        else if (keyword_ == "BRUSH")
            brush_ = style();
        else if (keyword_ == "FONT")
            font_ = style();
        else if (keyword_ == "SYMBOL")
            symbol();
        else if (keyword_ == "ANGLE")
            angle_ = NumbersIn(data_).next().value_or(0);
        else
            graphic();
    }

    // ---- the head ----

    void columns() {
        QStringList names;
        constexpr int most = 255; // that a table can have
        const int count = int(std::clamp(NumbersIn(data_).next().value_or(0), 0.0, double(most)));
        QByteArrayView line;
        while (names.size() < count && mif_.ReadLine(line))
            names += letters_(line.trimmed()).section(u' ', 0, 0).section(u'\t', 0, 0);
        sink_.fieldNames(names, QStringLiteral("MIF filen"), [this](int field) {
            if (!job_.parameters.of<In>().codeFromField)
                return false;
            TFIOUbe rows(records_);
            return Records::allDiffer([&]() -> std::optional<QString> {
                QByteArrayView row;
                if (!rows.ReadLine(row))
                    return {};
                return Records::split(letters_(row), delimiter_).value(field);
            });
        });
    }

    // 'Earth Projection 8, 33, "m", 15, 0, 0.9996, 500000, 0 Bounds (...'; many programs leave the bounds out.
    static std::optional<TProjektion> coordinateSystem(const QString& text) {
        const QStringList values = text.toUpper().split(u',');
        constexpr int count = 8;
        const auto number = [&](int i) { return NumbersIn(values[i].toLatin1()).next(); };
        if (values.size() < count || values[0].simplified() != QLatin1String("EARTH PROJECTION 8") ||
            values[2].trimmed() != QLatin1String("\"M\""))
            return {};
        for (int i = 3; i < count; ++i)
            if (!number(i))
                return {};
        const int wanted = int(number(1).value_or(0));
        const auto* datum =
            std::find_if(std::begin(datums), std::end(datums), [&](const Datum& d) { return d.number == wanted; });
        if (datum == std::end(datums) || *number(4) != 0)
            return {};
        TProjektion result;
        result.ellipsoid = datum->ellipsoid;
        result.meridian = RivMath::FormatDms(*number(3));
        result.scale = *number(5);
        result.falseEasting = *number(6);
        result.falseNorthing = *number(7);
        return frProjektion::OnEllipsoid(result);
    }

    // ---- styles ----

    QString style() const { // what stands in the parentheses
        return letters_(data_).section(u'(', 1).section(u')', 0, 0);
    }

    void symbol() {
        symbol_ = style();
        const QStringList values = symbol_.split(u',');
        constexpr int ofLetter = 6; // shape, colour, size, font, style, turn
        angle_ = 0;
        if (values.size() < ofLetter)
            return;
        symbol_ = values.first(ofLetter - 1).join(u',');
        angle_ = Numbers::parseOr(values[ofLetter - 1], 0);
        fontName_ = QString(values[3]).remove(u'"').trimmed();
        shape_ = values[0].trimmed();
        afterShape_ = symbol_.section(u',', 1);
    }

    // ---- objects ----

    bool isObject() const {
        static const QByteArrayList objects{"POINT", "PLINE",  "LINE", "RECT",       "ROUNDRECT",  "ELLIPSE",
                                            "ARC",   "REGION", "TEXT", "MULTIPOINT", "COLLECTION", "NONE"};
        return objects.contains(keyword_);
    }

    void graphic() {
        if (!isObject())
            return;
        give();
        record();
        if (keyword_ == "COLLECTION") {
            collected_ = int(std::clamp(NumbersIn(data_).next().value_or(0), 0.0, 3.0));
            return;
        }
        object_ = {};
        kind_ = keyword_;
        if (kind_ == "PLINE")
            lines(data_.size() >= 8 && data_.first(8).compare("MULTIPLE", Qt::CaseInsensitive) == 0);
        else if (kind_ == "REGION" || kind_ == "MULTIPOINT")
            lines(true);
        else if (kind_ == "TEXT")
            text();
        else if (kind_ != "NONE")
            figure();
    }

    // One for each object; the parts of a collection share theirs.
    void record() {
        if (collected_ > 0) {
            --collected_;
            return;
        }
        row_.clear();
        QByteArrayView line;
        if (mid_ && !mid_->ReadLine(line))
            rowsMissing_ = true;
        else if (needsRecords_ && !line.trimmed().isEmpty())
            row_ = Records::split(letters_(line), delimiter_);
    }

    // Places, one a line. A line with one number tells how many follow, and begins another part.
    void lines(bool several) {
        std::vector<ExchangeObject::Part>& parts = object_.parts;
        parts.emplace_back();
        const double told = NumbersIn(data_).next().value_or(0);
        const bool ofParts = several && kind_ != "MULTIPOINT";
        double places = ofParts ? 0 : told; // of the last part
        bool ended = false;
        while (!ended && mif_.ReadLine(line_)) {
            line_ = line_.trimmed();
            ended = line_.isEmpty() || (line_[0] != '-' && (line_[0] < '0' || line_[0] > '9'));
            if (ended) {
                again_ = !line_.isEmpty() && keyword();
                break;
            }
            NumbersIn numbers(line_);
            const auto x = numbers.next(), y = x ? numbers.next() : std::nullopt;
            if (y) {
                parts.back().push_back({*x, *y});
                continue;
            }
            places = x.value_or(0);
            if (several && !parts.back().empty())
                parts.emplace_back();
        }
        cut_ |= !ended && (double(parts.back().size()) < places || (ofParts && double(parts.size()) < told));
        std::erase_if(parts, [](const auto& part) { return part.empty(); });
        object_.type = kind_ == "REGION"       ? ObjectType::Area
                       : kind_ == "MULTIPOINT" ? ObjectType::Point
                                               : ObjectType::Line;
        object_.regroup = kind_ == "REGION" && parts.size() > 1;
    }

    // Splits the line into its first word, in capitals, and the rest.
    bool keyword() {
        const auto letter = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); };
        const qsizetype length = std::find_if_not(line_.begin(), line_.end(), letter) - line_.begin();
        keyword_ = line_.first(length).toByteArray().toUpper();
        data_ = line_.sliced(length).trimmed();
        unsure_ = isObject() || (data_.contains('(') && !data_.contains(')'));
        return length > 0;
    }

    void figure() {
        NumbersIn numbers(data_);
        PointD a, b;
        if (!numbers.place(a.x, a.y))
            return;
        if (kind_ == "POINT") {
            object_.parts = {{a}};
            return;
        }
        object_.type = ObjectType::Line;
        if (!numbers.place(b.x, b.y))
            return;
        if (kind_ == "LINE") {
            object_.parts = {{a, b}};
        } else if (kind_ == "ARC" || kind_ == "ELLIPSE") {
            double from = 0, to = kind_ == "ARC" ? 90 : 360;
            if (kind_ == "ARC" && !numbers.place(from, to))
                from = 0, to = 90;
            object_.parts = {ellipse(a, b, from, to)};
        } else {
            object_.parts = {{a, {a.x, b.y}, b, {b.x, a.y}, a}};
        }
    }

    ExchangeObject::Part ellipse(PointD a, PointD b, double from, double to) const {
        constexpr double turn = 2 * std::numbers::pi;
        const PointD centre = (a + b) * 0.5, radius{std::abs(b.x - a.x) / 2, std::abs(b.y - a.y) / 2};
        double sweep = std::fmod((to - from) / 360, 1.0) * turn;
        if (sweep <= 1e-9)
            sweep += turn;
        const double start = from * turn / 360;
        const int n = chords(std::max(radius.x, radius.y), sweep, job_.tolerance());
        ExchangeObject::Part part;
        for (int k = 0; k <= n; ++k) {
            const double angle = start + sweep * k / n;
            part.push_back({centre.x + radius.x * std::cos(angle), centre.y + radius.y * std::sin(angle)});
        }
        if (sweep == turn)
            part.back() = part.front();
        return part;
    }

    void text() {
        object_.type = ObjectType::Text;
        QString text = letters_(data_);
        QByteArrayView line;
        if (text.isEmpty() && mif_.ReadLine(line))
            text = letters_(line).trimmed();
        if (text.startsWith(u'"'))
            text.remove(0, 1);
        if (text.endsWith(u'"'))
            text.chop(1);
        object_.text = text.replace(QStringLiteral("\"\""), QStringLiteral("\"")).trimmed();
        object_.text.replace(QStringLiteral("\\n"), QStringLiteral("\n"));
        angle_ = 0;
        cut_ |= !mif_.ReadLine(line);
        if (cut_)
            return;
        NumbersIn numbers(line);
        if (!numbers.place(low_.x, low_.y) || !numbers.place(high_.x, high_.y) || object_.text.isEmpty())
            return;
        object_.parts = {{{low_.x, high_.y}}};
    }

    void placeText() {
        const double height = high_.y - low_.y, down = (angle_ - 90) * std::numbers::pi / 180;
        PointD& at = object_.parts[0][0];
        at = at + PointD(std::cos(down), std::sin(down)) * (baseLine * height);
        if (angle_ != 0) {
            const double along = angle_ * std::numbers::pi / 180;
            object_.towards = at + PointD(std::cos(along), std::sin(along)) * (high_.x - low_.x);
        }
        object_.height = height / job_.unitGround / boxHeight * job_.unitMm / double(object_.text.count(u'\n') + 1);
    }

    // What is pending, now that its style is known.
    void give() {
        ExchangeObject object = std::move(object_);
        object_ = {};
        if (object.parts.empty())
            return;
        object_ = std::move(object);
        if (object_.type == ObjectType::Text)
            placeText();
        if (!row_.isEmpty()) {
            object_.attributes = row_;
            object_.recordNames = job_.parameters.of<In>().codeFromField;
        }
        object_.name = object_.type == ObjectType::Area ? brush_ : object_.type == ObjectType::Text ? font_ : pen_;
        if (object_.type == ObjectType::Point)
            return points();
        sink_.take(std::exchange(object_, {}));
    }

    void points() {
        const bool asSymbol = !object_.recordNames && !fontName_.isEmpty() &&
                              (sink_.named(ObjectType::Symbol, afterShape_) || !job_.input.reads(ObjectType::Point));
        object_.type = asSymbol ? ObjectType::Symbol : ObjectType::Point;
        object_.name = asSymbol ? afterShape_ : symbol_;
        object_.text = asSymbol ? shape_ : QString();
        object_.alignment = 5;
        object_.font = fontName_;
        object_.letter = Numbers::parseIntOr(shape_, 0);
        object_.angle = std::exchange(angle_, 0);
        const std::vector<ExchangeObject::Part> parts = std::move(object_.parts);
        for (const auto& part : parts)
            for (const PointD& at : part) {
                ExchangeObject one = object_;
                one.parts = {{at}};
                sink_.take(std::move(one));
            }
        object_ = {};
    }

    const ImportJob& job_;
    ImportSink& sink_;
    const QString records_;
    const bool needsRecords_;
    TFIOUbe mif_;
    std::optional<TFIOUbe> mid_;
    FileLetters letters_;
    QByteArrayView line_, data_;
    QByteArray keyword_, kind_;
    bool again_ = false; // the line that ended an object is still to be read
    bool cut_ = false, rowsMissing_ = false;
    bool unsure_ = false; // the last statement could go on where it ends
    QChar delimiter_ = u',';
    QStringList row_;
    int collected_ = 0; // objects that belong to the row
    ExchangeObject object_;
    PointD low_, high_; // the box of a text
    double angle_ = 0;
    QString pen_ = QStringLiteral("1"), brush_ = pen_, font_ = pen_, symbol_ = pen_, shape_, afterShape_, fontName_;
};

// ---- parameters ----

void delimiter(Fields& f, ExportJob& job) {
    QChar& own = job.parameters.of<Out>().delimiter;
    QString text = own == u' ' ? QString() : QString(own);
    if (FormatFields::text(f, text, QStringLiteral("Delimeter:")))
        own = text.isEmpty() ? u' ' : text[0];
}

} // namespace

MapFormat MapInfo::format() {
    // clang-format off
    return {.word = QStringLiteral("MIF"), .caption = QStringLiteral("MIF (MapInfo interchanged format)"), .importCaption = QStringLiteral("MIF (MapInfo)"),
        .endings = {QStringLiteral(".mif"), QStringLiteral(".mid")},
        .writer = Format::writesSet<Writer>,
        .exportParameters = {
            {1, delimiter},
            {2, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().clause, QStringLiteral("Koordinat systen:")); }},
            {3, [](Fields& f, ExportJob& j) { if (!f.forming()) FormatFields::text(f, j.parameters.of<Out>().proposed, {}); }},
            {4, [](Fields& f, ExportJob& j) { FormatFields::firstLine(f, j.parameters.of<Out>().columns); }},
            {5, [](Fields& f, ExportJob& j) { FormatFields::furtherLines(f, j.parameters.of<Out>().columns, 5); }},
            {6, [](Fields& f, ExportJob& j) { f.spec(j.parameters.of<Out>().styles, QStringLiteral("Manér uppgifter:"), QStringLiteral("Sm")); }}},
        .read = Format::reads<Reader>,
        .importParameters = {{1, [](Fields& f, ImportJob& j) { bool& field = j.parameters.of<In>().codeFromField; bool style = !field; FormatFields::oneOf(f, style, {QStringLiteral("Fält i MID filen. (se fliken Parameter)"), QStringLiteral("Manéret")}, QStringLiteral("Detalj-kod från:")); field = !style; }}},
        .lowerLeft = [](const ExportJob&) { return true; },
        .styles = [](const ExportJob& j) { return j.parameters.of<Out>().styles; },
        .fresh = [](ExportJob& j) { j.parameters.of<Out>() = {.proposed = QStringLiteral("JNN"), .columns = {QStringLiteral("Columns 1"), QStringLiteral("   Objekt_Name Char(9)")}}; },
        .lines = MapFormat::Lines{
            .caption = QStringLiteral("Kolumner i MID filen"), .of = [](ExportJob& j) -> QStringList& { return j.parameters.of<Out>().columns; },
            .proposalCaption = QStringLiteral("Uppgifter i MID filen"), .heading = QStringLiteral("Columns %1"),
            .proposals = {{"CheckBoxObjektKod", QStringLiteral("Objekt kod"), {QStringLiteral("  Objekt_Name Char(9)")}},
                          {"CheckBoxAttributNyckel", QStringLiteral("Attribut nyckel"), {QStringLiteral("  AvdId Char(64)")}},
                          {"CheckBoxAttributKoord", QStringLiteral("Attribut koord"), {QStringLiteral("  XCOORD Decimal(10,#DECI#)"), QStringLiteral("  YCOORD Decimal(10,#DECI#)")}}},
            .proposed = [](ExportJob& j) -> QString& { return j.parameters.of<Out>().proposed; }}};
    // clang-format on
}
