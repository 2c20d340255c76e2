// A new database as Microsoft Access 2000 has it (Jet 4): tables of texts, numbers, logicals, dates and notes, without
// keys or relations. It is built in memory and written whole.
//
//     JetFile file;
//     file.addTable("Trädslag", {{"Kod", JetFile::Long}, {"Namn", JetFile::Text, 20}});
//     file.addRow({1, "Tall"});
//     file.save(path);
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QVariant>
#include <map>
#include <stdexcept>
#include <vector>

struct JetError : std::runtime_error { // for the user
    explicit JetError(const QString& text) : runtime_error(text.toStdString()) {}
};

class JetFile {
public:
    enum Type : quint8 { // as they are numbered in the file
        Logical = 1,
        Byte = 2,
        Integer = 3, // 16 bits
        Long = 4,    // 32 bits
        Currency = 5,
        Double = 7,
        Date = 8,
        Binary = 9,
        Text = 10,
        Ole = 11,
        Memo = 12 // a text of any length
    };
    struct Column {
        QString name;
        Type type;
        int width = longestText; // characters of a text
    };
    static constexpr int mostColumns = 255, longestText = 255, longestName = 64;

    JetFile();

    // Rows go to the last table added. A null value stays null, but a logical is then false. Throw JetError where
    // Access has no such name, too many columns or too long a row.
    void addTable(const QString& name, const std::vector<Column>& columns);
    void addRow(const std::vector<QVariant>& values);
    static bool isName(const QString& name); // of a table or column

    // In place of an old file, which stays when this fails.
    bool save(const QString& path, QString* error = nullptr);

private:
    struct Index {
        QString name;
        std::vector<size_t> columns;
        bool unique = false;
        std::vector<std::pair<QByteArray, quint32>> entries = {}; // key and row
    };
    struct Rows { // of a table, or the long texts of a column
        quint32 owner;
        std::vector<quint32> pages = {};
    };
    struct Table {
        quint32 page; // of its definition
        std::vector<Column> columns;
        std::vector<Index> indexes;
        Rows rows;
        std::map<size_t, Rows> notes = {}; // by column
        int count = 0;
    };

    void addSystemTables();
    void addObject(quint32 id, quint32 parent, const QString& name, int type, qint32 flags);
    void addRow(Table& table, const std::vector<QVariant>& values);
    quint32 store(Rows& rows, QByteArrayView row);
    QByteArray storeNote(Rows& notes, const QByteArray& text);
    quint32 storePages(const std::vector<quint32>& pages);
    quint32 storeIndex(quint32 table, Index& index);
    void storeDefinition(Table& table);
    quint32 newPage(quint8 type);

    const QDateTime now_;
    std::vector<QByteArray> pages_;
    std::vector<Table> tables_; // those of the system first
    Rows maps_{0};              // which pages a table has
};
