#include "plan/mapedit/tools/Passes.h"

#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineTools.h"
#include "plan/mapedit/tools/Par.h"
#include "plan/mapedit/tools/PunYtLib.h"
#include "plan/mapedit/tools/PunktLib.h"
#include "plan/mapedit/tools/TextHant.h"
#include "plan/mapedit/tools/YtLib.h"
#include "platform/base/Numbers.h"

#include <algorithm>

namespace {

QString u(const char16_t* text) {
    return QString::fromUtf16(text);
}

template <ObjectType type> Pass strokes() {
    return {type, 4, u(u"Vinkelrätt streck"), [](ToolIo& io, int code) { YtLib::Strokes(io, type, code); },
            [] { return toolState().strokeLength; }};
}

template <ObjectType type, int setting> Pass parallels() {
    return {type,
            5 + setting,
            u(u"Parallella"),
            [](ToolIo& io, int code) { Par::ParallelLines(io, type, code, setting); },
            [] { return toolState().parallels[setting].width; },
            setting};
}

} // namespace

const std::vector<Pass>& Passes::all() {
    using enum ObjectType;
    static const std::vector<Pass> rows{
        {ObjectType::Point, 0, u(u"Normalt"), PunktLib::PlacePoints},
        {ObjectType::Line, 0, u(u"Normalt"), [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Line, code); }},
        {ObjectType::Area, 0, u(u"Normalt"), [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Area, code); }},
        {ObjectType::Line, 1, u(u"Byt ut"),
         [](ToolIo& io, int code) { YtLib::ChangeCode(io, ObjectType::Line, code); }},
        {ObjectType::Area, 1, u(u"Byt ut"),
         [](ToolIo& io, int code) { YtLib::ChangeCode(io, ObjectType::Area, code); }},
        {ObjectType::Point, 1, u(u"Byt ut"), PunYtLib::ChangePointCode},
        {ObjectType::Point, 2, u(u"Fyll i"), PunYtLib::DrawAgain},
        {ObjectType::Line, 2, u(u"Fyll i"), PunYtLib::DrawAgain},
        {ObjectType::Area, 2, u(u"Fyll i"), PunYtLib::DrawAgain},
        {ObjectType::Line, 3, u(u"Slutna"),
         [](ToolIo& io, int code) { YtLib::ClosedFigures(io, ObjectType::Line, code); }},
        {ObjectType::Area, 3, u(u"Slutna"),
         [](ToolIo& io, int code) { YtLib::ClosedFigures(io, ObjectType::Area, code); }},
        strokes<Line>(),
        strokes<Area>(),
        parallels<Line, 0>(),
        parallels<Line, 1>(),
        parallels<Line, 2>(),
        parallels<Line, 3>(),
        parallels<Area, 0>(),
        parallels<Area, 1>(),
        parallels<Area, 2>(),
        parallels<Area, 3>(),
        {ObjectType::Line, 9, u(u"Maner ändra"), YtLib::ChangeLook},
        {ObjectType::Area, 9, u(u"Ytor och linjer"),
         [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Area, code, true); }},
        {ObjectType::Area, Passes::codeAreas, u(u"Skapa och kodsätt"), PunYtLib::CodeAreas},
        {ObjectType::Text, 0, u(u"Normalt"), TextHant::PlaceTexts},
        {ObjectType::Text, 1, u(u"Utökad"), [](ToolIo& io, int code) { TextHant::Extended(io, code, false); }},
        {ObjectType::Text, 2, u(u"Byt ut"), [](ToolIo& io, int code) { TextHant::ChangeCode(io, code, false); }},
        {ObjectType::Text, 3, u(u"Flytta text med kod"), TextHant::MoveByWord},
        {ObjectType::Text, 4, u(u"Kurvbesiffring"), TextHant::NumberContours},
        {ObjectType::Symbol, 1, u(u"Utökad"), [](ToolIo& io, int code) { TextHant::Extended(io, code, true); }},
        {ObjectType::Symbol, 2, u(u"Byt ut"), [](ToolIo& io, int code) { TextHant::ChangeCode(io, code, true); }},
    };
    return rows;
}

const Pass* Passes::find(ObjectType kind, int function) {
    const auto found = std::find_if(all().begin(), all().end(),
                                    [&](const Pass& pass) { return pass.kind == kind && pass.function == function; });
    return found == all().end() ? nullptr : &*found;
}

namespace {

struct Word {
    QString word;
    Passes::Choice choice;
};

std::vector<Word> wordsFor(ObjectType current) {
    using enum ObjectType;
    const bool texts = current == Text || current == Symbol;
    const ObjectType notText = texts ? Line : current, shape = current == Area ? Area : Line;
    return {
        {u(u"#RITPUNKT"), {Point, 0}},
        {u(u"#RITLINJE"), {Line, 0}},
        {u(u"#RITYT"), {Area, 0}},
        {u(u"#ANDRATEXT"), {Text, 0}},
        {u(u"#TEXTHANT"), {Text, 1}},
        {u(u"#SYMBHANT"), {Symbol, 1}},
        {u(u"#BYTUT"), {current, texts ? 2 : 1}},
        {u(u"#FYLLAI"), {notText, 2}},
        {u(u"#SLUTENLIN"), {shape, 3}},
        {u(u"#VINKSTRECK"), {shape, 4}},
        {u(u"#PARA0"), {shape, 5}},
        {u(u"#PARA2"), {shape, 6}},
        {u(u"#PARA1"), {shape, 7}},
        {u(u"#PARA3"), {shape, 8}},
        {u(u"#MANERANDRA"), {Line, 9}},
        {u(u"#YTORLINJER"), {Area, 9}},
        {u(u"#KODSATT"), {Area, Passes::codeAreas}},
    };
}

} // namespace

std::optional<Passes::Choice> Passes::byWord(const QString& word, ObjectType current) {
    for (const Word& row : wordsFor(current))
        if (row.word == word)
            return row.choice;
    return {};
}

QStringList Passes::words() {
    QStringList words;
    for (const Word& row : wordsFor(ObjectType::Line))
        words << row.word;
    return words;
}

QString Passes::caption(const Pass& pass) {
    return pass.width ? pass.name + u' ' + Numbers::formatFixedSv(pass.width(), 2) + QStringLiteral(" mm") : pass.name;
}
