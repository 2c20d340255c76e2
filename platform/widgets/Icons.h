// The house's small pictures for menus and buttons, drawn in icons/*.svg: calculate, calendar, cancel, chart, delete,
// error, exit, export, filter, filternew, first, help, import, information, insert, last, map, next, open, pan, pen,
// post, print, prior, project, property, refresh, report, ruler, save, search, settings, stand, table, undo, value,
// warning, zoomall, zoomin, zoomout.
#pragma once

#include <QIcon>

QIcon icon(const QString& name); // an empty icon when there is none of that name
