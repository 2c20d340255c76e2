// Filters as text: comparisons (= <> < > <= >=) of fields with numbers or 'texts', joined by AND, OR, NOT and
// parentheses. Texts compare without regard to case and surrounding blanks; a * at the end of one stands for any rest.
#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

class Table;

// Throws RegisterError with the place of the fault. The result refers to the table's fields.
std::function<bool(QByteArrayView record)> compileFilter(const QString& text, const Table& table);
