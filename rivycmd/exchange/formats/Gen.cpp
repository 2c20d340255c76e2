// Ungenerate: each object its identifier and its places, then END. Points, lines, areas and texts lie in files of their
// own kind; what an identifier stands for may lie in a file beside it.
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/files/Records.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QVarLengthArray>

namespace {

constexpr QByteArrayView hole = "-99999";

// With the files of LMV:s GenPlus.
struct Out {
    bool plus = false;
};
struct In {
    bool plus = false;
};

// Points, lines, areas, texts and symbols lie in files of their own kind: ".poi" and its records ".atp".
QStringList endings(const ExportJob& job) {
    static const QStringList main{QStringLiteral(".poi"), QStringLiteral(".lin"), QStringLiteral(".pol"),
                                  QStringLiteral(".txt"), QStringLiteral(".sym")};
    const ObjectType kind = job.output.oneKind().value_or(ObjectType::Line);
    const QString letter(u"plats"[int(kind)]);
    const bool plus = job.parameters.of<Out>().plus, records = plus || job.output.conversion >= 0;
    return {plus && kind == ObjectType::Area ? QStringLiteral(".are") : main[int(kind)],
            records ? QStringLiteral(".at") + letter : QString(),
            plus && kind == ObjectType::Text ? QStringLiteral(".txk") : QString(),
            plus ? QStringLiteral(".ad") + letter : QString()};
}

// Without a record a text is a line of its place, angle, height and letters.
bool plainTexts(const ExportJob& job) {
    return job.columns.empty() ? !job.parameters.of<Out>().plus : job.withoutPlacement();
}

// Directions in the attribute files: gon, clockwise from north.
double fromNorth(double gon) {
    return gon + 100 >= 400 ? gon - 300 : gon + 100;
}

// ---- writing ----

class Writer : public MapWriter {
public:
    Writer(const QStringList& paths, const ExportJob& job) : job_(job), main_(paths[0]) {
        if (!paths.value(1).isEmpty())
            records_.emplace(paths[1]);
        if (!paths.value(2).isEmpty())
            bends_.emplace(paths[2]);
        if (!paths.value(3).isEmpty())
            describe(description_.emplace(paths[3]));
    }

    void write(const ExchangeObject& object) override {
        switch (object.type) {
        case ObjectType::Line:
            for (const auto& part : object.parts) {
                main_.line(head(object));
                places(main_, part);
            }
            return;
        case ObjectType::Area:
            return area(object);
        case ObjectType::Point:
            main_.text(head(object, {Numbers::formatFixed(fromNorth(Angles::gonOf(object)), 2)}));
            return place(object.parts[0][0]);
        case ObjectType::Text:
        case ObjectType::Symbol:
            return text(object);
        }
    }
    void finish() override {
        main_.line(u"END");
        if (bends_)
            bends_->line(u"END");
        ExchangeFile::finish({&main_, records_ ? &*records_ : nullptr, bends_ ? &*bends_ : nullptr,
                              description_ ? &*description_ : nullptr});
    }

private:
    void describe(ExchangeFile& file) const {
        const bool points = job_.output.oneKind() == ObjectType::Point,
                   texts = job_.output.oneKind() == ObjectType::Text;
        file.line(texts ? u"; ar teckenskiljare" : u", ar teckenskiljare");
        file.line(u"AITMP-ID,4,5,B,0");
        file.line(u"KKOD,5,5,I,0");
        if (points)
            file.line(u"SRIKT,4,6,F,2");
        if (texts)
            for (const char16_t* line :
                 {u"TRIKT,4,6,F,2", u"TJUST,1,1,I,0", u"TSPARR,2,3,B,0", u"TKURV,1,1,I,0", u"TEXT,64,64,C,0"})
                file.line(line);
    }

    // What stands before an object's places: its code, or a number under which its record tells the code.
    QString head(const ExchangeObject& object, const QStringList& own = {}) {
        if (!records_)
            return object.nameOrCode();
        const QString number = QString::number(number_++), separator(object.isTextLike() ? u';' : u',');
        QStringList values{number, object.nameOrCode()};
        if (job_.columns.empty()) {
            values += own;
        } else {
            values.clear();
            for (std::size_t i = 0; i < job_.columns.size(); ++i) {
                const ExportColumn& column = job_.columns[i];
                const QString value = column.isNumber ? number
                                      : column.isName ? object.nameOrCode()
                                                      : object.attributes.value(qsizetype(i));
                const bool plain = value == value.trimmed() && !value.contains(separator);
                values += plain ? value : Records::quoted(value); // blanks before a stand's key belong to it
            }
        }
        records_->line(oneLine(values.join(separator)));
        return number;
    }
    void place(PointD at) {
        main_.put(" ");
        main_.place(at, job_.decimals);
        main_.line();
    }
    void places(ExchangeFile& file, const ExchangeObject::Part& part) const {
        for (const PointD& at : part) {
            file.place(at, job_.decimals);
            file.line();
        }
        file.line(u"END");
    }

