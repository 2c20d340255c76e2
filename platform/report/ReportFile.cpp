#include "platform/report/ReportFile.h"

#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Xml.h"

#include <QColor>
#include <QSet>
#include <algorithm>

namespace {

using Node = pugi::xml_node;

// One file being read: knows lines, and refuses what it does not know, since a misspelt word would else do nothing.
class Reader {
public:
    explicit Reader(const QString& path, int depth = 0) : path_(path), depth_(depth) {
        QString why;
        if (const auto bytes = Files::readAll(path, &why))
            bytes_ = *bytes;
        else
            throw ReportError(why, 0);
        const pugi::xml_parse_result result = document_.load_buffer(bytes_.constData(), size_t(bytes_.size()));
        if (!result)
            throw ReportError(
                QStringLiteral("filen är skadad eller avklippt (%1)").arg(QString::fromUtf8(result.description())),
                lineAt(result.offset));
    }

    std::unique_ptr<ReportTree> report() {
        const Node root = document_.document_element();
        if (QString::fromUtf8(root.name()) != QLatin1String("report"))
            throw ReportError(QStringLiteral("filen är ingen rapport"), lineOf(root));
        return tree(root, {"title", "landscape"});
    }

private:
    int lineAt(ptrdiff_t offset) const { return int(bytes_.left(qsizetype(offset)).count('\n')) + 1; }
    int lineOf(const Node& node) const { return lineAt(node.offset_debug()); }
    [[noreturn]] void refuse(const Node& node, const QString& text) const { throw ReportError(text, lineOf(node)); }

    void check(const Node& node, std::initializer_list<const char*> known) const {
        for (const pugi::xml_attribute& attribute : node.attributes())
            if (std::none_of(known.begin(), known.end(),
                             [&](const char* name) { return strcmp(name, attribute.name()) == 0; }))
                refuse(node, QStringLiteral("<%1> har inget \"%2\"")
                                 .arg(QString::fromUtf8(node.name()), QString::fromUtf8(attribute.name())));
    }
    QString text(const Node& node, const char* name, const QString& otherwise = {}) const {
        return Xml::attribute(node, name).value_or(otherwise);
    }
    bool yes(const Node& node, const char* name, bool otherwise = false) const {
        const auto word = Xml::attribute(node, name);
        if (word && *word != QLatin1String("yes") && *word != QLatin1String("no"))
            refuse(node, QStringLiteral("\"%1\" ska vara yes eller no").arg(QString::fromUtf8(name)));
        return word ? *word == QLatin1String("yes") : otherwise;
    }
    double number(const Node& node, const char* name, double otherwise = 0) const {
        const auto word = Xml::attribute(node, name);
        const auto value = word ? Numbers::parse(*word) : std::optional(otherwise);
        if (!value || std::abs(*value) > 10000)
            refuse(node, QStringLiteral("\"%1\" är inget tal").arg(QString::fromUtf8(name)));
        return *value;
    }
    ReportFormula formula(const Node& node, const char* name) const { return {text(node, name), lineOf(node)}; }
    ReportFormula content(const Node& node) const { return {Xml::text(node).trimmed(), lineOf(node)}; }

    std::unique_ptr<ReportTree> tree(const Node& root, std::initializer_list<const char*> known) {
        if (depth_ > 5)
            refuse(root, QStringLiteral("delrapporter går i cirkel"));
        check(root, known);
        auto made = std::make_unique<ReportTree>();
        made->title = text(root, "title");
        made->landscape = yes(root, "landscape");
        for (const Node& node : root.children()) {
            const QString name = QString::fromUtf8(node.name());
            if (name == QLatin1String("table")) {
                made->tables.push_back(table(node));
            } else if (name == QLatin1String("sort")) {
                check(node, {"by", "order"});
                made->sorts.push_back(
                    {text(node, "by"), text(node, "order") == QLatin1String("descending"), lineOf(node)});
            } else if (name == QLatin1String("formula")) {
                check(node, {"name"});
                made->formulas.push_back({text(node, "name").toUpper(), content(node)});
            } else if (name == QLatin1String("section")) {
                made->sections.push_back(section(node));
            } else if (node.type() == pugi::node_element) {
                refuse(node, QStringLiteral("<%1> är okänt här").arg(name));
            }
        }
        std::stable_sort(made->tables.begin(), made->tables.end(),
                         [](const ReportTable& a, const ReportTable& b) { return a.number < b.number; });
        QSet<int> numbers;
        for (const ReportSection& each : made->sections) {
            if (each.number >= 0 && numbers.contains(each.number))
                throw ReportError(QStringLiteral("två avsnitt har nummer %1").arg(each.number), each.line);
            numbers.insert(each.number);
        }
        return made;
    }

