#include "platform/report/Charts.h"

#include "platform/report/Formulas.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr unsigned black = 0xff1c1c1c, grey = 0xff6f6f6f, line = 0xffdfe3dc;

struct Scale {
    double least = 0, greatest = 0, step = 1;
    int decimals = 0;
};

// Round steps from 0: 50, 100, 150 ...
Scale scaleOf(const ChartRows& rows) {
    Scale scale;
    for (const std::vector<double>& series : rows.values)
        for (const double value : series)
            if (std::isfinite(value))
                scale.least = std::min(scale.least, value), scale.greatest = std::max(scale.greatest, value);
    const double rough = std::max(scale.greatest - scale.least, 1e-6) / 4,
                 power = std::pow(10, std::floor(std::log10(rough)));
    for (const double factor : {1.0, 2.0, 2.5, 5.0, 10.0})
        if (scale.step = power * factor; scale.step >= rough)
            break;
    scale.least = std::floor(scale.least / scale.step) * scale.step;
    scale.greatest = std::max(std::ceil(scale.greatest / scale.step - 1e-9), 1.0) * scale.step;
    scale.decimals =
        scale.step == std::floor(scale.step) ? 0 : std::clamp(int(std::ceil(-std::log10(scale.step))) + 1, 1, 3);
    return scale;
}

struct BarChart {
    const ReportElement& chart;
    const ChartRows& rows;
    Letters& letters;
    Hundredths width;
    Block block = {};
    const int small = letters.style({6.5, false, false, false, black});
    const int pale = letters.style({6.5, false, false, false, grey});
    const Hundredths step = letters.ascent(small) + letters.descent(small);

    // What the bars show; a square of its colour before each name when there are several.
    void legend() {
        Hundredths x = 0;
        for (const ReportElement::Series& series : chart.series) {
            if (chart.series.size() > 1) {
                block.sheet.fill(x, 40, 180, 180, series.colour);
                x += 240;
            }
            block.sheet.text(x, letters.ascent(pale), pale, series.title);
            x += letters.width(pale, series.title) + 500;
        }
        block.height = step + 100;
    }

    void standing() {
        const Scale scale = scaleOf(rows);
        const int count = int(rows.labels.size()), series = int(rows.values.size());
        const auto tick = [&](double value) { return printedNumber(value, scale.decimals); };
        Hundredths left = 0;
        for (double value = scale.least; value <= scale.greatest * 1.0001; value += scale.step)
            left = std::max(left, letters.width(pale, tick(value)) + 120);
        const Hundredths each = (width - left) / count, top = block.height + step;
        size_t lines = 1;
        for (const QString& label : rows.labels)
            lines = std::max(lines, letters.lines(small, label, each - 40).size());
        const Hundredths high = std::max(ofMillimetres(chart.h) - top - Hundredths(lines) * step, 800);
        const auto at = [&](double value) {
            return top + Hundredths((scale.greatest - value) / (scale.greatest - scale.least) * high);
        };
        for (double value = scale.least; value <= scale.greatest * 1.0001; value += scale.step) {
            block.sheet.fill(left, at(value), width - left, 10, line);
            const QString text = tick(value);
            block.sheet.text(left - 120 - letters.width(pale, text), at(value) + letters.ascent(pale) / 3, pale, text);
        }
        const Hundredths bar = std::min(each * 7 / 10, 2200) / series;
        for (int i = 0; i < count; ++i) {
            const Hundredths from = left + i * each;
            for (int s = 0; s < series; ++s) {
                const double value = rows.values[size_t(s)][size_t(i)];
                if (!std::isfinite(value) || value == 0)
                    continue;
                const Hundredths x = from + (each - bar * series) / 2 + s * bar, y = at(std::max(value, 0.0));
                block.sheet.fill(x, y, bar - (series > 1 ? 20 : 0), std::max(at(std::min(value, 0.0)) - y, 8),
                                 chart.series[size_t(s)].colour);
                const QString text = printedNumber(value, std::abs(value) < 10 ? 1 : 0);
                const Hundredths wide = letters.width(small, text);
                if (wide < each / series)
                    block.sheet.text(x + (bar - wide) / 2, y - 50, small, text);
            }
            Hundredths baseline = top + high + letters.ascent(small) + 60;
            for (const QStringView words : letters.lines(small, rows.labels[i], each - 40)) {
                block.sheet.text(from + (each - letters.width(small, words)) / 2, baseline, small, words);
                baseline += step;
            }
        }
        block.height = top + high + Hundredths(lines) * step + 120;
    }

    void lying() {
        const Scale scale = scaleOf(rows);
        Hundredths left = 0, right = 0;
        for (const QString& label : rows.labels)
            left = std::max(left, std::min(letters.width(small, label), width * 2 / 5) + 200);
        const auto text = [](double value) { return printedNumber(value, std::abs(value) < 10 ? 1 : 0); };
        for (const std::vector<double>& series : rows.values)
            for (const double value : series)
                right = std::max(right, letters.width(small, text(value)) + 160);
        const double unit = (width - left - right) / (scale.greatest - scale.least);
        const Hundredths bar = 260, zero = left - Hundredths(scale.least * unit), top = block.height;
        for (int i = 0; i < rows.labels.size(); ++i) {
            const QString label = letters.fitted(small, rows.labels[i], left - 200);
            const Hundredths high = bar * Hundredths(rows.values.size());
            block.sheet.text(left - 120 - letters.width(small, label),
                             block.height + (high + letters.ascent(small) - letters.descent(small)) / 2, small, label);
            for (size_t s = 0; s < rows.values.size(); ++s) {
                const double value = rows.values[s][size_t(i)];
                const Hundredths long_ = Hundredths(std::abs(value) * unit);
                block.sheet.fill(value < 0 ? zero - long_ : zero, block.height, std::max(long_, 8), bar - 20,
                                 chart.series[s].colour);
                block.sheet.text(zero + (value < 0 ? 0 : long_) + 80,
                                 block.height + (bar + letters.ascent(small) - letters.descent(small)) / 2, small,
                                 text(value));
                block.height += bar;
            }
            block.height += 110;
        }
        block.sheet.fill(zero - 10, top - 40, 10, block.height - top, line);
    }
};

} // namespace

void ChartRows::add(const QString& label, const std::vector<Compiled>& series) {
    const bool same = !labels.isEmpty() && labels.last() == label;
    if (!same)
        labels << label;
    for (size_t i = 0; i < series.size(); ++i)
        if (same)
            values[i].back() += series[i].number();
        else
            values[i].push_back(series[i].number());
}

Block chartBlock(const ReportElement& chart, const ChartRows& rows, Letters& letters, Hundredths width) {
    BarChart drawing{chart, rows, letters, width};
    if (rows.labels.isEmpty() || rows.values.empty())
        return {};
    drawing.legend();
    if (chart.lying)
        drawing.lying();
    else
        drawing.standing();
    return std::move(drawing.block);
}
