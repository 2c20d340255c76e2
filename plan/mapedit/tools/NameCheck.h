// Place names that the map has twice: texts whose records name the same entry of the register.
#pragma once

#include <QString>

QString duplicateNames(); // what the user is told; also when there are none
