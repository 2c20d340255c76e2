#include "maplib/symbology/SymbolLibrary.h"

#include "maplib/MapSession.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <optional>

namespace {

struct Library {
    std::vector<std::optional<SymbolRecord>> symbols;
};

Library& library() {
    return session().part<Library>();
}

constexpr int endOfChain = -32767, endOfList = -32766, endOfAreas = -32765;

Nodes readChain(ByteReader& in, int firstX) {
    Nodes nodes{{firstX, in.i16()}};
    for (int x = in.i16(); x != endOfChain && !in.failed(); x = in.i16())
        nodes.push_back({x, in.i16()});
    return nodes;
}

std::vector<Nodes> readChains(ByteReader& in) {
    std::vector<Nodes> chains;
    for (int x = in.i16(); x != endOfList && !in.failed(); x = in.i16())
        chains.insert(chains.begin(), readChain(in, x));
    return chains;
}

SymbolRecord readRecord(ByteReader& in, int length) {
    constexpr int known = 108;
    QByteArray bytes = in.bytes(length).toByteArray().left(known);
    bytes.resize(known, '\0');
    ByteReader record(bytes);
    SymbolRecord symbol;
    symbol.name = Text::decodeField(record.bytes(12), Text::CodePage::Oem850);
    for (SymbolPart& part : symbol.part) {
        record.skip(12);
        part.penWidth = record.f32();
        record.skip(10);
    }
    record.skip(4);
    symbol.width = record.i16();
    symbol.height = record.i16();
    record.skip(2);
    symbol.extNumber = record.u16();
    for (SymbolPart& part : symbol.part) {
        for (int x = in.i16(); x != endOfAreas && !in.failed(); x = in.i16()) {
            std::vector<Nodes> rings{readChain(in, x)};
            for (x = in.i16(); x != endOfList && !in.failed(); x = in.i16())
                rings.push_back(readChain(in, x));
            part.areas.insert(part.areas.begin(), std::move(rings));
        }
        part.lines = readChains(in);
        part.dots = readChains(in);
    }
    return symbol;
}

} // namespace

bool SymbolLibrary::read(ByteReader& file, bool createEmpty) {
    clear();
    const int last = file.i16();
    std::vector<std::optional<SymbolRecord>> symbols;
    for (int number = 0; number <= last && !file.failed(); ++number) {
        const int length = file.i16();
        if (length > 0)
            symbols.push_back(readRecord(file, length));
        else
            symbols.push_back(createEmpty ? std::optional(SymbolRecord()) : std::nullopt);
    }
    if (!file.failed())
        library().symbols = std::move(symbols);
    return !file.failed();
}

void SymbolLibrary::clear() {
    library().symbols.clear();
}

int SymbolLibrary::last() {
    return int(library().symbols.size()) - 1;
}

const SymbolRecord* SymbolLibrary::symbol(int number) {
    const auto& symbols = library().symbols;
    return number >= 0 && number <= last() && symbols[size_t(number)] ? &*symbols[size_t(number)] : nullptr;
}

void SymbolLibrary::setExternalNumber(int number, int value) {
    if (symbol(number))
        library().symbols[size_t(number)]->extNumber = value;
}

int SymbolLibrary::externalNumber(int number) {
    const SymbolRecord* found = symbol(number);
    return found && found->extNumber != 0 ? found->extNumber : number;
}

int SymbolLibrary::withExternalNumber(int value) {
    for (int number = 0; number <= last(); ++number)
        if (const SymbolRecord* found = symbol(number); found && found->extNumber == value)
            return number;
    const SymbolRecord* own = symbol(value);
    return own && own->extNumber == 0 ? value : 1;
}
