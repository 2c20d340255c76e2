// Ini files in code page 1252, or, where people write in them with an editor, in UTF-8. Sections, keys, comments and
// lines that are not ours keep their place and spelling; names are found whatever their case, the exact one first. The
// file is written (atomically) only when something changed.
#pragma once

#include <QString>
#include <QStringList>
#include <vector>

class CIni {
public:
    enum Encoding { Ansi, Utf8 }; // Utf8: what is no valid UTF-8 is read as 1252, and written as UTF-8 from then on
    CIni() = default;
    explicit CIni(const QString& path, Encoding encoding = Ansi); // a missing file gives an empty object
    ~CIni();                                                      // saves when changed
    CIni(const CIni&) = delete;
    CIni& operator=(const CIni&) = delete;

    bool hasKey(const QString& section, const QString& key) const;
    QString value(const QString& section, const QString& key, const QString& otherwise = {}) const;
    int intValue(const QString& section, const QString& key, int otherwise) const;
    // "1", "true", "ja", "yes", "on" and "0", "false", "nej", "no", "off" in any case; nonsense gives `otherwise`.
    bool boolValue(const QString& section, const QString& key, bool otherwise) const;
    QStringList sections() const;
    QStringList keys(const QString& section) const;

    void setValue(const QString& section, const QString& key, const QString& value);
    void removeKey(const QString& section, const QString& key);
    void removeSection(const QString& section);
    void clear(); // nothing left, nothing saved

    bool changed() const { return changed_; }
    bool save(QString* error = nullptr); // true when nothing had to be written
    const QString& path() const { return path_; }

private:
    struct Line {
        QString section, key; // key empty: a heading, comment or foreign line
        QString text;         // the line as it stands in the file
    };
    int find(const QString& section, const QString& key) const;
    static QString valueOf(const Line& line);
    QString path_;
    Encoding encoding_ = Ansi;
    std::vector<Line> lines_;
    QString unreadable_; // why the file could not be read; it is never written then
    bool changed_ = false;
};
