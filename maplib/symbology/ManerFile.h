// The symbology file M_*.INS: bytes to definitions and back. Every block has its length in the file's header, so that
// older files with shorter blocks are read with the rest at its defaults.
#pragma once

#include "maplib/symbology/Maner.h"

#include <QByteArray>

namespace ManerFile {

struct Content {
    QString inherits;
    int orderMode = 0;
    std::array<std::vector<TManerDef>, Codes::types> definitions;
    bool hasPara = false;
    TManerSetPara para;
    std::array<ManerOrder, TManerListor::orders> order; // only with an order mode
    std::array<QString, TManerListor::films> filmNames;
};

enum class Result { Ok, Newer, Damaged };

Result read(QByteArrayView bytes, Content& content);
QByteArray write(const TManerListor& set); // own definitions only

} // namespace ManerFile
