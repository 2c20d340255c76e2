// How PostScript calls the letters from 128 to 382: code page 1252 up to 255, Unicode from there.
#pragma once

#include <QByteArray>

constexpr int firstGlyphName = 128, lastGlyphName = 382;
QByteArray glyphName(int code); // empty: it has none
