#include "platform/report/PrintJob.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/report/Block.h"
#include "platform/report/Charts.h"
#include "platform/report/Formulas.h"
#include "platform/report/Pages.h"
#include "platform/report/Selection.h"

#include <QColor>
#include <QPainter>
#include <algorithm>
#include <deque>
#include <map>

namespace {

constexpr Hundredths left = 130, right = 60, inset = left + right; // of a text in its cell, so that columns keep apart
constexpr Hundredths above = 55, below = 55;
constexpr unsigned black = 0xff1c1c1c, grey = 0xff6f6f6f, hairlineColour = 0xffcdd3c9, headColour = 0xffe6efdf;

// What a report and its subreports share.
struct Whole {
    ReportHost& host;
    PageWords words;
    Letters letters;
    LongRun* run = nullptr;
};

struct Stopped {}; // by the user

class Report final : public PrintJob {
public:
    Report(std::unique_ptr<ReportTree> tree, std::shared_ptr<Whole> whole, Scope* outer);

    bool locate(int table, const QString& registerFile) override;
    bool select(const QString& condition) override;
    QString selection() const override { return selection_; }
    bool setFormula(const QString& name, const QVariant& value) override { return scope_.set(name, value); }
    bool showSection(int number, bool visible) override;
    PrintJob* subreport(int section, int number) override;
    void setTitle(const QString& title) override { whole_->words.title = title; }
    QString title() const override { return whole_->words.title; }
    void setLandscape(bool landscape) override { landscape_ = landscape; }
    bool isLandscape() const override { return landscape_; }
    QStringList sortFields() const override;
    void sortBy(int field, Qt::SortOrder order) override;
    int layOut(LongRun& run) override;
    int pages() const override { return pages_.count(); }
    void paint(QPainter& painter, int page) const override { pages_[page].paint(painter, whole_->letters); }
    QString text(int page) const override { return pages_[page].plainText(whole_->letters); }

private:
    struct Element {
        const ReportElement* file;
        Compiled value, condition, shown;
        bool hidden = false;
        std::vector<Compiled> series; // of a chart
        ChartRows rows;
        int style = 0;
        Hundredths baseline = 0; // shared by the texts of a line
        std::unique_ptr<Report> report;
        std::optional<QImage> picture; // asked for once
    };
    struct Section {
        const ReportSection* file;
        bool visible = true;
        Compiled condition;
        Aggregates sums;
        std::vector<Element> elements;
        const Source* source = nullptr; // of the field that a group goes by
        const Field* by = nullptr;
    };
    struct Group {
        const Source* source;
        const Field* by;
        int part;
        QString value;
        QString now() const {
            const QString text = by->definition().text(source->record);
            return part > 0 ? text.left(part) : text;
        }
    };

    void compileTables();
    Section compile(ReportSection& file);
    Element compile(ReportElement& file, Section& section); // takes its subreport
    void addSums(Section& section);
    const ReportSection* columnsOf() const;

    void closeTables();
    void openTables();
    bool findRows();
    void flow(Stack& out, Hundredths width);
    void end(Stack& out, Hundredths width);
    void collect();
    // Column heads, then with the names of the groups that are open: what a page begins with where rows go on.
    using Heads = std::vector<std::shared_ptr<const Block>>;
    void openGroups(Stack& out, Hundredths width, size_t level, Heads& heads);
    void closeGroups(Stack& out, Hundredths width, size_t level, size_t row, const Heads& heads);
    void resetSums(ReportSection::Kind kind, const Field* by);
    Block sections(ReportSection::Kind kind, Hundredths width, const Field* by = nullptr);
    Block band(Section& section, Hundredths width);
    void place(Element& element, Block& block, Hundredths top, Hundredths width);
    static void placeBlock(const Block& part, Block& block, Hundredths x, Hundredths top);
    void placeText(Element& element, Block& block, Hundredths x, Hundredths top, Hundredths width);
    void placePicture(Element& element, Block& block, Hundredths x, Hundredths top, Hundredths width);
    std::shared_ptr<const Block> columnHeads(Hundredths width);
    Block asBlock(Hundredths width);

