// Names that the model and its callers share.
#pragma once

namespace PMMDef {

enum Species { Tall, Gran, Bjork, Bok, Ek, OvLov };
enum Region { Nord, Mellan, Syd };

inline constexpr const char* speciesNames[] = {"Tall", "Gran", "Björk", "Bok", "Ek", "Öv.löv", "Summa"};
inline constexpr const char* regionNames[] = {"Nord", "Mellan", "Syd"};

} // namespace PMMDef
