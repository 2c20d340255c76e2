// The sample property with its templates, to value in other ways.
#pragma once

#include "common/StandAreas.h"
#include "common/records/ValuationRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/engine/MVCalc.h"
#include "platform/base/LongRun.h"
#include "tests/plan/runs/Ekbacken.h"

#include <gmock/gmock.h>
#include <map>

class Valued : public Ekbacken {
protected:
    void SetUp() override {
        Ekbacken::SetUp();
        measures.read(home->filePath("default.sm"), AtgardKlassLista(plan()));
        exchange.read(home->filePath("default.um"), plan());
        settings.interest = 3;
    }
    bool value() { return value(measures); }
    bool value(const ManagementTemplate& by) {
        LongRun progress("Värdering");
        ValuationRun run(plan(), settings, by, exchange);
        const bool complete = run.run(progress);
        errors = run.errors();
        return complete;
    }
    // VARDENU by parcel/number.layer.
    std::map<QString, double> values() {
        std::map<QString, double> all;
        for (RegisterWalk walk(stands()); walk.next();) {
            const StandKey key = StandKey::ofRecord(walk.record());
            all[key.part(StandKey::SKIFTE) + "/" + key.part(StandKey::AVDNR) + "." + key.part(StandKey::AVDSKIKT)] =
                walk.row<Avd>().VARDENU;
        }
        return all;
    }
    double sum() {
        double total = 0;
        for (const auto& [stand, kronor] : values())
            total += kronor;
        return total;
    }
    std::vector<Resvarde> rows(int type, int group) {
        std::vector<Resvarde> found;
        for (RegisterWalk walk(file("resvarde.btr"), Resvarde::definition()); walk.next();)
            if (const Resvarde& row = walk.row<Resvarde>(); row.TYP == type && row.GROUP == group)
                found.push_back(row);
        return found;
    }
    static double net(const Resvarde& row) { return double(row.INKOMST) + row.KOSTALLM + row.KOSTSKOG + row.KOSTAVV; }
    void change(const char* parcel, const char* number, const std::function<void(Avd&)>& work) {
        ASSERT_TRUE(LocateAvd({parcel, number}, plan()));
        Register reg; // past the checks and derived figures of a table
        ASSERT_EQ(reg.open(stands().path(), Avd::definition()), RegisterStatus::Ok);
        ASSERT_EQ(reg.goTo(stands().position()), RegisterStatus::Ok);
        QByteArray record = reg.record();
        work(*reinterpret_cast<Avd*>(record.data()));
        ASSERT_EQ(reg.update(record), RegisterStatus::Ok);
        reg.close();
        stands().refresh();
    }

    ManagementTemplate measures;
    ExchangeTemplate exchange;
    ValuationSettings settings;
    QStringList errors;
};