    std::unique_ptr<ReportTree> tree_;
    std::shared_ptr<Whole> whole_;
    Scope scope_;
    Scope* outer_; // null: the report itself
    Rows rows_;
    std::deque<ReportElement> made_; // rows of sums
    std::vector<Section> sections_;
    std::vector<Rows::Sort> sorting_;
    std::vector<Group> groups_;
    std::map<int, QString> files_;
    QString selection_;
    std::function<bool()> accepts_;
    bool landscape_, open_ = false;

    Pages pages_;
};

// ---- from the file -------------------------------------------------------------------------------------------------

Report::Report(std::unique_ptr<ReportTree> tree, std::shared_ptr<Whole> whole, Scope* outer)
    : tree_(std::move(tree)), whole_(std::move(whole)), scope_(whole_->host, outer, whole_->words), outer_(outer),
      landscape_(tree_->landscape) {
    for (const ReportTree::Named& formula : tree_->formulas)
        scope_.define(formula.name, formula.value);
    compileTables();
    accepts_ = [] { return true; };
    for (const ReportTree::Sort& sort : tree_->sorts) {
        const auto [source, field] = scope_.field(sort.by, sort.line);
        sorting_.push_back({source, field, sort.descending});
    }
    for (ReportSection& section : tree_->sections)
        sections_.push_back(compile(section));
}

void Report::compileTables() {
    for (const ReportTable& file : tree_->tables) {
        Source* with = file.join.isEmpty() ? nullptr : scope_.source(file.join);
        if (!with && !file.join.isEmpty())
            throw ReportError(QStringLiteral("registret %1 finns inte i rapporten").arg(file.join), file.line);
        Source& source = scope_.addTable(file);
        Rows::Join join{with, {}, {}};
        const auto pair = [&](const Field* theirs, const Field* own) {
            if (!theirs || !own)
                throw ReportError(QStringLiteral("%1 och %2 kan inte förenas så").arg(file.join, file.name), file.line);
            join.fields.emplace_back(theirs, own);
        };
        const auto nth = [](const Table& table, int n) {
            return size_t(n) < table.fields().size() ? table.fields()[size_t(n)].get() : nullptr;
        };
        for (int i = 0; i < file.fields; ++i)
            pair(nth(with->table, i), nth(source.table, i));
        for (const auto& [theirs, own] : file.pairs)
            pair(with->table.findField(theirs), source.table.findField(own));
        if (!file.condition.text.isEmpty())
            join.accepts = [condition = std::make_shared<Compiled>(scope_.compile(file.condition))] {
                return condition->holds();
            };
        rows_.add(source, std::move(join));
    }
}

const ReportSection* Report::columnsOf() const {
    for (const ReportSection& section : tree_->sections)
        if ((section.kind == ReportSection::Detail || section.kind == ReportSection::GroupFoot) && section.heads &&
            std::any_of(section.elements.begin(), section.elements.end(),
                        [](const ReportElement& e) { return !e.head.isEmpty(); }))
            return &section;
    return nullptr;
}

Report::Section Report::compile(ReportSection& file) {
    Section made;
    made.file = &file;
    const bool sums = file.kind == ReportSection::GroupFoot || file.kind == ReportSection::Foot;
    made.condition = scope_.compile(file.condition, sums ? &made.sums : nullptr);
    if (!file.by.isEmpty()) {
        std::tie(made.source, made.by) = scope_.field(file.by, file.line);
        if (std::none_of(groups_.begin(), groups_.end(), [&](const Group& g) { return g.by == made.by; }))
            groups_.push_back({made.source, made.by, file.part, {}});
    }
    for (ReportElement& element : file.elements)
        made.elements.push_back(compile(element, made));
    if (!file.sums.isEmpty())
        addSums(made);
    // Texts that begin at the same height stand on one line, large and small ones alike.
    for (Element& element : made.elements)
        for (const Element& other : made.elements)
            if (other.file->y == element.file->y && other.file->kind <= ReportElement::Text)
                element.baseline = std::max(element.baseline, whole_->letters.ascent(other.style));
    return made;
}

Report::Element Report::compile(ReportElement& file, Section& section) {
    Element made;
    made.file = &file;
    const bool foot = section.file->kind == ReportSection::GroupFoot || section.file->kind == ReportSection::Foot;
    Aggregates* sums = foot ? &section.sums : nullptr;
    made.condition = scope_.compile(file.condition, sums);
    made.shown = scope_.compile(file.shown);
    const bool chart = file.kind == ReportElement::ChartBox;
    made.value = scope_.compile(file.formula, chart ? nullptr : sums);
    for (const ReportElement::Series& series : file.series)
        made.series.push_back(scope_.compile(series.value));
    if (file.kind == ReportElement::Keep && !scope_.keep(file.words, 0))
        throw ReportError(QStringLiteral("formeln %1 finns inte").arg(file.words), file.line);
    made.style = whole_->letters.style({file.size, file.bold, file.italic, false, file.grey ? grey : black});
    if (file.report)
        made.report = std::make_unique<Report>(std::move(file.report), whole_, &scope_);
    return made;
}

// A row of sums stands under the columns that it adds up, whichever of a row's sections prints there.
void Report::addSums(Section& section) {
    if (!columnsOf())
        throw ReportError(QStringLiteral("\"sums\" vill ha kolumner med \"head\""), section.file->line);
    double first = -1;
    const auto own = std::ssize(section.elements);
    for (const ReportSection& columns : tree_->sections)
        for (const ReportElement& column : columns.elements) {
            if (columns.kind != ReportSection::Detail || column.sum.text.isEmpty())
                continue;
            first = first < 0 ? column.x : std::min(first, column.x);
            ReportElement& sum = made_.emplace_back();
            sum.line = column.line, sum.formula = column.sum;
            sum.x = column.x, sum.w = column.w, sum.align = column.align, sum.size = column.size;
            sum.decimals = column.decimals, sum.zero = column.zero, sum.bold = true, sum.shown = column.shown;
            const size_t before = section.sums.size();
            Element made = compile(sum, section);
            for (size_t i = before; i < section.sums.size(); ++i)
                section.sums[i]->of = &columns;
            const auto above =
                std::find_if(section.elements.begin() + own, section.elements.end(), [&](const Element& other) {
                    return ofMillimetres(other.file->x) == ofMillimetres(sum.x);
                });
            if (above == section.elements.end())
                section.elements.push_back(std::move(made));
            else
                above->value.add(std::move(made.value));
        }
    ReportElement& label = made_.emplace_back();
    label.kind = ReportElement::Text, label.words = section.file->sums, label.bold = true;
    label.w = first > 0 ? first : 40;
    section.elements.push_back(compile(label, section));
}

// ---- what the program sets -----------------------------------------------------------------------------------------

bool Report::locate(int table, const QString& registerFile) {
    if (!scope_.own(table))
        return false;
    files_[table] = registerFile;
    open_ = false;
    return true;
}

bool Report::select(const QString& condition) {
    const auto accepts =
        compileSelection(condition, [this](const QString& table, const QString& name) -> std::optional<SelectedField> {
            const Source* source = scope_.source(table);
            const Field* field = source ? source->table.findField(name) : nullptr;
            if (!field)
                return {};
            return SelectedField{[=] { return field->definition().number(source->record); },
                                 [=] { return field->definition().text(source->record); }};
        });
    if (!accepts)
        return false;
    selection_ = condition;
    accepts_ = *accepts;
    return true;
}

bool Report::showSection(int number, bool visible) {
    for (Section& section : sections_)
        if (section.file->number == number && number >= 0) {
            section.visible = visible;
            return true;
        }
    return false;
}

PrintJob* Report::subreport(int section, int number) {
    for (Section& each : sections_)
        if (each.file->number == section && section >= 0)
            for (Element& element : each.elements)
                if (element.report && element.file->number == number)
                    return element.report.get();
    return nullptr;
}

QStringList Report::sortFields() const {
    QStringList names;
    for (const Rows::Sort& sort : sorting_)
        names << sort.field->displayLabel();
    return names;
}

void Report::sortBy(int field, Qt::SortOrder order) {
    if (field < 0 || size_t(field) >= sorting_.size())
        return;
    std::rotate(sorting_.begin(), sorting_.begin() + field, sorting_.begin() + field + 1);
    sorting_.front().descending = order == Qt::DescendingOrder;
}

// ---- rows ----------------------------------------------------------------------------------------------------------

void Report::closeTables() {
    open_ = false;
    for (Section& section : sections_)
        for (Element& element : section.elements)
            if (element.report)
                element.report->closeTables();
}

void Report::openTables() {
    if (std::exchange(open_, true))
        return;
    rows_.forget();
    for (const auto& source : scope_.tables()) {
        const auto located = files_.find(source->number);
        const QString file = located != files_.end() ? located->second : whole_->host.registerFile(source->name);
        if (auto records = whole_->host.records(file))
            source->open(std::move(*records));
        else
            source->open(file);
    }
}

bool Report::findRows() {
    openTables();
    return rows_.find(accepts_, sorting_, [this] { return !whole_->run->cancelled(); });
}

// Sums and charts take in the row that is current, but nothing that `if` hides.
void Report::collect() {
    std::vector<const ReportSection*> printed;
    bool any = false;
    for (const Section& section : sections_)
        if (section.file->kind == ReportSection::Detail) {
            any = true;
            if (section.visible && section.condition.holds())
                printed.push_back(section.file);
        }
    const bool counts = !printed.empty() || !any;
    for (Section& section : sections_) {
        for (const auto& sum : section.sums)
            if (sum->of ? std::ranges::find(printed, sum->of) != printed.end() : counts)
                sum->add();
        for (Element& element : section.elements)
            if (element.file->kind == ReportElement::ChartBox && counts)
                element.rows.add(element.value.text(-1, true), element.series);
    }
}

void Report::resetSums(ReportSection::Kind kind, const Field* by) {
    for (Section& section : sections_)
        if (section.file->kind == kind && section.by == by)
            for (const auto& sum : section.sums)
                sum->reset();
}

void Report::openGroups(Stack& out, Hundredths width, size_t level, Heads& heads) {
    heads.resize(level + 1);
    for (; level < groups_.size(); ++level) {
        groups_[level].value = groups_[level].now();
        Block name = sections(ReportSection::Group, width, groups_[level].by);
        Block again = heads.back() ? *heads.back() : Block();
        again.append(name, false);
        name.heads = heads.back();
        heads.push_back(again.isEmpty() ? nullptr : std::make_shared<const Block>(std::move(again)));
        out.add(std::move(name), Stack::WithNext);
    }
}

void Report::closeGroups(Stack& out, Hundredths width, size_t level, size_t row, const Heads& heads) {
    const bool rows = std::ranges::any_of(
        sections_, [](const Section& section) { return section.file->kind == ReportSection::Detail; });
    rows_.show(row);
    for (size_t i = groups_.size(); i-- > level;) {
        Block foot = sections(ReportSection::GroupFoot, width, groups_[i].by);
        foot.heads = heads[i + 1];
        out.add(std::move(foot), rows ? Stack::WithPrevious : Stack::Free);
        resetSums(ReportSection::GroupFoot, groups_[i].by);
    }
}

void Report::flow(Stack& out, Hundredths width) {
    if (!findRows())
        throw Stopped();
    for (Section& section : sections_)
        for (Element& element : section.elements) {
            element.rows = {{}, std::vector<std::vector<double>>(element.series.size())};
            element.hidden = !element.shown.holds();
        }
    resetSums(ReportSection::Foot, nullptr);
    if (rows_.count() == 0 && !scope_.tables().empty()) {
        rows_.showNone();
        out.add(sections(ReportSection::Head, width), Stack::WithNext);
        out.add(sections(ReportSection::Empty, width), Stack::Free);
        return end(out, width);
    }
    // Groups hold only while the rows are sorted by them.
    std::vector<Group> all = groups_;
    size_t sorted = 0;
    while (sorted < groups_.size() && sorted < sorting_.size() && sorting_[sorted].field == groups_[sorted].by)
        ++sorted;
    scope_.grouped = sorted == groups_.size();
    groups_.resize(sorted);

    Heads heads{columnHeads(width)};
    const auto add = [&](Block&& block) {
        block.heads = heads.back();
        out.add(std::move(block), Stack::Free);
    };
    const size_t count = std::max<size_t>(rows_.count(), 1); // a report without tables has one row
    for (size_t row = 0; row < count; ++row) {
        if (outer_ ? whole_->run->cancelled() : !whole_->run->step())
            throw Stopped();
        if (rows_.count() > 0)
            rows_.show(row);
        if (row == 0) {
            out.add(sections(ReportSection::Head, width), Stack::WithNext);
            if (heads.front())
                out.add(Block(*heads.front()), Stack::WithNext);
        }
        size_t level = 0;
        while (row > 0 && level < groups_.size() && groups_[level].now() == groups_[level].value)
            ++level;
        if (level < groups_.size()) {
            if (row > 0) {
                closeGroups(out, width, level, row - 1, heads);
                rows_.show(row);
            }
            openGroups(out, width, level, heads);
        }
        collect();
        Block whole;
        for (Section& section : sections_) {
            if (section.file->kind != ReportSection::Detail)
                continue;
            if (section.file->apart || section.file->newPage)
                add(std::exchange(whole, {}));
            whole.append(band(section, width), false);
        }
        add(std::move(whole));
    }
    if (rows_.count() > 0)
        closeGroups(out, width, 0, rows_.count() - 1, heads);
    groups_ = std::move(all);
    out.add(sections(ReportSection::Foot, width), Stack::WithPrevious);
    end(out, width);
}

void Report::end(Stack& out, Hundredths width) {
    for (Section& section : sections_)
        if (section.file->kind == ReportSection::End)
            out.add(band(section, width), Stack::Free);
}

// ---- from sections to blocks ---------------------------------------------------------------------------------------

Block Report::sections(ReportSection::Kind kind, Hundredths width, const Field* by) {
    Block all;
    for (Section& section : sections_)
        if (section.file->kind == kind && section.by == by)
            all.append(band(section, width), false);
    return all;
}

Block Report::band(Section& section, Hundredths width) {
    Block block;
    if (!section.visible || !section.condition.holds())
        return block;
    const ReportSection& file = *section.file;
    const Hundredths top = ofMillimetres(file.space);
    for (Element& element : section.elements)
        if (!element.hidden && element.condition.holds())
            place(element, block, top + ofMillimetres(element.file->y), width);
    if (block.sheet.marks() == 0 && file.h == 0)
        return {}; // it has nothing to say
    block.height = std::max(block.height, top + ofMillimetres(file.h));
    block.newPage = file.newPage;
    if (!file.fill.isEmpty()) {
        Sheet filled;
        filled.fill(0, top, width, block.height - top, QColor(file.fill).rgb());
        filled.add(block.sheet, 0, 0);
        block.sheet = std::move(filled);
        for (Block::Break& each : block.breaks)
            ++each.mark;
    }
    if (file.hairline)
        block.sheet.fill(0, block.height - 10, width, 10, hairlineColour);
    return block;
}

void Report::place(Element& element, Block& block, Hundredths top, Hundredths width) {
    const ReportElement& file = *element.file;
    const Hundredths x = ofMillimetres(file.x);
    const Hundredths w = file.w > 0 ? ofMillimetres(file.w) : std::max(width - x, 100), h = ofMillimetres(file.h);
    if (!block.breaks.empty() && top < block.breaks.back().y)
        block.breaks.clear(); // something stands beside it
    switch (file.kind) {
    case ReportElement::Cell:
    case ReportElement::Text:
        return placeText(element, block, x, top, w);
    case ReportElement::Picture:
        return placePicture(element, block, x, top, w);
    case ReportElement::Line:
        block.sheet.fill(x, top, w, 15, hairlineColour);
        block.height = std::max(block.height, top + 15);
        return;
    case ReportElement::Box:
        block.sheet.fill(x, top, w, 15, grey), block.sheet.fill(x, top + h - 15, w, 15, grey);
        block.sheet.fill(x, top, 15, h, grey), block.sheet.fill(x + w - 15, top, 15, h, grey);
        block.height = std::max(block.height, top + h);
        return;
    case ReportElement::ChartBox:
        return placeBlock(chartBlock(file, element.rows, whole_->letters, w), block, x, top);
    case ReportElement::RichTextBox: {
        const Letters::Style style{file.size, file.bold, file.italic, false, file.grey ? grey : black};
        return placeBlock(richText(element.value.text(-1, false), whole_->letters, style, w - inset), block, x + left,
                          top);
    }
    case ReportElement::Subreport:
        return placeBlock(element.report->asBlock(w), block, x, top);
    case ReportElement::Keep:
        scope_.keep(file.words, element.value.number());
    }
}

// Where nothing stands beside it, it may be parted as before.
void Report::placeBlock(const Block& part, Block& block, Hundredths x, Hundredths top) {
    if (part.isEmpty())
        return;
    if (top >= block.height)
        for (Block::Break each : part.breaks) {
            each.y += top, each.mark += block.sheet.marks();
            block.breaks.push_back(std::move(each));
        }
    block.sheet.add(part.sheet, x, top);
    block.height = std::max(block.height, top + part.height);
}

void Report::placeText(Element& element, Block& block, Hundredths x, Hundredths top, Hundredths w) {
    const ReportElement& file = *element.file;
    Letters& letters = whole_->letters;
    QString text = file.kind == ReportElement::Text ? file.words : element.value.text(file.decimals, file.zero);
    if (text.isEmpty())
        return;
    const Hundredths room = w - inset;
    std::vector<QStringView> lines{text};
    if (file.wrap)
        lines = letters.lines(element.style, text, room);
    else if (std::any_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); })) // a number is never cut
        text = letters.fitted(element.style, text, room), lines = {text};
    const Hundredths step = Hundredths((letters.ascent(element.style) + letters.descent(element.style)) * 1.08);
    Hundredths baseline = top + above + element.baseline;
    for (const QStringView line : lines) {
        const Hundredths free = file.align == Qt::AlignLeft ? 0 : room - letters.width(element.style, line);
        block.sheet.text(x + left + (file.align == Qt::AlignHCenter ? free / 2 : free), baseline, element.style, line);
        baseline += step;
    }
    block.height = std::max(block.height, baseline - step + letters.descent(element.style) + below);
}