    void area(const ExchangeObject& object) {
        if (number_ == 1) // the first number is that of what lies outside all areas
            number_ = 2;
        for (std::size_t i = 0; i < object.parts.size(); ++i) {
            const bool first = i == 0;
            if (std::find(object.outer.begin(), object.outer.end(), int(i)) != object.outer.end()) {
                main_.text(head(object));
                place(first ? object.label : object.parts[i][0]);
            } else {
                main_.put(hole);
                main_.line();
            }
            places(main_, object.parts[i]);
        }
    }

    void text(const ExchangeObject& object) {
        const PointD at = object.parts[0][0];
        const double gon = Angles::gonOf(object);
        if (!records_) {
            main_.place(at, job_.decimals);
            main_.line(u' ' + Numbers::formatFixed(Angles::degrees(gon), 1) + u' ' +
                       Numbers::formatFixed(job_.ground(object.height), 1) + u' ' + oneLine(object.text));
            return;
        }
        const bool bent = !object.bend.empty();
        const QString number = head(object, {Numbers::formatFixed(fromNorth(gon), 2), QString::number(object.alignment),
                                             Numbers::formatFixed(object.spread, 0),
                                             bent ? QStringLiteral("1") : QStringLiteral("0"), object.text});
        main_.text(number);
        place(at);
        if (!bent || !bends_)
            return;
        bends_->line(number);
        bends_->place(at, job_.decimals);
        bends_->line();
        places(*bends_, object.bend);
    }

    const ExportJob& job_;
    ExchangeFile main_;
    std::optional<ExchangeFile> records_, bends_, description_;
    int number_ = 1;
};

// ---- reading ----

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink)
        : file_(path), job_(job), sink_(sink), kind_(job.input.oneKind().value_or(ObjectType::Line)) {
        const QString letter(u"plats"[int(kind_)]);
        if (job.parameters.of<In>().plus) {
            open(records_, Paths::withExtension(path, QStringLiteral(".at") + letter),
                 QStringLiteral("Attribut filen "));
            if (kind_ == ObjectType::Text)
                open(bends_, Paths::withExtension(path, QStringLiteral(".txk")), QStringLiteral("Filen "));
        } else if (job.input.attributes) {
            const QString ours = Paths::withExtension(path, QStringLiteral(".at") + letter); // as exports call it
            open(records_, Paths::fileExists(ours) ? ours : Paths::withExtension(path, QStringLiteral(".ATT")),
                 QStringLiteral("Attribut filen "));
        }
    }

    void read() {
        begin(QStringLiteral("?"));
        const bool objectsEnd = kind_ == ObjectType::Line || kind_ == ObjectType::Area; // then so does the file
        bool end = true, whole = false;
        QByteArrayView line;
        while (file_.ReadLine(line)) {
            line = line.trimmed();
            statement(line);
            if (line.isEmpty())
                continue;
            const bool said = line.compare("END", Qt::CaseInsensitive) == 0;
            whole = said && (end || !objectsEnd);
            end = said;
        }
        give();
        if (!error_.isEmpty())
            throw ExchangeError(error_);
        if (!whole)
            throw CutFileError();
    }

