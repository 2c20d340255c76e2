#include "rapskriv/run/LogoTable.h"

#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QImageReader>
#include <algorithm>

extern "C" {
#include <mdbtools.h>
}

namespace {

using Company = LogoTable::Company;

std::vector<Company> readAccess(const QString& path, QString* error) {
    std::vector<Company> found;
    MdbHandle* file = mdb_open(path.toLocal8Bit().constData(), MDB_NOFLAGS);
    MdbTableDef* table = file ? mdb_read_table_by_name(file, const_cast<char*>("Users"), MDB_TABLE) : nullptr;
    if (!table) {
        *error = file ? QStringLiteral("tabellen Users finns inte") : QStringLiteral("filen är ingen Access-databas");
        if (file)
            mdb_close(file);
        return found;
    }
    mdb_read_columns(table);
    mdb_rewind_table(table);
    constexpr int longest = 1024;
    const char* const names[] = {"KEY_1", "KEY_2", "COMPANY"};
    std::vector<std::vector<char>> values(std::size(names), std::vector<char>(longest));
    int lengths[std::size(names)] = {};
    bool whole = true;
    for (size_t i = 0; i < std::size(names); ++i)
        whole &= mdb_bind_column_by_name(table, const_cast<char*>(names[i]), values[i].data(), &lengths[i]) > 0;
    while (whole && mdb_fetch_row(table)) {
        const auto text = [&](size_t i) {
            return QString::fromUtf8(values[i].data(), std::clamp(lengths[i], 0, longest));
        };
        found.push_back({Numbers::leadingInt(text(0)), text(1).trimmed(), text(2).trimmed()});
    }
    if (!whole)
        *error = QStringLiteral("tabellen Users har inte fälten KEY_1, KEY_2 och COMPANY");
    mdb_free_tabledef(table);
    mdb_close(file);
    return found;
}

std::vector<Company> readText(const QString& path) {
    std::vector<Company> found;
    const auto bytes = Files::readAll(path);
    for (const QString& line : Text::splitLines(QString::fromUtf8(bytes.value_or(QByteArray()))).mid(1))
        if (line.count(u',') >= 2)
            found.push_back({Numbers::parseIntOr(line.section(u',', 0, 0), 0), line.section(u',', 1, 1),
                             Text::unquote(line.section(u',', 2).trimmed())});
    return found;
}

} // namespace

bool LogoTable::load(const QString& folder, QString* error) {
    folder_ = folder, companies_.clear(), current_ = 0;
    const QString access = Paths::resolve(Paths::join(folder, QStringLiteral("reduvuzo.mdb")));
    if (Paths::fileExists(access)) {
        error->clear();
        companies_ = readAccess(access, error);
        return error->isEmpty();
    }
    companies_ = readText(Paths::join(folder, QStringLiteral("reduvuzo.csv")));
    return true;
}

const RecordDefinition& LogoTable::definition() {
    static const RecordDefinition users = [] {
        RecordDefinition made;
        made.name = QStringLiteral("USERS");
        const auto add = [&made](const char* name, FieldType type, int size) {
            FieldDefinition& field = made.fields.emplace_back();
            field.name = field.label = QString::fromLatin1(name);
            field.type = type, field.offset = made.length, field.size = size;
            made.length += size;
        };
        add("KEY_1", FieldType::Smallint, 2), add("KEY_2", FieldType::String, 5), add("COMPANY", FieldType::String, 50);
        return made;
    }();
    return users;
}

std::vector<QByteArray> LogoTable::records() const {
    std::vector<QByteArray> rows;
    for (const Company& company : companies_) {
        QByteArray& row = rows.emplace_back(definition().emptyRecord());
        definition().fields[0].setNumber(row, company.key1);
        definition().fields[1].setText(row, company.key2);
        definition().fields[2].setText(row, company.name);
    }
    return rows;
}

const LogoTable::Company* LogoTable::current() const {
    return current_ >= 0 && size_t(current_) < companies_.size() ? &companies_[size_t(current_)] : nullptr;
}

QImage LogoTable::logo(const QSizeF& millimetres) const {
    if (!current())
        return {};
    for (const char* extension : {".svg", ".png"}) {
        QImageReader reader(Paths::resolve(
            Paths::join(folder_, QStringLiteral("logo"), QString::number(current()->key1) + QLatin1String(extension))));
        if (!reader.canRead())
            continue;
        constexpr double dotsAMillimetre = 24; // 600 an inch
        const QSizeF size = QSizeF(reader.size()).scaled(millimetres * dotsAMillimetre, Qt::KeepAspectRatio);
        if (reader.format() == "svg")
            reader.setScaledSize(size.toSize());
        return reader.read();
    }
    return {};
}
