// Controls, grid and navigator over a real register.
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/registers/Table.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/TableGrid.h"
#include "platform/widgets/TableNavigator.h"
#include "tests/support/Hands.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>
#include <QVBoxLayout>
#include <gtest/gtest.h>

namespace {

const RecordDefinition& stands() {
    static const RecordDefinition definition = [] {
        RecordDefinition d;
        d.name = QStringLiteral("STAND");
        int at = 0;
        const auto add = [&](const char* name, FieldType type, int size, const char* label, int decimals = 0) {
            d.fields.push_back({.name = QString::fromLatin1(name),
                                .type = type,
                                .offset = at,
                                .size = size,
                                .longest = 0,
                                .rightAdjusted = false,
                                .decimals = decimals,
                                .width = 8,
                                .label = QString::fromUtf8(label)});
            at += size;
        };
        add("NR", FieldType::Integer, 4, "Bestånd");
        add("NAMN", FieldType::String, 12, "Namn");
        add("ALDER", FieldType::Smallint, 2, "Ålder");
        add("AREAL", FieldType::Float, 4, "Areal", 1);
        add("VEGTYP", FieldType::Smallint, 2, "Vegetation");
        add("SKYDD", FieldType::Boolean, 1, "Skyddat");
        add("DATUM", FieldType::Date, 4, "Datum");
        add("ANM", FieldType::Memo, 200, "Anmärkning");
        d.length = at;
        d.keys.push_back({QStringLiteral("NR"), {{0, false}}, false});
        return d;
    }();
    return definition;
}

struct Data : testing::Test {
    QTemporaryDir folder;
    Table table{stands()};
    ScriptedMessages said;
    void fill(int rows) {
        const QString path = folder.filePath(QStringLiteral("stand.btr"));
        ASSERT_EQ(Register::create(path, stands()), RegisterStatus::Ok);
        table.open(path);
        RegisterTransaction all(table.cursor());
        QByteArray record = stands().emptyRecord();
        for (int row = 1; row <= rows; ++row) {
            stands().fields[0].setNumber(record, row);
            stands().fields[1].setText(record, QStringLiteral("Namn %1").arg(rows - row));
            stands().fields[2].setNumber(record, row * 7 % 120);
            stands().fields[3].setNumber(record, row / 4.0);
            stands().fields[4].setNumber(record, row % 3);
            ASSERT_EQ(table.cursor().insert(record), RegisterStatus::Ok);
        }
        ASSERT_EQ(all.commit(), RegisterStatus::Ok);
        table.refresh();
        table.first();
    }
};

struct Form : QWidget {
    QVBoxLayout* column = new QVBoxLayout(this);
    template <class Control> Control* add(const char* field, Control* control = new Control) {
        control->setProperty("field", QString::fromLatin1(field));
        control->setObjectName(QString::fromLatin1(field));
        column->addWidget(control);
        return control;
    }
    QLineEdit *name = add<QLineEdit>("NAMN"), *age = add<QLineEdit>("ALDER"), *area = add<QLineEdit>("AREAL"),
              *date = add<QLineEdit>("DATUM");
    QComboBox* vegetation = add<QComboBox>("VEGTYP");
    QCheckBox* safe = add<QCheckBox>("SKYDD");
    QPlainTextEdit* memo = add<QPlainTextEdit>("ANM");
    QLabel *shown = add<QLabel>("AREAL"), *label = new QLabel;
    FormBinder binder{this};
    explicit Form(Table* table) {
        setProperty("table", QStringLiteral("STAND"));
        label->setProperty("fieldLabel", QStringLiteral("ALDER"));
        column->addWidget(label);
        binder.setTable(QStringLiteral("STAND"), table);
        binder.setChoices(vegetation,
                          choicesByPosition({QString(), QStringLiteral("Lingontyp"), QStringLiteral("Blåbärstyp")}));
        show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
        name->setFocus();
    }
};

} // namespace

