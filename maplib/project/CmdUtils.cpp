#include "maplib/project/CmdUtils.h"

#include "maplib/project/ProjUtil.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace CmdUtils {

int LevelOfSpec(const QString& spec) {
    return ProjUtil::ParseSpec(spec).level;
}

QString QuoteValue(const QString& text) {
    return text.size() > 2 ? u'\'' + text + u'\'' : QStringLiteral("?");
}

QString NameWithoutKind(const QString& kind, const QString& path) {
    QString name = Paths::nameOf(path).mid(kind.size());
    const qsizetype point = name.indexOf(u'.');
    return point < 0 ? name : name.remove(point, 4);
}

std::optional<QString> SpecOfSettingsFile(const QString& kind, const QString& path) {
    const QString name = NameWithoutKind(kind, path);
    QString folder = Paths::folderOf(path);
    if (name.isEmpty() || folder.isEmpty())
        return {};
    folder.chop(1);
    if (!Text::sameText(Paths::nameOf(folder), ProjUtil::settingsFolder))
        return QStringLiteral("K ") + name;
    const QStringList& levels = ProjUtil::ProjectLevels();
    const int count = int(levels.size());
    for (int i = 0; i < count; ++i)
        if (ProjUtil::SameFolder(levels[i], Paths::folderOf(folder)))
            return ProjUtil::LevelName(count - i - 1) + u' ' + name;
    return {};
}

} // namespace CmdUtils
