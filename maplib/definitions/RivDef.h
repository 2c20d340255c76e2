// RIVDEF.DAT, the definitions file of a project folder, as it lies in the file. What its settings blocks mean is
// RivData's and Meny's business.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <array>
#include <optional>

struct RivDefFile {
    // Level specs of the symbology, the black-and-white, colour, four-film and multi-film plot logs, the draw list and
    // the attribute definitions.
    enum Name { Maner, PlotlogSvartVit, PlotlogFarg, Plotlog4Film, PlotlogFlerFilm, RitLista, Attribut, names };
    enum Block { Program, Second, Drawing, Display, Tablet, Sixth, Keys, blocks };
    static constexpr std::array<int, blocks> blockSize{110, 66, 64, 57, 94, 32, 336};

    std::array<QString, names> settings;
    QString text; // kept as read
    QChar fontsLevel = u'R', secondLevel = u'R';
    QStringList projects; // the project chain, the current one first
    std::array<QByteArray, blocks> block;
    QStringList menuLines;

    // Nothing when the bytes are cut short or no such file.
    static std::optional<RivDefFile> read(QByteArrayView bytes);
    QByteArray write() const; // blocks that are shorter than their size are filled with zeros
};
