// Files that may lie on this computer or on a handheld device ("WinCe:\Rivy\KARTOR.LST").
#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <exception>

// A file that could not be read, written, copied or removed; the text is for the user.
class FileError : public std::exception {
public:
    explicit FileError(const QString& text) : text_(text), utf8_(text.toUtf8()) {}
    const QString& text() const { return text_; }
    const char* what() const noexcept override { return utf8_.constData(); }

private:
    QString text_;
    QByteArray utf8_;
};

namespace MyFileCtrl {

bool FileExists(const QString& path);
bool DirectoryExists(const QString& path);
// Copies of local files say why they failed and give false; those to and from a device throw FileError.
bool CopyFile(const QString& from, const QString& to);
bool CopyLocalFile(const QString& from, const QString& to);      // into `to` when it is a folder
QStringList LoadStrings(const QString& path);                    // throws FileError, also for a missing file
void SaveStrings(const QString& path, const QStringList& lines); // throws FileError; code page 1252


} // namespace MyFileCtrl