void Report::placePicture(Element& element, Block& block, Hundredths x, Hundredths top, Hundredths w) {
    const ReportElement& file = *element.file;
    if (!element.picture)
        element.picture = whole_->host.picture(file.words, {w / 100.0, file.h});
    const QSizeF size = QSizeF(element.picture->size()).scaled(w, file.h * 100, Qt::KeepAspectRatio);
    const Hundredths wide = Hundredths(size.width()), high = Hundredths(size.height()), free = w - wide;
    if (wide <= 0 || high <= 0)
        return;
    block.sheet.picture(x + (file.align == Qt::AlignLeft      ? 0
                             : file.align == Qt::AlignHCenter ? free / 2
                                                              : free),
                        top, wide, high, *element.picture);
    block.height = std::max(block.height, top + high);
}

// Names over their units, on a pale ground; a long name takes several lines.
std::shared_ptr<const Block> Report::columnHeads(Hundredths width) {
    const ReportSection* file = columnsOf();
    std::vector<const ReportElement*> columns;
    for (const Section& section : sections_)
        if (section.file == file)
            for (const Element& element : section.elements)
                if (!element.hidden)
                    columns.push_back(element.file);
    if (columns.empty())
        return nullptr;
    Letters& letters = whole_->letters;
    // All in one size: the largest in which no word is wider than its column.
    constexpr double usual = 7.5, least = 5.5, step = 0.25; // points
    const auto isTorn = [&](double points) {
        const int style = letters.style({points, true, false, false, black});
        return std::any_of(columns.begin(), columns.end(), [&](const ReportElement* column) {
            return letters.widestWord(style, column->head) > ofMillimetres(column->w) - inset;
        });
    };
    double points = usual;
    while (points > least && isTorn(points))
        points -= step;
    const int bold = letters.style({points, true, false, false, black}),
              plain = letters.style({points, false, false, false, grey});
    const Hundredths line = letters.ascent(bold) + letters.descent(bold), pad = 90;
    size_t lines = 1;
    bool units = false;
    for (const ReportElement* column : columns) {
        lines = std::max(lines, letters.lines(bold, column->head, ofMillimetres(column->w) - inset).size());
        units |= !column->unit.isEmpty();
    }
    auto heads = std::make_shared<Block>();
    heads->height = Hundredths(lines + units) * line + 2 * pad;
    heads->sheet.fill(0, 0, width, heads->height, headColour);
    for (const ReportElement* column : columns) {
        const Hundredths room = ofMillimetres(column->w) - inset;
        const auto add = [&](QStringView text, int style, Hundredths baseline) {
            const Hundredths free = column->align == Qt::AlignLeft ? 0 : room - letters.width(style, text);
            heads->sheet.text(ofMillimetres(column->x) + left + (column->align == Qt::AlignHCenter ? free / 2 : free),
                              baseline, style, text);
        };
        const std::vector<QStringView> words = letters.lines(bold, column->head, room);
        Hundredths baseline = pad + letters.ascent(bold) + Hundredths(lines - words.size()) * line;
        for (const QStringView each : words)
            add(each, bold, std::exchange(baseline, baseline + line));
        add(column->unit, plain, baseline);
    }
    return heads;
}

