#include "rivycmd/cmd/CommandLine.h"

#include "platform/base/Text.h"

#include <algorithm>

namespace CommandLine {

namespace {

constexpr int maxArguments = 9;

// The next word from `at` on, which moves past it.
std::optional<Word> next(qsizetype& at, const QString& line) {
    while (at < line.size() && line[at].isSpace())
        ++at;
    if (at >= line.size())
        return {};
    const QChar quote = line[at] == u'\'' || line[at] == u'"' ? line[at] : QChar();
    const qsizetype start = at + !quote.isNull();
    qsizetype end = line.indexOf(quote.isNull() ? u' ' : quote, start);
    if (end < 0)
        end = line.size();
    at = end + !quote.isNull();
    const QString text = line.mid(start, end - start);
    return Word{quote.isNull() ? Text::upper(text) : text, quote};
}

} // namespace

QList<Word> split(const QString& line) {
    QList<Word> words;
    qsizetype at = 0;
    while (auto word = next(at, line))
        words += *word;
    return words;
}

std::optional<Command> parse(const QString& line) {
    qsizetype at = 0;
    while (auto word = next(at, line)) {
        if (!word->quote.isNull() || !word->text.endsWith(u':'))
            continue;
        Command command{word->text.chopped(1), {}, line.mid(at).trimmed()};
        while (command.arguments.size() < maxArguments && (word = next(at, line)))
            command.arguments += word->text;
        return command;
    }
    return {};
}

std::optional<QString> quoted(const QString& text) {
    const QChar quote = text.contains(u'\'') ? u'"' : u'\'';
    return text.contains(quote) ? std::nullopt : std::optional(quote + text + quote);
}

std::optional<QString> shellWord(const QString& value, bool inQuotes) {
    const bool harmless = std::all_of(value.begin(), value.end(), [](QChar c) {
        return c.isLetterOrNumber() || QStringView(u" _-.,:/+=@").contains(c);
    });
    if (!harmless)
        return {};
    return value.contains(u' ') && !inQuotes ? u'"' + value + u'"' : value;
}

} // namespace CommandLine
