#include "platform/widgets/Chart.h"
#include "platform/base/Paths.h"
#include "platform/base/WholeFile.h"

#include <QBarCategoryAxis>
#include <QBarSeries>
#include <QBarSet>
#include <QCategoryAxis>
#include <QChart>
#include <QChartView>
#include <QGraphicsLayout>
#include <QHorizontalBarSeries>
#include <QLegend>
#include <QLineSeries>
#include <QLocale>
#include <QPainter>
#include <QScatterSeries>
#include <QVBoxLayout>
#include <QValueAxis>
#include <algorithm>
#include <cmath>
#include <set>

using Kind = ChartSeries::Kind;

namespace {

// Sides and tops of the chart's bars, wherever a change of size puts them.
class Depth : public QGraphicsItem {
public:
    Depth(QChart* chart, int percent) : QGraphicsItem(chart), chart_(chart), percent_(percent) {
        setAcceptedMouseButtons(Qt::NoButton);
        setZValue(3.5); // above the grid and the bars, below lines
    }
    QRectF boundingRect() const override { return chart_->boundingRect(); }
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override { paintBelow(*painter, chart_); }

private:
    void paintBelow(QPainter& painter, const QGraphicsItem* item) const {
        const QGraphicsObject* series = item->toGraphicsObject();
        const bool bars = series && QByteArrayView(series->metaObject()->className()).contains("BarChartItem");
        for (const QGraphicsItem* child : item->childItems())
            if (const auto* bar = bars ? dynamic_cast<const QGraphicsRectItem*>(child) : nullptr)
                paintBar(painter, mapFromItem(bar, bar->rect()).boundingRect(), bar->brush().color());
            else if (child != this)
                paintBelow(painter, child);
    }
    void paintBar(QPainter& painter, const QRectF& bar, const QColor& colour) const {
        if (bar.height() < 1 || bar.width() < 1)
            return;
        const double deep = std::min(bar.width(), 60.0) * percent_ / 100 * 0.6;
        const QPointF back(deep, -deep / 2);
        painter.setPen(QPen(colour.darker(170), 0.5));
        painter.setBrush(colour.darker(140));
        painter.drawPolygon(
            QPolygonF({bar.topRight(), bar.topRight() + back, bar.bottomRight() + back, bar.bottomRight()}));
        painter.setBrush(colour.darker(115));
        painter.drawPolygon(QPolygonF({bar.topLeft(), bar.topLeft() + back, bar.topRight() + back, bar.topRight()}));
    }
    QChart* chart_;
    int percent_;
};

} // namespace

Chart::Chart(QWidget* parent) : QWidget(parent), view_(new QChartView(this)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(view_);
    view_->setRenderHint(QPainter::Antialiasing);
    view_->setFrameShape(QFrame::NoFrame);
    setMinimumSize(200, 140);
}

Chart::~Chart() = default;

void Chart::setDepth(int percent) {
    depth_ = percent;
    build();
}

void Chart::setData(const ChartData& data) {
    data_ = data;
    build();
}

// Round steps below a value axis: 0, 50, 100, ...
static void fit(QValueAxis* axis, double least, double greatest, int decimals) {
    if (greatest <= least)
        greatest = least + 1;
    const double rough = (greatest - least) / 6, power = std::pow(10, std::floor(std::log10(rough)));
    double step = power * 10;
    for (double factor : {5.0, 2.5, 2.0, 1.0})
        if (power * factor >= rough)
            step = power * factor;
    axis->setRange(std::floor(least / step) * step, std::ceil(greatest / step) * step);
    axis->setTickType(QValueAxis::TicksDynamic);
    axis->setTickAnchor(0);
    axis->setTickInterval(step);
    const int needed = std::clamp(int(std::ceil(-std::log10(step) - 1e-9)), 0, 4);
    axis->setLabelFormat(QStringLiteral("%.%1f").arg(
        step >= 1 && step == std::floor(step) ? 0 : std::max(needed, std::min(decimals, 1))));
}

bool Chart::namesFit() const {
    int widest = 0;
    for (const QString& name : data_.categories)
        for (const QStringView line : QStringView(name).split(u'\n'))
            widest = std::max(widest, fontMetrics().horizontalAdvance(line.toString()));
    constexpr int axes = 90, gap = 8;
    return (widest + gap) * data_.categories.size() <= width() - axes;
}