TEST_F(Data, FieldsShowTheRecordAndWhatIsTypedGoesIntoIt) {
    fill(5);
    Form form(&table);
    EXPECT_EQ(form.name->text(), "Namn 4");
    EXPECT_EQ(form.label->text(), QStringLiteral("Ålder"));
    EXPECT_EQ(form.vegetation->currentText(), "Lingontyp");
    table.next();
    EXPECT_EQ(form.shown->text(), "0,5");
    EXPECT_EQ(form.vegetation->currentText(), QStringLiteral("Blåbärstyp"));

    form.area->setFocus();
    EXPECT_EQ(table.state(), Table::State::Browse);
    form.area->selectAll();
    Hands::type(form.area, QStringLiteral("12.25"));
    EXPECT_EQ(table.state(), Table::State::Edit);
    EXPECT_EQ(form.shown->text(), "0,5"); // not before the field is left
    form.date->setFocus();
    EXPECT_EQ(table.field(u"AREAL").asFloat(), 12.25);
    EXPECT_EQ(form.shown->text(), "12,3");
    Hands::type(form.date, QStringLiteral("20240229"));
    form.safe->click();
    form.memo->insertPlainText(QStringLiteral("å\nö")); // still being typed when the record is left
    table.next();
    table.previous();
    EXPECT_EQ(table.field(u"DATUM").value().toDate(), QDate(2024, 2, 29));
    EXPECT_TRUE(table.field(u"SKYDD").asBoolean());
    EXPECT_EQ(table.field(u"ANM").asText().remove(u'\r'), QStringLiteral("å\nö"));
    EXPECT_EQ(form.date->text(), "2024-02-29");

    // A click before a number marks it, the next one does not; behind a digit, and in a text, it puts the cursor there.
    QTest::mouseClick(form.age, Qt::LeftButton, {}, QPoint(5, form.age->height() / 2));
    Hands::type(QStringLiteral("45"));
    EXPECT_EQ(form.age->text(), "45");
    QTest::mouseClick(form.age, Qt::LeftButton, {}, QPoint(5, form.age->height() / 2));
    EXPECT_FALSE(form.age->hasSelectedText());
    QTest::mouseClick(form.name, Qt::LeftButton, {}, QPoint(5, form.name->height() / 2));
    EXPECT_FALSE(form.name->hasSelectedText());
    QTest::mouseClick(form.age, Qt::LeftButton, {}, QPoint(form.age->width() - 5, form.age->height() / 2));
    EXPECT_FALSE(form.age->hasSelectedText());
}

TEST_F(Data, EscapeTakesTypingBackAndARefusedValueStaysInItsBox) {
    fill(3);
    table.field(u"ALDER").setRange(0, 400);
    Form form(&table);
    form.age->setFocus();
    form.age->selectAll();
    Hands::type(form.age, QStringLiteral("999"));
    Hands::press(form.age, Qt::Key_Escape);
    EXPECT_EQ(form.age->text(), "7");
    EXPECT_EQ(table.state(), Table::State::Browse);

    Hands::type(form.age, QStringLiteral("999"));
    form.name->setFocus();
    EXPECT_TRUE(form.age->hasFocus());
    EXPECT_EQ(form.age->text(), "999");
    EXPECT_TRUE(said.last().startsWith(QStringLiteral("Error: "))) << said.last().toStdString();
    // Nor does the record go without it.
    EXPECT_THROW(table.next(), std::exception);
    EXPECT_EQ(table.field(u"NR").asInteger(), 1);
    EXPECT_EQ(form.age->text(), "999");
    form.age->selectAll();
    Hands::type(form.age, QStringLiteral("99"));
    table.next();
    table.previous();
    EXPECT_EQ(table.field(u"ALDER").asInteger(), 99);
}

