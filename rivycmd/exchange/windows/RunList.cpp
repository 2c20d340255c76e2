#include "rivycmd/exchange/windows/RunList.h"

#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <QCheckBox>
#include <QComboBox>

void RunList::fill(QComboBox& files, QCheckBox& own, const QString& kind, const std::map<char, QString>& links) {
    files.addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    const auto link = links.find(kind[1].toLatin1());
    if (link == links.end() || link->second.isEmpty())
        return;
    own.setChecked(true);
    files.setCurrentIndex(files.findText(link->second, Qt::MatchFixedString));
}

QStringList RunList::rows(const QString& kind, const QString& spec, QStringView key) {
    QStringList rows;
    for (const QString& line : CmdPUtil::ReadSettings(ProjUtil::SettingsFilePath(kind, spec)).lines) {
        qsizetype at = 0;
        while (const auto found = CmdPUtil::NextKey(at, line))
            if (*found == key)
                rows += CmdPUtil::NextToken(at, line).value_or(QString());
    }
    return rows;
}

QString RunList::folder(const QString& given) {
    const auto& project = ProjUtil::ActiveProject();
    const QString folder = given.isEmpty() ? project.mapName : given;
    return Paths::resolve(Paths::folderOf(folder).isEmpty() ? Paths::join(project.projectFolder, folder) : folder);
}

void RunList::tell(const QString& spec, const QString& head, const QStringList& rows) {
    const QString name = spec.isEmpty() ? QString() : spec + u'\n';
    messages().info(name + head + QStringLiteral("\n\n") + rows.join(u'\n'));
}
