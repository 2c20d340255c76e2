// The action file beside a sheet, "EKBA0101.ATG": places that a check has found and that a person should look at. The
// map editor steps through it. Places are internal units.
#pragma once

#include "maplib/geom/Node.h"

#include <QString>
#include <optional>

struct ActionRecord {
    int code = 0;
    bool done = false;     // nothing is left to do: a connection that the check has made itself
    QString text, command; // "DINGNOD: Dinglande nod", up to 80 characters; the editor's word "#RITLINJE"
    Node at;
};

class ActionFile {
public:
    explicit ActionFile(const QString& sheetFile) : path_(pathOf(sheetFile)) {}
    static QString pathOf(const QString& sheetFile);
    const QString& path() const { return path_; }

    void add(const ActionRecord& record) { added_.push_back(record); }
    qsizetype count() const { return qsizetype(added_.size()); } // since the last save()
    // Appends what was added, once the sheet itself is saved. False after a message; the file is as it was then.
    bool save();

    // All records; nothing when there is no file or it cannot be read. A record that was cut off is left out.
    static std::optional<std::vector<ActionRecord>> read(const QString& path);
    static bool write(const QString& path, const std::vector<ActionRecord>& records); // in place of the old ones

private:
    QString path_;
    std::vector<ActionRecord> added_;
};
