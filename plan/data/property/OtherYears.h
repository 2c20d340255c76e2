// The stands of a property's other plan years. History, texts and the map are the property's, so that a stand must be
// called the same in all of them.
#pragma once

#include "common/Project.h"
#include "common/StandKey.h"
#include "platform/registers/RecordManager.h"

#include <memory>
#include <optional>
#include <vector>

class OtherYears {
public:
    explicit OtherYears(const TActProjPara& property) : property_(property) {} // reads nothing yet

    bool have(const StandKey& stand); // throws RegisterError
    // A stand that only they have gives its number to one that is to get it, and takes the next free one of `stands`
    // and of theirs.
    void makeRoom(std::vector<KeyChange>& changes, const Register& stands); // throws RegisterError
    void follow(const std::vector<KeyChange>& changes);                     // says which cannot

private:
    const std::vector<std::unique_ptr<Register>>& years();
    const TActProjPara property_;
    std::optional<std::vector<std::unique_ptr<Register>>> years_;
};
