// SOS maps: lines whose sixth letter tells what they are. "O" begins an object, "P" counts what it has, "K" is a place
// (north first), "T" a text; an area's "Z" names a stretch of another object's places.
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/Angles.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

#include <QHash>

namespace {

struct Place {
    int index;
    PointD at;
    double gon; // 0: none
};

class Reader {
public:
    Reader(const QString& path, const ImportJob& job, ImportSink& sink) : file_(path), job_(job), sink_(sink) {}

    void read() {
        bool more = next();
        while (more) {
            if (kind_ != 'O') {
                more = next();
                continue;
            }
            const int number = number_;
            name_ = Text::decode(rest_).trimmed().section(u' ', 0, 0);
            more = next();
            if (!more || kind_ != 'P')
                continue;
            NumbersIn counts(rest_);
            std::array<double, 4> count{};
            for (double& value : count)
                value = counts.next().value_or(0);
            more = next();
            if (count[3] != 0)
                more = areaObject();
            else if (count[0] > 0)
                more = count[1] > 0 ? texts() : places(number, count[0] == 1);
        }
        if (!job_.input.reads(ObjectType::Area))
            return;
        for (std::vector<Place>& places : objects_) // as their stretches are named
            std::ranges::stable_sort(places, {}, &Place::index);
        for (const AreaObject& area : areas_) // may name objects that come after it
            give(area);
    }

private:
    struct Stretch {
        int object, first, last;
        PointD end;
        bool closes;
    };
    struct AreaObject {
        QString name, text;
        std::optional<PointD> foot, label; // the text stands at the label, and a line leads from it to the foot
        std::vector<Stretch> stretches;
    };

    bool next() {
        QByteArrayView line;
        while (file_.ReadLine(line)) {
            constexpr qsizetype kindAt = 5;
            if (line.size() <= kindAt)
                continue;
            number_ = int(std::clamp(NumbersIn(line.first(kindAt)).next().value_or(0), -1e6, 1e6));
            kind_ = line[kindAt];
            rest_ = line.sliced(kindAt + 1);
            return true;
        }
        return false;
    }
    std::optional<Place> place() const {
        NumbersIn numbers(rest_);
        Place place{number_, {}, 0};
        if (!numbers.place(place.at.y, place.at.x))
            return {};
        place.gon = numbers.next().value_or(0);
        return place;
    }
    static double angleOf(double gon) { // the direction point lies at the angle + 300 gon, clockwise from east
        return gon == 0 ? 0 : Angles::degrees(std::fmod(gon + 300, 400));
    }

    bool places(int number, bool single) {
        std::vector<Place>& all = objects_[number];
        all.clear();
        bool more = true;
        for (; more && kind_ != 'O'; more = next())
            if (const auto here = kind_ == 'K' ? place() : std::nullopt)
                all.push_back(*here);
        if (all.empty())
            return more;
        const bool known = sink_.named(ObjectType::Point, name_) || sink_.named(ObjectType::Line, name_);
        const bool point = known ? sink_.named(ObjectType::Point, name_) : single || all[0].gon > 0;
        ExchangeObject object;
        object.name = name_;
        object.type = point ? ObjectType::Point : ObjectType::Line;
        if (!point) {
            object.parts.emplace_back();
            for (const Place& one : all)
                object.parts[0].push_back(one.at);
            sink_.take(std::move(object));
            return more;
        }
        for (const Place& one : all) {
            ExchangeObject each = object;
            each.parts = {{one.at}};
            each.angle = angleOf(one.gon);
            sink_.take(std::move(each));
        }
        return more;
    }

    // Texts stand where the places do, in their order; those left over at the third.
    bool texts() {
        constexpr std::size_t slots = 3;
        std::vector<Place> places;
        std::size_t used = 0;
        bool more = true;
        for (; more && kind_ != 'O'; more = next()) {
            if (kind_ == 'K') {
                if (places.size() == slots)
                    places.pop_back();
                if (const auto here = place())
                    places.push_back(*here);
            } else if (kind_ == 'T') {
                const std::size_t slot = std::min(used++, slots - 1);
                if (slot >= places.size())
                    continue;
                ExchangeObject object;
                object.type = ObjectType::Text;
                object.name = name_;
                object.text = Text::decode(rest_).trimmed();
                object.height = 3;
                object.parts = {{places[slot].at}};
                object.angle = angleOf(places[slot].gon);
                if (!object.text.isEmpty())
                    sink_.take(std::move(object));
            }
        }
        return more;
    }

