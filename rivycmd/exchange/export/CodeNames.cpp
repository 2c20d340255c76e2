#include "rivycmd/exchange/export/CodeNames.h"

#include "maplib/draw/RitaSymb.h"
#include "maplib/project/CmdPUtil.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/CodeFile.h"

#include <QRegularExpression>

namespace {

constexpr QStringView letters = u"PLYTSU"; // by ObjectType, then gaps
constexpr double any = 9999, anySize = 999999;

// "(1.5:-2:0:45)": as far as they are numbers in their range.
void readExtra(const QString& word, CodeNames::PointExtra& extra) {
    static const QRegularExpression form(QStringLiteral("^\\([-0-9].*:.*:.*:.*\\)"));
    if (!form.match(word).hasMatch())
        return;
    const QStringList numbers = word.mid(1, word.indexOf(u')') - 1).split(u':');
    double* const targets[]{&extra.east, &extra.north, &extra.size, &extra.angle};
    for (int i = 0; i < 4; ++i) {
        const auto value = Numbers::parse(numbers.value(i));
        const bool size = i == 2;
        if (!value || *value < (size ? 0 : -any) || *value > (size ? anySize : any))
            return;
        *targets[i] = *value;
    }
}

} // namespace

bool CodeNames::read(const QString& path) {
    *this = {};
    const Text::Lines file = CmdPUtil::ReadSettings(path);
    bool caseSensitive = false, splitNames = false;
    QString second;
    for (const QString& line : file.lines) {
        const QString upper = Text::upper(line);
        if (upper.startsWith(u"SLUT"))
            break;
        if (upper == QLatin1String("CASE SENSITIVE")) {
            caseSensitive = true;
        } else if (upper.startsWith(u"NAMN2")) {
            second = CodeFile::secondName(line);
            splitNames = true;
        } else if (!upper.startsWith(u"TILLAGG")) {
            readLine(caseSensitive ? line : CodeFile::upperOutsideQuotes(line), second, splitNames);
        }
    }
    return file.ok;
}

void CodeNames::readLine(const QString& line, const QString& second, bool splitNames) {
    static const QRegularExpression form(QStringLiteral("^(-?)([PLYTSU])(nr)?(\\d{1,3}) "),
                                         QRegularExpression::CaseInsensitiveOption);
    const QString text = line + u' ';
    const auto match = form.match(text);
    if (!match.hasMatch())
        return;
    const std::size_t type = std::size_t(letters.indexOf(match.captured(2).toUpper()));
    const int last = type == gaps ? Codes::of(ObjectType::Line) : Codes::of(ObjectType(type));
    const int code = std::min(match.captured(4).toInt(), last - 1);
    qsizetype at = match.capturedLength();
    const QString name = CodeFile::nextWord(text, at, u"*;?");
    if (!match.captured(3).isEmpty()) {
        if (const auto number = Numbers::parseInt(name); number && type == std::size_t(ObjectType::Symbol))
            RitaSymb::SetSymbolExtNumber(code, int(*number));
        return;
    }
    Entry& entry = entries_[type][std::size_t(code)];
    entry = {name, second, match.captured(1).isEmpty()};
    if (const qsizetype comma = name.indexOf(u','); splitNames && comma > 0) {
        entry.name = name.left(comma);
        entry.second = name.sliced(comma + 1);
    }
    if (ObjectType(type) == ObjectType::Point)
        readExtra(CodeFile::nextWord(text, at, {}), extras_[std::size_t(code)]);
}
