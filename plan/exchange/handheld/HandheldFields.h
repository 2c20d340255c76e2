// What a stand's register fields are called in the XML that goes to handhelds and comes back.
#pragma once

#include <QString>
#include <vector>

struct HandheldField {
    QString field, attribute; // DIAMTSL2, tsldiam2
    double unit = 1;          // the attribute is the field's value times this: cm for mm, m for dm
};
HandheldField handheldField(const QString& field);  // any field of the stand register
const std::vector<HandheldField>& handheldFields(); // those that the handheld gets, in the file's order
