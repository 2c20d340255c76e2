// The stands of a property's other plan years. History, texts and the map are the property's, so that a stand must be
// called the same in all of them.
#pragma once

#include "common/Project.h"
#include "common/StandKey.h"
#include "platform/registers/RecordManager.h"

#include <QSet>
#include <QStringList>
#include <memory>
#include <optional>
#include <vector>

class OtherYears {
public:
    explicit OtherYears(const TActProjPara& property) : property_(property) {} // reads nothing yet

    // All of these throw RegisterError.
    const QStringList& names() { return years().names; }
    std::optional<StandKey> find(const StandKey& stand); // by its number, whatever trakt it has there
    // What only they have gets new keys, too: layers go with their stand, and a stand whose number another one is to
    // get takes the next that is free here and there.
    void complete(std::vector<KeyChange>& changes, const Register& stands);

    // The new numbers that were noted for plan years (NumberHistory.h) get there, whichever year is open. After a
    // change, and when a property is opened: a program may have died in between.
    static void catchUp(const TActProjPara& property);
    static void catchUpOrSay(const TActProjPara& property); // the same, but tells what is left to do

private:
    struct Years {
        QStringList names;
        std::vector<std::unique_ptr<Register>> stands;
    };
    const Years& years();
    QSet<StandKey> partsOf(const StandKey& stand); // with its layers, in any of them
    int greatestNumber(const std::vector<KeyChange>& changes, const Register& stands);
    const TActProjPara property_;
    std::optional<Years> years_;
};

// New keys for stands of a register, which may change places. Rows that it does not have are passed over.
void renameStands(Register& stands, const std::vector<KeyChange>& changes);
void setKey(Register& reg, qint64 row, const StandKey& key);
