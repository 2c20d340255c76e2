#include "kvstod2/exchange/pcskog/PcSkogTables.h"

#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/session/Library.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Format.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <set>

px::Table& PcSkogTables::plan(const QString& file) {
    return at(PcSkogPlanTable(file));
}
px::Table& PcSkogTables::system(const QString& file) {
    return at(PcSkogSysTable(file));
}

px::Table& PcSkogTables::at(const QString& path) {
    std::unique_ptr<px::Table>& table = tables_[path];
    if (!table)
        table = std::make_unique<px::Table>(path);
    table->First();
    return *table;
}

bool PcSkogTables::commit() {
    const QString folder = Paths::resolve(PcSkogPlanDataFolder());
    FileSwap swap(folder);
    for (const QString& left : Paths::find(folder, u'*' + ParadoxFile::unfinished)) // by a run that was killed
        Files::remove(left);
    for (const auto& [path, table] : tables_) {
        if (LongRun::stopAsked())
            return false;
        if (QString error; table->changed() && !table->file().save(swap, &error))
            throw FileError(error);
    }
    swap.commit();
    tables_.clear();
    return true;
}

bool FindRowByText(px::Table& table, const QString& field, const QString& text) {
    for (table.First(); !table.AtEnd(); table.NextRecord())
        if (Text::sameText(table.Field(field).GetText(), text))
            return true;
    return false;
}

bool FindRowByInt(int value, px::Table& table, const QString& field) {
    for (table.First(); !table.AtEnd(); table.NextRecord())
        if (table.Field(field).GetInt() == value)
            return true;
    return false;
}

QStringList PropertyNames(px::Table& fastigh) {
    std::set<QString> names;
    for (fastigh.First(); !fastigh.AtEnd(); fastigh.NextRecord())
        names.insert(fastigh.Field("FastNamn").GetText());
    return {names.begin(), names.end()};
}

QStringList ListPcSkogProperties() {
    Library& library = Library::instance();
    const auto fail = [&](const QString& text) {
        library.say(nullptr, Library::Kind::Error, QStringLiteral("pcSkog"), text);
        return QStringList();
    };
    if (PcSkogPlanDataFolder().isEmpty())
        return fail(QStringLiteral("Hittade inte plandata-biblioteket..."));
    px::Table fastigh(PcSkogPlanTable(QStringLiteral("fastigh.db")));
    if (!fastigh.IsOpen())
        return fail(FormatText(QStringLiteral("Open of {0} failed"), {fastigh.path()}));
    for (; library.log().active() && !fastigh.AtEnd(); fastigh.NextRecord()) {
        QStringList values;
        for (int i = 0; i < fastigh.FieldCount(); ++i)
            values += fastigh.FieldAt(i).definition().name + u'=' + fastigh.FieldAt(i).GetText();
        library.log().writeLine(FormatText(QStringLiteral("#{0}: {1}"), {fastigh.RecordNumber(), values.join(u';')}));
    }
    const QStringList names = PropertyNames(fastigh);
    library.log().writeLine(FormatText(QStringLiteral("Fastigheter {0}"), {names.join(u';')}));
    return names;
}
