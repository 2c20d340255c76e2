// The house's small pictures for menus and buttons, drawn in icons/*.svg: icon("open"), icon("undo"), ...
#pragma once

#include <QIcon>

QIcon icon(const QString& name); // an empty icon when there is none of that name
