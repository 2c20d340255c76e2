// What lies on its like: the same kind of object at the same places, as when a file is read in twice. Codes may have
// changed on the way.
#pragma once

#include <QtGlobal>

namespace EqualObjects {

qint64 count(); // in the open sheet; of three equal ones two

} // namespace EqualObjects
