#include "rivycmd/cmd/SectionMerge.h"

#include "maplib/project/CmdPUtil.h"

#include <algorithm>
#include <vector>

namespace {

constexpr qsizetype longest = 77;                  // characters of a line
const QString startKey = QStringLiteral("START*"); // "INTERAKTIVT: STARTDIREKT:" is one choice, and ends a section

struct Item {
    QString key; // in upper case; empty: text before the first key of a line
    QString text;
    QString gap = QStringLiteral("  "); // behind it
    bool alone = false;                 // its line has no other
};
using Items = std::vector<Item>;

QString keyName(const QString& word) {
    const QString key = word.chopped(1);
    return key == QLatin1String("INTERAKTIVT") || key.startsWith(u"START") ? startKey : key;
}

Items itemsOf(const QString& line) {
    Items items;
    qsizetype from = 0;
    QString key;
    const auto close = [&](qsizetype end) {
        qsizetype last = end;
        while (last > from && line[last - 1] == u' ')
            --last;
        if (last > from && !items.empty() && key == startKey && items.back().key == startKey)
            items.back().text += items.back().gap + line.sliced(from, last - from);
        else if (last > from)
            items.push_back({key, line.sliced(from, last - from), line.sliced(last, end - last)});
        from = end;
    };
    for (qsizetype at = 0; at < line.size();) {
        while (at < line.size() && line[at] == u' ')
            ++at;
        const qsizetype start = at;
        const auto word = CmdPUtil::NextToken(at, line);
        if (!word || line[start] == u'\'' || !word->endsWith(u':'))
            continue;
        close(start);
        key = keyName(*word);
    }
    close(line.size());
    if (items.size() == 1)
        items.front().alone = true;
    return items;
}

Items itemsOf(const QStringList& lines) {
    Items all;
    for (const QString& line : lines)
        for (const Item& item : itemsOf(line))
            all.push_back(item);
    return all;
}

Items ofKey(const Items& items, const QString& key) {
    Items found;
    std::copy_if(items.begin(), items.end(), std::back_inserter(found),
                 [&](const Item& item) { return item.key == key; });
    return found;
}

QString firstValue(const Item& item) {
    qsizetype at = 0;
    CmdPUtil::NextToken(at, item.text);
    return CmdPUtil::NextToken(at, item.text).value_or(QString());
}

// The file's lines, in which single items are changed.
class Section {
public:
    explicit Section(const QStringList& lines) {
        for (const QString& line : lines)
            lines_.push_back({line, itemsOf(line)});
    }

    QStringList lines() const {
        QStringList all;
        for (const FileLine& line : lines_)
            if (const QString text = line.text(); !line.changed || !text.isEmpty())
                all += text;
        return all;
    }

    struct Place {
        std::size_t line, item;
    };
    std::vector<Place> find(const QString& key) const {
        std::vector<Place> found;
        for (std::size_t l = 0; l < lines_.size(); ++l)
            for (std::size_t i = 0; i < lines_[l].items.size(); ++i)
                if (lines_[l].items[i].key == key)
                    found.push_back({l, i});
        return found;
    }
    const Item& at(Place place) const { return lines_[place.line].items[place.item]; }
    void replace(Place place, const QString& text) {
        lines_[place.line].changed = true;
        lines_[place.line].items[place.item].text = text;
    }
    void remove(const std::vector<Place>& places) {
        for (auto place = places.rbegin(); place != places.rend(); ++place) {
            FileLine& line = lines_[place->line];
            line.changed = true;
            line.items.erase(line.items.begin() + qsizetype(place->item));
        }
    }
    // The line behind the last one that has one of the keys `before`.
    std::size_t lineBehind(const QString& key, const QStringList& before) const {
        for (std::size_t line = lines_.size(); line > 0; --line)
            for (const Item& item : lines_[line - 1].items)
                if (key == startKey ? !item.key.isEmpty() : before.contains(item.key))
                    return line;
        return 0;
    }
    // On the line before `line` if there is room, else on lines of their own. A start key has its own: what stands
    // behind it comes too late.
    void insert(std::size_t line, const Items& items) {
        if (!items.empty() && items.front().key != startKey)
            line = beforeStart(line);
        for (const Item& item : items) {
            FileLine* last = line > 0 ? &lines_[line - 1] : nullptr;
            if (!item.alone && last && !last->items.empty() && !last->items.back().alone &&
                last->text().size() + item.text.size() + 2 <= longest) {
                last->items.back().gap = QStringLiteral("  ");
                last->items.push_back(item);
                last->changed = true;
            } else {
                lines_.insert(lines_.begin() + qsizetype(line++), {item.text, {item}});
            }
        }
    }

private:
    // The line itself, or that of a start key which stands before it.
    std::size_t beforeStart(std::size_t line) {
        const auto starts = find(startKey);
        if (starts.empty() || starts.front().line >= line)
            return line;
        const Place start = starts.front();
        if (start.item == 0)
            return start.line;
        FileLine& shared = lines_[start.line];
        const auto from = shared.items.begin() + qsizetype(start.item);
        FileLine own{{}, Items(from, shared.items.end()), true};
        own.items.front().alone = true;
        shared.items.erase(from, shared.items.end());
        shared.changed = true;
        lines_.insert(lines_.begin() + qsizetype(start.line + 1), std::move(own));
        return start.line + 1;
    }