    ReportTable table(const Node& node) const {
        check(node, {"n", "name", "join", "fields", "if"});
        ReportTable made;
        made.number = int(number(node, "n")), made.line = lineOf(node);
        made.name = text(node, "name").toUpper(), made.join = text(node, "join").toUpper();
        made.condition = formula(node, "if");
        const QString fields = text(node, "fields");
        if (const auto count = Numbers::parseInt(fields)) {
            made.fields = int(*count);
        } else if (!fields.isEmpty()) {
            for (const QString& pair : fields.split(u',')) {
                const QStringList names = pair.split(u'=');
                if (names.size() != 2)
                    refuse(node, QStringLiteral("\"%1\" är inget fältpar").arg(pair));
                made.pairs.emplace_back(names[0].trimmed(), names[1].trimmed());
            }
        }
        if (made.join.isEmpty() != (made.fields == 0 && made.pairs.empty()))
            refuse(node, QStringLiteral("\"join\" och \"fields\" hör ihop"));
        return made;
    }

    ReportSection section(const Node& node) {
        check(node, {"n", "kind", "by", "part", "if", "sums", "line", "break", "apart", "heads", "space", "h", "fill"});
        static constexpr std::pair<const char*, ReportSection::Kind> kinds[] = {
            {"pagehead", ReportSection::PageHead},   {"head", ReportSection::Head},
            {"group", ReportSection::Group},         {"detail", ReportSection::Detail},
            {"groupfoot", ReportSection::GroupFoot}, {"foot", ReportSection::Foot},
            {"empty", ReportSection::Empty},         {"end", ReportSection::End},
            {"pagefoot", ReportSection::PageFoot}};
        ReportSection made;
        const QString kind = text(node, "kind", QStringLiteral("detail"));
        const auto* found = std::find_if(std::begin(kinds), std::end(kinds),
                                         [&](const auto& each) { return kind == QLatin1String(each.first); });
        if (found == std::end(kinds))
            refuse(node, QStringLiteral("avsnitt av slaget \"%1\" finns inte").arg(kind));
        made.kind = found->second, made.line = lineOf(node);
        made.number = int(number(node, "n", -1));
        made.by = text(node, "by"), made.part = int(number(node, "part")), made.condition = formula(node, "if"),
        made.sums = text(node, "sums");
        made.hairline = yes(node, "line"), made.newPage = yes(node, "break"), made.apart = yes(node, "apart"),
        made.heads = yes(node, "heads", true);
        made.space = number(node, "space"), made.h = number(node, "h"), made.fill = text(node, "fill");
        if ((made.kind == ReportSection::Group || made.kind == ReportSection::GroupFoot) == made.by.isEmpty())
            refuse(node, QStringLiteral("en grupp behöver \"by\""));
        double at = 0;
        for (const Node& child : node.children())
            if (child.type() == pugi::node_element) {
                made.elements.push_back(element(child, at));
                at = made.elements.back().x + made.elements.back().w;
            }
        return made;
    }

