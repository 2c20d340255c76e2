#include "plan/stands/selection/ConditionText.h"

#include <QRegularExpression>

namespace {

bool isParenthesis(QChar c) {
    return c == u'(' || c == u')';
}

} // namespace

void ConditionText::InfogaText(const QString& inserted, bool joined) {
    if (inserted == QStringLiteral("\b")) {
        if (cursor > 0)
            text.remove(--cursor, 1);
        return;
    }
    QString added = inserted;
    if (joined && cursor > 0) {
        int before = cursor - 1, after = cursor;
        while (before >= 0 && !isParenthesis(text[before]))
            --before;
        while (after < text.size() && !isParenthesis(text[after]))
            ++after;
        if (before >= 0 && text[before] == u'(' && after < text.size() && text[after] == u')') {
            cursor = after + 1;
            if (cursor < text.size() && text[cursor] == u' ')
                ++cursor;
            else
                text.insert(cursor++, u' ');
        }
        if (inserted.startsWith(u'(') && QStringView(text).first(cursor).trimmed().endsWith(u')'))
            added.prepend(QStringLiteral("OCH "));
    }
    text.insert(cursor, added);
    cursor += int(added.size());
}

QString ConditionText::wordBefore() const {
    int end = cursor;
    while (end > 0 && QStringView(u" <>=\"").contains(text[end - 1]))
        --end;
    int begin = end;
    while (begin > 0 && (text[begin - 1].isLetterOrNumber() || text[begin - 1] == u'_'))
        --begin;
    return text.sliced(begin, end - begin);
}

static const QRegularExpression& joint() {
    static const QRegularExpression words(QStringLiteral("\\s+(OCH|ELLER|AND|OR)\\s+"),
                                          QRegularExpression::CaseInsensitiveOption);
    return words;
}

bool joinsConditions(const QString& text) {
    return text.contains(joint());
}

QString faultHelp(const QString& fault, const QString& text, int place) {
    const auto word = [&] {
        static const QRegularExpression letters(QStringLiteral("[\\w.]+"),
                                                QRegularExpression::UseUnicodePropertiesOption);
        return letters.match(text, std::clamp<qsizetype>(place, 0, text.size())).captured();
    };
    const QString quoted = QStringLiteral("Text skrivs mellan apostrofer: 'Gallring'");
    if (const QString unknown = QStringLiteral("Unknown Identifier "); fault.startsWith(unknown))
        return QStringLiteral("Ordet %1 finns inte bland fälten.\n").arg(fault.sliced(unknown.size())) + quoted;
    if (fault == QStringLiteral("Syntax error") && text.contains(u'"'))
        return quoted;
    if (fault == QStringLiteral("Odeklarerad variabel"))
        return QStringLiteral("Ordet %1 finns inte bland fälten.").arg(word());
    if (fault == QStringLiteral("Division by zero"))
        return QStringLiteral("Formeln delar med noll. Så undviks det: OM(B > 0; A / B; 0)");
    if (fault == QStringLiteral("char . in input stream"))
        return QStringLiteral("Decimaler skrivs med komma.");
    if (fault == QStringLiteral("Cannot read Float as integer"))
        return QStringLiteral("Fältet har inga decimaler. Så avrundas värdet: HELTAL(%1)").arg(text.trimmed());
    const bool ofValue = fault.startsWith(QStringLiteral("Villkorsfel")) || fault == QStringLiteral("Datumfel");
    const bool bare = !text.contains(u'(');
    if (!(bare && joinsConditions(text)) && fault.startsWith(QStringLiteral("Villkorsfel (är inte text")))
        return QStringLiteral("Text skrivs med citattecken: \"%1\"").arg(word());
    if (!ofValue || !joinsConditions(text))
        return {};
    return QStringLiteral("Sätt parentes om varje villkor: ") +
           (bare ? u'(' + text.trimmed().replace(joint(), QStringLiteral(") \\1 (")) + u')'
                 : QStringLiteral("(Ålder > 60) OCH (Volym > 3)"));
}
