#include "maplib/store/LagraTxt.h"

#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/StoreCursors.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace LagraTxt {

using namespace StoreState;

namespace {

auto& slots() {
    return mapStore().groupSlots();
}

quint32 listOf(int code) {
    const bool symbols = Buffer().symbols;
    const int highest = Codes::of(symbols ? ObjectType::Symbol : ObjectType::Text) - 1;
    return mapStore().groupList(symbols, std::clamp(code, 0, highest), mapStore().activeSet());
}

const TextGroup* group() {
    return slots().find(cur().group);
}

template <class Group> auto placementOf(Group* g) -> decltype(g->placements.data()) {
    if (g)
        for (auto& p : g->placements)
            if (p.id == cur().placement)
                return &p;
    return nullptr;
}

const TextPlacement* placement() {
    return placementOf(group());
}

// To change them.
TextGroup* ownGroup() {
    return slots().edit(cur().group);
}

TextPlacement* ownPlacement() {
    return placement() ? placementOf(ownGroup()) : nullptr;
}

// The placement after the current one, 0 at the end.
quint32 nextPlacement(const TextGroup& g, quint32 id) {
    for (size_t i = 0; i + 1 < g.placements.size(); ++i)
        if (g.placements[i].id == id)
            return g.placements[i + 1].id;
    return 0;
}

bool standOn(Ref<TextGroup> ref) {
    const TextGroup* g = slots().find(ref);
    if (!g)
        return false;
    cur().group = ref;
    cur().placement = g->placements.empty() ? 0 : g->placements.front().id;
    LoadPlacement();
    return true;
}

bool standOn(quint32 id) {
    const quint32 before = std::exchange(cur().placement, id);
    if (id == 0 || !placement()) {
        cur().placement = before;
        return false;
    }
    LoadPlacement();
    return true;
}

bool hasKey(const std::array<char, TAttriRec::dataSize>& data) {
    return data[0] != '\0';
}

void setAttributes(TextGroup& g) {
    if (!hasKey(Buffer().attributes)) {
        g.attributes.clear();
        return;
    }
    if (g.attributes.empty())
        g.attributes.emplace_back();
    g.attributes.front().data = Buffer().attributes;
}

void startsGroup(bool yes) {
    Buffer().newGroup = yes || Buffer().symbols || Modes().attributeMode == 2;
}

struct Letters {
    TextModes modes;
    LetterWidths widths;
};
Letters& letters() {
    return session().part<Letters>();
}

} // namespace

static thread_local TextBuffer* ownText = nullptr;

TextBuffer& Buffer() {
    return ownText ? *ownText : edits().text;
}

TextModes& Modes() {
    return letters().modes;
}

const std::array<char16_t, 32>& SpecialCharacters() {
    static const std::array<char16_t, 32> table = [] {
        std::array<char16_t, 32> t{};
        for (int i = 0; i < 32; ++i) {
            const char byte = char(128 + i);
            t[size_t(i)] = Text::decode(QByteArrayView(&byte, 1)).at(0).unicode();
        }
        t[152 - 128] = 0x0303;
        return t;
    }();
    return table;
}

// ---- buffer ----

QString GetPlacementText() {
    return Buffer().placement.text;
}

void SetPlacementText(const QString& text) {
    Buffer().placement.text = text.left(maxText - (Buffer().placement.style ? 2 : 0));
}

QString GetGroupText() {
    return Buffer().groupText;
}

void SetGroupText(const QString& text) {
    Buffer().groupText = text.left(maxGroupText);
}

void LoadPlacement() {
    const TextGroup* g = group();
    if (!g)
        return;
    TextBuffer& buffer = Buffer();
    buffer.groupText = g->name.left(maxGroupText);
    if (const TextPlacement* p = placement())
        buffer.placement = *p;
    if (Modes().attributeMode == 2)
        buffer.attributes = g->attributes.empty() ? decltype(buffer.attributes){} : g->attributes.front().data;
}

// ---- walking ----

bool FirstGroup() {
    if (standOn(slots().first(listOf(Buffer().code))))
        return true;
    cur().group = {};
    cur().placement = 0;
    return false;
}

bool NextGroup() {
    return group() && standOn(slots().next(cur().group));
}

bool ResumeAfterDeletedGroup() {
    return standOn(cur().afterGroup);
}

bool FirstPlacement() {
    const TextGroup* g = group();
    return g && !g->placements.empty() && standOn(g->placements.front().id);
}

