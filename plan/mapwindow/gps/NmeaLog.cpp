#include "plan/mapwindow/gps/NmeaLog.h"

#include "plan/mapwindow/gps/GpsObjects.h"
#include "platform/base/Text.h"

std::vector<std::optional<GPSSupport::Position>> NmeaLog::positions(const QStringList& lines, Format format) {
    static constexpr struct {
        const char16_t* sentence;        // "??": the satellites that it comes from: GP, GN, GL, ...
        int latitude, longitude, height; // fields between commas, from 0
    } formats[] = {{u"$PASHR,POS,", 5, 7, 9}, {u"$??GLL,", 1, 3, -1}, {u"$??GGA,", 2, 4, 9}};
    const auto& wanted = formats[format];
    const QStringView sentence(wanted.sentence);
    std::vector<std::optional<GPSSupport::Position>> found;
    for (const QString& line : lines) {
        if (!Text::wildcardMatch(sentence, QStringView(line).left(sentence.size()), Qt::CaseSensitive))
            continue;
        const QStringList fields = line.split(u',');
        const auto x = GpsObjects::number(fields.value(wanted.latitude)),
                   y = GpsObjects::number(fields.value(wanted.longitude)),
                   z = GpsObjects::number(fields.value(wanted.height));
        const bool whole = fields.size() > wanted.longitude + 1; // else the last number may lack digits
        found.push_back(whole && x && y ? std::optional(GPSSupport::Position{*x, *y, z.value_or(0)}) : std::nullopt);
    }
    return found;
}
