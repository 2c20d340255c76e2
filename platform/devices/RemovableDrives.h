// Memory cards, sticks and phones that the system shows as folders.
#pragma once

#include <QString>
#include <vector>

struct RemovableDrive {
    QString name, root; // its label, and the folder that it is
};
std::vector<RemovableDrive> removableDrives();
