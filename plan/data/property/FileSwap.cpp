#include "plan/data/property/FileSwap.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/registers/Status.h"

void FileSwap::replace(const QString& path, const QString& replacement, const QString& aside) {
    Swapped swap{Paths::resolve(path), Paths::resolve(replacement), Paths::resolve(aside), Paths::fileExists(path)};
    if (swap.hadOld && !Files::rename(swap.path, swap.aside))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte läggas undan.").arg(swap.path));
    if (replacement.isEmpty())
        swap.replacement.clear();
    else if (!Files::rename(swap.replacement, swap.path)) {
        if (swap.hadOld)
            Files::rename(swap.aside, swap.path);
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte ersättas.").arg(swap.path));
    }
    done_.push_back(swap);
}

void FileSwap::commit(bool keepOld) {
    if (!keepOld)
        for (const Swapped& swap : done_)
            if (swap.hadOld)
                Files::remove(swap.aside);
    done_.clear();
}

FileSwap::~FileSwap() {
    for (auto swap = done_.rbegin(); swap != done_.rend(); ++swap) {
        if (!swap->replacement.isEmpty())
            Files::rename(swap->path, swap->replacement);
        else if (!swap->hadOld)
            Files::remove(swap->path); // made since
        if (swap->hadOld)
            Files::rename(swap->aside, swap->path);
    }
}
