// One lock for all: a file that names who has it, held by a lock of the system that ends with its program, however that
// ends. Others may only look whether the file is there. Sheets, folders, settings and running programs use it.
#pragma once

#include <QString>
#include <functional>
#include <memory>

class QFile;

namespace Files {

// Nobody else may hold() the open file as long as it is open. False: somebody does, or its name leads elsewhere by now.
bool hold(QFile& file);

class Lock {
public:
    enum class State { Taken, HeldByOther, Failed };

    // What stands in a lock file.
    struct Holder {
        QString user, host; // empty in the file of a program that names nobody
        bool ended = false; // a program of this computer that is gone. What else has no living owner here may have one
                            // on another computer, or was left on purpose
        QString text() const; // "eva på datorn SKOG"
    };
    using TakeOver = std::function<bool(const Holder&)>;
    static bool fromEnded(const Holder& holder) { return holder.ended; }
    static bool fromAnybody(const Holder&) { return true; } // where only the system lock counts

    Lock();
    ~Lock(); // removes the file if it is ours
    Lock(Lock&& other) noexcept;
    Lock& operator=(Lock&& other) noexcept;

    // A file that is there, and held by no living program, is taken over if `mayTake` says so. It may ask a person:
    // nobody else gets the lock meanwhile.
    State take(const QString& path, const TakeOver& mayTake = fromEnded);
    // For what others hold only while they write; gives up after so many milliseconds.
    State await(const QString& path, int patience, const TakeOver& mayTake = fromEnded);
    void release();
    void leave(); // the file stays, and names no program that could end: only a person ends such a lock
    bool held() const { return file_ != nullptr; }

    static QString whoHas(const QString& path); // for people

private:
    QString path_;
    std::unique_ptr<QFile> file_;
};

} // namespace Files