void Chart::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    const bool lying = std::ranges::any_of(data_.series, [](const auto& s) { return s.kind == Kind::HorizontalBars; });
    if (!lying && turned_ == namesFit())
        build();
}

void Chart::build() {
    auto* chart = new QChart;
    chart->setTitle(
        QStringLiteral("<center>%1</center>").arg(data_.title.toHtmlEscaped().replace(u'\n', QStringLiteral("<br>"))));
    QFont bold = font();
    bold.setBold(true);
    bold.setPointSizeF(font().pointSizeF() + 2);
    chart->setTitleFont(bold);
    chart->setBackgroundRoundness(0);
    chart->setMargins(QMargins(6, 4, 6, 4));
    chart->layout()->setContentsMargins(0, 0, 0, 0);
    chart->legend()->setVisible(data_.legend);
    chart->legend()->setAlignment(Qt::AlignBottom);
    chart->setLocale(QLocale(QLocale::Swedish));
    chart->setLocalizeNumbers(true);

    const bool lying = std::any_of(data_.series.begin(), data_.series.end(),
                                   [](const ChartSeries& s) { return s.kind == Kind::HorizontalBars; });
    const bool onNumbers =
        std::any_of(data_.series.begin(), data_.series.end(), [](const ChartSeries& s) { return !s.x.empty(); });
    struct Span {
        double least = 0, greatest = 0;
        void take(double v) {
            if (std::isfinite(v))
                least = std::min(least, v), greatest = std::max(greatest, v);
        }
    } left, right, across;
    bool anyRight = false, anyBars = false;
    for (const ChartSeries& series : data_.series) {
        for (double value : series.values)
            (series.rightAxis ? right : left).take(value);
        for (double value : series.x)
            across.take(value);
        anyRight |= series.rightAxis;
        anyBars |= series.kind == Kind::Bars || series.kind == Kind::HorizontalBars;
    }

    const Qt::Alignment base = lying ? Qt::AlignLeft : Qt::AlignBottom;
    const auto place = [&](bool onRight) -> Qt::Alignment {
        return lying ? (onRight ? Qt::AlignTop : Qt::AlignBottom) : (onRight ? Qt::AlignRight : Qt::AlignLeft);
    };
    auto* leftAxis = new QValueAxis;
    fit(leftAxis, left.least, left.greatest, data_.decimals);
    leftAxis->setTitleText(data_.leftTitle.toHtmlEscaped());
    chart->addAxis(leftAxis, place(false));
    QValueAxis* rightAxis = nullptr;
    if (anyRight) {
        rightAxis = new QValueAxis;
        fit(rightAxis, right.least, right.greatest, data_.decimals);
        rightAxis->setTitleText(data_.rightTitle.toHtmlEscaped());
        rightAxis->setGridLineVisible(false);
        chart->addAxis(rightAxis, place(true));
    }
    QBarCategoryAxis* names = nullptr;
    QAbstractAxis* bottom = nullptr;
    if (onNumbers) {
        auto* numbers = new QValueAxis;
        fit(numbers, across.least, across.greatest, 0);
        bottom = numbers;
    } else {
        names = new QBarCategoryAxis;
        QStringList labels; // the axis drops a label that occurs twice
        for (QString label : data_.categories) {
            label = label.toHtmlEscaped().replace(u'\n', QStringLiteral("<br>"));
            while (labels.contains(label))
                label += QChar(0x200B);
            labels += label;
        }
        if (labels.isEmpty()) // the axis would write its title across the chart's
            labels += QStringLiteral(" ");
        if (lying) // the first one at the top
            std::reverse(labels.begin(), labels.end());
        names->append(labels);
        names->setGridLineVisible(false);
        turned_ = !lying && !namesFit();
        if (turned_)
            names->setLabelsAngle(-60);
        names->setTruncateLabels(lying);
        bottom = names;
    }
    bottom->setTitleText(data_.bottomTitle.toHtmlEscaped());
    chart->addAxis(bottom, base);

    static const QColor palette[] = {"#3f7f3f", "#c0392b", "#2e6da4", "#d9a21b", "#7d5ba6", "#3aa6a0", "#8c6d46"};
    int number = 0;
    for (const ChartSeries& series : data_.series) {
        const QColor color = series.color.isValid() ? series.color : palette[number % std::size(palette)];
        const int own = number++;
        QAbstractSeries* made = nullptr;
        if (series.kind == Kind::Bars || series.kind == Kind::HorizontalBars) {
            auto* set = new QBarSet(series.title);
            for (double value : series.values)
                set->insert(lying ? 0 : set->count(), std::isfinite(value) ? value : 0);
            set->setColor(color);
            set->setBorderColor(color.darker(130));
            QAbstractBarSeries* bars = lying ? static_cast<QAbstractBarSeries*>(new QHorizontalBarSeries)
                                             : static_cast<QAbstractBarSeries*>(new QBarSeries);
            bars->append(set);
            bars->setBarWidth(series.width);
            if (data_.valueLabels) {
                bars->setLabelsVisible(true);
                bars->setLabelsPosition(QAbstractBarSeries::LabelsOutsideEnd);
                bars->setLabelsPrecision(6);
                set->setLabelColor(Qt::black);
            }
            connect(bars, &QAbstractBarSeries::clicked, this, [this, own] { Q_EMIT seriesClicked(own); });
            made = bars;
        } else {
            QXYSeries* line = series.kind == Kind::Points ? static_cast<QXYSeries*>(new QScatterSeries)
                                                          : static_cast<QXYSeries*>(new QLineSeries);
            const auto count =
                series.x.empty() ? series.values.size() : std::min(series.x.size(), series.values.size());
            // Where one dot hides another, one will do: each is an item of the picture, and to take them away costs the
            // square of their number.
            std::set<std::pair<int, int>> dots;
            const Span& up = series.rightAxis ? right : left;
            const auto cell = [](double v, const Span& span) {
                constexpr int cells = 400;
                return int(std::lround((v - span.least) * cells / std::max(span.greatest - span.least, 1e-9)));
            };
            for (size_t i = 0; i < count; ++i) {
                const double x = series.x.empty() ? double(i) : series.x[i], y = series.values[i];
                if (!std::isfinite(y) || !std::isfinite(x))
                    continue;
                if (series.kind == Kind::Points && !series.x.empty() &&
                    !dots.emplace(cell(x, across), cell(y, up)).second)
                    continue;
                if (series.kind == Kind::Stairs) { // level across its category, upright between two
                    line->append(x - 0.5, y);
                    line->append(x + 0.5, y);
                } else {
                    line->append(x, y);
                }
            }
            line->setName(series.title);
            QPen pen(color, 2.5);
            pen.setJoinStyle(Qt::MiterJoin);
            line->setPen(pen);
            line->setColor(color);
            if (auto* points = qobject_cast<QScatterSeries*>(line)) {
                points->setMarkerSize(6);
                points->setBorderColor(color.darker(130));
            }
            connect(line, &QXYSeries::clicked, this, [this, own] { Q_EMIT seriesClicked(own); });
            made = line;
        }
        chart->addSeries(made);
        made->attachAxis(bottom);
        made->attachAxis(series.rightAxis && rightAxis ? rightAxis : leftAxis);
    }
    if (names && !names->categories().isEmpty() && !anyBars)
        names->setRange(names->categories().first(), names->categories().last());

    if (depth_ > 0)
        new Depth(chart, depth_); // the chart's child
    QChart* old = view_->chart();
    view_->setChart(chart);
    delete old;
}

bool Chart::savePicture(const QString& path, const QSize& wanted) {
    const QSize size = wanted.isEmpty() ? this->size() : wanted;
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QSizeF before = view_->chart()->size();
    view_->chart()->resize(size);
    view_->chart()->scene()->render(&painter, QRectF(QPointF(0, 0), QSizeF(size)), QRectF(QPointF(0, 0), QSizeF(size)));
    view_->chart()->resize(before);
    painter.end();
    WholeFile file(path);
    return picture.save(&file, Paths::extensionOf(path).mid(1).toLatin1().constData()) && file.commit();
}

// With its own meta data, only programs that show charts need their library.
#include "moc_Chart.cpp"
