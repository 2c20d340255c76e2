// Conditions that a program sets on a report's rows, as the report printer writes them:
//
//     {FAST.YEAR} = 2024 and {AVD.MALKLASS} in 3 to 4 and {OMNUMRERING.AVDNR1} > "             0"
//
// Nothing but fields, numbers and "texts": no names, no functions.
#pragma once

#include <QString>
#include <functional>
#include <optional>

struct SelectedField {
    std::function<double()> number;
    std::function<QString()> text;
};

// True for rows to print. Nothing when the text can't be read or names a field that `find` does not know; an empty text
// lets every row through.
std::optional<std::function<bool()>>
compileSelection(const QString& condition,
                 const std::function<std::optional<SelectedField>(const QString& table, const QString& field)>& find);
