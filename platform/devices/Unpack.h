// Unpacks zip archives that come from elsewhere: no item leaves the folder, and none grows beyond what it says.
#pragma once

#include <QString>
#include <functional>
#include <optional>

namespace Unpack {

struct Item {
    QString name;                // with "/" between its folders
    qint64 size = 0, packed = 0; // bytes
    QString error;               // why it was left out; empty when it is there
};

// Every item under its own name into `folder`, over older files; one that fails does not stop the others, and leaves
// the older file. The number of items in the archive; nothing when it cannot be read.
std::optional<int> zip(const QString& archive, const QString& folder,
                       const std::function<void(const Item& item)>& done = {});

} // namespace Unpack
