#include "plan/mapedit/tools/TextHant.h"

#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/state/Meny.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/Counter.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/TextWork.h"
#include "plan/mapedit/tools/YtLib.h"

using namespace TextHant;
using YtLib::waitForButton;

namespace {

using Afterwards = ToolState::Afterwards;

// From the right end the direction is that of reading all the same.
Node readingWay(const NewText& text, Node at, Node to) {
    return text.text.placement.alignment % 3 ? to : Node{2 * at.x - to.x, 2 * at.y - to.y};
}

void placeTurned(ToolIo& io, const NewText& text, Node at, bool extended) {
    io.labels(extended ? ButtonLabels{QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Återställ"),
                                      QStringLiteral("Utdragen text"), QStringLiteral("Rita hjälplinje")}
                       : ButtonLabels{QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Återställ"),
                                      ButtonLabels::none, ButtonLabels::none});
    io.rubberBand({RubberBand::Line, at});
    const ToolInput to = waitForButton(io, [&](Node pointer) {
        preview(io, placed(text.text, {at, readingWay(text, at, pointer), true}));
    });
    io.rubberBand({});
    io.show({});
    if (extended && to.is(ToolInput::Blue))
        return placeBent(io, text, at == to.at ? Nodes{at} : Nodes{at, to.at}, {});
    const bool spread = extended && to.is(ToolInput::Green);
    if (to.is(ToolInput::White) || spread)
        put(io, text, {at, readingWay(text, at, to.at), true, spread});
}

ToolInput placeStraight(ToolIo& io, const NewText& text, Node at, const ButtonLabels& labels,
                        std::initializer_list<ToolInput::Button> places) {
    io.labels(labels);
    preview(io, placed(text.text, {at, {}}));
    const ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, placed(text.text, {pointer, {}})); });
    io.show({});
    if (to.kind == ToolInput::Pressed && std::find(places.begin(), places.end(), to.button) != places.end())
        put(io, text, {to.at, {}});
    return to;
}

// The segment of the nearest line, and the place on it that was pointed at.
struct OnLine {
    Node at, first, second;
    int code = -1;

    Node right() const { return first.x > second.x ? first : second; }
};
std::optional<OnLine> besideLine(Node at) {
    const auto found = MapSearch::lineAt(at, {.chosen = toolState().code(ObjectType::Line)});
    if (!found) {
        Meny::ShowStatus(QStringLiteral("Linje saknas"));
        return {};
    }
    const Nodes& nodes = mapStore().find(found.line)->nodes;
    const LineSnap snap = snapToLine(nodes, at, {MapSearch::snapDistance(), 0});
    const int next = NodeEdit::nextReal(nodes, snap.node);
    if (next < 0) {
        Meny::ShowStatus(QStringLiteral("Går ej. Försök någon annanstans"));
        return {};
    }
    return OnLine{snap.at, nodes[size_t(snap.node)], nodes[size_t(next)], found.code};
}

// From the place on the segment toward one of its ends.
Place along(const OnLine& line, Node end) {
    const PointD way = PointD(end) - PointD(end == line.first ? line.second : line.first);
    return {line.at, RivMath::RoundCoord(PointD(line.at) + way), true};
}

void placeBesideLine(ToolIo& io, const NewText& text, Node at) {
    const auto line = besideLine(at);
    if (!line)
        return;
    const auto toward = [&](Node pointer) { // the end that lies nearer to the pointer
        return along(*line, RivMath::Distance(pointer, line->first) < RivMath::Distance(pointer, line->second)
                                ? line->first
                                : line->second);
    };
    const QString direction = QStringLiteral("Bestäm riktningen"), reset = QStringLiteral("Återställ"),
                  draw = QStringLiteral("Rit");
    io.labels({direction, reset, direction, QStringLiteral("Följa linje")});
    preview(io, placed(text.text, along(*line, line->right())));
    ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, placed(text.text, toward(pointer))); });
    io.show({});
    if (to.is(ToolInput::Red))
        return;
    if (to.is(ToolInput::Blue))
        return placeBent(io, text, {}, line->at);
    const Place place = toward(to.at);
    const PointD start(place.at), way = PointD(place.towards) - start;
    const auto moved = [&](Node pointer) {
        const Node begin = RivMath::RoundCoord(slid(start, way, pointer));
        return Place{begin, RivMath::RoundCoord(PointD(begin) + way), true};
    };
    io.labels({draw, reset, draw, reset});
    preview(io, placed(text.text, place));
    to = waitForButton(io, [&](Node pointer) { preview(io, placed(text.text, moved(pointer))); });
    io.show({});
    if (to.is(ToolInput::White) || to.is(ToolInput::Green))
        put(io, text, moved(to.at));
}

