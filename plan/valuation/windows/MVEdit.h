// The editor of management templates: site indexes with their measures by age.
#pragma once

#include <QString>

class TdbMV;

namespace MVEdit {
void Visa(TdbMV& data); // modal, on the current template
// A template to open, or a name to save one under. Names that other programs cannot open are refused; empty when the
// user gave up.
QString ValjFil(bool save);
} // namespace MVEdit
