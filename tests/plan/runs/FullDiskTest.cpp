#include "plan/data/property/Calculation.h"
#include "plan/stands/runs/PriorityChange.h"
#include "plan/stands/runs/Projection.h"
#include "plan/stands/runs/Renumbering.h"

#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "tests/plan/runs/Ekbacken.h"
#include "tests/support/FullDisk.h"

using FullDiskTest = Ekbacken;

// Each of the runs writes something, finds no room, and takes it back.
TEST_F(FullDiskTest, NoRunLeavesHalfAProperty) {
    {
        LongRun run("Beräkning");
        ASSERT_TRUE(BeraknaFastighet(plan(), false, run).complete);
    }
    SkapaNummer(plan(), {.method = Numbering::StandPlus, .plus = 1}, false);
    const auto registers = [&] {
        QMap<QString, QByteArray> contents;
        for (const QString& name : QDir(home->filePath("Ekbacken")).entryList({"*.btr", "*.TMP", "*.OLD", "*.DEL"}))
            contents[name] = Files::readAll(file(name)).value_or("unreadable");
        return contents;
    };
    const auto before = registers();
    const std::pair<const char*, std::function<bool(LongRun&)>> runs[] = {
        {"calculation", [&](LongRun& run) { return BeraknaFastighet(plan(), false, run).complete; }},
        {"projection", [&](LongRun& run) { return SkrivFramFastighet(plan(), 5, true, run); }},
        {"priorities", [&](LongRun& run) { return BytPrioriteter(plan(), PriorityTable(false), run); }},
        {"renumbering", [&](LongRun&) { return Omnumrera(plan(), 0, false); }}};
    for (const auto& [name, work] : runs)
        for (const rlim_t room : {256, 30000}) { // none at all, and enough for a part
            bool done = false;
            try {
                LongRun run(name);
                const FullDisk full(room);
                done = work(run);
            } catch (const RegisterError&) {
            }
            EXPECT_FALSE(done) << name << " " << room;
            EXPECT_TRUE(registers() == before) << name << " " << room;
            EXPECT_EQ(stands().recordCount(), 40) << name;
        }
}
