#include "plan/mapedit/edit/MapCommands.h"

#include "maplib/store/MapHistory.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"

#include <algorithm>

static std::vector<MapCommand>& commands() {
    static std::vector<MapCommand> rows;
    return rows;
}

void MapCommands::add(const MapCommand& command) {
    const auto same = std::find_if(commands().begin(), commands().end(),
                                   [&](const MapCommand& other) { return other.name == command.name; });
    if (same == commands().end())
        commands().push_back(command);
    else
        *same = command;
}

const std::vector<MapCommand>& MapCommands::all() {
    return commands();
}

const MapCommand* MapCommands::find(const QString& nameOrWord) {
    const auto found = std::find_if(commands().begin(), commands().end(), [&](const MapCommand& command) {
        return !nameOrWord.isEmpty() && (command.name == nameOrWord || command.word == nameOrWord);
    });
    return found == commands().end() ? nullptr : &*found;
}

bool MapCommands::available(const MapCommand& command) {
    return (!command.needsMap || mapView()) && (!command.enabled || command.enabled());
}

bool MapCommands::run(const QString& nameOrWord, int code) {
    const MapCommand* command = find(nameOrWord);
    if (!command || !available(*command))
        return false;
    if (command->endsEdit && editSession().defer([=] { run(nameOrWord, code); }))
        return true;
    if (command->changesMap && !mapMayChange())
        return true;
    // What is measured or printed is the map of now: stands may have got new numbers.
    if (command->needsMap && !mapStore().hasWork()) {
        mapView()->followFile();
        if (!available(*command)) // there is nothing to save any more
            return true;
    }
    mapHistory().settle(); // what was done before is a step of its own
    command->runWithCode ? command->runWithCode(code) : command->run();
    mapHistory().settle();
    return true;
}