bool NextPlacement() {
    const TextGroup* g = group();
    return g && standOn(nextPlacement(*g, cur().placement));
}

bool ResumeAfterDeletedPlacement() {
    return standOn(cur().afterPlacement);
}

void SetCurrentGroup(Ref<TextGroup> ref) {
    standOn(ref);
}

Ref<TextGroup> CurrentGroupRef() {
    return group() ? cur().group : Ref<TextGroup>{};
}

const TextGroup* CurrentGroup() {
    return group();
}

const TextPlacement* CurrentPlacement() {
    return placement();
}

int CountPlacements() {
    return group() ? int(group()->placements.size()) : 0;
}

// ---- changing ----

void NewText() {
    const TextBuffer& buffer = Buffer();
    const bool newGroup = buffer.newGroup || buffer.symbols || Modes().attributeMode == 2 || !group();
    TextPlacement p = buffer.placement;
    p.id = mapStore().newId();
    p.bend.clear();
    cur().placement = p.id;
    if (newGroup) {
        TextGroup g;
        g.name = buffer.groupText;
        g.placements.push_back(std::move(p));
        if (Modes().attributeMode == 2)
            setAttributes(g);
        cur().group = slots().put(listOf(buffer.code), std::move(g));
    } else {
        auto& placements = ownGroup()->placements;
        placements.insert(placements.begin(), std::move(p));
    }
    startsGroup(false);
    Lagra::SetChanged(true);
}

void StorePlacementValues() {
    TextPlacement* p = ownPlacement();
    if (!p)
        return;
    // All but the text and the bend line.
    TextPlacement values = Buffer().placement;
    values.text = std::move(p->text);
    values.style = p->style;
    values.bend = std::move(p->bend);
    values.id = p->id;
    *p = std::move(values);
    Lagra::SetChanged(true);
}

void ReplaceText(bool all) {
    TextGroup* g = ownGroup();
    if (!g)
        return;
    for (TextPlacement& p : g->placements)
        if (all || p.id == cur().placement) {
            p.text = Buffer().placement.text;
            p.style = Buffer().placement.style;
        }
    Lagra::SetChanged(true);
}

void ReplaceGroupText() {
    TextGroup* g = ownGroup();
    if (!g)
        return;
    g->name = Buffer().groupText;
    if (Modes().attributeMode == 2)
        setAttributes(*g);
    Lagra::SetChanged(true);
}

void DeletePlacement() {
    TextGroup* g = ownGroup();
    if (!g || !placement())
        return;
    auto& undo = edits().undoText[Buffer().symbols];
    cur().afterGroup = slots().next(cur().group);
    cur().afterPlacement = nextPlacement(*g, cur().placement);
    undo = {};
    undo.from = cur().group;
    if (g->placements.size() > 1) {
        const auto at = g->placements.begin() + (placement() - g->placements.data());
        undo.placement = std::move(*at);
        g->placements.erase(at);
        startsGroup(false);
    } else {
        undo.group = slots().take(cur().group);
        cur().group = {};
        Buffer().newGroup = true;
    }
    cur().placement = 0;
    Lagra::SetChanged(true);
}

bool RestoreUndoText(int code, int type) {
    if (type != int(ObjectType::Text) && type != int(ObjectType::Symbol))
        return false;
    if (!Lagra::UndoBufferFilled(type))
        return false;
    const SymbolModeScope mode(type == int(ObjectType::Symbol));
    auto undo = std::exchange(edits().undoText[Buffer().symbols], {});
    if (undo.group) {
        Buffer().code = code;
        standOn(slots().put(listOf(code), std::move(*undo.group)));
    } else {
        const quint32 id = undo.placement->id;
        auto& placements = ownGroup()->placements;
        placements.insert(placements.begin(), std::move(*undo.placement));
        standOn(id);
    }
    Lagra::SetChanged(true);
    return true;
}

void MoveGroupToCode(int code) {
    if (!group())
        return;
    cur().afterGroup = slots().next(cur().group);
    cur().afterPlacement = 0;
    slots().moveToHead(cur().group, listOf(code));
    Lagra::SetChanged(true);
}

void LeaveGroup() {
    if (!placement() || group()->placements.size() < 2)
        return;
    TextGroup* from = ownGroup();
    const TextPlacement* current = placementOf(from);
    TextGroup own;
    own.name = Buffer().groupText;
    own.attributes = from->attributes;
    own.placements.push_back(*current);
    from->placements.erase(from->placements.begin() + (current - from->placements.data()));
    cur().group = slots().put(listOf(Buffer().code), std::move(own));
    Lagra::SetChanged(true);
}

