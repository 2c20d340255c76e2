// A plot that cannot go on. Whoever throws it leaves no part of a file behind; the run reports the text.
#pragma once

#include "platform/base/Paths.h"

#include <QString>
#include <stdexcept>

struct PlotError : std::runtime_error {
    explicit PlotError(const QString& text) : std::runtime_error(text.toStdString()) {}

    // Of a file that could not be made or filled.
    static PlotError storing(const QString& file) {
        return PlotError(QStringLiteral(" System fel vid lagring av plotdata: %1  Kan bero på att ett annat program "
                                        "har filen \"öppen\".")
                             .arg(Paths::nameOf(file)));
    }
};
