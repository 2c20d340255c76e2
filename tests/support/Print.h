// Included before every test file: failures show texts as texts.
#pragma once

#include <QByteArray>
#include <QString>
#include <ostream>

inline void PrintTo(const QString& text, std::ostream* out) {
    *out << '"' << text.toStdString() << '"';
}

inline void PrintTo(const QByteArray& bytes, std::ostream* out) {
    *out << '"' << (bytes.isValidUtf8() ? bytes : bytes.toPercentEncoding(" \r\n;=[]{}\\")).toStdString() << '"';
}
