#include "SmallRegister.h"
#include "platform/registers/Dictionary.h"
#include "platform/registers/RegisterWalk.h"
#include <QDir>

class TableOfTrees : public SmallRegister {
protected:
    void SetUp() override {
        SmallRegister::SetUp();
        add(tree("1", 1, "Tall", 3.2, {2024, 5, 1}, true));
        add(tree("2", 2, "Gran", 10));
        add(tree("3", 1, "Grå al", 0.5));
        add(tree("4", 3, "Ek", 7, {2020, 1, 1}));
        table.open(path);
    }
    QString all() {
        QString rows;
        for (table.first(); !table.eof(); table.next())
            rows += table.field(u"NR").displayText();
        return rows;
    }
    Table table{treeDefinition()};
};

TEST_F(TableOfTrees, MovesPostWhatIsBeingEdited) {
    table.edit();
    table.field(u"namn").setText(u"Contorta"); // names in any case
    table.next();
    EXPECT_EQ(table.state(), Table::State::Browse);
    EXPECT_EQ(table.field(u"NAMN").asText(), "Gran");
    table.previous();
    EXPECT_EQ(table.field(u"NAMN").asText(), "Contorta");

    table.edit();
    table.field(u"KOD").setInteger(9);
    table.cancel();
    EXPECT_EQ(table.field(u"KOD").asInteger(), 1);
    EXPECT_THROW(table.field(u"KOD").setInteger(9), RegisterError);

    // An untouched new record leaves no trace, a touched one is stored by the move.
    table.insert();
    table.last();
    EXPECT_EQ(table.recordCount(), 4);
    table.insert();
    table.field(u"NR").setText(u"0");
    table.last();
    EXPECT_EQ(table.recordCount(), 5);
    EXPECT_EQ(all(), "01234");
}

TEST_F(TableOfTrees, ARefusedPostKeepsTheEdit) {
    table.edit();
    table.field(u"NR").setText(u"2");
    try {
        table.next();
        FAIL() << "a second record with the key 2";
    } catch (const RegisterError& error) {
        EXPECT_EQ(error.status(), RegisterStatus::DuplicateKey);
        EXPECT_TRUE(error.text().contains("trad.btr")) << error.what();
    }
    EXPECT_EQ(table.state(), Table::State::Edit);
    EXPECT_EQ(table.field(u"NR").editText(), "2");

    table.onBeforePost = [] { throw std::runtime_error("no"); };
    table.field(u"NR").setText(u"8");
    EXPECT_THROW(table.post(), std::runtime_error);
    table.onBeforePost = nullptr;
    table.cancel();
    EXPECT_EQ(all(), "1234");

    // Changed by somebody else while it was edited.
    table.first();
    table.edit();
    table.field(u"KOD").setInteger(5);
    ASSERT_EQ(reg.equal(0, {"1"}), RegisterStatus::Ok);
    ASSERT_EQ(reg.update(tree("1", 6)), RegisterStatus::Ok);
    EXPECT_THROW(table.post(), RegisterError);
    EXPECT_FALSE(table.catchUp()); // not while it is written in
    table.onConflict = [](bool gone) { return !gone; };
    table.next(); // theirs is taken, and the move goes on
    EXPECT_EQ(table.field(u"NR").asText().trimmed(), "2");
    table.previous();
    EXPECT_EQ(table.field(u"KOD").asInteger(), 6);

    // In another field than the one that is written: both stay.
    table.edit();
    table.field(u"NAMN").setText(u"Lärk");
    ASSERT_EQ(reg.update(tree("1", 8)), RegisterStatus::Ok);
    table.post();
    EXPECT_EQ(table.field(u"KOD").asInteger(), 8);
    EXPECT_EQ(table.field(u"NAMN").asText(), "Lärk");
    EXPECT_FALSE(table.catchUp()); // what one has written oneself is no news

    ASSERT_EQ(reg.equal(0, {"1"}), RegisterStatus::Ok);
    ASSERT_EQ(reg.update(tree("1", 7)), RegisterStatus::Ok);
    EXPECT_TRUE(table.catchUp());
    EXPECT_EQ(table.field(u"KOD").asInteger(), 7);
    EXPECT_FALSE(table.catchUp());
}

