// A command's text as the caption of the window that it opens: "&Block kommandon..." is "Block kommandon".
#pragma once

#include <QString>

inline QString shownCaption(QString text) {
    for (qsizetype i = 0; (i = text.indexOf(u'&', i)) >= 0; i += 2)
        if (i + 1 == text.size() || text[i + 1] != u'&') {
            text.remove(i, 1);
            break;
        }
    while (text.endsWith(u'.'))
        text.chop(1);
    return text;
}
