// Finished registers take the place of old ones in a property's folder: all of them or none, also when the program or
// the machine stops halfway. The old ones wait beside them as "<name>.OLD" and can come back without room on the disk.
#pragma once

#include <QLockFile>
#include <QString>
#include <vector>

class FileSwap {
public:
    explicit FileSwap(const QString& folder); // throws RegisterError while another program does the same there
    ~FileSwap();                              // without commit(): every file as it was, and the new ones gone
    FileSwap(const FileSwap&) = delete;
    FileSwap& operator=(const FileSwap&) = delete;

    // An empty `replacement` leaves the place free for a file that is yet to be made. The old file gets the name
    // `keepAs` at commit(), or goes. Throws RegisterError; nothing has then changed for this file.
    void replace(const QString& path, const QString& replacement = {}, const QString& keepAs = {});
    void commit();

    // Before a property is opened: what a program left half done when it died is taken back. True when there was any.
    static bool recover(const QString& folder);

private:
    struct Swapped {
        QString path, keepAs;
        bool hadOld;
    };
    const QString folder_;
    QLockFile lock_;
    std::vector<Swapped> done_;
};
