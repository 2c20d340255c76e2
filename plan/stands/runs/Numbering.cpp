#include "plan/stands/runs/Numbering.h"

#include "platform/base/Numbers.h"

#include <QHash>
#include <algorithm>
#include <cmath>

namespace {

void setLast(StandKey& key, StandKey::Part part, const QString& text) {
    key.set(part, text.trimmed().right(StandKey::widths[part]));
}

QString digits(int number, int width) {
    return QStringLiteral("%1").arg(number, width, 10, QLatin1Char('0'));
}
QString twoDigits(int number) {
    return digits(std::abs(number) % 100, 2);
}

// Numbers for stands without a place, in the form of coordinates that no stand has.
class Placeless {
public:
    QString next() {
        const QString number = digits(a_, 5) + QStringLiteral("00") + digits(b_, 5) + QStringLiteral("00");
        if (a_ == 99900 && b_ > 99900)
            a_ = 99999, --b_;
        else
            --a_;
        return number;
    }

private:
    int a_ = 99999, b_ = 99999;
};

// Layers and parts take over what their stand got.
bool followsStand(Numbering method) {
    return method != Numbering::ByHand && method != Numbering::FinalNumbers && method != Numbering::ParcelPlus;
}

void numberInStrips(std::vector<NumberedStand>& stands, const NumberingChoice& choice) {
    const int width = std::max(choice.stripWidth, 1);
    enum Kind { Placed, Unplaced, Water };
    struct Place {
        size_t row;
        Kind kind;
        int strip = 0, along = 0;
    };
    int north = 0;
    for (const NumberedStand& stand : stands)
        if (!stand.water)
            north = std::max(north, stand.y);
    // The southern border of the first strip lies below the northernmost stand, also when that one is on a border.
    const int border = int(std::floor((north - 1) / double(width))) * width;
    std::vector<Place> places;
    for (size_t row = 0; row < stands.size(); ++row) {
        const NumberedStand& stand = stands[row];
        if (stand.from.layer() != 0)
            continue;
        Place place{row, stand.water ? Water : stand.x || stand.y ? Placed : Unplaced};
        if (place.kind == Placed) {
            place.strip = stand.y > border ? 0 : (border - stand.y) / width + 1;
            const bool east = (choice.method == Numbering::FromNorthWest) == (place.strip % 2 == 0);
            place.along = east ? stand.x : -stand.x;
        }
        places.push_back(place);
    }
    std::stable_sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
        return std::tie(a.kind, a.strip, a.along) < std::tie(b.kind, b.strip, b.along);
    });
    const auto sameNumber = [](const StandKey& a, const StandKey& b) {
        return a.part(StandKey::SKIFTE) == b.part(StandKey::SKIFTE) &&
               a.part(StandKey::AVDNR) == b.part(StandKey::AVDNR);
    };
    std::vector<bool> numbered(stands.size());
    int next = choice.first;
    for (const Place& place : places) {
        if (numbered[place.row])
            continue;
        // All parts of a stand get its number, whichever of them was met first.
        size_t row = place.row;
        while (row > 0 && sameNumber(stands[row - 1].from, stands[place.row].from))
            --row;
        for (; row < stands.size() && sameNumber(stands[row].from, stands[place.row].from); ++row) {
            setLast(stands[row].to, StandKey::AVDNR, QString::number(next));
            numbered[row] = true;
        }
        ++next;
    }
}

} // namespace

StandKey completeKey(const StandKey& key) {
    StandKey whole = key;
    for (int part = 0; part < StandKey::PartCount; ++part)
        if (key.part(StandKey::Part(part)).isEmpty())
            whole.set(StandKey::Part(part), u"0");
    return whole;
}

void numberStands(std::vector<NumberedStand>& stands, const NumberingChoice& choice) {
    const Numbering method = choice.method;
    Placeless placeless;
    QHash<QString, int> inSquare;
    bool readable = true; // every number until now was one
    const NumberedStand* previous = nullptr;
    for (NumberedStand& stand : stands) {
        const bool placed = stand.x || stand.y;
        const auto add = [&](StandKey::Part part) {
            const auto number = Numbers::parseInt(stand.from.part(part));
            readable = readable && number;
            if (readable)
                setLast(stand.to, part, QString::number(*number + choice.plus));
        };
        if (stand.from.layer() > 0 && followsStand(method) && previous && stand.from.sameStand(previous->from)) {
            for (const StandKey::Part part : {StandKey::AVDNR, StandKey::AVDDEL})
                stand.to.set(part, previous->to.part(part));
            if (method == Numbering::ParcelAndSquare)
                stand.to.set(StandKey::SKIFTE, previous->to.part(StandKey::SKIFTE));
        } else if (method == Numbering::FinalNumbers) {
            stand.to.set(StandKey::AVDNR, {});
        } else if (method == Numbering::StandPlus) {
            add(StandKey::AVDNR);
        } else if (method == Numbering::ParcelPlus) {
            add(StandKey::SKIFTE);
        } else if (method == Numbering::Coordinate10 || method == Numbering::Coordinate100) {
            const int square = method == Numbering::Coordinate10 ? 10 : 100;
            const auto corner = [&](int metres) {
                return QString::number(metres - metres % square).rightJustified(7, u' ').right(7);
            };
            setLast(stand.to, StandKey::AVDNR, placed ? corner(stand.y) + corner(stand.x) : placeless.next());
            stand.to.set(StandKey::AVDDEL, u"0");
        } else if (method == Numbering::ParcelAndSquare && placed) {
            setLast(stand.to, StandKey::SKIFTE, twoDigits(stand.y / 10000) + twoDigits(stand.x / 10000));
            setLast(stand.to, StandKey::AVDNR, twoDigits(stand.y / 100) + twoDigits(stand.x / 100));
            int& count = inSquare[stand.to.part(StandKey::SKIFTE) + u'/' + stand.to.part(StandKey::AVDNR)];
            setLast(stand.to, StandKey::AVDDEL, QString::number(count++));
        }
        previous = &stand;
    }
    if (method == Numbering::FromNorthWest || method == Numbering::FromNorthEast)
        numberInStrips(stands, choice);
    for (NumberedStand& stand : stands)
        stand.to = completeKey(stand.to);
}
