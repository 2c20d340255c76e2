// Four stands: number, area, age, main tree, cutting class.
//     1   3,2 ha   20 years  Tall   R1
//     2   5,5 ha   50 years  Gran   G1
//     3   7,0 ha  100 years  Gran   S1
//     12  9,0 ha   30 years  none   none, Natura 2000
#pragma once

#include "plan/data/property/Stands.h"
#include "plan/stands/selection/ApplySelection.h"
#include "tests/plan/property/PropertyFixture.h"

class SelectionTest : public PropertyTest {
protected:
    void SetUp() override {
        PropertyTest::SetUp();
        struct Row {
            const char* number;
            float area;
            int age, tree;
            const char* cuttingClass;
        };
        for (const Row& row : {Row{"1", 3.2f, 20, 1, "R1"}, Row{"2", 5.5f, 50, 2, "G1"}, Row{"3", 7, 100, 2, "S1"},
                               Row{"12", 9, 30, 0, ""}}) {
            ASSERT_TRUE(InfogaAvd({"1", row.number}, plan()));
            stands().edit();
            Avd& stand = stands().editRow<Avd>();
            stand.AREAL = row.area;
            stand.ALDER = qint16(row.age);
            stand.MAINTREE = qint16(row.tree);
            stand.HKL.set(QString::fromLatin1(row.cuttingClass));
            stand.Natura2000 = row.tree == 0;
            stands().post();
        }
        ASSERT_TRUE(RaderaBestand({keyOf({"0", "1"}, plan()).text()}, plan())); // the one of a new property
    }
    QString shown() { // numbers of the stands that the register shows
        QStringList numbers;
        for (const StandKey& key : shownStands(plan()))
            numbers << key.part(StandKey::AVDNR);
        return numbers.join(' ');
    }
    QString chosen(const QString& text, const QStringList& marked = {}) {
        SelectionFault fault;
        const auto selection = Selection::TolkaUrval(text, marked, plan(), &fault);
        if (!selection)
            return "! " + fault.text;
        QStringList numbers;
        RegisterWalk walk(stands());
        while (walk.next())
            if (selection->ExekveraUrval(walk.record()))
                numbers << StandKey::ofRecord(walk.record()).part(StandKey::AVDNR);
        return numbers.join(' ');
    }
    void setAge(const QString& number, int age) {
        ASSERT_TRUE(LocateAvd({"1", number}, plan()));
        stands().edit();
        stands().field(u"ALDER").setInteger(age);
        stands().post();
    }
};
