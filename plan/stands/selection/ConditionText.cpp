#include "plan/stands/selection/ConditionText.h"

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
