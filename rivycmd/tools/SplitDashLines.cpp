// SPLITT_DASHLINE: what the map draws as dashes and symbols along a line become objects of their own, which carry the
// outside symbol and layer that they were made from. The pattern is fitted to each line first, so that it ends whole.
#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/geom/LinePieces.h"
#include "maplib/geom/NodeHash.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/tools/BatcHant.h"

#include <unordered_map>

namespace {

class Symbols : public OutputDriver {
public:
    Nodes places;
    void Dot(double x, double y) override { places.push_back(RivMath::RoundCoord(PointD(x, y))); }
};

bool hasDashes(const TManerDef& def) {
    return def.LineKind == 1 || def.LineKind == 2 || (def.LineKind >= 3 && (def.SymbLinTy == 1 || def.SymbLinTy == 2));
}

// Dashes and gaps by turns, in map units; the first is a dash.
std::vector<double> patternOf(const TManerDef& look) {
    std::vector<double> pattern{look.DashLength, look.GapLength};
    if (!look.DashList.empty())
        pattern.assign(look.DashList.begin(), look.DashList.end());
    else if ((look.LineKind < TManerDef::SymbolLine ? look.LineKind : look.SymbLinTy) == TManerDef::TwoDashes)
        pattern.insert(pattern.end(), {look.Dash2Length, look.Gap2Length});
    const double unit = look.DashLength / pattern[0] * RivData::SymbolFactors()[1] / RivData::UnitMm();
    for (double& length : pattern)
        length *= unit;
    return pattern;
}

struct Stretch {
    double from, to; // along the line
};

// The pattern is scaled so that it ends as it begins: with a whole dash (or gap), or in its middle where another line
// goes on.
std::vector<Stretch> dashesOf(const TManerDef& look, double length, bool startMeets, bool endMeets) {
    std::vector<double> pattern = patternOf(look);
    const double gap = pattern[1], once = pattern[0] + gap;
    if (!(once > 0) || (length <= once && (look.StartsWithGap || 2 * gap > length)))
        return {{0, length}};
    if (length <= once)
        return {{0, (length - gap) / 2}, {(length + gap) / 2, length}};
    if (look.StartsWithGap)
        std::rotate(pattern.begin(), pattern.end() - 1, pattern.end());
    std::vector<double> ends{pattern[0] * (startMeets ? 0.5 : 1)}; // where each dash and gap ends
    const auto natural = [&](std::size_t count) {
        while (ends.size() < count)
            ends.push_back(ends.back() + pattern[ends.size() % pattern.size()]);
        return ends[count - 1] - (endMeets ? pattern[(count - 1) % pattern.size()] / 2 : 0);
    };
    std::size_t count = 3;
    while (length / natural(count) > natural(count + 2) / length) // nearer to its own size with one dash more
        count += 2;
    const double scale = length / natural(count);
    std::vector<Stretch> dashes;
    for (std::size_t i = look.StartsWithGap ? 1 : 0; i < count; i += 2)
        dashes.push_back({i == 0 ? 0 : ends[i - 1] * scale, std::min(ends[i] * scale, length)});
    return dashes;
}

// What is drawn of the line there.
std::vector<Nodes> cutOut(const Nodes& line, const std::vector<Stretch>& stretches) {
    std::vector<Nodes> pieces;
    auto next = stretches.begin();
    bool goesOn = false;
    double start = 0;
    NodeEdit::eachSegment(line, [&](Node a, Node b, bool up) {
        const double length = RivMath::DistanceInt(a, b);
        const auto at = [&](double place) {
            const double part = length > 0 ? std::clamp((place - start) / length, 0.0, 1.0) : 0;
            return RivMath::RoundCoord(PointD(a) + (PointD(b) - PointD(a)) * part);
        };
        for (; next != stretches.end() && next->from < start + length; ++next) {
            if (!up && !goesOn)
                pieces.push_back({at(next->from)});
            if (const Node end = at(next->to); !up && end != pieces.back().back())
                pieces.back().push_back(end);
            goesOn = !up && next->to > start + length;
            if (next->to > start + length)
                break;
        }
        start += length;
    });
    std::erase_if(pieces, [](const Nodes& piece) { return piece.size() < 2; });
    return pieces;
}

class DashSplitter {
public:
    DashSplitter() {
        for (int code = 0; code < Codes::of(ObjectType::Line); ++code)
            for (const Line& line : mapStore().lines(code))
                for (const Node end : {line.nodes.front(), lastOf(line)})
                    ++ends_[end];
    }
    void run() {
        for (int code = 0; code < Codes::of(ObjectType::Line); ++code) {
            std::vector<const TManerDef*> looks;
            for (int level = -TManerListor::maxLevel; level <= TManerListor::maxLevel; ++level)
                if (const TManerDef* def = LagraMan::Set()->find(ObjectType::Line, code, level);
                    def && (hasDashes(*def) || def->LineKind == 3))
                    looks.push_back(def);
            if (looks.empty() || mapStore().lines(code).empty())
                continue;
            KommTolk::Say(QString::number(code) + u' ' + LagraMan::GetDefinitionName(ObjectType::Line, code));
            std::vector<Line>& made = lines_.emplace_back(code, std::vector<Line>()).second;
            // Its dashes take the place of a line, but symbols only stand on it.
            const auto solid = std::find_if(looks.begin(), looks.end(), [](const TManerDef* look) {
                return look->LineKind == TManerDef::SymbolLine && look->SymbLinTy == TManerDef::FirstSolid;
            });
            for (const Line& line : mapStore().lines(code)) {
                for (const TManerDef* look : looks)
                    split(line, *look, code, made);
                if (solid == looks.end())
                    continue;
                made.push_back(line);
                if (saysNothing(line.attributes))
                    made.back().attributes = attributesOf((*solid)->Pen[0].source(), code);
            }
        }
        store();
    }

private:
    struct Symbol {
        Node at;
        int symbol, layer, code;
    };

