#include "maplib/drawfile/FrmLegen.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/geometry/KartHant.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <cmath>

namespace {

const QString placing = QStringLiteral("Placering=");

QString about(const QString& file, const QString& what) {
    return QStringLiteral("Filen \"%1\" %2").arg(file, what);
}

// The rest of a line, read from the left.
class Words {
public:
    explicit Words(const QString& line) : line_((line + u' ').left(longest)) {}

    // The next run of digits, points and minus signs, whatever stands before it.
    std::optional<double> number() {
        const auto part = [](QChar c) { return (c >= u'0' && c <= u'9') || c == u'.' || c == u'-'; };
        while (at_ < line_.size() && !part(line_[at_]))
            ++at_;
        const qsizetype start = at_;
        while (at_ < line_.size() && part(line_[at_]))
            ++at_;
        bool ok = false;
        const double value = QStringView(line_).mid(start, std::min<qsizetype>(at_ - start, 20)).toDouble(&ok);
        return ok && std::isfinite(value) ? std::optional(value) : std::nullopt;
    }
    std::optional<PointD> point() {
        const auto x = number(), y = x ? number() : std::nullopt;
        return y ? std::optional(PointD(*x, *y)) : std::nullopt;
    }
    std::optional<int> code(ObjectType type) {
        const auto value = number();
        return value && *value >= 0 && *value < Codes::of(type) ? std::optional(int(*value)) : std::nullopt;
    }
    QChar letter() {
        skipBlanks();
        return at_ < line_.size() ? line_[at_++] : QChar();
    }
    void styles(quint8& flags) { // as LetterStyle has them
        for (;; ++at_) {
            const QChar c = at_ < line_.size() ? line_[at_] : QChar();
            if (c == u'K')
                flags |= 1;
            else if (c == u'F')
                flags |= 4;
            else if (c == u'U')
                flags |= 8;
            else
                return;
        }
    }
    QString name() {
        const qsizetype end = std::max(line_.indexOf(u' ', at_), at_);
        const QString found = line_.mid(at_, end - at_);
        at_ = end;
        return found;
    }
    QString rest() {
        skipBlanks();
        return line_.mid(at_).trimmed();
    }

private:
    static constexpr int longest = 101;
    void skipBlanks() {
        while (at_ < line_.size() && line_[at_] == u' ')
            ++at_;
    }
    QString line_;
    qsizetype at_ = 0;
};

// One run through a file's objects.
class Drawing {
public:
    Drawing(FrmLegen::Drawn& result, bool create) : result_(result), create_(create) {
        if (create)
            corner_ = {double(result.extent.x0), double(result.extent.y0)};
    }
    bool outside() const { return outside_; }
    bool understood() const { return understood_; } // at least one object
    void commit() { edit_.commit(); }

    void object(const QString& line) {
        Words words(line);
        const auto millimetres = words.point();
        if (!millimetres)
            return;
        result_.any = true;
        const PointD at = corner_ + units(*millimetres);
        if (!holds(at))
            return;
        switch (words.letter().unicode()) {
        case u'L':
            if (const auto code = words.code(ObjectType::Line))
                if (const auto end = words.point())
                    store(*code, at, corner_ + units(*end), &Drawing::line);
            break;
        case u'R':
            if (const auto code = words.code(ObjectType::Line))
                if (const auto size = words.point())
                    store(*code, at, at + units(*size), &Drawing::outline);
            break;
        case u'Y':
            if (const auto code = words.code(ObjectType::Area))
                if (const auto size = words.point())
                    store(*code, at, at + units(*size), &Drawing::area);
            break;
        case u'S':
            if (const auto code = words.code(ObjectType::Point)) {
                understood_ = true;
                if (create_)
                    edit_.add(*code, PointObject{RivMath::RoundCoord(at), {}, {}});
            }
            break;
        case u'T':
            text(words, at);
            break;
        case u'F':
            archive(words, at);
            break;
        default:
            break;
        }
    }

private:
    using Store = void (Drawing::*)(int code, Nodes corners);
    void line(int code, Nodes corners) { edit_.add(code, Line({corners[0], corners[2]})); }
    void outline(int code, Nodes corners) { edit_.add(code, Line(std::move(corners))); }
    void area(int code, Nodes corners) {
        NodeEdit::removeRepeats(corners);
        if (corners.size() < 4) // it has no inside
            return;
        Area area;
        area.rings.emplace_back(std::move(corners));
        edit_.add(code, std::move(area));
    }

    static PointD units(PointD millimetres) { return millimetres * (1 / RivData::UnitMm()); }

    // Notes the place of a drawing that is measured; false for one beyond the placement.
    bool holds(PointD p) {
        const Node node = RivMath::RoundCoord(p);
        if (!create_)
            result_.extent.add(node);
        else if (!result_.extent.contains(node))
            outside_ = true;
        return !create_ || result_.extent.contains(node);
    }

