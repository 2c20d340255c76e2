// The charts of a report, gathered row by row and drawn with the page's own marks, so that their letters are those of
// the text and can be searched for.
#pragma once

#include "platform/report/Block.h"
#include "platform/report/ReportFile.h"

class Compiled;

struct ChartRows {
    QStringList labels;
    std::vector<std::vector<double>> values;                             // a list a series
    void add(const QString& label, const std::vector<Compiled>& series); // rows of one label in a row become one bar
};

// Bars side by side on a scale, or lying under one another with their values behind them.
Block chartBlock(const ReportElement& chart, const ChartRows& rows, Letters& letters, Hundredths width);
