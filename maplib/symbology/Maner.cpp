#include "maplib/symbology/Maner.h"

#include "maplib/symbology/LagraMan.h"

#include <algorithm>

TManerPen TManerPen::cleared() {
    TManerPen pen;
    pen.Color = 0;
    pen.Tone = notOnFilm;
    pen.Cmyk[3] = notOnFilm;
    return pen;
}

void TManerPen::setSource(Source source) {
    Tag = {quint8(source.symbol >> 8), quint8(source.symbol), quint8(0x80 | (source.layer & 0x7f))};
}

TManerDef::TManerDef(ObjectType type) : Type(type) {
    if (type == ObjectType::Area)
        Pen[1] = TManerPen::cleared();
    if (type == ObjectType::Symbol)
        Height = 4;
}

const TManerListor::LevelTable* TManerListor::level(int level) const {
    return std::abs(level) <= maxLevel ? levels_[level + maxLevel].get() : nullptr;
}

TManerListor::LevelTable& TManerListor::makeLevel(int level) {
    auto& table = levels_[level + maxLevel];
    if (!table)
        table = std::make_unique<LevelTable>();
    return *table;
}

TManerDef* TManerListor::find(ObjectType type, int code, int level) const {
    const LevelTable* table = this->level(level);
    return table && Codes::valid(type, code) ? (*table)[int(type)][code] : nullptr;
}

TManerDef* TManerListor::add(TManerDef definition) {
    if (!Codes::valid(definition.Type, definition.Code) || std::abs(definition.Level) > maxLevel)
        return nullptr;
    auto& list = definitions[int(definition.Type)];
    list.push_back(std::make_unique<TManerDef>(std::move(definition)));
    TManerDef* added = list.back().get();
    makeLevel(added->Level)[int(added->Type)][added->Code] = added;
    return added;
}

void TManerListor::rebuildTables() {
    for (auto& table : levels_)
        if (table)
            *table = {};
    for (auto& list : definitions)
        for (auto& definition : list)
            if (Codes::valid(definition->Type, definition->Code) && std::abs(definition->Level) <= maxLevel)
                makeLevel(definition->Level)[int(definition->Type)][definition->Code] = definition.get();
}

void TManerListor::sort() {
    for (auto& list : definitions)
        std::stable_sort(list.begin(), list.end(), [](const auto& a, const auto& b) {
            return std::pair(a->Code, a->Level) < std::pair(b->Code, b->Level);
        });
}

namespace {

// Where a new entry goes among those of its type: next to the other pens of its code, after the codes below it.
std::size_t placeOf(const ManerOrder& order, const TManerOrderEntry& entry) {
    const int count = int(order.size());
    int own = -2, below = -1, highestBelow = -1;
    for (int i = 0; i < count; ++i) {
        const TManerOrderEntry& other = order[i];
        if (other.type != entry.type || other.code < 0)
            continue;
        if (other.code == entry.code) {
            if (other.level > entry.level) {
                own = i - 1;
                break;
            }
            own = i;
        }
    }
    if (own == -2) {
        for (int i = 0; i < count; ++i)
            if (order[i].type == entry.type && order[i].code < entry.code && order[i].code > highestBelow) {
                highestBelow = order[i].code;
                below = i;
            }
        return below < 0 ? count : below + 1;
    }
    int at = own + 1;
    if ((entry.type == ObjectType::Area || entry.type == ObjectType::Symbol) && entry.pen == 1)
        at = own;
    if (entry.type == ObjectType::Text && (entry.pen == 1 || entry.pen == 2)) {
        at = own;
        if (own > 0 && order[own - 1].type == entry.type && order[own - 1].code == entry.code)
            --at;
    }
    return std::clamp(at, 0, count);
}

} // namespace

void TManerListor::refreshOrder() {
    // Finding a definition or an entry by its key must not walk the list: a set has a thousand definitions and 26
    // orders.
    const auto keyOf = [](ObjectType type, int code, int level, int pen) {
        return ((qint64(type) * 1000 + code) * 32 + level + maxLevel) * 8 + pen;
    };
    std::vector<std::pair<qint64, int>> places;
    for (const auto& list : definitions)
        for (int i = 0; i < int(list.size()); ++i)
            places.emplace_back(keyOf(list[i]->Type, list[i]->Code, list[i]->Level, 0), i);
    std::stable_sort(places.begin(), places.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    const auto indexOf = [&](const TManerOrderEntry& entry) {
        if (!Codes::valid(entry.type, entry.code) || std::abs(entry.level) > maxLevel) // its key may be another's
            return -1;
        const qint64 key = keyOf(entry.type, entry.code, entry.level, 0);
        const auto at = std::lower_bound(places.begin(), places.end(), std::pair(key, -1));
        return at != places.end() && at->first == key ? at->second : -1;
    };

    for (int number = 0; number < orders; ++number) {
        const auto belongs = [&](const TManerDef& definition, int pen) {
            if (!LagraMan::PenInUse(definition, pen))
                return false;
            if (number < ProcessOrder)
                return true;
            const bool process = number < FilmOrder;
            return LagraMan::PenSeparation(definition, pen, number - (process ? ProcessOrder : FilmOrder), process) >=
                   0;
        };
        ManerOrder& list = order[number];
        std::vector<qint64> present;
        const auto gone = std::remove_if(list.begin(), list.end(), [&](TManerOrderEntry& entry) {
            if (entry.code < 0) {
                entry.pen = 0;
                entry.definition = -1;
                return false;
            }
            entry.definition = indexOf(entry);
            if (entry.definition < 0 || !belongs(*definitions[int(entry.type)][entry.definition], entry.pen))
                return true;
            present.push_back(keyOf(entry.type, entry.code, entry.level, entry.pen));
            return false;
        });
        orderChanged |= gone != list.end();
        list.erase(gone, list.end());
        std::sort(present.begin(), present.end());
        for (const auto& kind : definitions)
            for (int i = 0; i < int(kind.size()); ++i)
                for (int pen = 0; pen < 4; ++pen) {
                    const TManerDef& definition = *kind[i];
                    if (!belongs(definition, pen) ||
                        std::binary_search(present.begin(), present.end(),
                                           keyOf(definition.Type, definition.Code, definition.Level, pen)))
                        continue;
                    const TManerOrderEntry entry{definition.Type, pen, definition.Code, definition.Level, true, i};
                    list.insert(list.begin() + placeOf(list, entry), entry);
                    orderChanged = true;
                }
    }
}
