// Keyboard and wheel as a window system brings them. Shift, Ctrl and AltGr are keys too: they go down before the
// letter, and up before it as with quick fingers. A key goes up in the window that has the keyboard by then. The wheel
// turns what lies under the pointer, which gets the focus if it takes it from a wheel.
#pragma once

#include <QPointF>
#include <QString>
#include <optional>

class QWidget;

namespace Hands {

void type(const QString& text);  // on a Swedish keyboard
void press(QKeyCombination key); // Qt::CTRL | Qt::Key_Z
// First into that field or window, if they are not there.
void type(QWidget* field, const QString& text);
void press(QWidget* field, QKeyCombination key);

void turnWheel(QWidget* over, int notches, Qt::KeyboardModifiers held = {},
               std::optional<QPointF> at = {}); // 1: away from the user

} // namespace Hands
