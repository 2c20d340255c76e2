// Level specs of settings files ("P Skog", see ProjUtil.h) and back.
#pragma once

#include <QString>
#include <optional>

namespace CmdUtils {

int LevelOfSpec(const QString& spec);    // 0 the base folder .. the chain's length for the map
QString QuoteValue(const QString& text); // 'text', or ? for two characters and fewer
QString NameWithoutKind(const QString& kind, const QString& path); // "C:\x\K_SKOG.INS" -> "SKOG"
// Nothing when the file has no name or lies in no folder of the chain.
std::optional<QString> SpecOfSettingsFile(const QString& kind, const QString& path);

} // namespace CmdUtils
