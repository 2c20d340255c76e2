// Which code of the map an imported object gets: by its name in a code translation file, or a new one.
//
//     L12 VÄG* (R)          every name that begins with VÄG becomes line code 12, and the line is turned round
//     -P7 BRUNN             not stored
#pragma once

#include "rivycmd/exchange/import/ImportJob.h"

#include <QHash>

class CodeTable {
public:
    enum Type : quint8 {
        Point,
        Line,
        Area,
        Text,
        Symbol,
        Second
    }; // as ObjectType, then pieces that are joined to lines
    struct Entry {
        QString name; // with wildcards
        int code = 0;
        Type type = Line;
        bool stored = true, reverse = false, smooth = false;
        double east = 0, north = 0; // move of points, millimetres on the map
        double referenceHeight = 0; // the text height at which they apply
        double angle = 0;           // degrees
        ObjectType objectType() const { return type == Second ? ObjectType::Line : ObjectType(type); }
    };

    bool read(const QString& path); // false when the file cannot be read; the table is empty before it
    // The first entry that answers to the name, or a new one.
    const Entry& select(const ImportJob& job, ObjectType type, const QString& name);
    void setCode(const Entry& entry, int code) { entries_[std::size_t(&entry - entries_.data())].code = code; }
    bool named(ObjectType type, const QString& name) const;
    QString fromDos(const QString& text) const; // as the file asks for it

    const std::vector<Entry>& entries() const { return entries_; }
    std::size_t firstNew() const { return firstNew_; }
    int newDetails() const { return newDetails_; }
    void forgetNew(); // a new file's details begin anew

    static const QString noCode;                  // the name of records without one
    static QString withoutDecimals(QString code); // 35 as a field with decimals has it: "35.0"

private:
    void readLine(const QString& line, const std::optional<QString>& second);
    std::optional<std::size_t> find(const QString& name, const std::function<bool(Type)>& answers) const;
    void addNew(const ImportJob& job, ObjectType type, const QString& name);
    std::vector<Entry> entries_;
    std::size_t firstNew_ = 0;
    int newDetails_ = 0;
    std::array<int, 6> lastCode_{}; // the highest in use, by Type
    bool dosTexts_ = false;
    QHash<QString, std::vector<std::size_t>> named_;    // entries by their whole name, as it is compared
    std::vector<std::size_t> wild_;                     // those with wildcards
    QHash<std::pair<int, QString>, std::size_t> found_; // what each name of the file came to
};
