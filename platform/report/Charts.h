// The charts of a report, gathered row by row.
#pragma once

#include "platform/report/ReportFile.h"
#include "platform/report/Sheet.h"

struct ChartRows {
    QStringList labels;
    std::vector<std::vector<double>> values; // a list a series
};

std::shared_ptr<const Drawing> chartDrawing(const ReportElement& chart, const ChartRows& rows);
