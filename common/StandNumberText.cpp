#include "common/StandNumberText.h"

#include "platform/base/Numbers.h"

#include <array>

// Digits of map, stand and hidden part in each half of the coded number.
static std::array<int, 3> widthsOf(int avtTyp) {
    return avtTyp == 2 ? std::array{3, 3, 1} : std::array{3, 2, 2};
}

QString AvdNrText(const StandKey& stand, int avtTyp) {
    const QString number = stand.part(StandKey::AVDNR);
    if (avtTyp == 0) {
        const QChar part = stand.text().at(StandKey::offsets[StandKey::AVDDEL] + 1);
        return part == u' ' || part == u'0' ? number : number + u'.' + part;
    }
    if (avtTyp != 1 && avtTyp != 2)
        return {};
    QStringList parts;
    int at = 0;
    for (int width : widthsOf(avtTyp)) {
        parts << number.mid(at, width) << number.mid(7 + at, width);
        at += width;
    }
    return parts.join(u'-');
}

QString AvdNrMedSkikt(const StandKey& stand, int avtTyp) {
    const int layer = stand.layer();
    return AvdNrText(stand, avtTyp) + (layer == 1   ? QStringLiteral(" ÖF")
                                       : layer == 2 ? QStringLiteral(" UB")
                                       : layer > 2  ? QStringLiteral(" del %1").arg(layer - 2)
                                                    : QString());
}

TypedNumber splitNumber(const QString& text) {
    const QString typed = QString(text).replace(u',', u'.').trimmed();
    const qsizetype point = typed.indexOf(u'.');
    if (point < 0)
        return {typed};
    const QString part = typed.mid(point + 1, 1).trimmed();
    return {typed.left(point), part.isEmpty() ? QStringLiteral("0") : part};
}

QString codedNumber(const QStringList& six, int avtTyp) {
    QString halves[2];
    const auto widths = widthsOf(avtTyp);
    for (size_t i = 0; i < widths.size(); ++i)
        for (int half = 0; half < 2; ++half) {
            const int value = std::max(0, Numbers::parseIntOr(six.value(int(i) * 2 + half), 0));
            halves[half] += QStringLiteral("%1").arg(value, widths[i], 10, QChar(u'0')).right(widths[i]);
        }
    return halves[0] + halves[1];
}
