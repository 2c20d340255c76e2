// The version numbers of a program file: the library knows its own by its build, and the host's as the host names it.
#pragma once

#include <QString>

class TrsFileVersion {
public:
    bool read(const QString& file); // false, and all empty, for a file without a version

    int major = 0, minor = 0, release = 0, build = 0;
    QString text;         // "1.2.3"
    QString full() const; // "1.2.3.4"
};

QString libraryFile(); // with its path
