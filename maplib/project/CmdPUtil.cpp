#include "maplib/project/CmdPUtil.h"

#include "maplib/project/CmdUtils.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Files.h"

#include <QStringDecoder>
#include <algorithm>

namespace CmdPUtil {

namespace {

// The first heading at or after `from`, or the number of lines.
int headingFrom(const QStringList& lines, int from) {
    while (from < lines.size() && !IsHeading(lines[from]))
        ++from;
    return from;
}

} // namespace

Text::Lines ReadSettings(const QString& path) {
    Text::Lines result;
    const auto bytes = Files::readAll(path, &result.error);
    if (!bytes)
        return result;
    QStringDecoder utf8(QStringDecoder::Utf8, QStringConverter::Flag::Stateless);
    const QString text = utf8(*bytes); // without a byte order mark
    return utf8.hasError() ? Text::readLines(path) : Text::Lines{true, {}, Text::splitLines(text)};
}

std::optional<QString> NextToken(qsizetype& at, const QString& line) {
    while (at < line.size() && line[at] == u' ')
        ++at;
    if (at >= line.size())
        return {};
    const bool quoted = line[at] == u'\'';
    const qsizetype start = at + quoted;
    qsizetype end = line.indexOf(quoted ? u'\'' : u' ', start);
    if (end < 0)
        end = line.size();
    at = end + 1;
    const QString token = line.mid(start, end - start);
    return quoted ? token : Text::upper(token);
}

std::optional<QString> NextKey(qsizetype& at, const QString& line) {
    while (auto token = NextToken(at, line))
        if (token->endsWith(u':'))
            return token->chopped(1);
    return {};
}

bool IsHeading(const QString& line) {
    return line.size() > 1 && line[0] == u'#';
}

int DeepestLinkLevel(const QStringList& lines) {
    int deepest = 0;
    for (const QString& line : lines) {
        const QString link = IsHeading(line) ? UbeUtils::SplitValueComment(line).comment : QString();
        if (link.size() > 1 && link[0] == u'#')
            deepest = std::max(deepest, CmdUtils::LevelOfSpec(link.mid(1)));
    }
    return deepest;
}

char SectionLetter(char run, const QString& heading) {
    const auto letter = [&](int at) { return at < heading.size() ? heading[at].toLower().toLatin1() : '\0'; };
    if (!letter(1))
        return '?';
    if ((run == 'E' || run == 'O') && letter(1) == 'k' && letter(3) == 'p')
        return 'a';
    if (run == 'P' && letter(1) == 'f' && letter(3) == 'n')
        return 'o';
    return letter(1);
}

int MaxParameterNumber(const QStringList& lines) {
    int highest = 0;
    for (const QString& line : lines)
        for (qsizetype i = 0; i + 2 < line.size(); ++i)
            if (line[i] == u'%' && line[i + 1] >= u'1' && line[i + 1] <= u'9' && line[i + 2] == u'%')
                highest = std::max(highest, line[i + 1].digitValue());
    return highest;
}

QStringList ExtractStyrSection(QStringList& lines) {
    int heading = headingFrom(lines, 0);
    while (heading < lines.size() && !Text::startsWithText(lines[heading], u"#STYR"))
        heading = headingFrom(lines, heading + 1);
    if (heading == lines.size())
        return {};
    lines.removeAt(heading);
    QStringList section;
    for (int i = heading; i < lines.size() && !IsHeading(lines[i]);)
        if (lines[i].isEmpty())
            ++i;
        else
            section << lines.takeAt(i);
    return section;
}

} // namespace CmdPUtil
