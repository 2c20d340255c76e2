// The check functions that put right how lines meet.
#include "maplib/geometry/Kontr1.h"
#include "maplib/store/MapEdit.h"
#include "rivycmd/check/functions/StoredLines.h"
#include "rivycmd/check/functions/Walks.h"

namespace {

LineNet selectedLines(const CheckSheet& sheet) {
    LineNet net;
    forCodes(ObjectType::Line, true, [&](int code) {
        const CodeOrders::Code& order = sheet.orders.of(ObjectType::Line, code);
        for (const Line& line : mapStore().lines(code))
            net.add(line, code, order.takesPart, order.order);
    });
    return net;
}

// Codes in which nothing has changed keep their lines.
void putBack(std::vector<CheckedLine> lines) {
    std::array<std::vector<CheckedLine>, Codes::of(ObjectType::Line)> codes;
    for (CheckedLine& line : lines)
        codes[size_t(line.code)].push_back(std::move(line));
    lines = {};
    forCodes(ObjectType::Line, true, [&](int code) {
        auto& now = codes[size_t(code)];
        const auto before = mapStore().lines(code);
        const bool same = std::distance(before.begin(), before.end()) == std::ssize(now) &&
                          std::none_of(now.begin(), now.end(), [](const CheckedLine& line) { return line.touched; });
        if (!same)
            StoredLines::replace(code, std::move(now));
        now = {};
    });
}

Kontr1::EndPara endPara(const CheckSheet& sheet) {
    const double unit = RivData::UnitGround();
    if (unit <= 0)
        return {};
    const auto& topology = sheet.para.topology;
    constexpr double farthest = 1e9; // as far as a map goes
    return {int(std::nearbyint(std::min(topology.endDistance / unit, farthest))), topology.vertexDistance / unit,
            topology.stubLength / unit};
}

Kontr1::Watch watchOf(CheckSheet& sheet) {
    return [&sheet](const char16_t* what, int code, double done) { sheet.watch(what, code, done); };
}

Kontr1::Changed countOf(CheckSheet& sheet) {
    return [&sheet](int code) { ++sheet.count(ObjectType::Line, code).count; };
}

} // namespace

void CheckFunctions::splitLines(CheckSheet& sheet) {
    sheet.parts = 3;
    const Kontr1::EndPara para = endPara(sheet);
    if (const int across = std::max(sheet.view.x1 - sheet.view.x0, sheet.view.y1 - sheet.view.y0);
        across > 0 && para.endDistance > across) { // all ends would meet in one place, and no line would be left
        sheet.error = QStringLiteral("Avståndet är större än delbladet");
        return;
    }
    const auto count = countOf(sheet);
    const auto watch = watchOf(sheet);
    Kontr1::Found found;
    if (sheet.para.topology.storeConnections)
        found = [&](const Kontr1::EndFinding& end) {
            sheet.actions.add(
                {end.code, true, QStringLiteral("ANSLUT: ") + end.text, QStringLiteral("#RITLINJE"), end.at});
        };
    LineNet net = selectedLines(sheet);
    Kontr1::SplitAtCrossings(net, count, watch);
    Kontr1::SplitWhereMoved(net, Kontr1::SplitAtLineEnds(net, para, count, watch), count, watch);
    Kontr1::JoinNearEnds(net, para, count, found, watch);
    putBack(net.take());
}

void CheckFunctions::findLooseEnds(CheckSheet& sheet) {
    const int mark = sheet.para.topology.markPoint;
    LineNet net = selectedLines(sheet);
    MapEdit edit;
    const auto found = [&](const Kontr1::EndFinding& end) {
        ++sheet.count(ObjectType::Line, end.code).count;
        if (mark >= 0)
            edit.add(mark, PointObject{end.end, end.inward, {}});
        else
            sheet.actions.add(
                {end.code, false, QStringLiteral("DINGNOD: ") + end.text, QStringLiteral("#RITLINJE"), end.at});
    };
    Kontr1::FindLooseEnds(net, found, watchOf(sheet));
    edit.commit();
}

void CheckFunctions::trimStubs(CheckSheet& sheet) {
    sheet.parts = 2;
    LineNet net = selectedLines(sheet);
    Kontr1::TrimStubs(net, endPara(sheet), countOf(sheet), watchOf(sheet));
    std::vector<CheckedLine> lines = net.take();
    net = {};
    const auto joined = [&](int) { ++sheet.remarks[QStringLiteral("Ihopkopplade linjer: %1")]; };
    Kontr1::JoinEndToEnd(lines, joined, watchOf(sheet));
    putBack(std::move(lines));
}

void CheckFunctions::joinLines(CheckSheet& sheet) {
    const double unit = RivData::UnitGround();
    Kontr1::JoinPara para;
    para.connect = sheet.para.join.connect;
    para.inView = [view = sheet.view](Node at) { return view.contains(at); };
    forCodes(ObjectType::Line, true, [&](int code) {
        const auto stored = mapStore().lines(code);
        std::vector<Line> lines(stored.begin(), stored.end());
        const int joins = Kontr1::MergeLines(lines, unit > 0 ? sheet.para.join.tolerance / unit : 0, para,
                                             [&] { sheet.watch(u"Slår ihop linjer..", code); });
        if (joins == 0)
            return;
        sheet.count(ObjectType::Line, code).count += joins;
        StoredLines::replace(code, {std::make_move_iterator(lines.begin()), std::make_move_iterator(lines.end())});
    });
}

void CheckFunctions::fitLineEnds(CheckSheet& sheet) {
    forCodes(ObjectType::Line, true, [&](int code) {
        std::vector<CheckedLine> lines;
        for (const Line& line : mapStore().lines(code)) {
            sheet.watch(u"Anpassar linjeslut..", code);
            lines.emplace_back(line).refit = true;
        }
        if (!lines.empty())
            StoredLines::replace(code, std::move(lines));
    });
}
