#include "platform/rtf/RtfText.h"

#include "platform/base/Text.h"

namespace RtfText {

namespace {

bool isLetter(char16_t c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
}

bool isDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

} // namespace

QString hex(char byte) {
    return QStringLiteral("\\'") + QString::number(uchar(byte), 16).rightJustified(2, u'0');
}

QString escaped(char16_t c) {
    if (c < 128)
        return c == u'\\' || c == u'{' || c == u'}' ? hex(char(c)) : QString(QChar(c));
    const QByteArray byte = Text::encode(QStringView(&c, 1), Text::CodePage::Ansi1252, '\0');
    if (Text::decode(byte) == QChar(c))
        return hex(byte[0]);
    return QStringLiteral("\\u%1?").arg(qint16(c));
}

QString name(const QString& text) {
    QString result;
    for (const QChar c : text)
        if (c != u';' && c.unicode() >= 32)
            result += escaped(c.unicode());
    return result;
}

bool wouldJoin(const QString& rtf, char16_t next) {
    qsizetype at = rtf.size();
    while (at > 0 && isDigit(rtf[at - 1].unicode()))
        --at;
    const bool number = at < rtf.size();
    if (number && at > 0 && rtf[at - 1] == u'-')
        --at;
    const qsizetype word = at;
    while (at > 0 && isLetter(rtf[at - 1].unicode()))
        --at;
    if (at == word || at == 0 || rtf[at - 1] != u'\\')
        return false;
    // "\\" before the letters is an escaped backslash when an odd number of them stands there.
    qsizetype slashes = at;
    while (slashes > 0 && rtf[slashes - 1] == u'\\')
        --slashes;
    if ((at - slashes) % 2 == 0)
        return false;
    return next == u' ' || isDigit(next) || (!number && (isLetter(next) || next == u'-'));
}

} // namespace RtfText
