#include "plan/stands/runs/Renumbering.h"
#include "plan/stands/runs/Omnumrering.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Files.h"
#include "platform/base/Lock.h"
#include "tests/plan/runs/Ekbacken.h"
#include "tests/plan/runs/SmallMap.h"

#include <QCheckBox>
#include <QComboBox>
#include <QPushButton>
#include <QScopeGuard>
#include <QSpinBox>
#include <QTableView>

// "1/5" a stand, "1/5.1" a part of it, "1/5:1" a layer of it; a place after "@", "w" for water.
static std::vector<NumberedStand> standsOf(const QString& text) {
    std::vector<NumberedStand> stands;
    for (const QString& word : text.split(' ')) {
        const QStringList place = word.section('@', 1).remove('w').split(',');
        const QString name = word.section('@', 0, 0);
        NumberedStand stand;
        stand.from.set(StandKey::SKIFTE, name.section('/', 0, 0));
        const QString number = name.section('/', 1).section(':', 0, 0);
        stand.from.set(StandKey::AVDNR, number.section('.', 0, 0))
            .set(StandKey::AVDDEL, number.contains('.') ? number.section('.', 1) : "0");
        stand.from.set(StandKey::AVDSKIKT, name.contains(':') ? name.section(':', 1) : "0");
        stand.to = stand.from;
        if (place.size() == 2)
            stand.x = place[0].toInt(), stand.y = place[1].toInt();
        stand.water = word.endsWith('w');
        stands.push_back(stand);
    }
    return stands;
}

TEST(NumberingTest, EveryMethodGivesItsNumbers) {
    const struct {
        NumberingChoice choice;
        const char *stands, *numbers;
    } cases[] = {
        {{.method = Numbering::StandPlus, .plus = 100}, "1/5 1/5:1 1/12 1/7A 1/8", "1/105 1/105 1/112 1/7A 1/8"},
        {{.method = Numbering::ParcelPlus, .plus = -1}, "3/5 3/5:1", "2/5 2/5"},
        {{.method = Numbering::FinalNumbers}, "1/5", "1/0"},
        {{.method = Numbering::Coordinate100}, "1/5@345,678 1/5:1 1/6", "1/600    300 1/600    300 1/99999009999900"},
        {{.method = Numbering::ParcelAndSquare},
         "1/1@1461234,6375678 1/2@1461239,6375699 1/3",
         "3746/5612 3746/5612.1 1/3"},
        // The first strip holds 590 and 510, eastwards; the next one goes back west.
        {{.method = Numbering::FromNorthWest, .stripWidth = 100},
         "1/1@300,590 1/2@100,510 1/3@200,450 1/4@250,420",
         "1/2 1/1 1/4 1/3"},
        // The northernmost stand lies on a border and still begins the first strip.
        {{.method = Numbering::FromNorthWest, .stripWidth = 100}, "1/1@300,600 1/2@100,510", "1/2 1/1"},
        // Parts and layers get their stand's number; no place and water come last.
        {{.method = Numbering::FromNorthEast, .stripWidth = 1000, .first = 10},
         "1/1@5,5w 1/2 1/3@1461000,6375100 1/3:3 1/3.1@1461900,6375100 1/4@1461500,6375100 2/4@1461400,6375100",
         "1/14 1/13 1/10 1/10 1/10.1 1/11 2/12"}};
    for (const auto& [choice, text, numbers] : cases) {
        std::vector<NumberedStand> stands = standsOf(text);
        numberStands(stands, choice);
        QStringList got;
        for (const NumberedStand& stand : stands) {
            got << stand.to.part(StandKey::SKIFTE) + '/' + stand.to.part(StandKey::AVDNR);
            if (stand.to.number(StandKey::AVDDEL))
                got.last() += '.' + stand.to.part(StandKey::AVDDEL);
        }
        EXPECT_EQ(got.join(' '), numbers) << text;
    }
}

class RenumberingTest : public Ekbacken {
protected:
    void TearDown() override {
        installStandMap(nullptr);
        Ekbacken::TearDown();
    }
    QString numbers() { return column("SKIFTE") + "|" + column("AVDNR"); }
    QStringList mapParcels() { // of its areas, in the file's order
        QStringList parcels;
        for (const MapKeys::Area& area : MapKeys::areas(plan().project()))
            parcels << area.key.part(StandKey::SKIFTE);
        return parcels;
    }
    qint64 rowsOf(Table& table, const StandKey& key) {
        qint64 rows = 0;
        for (RegisterWalk walk(table); walk.next();)
            rows += StandKey::ofRecord(walk.record()) == key;
        return rows;
    }
};

