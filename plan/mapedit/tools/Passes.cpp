#include "plan/mapedit/tools/Passes.h"

#include "plan/mapedit/tools/YtLib.h"

#include <algorithm>

namespace {

QString u(const char16_t* text) {
    return QString::fromUtf16(text);
}

} // namespace

const std::vector<Pass>& Passes::all() {
    static const std::vector<Pass> rows{
        {ObjectType::Line, 0, u(u"Normalt"), [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Line, code); }},
        {ObjectType::Area, 0, u(u"Normalt"), [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Area, code); }},
    };
    return rows;
}

const Pass* Passes::find(ObjectType kind, int function) {
    const auto found = std::find_if(all().begin(), all().end(),
                                    [&](const Pass& pass) { return pass.kind == kind && pass.function == function; });
    return found == all().end() ? nullptr : &*found;
}

std::optional<Passes::Choice> Passes::byWord(const QString& word, ObjectType current) {
    using enum ObjectType;
    const bool texts = current == Text || current == Symbol;
    const ObjectType notText = texts ? Line : current, shape = texts || current == Point ? Line : current;
    const struct {
        const char16_t* word;
        Choice choice;
    } words[] = {
        {u"#RITPUNKT", {Point, 0}},
        {u"#RITLINJE", {Line, 0}},
        {u"#RITYT", {Area, 0}},
        {u"#ANDRATEXT", {Text, 0}},
        {u"#TEXTHANT", {Text, 1}},
        {u"#SYMBHANT", {Symbol, 1}},
        {u"#BYTUT", {current, texts ? 2 : 1}},
        {u"#FYLLAI", {notText, 2}},
        {u"#SLUTENLIN", {shape, 3}},
        {u"#VINKSTRECK", {shape, 4}},
        {u"#PARA0", {shape, 5}},
        {u"#PARA2", {shape, 6}},
        {u"#PARA1", {shape, 7}},
        {u"#PARA3", {shape, 8}},
        {u"#MANERANDRA", {Line, 9}},
        {u"#YTORLINJER", {Area, 9}},
        {u"#KODSATT", {Area, 10}},
    };
    for (const auto& row : words)
        if (word == QStringView(row.word))
            return row.choice;
    return {};
}

QString Passes::caption(const Pass& pass) {
    return pass.width ? pass.name + u' ' + QString::number(pass.width(), 'f', 2) + QStringLiteral(" mm") : pass.name;
}