    ReportElement element(const Node& node, double at) {
        static constexpr std::pair<const char*, ReportElement::Kind> kinds[] = {
            {"cell", ReportElement::Cell},
            {"text", ReportElement::Text},
            {"line", ReportElement::Line},
            {"box", ReportElement::Box},
            {"picture", ReportElement::Picture},
            {"chart", ReportElement::ChartBox},
            {"richtext", ReportElement::RichTextBox},
            {"subreport", ReportElement::Subreport},
            {"keep", ReportElement::Keep}};
        const auto* found = std::find_if(std::begin(kinds), std::end(kinds),
                                         [&](const auto& each) { return strcmp(node.name(), each.first) == 0; });
        if (found == std::end(kinds))
            refuse(node, QStringLiteral("<%1> är okänt här").arg(QString::fromUtf8(node.name())));
        ReportElement made;
        made.kind = found->second, made.line = lineOf(node);
        made.condition = formula(node, "if");
        made.x = number(node, "x", at), made.y = number(node, "y"), made.w = number(node, "w"),
        made.h = number(node, "h");
        switch (made.kind) {
        case ReportElement::Cell:
        case ReportElement::Text:
        case ReportElement::RichTextBox:
            letters(node, made);
            break;
        case ReportElement::Picture:
            check(node, {"x", "y", "w", "h", "if", "name", "align"});
            made.words = text(node, "name"), made.align = alignment(node);
            break;
        case ReportElement::ChartBox:
            chart(node, made);
            break;
        case ReportElement::Keep:
            check(node, {"name", "if"});
            made.words = text(node, "name"), made.formula = content(node);
            break;
        case ReportElement::Subreport:
            made.number = int(number(node, "n"));
            if (const QString file = text(node, "file"); file.isEmpty()) {
                ++depth_;
                made.report = tree(node, {"n", "x", "y", "w", "h", "if"});
                --depth_;
            } else {
                check(node, {"n", "x", "y", "w", "h", "if", "file"});
                made.report = shared(node, file);
            }
            break;
        default:
            check(node, {"x", "y", "w", "h", "if"});
        }
        return made;
    }

    Qt::Alignment alignment(const Node& node) const {
        const QString align = text(node, "align", QStringLiteral("left"));
        return align == QLatin1String("right")    ? Qt::AlignRight
               : align == QLatin1String("center") ? Qt::AlignHCenter
                                                  : Qt::AlignLeft;
    }
    void letters(const Node& node, ReportElement& made) const {
        check(node, {"x", "y", "w", "h", "if", "align", "size", "bold", "italic", "grey", "wrap", "decimals", "zero",
                     "head", "unit", "sum", "show"});
        made.align = alignment(node);
        made.size = std::clamp(number(node, "size", 8.5), 3.0, 72.0);
        made.bold = yes(node, "bold"), made.italic = yes(node, "italic"), made.grey = yes(node, "grey");
        made.wrap = yes(node, "wrap"), made.zero = yes(node, "zero");
        made.decimals = int(number(node, "decimals", -1));
        made.head = text(node, "head"), made.unit = text(node, "unit");
        if (made.kind == ReportElement::Text)
            made.words = Xml::text(node).simplified();
        else
            made.formula = content(node);
        made.sum = formula(node, "sum"), made.shown = formula(node, "show");
        if (made.sum.text == QLatin1String("yes"))
            made.sum.text = QStringLiteral("SUMMA(%1)").arg(made.formula.text);
    }

    void chart(const Node& node, ReportElement& made) const {
        check(node, {"x", "y", "w", "h", "if", "label", "lying"});
        made.formula = formula(node, "label"), made.lying = yes(node, "lying");
        for (const Node& child : node.children()) {
            if (child.type() != pugi::node_element)
                continue;
            if (strcmp(child.name(), "bars") != 0)
                refuse(child, QStringLiteral("<%1> är okänt här").arg(QString::fromUtf8(child.name())));
            check(child, {"title", "colour"});
            const QColor colour(text(child, "colour", QStringLiteral("#5b8c4a")));
            made.series.push_back({text(child, "title"), colour.rgb(), content(child)});
        }
    }

    std::unique_ptr<ReportTree> shared(const Node& node, const QString& file) const {
        if (!Paths::isPlainName(file))
            refuse(node, QStringLiteral("\"%1\" är inget filnamn").arg(file));
        try {
            return Reader(Paths::join(Paths::folderOf(path_), file), depth_ + 1).report();
        } catch (ReportError& error) {
            if (error.file.isEmpty())
                error.file = file;
            throw;
        }
    }

    QString path_;
    int depth_;
    QByteArray bytes_;
    pugi::xml_document document_;
};

} // namespace

std::unique_ptr<ReportTree> readReport(const QString& path) {
    return Reader(path).report();
}
