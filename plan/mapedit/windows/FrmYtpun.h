// The form for how areas are made of the lines round a place.
#pragma once

#include "maplib/geometry/AreaFromPoint.h"

namespace FrmYtpun {
void EditParameters(YtPunkt::Parameters& parameters); // only OK changes them
}
