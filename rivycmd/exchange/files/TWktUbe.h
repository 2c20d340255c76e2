// A projection as other programs describe it (*.prj): PROJCS["...",GEOGCS["...",DATUM[...]],PARAMETER["...",0.9996]]
#pragma once

#include <QString>
#include <QStringList>
#include <optional>

class TWktUbe {
public:
    explicit TWktUbe(const QByteArray& text) : text_(text) {}

    struct Node {
        QString name, text; // "PARAMETER", "scale_factor"; blanks inside a text are left out
        QStringList values;
        bool isEnd = false; // of a node that had others inside
    };
    // In the order of the description; nothing at its end. Throws ExchangeError "Wkt format fel".
    std::optional<Node> NextNode();
    static double Value(const Node& node, int index); // throws "Värde saknas"

private:
    const QByteArray text_;
    qsizetype at_ = 0;
    QString pending_;
    QStringList open_;
};