TEST_F(Data, APickListStoresItsCodesAlsoFromTypedBeginnings) {
    fill(3);
    Form form(&table);
    form.vegetation->setCurrentIndex(0);
    Q_EMIT form.vegetation->activated(0);
    EXPECT_EQ(table.field(u"VEGTYP").asInteger(), 0);
    table.cancel();
    EXPECT_EQ(form.vegetation->currentText(), "Lingontyp");

    const Choices list{{QString(), 0, {}}, {QStringLiteral("Gallring"), 11, {}}, {QStringLiteral("Röjning"), 5, {}}};
    const std::pair<const char*, QVariant> cases[] = {{"", 0},    {"gallring", 11}, {"rö", 5},         {"röxx", 5},
                                                      {"11", 11}, {"77", 77},       {"zz", QVariant()}};
    for (const auto& [typed, code] : cases)
        EXPECT_EQ(codeOfText(list, QString::fromUtf8(typed), true), code) << typed;
    EXPECT_EQ(codeOfText(list, QStringLiteral("rö")), 5);
    EXPECT_FALSE(codeOfText(list, QStringLiteral("röxx")).isValid()); // where only a beginning counts

    auto* typed = new QComboBox;
    typed->setEditable(true);
    form.column->addWidget(typed);
    form.binder.bind(typed, QStringLiteral("STAND"), QStringLiteral("VEGTYP"));
    form.binder.setChoices(typed, list);
    typed->show();
    typed->setFocus();
    typed->lineEdit()->selectAll();
    Hands::type(typed->lineEdit(), QStringLiteral("ga"));
    form.name->setFocus();
    EXPECT_EQ(table.field(u"VEGTYP").asInteger(), 11);
    EXPECT_EQ(typed->currentText(), "Gallring");
}

TEST_F(Data, ALookupFollowsItsRegister) {
    fill(3);
    Table codes(stands());
    const QString path = folder.filePath(QStringLiteral("codes.btr"));
    ASSERT_EQ(Register::create(path, stands()), RegisterStatus::Ok);
    codes.open(path);
    const auto add = [&](int code, const QString& text) {
        codes.insert();
        codes.field(u"NR").setInteger(code);
        codes.field(u"NAMN").setText(text);
        codes.post();
    };
    add(1, QStringLiteral("Ett"));
    Form form(&table);
    form.binder.setLookup(form.vegetation, &codes, QStringLiteral("NR"), QStringLiteral("NAMN"),
                          QStringLiteral("AREAL"));
    EXPECT_EQ(form.vegetation->currentText(), "Ett");
    table.next();
    EXPECT_EQ(form.vegetation->currentIndex(), -1); // code 2 has no line
    add(2, QStringLiteral("Två"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return form.vegetation->currentText() == QStringLiteral("Två"); }));
}

TEST_F(Data, AFormOutlivesItsBinderAndItsTable) {
    fill(3);
    Form form(&table);
    auto* second = new FormBinder(&form);
    auto* other = new Table(stands());
    second->setTable(QStringLiteral("STAND"), other);
    delete other;
    delete second;
    form.age->setFocus();
    EXPECT_TRUE(form.age->hasFocus());
    EXPECT_EQ(form.age->text(), "7");
}

TEST_F(Data, RadioButtonsStandForTheirPlaceOrValue) {
    fill(3);
    Form form(&table);
    auto* group = new QGroupBox;
    auto* inner = new QVBoxLayout(group);
    auto *none = new QRadioButton, *some = new QRadioButton, *much = new QRadioButton;
    much->setProperty("value", 40);
    for (QRadioButton* button : {none, some, much})
        inner->addWidget(button);
    form.column->addWidget(group);
    form.binder.bind(group, QStringLiteral("STAND"), QStringLiteral("ALDER"));
    EXPECT_FALSE(none->isChecked() || some->isChecked() || much->isChecked()); // age 7
    much->click();
    EXPECT_EQ(table.field(u"ALDER").asInteger(), 40);
    table.cancel();
    EXPECT_FALSE(much->isChecked());
}

