// The dialog in which a symbol string is put together by clicking symbols.
#pragma once

#include <QString>

class QWidget;

namespace FrmSymbo {

// From the library that a symbol code draws with. Only OK changes the string.
bool PickSymbols(QString& symbols, int code, QWidget* parent);

// A symbol's number or "|", a new row, in place of what is selected, with a blank on either side of it. Gives the place
// behind it.
int insertToken(QString& symbols, int at, int selected, const QString& token);

} // namespace FrmSymbo
