#include "maplib/project/UbeUtils.h"

#include "maplib/project/MyFileCtrl.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>

namespace UbeUtils {

namespace {

constexpr std::u16string_view oemSwedish = u"\u0081\u201a\u201e\u2020\u017d\u008f\u0090\u2018\u2019\u201d\u2122\u0161"
                                           u"\u203a\u009d"; // 129 130 132 ... read as 1252
constexpr std::u16string_view swedish = u"üéäåÄÅÉæÆöÖÜøØ";
static_assert(oemSwedish.size() == swedish.size());

// A file in code page 850 has such letters and none of those that only a file in 1252 holds: quotation marks alone, as
// people type them, do not make it one.
QString fromOemLetters(const QString& text) {
    QString result = text;
    for (QChar& c : result)
        if (const auto at = oemSwedish.find(c.unicode()); at != oemSwedish.npos)
            c = QChar(swedish[at]);
    return result;
}

bool hasAny(const QString& text, std::u16string_view letters) {
    return std::any_of(text.begin(), text.end(), [&](QChar c) { return letters.find(c.unicode()) != letters.npos; });
}

bool looksOem(const QStringList& lines) {
    constexpr std::u16string_view sure = u"\u0081\u201a\u201e\u2020\u017d\u008f\u0090\u2122"; // no one types these
    const QString text = lines.join(u'\n');
    if (hasAny(text, swedish))
        return false;
    if (hasAny(text, sure))
        return true;
    // An ö reads as a closing quotation mark, which never stands between letters.
    for (qsizetype i = 1; i + 1 < text.size(); ++i)
        if (text[i] == u'\u201d' && text[i - 1].isLetter() && text[i + 1].isLetter())
            return true;
    return false;
}

} // namespace

QString OemToAnsi(const QString& text) {
    return Text::decode(Text::encode(text), Text::CodePage::Oem850);
}

bool IsBlank(const QString& text) {
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c == u' '; });
}

std::optional<double> StrToFloatRange(const QString& text, double min, double max) {
    const auto value = Numbers::parse(text);
    return value && *value >= min && *value <= max ? value : std::nullopt;
}

ValueComment SplitValueComment(const QString& text) {
    const qsizetype at = text.indexOf(u';');
    if (at < 0)
        return {text, {}};
    qsizetype end = at, start = at + 1;
    while (end > 0 && text[end - 1] == u' ')
        --end;
    while (start < text.size() && text[start] == u' ')
        ++start;
    return {text.left(end), text.mid(start)};
}

QStringList SplitColumns(const QString& line) {
    auto [value, rest] = SplitValueComment(line);
    QStringList columns{value};
    while (rest.contains(u';')) {
        const ValueComment next = SplitValueComment(rest);
        columns << next.value;
        rest = next.comment;
    }
    if (!rest.isEmpty())
        columns << rest;
    return columns;
}

bool PathExists(const QString& path) {
    return Paths::fileExists(path) || Paths::folderExists(path);
}

QString CleanCaption(const QString& caption) {
    QString text = caption;
    const qsizetype at = text.indexOf(u'&');
    if (at >= 0 && text.mid(at + 1, 1) != QLatin1String("&"))
        text.remove(at, 1);
    while (text.endsWith(u'.'))
        text.chop(1);
    return text;
}

QStringList LoadListFile(const QString& path) {
    if (!MyFileCtrl::FileExists(path))
        return {};
    QStringList lines = MyFileCtrl::LoadStrings(path);
    if (!looksOem(lines))
        return lines;
    for (QString& line : lines)
        line = fromOemLetters(line);
    MyFileCtrl::SaveStrings(path, lines);
    return lines;
}

} // namespace UbeUtils
