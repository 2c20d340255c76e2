// What it costs to bring the next stand into a form of 250 bound fields and lay it out, beside reading the record
// alone. Painting is the window system's and not measured.
#include "common/records/Avd.h"
#include "platform/registers/Table.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormBinder.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QTemporaryDir>
#include <chrono>
#include <cstdio>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    Application app(argc, argv, QStringLiteral("bench"));
    using Clock = std::chrono::steady_clock;
    const auto milliseconds = [](Clock::time_point from) {
        return std::chrono::duration<double, std::milli>(Clock::now() - from).count();
    };
    constexpr int rows = 2000, fields = 250, perPage = 50;

    const RecordDefinition& definition = Avd::definition();
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("AV22024.btr"));
    Table table(definition);
    if (Register::create(path, definition) != RegisterStatus::Ok)
        return 1;
    table.open(path);
    {
        RegisterTransaction all(table.cursor());
        for (int row = 0; row < rows; ++row) {
            QByteArray record = definition.emptyRecord();
            for (size_t i = 0; i < definition.fields.size(); ++i)
                if (definition.fields[i].type != FieldType::Date && definition.fields[i].type != FieldType::Boolean)
                    definition.fields[i].setNumber(record, (row * 31 + int(i)) % 97);
            definition.find(u"AVDNR")->setNumber(record, row);
            if (table.cursor().insert(record) != RegisterStatus::Ok)
                return 1;
        }
        if (all.commit() != RegisterStatus::Ok)
            return 1;
    }
    table.refresh();

    // As the stand window: one page is seen, the others are filled too.
    QTabWidget form;
    QStringList texts;
    for (int i = 0; i < 100; ++i)
        texts += QStringLiteral("Val %1").arg(i);
    QList<QComboBox*> combos;
    for (int i = 0; i < fields; ++i) {
        if (i % perPage == 0) {
            auto* page = new QWidget;
            new QGridLayout(page);
            form.addTab(page, QString::number(i / perPage));
        }
        const FieldDefinition& field = definition.fields.at(size_t(i));
        QWidget* control = nullptr;
        if (field.type == FieldType::Boolean)
            control = new QCheckBox;
        else if (i % 8 == 0 && field.type == FieldType::Smallint)
            combos += static_cast<QComboBox*>(control = new QComboBox);
        else if (i % 5 == 0)
            control = new QLabel;
        else
            control = new QLineEdit;
        control->setProperty("field", field.name);
        static_cast<QGridLayout*>(form.widget(i / perPage)->layout())->addWidget(control, i % perPage / 5, i % 5);
    }
    form.setProperty("table", QStringLiteral("AVD"));
    form.resize(900, 600);
    form.show();

    const auto walk = [&] {
        table.first();
        const auto from = Clock::now();
        while (table.next())
            QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        return milliseconds(from) / rows;
    };
    const double bare = walk();
    FormBinder binder(&form);
    binder.setTable(QStringLiteral("AVD"), &table);
    for (QComboBox* combo : combos)
        binder.setChoices(combo, choicesByPosition(texts));
    const double bound = walk();
    std::printf("next stand: %.3f ms with %d fields, %.3f ms without: %.0f times\n", bound, fields, bare, bound / bare);
}
