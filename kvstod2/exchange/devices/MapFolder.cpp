#include "kvstod2/exchange/devices/MapFolder.h"

#include "kvstod2/session/Library.h"
#include "platform/base/Format.h"
#include "platform/base/Ini.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QHash>
#include <algorithm>

namespace {

const QString mapProgram = QStringLiteral("Ritvy"), otherName = QStringLiteral("pdx"),
              mapList = QStringLiteral("kartor.lst");

void log(const QString& format, std::initializer_list<FormatArg> arguments = {}) {
    Library::instance().log().writeLine(FormatText(format, arguments));
}

using Entries = std::vector<DeviceStore::Entry>;

class Search {
public:
    explicit Search(DeviceStore& device) : device_(device) {}

    // Only the first folder of that name counts.
    QString mapFolder(const QString& name) {
        const QString folder = first(QString(), name, 0);
        if (folder.isEmpty())
            return {};
        const Entries inside = list(folder);
        const bool hasList =
            std::any_of(inside.begin(), inside.end(), [](const auto& e) { return Text::sameText(e.name, mapList); });
        return hasList ? folder : QString();
    }

private:
    static constexpr size_t batch = 10;
    static constexpr int deepest = 50;

    // Each folder is read once, whatever is looked for.
    Entries list(const QString& folder) {
        const auto known = lists_.constFind(folder);
        if (known != lists_.constEnd())
            return *known;
        return *lists_.insert(folder, run_.step() ? device_.find(Paths::join(folder, QStringLiteral("*"))) : Entries());
    }

    // Ten siblings, then what lies below them, then the next ten.
    QString first(const QString& parent, const QString& name, int depth) {
        const Entries entries = list(parent);
        for (size_t from = 0; from < entries.size(); from += batch) {
            const size_t to = std::min(from + batch, entries.size());
            for (size_t i = from; i < to; ++i)
                if (entries[i].folder && Text::sameText(entries[i].name, name))
                    return Paths::join(parent, entries[i].name);
            for (size_t i = from; i < to && depth < deepest; ++i)
                if (entries[i].folder)
                    if (const QString found = first(Paths::join(parent, entries[i].name), name, depth + 1);
                        !found.isEmpty())
                        return found;
        }
        return {};
    }

    DeviceStore& device_;
    LongRun run_{QStringLiteral("Letar efter Ritvy...")};
    QHash<QString, Entries> lists_;
};

// A folder may have gone, or got another name, since it was found.
bool isStillThere(DeviceStore& device, const QString& folder) {
    const QString name = Paths::nameOf(folder);
    if (!Text::sameText(name, mapProgram) && !Text::sameText(name, otherName))
        return false;
    const Entries found = device.find(folder);
    return found.size() == 1 && found[0].folder;
}

} // namespace

QString FindMapFolder(DeviceStore& device, const QString& deviceName) {
    CIni known(Paths::join(Paths::programFolder(), QStringLiteral("MTP.INI")));
    QString section = deviceName;
    section.replace(u'[', u'(').replace(u']', u')');
    log(QStringLiteral("Checking if cached Ritvy ..."));
    const QString before = known.value(section, mapProgram);
    if (!before.isEmpty() && isStillThere(device, before))
        return before;
    log(QStringLiteral("Scanning for Ritvy on device ..."));
    Search search(device);
    QString folder = search.mapFolder(mapProgram);
    if (folder.isEmpty())
        folder = search.mapFolder(otherName);
    if (folder.isEmpty()) {
        log(QStringLiteral("Ritvy not found!"));
        return {};
    }
    log(QStringLiteral("Ritvy --> '{0}'"), {folder});
    known.setValue(section, mapProgram, folder);
    return folder;
}
