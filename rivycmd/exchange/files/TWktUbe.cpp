#include "rivycmd/exchange/files/TWktUbe.h"

#include "platform/base/Numbers.h"
#include "rivycmd/exchange/ExchangeObject.h"

#include <cmath>

std::optional<TWktUbe::Node> TWktUbe::NextNode() {
    constexpr qsizetype longestName = 200;
    const auto wrong = [] { return ExchangeError(QStringLiteral("Wkt format fel")); };
    const auto next = [this] {
        while (at_ < text_.size() && uchar(text_[at_]) <= ' ')
            ++at_;
        return at_ < text_.size() ? text_[at_++] : '\0';
    };
    Node node;
    node.name = std::exchange(pending_, {});
    if (node.name.isEmpty()) {
        for (char c = next(); c != '['; c = next()) {
            if (!c)
                return {};
            if (c == ']') {
                if (open_.isEmpty() || !node.name.isEmpty())
                    throw wrong();
                return Node{open_.takeLast(), {}, {}, true};
            }
            if (c != ',')
                node.name += QLatin1Char(c);
            if (node.name.size() > longestName)
                throw wrong();
        }
        if (next() != '"')
            throw wrong();
    }
    for (char c = next(); c != '"'; c = next()) {
        if (!c)
            return {};
        node.text += QLatin1Char(c);
    }
    QString value;
    char c = next();
    if (c == ']')
        return node;
    if (c != ',')
        throw wrong();
    while ((c = next())) {
        if (c == ',' || c == ']') {
            node.values += std::exchange(value, {});
            if (c == ']')
                return node;
        } else if (c == '[') {
            if (next() != '"')
                throw wrong();
            open_ += node.name;
            pending_ = value;
            return node;
        } else {
            value += QLatin1Char(c);
        }
    }
    return {};
}

double TWktUbe::Value(const Node& node, int index) {
    bool ok = false;
    const double value = node.values.value(index).toDouble(&ok);
    if (!ok || !std::isfinite(value))
        throw ExchangeError(QStringLiteral("Värde saknas"));
    return value;
}
