// What windows remember between runs: place and size under the form's name, column widths of its grids. Kept in the
// user's settings as "<root>\<form name>\Form" with Top, Left, Width and Height in pixels.
#pragma once

#include <QString>

class QTableView;
class QWidget;

// "<root>\<form name>".
QString FormSettingsKey(const QWidget* form);

// Nothing happens when nothing was saved. A place that no screen shows any longer is moved onto one that does.
void RestoreFormPos(QWidget* form, bool position = true, bool size = true);
void SaveFormPos(QWidget* form);

// Widths in pixels as comma text under "<root>\<form name>", value `name`.
void RestoreGridColWidths(const QWidget* form, QTableView* grid, const QString& name);
void SaveGridColWidths(const QWidget* form, const QTableView* grid, const QString& name);