void remove(const TextRef& ref) {
    MapEdit edit;
    TextGroup* group = edit.change(ref.group);
    TextPlacement* placement = group ? placementIn(*group, ref.placement) : nullptr;
    if (!placement) // somebody else has deleted it
        return;
    const MapText text = textOf(ref);
    deletedObjects().keep(text.type(), TextGroup{group->name, {*placement}, group->attributes});
    if (group->placements.size() > 1)
        group->placements.erase(group->placements.begin() + (placement - group->placements.data()));
    else
        edit.remove(ref.group);
    change(edit, extentOf(text));
}

// "Hämta text". With `form` yellow opens the dialog with the text.
void fetch(ToolIo& io, Node at, bool symbols, bool form, const QString& missing = QStringLiteral("Text saknas")) {
    MapSearch::TextSteps steps; // searching again goes on to the next text
    for (;;) {
        const Found found =
            find(io, at, symbols,
                 {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Flytta"),
                  QStringLiteral("Ta bort"), form ? QStringLiteral("Till formulär") : QString()},
                 steps, missing);
        if (!found)
            return;
        if (found.input.yellow) {
            toolState().afterwards = Afterwards::EditText;
            return;
        }
        if (found.input.is(ToolInput::Green)) {
            const ToolInput to = move(io, found.text, found.input.at);
            if (!to.is(ToolInput::White))
                return;
            at = to.at;
            continue;
        }
        if ((found.input.deleteKey || found.input.is(ToolInput::Blue)) && confirmFarObject(found.at, found.input.at) &&
            mapMayChange())
            remove(found.text);
        return;
    }
}

void fetchInsertionPoint(ToolIo& io, Node at, bool symbols) {
    MapSearch::TextSteps steps;
    const Found found =
        find(io, at, symbols,
             {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), {}, QStringLiteral("Byt punkt")}, steps);
    if (!found || !found.input.is(ToolInput::Blue))
        return;
    if (mapStore().find(found.text)->bent)
        return Meny::ShowStatus(QStringLiteral("Böjd text"));
    changeInsertionPoint(io, found.text, found.input.at);
}

std::optional<ToolInput> begin(ToolIo& io, const ButtonLabels& labels) {
    io.labels(labels);
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || (first.yellow && labels.yellow.isEmpty()))
        return {};
    return first;
}

// False: the user has left.
bool extended(ToolIo& io, int code, bool symbols) {
    const auto first = begin(io, {QStringLiteral("Vriden"), QStringLiteral("Rak"),
                                  symbols ? ButtonLabels::none : QStringLiteral("Text parallell med linje"),
                                  symbols ? QStringLiteral("Hämta symbol") : QStringLiteral("Hämta text"),
                                  QStringLiteral("Insättningspunkt")});
    if (!first)
        return false;
    if (first->yellow) {
        fetchInsertionPoint(io, first->at, symbols);
        return true;
    }
    if (first->is(ToolInput::Blue)) {
        fetch(io, first->at, symbols, true);
        return true;
    }
    if ((symbols && first->is(ToolInput::Green)) || Meny::IsCodeBlocked(typeOf(symbols), code))
        return true;
    const NewText text = prepare(code, symbols);
    // It would lie in the map unseen.
    if (symbols && SymbolLibrary::last() >= 0 && !RitaSymb::CheckSymbolString(code, text.text.placement.text))
        return true;
    if (first->is(ToolInput::White)) {
        placeTurned(io, text, first->at, !symbols);
    } else if (first->is(ToolInput::Green)) {
        placeBesideLine(io, text, first->at);
    } else {
        const QString fresh = symbols ? QStringLiteral(" + Ny symbol") : QStringLiteral(" + Ny text"),
                      place = QStringLiteral("Placera"), reset = QStringLiteral("Återställ");
        const ToolInput to = placeStraight(io, text, first->at, {place + fresh, place, reset + fresh, reset},
                                           {ToolInput::White, ToolInput::Red});
        if (to.kind == ToolInput::Pressed && (to.is(ToolInput::White) || to.is(ToolInput::Green)))
            toolState().afterwards = Afterwards::NewText;
    }
    return true;
}

