#include "plan/data/MainCommands.h"

#include <algorithm>

namespace {
struct Registry {
    std::vector<MainCommand> commands;
    std::function<bool()> propertyIsOpen;
};
Registry& registry() {
    static Registry registry;
    return registry;
}
} // namespace

namespace MainCommands {

void add(const MainCommand& command) {
    auto& commands = registry().commands;
    const auto same = std::find_if(commands.begin(), commands.end(),
                                   [&](const MainCommand& other) { return other.name == command.name; });
    if (same == commands.end())
        commands.push_back(command);
    else
        *same = command;
}

const std::vector<MainCommand>& all() {
    return registry().commands;
}

void clear() {
    registry().commands.clear();
}

bool propertyIsOpen() {
    return registry().propertyIsOpen && registry().propertyIsOpen();
}

void setPropertyIsOpen(std::function<bool()> test) {
    registry().propertyIsOpen = std::move(test);
}

} // namespace MainCommands
