// V/G-KART: lines of text, each place as "north east". A letter and a code begin an object:
//
//     L12              F5 ... F (a hole)        P7              T3 Lomsjön
//     6344000.00 1450000.00
//
// A point's second place gives its direction, as a text's does; more places of a text are the line that it follows.
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

namespace {

struct In {
    bool named = false; // codes are looked up in the code table
};

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job) : job_(job), file_(path) {}

    void write(const ExchangeObject& object) override {
        switch (object.type) {
        case ObjectType::Line:
            for (const auto& part : object.parts) {
                file_.line(u'L' + object.nameOrCode());
                places(part);
            }
            return;
        case ObjectType::Area:
            for (std::size_t i = 0; i < object.parts.size(); ++i) {
                const bool outer = std::find(object.outer.begin(), object.outer.end(), int(i)) != object.outer.end();
                file_.line(outer ? u'F' + object.nameOrCode() : QStringLiteral("F"));
                places(object.parts[i]);
            }
            return;
        case ObjectType::Point:
            file_.line(u'P' + object.nameOrCode());
            break;
        case ObjectType::Text:
        case ObjectType::Symbol: {
            const QString code = object.source == ObjectType::Point && object.name.isEmpty()
                                     ? QString::number(object.code) + u'0'
                                     : object.nameOrCode();
            file_.line(u'T' + code + u' ' + oneLine(object.text));
            break;
        }
        }
        place(object.parts[0][0]);
        if (!object.bend.empty())
            places(object.bend);
        else if (object.towards)
            place(*object.towards);
    }
    void finish() override { ExchangeFile::finish({&file_}); }

private:
    void place(PointD at) {
        file_.place({at.y, at.x}, job_.decimals);
        file_.line();
    }
    void places(const ExchangeObject::Part& part) {
        for (const PointD& at : part)
            place(at);
    }
    const ExportJob& job_;
    ExchangeFile file_;
};

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink) : file_(path), job_(job), sink_(sink) {}

    void read() {
        QByteArrayView line;
        while (file_.ReadLine(line)) {
            line = line.trimmed();
            const char first = line.isEmpty() ? '\0' : line[0];
            PointD at;
            if ((first >= '0' && first <= '9') || first == '.' || first == '-') {
                if (object_ && NumbersIn(line).place(at.y, at.x))
                    object_->parts.back().push_back(at);
                withoutNumber_ += std::exchange(inWords_, false);
            } else {
                head(Text::decode(line));
            }
        }
        give();
        if (withoutNumber_ > 0)
            sink_.note(QStringLiteral("OBS!! %1 objekt har ingen kod i siffror och är inte med.").arg(withoutNumber_));
    }

private:
    void head(const QString& line) {
        const QChar letter = line.isEmpty() ? QChar() : line[0].toUpper();
        if (letter == u'F' && object_ && object_->type == ObjectType::Area && (line.size() == 1 || line[1] == u' ')) {
            object_->parts.emplace_back();
            return;
        }
        give();
        inWords_ = false;
        const qsizetype type = letter == u'F' ? qsizetype(ObjectType::Area) : QStringView(u"PL-T").indexOf(letter);
        if (type < 0 || letter == u'-')
            return;
        const QStringView code = numberIn(line, 1);
        inWords_ = code.isEmpty();
        if (inWords_)
            return;
        object_.emplace();
        object_->type = ObjectType(type);
        object_->parts.emplace_back();
        const int number = code.size() > 6 ? -1 : code.toInt();
        const int valid = Codes::valid(object_->type, number) ? number : 0;
        if (job_.parameters.of<In>().named)
            object_->name = letter + code.toString();
        else
            object_->code = valid;
        const QStringView rest(code.end(), line.end());
        if (object_->type == ObjectType::Text) {
            object_->text = rest.trimmed().toString();
            object_->height = 2;
        } else if (object_->type != ObjectType::Point) {
            object_->smooth = option(rest, u'G').value_or(0) == 1;
            if (const auto width = option(rest, u'P'); width && object_->type == ObjectType::Line)
                object_->strip = {*width, int(option(rest, u'F').value_or(-1)), option(rest, u'M').value_or(0) == 1};
        }
    }

    static bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }

    // The first whole number from there on.
    static QStringView numberIn(QStringView line, qsizetype from) {
        const auto* start =
            std::find_if(line.begin() + from, line.end(), [](QChar c) { return isDigit(c) || c == u'-'; });
        const auto* digits = start + (start != line.end() && *start == u'-');
        const auto* end = std::find_if_not(digits, line.end(), isDigit);
        return end == digits ? QStringView() : QStringView(start, end);
    }

    // The number behind a letter: "P 2.5".
    static std::optional<double> option(QStringView rest, QChar letter) {
        for (qsizetype at = rest.indexOf(letter); at >= 0; at = rest.indexOf(letter, at + 1)) {
            const auto* start = std::find_if_not(rest.begin() + at + 1, rest.end(), [](QChar c) { return c == u' '; });
            const auto* end = std::find_if_not(start, rest.end(), isDigit);
            if (end == start)
                continue;
            if (end != rest.end() && *end == u'.')
                end = std::find_if_not(end + 1, rest.end(), isDigit);
            return QStringView(start, end).toDouble();
        }
        return {};
    }

    void give() {
        if (!object_)
            return;
        ExchangeObject object = std::move(*object_);
        object_.reset();
        ExchangeObject::Part& first = object.parts[0];
        if (first.empty())
            return;
        if (object.type == ObjectType::Point || object.type == ObjectType::Text) {
            if (first.size() > 1)
                object.towards = first[1];
            if (first.size() > 2 && object.type == ObjectType::Text)
                object.bend = first;
            first.resize(1);
        }
        sink_.take(std::move(object));
    }

    TFIOUbe file_;
    const ImportJob& job_;
    ImportSink& sink_;
    std::optional<ExchangeObject> object_;
    bool inWords_ = false; // a code without a number; an object if a place follows
    int withoutNumber_ = 0;
};

} // namespace

MapFormat VgKart::format() {
    // clang-format off
    return {.word = QStringLiteral("V/G-KART"), .caption = QStringLiteral("V/G-KART"), .importCaption = QStringLiteral("V/G-KART"),
        .endings = {QStringLiteral(".riv")},
        .writer = Format::writesFile<Writer>,
        .read = Format::reads<Reader>,
        .importParameters = {{1, [](Fields& f, ImportJob& j) { FormatFields::yesNo(f, j.parameters.of<In>().named, QStringLiteral("Med detaljtabell")); }}},
        .openEnd = true, .lowerLeft = [](const ExportJob&) { return true; }};
    // clang-format on
}
