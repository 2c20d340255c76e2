// The Polish map, text that compilers make maps for handhelds of: a section an object, places as
// "(latitude,longitude)".
#include "platform/base/Paths.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

namespace {

struct Out {
    QString id = QStringLiteral("100001");
    QStringList header = {};
};

class Writer : public MapWriter {
public:
    Writer(const QString& path, const ExportJob& job) : job_(job), file_(path) {
        const Out& own = job.parameters.of<Out>();
        file_.line(u"[IMG ID]");
        file_.line(QStringLiteral("ID=") + own.id.trimmed());
        file_.line(QStringLiteral("Name=") + Paths::stemOf(path));
        for (const QString& line : own.header)
            file_.line(line);
        file_.line(u"[END-IMG ID]");
    }

    void write(const ExchangeObject& object) override {
        switch (object.type) {
        case ObjectType::Line:
            for (const auto& part : object.parts) {
                begin("[RGN40]", object, QString::number(object.code + 1));
                places(part);
                file_.line(u"[END-RGN40]");
            }
            return;
        case ObjectType::Area:
            begin("[RGN80]", object, QString::number(object.code + 1));
            for (const auto& ring : object.parts)
                places(ring);
            file_.line(u"[END-RGN80]");
            return;
        case ObjectType::Point:
            begin("[RGN20]", object, QStringLiteral("0x2D02"));
            places(object.parts[0]);
            file_.line(u"[END-RGN20]");
            return;
        case ObjectType::Text:
        case ObjectType::Symbol:
            return text(object);
        }
    }
    void finish() override { ExchangeFile::finish({&file_}); }

private:
    void begin(const char* section, const ExchangeObject& object, const QString& otherwise) {
        file_.put(section);
        file_.line();
        file_.line(QStringLiteral("Type=") + (object.name.isEmpty() ? otherwise : object.name));
        QStringList values;
        for (std::size_t i = 0; object.recorded && i < job_.columns.size(); ++i)
            values += job_.columns[i].isName ? object.name : object.attributes.value(qsizetype(i)).trimmed();
        if (std::any_of(values.begin(), values.end(), [](const QString& value) { return !value.isEmpty(); }))
            file_.line(QStringLiteral("Label=") + oneLine(values.join(u',')));
    }

    void places(const ExchangeObject::Part& part) {
        constexpr int decimals = 9;
        file_.put("Data0=");
        bool first = true;
        for (const PointD& at : part) {
            const auto place = RivMath::GridToLatLon(job_.projection, at);
            if (!place)
                throw ExchangeError(QStringLiteral("Kartans projektion når inte alla koordinater."));
            file_.put(first ? "(" : ",(");
            file_.number(place->latitude, decimals);
            file_.put(",");
            file_.number(place->longitude, decimals);
            file_.put(")");
            first = false;
        }
        file_.line();
    }

    // By its middle; a turned text is the name of a short line in its direction.
    void text(const ExchangeObject& object) {
        const double gon = Angles::gonOf(object);
        const int column = (object.alignment - 1) % 3, row = (object.alignment - 1) / 3;
        const PointD base = Angles::along(object.parts[0][0], gon, (1 - column) / 2.0 * job_.ground(object.width));
        const PointD middle = Angles::along(base, gon + 300, (1 - row) / 2.0 * job_.ground(object.height));
        const QString label = oneLine(object.text);
        if (!object.towards) {
            file_.line(u"[RGN20]");
            file_.line(u"Type=0x2800");
            file_.line(QStringLiteral("Label=") + label);
            places({middle});
            file_.line(u"[END-RGN20]");
            return;
        }
        constexpr double reach = 10; // map units
        file_.line(u"[RGN40]");
        file_.line(u"Type=0x23");
        file_.line(QStringLiteral("Label=") + Text::upper(label));
        const double length = reach * job_.unitGround;
        places({Angles::along(middle, gon, -length), Angles::along(middle, gon, length)});
        file_.line(u"[END-RGN40]");
    }

    const ExportJob& job_;
    ExchangeFile file_;
};

} // namespace

MapFormat ExImPolish::format() {
    // clang-format off
    return {.word = QStringLiteral("POLISH"), .caption = QStringLiteral("Polish"),
        .endings = {QStringLiteral(".mp")},
        .writer = Format::writesFile<Writer>,
        .exportParameters = {
            {1, [](Fields& f, ExportJob& j) { FormatFields::text(f, j.parameters.of<Out>().id, QStringLiteral("Img ID")); }},
            {2, [](Fields& f, ExportJob& j) { FormatFields::firstLine(f, j.parameters.of<Out>().header); }},
            {3, [](Fields& f, ExportJob& j) { FormatFields::furtherLines(f, j.parameters.of<Out>().header, 3); }}},
        .fresh = [](ExportJob& j) {
            j.parameters.of<Out>() = {.header = {QStringLiteral("PreProcess=N"), QStringLiteral("Preview=Y"), QStringLiteral("CodePage=1252"),
                                                 QStringLiteral("Levels=2"), QStringLiteral("Level0=24"), QStringLiteral("Zoom0=0"),
                                                 QStringLiteral("Level1=23"), QStringLiteral("Zoom1=1")}};
        },
        .lines = MapFormat::Lines{.caption = QStringLiteral("Header"), .of = [](ExportJob& j) -> QStringList& { return j.parameters.of<Out>().header; }}};
    // clang-format on
}
