#include "rapskriv/run/HistorySettings.h"

#include "platform/base/Settings.h"

#include <algorithm>

namespace {

QString key() {
    return Settings::root + QStringLiteral("\\PrintReport\\Åtgärdshistorik");
}
const QString from = QStringLiteral("Från och med"), to = QStringLiteral("Till och med"),
              chosen = QStringLiteral("Åtgardsklasser");
constexpr int most = 32; // bits of the mask

} // namespace

QDate ParseDate(const QString& typed) {
    const QString text = typed.trimmed();
    const QDate today = QDate::currentDate();
    for (const char* form : {"yyyy-M-d", "yyyy/M/d", "yyyy.M.d", "d/M yyyy", "d/M/yyyy", "d.M.yyyy"})
        if (const QDate date = QDate::fromString(text, QString::fromLatin1(form)); date.isValid())
            return date;
    if (!std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; }))
        return today;
    const QString whole = text.size() == 8   ? text
                          : text.size() == 6 ? QStringLiteral("20") + text
                          : text.size() == 4 ? QString::number(today.year()) + text
                                             : QString();
    const QDate date = QDate::fromString(whole, QStringLiteral("yyyyMMdd"));
    return date.isValid() ? date : today;
}

HistoryChoice LoadHistorikSettings(int classes, int planYear) {
    HistoryChoice choice;
    choice.from = ParseDate(Settings::text(key(), from, QDate(planYear, 1, 1).toString(Qt::ISODate)));
    choice.to = ParseDate(Settings::text(key(), to));
    const QString flags = Settings::text(key(), chosen);
    for (int i = 0; i < std::min({classes, int(flags.size()), most}); ++i)
        if (flags[i] == u'1')
            choice.classes |= quint32(1) << i;
    return choice;
}

QString SaveHistorikSettings(const HistoryChoice& choice, int classes) {
    QString flags;
    for (int i = 0; i < std::min(classes, most); ++i)
        flags += choice.classes >> i & 1 ? u'1' : u'0';
    Settings::setText(key(), from, choice.from.toString(Qt::ISODate));
    Settings::setText(key(), to, choice.to.toString(Qt::ISODate));
    Settings::setText(key(), chosen, flags);
    return flags;
}