    void store(int code, PointD from, PointD to, Store put) {
        understood_ = true;
        if (!holds(to) || !create_)
            return;
        const Node a = RivMath::RoundCoord(from), b = RivMath::RoundCoord(to);
        (this->*put)(code, {a, {b.x, a.y}, b, {a.x, b.y}, a});
    }

    void text(Words& words, PointD at) {
        quint8 flags = 0;
        words.styles(flags);
        const auto number = words.number();
        words.styles(flags); // "T0F3.5"
        const auto height = number ? words.number() : std::nullopt;
        const QString text = height ? words.rest() : QString();
        if (text.isEmpty())
            return;
        understood_ = true;
        const int code = *number >= 0 && *number < Codes::of(ObjectType::Text) ? int(*number) : 0;
        MapText made{code, false, {}};
        made.placement.text = text.left(LagraTxt::maxText);
        if (const TManerDef* look = LagraMan::GetDefinition(ObjectType::Text, code); look && look->StylePrefix)
            made.placement.style = LetterStyle{flags, quint8(std::clamp(*height, 0.0, 25.5) * 10 + 1e-6)};
        const PointD end(at.x + RitaText::TextWidth(made, text), at.y - units({0, *height}).y);
        if (!create_)
            result_.extent.add(RivMath::RoundCoord(end));
        else if (end.x >= result_.extent.x1 || end.y < result_.extent.y0)
            outside_ = true;
        else {
            RitaText::SetTextPlacement(made, RivMath::RoundCoord(at), {}, false, false, false, 7);
            edit_.add(ObjectType::Text, code, TextGroup{{}, {made.placement}, {}});
        }
    }
    void archive(Words& words, PointD at) {
        understood_ = true;
        const QString name = words.name();
        const double scale = words.number().value_or(1);
        const QString file = Paths::join(RivData::map().secondFolder, name + QStringLiteral(".LIB"));
        const auto extent = Paths::isPlainName(name) ? KartHant::ReadArchiveExtent(file) : std::nullopt;
        if (!extent || !(scale > 0))
            return Meny::ShowError(QStringLiteral("Bildarkiv fil saknas eller är för stor."));
        const PointD size(double(extent->x1) - extent->x0, double(extent->y1) - extent->y0);
        if (!create_)
            return result_.extent.add(RivMath::RoundCoord(at + size * scale));
        edit_.commit(); // what is pasted lies over what came before
        const QString error =
            KartHant::PasteFromArchive(file, RivMath::RoundCoord(at), {result_.extent.x1, result_.extent.y1}, scale);
        edit_ = MapEdit();
        if (!error.isEmpty())
            Meny::ShowError(error);
    }

    FrmLegen::Drawn& result_;
    bool create_, outside_ = false, understood_ = false;
    PointD corner_;
    MapEdit edit_;
};

void add(Box& box, const Box& other) {
    if (!other.empty())
        box.add({other.x0, other.y0}), box.add({other.x1, other.y1});
}

bool written(const QStringList& lines) {
    return std::any_of(lines.begin(), lines.end(), [](const QString& line) { return line.size() > 1; });
}

Box clear(const Box& placement) {
    BlockLib::Block block;
    block.kind = BlockLib::Block::Delete;
    block.box = Box{placement.x0 - 1, placement.y0 - 1, placement.x1 + 1, placement.y1 + 1};
    block.plainOnly = true;
    return BlockLib::ProcessBlock(block).value_or(Box{});
}

} // namespace

std::optional<Box> FrmLegen::ParsePlacement(const QString& line, const MapState& map) {
    const QStringList parts = line.mid(placing.size()).split(u';');
    if (!Text::startsWithText(line, placing) || parts.size() != 4)
        return std::nullopt;
    std::array<double, 4> values{};
    for (int i = 0; i < 4; ++i) {
        const auto value = UbeUtils::StrToFloatRange(parts[i].trimmed(), -999999999, 999999999);
        if (!value)
            return std::nullopt;
        values[size_t(i)] = *value;
    }
    const Node a = RivMath::RoundCoord(map.toInternal({values[0], values[1]})),
               b = RivMath::RoundCoord(map.toInternal({values[2], values[3]}));
    return a.x < b.x && a.y < b.y ? std::optional(Box::of(a, b)) : std::nullopt;
}

std::optional<Box> FrmLegen::ReadPlacement(const QString& file, const MapState& map) {
    return ParsePlacement(Text::readLines(Paths::resolve(file)).lines.value(0), map);
}

