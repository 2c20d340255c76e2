// The house's small pictures for menus and buttons, drawn in icons/*.svg: calculate, calendar, cancel, chart, codes,
// copy, delete, error, exit, export, exportmap, exportshape, filter, filternew, first, help, import, information,
// insert, last, layers, map, next, open, pan, pen, post, print, prior, project, property, refresh, report, ruler, save,
// search, section, settings, sheets, stand, table, undo, value, warning, zoomall, zoomin, zoomout, zoomsection.
#pragma once

#include <QIcon>

QIcon icon(const QString& name); // an empty icon when there is none of that name; light lines on a dark desktop

bool desktopIsDark();
