// Symbols of an outside system, as its converter file describes them layer by layer, become definitions of this
// program's symbology: a dashed layer and one with markers become one line with both, two layers beside each other a
// double line.
#pragma once

#include "maplib/symbology/Maner.h"

#include <QStringList>
#include <functional>

namespace pugi {
class xml_node;
}

class SymbolImport {
public:
    // `symbols`: the outside symbol's number by object code, -1 where there is none. Lengths are divided by
    // `shapeUnits`. `warn` is told what had to be left out.
    SymbolImport(std::vector<int> symbols, double shapeUnits, std::function<void(const QString&)> warn)
        : symbols_(std::move(symbols)), shapeUnits_(shapeUnits), warn_(std::move(warn)) {}

    void read(const pugi::xml_node& converter, TManerListor& set); // its root element

private:
    struct Layer {
        TManerDef def;
        QString type, pattern = QStringLiteral("0"), interval = QStringLiteral("0");
        double factor = 1; // mm a unit of the file
        bool used = false;
    };
    void readSymbol(const pugi::xml_node& symbol, ObjectType type, TManerListor& set);
    std::optional<Layer> readLayer(const pugi::xml_node& layer, ObjectType type, int number);
    bool readValue(const QString& name, const QString& value, Layer& layer);
    bool finishLine(Layer& layer);
    void markerSpacing(const std::vector<int>& pattern, double interval, TManerDef& def) const;
    std::optional<std::vector<int>> patternOf(Layer& layer, bool marker);
    void combine(std::vector<Layer>& layers, TManerListor& set);
    void store(TManerDef def, int level, TManerListor& set);
    bool refuse(const QString& detail); // says so, false

    const std::vector<int> symbols_;
    const double shapeUnits_;
    const std::function<void(const QString&)> warn_;
    int symbol_ = -1, level_ = 0;
    QString name_;
};
