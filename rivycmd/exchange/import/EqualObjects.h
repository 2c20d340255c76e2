// What lies on its like: the same kind and code at the same places, as when a file is read in twice.
#pragma once

#include <QtGlobal>

namespace EqualObjects {

qint64 count(); // in the open sheet; of three equal ones two

} // namespace EqualObjects