    static Node lastOf(const Line& line) {
        return line.nodes[std::max(NodeEdit::previousReal(line.nodes, int(line.nodes.size())), 0)];
    }
    bool meets(Node end) const { return ends_.at(end) > 1; } // a closed line meets itself

    // Those that stand on the line, fitted to its ends.
    static Nodes symbolsOn(Line line, TManerDef look) {
        look.SymbLinTy = TManerDef::SymbolsOnly;
        RitaLinj::SetLineStyle(look, 0);
        StreckAn::Fit(line);
        Symbols symbols;
        const Grafikli::Scope keep;
        Grafikli::SetDriver(&symbols);
        RitaLinj::TraceLine(line);
        return symbols.places;
    }

    void split(const Line& line, const TManerDef& look, int code, std::vector<Line>& made) {
        const TManerPen::Source source = look.Pen[0].source();
        if (hasDashes(look)) {
            const AttributeRecords attributes = attributesOf(source, code);
            const std::vector<Stretch> dashes =
                dashesOf(look, RivMath::Length(line.nodes), meets(line.nodes.front()), meets(lastOf(line)));
            for (Nodes& dash : cutOut(line.nodes, dashes))
                add(std::move(dash), look, attributes, made);
        }
        if (look.LineKind == 3) {
            const TManerPen::Source own = look.Pen[1].source();
            for (const Node at : symbolsOn(line, look))
                symbols_.push_back({at, own.symbol ? own.symbol : source.symbol, own.layer, code});
        }
    }

    // A double line's dash lies on both its sides.
    static void add(Nodes dash, const TManerDef& look, const AttributeRecords& attributes, std::vector<Line>& made) {
        std::vector<Nodes> pieces;
        const double unit = RivData::UnitMm();
        if (look.LineKind == 5 && look.Offset1 != 0 && unit > 0) {
            if (auto sides = Kontr1::OffsetLine(dash, std::abs(look.Offset1) / unit))
                pieces.push_back(std::move(look.Offset1 > 0 ? sides->first : sides->second));
            if (auto sides = look.Offset2 != 0 ? Kontr1::OffsetLine(dash, std::abs(look.Offset2) / unit) : std::nullopt)
                pieces.push_back(std::move(look.Offset2 > 0 ? sides->second : sides->first));
        } else {
            pieces.push_back(std::move(dash));
        }
        for (Nodes& piece : pieces)
            made.emplace_back(std::move(piece)).attributes = attributes;
    }

    // The outside symbol in the first field of the code's attributes, its layer in the second.
    static AttributeRecords attributesOf(TManerPen::Source source, int code) {
        const int definition = LagraKod::DefinitionOfCode(ObjectType::Line, code);
        if (definition < 0 || LagraKod::Definition(definition)->fields.empty())
            return {};
        const auto& fields = LagraKod::Definition(definition)->fields;
        QByteArray data = LagraKod::BuildAttributeData(definition, fields);
        LagraKod::PutFieldValue(fields[0], data, QString::number(source.symbol));
        if (fields.size() > 1)
            LagraKod::PutFieldValue(fields[1], data, QString::number(source.layer));
        AttributeRecords records(1);
        records[0].setBytes(data);
        return records;
    }

    void store() {
        MapEdit edit;
        for (auto& [code, made] : lines_) {
            for (const Ref<Line> line : edit.lines(code))
                edit.remove(line);
            for (Line& line : made)
                edit.add(code, std::move(line));
        }
        for (const Symbol& symbol : symbols_) {
            MapText text{std::min(symbol.code, Codes::of(ObjectType::Text) - 1), false, {}};
            text.placement.text = QString::number(symbol.layer);
            constexpr int middle = 5;
            RitaText::SetTextPlacement(text, symbol.at, symbol.at, false, false, false, middle);
            edit.add(ObjectType::Text, text.code, TextGroup{QString::number(symbol.symbol), {text.placement}, {}});
        }
        edit.commit();
    }

    std::unordered_map<Node, int, NodeHash> ends_;         // how many lines end there
    std::vector<std::pair<int, std::vector<Line>>> lines_; // by code
    std::vector<Symbol> symbols_;
};

} // namespace

void BatcHant::SplitDashLines() {
    const MapState& map = RivData::map();
    LagraKod::SetupAttributeCodes(ProjUtil::SheetNumberText(map.row, map.column));
    const DrawingScope drawing;
    DashSplitter().run();
}
