#include "platform/report/Charts.h"

#include "platform/widgets/Chart.h"

std::shared_ptr<const Drawing> chartDrawing(const ReportElement& chart, const ChartRows& rows) {
    ChartData data;
    data.categories = rows.labels;
    data.leftTitle = chart.words;
    for (size_t i = 0; i < chart.series.size(); ++i) {
        const ReportElement::Series& from = chart.series[i];
        ChartSeries series;
        series.title = from.title;
        series.kind = from.kind == QLatin1String("bars")   ? ChartSeries::Kind::Bars
                      : from.kind == QLatin1String("line") ? ChartSeries::Kind::Line
                                                           : ChartSeries::Kind::Stairs;
        series.color = QColor::fromRgb(from.colour);
        series.values = rows.values[i];
        series.rightAxis = from.right;
        series.width = 0.6;
        if (from.right)
            data.rightTitle = from.title;
        data.series.push_back(series);
    }
    data.legend = data.series.size() > 1;
    return std::make_shared<Drawing>(Drawing{[data](QPainter& painter, const QRectF& place) {
        Chart drawn;
        drawn.setData(data);
        drawn.paintInto(painter, place, place.size() / 100, 6.5);
    }});
}
