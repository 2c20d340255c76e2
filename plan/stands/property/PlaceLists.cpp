#include "plan/stands/property/PlaceLists.h"

#include "platform/base/Text.h"

PlaceLists::PlaceLists(const QString& path) {
    for (const QString& line : Text::readLines(path).lines) {
        const qsizetype equals = line.indexOf(u'=');
        const QString key = line.left(equals).trimmed();
        if (equals > 0 && Text::digitsOf(key) == key && (key.size() == 2 || key.size() == 4 || key.size() == 6))
            names_[key] = line.mid(equals + 1).trimmed();
    }
}

bool PlaceLists::available() const {
    bool levels[3] = {};
    for (const auto& [key, name] : names_)
        levels[key.size() / 2 - 1] = true;
    return levels[0] && levels[1] && levels[2];
}

PlaceLists::Places PlaceLists::within(const QString& key) const {
    Places places;
    for (auto found = names_.lower_bound(key); found != names_.end() && found->first.startsWith(key); ++found)
        if (found->first.size() == key.size() + 2 && !found->first.endsWith(QStringLiteral("00")))
            places.push_back({found->first.right(2).toInt(), found->second});
    return places;
}

static QString digits(int code) {
    return QStringLiteral("%1").arg(code, 2, 10, QLatin1Char('0'));
}

PlaceLists::Places PlaceLists::municipalities(int county) const {
    return county > 0 ? within(digits(currentCounty(county))) : Places();
}

PlaceLists::Places PlaceLists::parishes(int county, int municipality) const {
    return county > 0 && municipality > 0 ? within(digits(currentCounty(county)) + digits(municipality)) : Places();
}

int PlaceLists::codeOf(const Places& places, const QString& name) {
    for (const Place& place : places)
        if (Text::sameText(place.name, name.trimmed()))
            return place.code;
    return 0;
}
