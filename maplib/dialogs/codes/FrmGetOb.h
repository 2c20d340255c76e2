// Object codes as people know them: number, name, and how the map draws them. For lists, tables and drop-down lists.
#pragma once

#include "maplib/Codes.h"

#include <QStyledItemDelegate>
#include <vector>

class QComboBox;

namespace FrmGetOb {

enum Filter { Every, Defined, DefinedAndSelected }; // defined: with a name in the symbology
std::vector<int> ListCodes(ObjectType type, Filter filter);

// The code on white: "*" where the map has such objects, its number, a sample and its name.
void DrawCodeItem(QPainter& painter, ObjectType type, int code, const QRect& place);
// The sample alone, as the map draws it.
QImage Sample(ObjectType type, int code, const QSize& size);

std::vector<int> SymbolsOf(int code); // with a name, in the library that a symbol code draws with
// One of them, 1.7 mm high.
QImage SymbolSample(int code, int symbol, const QSize& size);

// A drop-down list of a type's codes; currentData() is the code.
void FillCodes(QComboBox& combo, ObjectType type, Filter filter, int chosen = -1);

// Paints items whose data are a type and a code; or a symbol code and one of its symbols, with the number in front when
// that has no column of its own.
class CodeDelegate : public QStyledItemDelegate {
public:
    enum Role { Type = Qt::UserRole + 1, Code = Qt::UserRole, Symbol = Qt::UserRole + 2 };
    using QStyledItemDelegate::QStyledItemDelegate;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};

} // namespace FrmGetOb