private:
    static void open(std::optional<TFIOUbe>& file, const QString& path, const QString& what) {
        if (!Paths::fileExists(path))
            throw ExchangeError(what + path + QStringLiteral(" saknas."));
        file.emplace(path);
    }

    // The values of a line, five at most; blanks and commas part them, several count once.
    static constexpr qsizetype most = 5;
    using Values = QVarLengthArray<QByteArrayView, most>;
    static Values valuesOf(QByteArrayView line) {
        Values values;
        const auto separator = [](char c) { return c == ' ' || c == ',' || c == '\t'; };
        for (const char *at = line.begin(), *end = line.end(); at != end;) {
            const char* next = values.size() + 1 == most ? end : std::find_if(at, end, separator);
            values.emplace_back(at, next);
            at = std::find_if_not(next, end, separator);
        }
        return values;
    }

    void statement(QByteArrayView line) {
        const auto values = valuesOf(line);
        if (values.size() == 2) {
            PointD at;
            if (NumbersIn(line).place(at.x, at.y))
                object_.parts.back().push_back(at);
            else
                begin(QStringLiteral("?"));
        } else if (values.size() == 3) {
            begin(Text::decode(values[0]));
            PointD at;
            const bool placed = NumbersIn(values[1]).next() && NumbersIn(values[2]).next();
            if (placed)
                at = {*NumbersIn(values[1]).next(), *NumbersIn(values[2]).next()};
            if (kind_ == ObjectType::Area)
                object_.label = at;
            else if (placed && kind_ != ObjectType::Line)
                object_.parts = {{at}};
        } else if (values.size() == 5 && !job_.parameters.of<In>().plus) {
            named(values);
        } else if (values.size() == 1 && kind_ == ObjectType::Area && line.startsWith(hole)) {
            object_.parts.emplace_back();
        } else if (values.size() <= 1 && !(kind_ == ObjectType::Area && line == "END")) {
            begin(values.empty() ? QStringLiteral("?") : Text::decode(line));
        }
    }

    void named(const Values& values) {
        std::array<double, 4> number{};
        for (std::size_t i = 0; i < number.size(); ++i) {
            const auto value = NumbersIn(values[qsizetype(i)]).next();
            if (!value)
                return;
            number[i] = *value;
        }
        begin({});
        object_.parts = {{{number[0], number[1]}}};
        object_.angle = number[2];
        object_.height = number[3] / job_.unitGround * job_.unitMm;
        object_.name = object_.text = Text::decode(values[4]).trimmed();
        give();
    }

    void begin(const QString& identifier) {
        give();
        identifier_ = identifier;
        object_ = {};
        object_.type = kind_;
        object_.parts.emplace_back();
    }

    void give() {
        ExchangeObject object = std::move(object_);
        object_ = {};
        object_.parts.emplace_back();
        std::erase_if(object.parts, [](const auto& part) { return part.empty(); });
        // Area 0 is what lies outside all others.
        if (object.parts.empty() || (kind_ == ObjectType::Area && identifier_ == QLatin1String("0")))
            return;
        if (object.name.isEmpty() && !lookUp(object))
            return;
        if (object.type == ObjectType::Text && object.text.isEmpty())
            object.text = QStringLiteral("??");
        sink_.take(std::move(object));
    }

    bool lookUp(ExchangeObject& object) {
        if (!records_) {
            object.name = identifier_;
            return true;
        }
        QByteArrayView line;
        const QString record = records_->ReadLine(line) ? Text::decode(line.trimmed()) : QString();
        if (record.isEmpty() || !record.startsWith(identifier_)) {
            error_ = QStringLiteral("Fel i attribut filen.");
            return false;
        }
        // Our own symbol strings are written as texts, others' as points.
        const bool texts = kind_ == ObjectType::Text ||
                           (kind_ == ObjectType::Symbol && record.mid(identifier_.size(), 1) == QLatin1String(";"));
        const QChar delimiter = texts ? u';' : u',';
        QStringList fields = Records::split(record, delimiter);
        if (!job_.parameters.of<In>().plus) {
            object.attributes = fields;
            object.recordNames = true;
            return true;
        }
        object.name = fields.value(1).trimmed();
        if (object.name.isEmpty())
            object.name = QStringLiteral("?");
        if (const auto gon = Numbers::parse(fields.value(2));
            gon && kind_ != ObjectType::Line && kind_ != ObjectType::Area)
            object.angle = Angles::degrees(*gon >= 100 ? *gon - 100 : *gon + 300);
        if (!texts)
            return true;
        object.alignment = std::clamp(Numbers::parseIntOr(fields.value(3), 1), 1, 9);
        object.spread = Numbers::parseOr(fields.value(4), 0);
        object.text = fields.mid(6).join(delimiter).trimmed();
        if (bends_ && fields.value(5).trimmed() == QLatin1String("1"))
            bend(object);
        return true;
    }

    void bend(ExchangeObject& object) {
        QByteArrayView line;
        if (!bends_->ReadLine(line) || !Text::decode(line.trimmed()).startsWith(identifier_)) {
            error_ = QStringLiteral("Fel i text koordinat filen.");
            return;
        }
        PointD at;
        while (bends_->ReadLine(line) && line.trimmed() != "END")
            if (NumbersIn(line).place(at.x, at.y) && (object.bend.empty() || object.bend.back() != at))
                object.bend.push_back(at);
    }

    TFIOUbe file_;
    std::optional<TFIOUbe> records_, bends_;
    const ImportJob& job_;
    ImportSink& sink_;
    const ObjectType kind_;
    QString identifier_, error_;
    ExchangeObject object_;
};

} // namespace

MapFormat Gen::format() {
    // clang-format off
    return {.word = QStringLiteral("GEN"), .caption = QStringLiteral("Ungenerate (Arcinfo)"), .importCaption = QStringLiteral("Ungenerate (ArcInfo)"),
        .endingsOf = endings,
        .writer = Format::writesSet<Writer>,
        .exportParameters = {{1, [](Fields& f, ExportJob& j) { FormatFields::yesNo(f, j.parameters.of<Out>().plus, QStringLiteral("Med attributfiler enligt LMV:s GenPlus")); }}},
        .read = Format::reads<Reader>,
        .importParameters = {{1, [](Fields& f, ImportJob& j) { FormatFields::yesNo(f, j.parameters.of<In>().plus, QStringLiteral("Med attributfiler enligt LMV:s GenPlus")); }}},
        .oneKind = true, .lowerLeft = plainTexts};
    // clang-format on
}
