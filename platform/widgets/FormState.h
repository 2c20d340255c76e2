// What windows remember between runs: place and size under the form's name, column widths of its grids. Kept in the
// user's settings as "<root>\<form name>\Form" with Top, Left, Width and Height in pixels, without the frame, and
// Maximized. And where windows are when they open: on the screen, whatever they remember or ask for.
#pragma once

#include <QString>

class QMargins;
class QRect;
class QTableView;
class QWidget;

// "<root>\<form name>".
QString FormSettingsKey(const QWidget* form);

// Nothing happens when nothing was saved. A place that no screen shows any longer is moved onto one that does.
// True when a place was.
bool RestoreFormPos(QWidget* form, bool position = true, bool size = true);
void SaveFormPos(QWidget* form);

// Where a window that lies at `inner` without its frame goes, so that all of it, frame included, is inside `space`.
QRect insideOf(const QRect& space, const QRect& inner, const QMargins& frame);
// Makes a top window as small as the free part of its screen and moves it there. Application does it for each window
// that opens.
void fitOnScreen(QWidget* window);
// As high as `other` and beside it, where the screen has room for that; else over the right side of the screen.
void placeBeside(QWidget* window, const QWidget* other);

// Widths in pixels as comma text under "<root>\<form name>", value `name`.
void RestoreGridColWidths(const QWidget* form, QTableView* grid, const QString& name);
void SaveGridColWidths(const QWidget* form, const QTableView* grid, const QString& name);
