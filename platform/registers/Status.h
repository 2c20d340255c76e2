// What a register operation answers. The numbers are those that logs and callers have always known.
#pragma once

#include <QString>
#include <stdexcept>

enum class RegisterStatus : int {
    Ok = 0,
    IoError = 2, // also a damaged file
    NotOpen = 3,
    KeyNotFound = 4,
    DuplicateKey = 5,
    InvalidKey = 6, // the register has no such key
    NoPosition = 8, // no current record
    End = 9,        // no record further on
    FileNotFound = 12,
    DiskFull = 18,
    WrongLength = 22, // the bytes do not fit the record
    CannotCreate = 25,
    NotARegister = 30,
    Unreachable = 35, // its folder or disk has gone while it was open
    NoTransaction = 39,
    InvalidPosition = 43, // no record there (any more)
    ReadOnly = 46,
    FileExists = 59,
    Conflict = 80,  // another has changed or deleted the record since it was read
    Busy = 85,      // another program keeps the file locked
    WrongMode = 88, // open in this program in a mode that does not go with the wanted one
    Replaced = 89,  // another file has taken its place
};

QString registerStatusText(RegisterStatus status); // Swedish, for people
// An answer to a question for a record, not a failure.
inline bool meansNoRecord(RegisterStatus status) {
    return status == RegisterStatus::End || status == RegisterStatus::KeyNotFound ||
           status == RegisterStatus::NoPosition || status == RegisterStatus::InvalidPosition;
}

// Thrown by Table where a status cannot be answered. The text names register, file and definition.
class RegisterError : public std::runtime_error {
public:
    RegisterError(RegisterStatus status, const QString& text);
    RegisterStatus status() const { return status_; }
    QString text() const { return QString::fromUtf8(what()); }

private:
    RegisterStatus status_;
};
