// The small pictures of the kinds of map objects: a dot, a line, an area, a letter, a sign.
#pragma once

#include "maplib/Codes.h"

#include <QIcon>

QIcon kindIcon(ObjectType kind, const QPalette& palette);
