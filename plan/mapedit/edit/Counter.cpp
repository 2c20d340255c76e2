#include "plan/mapedit/edit/Counter.h"

QString steppedCounter(const QString& value, bool up) {
    QString next = value;
    for (qsizetype i = next.size(); i-- > 0;) {
        const char16_t letter = next[i].unicode();
        const bool digit = letter >= u'0' && letter <= u'9', upper = letter >= u'A' && letter <= u'Z',
                   lower = letter >= u'a' && letter <= u'z';
        if (!digit && !upper && !lower)
            return value;
        const char16_t first = digit ? u'0' : upper ? u'A' : u'a', last = digit ? u'9' : upper ? u'Z' : u'z';
        if (letter != (up ? last : first)) {
            next[i] = QChar(char16_t(letter + (up ? 1 : -1)));
            // "10" is followed downward by "9".
            if (!up && i == 0 && next.size() > 1 && letter == u'1')
                next.remove(0, 1);
            return next;
        }
        next[i] = QChar(up ? first : last);
        if (up && i == 0)
            next.prepend(QChar(digit ? char16_t(u'1') : first));
    }
    return up ? next : value;
}