TEST_F(TableOfTrees, LookingOnNeitherMovesNorPosts) {
    table.next();
    table.edit();
    table.field(u"NAMN").setText(u"halvfärdigt");
    int records = 0;
    for (RegisterWalk walk(table); walk.next();)
        ++records;
    EXPECT_EQ(records, 4);
    EXPECT_EQ(table.lookup("KOD", 3, "NAMN"), "Ek");
    EXPECT_EQ(table.positions().size(), 4u);
    EXPECT_EQ(table.recordCount(), 4);
    EXPECT_EQ(table.state(), Table::State::Edit);
    table.cancel();
    EXPECT_EQ(table.field(u"NAMN").asText(), "Gran");
}

TEST_F(TableOfTrees, AFilterHidesRowsWhileItIsOn) {
    table.setFilter([](QByteArrayView r) { return treeDefinition().fields[1].integer(r) == 1; });
    EXPECT_EQ(all(), "1234");
    table.setFiltered(true);
    EXPECT_EQ(all(), "13");
    EXPECT_EQ(table.positions().size(), 2u);
    EXPECT_FALSE(table.locate("NR", "2")); // filtered away: no move
    EXPECT_EQ(table.field(u"NR").displayText(), "3");
    table.setFiltered(false);
    EXPECT_TRUE(table.locate("NR", "2"));

    int asked = 0;
    {
        Table other(treeDefinition());
        other.open(table.path());
        other.setFilter([&](QByteArrayView) { return ++asked > 0; });
        other.setFiltered(true);
        asked = 0;
    }
    EXPECT_EQ(asked, 0); // what a filter asks may be gone before its table
}

TEST_F(TableOfTrees, LocatesByKeyAndByAnyField) {
    EXPECT_TRUE(table.locate("NR", "4"));
    EXPECT_TRUE(table.locate("NAMN", "Gran"));
    EXPECT_EQ(table.field(u"NR").displayText(), "2");
    EXPECT_FALSE(table.locate("NAMN", "gran"));
    EXPECT_TRUE(table.locate({"NAMN"}, {"GRÅ"}, {true, true}));
    EXPECT_EQ(table.field(u"NR").displayText(), "3");
    EXPECT_TRUE(table.locate({"KOD", "AREAL"}, {1, 3.2}));
    EXPECT_EQ(table.field(u"NR").displayText(), "1");
}

TEST_F(TableOfTrees, DeletingGoesToTheNeighbour) {
    table.locate("NR", "2");
    const qint64 bookmark = table.position();
    table.remove();
    EXPECT_EQ(table.field(u"NR").displayText(), "3");
    EXPECT_FALSE(table.goTo(bookmark));
    EXPECT_EQ(table.field(u"NR").displayText(), "3");
    table.last();
    table.remove();
    EXPECT_EQ(table.field(u"NR").displayText(), "3");
    table.remove();
    table.remove();
    EXPECT_TRUE(table.isEmpty() && table.eof() && table.bof());
    EXPECT_EQ(table.field(u"NR").displayText(), "");
    EXPECT_EQ(table.field(u"AREAL").displayText(), "");
    EXPECT_EQ(table.record().size(), treeDefinition().length);
}

