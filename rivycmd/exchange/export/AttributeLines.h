// The attribute columns of an export, by the conversion that the map's attribute definitions give: values of the object
// itself, of its attribute record, and of a text file that has a line for each record's key.
#pragma once

#include "maplib/definitions/LagraKod.h"
#include "rivycmd/exchange/export/ExportJob.h"

#include <QHash>

class AttributeLines {
public:
    // Throws when the definitions have no such conversion or its file is missing.
    AttributeLines(const ExportJob& job, const QString& sheet);

    const std::vector<ExportColumn>& columns() const { return columns_; }
    // Sets the object's values. Those of a record are of the key walk's current object.
    void fill(ExchangeObject& object);
    void restartNumbers(int first) { number_ = first; } // of a new file

private:
    void loadFile(const QString& name, int item);
    QStringList fileFields() const;
    QString value(const LagraKod::ConversionValue& item, const ExchangeObject& object, const QStringList& fields,
                  int& field) const;

    const ExportJob& job_;
    std::vector<ExportColumn> columns_;
    int fileItem_ = -1; // names the file, and is no column
    QStringList fileLines_;
    mutable QHash<QByteArray, qsizetype> byKey_;
    mutable qsizetype keyLength_ = -1;
    int number_ = 1;
};
