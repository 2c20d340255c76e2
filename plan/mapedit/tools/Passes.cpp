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
        {ObjectType::Line, 0, u(u"Normalt"), u(u"#RITLINJE"),
         [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Line, code); }},
        {ObjectType::Area, 0, u(u"Normalt"), u(u"#RITYT"),
         [](ToolIo& io, int code) { YtLib::Digitise(io, ObjectType::Area, code); }},
    };
    return rows;
}

const Pass* Passes::find(ObjectType kind, int function) {
    const auto found = std::find_if(all().begin(), all().end(),
                                    [&](const Pass& pass) { return pass.kind == kind && pass.function == function; });
    return found == all().end() ? nullptr : &*found;
}

const Pass* Passes::find(const QString& word) {
    const auto found = std::find_if(all().begin(), all().end(),
                                    [&](const Pass& pass) { return !word.isEmpty() && pass.word == word; });
    return found == all().end() ? nullptr : &*found;
}

QString Passes::caption(const Pass& pass) {
    return pass.width ? pass.name + u' ' + QString::number(pass.width(), 'f', 2) + QStringLiteral(" mm") : pass.name;
}
