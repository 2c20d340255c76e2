// The dBase table of a shapefile: one record an object, read and written in their order.
#pragma once

#include "platform/registers/Db3.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"

class DbfWriter {
public:
    struct Field {
        QString name;
        char type = 'C'; // C text, N number
        int length = 0, decimals = 0;
    };
    DbfWriter(const QString& path, const std::vector<Field>& fields, int language);

    // Values of too many letters are cut; numbers stand to the right.
    void writeRecord(const QStringList& values);
    ExchangeFile& finish(); // still to get its name

private:
    ExchangeFile file_;
    std::vector<Field> fields_;
    QByteArray record_;
    quint32 count_ = 0;
};

class DbfReader {
public:
    explicit DbfReader(const QString& path); // "Inte en dBase fil"
    const std::vector<RDb3File::FieldInfo>& fields() const { return file_.fields(); }
    bool next(QStringList& values); // of the next record, with their blanks; a deleted one belongs to a deleted shape
    bool isDeleted() const { return file_.isDeleted(); }
    bool atEnd() const { return record_ >= file_.recordCount(); }
    bool allDiffer(int field); // no value of it comes twice
    FileLetters letters;       // what the table's companion "*.cpg" says, for whoever reads that

private:
    RDb3File file_;
    int record_ = 0;
};