TEST_F(Data, TheNavigatorMovesStoresAndAsksBeforeItDeletes) {
    fill(3);
    TableNavigator navigator;
    navigator.setTable(&table);
    using Button = TableNavigator::Button;
    EXPECT_FALSE(navigator.button(Button::Post)->isEnabled());
    navigator.button(Button::Last)->click();
    EXPECT_EQ(table.field(u"NR").asInteger(), 3);
    table.edit();
    table.field(u"ALDER").setInteger(11);
    EXPECT_TRUE(navigator.button(Button::Post)->isEnabled());
    navigator.button(Button::Cancel)->click();
    EXPECT_EQ(table.field(u"ALDER").asInteger(), 21);
    navigator.button(Button::Delete)->click(); // the safe answer
    EXPECT_EQ(table.recordCount(), 3);
    said.answer(Answer::Yes);
    navigator.button(Button::Delete)->click();
    EXPECT_EQ(table.recordCount(), 2);
    EXPECT_EQ(table.field(u"NR").asInteger(), 2);
}

// --- the grid --------------------------------------------------------------------------------------------------------

namespace {
QString cell(const TableGrid& grid, int row, const QString& field) {
    return grid.model()->index(row, grid.columnOf(field)).data().toString();
}
} // namespace

TEST_F(Data, TheMarkedRowIsTheRecordAlsoWhenSortedByATitle) {
    fill(10000);
    TableGrid grid;
    grid.resize(500, 300);
    grid.setTable(&table);
    grid.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
    EXPECT_EQ(grid.model()->rowCount(), 10000);
    table.last();
    EXPECT_EQ(grid.currentIndex().row(), 9999);
    grid.setCurrentIndex(grid.model()->index(17, 0));
    EXPECT_EQ(table.field(u"NR").asInteger(), 18);

    grid.sortBy(QStringLiteral("NAMN"));
    EXPECT_EQ(cell(grid, 0, QStringLiteral("NAMN")), "Namn 0");
    EXPECT_EQ(table.field(u"NR").asInteger(), 18); // the record stays, its row moves
    EXPECT_EQ(cell(grid, grid.currentIndex().row(), QStringLiteral("NR")), "18");
    grid.sortBy(QStringLiteral("ALDER"), Qt::DescendingOrder);
    EXPECT_EQ(cell(grid, 0, QStringLiteral("ALDER")), "119");
    grid.sortBy({});
    EXPECT_EQ(cell(grid, 0, QStringLiteral("NR")), "1");

    table.insert();
    EXPECT_EQ(grid.model()->rowCount(), 10001);
    table.cancel();
    EXPECT_EQ(grid.model()->rowCount(), 10000);
}

TEST_F(Data, ARowsNameStaysInSightWhileItsFieldsAreScrolled) {
    fill(5);
    TableGrid grid;
    grid.setTable(&table);
    grid.keepInSight([](const Field& field) { return field.name() == QLatin1String("NAMN"); });
    for (int column = 0; column < grid.model()->columnCount(); ++column)
        grid.setColumnWidth(column, 100);
    grid.resize(330, 200);
    grid.show();
    const auto* names = grid.findChild<QTableView*>();
    EXPECT_FALSE(names->isVisible());
    const int last = grid.model()->columnCount() - 1, name = grid.columnOf(QStringLiteral("NAMN"));
    grid.setCurrentIndex(grid.model()->index(2, last));
    ASSERT_TRUE(names->isVisible());
    EXPECT_EQ(names->width(), 100);
    EXPECT_EQ(names->columnAt(50), name);
    EXPECT_EQ(names->currentIndex().row(), 2);
    // Whoever steps back sees each field beside the name, not under it.
    for (int column = last; column > name; --column) {
        grid.setCurrentIndex(grid.model()->index(2, column));
        EXPECT_GE(grid.columnViewportPosition(column), names->isVisible() ? 100 : 0) << column;
    }
}

