// The areas of a stand, its layers and its deviating parts, which depend on each other. Stands come in reverse key
// order, so that the parts are met before the stand that they lie in.
#pragma once

#include "common/StandKey.h"
#include "common/records/Avd.h"
#include "platform/registers/RecordManager.h"

#include <optional>

class AreaKeeper {
public:
    explicit AreaKeeper(const Register& stands) { others_.openBeside(stands); }
    // A stand's own deviating parts, deductions in hectares, and the area of a layer that covers its whole stand.
    void update(Avd& stand, const StandKey& key);

private:
    std::optional<Avd> mainStand(const StandKey& key);
    Register others_;
    StandKey key_;
    double parts_ = 0; // hectares of deviating parts waiting for their stand
};