TEST_F(RenumberingTest, HistoryTextsParcelNamesAndMapFollowTheirStands) {
    RegisterWalk history(plan().TableHIS);
    ASSERT_TRUE(history.next());
    const StandKey old = StandKey::ofRecord(history.record());
    const qint64 rows = rowsOf(plan().TableHIS, old);
    ASSERT_TRUE(FindHelaNyckel(old.text(), plan()));
    ASSERT_TRUE(SparaFritext(0, "Tjäderlek", plan()));
    const QString parcelName = LasFritext(1, plan());
    ASSERT_NE(parcelName, "");
    const QStringList parcelsOnMap = mapParcels();
    ASSERT_TRUE(parcelsOnMap.contains("1"));

    SkapaNummer(plan(), {.method = Numbering::ParcelPlus, .plus = 10}, false);
    ASSERT_TRUE(Omnumrera(plan(), 0, true)) << says.last().toStdString();

    const StandKey now = old.with(StandKey::SKIFTE, QString::number(old.number(StandKey::SKIFTE) + 10));
    EXPECT_EQ(rowsOf(plan().TableHIS, now), rows);
    EXPECT_EQ(rowsOf(plan().TableHIS, old), 0);
    EXPECT_FALSE(FindHelaNyckel(old.text(), plan()));
    ASSERT_TRUE(FindHelaNyckel(now.text(), plan()));
    EXPECT_EQ(LasFritext(0, plan()), "Tjäderlek");
    EXPECT_EQ(LasFritext(1, plan()), parcelName);
    QStringList moved;
    for (const QString& parcel : parcelsOnMap)
        moved << QString::number(parcel.toInt() + 10);
    EXPECT_EQ(mapParcels(), moved); // also without any map window
    EXPECT_EQ(KartbestandUtanRegister(true, plan()), QStringList());
    EXPECT_EQ(says.said(), QStringList());
    EXPECT_TRUE(QFile::exists(file("AVD.DEL"))); // the stands as they were
    EXPECT_FALSE(QFile::exists(file("AVD.TMP")));
}

TEST_F(RenumberingTest, NothingChangesWhenTwoStandsWouldShareANumberOrTheMapCannotFollow) {
    const QString before = numbers();
    const auto history = Files::readAll(file("HISTORIK.btr"));
    SkapaNummer(plan(), {.method = Numbering::FinalNumbers}, false); // all are to get the number 0
    EXPECT_FALSE(Omnumrera(plan(), 0, false));
    EXPECT_TRUE(says.last().contains("Bestånd nummer 2[40] i ordningen")) << says.last().toStdString();
    EXPECT_EQ(numbers(), before);

    SkapaNummer(plan(), {.method = Numbering::StandPlus, .plus = 1}, false);
    ASSERT_TRUE(Files::writeAll(file("Ekba0101.$AR"), "Kalle\r\nkontoret\r\n17\r\n"));
    EXPECT_FALSE(Omnumrera(plan(), 2, true));
    EXPECT_TRUE(says.last().contains("Ekba0101.KAR är öppet hos Kalle på datorn kontoret"))
        << says.last().toStdString();
    EXPECT_EQ(numbers(), before);
    EXPECT_TRUE(Files::readAll(file("HISTORIK.btr")) == history);
    EXPECT_EQ(property().AVTTYP, 0);
    EXPECT_TRUE(stands().isOpen());
    EXPECT_FALSE(QFile::exists(file("AVD.DEL")));
}

TEST_F(RenumberingTest, LayersFollowAStandWhoseNumberIsTyped) {
    ASSERT_EQ(column("AVDNR").split(' ').count("19"), 2); // with its seed trees
    inWindow([](QDialog& window) {
        window.findChild<QCheckBox*>("cbAndraKartan")->setChecked(false);
        window.findChild<QPushButton*>("btnSkapa")->click();
        auto* grid = window.findChild<QTableView*>("DBGridOmnr");
        QAbstractItemModel& rows = *grid->model();
        int row = 0;
        while (row < rows.rowCount() && rows.index(row, 1).data().toString().trimmed() != "19")
            ++row;
        grid->setCurrentIndex(rows.index(row, 5));
        EXPECT_TRUE(rows.setData(rows.index(row, 5), "119"));
        window.findChild<QPushButton*>("btnVerkstall")->click();
        EXPECT_FALSE(window.isVisible());
    });
    VisaOmnumrering();
    EXPECT_EQ(column("AVDNR").split(' ').count("119"), 2) << column("AVDNR").toStdString();
}

