// "Skriv": a move in kilometres or in millimetres on the map, a rotation in degrees, and scale factors.
#pragma once

#include "plan/mapedit/tools/TypedTransform.h"

namespace FrmSkriv {
bool EditTransform(TypedTransform& values, int parts, const std::function<bool(const TypedTransform&)>& show);
} // namespace FrmSkriv
