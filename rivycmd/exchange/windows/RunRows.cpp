#include "rivycmd/exchange/windows/RunRows.h"

#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

namespace {

// The whole path, as people are shown it; the map's folder without one.
QString wholeFolder(const QString& given) {
    const auto& project = ProjUtil::ActiveProject();
    const QString folder = given.isEmpty() ? project.mapName : given;
    return Paths::resolve(Paths::folderOf(folder).isEmpty() ? Paths::join(project.projectFolder, folder) : folder);
}

} // namespace

RunRows::RunRows(const Controls& controls, const QString& kind, const QString& key, const Run& run,
                 const QString& folder, const QStringList& rows)
    : c_(controls), kind_(kind), key_(key), given_(rows.size() > 1 ? rows : QStringList()) {
    c_.folder->setText(wholeFolder(folder));
    c_.files->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    if (const auto link = run.links().find(kind[1].toLatin1()); link != run.links().end() && !link->second.isEmpty()) {
        c_.own->setChecked(true);
        c_.files->setCurrentIndex(c_.files->findText(link->second, Qt::MatchFixedString));
    }
    QObject::connect(c_.chooseFolder, &QToolButton::clicked, c_.folder, [folder = c_.folder, caption = run.caption()] {
        const QString chosen = messages().chooseFolder(caption, Paths::resolve(folder->text()));
        if (!chosen.isEmpty())
            folder->setText(chosen);
    });
}

RunRows::Which RunRows::which() const {
    return c_.own->isChecked() ? OfFile : given_.isEmpty() ? One : Given;
}

QString RunRows::folder() const {
    return c_.folder->text().trimmed();
}

QStringList RunRows::rows() const {
    if (which() == One)
        return {sheets_ + u';' + c_.types->text() + u';' + c_.file->text().trimmed()};
    if (which() == Given)
        return given_;
    QStringList rows;
    for (const QString& line :
         CmdPUtil::ReadSettings(ProjUtil::SettingsFilePath(kind_, c_.files->currentText())).lines) {
        qsizetype at = 0;
        while (const auto key = CmdPUtil::NextKey(at, line))
            if (*key == key_)
                rows += CmdPUtil::NextToken(at, line).value_or(QString());
    }
    return rows;
}

void RunRows::show(const QString& row) {
    sheets_ = row.section(u';', 0, 0);
    c_.types->setText(row.section(u';', 1, 1).trimmed());
    c_.file->setText(row.section(u';', 2));
}

void RunRows::update(const QString& help) {
    c_.own->setVisible(which() != Given);
    c_.files->setVisible(which() == OfFile);
    for (QWidget* control : std::initializer_list<QWidget*>{c_.labelTypes, c_.types, c_.labelFile, c_.file})
        control->setVisible(single());
    c_.help->setText(which() == Given ? QStringLiteral("Enligt lista") : single() ? help : QString());
}

void RunRows::tell(const QString& head) const {
    const QString name = which() == OfFile ? c_.files->currentText() + u'\n' : QString();
    messages().info(name + head + QStringLiteral("\n\n") + rows().join(u'\n'));
}

QString RunRows::logFile() {
    const TKommTolkPara& para = runState().para;
    if (!para.logFileGiven)
        return {};
    const bool inMap = ProjUtil::SameFolder(Paths::folderOf(para.logFileName), ProjUtil::MapFolder());
    return inMap ? Paths::nameOf(para.logFileName) : KommTolk::PortableFolder(para.logFileName);
}

QStringList RunRows::section(const QStringList& written) const {
    return which() == OfFile ? QStringList{written.first() + u'#' + c_.files->currentText(), QString()} : written;
}
