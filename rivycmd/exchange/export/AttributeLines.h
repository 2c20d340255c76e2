// The attribute columns of an export, by the conversion that the map's attribute definitions give: values of the object
// itself, of its attribute record, and of a text file that has a line for each record's key.
#pragma once

#include "rivycmd/exchange/AttributeConversion.h"
#include "rivycmd/exchange/export/ExportJob.h"

#include <QHash>

class AttributeLines {
public:
    // Throws when the definition has no such conversion or its file is missing.
    AttributeLines(const ExportJob& job, const AttributeDefinition& definition);

    const std::vector<ExportColumn>& columns() const { return columns_; }
    void fill(ExchangeObject& object, const TAttriRec* record); // a null record: it has none
    void restartNumbers(int first) { number_ = first; }         // of a new file

private:
    void loadFile(const QString& name, int item);
    QStringList fileFields(const TAttriRec* record) const;
    QString value(const ConversionItem& item, const ExchangeObject& object, const TAttriRec* record) const;

    const ExportJob& job_;
    AttributeConversion conversion_;
    std::vector<ExportColumn> columns_;
    int fileItem_ = -1; // names the file, and is no column
    QStringList fileLines_;
    const int keyLength_;
    QHash<QByteArray, qsizetype> byKey_; // their lines
    int number_ = 1;
};