    struct FileLine {
        QString given;
        Items items;
        bool changed = false;
        QString text() const {
            if (!changed)
                return given;
            QString all;
            for (std::size_t i = 0; i < items.size(); ++i)
                all += (i ? items[i - 1].gap : QString()) + items[i].text;
            return all;
        }
    };
    std::vector<FileLine> lines_;
};

// Where the file says what the page shows as the key's item `at`. Keys that stand several times ("F_PARA: 5 '87'") may
// be fewer in the file; then their first value tells which they are.
std::optional<Section::Place> placeOf(const Section& section, const Items& shown, std::size_t at) {
    const auto places = section.find(shown[at].key);
    if (places.size() == shown.size())
        return places[at];
    if (shown.size() == 1 && !places.empty())
        return places.back(); // the last one counts
    const QString value = firstValue(shown[at]);
    auto nth = std::count_if(shown.begin(), shown.begin() + qsizetype(at),
                             [&](const Item& item) { return firstValue(item) == value; });
    for (const Section::Place place : places)
        if (firstValue(section.at(place)) == value && nth-- == 0)
            return place;
    return {};
}

// Some were added, taken away or moved: all of them anew, with the old texts where nothing else has changed.
void replaceAll(Section& section, const Items& shown, Items now, std::size_t behind) {
    std::vector<bool> used(shown.size());
    for (Item& item : now)
        for (std::size_t i = 0; i < shown.size(); ++i)
            if (!used[i] && shown[i].text == item.text) {
                if (const auto place = placeOf(section, shown, i))
                    item.text = section.at(*place).text;
                used[i] = true;
                break;
            }
    const auto places = shown.empty() ? std::vector<Section::Place>() : section.find(shown.front().key);
    section.remove(places);
    section.insert(places.empty() ? behind : places.front().line + 1, now);
}

// What no control offers: a map from any but the first parameter, and a metafile.
void takeWhatThePageHas(Section& section) {
    for (const Section::Place map : section.find(QStringLiteral("BASKAT"))) {
        const QString name = firstValue(section.at(map));
        if (name.size() > 1 && name[0] == u'%' && name[1] > u'1' && name[1] <= u'9')
            section.replace(map, QStringLiteral("BASKAT: %1%"));
    }
    for (const Section::Place format : section.find(QStringLiteral("UTFORMAT")))
        if (firstValue(section.at(format)) == QLatin1String("METAFILE"))
            section.remove({format});
}

} // namespace

QStringList SectionMerge::merge(const QStringList& file, const QStringList& shown, const QStringList& now) {
    Section section(file);
    const Items before = itemsOf(shown), after = itemsOf(now);
    QStringList keys; // in the page's order
    for (const Items* items : {&after, &before})
        for (const Item& item : *items)
            if (!item.key.isEmpty() && !keys.contains(item.key))
                keys += item.key;
    for (const QString& key : std::as_const(keys)) {
        const Items old = ofKey(before, key), fresh = ofKey(after, key);
        const std::size_t behind = section.lineBehind(key, keys.first(keys.indexOf(key)));
        if (old.size() != fresh.size()) {
            replaceAll(section, old, fresh, behind);
            continue;
        }
        for (std::size_t i = 0; i < old.size(); ++i) {
            if (old[i].text == fresh[i].text)
                continue;
            if (const auto place = placeOf(section, old, i))
                section.replace(*place, fresh[i].text);
            else
                section.insert(section.lineBehind(key, {key}) ? section.lineBehind(key, {key}) : behind, {fresh[i]});
        }
    }
    takeWhatThePageHas(section);
    return section.lines();
}
