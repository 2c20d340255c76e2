// Saves a section of a settings file so that only what a person changed differs: an editor's page says all its keys in
// an order of its own, the file says some of them as somebody once wrote them, with free text between.
#pragma once

#include <QStringList>

namespace SectionMerge {

// `file`: the section's lines; `shown`: what the page wrote before a change; `now`: what it writes after it.
QStringList merge(const QStringList& file, const QStringList& shown, const QStringList& now);

} // namespace SectionMerge