// ---- texts by the word that their register text begins with ----

// It becomes the text that is worked on.
TextRef findByWord(const QString& word) {
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code) {
        const auto groups = mapStore().texts(code);
        for (auto group = groups.begin(); group != groups.end(); ++group)
            if (group->name.section(u' ', 0, 0) == word && !group->placements.empty())
                return toolState().current.text = {group.ref(), group->placements.front().id};
    }
    return {};
}

// The same text once more, where it was.
void copyBack(const TextRef& ref, const MapText& text) {
    const TextGroup* group = mapStore().find(ref.group);
    if (!group)
        return;
    NewText copy{text, group->name, {}, group->name.isEmpty() ? Ref<TextGroup>() : ref.group};
    if (!group->attributes.empty())
        copy.record = group->attributes.front().data;
    MapEdit edit;
    add(edit, copy);
    change(edit, extentOf(text));
}

QString wordAfter(const QString& word) {
    const bool number = std::all_of(word.begin(), word.end(), [](QChar letter) { return letter.isDigit(); });
    return number ? steppedCounter(word, true) : QString();
}

// Until a word has no text, or the user resets.
void moveInOrder(ToolIo& io, QString word) {
    while (const TextRef text = word.isEmpty() ? TextRef() : findByWord(word)) {
        if (move(io, text, mapStore().find(text)->start).is(ToolInput::Red))
            return;
        word = wordAfter(word);
    }
}

// What comes next: another word, "" to ask for one; nothing when the user has left.
std::optional<QString> moveOne(ToolIo& io, const TextRef& text, const QString& word, int code) {
    const QString reset = QStringLiteral("Återställ");
    io.labels({QStringLiteral("Sätt automatiskt"), reset, QStringLiteral("Flytta"), QStringLiteral("Kopiera")});
    const MapText before = textOf(text);
    preview(io, before);
    ToolInput input = waitForButton(io);
    io.show({});
    if (input.is(ToolInput::Red))
        return input.kind == ToolInput::Ended ? std::nullopt : std::optional(QString());
    if (input.is(ToolInput::White)) {
        moveInOrder(io, word);
        return QString();
    }
    const bool copy = input.is(ToolInput::Blue);
    if (copy && before.placement.bent)
        Meny::ShowStatus(QStringLiteral("Böjd text kan ej kopieras"));
    else if (!move(io, text, before.placement.start).is(ToolInput::Red) && copy)
        copyBack(text, before);
    io.labels({QStringLiteral("Till \"Placera Ut\""), reset, QStringLiteral("Nästa kod")});
    input = waitForButton(io);
    if (input.is(ToolInput::White)) {
        while (extended(io, code, false)) {
        }
        return {};
    }
    if (input.is(ToolInput::Red))
        return input.kind == ToolInput::Ended ? std::nullopt : std::optional(QString());
    return wordAfter(word);
}

} // namespace

void TextHant::PlaceTexts(ToolIo& io, int code) {
    const auto first = begin(io, {QStringLiteral("Vriden"), QStringLiteral("Rak"), QStringLiteral("Hämta text")});
    if (!first)
        return;
    if (first->is(ToolInput::Green) || first->is(ToolInput::Blue))
        return fetch(io, first->at, false, false, QStringLiteral("Texter saknas"));
    if (Meny::IsCodeBlocked(ObjectType::Text, code))
        return;
    const NewText text = prepare(code, false);
    if (first->is(ToolInput::White))
        return placeTurned(io, text, first->at, false);
    placeStraight(io, text, first->at, {QStringLiteral("Placera ut texten"), {}, {}, QStringLiteral("Återställ")},
                  {ToolInput::White, ToolInput::Red, ToolInput::Green});
}

