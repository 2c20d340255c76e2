#include "rivycmd/cmd/window/SectionLists.h"

#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"

#include <QComboBox>
#include <QToolButton>

SectionLists::SectionLists(Run run, std::vector<List> lists, const std::map<char, QString>& links)
    : run_(std::move(run)), lists_(std::move(lists)) {
    for (const List& list : lists_) {
        list.combo->addItem(run_.describe(list.letter));
        list.combo->addItems(ProjUtil::ListSettingsFiles(kind(list), 0, true));
        if (const auto link = links.find(list.letter); link != links.end() && !link->second.isEmpty()) {
            if (list.combo->findText(link->second, Qt::MatchFixedString) < 0)
                list.combo->addItem(link->second);
            list.combo->setCurrentIndex(list.combo->findText(link->second, Qt::MatchFixedString));
        }
        QObject::connect(list.combo, &QComboBox::activated, list.combo, [this, &list] { choose(list); });
        QObject::connect(list.dots, &QToolButton::clicked, list.combo, [this, &list] { edit(list); });
    }
}

QString SectionLists::kind(const List& list) const {
    return QString(QLatin1Char(run_.letter)) + QLatin1Char(list.letter);
}

void SectionLists::choose(const List& list) {
    if (const QString spec = list.combo->currentText(); list.combo->currentIndex() > 0) {
        const Text::Lines file = CmdPUtil::ReadSettings(ProjUtil::SettingsFilePath(kind(list), spec));
        if (!file.ok || !run_.read(file.lines))
            messages().error(QStringLiteral("Kunde ej öppna länken ") + spec);
        list.combo->setItemText(0, u'(' + spec + u')');
    }
    changed();
}

QStringList SectionLists::sections() const {
    QStringList lines;
    for (const List& list : lists_) {
        const QStringList written = run_.write(list.letter);
        lines += list.combo->currentIndex() > 0
                     ? QStringList{written.first() + u'#' + list.combo->currentText(), QString()}
                     : written;
    }
    return lines;
}

void SectionLists::edit(const List& list) {
    QStringList lines = sections();
    if (!run_.edit(list.letter, lines))
        return;
    if (!run_.read(lines))
        messages().error(QStringLiteral("Inställningarna går inte att köra. Se felmeddelande i listan."));
    for (const List& each : lists_)
        if (each.combo->currentIndex() == 0)
            each.combo->setItemText(0, run_.describe(each.letter));
    changed();
}