Block Report::asBlock(Hundredths width) {
    Block all;
    Stack stack([&all](Block&& block) { all.append(block, true); });
    flow(stack, width);
    stack.finish();
    return all;
}

int Report::layOut(LongRun& run) {
    whole_->run = &run;
    closeTables();
    const Hundredths width = Pages::width(landscape_);
    const auto frame = [&](ReportSection::Kind kind) {
        return [this, kind, width](int page, int pages) {
            whole_->words.page = page, whole_->words.pages = pages;
            return sections(kind, width);
        };
    };
    pages_.begin(landscape_, frame(ReportSection::PageHead), frame(ReportSection::PageFoot));
    try {
        Stack stack([this](Block&& block) { pages_.put(block); });
        flow(stack, width);
        stack.finish();
    } catch (const Stopped&) {
        pages_.clear();
        return 0;
    }
    pages_.finish();
    return pages();
}

} // namespace

std::unique_ptr<PrintJob> PrintJob::open(const QString& reportFile, ReportHost& host, QString* error) {
    try {
        auto whole = std::make_shared<Whole>(Whole{host, {}, {}, nullptr});
        auto tree = readReport(reportFile);
        whole->words.title = tree->title;
        return std::make_unique<Report>(std::move(tree), whole, nullptr);
    } catch (const ReportError& fault) {
        const QString file = fault.file.isEmpty() ? Paths::nameOf(reportFile) : fault.file;
        *error = fault.line > 0 ? QStringLiteral("%1, rad %2: %3").arg(file).arg(fault.line).arg(fault.text())
                                : QStringLiteral("%1: %2").arg(file, fault.text());
        return nullptr;
    }
}