TEST_F(TableOfTrees, DetailsFollowTheirMaster) {
    Table detail(treeDefinition());
    detail.open(path);
    detail.setMaster(&table, {"KOD"}, {"KOD"}); // all trees of the master's kind
    const auto rows = [&] {
        QString all;
        for (detail.first(); !detail.eof(); detail.next())
            all += detail.field(u"NR").displayText();
        return all;
    };
    EXPECT_EQ(rows(), "13");
    table.disableControls(); // also on a silent walk
    table.next();
    EXPECT_EQ(rows(), "2");
    table.enableControls();
    detail.insert();
    EXPECT_EQ(detail.field(u"KOD").asInteger(), 2);
    detail.field(u"NR").setText(u"6");
    table.first(); // posts it
    EXPECT_EQ(rows(), "13");
    table.next();
    EXPECT_EQ(rows(), "26");
    EXPECT_EQ(detail.positions().size(), 2u);

    // A row that cannot be stored keeps the master where it is.
    detail.onBeforePost = [] { throw RegisterError(RegisterStatus::InvalidKey, "no"); };
    detail.edit();
    detail.field(u"NR").setText(u"7");
    EXPECT_THROW(table.first(), RegisterError);
    EXPECT_EQ(table.field(u"KOD").asInteger(), 2);
    EXPECT_TRUE(detail.isEditing());
    detail.cancel();
}

TEST_F(TableOfTrees, FieldsSpeakWithPeopleInTheirWay) {
    Field& areal = table.field(u"AREAL");
    EXPECT_EQ(areal.displayText(), "3,2");
    EXPECT_EQ(areal.editText(), "3,2");
    EXPECT_EQ(areal.asText(), "3.2");
    table.edit();
    areal.setEditText("4,25");
    EXPECT_EQ(areal.displayText(), "4,3");
    EXPECT_EQ(areal.editText(), "4,25");
    EXPECT_THROW(areal.setEditText("fyra"), RegisterError);
    EXPECT_EQ(areal.asFloat(), 4.25);

    Field& kod = table.field(u"KOD");
    kod.setRange(0, 10);
    EXPECT_THROW(kod.setEditText("11"), RegisterError);
    EXPECT_THROW(kod.setInteger(40000), RegisterError); // does not fit 16 bits
    const QStringList names{"", "Tall", "Gran"};
    kod.onGetText = [&](const Field& field, QByteArrayView record, bool) {
        return names.value(int(field.definition().integer(record)));
    };
    kod.onSetText = [&](Field& field, const QString& text) { field.setInteger(names.indexOf(text)); };
    kod.setEditText("Gran");
    EXPECT_EQ(kod.asInteger(), 2);
    EXPECT_EQ(kod.displayText(), "Gran");
}

TEST_F(TableOfTrees, ControlsHearOnceWhatHappenedWhileTheyWereDisabled) {
    int records = 0, rows = 0;
    const QObject listener; // goes before the table does
    QObject::connect(&table, &Table::recordChanged, &listener, [&] { ++records; });
    QObject::connect(&table, &Table::rowsChanged, &listener, [&] { ++rows; });
    {
        ControlsGuard outer(table);
        ControlsGuard inner(table);
        all();
        table.edit();
        table.field(u"KOD").setInteger(8);
        table.post();
    }
    EXPECT_EQ(records, 1);
    EXPECT_EQ(rows, 1);
}

TEST_F(SmallRegister, DictionariesAreSharedAndMoveWithTheirFolder) {
    const QString home = folder.filePath("hem"), inside = home + "/helpreg/KVCUT.btr";
    Dictionary one(home + "/plan"), two(home + "/plan");
    EXPECT_EQ(one.file("FAST"), "");
    ASSERT_EQ(one.setFiles({{"KVCUT", inside}, {"Fast", "/annat/Ö/FAST2.btr"}}), RegisterStatus::Ok);
    EXPECT_EQ(two.file("fast"), "/annat/Ö/FAST2.btr");
    ASSERT_EQ(two.setFile("FAST", "/annat/nytt.btr"), RegisterStatus::Ok);
    EXPECT_EQ(one.file("FAST"), "/annat/nytt.btr");
    ASSERT_TRUE(QDir().rename(home, folder.filePath("flyttad")));
    EXPECT_EQ(Dictionary(folder.filePath("flyttad/plan")).file("KVCUT"), folder.filePath("flyttad/helpreg/KVCUT.btr"));
}
