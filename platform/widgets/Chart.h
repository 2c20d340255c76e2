// A chart of bars, lines, stairs or points with one or two value axes: on screen and as a picture.
#pragma once

#include <QColor>
#include <QString>
#include <QStringList>
#include <QWidget>
#include <vector>

class QChart;
class QChartView;

struct ChartSeries {
    enum class Kind { Bars, HorizontalBars, Line, Stairs, Points };
    QString title = {};
    Kind kind = Kind::Bars;
    QColor color = {};
    std::vector<double> values = {};
    std::vector<double> x = {}; // Line and Points only: places on a number axis in place of the categories
    bool rightAxis = false;
    double width = 0.8; // of the room that a category's bar has, 0 to 1
};

struct ChartData {
    QString title = {}, bottomTitle = {}, leftTitle = {}, rightTitle = {};
    QStringList categories = {}; // one label a value, of one line or several; empty when the series have x
    std::vector<ChartSeries> series = {};
    bool legend = true;
    int decimals = 1; // of the numbers on the value axes and beside bars
    bool valueLabels = false;
};

class Chart : public QWidget {
    Q_OBJECT
public:
    explicit Chart(QWidget* parent = nullptr);
    ~Chart() override;
    void setData(const ChartData& data);
    const ChartData& data() const { return data_; }
    void setDepth(int percent); // of a bar's width; bars then have a side and a top

    // PNG, JPEG or BMP by the name's extension, in the size shown unless another is given.
    bool savePicture(const QString& path, const QSize& size = {});

Q_SIGNALS:
    void seriesClicked(int series);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void build();
    bool namesFit() const; // side by side, each below its bar
    ChartData data_;
    int depth_ = 0;
    bool turned_ = false; // the names, where they do not fit
    QChartView* view_;
};