QString FrmLegen::PlacementLine(const Box& placement) {
    const PointD a = RivData::ToWorld(PointD(placement.x0, placement.y0));
    const PointD b = RivData::ToWorld(PointD(placement.x1, placement.y1));
    QStringList values;
    for (const double value : {a.x, a.y, b.x, b.y})
        values += Numbers::formatFixed(value, 3);
    return placing + values.join(u';');
}

QString FrmLegen::WritePlacement(const QString& file, const Box& placement) {
    const QString path = Paths::resolve(file);
    Text::Lines text = Text::readLines(path);
    if (!text.ok && Paths::fileExists(path))
        return text.error;
    // An empty first line is where the placement belongs.
    if (!text.lines.isEmpty() && (Text::startsWithText(text.lines[0], placing) || text.lines[0].isEmpty()))
        text.lines.removeFirst();
    text.lines.prepend(PlacementLine(placement));
    QString error;
    Text::writeLines(path, text.lines, Text::CodePage::Ansi1252, &error);
    return error;
}

FrmLegen::Drawn FrmLegen::ReadDrawingFile(const QString& file, Run run) {
    Drawn result;
    const QString path = Paths::resolve(file);
    const Text::Lines text = Text::readLines(path);
    if (!text.ok) {
        result.error = Paths::fileExists(path) ? text.error : about(file, QStringLiteral("saknas."));
        return result;
    }
    QStringList lines = text.lines;
    if (run != Run::Measure) {
        const auto placement = ParsePlacement(lines.value(0));
        if (!placement) {
            result.error = about(file, QStringLiteral("saknar utbredning."));
            return result;
        }
        result.extent = *placement;
    }
    if (Text::startsWithText(lines.value(0), placing))
        lines.removeFirst();
    if (run == Run::Clear || run == Run::ClearAndCreate)
        result.changed = clear(result.extent);

    const DrawingScope keep;
    if (run == Run::Clear) {
        result.any = written(lines);
        return result;
    }
    Drawing drawing(result, run != Run::Measure);
    for (const QString& line : lines)
        if (line.size() > 1)
            drawing.object(line);
    drawing.commit();
    if (run != Run::Measure && result.any)
        add(result.changed, result.extent);
    result.outside = drawing.outside();
    if (result.outside) {
        const auto size = [](const Box& box) {
            const auto mm = [](double units) {
                return Numbers::formatFixed(std::ceil(units * RivData::UnitMm() - 1e-6), 0);
            };
            return mm(box.x1) + QStringLiteral(" * ") + mm(box.y1);
        };
        const Box here = result.extent;
        result.error = QStringLiteral("Objekt i ritfilen \"%1\" fanns utanför gränserna. Den behöver %2 mm, och "
                                      "utbredningen är %3 mm.")
                           .arg(file, size(ReadDrawingFile(file, Run::Measure).extent),
                                size({0, 0, here.x1 - here.x0, here.y1 - here.y0}));
    } else if (!drawing.understood() && written(lines))
        result.error = about(file, QStringLiteral("innehåller inget som kan ritas."));
    return result;
}

FrmLegen::Drawn FrmLegen::RitaFranFil(const QString& file, Run run) {
    Drawn result = ReadDrawingFile(file, run);
    if (!result.error.isEmpty())
        Meny::ShowError(result.error);
    return result;
}

QString FrmLegen::DrawFromFile(const QString& file, const QString& mode) {
    const QString path = Paths::isPlainName(file) ? Paths::join(ProjUtil::MapFolder(), file) : file;
    return ReadDrawingFile(path, mode == u'R' ? Run::Clear : mode == u'L' ? Run::Create : Run::ClearAndCreate).error;
}

FrmLegen::Replaced FrmLegen::ReplaceTextMacro(const QString& macro, const QString& caption, const QString& value) {
    Replaced result;
    if (macro.isEmpty() || value.isEmpty())
        return result;
    const DrawingScope keep;
    MapEdit edit;
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
        for (const Ref<TextGroup> ref : edit.objects<TextGroup>(ObjectType::Text, code)) {
            const QString& name = edit.find(ref)->name;
            if (macro.startsWith(u'%') ? !name.startsWith(macro) : name != macro)
                continue;
            TextGroup* group = edit.change(ref);
            for (TextPlacement& placement : group->placements) {
                MapText text{code, false, placement};
                RitaText::MeasureText(text, result.changed);
                text.placement.text = value.left(LagraTxt::maxText);
                const TextPlacement old = text.placement;
                RitaText::SetTextPlacement(text, old.start, old.end, old.rotated, old.spread, old.bent, old.alignment);
                RitaText::MeasureText(text, result.changed);
                placement = text.placement;
                ++result.count;
            }
            if (!caption.isEmpty())
                group->name = (macro + caption).left(LagraTxt::maxGroupText);
        }
    edit.commit();
    return result;
}
