// Which fields of some tables hold codes, and the pick lists that say what each code is called. Lists go by name; those
// named "CSV_..." are the code lists of kvstod.ini.
#pragma once

#include "platform/registers/Choices.h"

#include <QHash>
#include <map>

class Field;
class Table;

// Lists that come from the code registers or the program itself.
namespace PickLists {
inline const QString measures = QStringLiteral("measures");
inline const QString measureClasses = QStringLiteral("measure classes");
inline const QString descriptions = QStringLiteral("descriptions");
inline const QString landUseDescriptions = QStringLiteral("descriptions of land use");
inline const QString species = QStringLiteral("species");
inline const QString speciesGroups = QStringLiteral("species groups");
inline const QString landUses = QStringLiteral("land uses");
inline const QString assortments = QStringLiteral("assortments");
inline const QString assortmentUnits = QStringLiteral("assortment units");
inline const QString priceKinds = QStringLiteral("price kinds");
inline const QString resources = QStringLiteral("resources");
inline const QString resourceUnits = QStringLiteral("resource units");
inline const QString timeUnits = QStringLiteral("time units");
inline const QString counties = QStringLiteral("counties");
inline const QString biotopes = QStringLiteral("biotopes");
inline const QString alternatives = QStringLiteral("alternatives");
inline const QString cuttingClasses = QStringLiteral("cutting classes");
} // namespace PickLists

class CodeList {
public:
    void set(Choices choices);
    const Choices& choices() const { return choices_; }
    // What the field's code is called; the code itself where the list has no text, nothing for 0.
    QString textOf(const Field& field, QByteArrayView record) const;
    // A list that nobody could read has every code.
    bool hasCodeOf(const Field& field, QByteArrayView record) const;

private:
    Choices choices_;
    std::vector<QString> texts_; // by code
};

class CodedFields {
public:
    // The fields show their codes as the list's texts, and take a text, the start of one or a number; another text is
    // refused.
    void show(Table& table, const QStringList& fields, const QString& list);
    // The fields show what is stored; the list is there for those who want to choose. Both take none but its codes.
    void offer(Table& table, const QStringList& fields, const QString& list);

    void set(const QString& list, Choices choices);
    void readCodeLists();                               // those of kvstod.ini
    const Choices* choicesOf(const Field& field) const; // null when it has none

private:
    std::map<QString, CodeList> lists_;
    QHash<Field*, const CodeList*> fields_;
};

// "CUT", 4: CUT1 to CUT4.
QStringList fieldFamily(const QString& name, int count);
