#include "plan/mapedit/tools/TextHant.h"

#include "maplib/draw/RitaText.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/state/Meny.h"
#include "maplib/store/Lagra.h"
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
Node readingWay(Node at, Node to) {
    const int alignment = LagraTxt::Buffer().placement.alignment;
    return alignment % 3 ? to : Node{2 * at.x - to.x, 2 * at.y - to.y};
}

void placeTurned(ToolIo& io, Node at, bool extended) {
    io.labels(extended ? ButtonLabels{QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Återställ"),
                                      QStringLiteral("Utdragen text"), QStringLiteral("Rita hjälplinje")}
                       : ButtonLabels{QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Återställ"),
                                      ButtonLabels::none, ButtonLabels::none});
    io.rubberBand({RubberBand::Line, at});
    const ToolInput to = waitForButton(io, [&](Node pointer) {
        preview(io, Place{at, readingWay(at, pointer), true});
    });
    io.rubberBand({});
    io.show({});
    if (extended && to.is(ToolInput::Blue))
        return placeBent(io, at == to.at ? Nodes{at} : Nodes{at, to.at}, {});
    const bool spread = extended && to.is(ToolInput::Green);
    if (to.is(ToolInput::White) || spread)
        put(io, {at, readingWay(at, to.at), true, spread});
}

ToolInput placeStraight(ToolIo& io, Node at, const ButtonLabels& labels,
                        std::initializer_list<ToolInput::Button> places) {
    io.labels(labels);
    preview(io, Place{at, {}});
    const ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, Place{pointer, {}}); });
    io.show({});
    if (to.kind == ToolInput::Pressed && std::find(places.begin(), places.end(), to.button) != places.end())
        put(io, {to.at, {}});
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

void placeBesideLine(ToolIo& io, Node at) {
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
    preview(io, along(*line, line->right()));
    ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, toward(pointer)); });
    io.show({});
    if (to.is(ToolInput::Red))
        return;
    if (to.is(ToolInput::Blue))
        return placeBent(io, {}, line->at);
    const Place place = toward(to.at);
    const PointD start(place.at), way = PointD(place.towards) - start;
    const auto moved = [&](Node pointer) {
        const Node begin = RivMath::RoundCoord(slid(start, way, pointer));
        return Place{begin, RivMath::RoundCoord(PointD(begin) + way), true};
    };
    io.labels({draw, reset, draw, reset});
    preview(io, place);
    to = waitForButton(io, [&](Node pointer) { preview(io, moved(pointer)); });
    io.show({});
    if (to.is(ToolInput::White) || to.is(ToolInput::Green))
        put(io, moved(to.at));
}

// "Hämta text". With `form` yellow opens the dialog with the text.
void fetch(ToolIo& io, Node at, bool form, const QString& missing = QStringLiteral("Text saknas")) {
    const Cycling cycling;
    for (;;) {
        const auto input =
            find(io, at,
                 {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Flytta"),
                  QStringLiteral("Ta bort"), form ? QStringLiteral("Till formulär") : QString()},
                 missing);
        if (!input)
            return;
        if (input->yellow) {
            toolState().afterwards = Afterwards::EditText;
            return;
        }
        if (input->is(ToolInput::Green)) {
            const ToolInput to = move(io, input->at);
            if (!to.is(ToolInput::White))
                return;
            at = to.at;
            continue;
        }
        if (!(input->deleteKey || input->is(ToolInput::Blue)) ||
            !confirmFarObject(LagraTxt::LastHitPoint(), input->at) || !mapMayChange())
            return;
        const Box changed = extent();
        TextGroup alone{LagraTxt::CurrentGroup()->name, {*LagraTxt::CurrentPlacement()}, {}};
        alone.attributes = LagraTxt::CurrentGroup()->attributes;
        deletedObjects().keep(typeOf(LagraTxt::Buffer().symbols), alone);
        LagraTxt::DeletePlacement();
        return redraw(changed);
    }
}

void fetchInsertionPoint(ToolIo& io, Node at) {
    const Cycling cycling;
    const auto input =
        find(io, at, {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), {}, QStringLiteral("Byt punkt")});
    if (!input || !input->is(ToolInput::Blue))
        return;
    if (LagraTxt::Buffer().placement.bent)
        return Meny::ShowStatus(QStringLiteral("Böjd text"));
    changeInsertionPoint(io, input->at);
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
        fetchInsertionPoint(io, first->at);
        return true;
    }
    if (first->is(ToolInput::Blue)) {
        fetch(io, first->at, true);
        return true;
    }
    if ((symbols && first->is(ToolInput::Green)) || Meny::IsCodeBlocked(typeOf(symbols), code))
        return true;
    prepare(code, symbols);
    if (first->is(ToolInput::White)) {
        placeTurned(io, first->at, !symbols);
    } else if (first->is(ToolInput::Green)) {
        placeBesideLine(io, first->at);
    } else {
        const QString fresh = symbols ? QStringLiteral(" + Ny symbol") : QStringLiteral(" + Ny text"),
                      place = QStringLiteral("Placera"), reset = QStringLiteral("Återställ");
        const ToolInput to = placeStraight(io, first->at, {place + fresh, place, reset + fresh, reset},
                                           {ToolInput::White, ToolInput::Red});
        if (to.kind == ToolInput::Pressed && (to.is(ToolInput::White) || to.is(ToolInput::Green)))
            toolState().afterwards = Afterwards::NewText;
    }
    return true;
}

// ---- texts by the word that their register text begins with ----