void TextHant::Extended(ToolIo& io, int code, bool symbols) {
    extended(io, code, symbols);
}

void TextHant::MoveByWord(ToolIo& io, int code) {
    constexpr int longest = 9;
    if (!begin(io, {QStringLiteral("Börja"), {}}))
        return;
    for (std::optional<QString> word{QString()}; word;) {
        io.labels({ButtonLabels::none, {}});
        if (word->isEmpty()) {
            *word = Meny::AskText(QStringLiteral("Skriv kod:"), {}).value_or(QString()).trimmed().left(longest);
            if (word->isEmpty())
                break;
        }
        if (const TextRef text = findByWord(*word)) {
            word = moveOne(io, text, *word, code);
        } else {
            Meny::ShowError(QStringLiteral("Text saknas med koden: ") + *word);
            word->clear();
        }
    }
    io.codeChosen(ObjectType::Text, code);
}

void TextHant::ChangeCode(ToolIo& io, int code, bool symbols) {
    const auto first = begin(io, {QStringLiteral("Byt ut"), QStringLiteral("Återställ"), QStringLiteral("Byt ut"),
                                  QStringLiteral("Byt ut")});
    if (!first || first->is(ToolInput::Red))
        return;
    MapSearch::TextSteps steps;
    const Found found =
        find(io, first->at, symbols,
             {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), {}, QStringLiteral("Byt ut")}, steps);
    if (found && found.input.is(ToolInput::Blue) && mapMayChange() &&
        mapStore().codeOf(found.text.group).second != code) {
        const bool alone = movesAlone(found.text);
        TextRef text = found.text;
        MapEdit edit;
        if (edit.find(text.group)) {
            recode(edit, text, code, alone);
            if (change(edit, extentOf(textOf(found.text))))
                toolState().current.text = text;
        }
    }
    io.codeChosen(typeOf(symbols), code);
}

void TextHant::NumberContours(ToolIo& io, int code) {
    const auto first = begin(io, {QStringLiteral("Peka på en linje"), QStringLiteral("Återställ"), ButtonLabels::none,
                                  QStringLiteral("Hämta text")});
    if (!first)
        return;
    if (first->is(ToolInput::Blue))
        return fetch(io, first->at, false, false);
    if (!first->is(ToolInput::White) || Meny::IsCodeBlocked(ObjectType::Text, code))
        return;
    for (Node at = first->at;;) {
        const auto line = besideLine(at);
        if (!line)
            return;
        const QString height = LagraMan::GetDefinitionName(ObjectType::Line, line->code).section(u'"', 1, 1).trimmed();
        if (height.isEmpty())
            return Meny::ShowError(QStringLiteral("Kan ej sätta text. Linjens namn ska t.ex vara: Kurva \"5\""));
        NewText text = prepare(code, false);
        text.text.placement.text = text.name = height;
        joinByName(text);
        Place place = along(*line, line->right());
        for (;;) {
            io.labels({QStringLiteral("Sök annan linje"), QStringLiteral("Återställ"), QStringLiteral("Ändra riktning"),
                       QStringLiteral("Acceptera läget")});
            preview(io, placed(text.text, place));
            const ToolInput input = waitForButton(io);
            io.show({});
            if (input.is(ToolInput::Blue))
                return put(io, text, place);
            if (input.is(ToolInput::Red))
                return;
            if (input.is(ToolInput::White)) {
                at = input.at;
                break;
            }
            io.labels(
                {QStringLiteral("Återställ"), {}, QStringLiteral("Ändra riktning"), QStringLiteral("Vrid 180 grader")});
            const ToolInput turn = io.pick(place.at);
            if (turn.is(ToolInput::Green))
                place.towards = turn.at;
            else if (turn.is(ToolInput::Blue))
                place.towards = {2 * place.at.x - place.towards.x, 2 * place.at.y - place.towards.y};
        }
    }
}
