// What functions on files throw where they cannot give a plain answer.
#pragma once

#include <QByteArray>
#include <QString>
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