// It becomes the current text.
bool findByWord(const QString& word) {
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code) {
        const auto groups = mapStore().texts(code);
        for (auto group = groups.begin(); group != groups.end(); ++group)
            if (group->name.section(u' ', 0, 0) == word) {
                LagraTxt::Buffer().code = code;
                LagraTxt::SetCurrentGroup(group.ref());
                return LagraTxt::FirstPlacement();
            }
    }
    return false;
}

// The same text once more, where it was.
void copyBack(const TextPlacement& text) {
    LagraTxt::Buffer().placement = text;
    LagraTxt::Buffer().newGroup = LagraTxt::Buffer().groupText.isEmpty();
    LagraTxt::NewText();
    redraw(extent());
}

QString wordAfter(const QString& word) {
    const bool number = std::all_of(word.begin(), word.end(), [](QChar letter) { return letter.isDigit(); });
    return number ? steppedCounter(word, true) : QString();
}

// Until a word has no text, or the user resets.
void moveInOrder(ToolIo& io, QString word) {
    while (!word.isEmpty() && findByWord(word) && !move(io, LagraTxt::Buffer().placement.start).is(ToolInput::Red))
        word = wordAfter(word);
}

// What comes next: another word, "" to ask for one; nothing when the user has left.
std::optional<QString> moveOne(ToolIo& io, const QString& word, int code) {
    const QString reset = QStringLiteral("Återställ");
    io.labels({QStringLiteral("Sätt automatiskt"), reset, QStringLiteral("Flytta"), QStringLiteral("Kopiera")});
    const TextPlacement before = LagraTxt::Buffer().placement;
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
    if (copy && before.bent)
        Meny::ShowStatus(QStringLiteral("Böjd text kan ej kopieras"));
    else if (!move(io, before.start).is(ToolInput::Red) && copy)
        copyBack(before);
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
    const SymbolModeScope texts(false);
    const auto first = begin(io, {QStringLiteral("Vriden"), QStringLiteral("Rak"), QStringLiteral("Hämta text")});
    if (!first)
        return;
    if (first->is(ToolInput::Green) || first->is(ToolInput::Blue))
        return fetch(io, first->at, false, QStringLiteral("Texter saknas"));
    if (Meny::IsCodeBlocked(ObjectType::Text, code))
        return;
    prepare(code, false);
    if (first->is(ToolInput::White))
        return placeTurned(io, first->at, false);
    placeStraight(io, first->at, {QStringLiteral("Placera ut texten"), {}, {}, QStringLiteral("Återställ")},
                  {ToolInput::White, ToolInput::Red, ToolInput::Green});
}

void TextHant::Extended(ToolIo& io, int code, bool symbols) {
    const SymbolModeScope mode(symbols);
    extended(io, code, symbols);
}

void TextHant::MoveByWord(ToolIo& io, int code) {
    constexpr int longest = 9;
    const SymbolModeScope texts(false);
    if (!begin(io, {QStringLiteral("Börja"), {}}))
        return;
    for (std::optional<QString> word{QString()}; word;) {
        io.labels({ButtonLabels::none, {}});
        if (word->isEmpty()) {
            *word = Meny::AskText(QStringLiteral("Skriv kod:"), {}).value_or(QString()).trimmed().left(longest);
            if (word->isEmpty())
                break;
        }
        if (findByWord(*word)) {
            word = moveOne(io, *word, code);
        } else {
            Meny::ShowError(QStringLiteral("Text saknas med koden: ") + *word);
            word->clear();
        }
    }
    io.codeChosen(ObjectType::Text, code);
}

void TextHant::ChangeCode(ToolIo& io, int code, bool symbols) {
    const SymbolModeScope mode(symbols);
    const auto first =
        begin(io, {QStringLiteral("Byt ut"), QStringLiteral("Återställ"), QStringLiteral("Byt ut"), QStringLiteral("Byt ut")});
    if (!first || first->is(ToolInput::Red))
        return;
    const Cycling cycling;
    const auto input = find(
        io, first->at, {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), {}, QStringLiteral("Byt ut")});
    if (input && input->is(ToolInput::Blue) && mapMayChange()) {
        const Box changed = extent();
        RitaText::ChangeTextCode(code, false, true);
        redraw(changed);
    }
    io.codeChosen(typeOf(symbols), code);
}

void TextHant::NumberContours(ToolIo& io, int code) {
    const SymbolModeScope texts(false);
    const auto first = begin(io, {QStringLiteral("Peka på en linje"), QStringLiteral("Återställ"), ButtonLabels::none,
                                  QStringLiteral("Hämta text")});
    if (!first)
        return;
    if (first->is(ToolInput::Blue))
        return fetch(io, first->at, false);
    if (!first->is(ToolInput::White) || Meny::IsCodeBlocked(ObjectType::Text, code))
        return;
    for (Node at = first->at;;) {
        const auto line = besideLine(at);
        if (!line)
            return;
        const QString height = LagraMan::GetDefinitionName(ObjectType::Line, line->code).section(u'"', 1, 1).trimmed();
        if (height.isEmpty())
            return Meny::ShowError(QStringLiteral("Kan ej sätta text. Linjens namn ska t.ex vara: Kurva \"5\""));
        prepare(code, false);
        LagraTxt::Buffer().placement.text = height;
        LagraTxt::Buffer().groupText = height;
        LagraTxt::FindGroupByText(height);
        Place place = along(*line, line->right());
        for (;;) {
            io.labels({QStringLiteral("Sök annan linje"), QStringLiteral("Återställ"), QStringLiteral("Ändra riktning"),
                       QStringLiteral("Acceptera läget")});
            preview(io, place);
            const ToolInput input = waitForButton(io);
            io.show({});
            if (input.is(ToolInput::Blue))
                return put(io, place);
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
