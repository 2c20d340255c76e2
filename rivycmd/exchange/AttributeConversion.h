// Between an exchange file's columns and the 64 attribute bytes of map objects, as the "CONV" lines of an attribute
// definition lay it out. A job owns one; nothing is remembered from one object to the next.
#pragma once

#include "maplib/definitions/LagraKod.h"

// One item of the conversion between outside values and the 64 bytes.
struct ConversionItem {
    // What the value is to the object. 14 to 16 have words in the file, and nobody uses them.
    enum Kind {
        Name = 0, // that the code is found by
        SecondName = 1,
        Code = 2,
        Attribute = 3,
        Style = 4,
        X = 5, // metres of the grid
        Y = 6,
        OtherX = 7,
        OtherY = 8,
        Text = 9,
        SecondText = 10,
        Placement = 11,
        Direction = 12,
        Height = 13,
        LineWidth = 14,
        Number = 15, // of the object in its file
        Constant = 16,
        Outside = 17 // an attribute that only the other program's file has
    };
    QString target, source;
    int kind = Name;
    char type = 'S'; // S text, I integer, F real
    int count = 1, number = 0;
    int start = 0, length = 0; // bytes the item refers to, 0: none
    int field = 0;             // or the field, 0: none
    bool twoDecimals = false;
};

class AttributeConversion {
public:
    // Throws ExchangeError when the definition's lines of that number can't be understood; without any there are no
    // columns.
    AttributeConversion(const AttributeDefinition& definition, int number);

    const std::vector<ConversionItem>& items() const { return items_; } // the columns
    int nameItem() const { return nameItem_; } // holds the name that the code is found by; -1: none
    // Columns of a text file beside the map go in there: its lines up to "DATA:", which are taken away.
    void addOutside(int at, QStringList& lines);

    // What is for the object itself. Nothing when all its bytes stay empty.
    std::optional<TAttriRec> record(const QStringList& row) const;
    // Of a column that is for the object itself; others have none. A null record: the object has none.
    QString value(const ConversionItem& item, const TAttriRec* record) const;

private:
    void put(const ConversionItem& item, const QString& text, QByteArray& data) const;

    AttributeDefinition definition_;
    std::vector<ConversionItem> items_;
    int nameItem_ = -1;
};
