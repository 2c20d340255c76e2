#include "rivycmd/cmd/SettingsText.h"

#include "maplib/project/CmdPUtil.h"
#include "maplib/project/UbeUtils.h"

#include <QRegularExpression>

namespace {

const QString promptHeading = QStringLiteral("#STYRRUBRIKER");

// What people write freely begins no section, and names no linked file.
QString freeText(QString text) {
    while (text.startsWith(u'#'))
        text = text.sliced(1).trimmed();
    return text;
}

} // namespace

QStringList SettingsSection::text() const {
    QStringList all{heading + QStringLiteral(" ;") + (link.isEmpty() ? freeText(note) : u'#' + link)};
    if (!link.isEmpty())
        return all + QStringList{{}};
    for (const QString& line : lines)
        all += letter == 'n' ? freeText(line) : line;
    return all;
}

SettingsText::SettingsText(char run, const QStringList& lines) : run(run) {
    QStringList rest = lines;
    prompts = CmdPUtil::ExtractStyrSection(rest);
    for (const QString& line : std::as_const(rest)) {
        if (!CmdPUtil::IsHeading(line)) {
            (sections.empty() ? before : sections.back().lines) += line;
            continue;
        }
        const auto [heading, comment] = UbeUtils::SplitValueComment(line);
        SettingsSection section{CmdPUtil::SectionLetter(run, heading), heading.trimmed(), {}, {}, {}};
        (comment.startsWith(u'#') ? section.link : section.note) = comment.startsWith(u'#') ? comment.mid(1) : comment;
        sections.push_back(section);
    }
}

QStringList SettingsText::lines() const {
    QStringList all = before;
    for (const SettingsSection& section : sections)
        all += section.text();
    if (prompts.isEmpty())
        return all;
    all += promptHeading;
    for (const QString& prompt : prompts) {
        const QString text = freeText(prompt);
        all += text.isEmpty() ? QStringLiteral("-") : text;
    }
    return all;
}

void SettingsText::letReadingGoOn() {
    static const QRegularExpression ends(QStringLiteral("(?<!\\S)STARTMENY:"),
                                         QRegularExpression::CaseInsensitiveOption);
    for (SettingsSection& section : sections)
        if (section.letter != 'n')
            section.lines.replaceInStrings(ends, QStringLiteral("INTERAKTIVT: STARTDIREKT:"));
}

int SettingsText::find(char letter) const {
    for (std::size_t i = 0; i < sections.size(); ++i)
        if (sections[i].letter == letter)
            return int(i);
    return -1;
}

int SettingsText::deepestLink() const {
    return CmdPUtil::DeepestLinkLevel(lines());
}

int SettingsText::parameters() const {
    return CmdPUtil::MaxParameterNumber(lines());
}

QStringList SettingsText::proposedPrompts() const {
    QStringList all;
    for (const QString& line : lines()) {
        qsizetype at = 0;
        while (const auto key = CmdPUtil::NextKey(at, line)) {
            const bool map = *key == QLatin1String("BASKAT");
            if (!map && *key != QLatin1String("FILVAL"))
                continue;
            const QString value = CmdPUtil::NextToken(at, line).value_or(QString());
            const int number = value.startsWith(u'%') ? value.mid(1, 1).toInt() : 0;
            while (all.size() < number)
                all += QString();
            if (number > 0 && all[number - 1].isEmpty())
                all[number - 1] = map ? QStringLiteral("Ange karta") : QStringLiteral("Ange delblad");
        }
    }
    return all;
}
