// Finished files take the place of old ones in a folder: all of them or none, also when the program or the machine
// stops halfway. The old ones wait beside them as "<name>~OLD" and can come back without room on the disk.
//
//     FileSwap swap(folder);
//     swap.replace(path, finished);      // as many as there are
//     swap.commit();                     // until then, and without it, nothing has changed
//
// Whoever opens such a folder calls recover() first. All files lie in the folder itself.
#pragma once

#include "platform/base/Lock.h"

#include <QString>
#include <vector>

class FileSwap {
public:
    explicit FileSwap(
        const QString& folder); // throws FileError: another program does the same there, or it is read-only
    ~FileSwap();                // without commit(): every file as it was, and the new ones gone
    FileSwap(const FileSwap&) = delete;
    FileSwap& operator=(const FileSwap&) = delete;

    // An empty `replacement` leaves the place free for a file that is yet to be made. The old file gets the name
    // `keepAs` at commit(), or goes. Throws FileError; nothing has then changed for this file.
    void replace(const QString& path, const QString& replacement = {}, const QString& keepAs = {});
    void remove(const QString& path) { replace(path); }
    void commit(); // throws FileError, and nothing is changed

    // What a program left half done when it died is taken back. True when there was any. Where it ran on another
    // computer a person is asked, since only that one knows whether it still runs; `again`: also one who has said that
    // it does.
    static bool recover(const QString& folder, bool again = true);

private:
    struct Swapped {
        QString path, keepAs;
        bool hadOld;
    };
    const QString folder_;
    Files::Lock lock_;
    std::vector<Swapped> done_;
};
