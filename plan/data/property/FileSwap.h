// Finished files take the place of old ones: all of them or none. Until commit() the old ones can come back, which
// needs no room on the disk.
#pragma once

#include <QString>
#include <vector>

class FileSwap {
public:
    FileSwap() = default;
    ~FileSwap(); // without commit(): every file as it was
    FileSwap(const FileSwap&) = delete;
    FileSwap& operator=(const FileSwap&) = delete;

    // The file at `path` goes to `aside`, `replacement` takes its place. Either may be missing; an empty `replacement`
    // leaves the place free. Throws RegisterError; nothing has then changed for this file.
    void replace(const QString& path, const QString& replacement, const QString& aside);
    // The old files stay where they were put, or are deleted.
    void commit(bool keepOld);

private:
    struct Swapped {
        QString path, replacement, aside;
        bool hadOld;
    };
    std::vector<Swapped> done_;
};