TEST_F(Data, CellsAreEditedByTheirRules) {
    fill(5);
    table.field(u"ALDER").setRange(0, 400);
    TableGrid grid;
    grid.setTable(&table);
    grid.setEditable(true);
    grid.canEdit = [](const Field& field, QByteArrayView) { return field.name() != QLatin1String("NR"); };
    grid.cellColor = [](const Field& field, QByteArrayView record) {
        return field.name() == QLatin1String("ALDER") && field.value(record).toInt() > 10 ? QColor(Qt::red) : QColor();
    };
    grid.show();
    QAbstractItemModel* model = grid.model();
    const auto at = [&](int row, const char* field) {
        return model->index(row, grid.columnOf(QString::fromLatin1(field)));
    };
    EXPECT_FALSE(at(0, "NR").flags() & Qt::ItemIsEditable);
    EXPECT_FALSE(at(0, "ALDER").data(Qt::BackgroundRole).isValid());
    EXPECT_EQ(at(1, "ALDER").data(Qt::BackgroundRole).value<QColor>(), QColor(Qt::red));
    EXPECT_TRUE(model->setData(at(2, "AREAL"), QStringLiteral("3,5")));
    EXPECT_EQ(table.field(u"NR").asInteger(), 3);
    EXPECT_TRUE(table.isEditing());
    EXPECT_TRUE(model->setData(at(3, "SKYDD"), Qt::Checked, Qt::CheckStateRole)); // posts row 3
    EXPECT_EQ(at(2, "AREAL").data().toString(), "3,5");

    // What is being typed is stored with the rest.
    grid.setCurrentIndex(at(0, "AREAL"));
    grid.edit(at(0, "AREAL"));
    Hands::type(grid.viewport()->findChild<QLineEdit*>(), "7,5");
    table.post();
    EXPECT_EQ(at(0, "AREAL").data().toString(), "7,5");
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

    // A refused text stays in its cell, with a message.
    grid.setCurrentIndex(at(1, "ALDER"));
    grid.edit(at(1, "ALDER"));
    const QPointer<QLineEdit> editor = grid.viewport()->findChild<QLineEdit*>();
    ASSERT_TRUE(editor);
    editor->setText(QStringLiteral("999"));
    Hands::press(editor, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !editor && grid.viewport()->findChild<QLineEdit*>(); }));
    EXPECT_TRUE(said.last().startsWith(QStringLiteral("Error: ")));
    EXPECT_EQ(grid.viewport()->findChild<QLineEdit*>()->text(), "999");
    Hands::press(grid.viewport()->findChild<QLineEdit*>(), Qt::Key_Escape);

    EXPECT_FALSE(model->setData(at(1, "ALDER"), QStringLiteral("12,5"))); // years are whole
    EXPECT_TRUE(model->setData(at(1, "ALDER"), QStringLiteral("12,0")));
    EXPECT_EQ(table.field(u"ALDER").asInteger(), 12);

    // A choice is sought in its open list: the first letter is none.
    grid.setChoices("AREAL", {"10", "100", "120"});
    grid.setCurrentIndex(at(0, "AREAL"));
    grid.edit(at(0, "AREAL"));
    ASSERT_TRUE(grid.viewport()->findChild<QComboBox*>());
    Hands::type("12");
    Hands::press(Qt::Key_Return);
    EXPECT_EQ(table.field(u"AREAL").asInteger(), 120);
}

TEST_F(Data, ColumnsAndWidthsComeBack) {
    fill(5);
    const auto shown = [&](auto work) {
        QWidget form;
        form.setObjectName(QStringLiteral("FormRutnat"));
        auto* column = new QVBoxLayout(&form);
        auto* grid = new TableGrid;
        grid->setObjectName(QStringLiteral("DBGrid1"));
        column->addWidget(grid);
        grid->setTable(&table);
        form.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&form));
        work(*grid);
        form.hide();
    };
    shown([](TableGrid& grid) {
        EXPECT_EQ(grid.columns().size(), 8);
        grid.setColumns({QStringLiteral("ALDER"), QStringLiteral("NAMN")});
        grid.setColumnWidth(1, 233);
    });
    shown([](TableGrid& grid) {
        EXPECT_EQ(grid.columns(), QStringList({QStringLiteral("ALDER"), QStringLiteral("NAMN")}));
        EXPECT_EQ(grid.columnWidth(1), 233);
    });
}