TEST_F(RenumberingTest, OneRenumbersAtATime) {
    Files::Lock colleague;
    ASSERT_EQ(colleague.take(file("NUMMER.LCK")), Files::Lock::State::Taken);
    inWindow([&](QDialog& window) {
        auto* make = window.findChild<QPushButton*>("btnSkapa");
        auto* go = window.findChild<QPushButton*>("btnVerkstall");
        make->click();
        EXPECT_TRUE(says.last().endsWith("håller på att numrera om fastigheten.")) << says.last().toStdString();
        EXPECT_FALSE(go->isEnabled());
        colleague.release();
        make->click();
        EXPECT_TRUE(go->isEnabled());
    });
    VisaOmnumrering();
    EXPECT_FALSE(QFile::exists(file("NUMMER.LCK")));
}

TEST_F(RenumberingTest, TheWindowChecksTheMapFirst) {
    ASSERT_TRUE(QFile::rename(file("Ekba0000"), file("gone")));
    inWindow([](QDialog& window) { // without a map
        EXPECT_EQ(window.findChild<QComboBox*>("cbOmnr")->count(), 7);
        EXPECT_FALSE(window.findChild<QCheckBox*>("cbAndraKartan")->isEnabled());
        EXPECT_FALSE(window.findChild<QPushButton*>("btnKarta")->isVisible());
    });
    VisaOmnumrering();

    auto map = std::make_unique<SmallMap>();
    stands().first();
    const StandKey known(HelaNyckel(plan())), unknown = known.with(StandKey::AVDNR, u"999");
    map->areas = {{known.text(), 1, 1, 106}, {unknown.text(), 1, 1, 106}, {unknown.text(), 1, 2, 106}};
    installStandMap(std::move(map));
    EXPECT_EQ(KartbestandUtanRegister(true, plan()), QStringList{unknown.text()});
    const QString before = numbers();
    inWindow([&](QDialog& window) {
        auto* go = window.findChild<QPushButton*>("btnVerkstall");
        window.findChild<QComboBox*>("cbOmnr")->setCurrentIndex(7);
        window.findChild<QSpinBox*>("edRutStl")->setValue(0);
        window.findChild<QPushButton*>("btnSkapa")->click();
        EXPECT_EQ(says.last(), "Error: För liten stråkbredd!");
        EXPECT_FALSE(go->isEnabled());
        window.findChild<QSpinBox*>("edRutStl")->setValue(500);
        says.clear();
        window.findChild<QPushButton*>("btnSkapa")->click();
        EXPECT_EQ(says.said(), QStringList());
        for (const bool all : {false, true}) { // without coordinates
            stands().last();
            for (bool more = true; more; more = all && stands().previous()) {
                stands().edit();
                stands().editRow<Avd>().KOORDX1 = stands().editRow<Avd>().KOORDY1 = 0;
                stands().post();
            }
            window.findChild<QPushButton*>("btnSkapa")->click();
            EXPECT_TRUE(says.last().contains(all ? "Inget bestånd har" : "1 av 36")) << says.last().toStdString();
            EXPECT_TRUE(says.last().contains("Koordinatsätt bestånd"));
        }
        go->click();
        EXPECT_EQ(says.last(), "Ask: Gå vidare i alla fall?");
        EXPECT_TRUE(window.isVisible()); // the safe answer is no
        EXPECT_EQ(numbers(), before);
        says.answer(Answer::Yes);
        go->click();
        EXPECT_FALSE(window.isVisible());
    });
    VisaOmnumrering();
    EXPECT_NE(numbers(), before);
    const auto missing = Files::readAll(file("ejireg.lst"));
    ASSERT_TRUE(missing);
    EXPECT_TRUE(missing->startsWith(
        "1 best\xe5nd fanns inte i best\xe5ndsregistret (\"ejireg.lst\")\r\n1 999.0Blad 1:1, symb: 106"));
}
