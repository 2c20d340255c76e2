// SPLITT_DASHLINE: what the map draws as dashes and symbols along a line become objects of their own, which carry the
// outside symbol and layer that they were made from. The pattern is fitted to each line first, so that it ends whole.
#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/tools/BatcHant.h"

namespace {

class Strokes : public OutputDriver {
public:
    std::vector<Nodes> dashes;
    Nodes symbols;

    void MoveTo(double x, double y) override { start_ = RivMath::RoundCoord(PointD(x, y)); }
    void LineTo(double x, double y) override {
        const Node to = RivMath::RoundCoord(PointD(x, y));
        if (dashes.empty() || dashes.back().back() != start_)
            dashes.push_back({start_});
        if (to != start_)
            dashes.back().push_back(to);
        start_ = to;
    }
    void Dot(double x, double y) override { symbols.push_back(RivMath::RoundCoord(PointD(x, y))); }

private:
    Node start_;
};

bool hasDashes(const TManerDef& def) {
    return def.LineKind == 1 || def.LineKind == 2 || (def.LineKind >= 3 && (def.SymbLinTy == 1 || def.SymbLinTy == 2));
}

class DashSplitter {
public:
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

    // The line's strokes in a look, its pattern fitted to its ends.
    static Strokes traced(Line line, const TManerDef& look) {
        RitaLinj::SetLineStyle(look, 0);
        StreckAn::Fit(line);
        Strokes strokes;
        const Grafikli::Scope keep;
        Grafikli::SetDriver(&strokes);
        RitaLinj::TraceLine(line);
        return strokes;
    }

    void split(const Line& line, const TManerDef& look, int code, std::vector<Line>& made) {
        const TManerPen::Source source = look.Pen[0].source();
        if (hasDashes(look)) {
            TManerDef dashed = look;
            if (look.LineKind >= 3)
                dashed.LineKind = look.SymbLinTy;
            const AttributeRecords attributes = attributesOf(source, code);
            for (Nodes& dash : traced(line, dashed).dashes)
                if (dash.size() > 1)
                    add(std::move(dash), look, attributes, made);
        }
        if (look.LineKind == 3) {
            TManerDef symbols = look;
            symbols.SymbLinTy = 3;
            const TManerPen::Source own = look.Pen[1].source();
            for (const Node at : traced(line, symbols).symbols)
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