    bool areaObject() {
        AreaObject area;
        area.name = name_;
        bool more = true;
        for (; more && kind_ != 'O'; more = next()) {
            if (kind_ == 'K') {
                if (const auto here = place(); here && (here->index == 1 || here->index == 2))
                    (here->index == 1 ? area.foot : area.label) = here->at;
            } else if (kind_ == 'T') {
                area.text += Text::decode(rest_.sliced(std::min<qsizetype>(1, rest_.size())));
            } else if (kind_ == 'Z') {
                NumbersIn numbers(rest_);
                std::array<double, 7> value{};
                for (double& one : value)
                    one = std::clamp(numbers.next().value_or(0), -1e9, 1e9);
                area.stretches.push_back(
                    {int(value[0]), int(value[1]), int(value[2]), {value[4], value[3]}, value[6] == 0});
            }
        }
        areas_.push_back(std::move(area));
        return more;
    }

    void give(const AreaObject& area) {
        ExchangeObject object;
        object.type = ObjectType::Area;
        object.name = area.name;
        object.regroup = true;
        ExchangeObject::Part ring;
        for (const Stretch& stretch : area.stretches) {
            if (const auto found = objects_.constFind(stretch.object); found != objects_.cend())
                copy(*found, stretch, ring);
            ring.push_back(stretch.end);
            if (!stretch.closes)
                continue;
            ring.push_back(ring.front());
            if (ring.size() >= 4)
                object.parts.push_back(std::exchange(ring, {}));
            ring.clear();
        }
        if (object.parts.empty())
            return;
        if (!area.text.isEmpty() && area.foot && area.label && job_.input.attributes) {
            constexpr int withText = 9;
            object.code = withText;
            object.key = Text::encode(area.text).leftJustified(64, ' ', true);
            object.label = *area.label;
            leader(*area.foot, *area.label);
        }
        sink_.take(std::move(object));
    }

    void leader(PointD foot, PointD label) {
        constexpr double apart = 4, room = 3; // metres
        const double length = RivMath::Distance(foot, label);
        if (length <= apart)
            return;
        ExchangeObject line;
        line.type = ObjectType::Line;
        line.code = 1;
        line.parts = {{foot + (label - foot) * ((length - room) / length), foot}};
        sink_.take(std::move(line));
    }

    // From the first index to the last, backwards when the last is smaller; no more than there are.
    void copy(const std::vector<Place>& places, const Stretch& stretch, ExchangeObject::Part& ring) {
        const auto [low, high] = std::minmax(stretch.first, stretch.last);
        const auto begin = std::ranges::lower_bound(places, low, {}, &Place::index),
                   end = std::ranges::upper_bound(begin, places.end(), high, {}, &Place::index);
        // A stretch is shared by two areas, not by thousands.
        copied_ += end - begin;
        if (copied_ > file_.size())
            throw ExchangeError(QStringLiteral("Ytorna hänvisar till för många koordinater."));
        const auto old = ring.size();
        std::ranges::transform(begin, end, std::back_inserter(ring), &Place::at);
        if (stretch.last < stretch.first)
            std::reverse(ring.begin() + std::ptrdiff_t(old), ring.end());
    }

    TFIOUbe file_;
    const ImportJob& job_;
    ImportSink& sink_;
    int number_ = 0;
    char kind_ = ' ';
    QByteArrayView rest_;
    QString name_;
    QHash<int, std::vector<Place>> objects_;
    std::vector<AreaObject> areas_;
    qint64 copied_ = 0;
};

} // namespace

MapFormat ExImSos::format() {
    return {.word = QStringLiteral("SOS-MAP"),
            .importCaption = QStringLiteral("SOS-MAP"),
            .read = Format::reads<Reader>,
            .openEnd = true};
}