// ---- bend line ----

void StartBendLine(Node first) {
    if (TextPlacement* p = ownPlacement()) {
        p->bend = {first};
        Lagra::SetChanged(true);
    }
}

void AddBendNode(Node node) {
    TextPlacement* p = ownPlacement();
    if (p && !p->bend.empty()) {
        p->bend.push_back(node);
        Lagra::SetChanged(true);
    }
}

// ---- finding ----

void SetCycling(bool on) {
    edits().textHits.start(on);
}

bool FindTextAt(Node at) {
    const bool symbols = Buffer().symbols;
    const ObjectType type = symbols ? ObjectType::Symbol : ObjectType::Text;
    quint32 best = std::numeric_limits<quint32>::max();
    StoreEdits::PlacementRef hit;
    int hitCode = 0;
    Node place;
    for (int code = 0; code < Codes::of(type); ++code) {
        if (!RivData::IsCodeSelected(type, code))
            continue;
        const auto groups = symbols ? mapStore().symbols(code) : mapStore().texts(code);
        for (auto g = groups.begin(); g != groups.end(); ++g)
            for (const TextPlacement& p : g->placements) {
                const StoreEdits::PlacementRef ref{g.ref(), p.id};
                if (edits().textHits.skips(ref))
                    continue;
                for (const Node offered : {p.start, p.rotated ? p.start : p.end, p.anchor})
                    if (RivMath::KeepIfNearer(offered, at, best)) {
                        hit = ref;
                        hitCode = code;
                        place = offered;
                    }
            }
    }
    if (hit.placement) {
        Buffer().code = hitCode;
        cur().group = hit.group;
        cur().placement = hit.placement;
        LoadPlacement();
        edits().lastTextHit = place;
    }
    edits().textHits.record(hit);
    return hit.placement != 0;
}

Node LastHitPoint() {
    return edits().lastTextHit;
}

void FindGroupByText(const QString& text) {
    Buffer().newGroup = true;
    if (Buffer().symbols)
        return;
    const auto groups = mapStore().texts(Buffer().code);
    for (auto g = groups.begin(); g != groups.end(); ++g)
        if (Text::sameText(g->name, text)) {
            standOn(g.ref());
            Buffer().newGroup = false;
            return;
        }
}

// ---- letter widths ----

bool LoadLetterWidths(const QString& folder, const QString& firstFolder) {
    LetterWidths& widths = letters().widths;
    widths.loaded = false;
    const bool oem = RivData::map().oemTexts;
    QString path;
    bool oemOrder = false;
    for (const QString& place : {firstFolder, folder}) {
        if (place.isEmpty() || !path.isEmpty())
            continue;
        for (const bool old : {false, true}) {
            const QString file =
                Paths::join(place, old ? QStringLiteral("BOKSTBRE.TAB") : QStringLiteral("BOKSTBR2.TAB"));
            if ((old || !oem) && path.isEmpty() && Paths::fileExists(file)) {
                path = file;
                oemOrder = old;
            }
        }
    }
    const auto bytes = path.isEmpty() ? std::nullopt : Files::readAll(Paths::resolve(path));
    if (!bytes)
        return false;

    ByteReader file(*bytes);
    LetterWidths read;
    const int version = file.i16();
    for (auto& font : read.fonts) {
        file.skip(16);
        for (LetterStyleWidths& style : font) {
            style.faceName = Text::decodeField(file.bytes(40));
            file.skip(1);
            std::array<qint16, 256> stored;
            for (qint16& width : stored)
                width = file.i16();
            style.widths = stored;
            if (oemOrder && !oem)
                for (int c = 128; c < 256; ++c)
                    style.widths[size_t(c)] = stored[quint8(Text::ansiToOem(char(c)))];
        }
        file.skip(18);
    }
    if (version == 1)
        for (QString& name : read.fontNames) {
            const int length = file.u8();
            name = Text::decode(file.bytes(length));
        }
    if (file.failed())
        return false;
    if (read.fontNames[0].isEmpty())
        read.fontNames[0] = QStringLiteral("Arial");
    read.loaded = true;
    widths = std::move(read);
    return true;
}

const LetterWidths& Widths() {
    return letters().widths;
}

} // namespace LagraTxt

OwnTextScope::OwnTextScope() : text_(LagraTxt::Buffer()), before_(std::exchange(LagraTxt::ownText, &text_)) {}

OwnTextScope::~OwnTextScope() {
    LagraTxt::ownText = before_;
}
