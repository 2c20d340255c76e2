// A folder that came from elsewhere may have links in it, and one that leads out of its folder could name any file of
// the user's.
#pragma once

#include <QString>

namespace Links {

bool leadsOut(const QString& path); // such a link: nothing is written through it
void clear(const QString& path);    // where a file in work is to be made: a link of its name is not ours

} // namespace Links
