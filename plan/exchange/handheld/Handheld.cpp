#include "plan/exchange/handheld/Handheld.h"

#include "kvstod2/kvstod2.h"
#include "maplib/project/FIOce.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

bool Handheld::fetch(const QString& folder, const QString& name, const QString& localFile) {
    const bool done = Paths::isPlainName(name) && doFetch(folder, name, localFile);
    Log(QStringLiteral("CopyFileFromCE %1 %2 %3 --> %4").arg(folder, name, localFile).arg(done));
    return done;
}

bool Handheld::send(const QString& localFile, const QString& folder, const QString& name) {
    const bool done = Paths::isPlainName(name) && doSend(localFile, folder, name);
    Log(QStringLiteral("CopyFileToCE %1 %2 %3 --> %4").arg(localFile, folder, name).arg(done));
    return done;
}

QStringList Handheld::files(const QString& folder, const QString& masks) {
    QStringList names;
    for (const DeviceStore::Entry& entry : list(folder))
        for (const QString& mask : masks.split(u';'))
            if (!entry.folder && Paths::isPlainName(entry.name) && !names.contains(entry.name) &&
                Text::wildcardMatch(mask, entry.name, Qt::CaseInsensitive))
                names += entry.name;
    return names;
}

bool Handheld::hasFile(const QString& folder, const QString& name) {
    for (const DeviceStore::Entry& entry : list(folder))
        if (!entry.folder && Text::sameText(entry.name, name))
            return true;
    return false;
}

namespace {

const QString mapList = QStringLiteral("kartor.lst"), mapFolder = QStringLiteral("Ritvy"),
              mapListSetting = QStringLiteral("Android path"),
              offer = QStringLiteral("Vill du göra mappen Ritvy där, med en tom lista över kartor?");

QStringList partsOf(const QString& folder) {
    return QString(folder).replace(u'/', u'\\').split(u'\\', Qt::SkipEmptyParts);
}

// ---- through the support library, which calls folders by ids ----

// From 100 ns since 1601; no time for 0.
QDateTime timeOf(const uint32_t (&written)[2]) {
    constexpr qint64 msTo1970 = 11644473600000;
    const quint64 ticks = quint64(written[1]) << 32 | written[0];
    return ticks ? QDateTime::fromMSecsSinceEpoch(qint64(ticks / 10000) - msTo1970) : QDateTime();
}

class PortableHandheld : public Handheld {
public:
    PortableHandheld(int handle, const QByteArray& root, const QString& name)
        : Handheld(Portable, name), handle_(handle), root_(root) {}
    ~PortableHandheld() override { mtpClose(handle_); }

    bool FindDeviceFolders() override { return !root_.isEmpty(); }

    std::vector<DeviceStore::Entry> list(const QString& folder) override {
        std::vector<DeviceStore::Entry> entries;
        const QByteArray id = idOf(folder);
        std::vector<MtpFileEntry> found;
        for (size_t count = 1; !id.isEmpty() && found.size() < count;) { // there may be more the next time
            found.resize(count);
            count = size_t(std::max(0, mtpFiles(handle_, id.constData(), "*", found.data(), unsigned(found.size()))));
            if (count <= found.size()) {
                found.resize(count);
                break;
            }
        }
        for (const MtpFileEntry& entry : found)
            entries.push_back({.name = QString::fromUtf16(reinterpret_cast<const char16_t*>(entry.name)),
                               .folder = (entry.attributes & 0x50) != 0,
                               .storage = (entry.attributes & 0x40) != 0,
                               .size = qint64(quint64(entry.sizeHigh) << 32 | entry.sizeLow),
                               .written = timeOf(entry.written)});
        return entries;
    }

    bool makeFolder(const QString& folder) override {
        QByteArray id = root_;
        for (const QString& name : partsOf(folder)) {
            if (!mtpCreateFolder(handle_, id.constData(), name.toUtf8().constData()))
                return false;
            id = below(id, name);
        }
        return !id.isEmpty();
    }
    bool removeFolder(const QString& folder) override {
        const QByteArray id = idOf(folder);
        return !id.isEmpty() && id != root_ && mtpDeleteFolder(handle_, id.constData()) == 1;
    }
    bool removeFile(const QString& folder, const QString& name) override {
        char id[261] = "";
        return mtpFile(handle_, idOf(folder).constData(), name.toUtf8().constData(), id) && *id &&
               mtpDeleteFile(handle_, id) == 1;
    }

protected:
    bool doFetch(const QString& folder, const QString& name, const QString& localFile) override {
        return mtpCopyFileFromDevice(handle_, idOf(folder).constData(), name.toUtf8().constData(),
                                     Paths::resolve(localFile).toUtf8().constData()) != 0;
    }
    bool doSend(const QString& localFile, const QString& folder, const QString& name) override {
        return mtpCopyFileToDevice(handle_, Paths::resolve(localFile).toUtf8().constData(), idOf(folder).constData(),
                                   name.toUtf8().constData()) != 0;
    }

private:
    QByteArray below(const QByteArray& parent, const QString& name) const {
        char id[261] = "";
        return mtpFolder(handle_, parent.constData(), name.toUtf8().constData(), id) ? QByteArray(id) : QByteArray();
    }
    QByteArray idOf(const QString& folder) const { // empty when it is missing
        QByteArray id = root_;
        for (const QString& name : partsOf(folder))
            if (!id.isEmpty())
                id = below(id, name);
        return id;
    }

    const int handle_;
    const QByteArray root_; // the map program's folder
};

// In the first storage: the phone's own memory.
bool makeMapFolder(Handheld& device) {
    QString folder = mapFolder;
    for (const DeviceStore::Entry& entry : device.list({}))
        if (entry.storage) {
            folder = Paths::join(entry.name, mapFolder);
            break;
        }
    const QTemporaryDir scratch;
    const QString empty = scratch.filePath(mapList);
    return Files::writeAll(empty, {}) && device.makeFolder(folder) && device.send(empty, folder, mapList);
}

// ---- through a folder ----

class FolderHandheld : public Handheld {
public:
    using Handheld::Handheld;

    std::vector<DeviceStore::Entry> list(const QString& folder) override {
        return store_->find(at(folder, QStringLiteral("*")));
    }
    bool makeFolder(const QString& folder) override {
        QString path;
        for (const QString& name : partsOf(root_) + partsOf(folder))
            if (path = Paths::join(path, name); !store_->makeFolder(path))
                return false;
        return true;
    }
    bool removeFolder(const QString& folder) override {
        if (partsOf(folder).isEmpty())
            return false;
        bool emptied = true;
        for (const DeviceStore::Entry& entry : list(folder))
            emptied = !entry.folder && store_->remove(at(folder, entry.name)) && emptied;
        return emptied && store_->removeFolder(at(folder, {}));
    }
    bool removeFile(const QString& folder, const QString& name) override {
        return Paths::isPlainName(name) && store_->remove(at(folder, name));
    }

protected:
    bool doFetch(const QString& folder, const QString& name, const QString& localFile) override {
        const auto found = store_->find(at(folder, name));
        const auto bytes = store_->read(at(folder, name));
        return bytes && found.size() == 1 && bytes->size() == found[0].size && Files::writeAll(localFile, *bytes);
    }
    bool doSend(const QString& localFile, const QString& folder, const QString& name) override {
        const auto bytes = Files::readAll(localFile);
        const QDateTime written = QFileInfo(Paths::resolve(localFile)).lastModified();
        const auto old = store_->find(at(folder, name)); // keeps its spelling
        return bytes && replaceOnDevice(*store_, at(folder, old.empty() ? name : old[0].name), *bytes, written);
    }
    QString at(const QString& folder, const QString& name) const { return Paths::join(root_, folder, name); }

    std::unique_ptr<DeviceStore> store_;
    QString root_; // on the store
};

class DriveHandheld : public FolderHandheld {
public:
    DriveHandheld(const QString& drive, const QString& name) : FolderHandheld(Drive, name, drive) {
        store_ = std::make_unique<FolderDevice>(drive);
    }

    bool FindDeviceFolders() override {
        if (!QDir(drive).exists()) {
            ShowError(QStringLiteral("%1 svarar inte. Anslut enheten och försök igen.").arg(name));
            return false;
        }
        const QString known = mapListOn(drive);
        QString list;
        if (known.isEmpty() &&
            messages().ask(QStringLiteral("Det finns ingen kartor.lst på %1.\n\n%2").arg(name, offer)) == Answer::Yes) {
            list = makeMapList();
            if (list.isEmpty()) {
                ShowError(QStringLiteral("Mappen Ritvy kan inte skapas på %1. Kontrollera att där finns plats, och att "
                                         "enheten inte är skrivskyddad.")
                              .arg(name));
                return false;
            }
        } else {
            list = messages().openFile(QStringLiteral("Visa var Kartor.lst finns..."), known.isEmpty() ? drive : known,
                                       QStringLiteral("Kartor (kartor.lst);;Alla filer (*)"));
        }
        if (list.isEmpty())
            return false;
        WriteSetting(mapListSetting, list);
        store_ = std::make_unique<FolderDevice>(Paths::folderOf(list));
        return true;
    }

private:
    // In the folder that is there, else at the top; a phone has a top for each of its storages.
    QString makeMapList() const {
        const QStringList tops = QStringList(drive) + Paths::findFolders(drive);
        for (const bool make : {false, true})
            for (const QString& top : tops)
                if (const QString folder = Paths::join(top, mapFolder); make || QDir(Paths::resolve(folder)).exists())
                    if (const QString list = Paths::join(folder, mapList);
                        Files::makeFolder(folder) && Files::writeAll(list, {}))
                        return Paths::resolve(list);
        return {};
    }
};

const QString fieldProgram = QStringLiteral("Pelvind");

class DesktopSyncHandheld : public FolderHandheld {
public:
    explicit DesktopSyncHandheld(std::unique_ptr<DeviceStore> store)
        : FolderHandheld(DesktopSync, QStringLiteral("Handdator")) {
        store_ = std::move(store);
    }

    bool FindDeviceFolders() override { return readIni(QStringLiteral("\\pdx")) || readShortcut(); }

private:
    bool readIni(const QString& folder) {
        const QString name = fieldProgram + QStringLiteral(".ini");
        const auto bytes = store_->read(Paths::join(folder, name));
        const QTemporaryDir local;
        const QString path = local.filePath(name);
        if (!bytes || !Files::writeAll(path, *bytes))
            return false;
        const CIni ini(path);
        const QString section = QStringLiteral("paths"),
                      maps = ini.value(section, QStringLiteral("rivy"), QStringLiteral("\\rivy"));
        root_ = ini.value(section, QStringLiteral("fastighet"), maps);
        return true;
    }
    // "25#"\Program Files\Pelvind\Pelvind.exe"": the ini file lies beside the program.
    bool readShortcut() {
        const QString own = ReadSetting(QStringLiteral("pdx.lnk"), QStringLiteral("\\windows\\pelvind.lnk"));
        for (const QString& folder :
             {QStringLiteral("\\Windows\\Start Menu\\Programs"), QStringLiteral("\\Windows\\Start Menu"),
              QStringLiteral("\\Windows"), Paths::folderOf(own)})
            if (const auto bytes = store_->read(Paths::join(folder, fieldProgram + QStringLiteral(".lnk")))) {
                QString line = Text::splitLines(Text::decode(*bytes)).value(0).trimmed();
                if (const qsizetype sign = line.indexOf(u'#'); sign >= 0)
                    line[sign] = u',';
                const QString program = Text::splitCommaText(line).value(1).trimmed().remove(u'"');
                return readIni(Paths::folderOf(program));
            }
        return false;
    }
};

} // namespace

QString mapListOn(const QString& drive) {
    constexpr int levels = 2; // below a phone's storages
    const QString root = Paths::resolve(drive), last = Paths::resolve(ReadSetting(mapListSetting));
    if (Paths::fileExists(last) && last.startsWith(root + u'/'))
        return last;
    QStringList folders{root};
    for (int level = 0; level <= levels; ++level) {
        QStringList below;
        for (const QString& folder : folders) {
            if (const QStringList found = Paths::find(folder, mapList); !found.isEmpty())
                return found.first();
            below += Paths::findFolders(folder);
        }
        folders = below;
    }
    return {};
}

std::unique_ptr<Handheld> openPortable(const QString& id, const QString& name) {
    messages().status(QStringLiteral("Searching for Ritvy on ") + name);
    Log(QStringLiteral("Letar efter Ritvy %1 - [%2]").arg(name, id));
    const int handle = mtpOpen(id.toUtf8().constData());
    char folder[261] = "";
    const bool found = handle && mtpRitvy(handle, folder);
    messages().status({});
    if (found)
        return std::make_unique<PortableHandheld>(handle, folder, name);
    if (!handle) {
        ShowError(QStringLiteral("Could not access %1\r\n\r\nLås upp enheten, tillåt filöverföring och försök igen.")
                      .arg(name));
        return nullptr;
    }
    const bool wanted = messages().ask(QStringLiteral("Ritvy not found on %1\n\n%2").arg(name, offer)) == Answer::Yes;
    const auto made = [&] {
        PortableHandheld whole(handle, "DEVICE", name); // closes it: it is opened once at a time
        return wanted && makeMapFolder(whole);
    }();
    if (!wanted)
        return nullptr;
    if (!made) {
        ShowError(QStringLiteral("Mappen Ritvy kan inte skapas på %1. Kontrollera att där finns plats.").arg(name));
        return nullptr;
    }
    const int again = mtpOpen(id.toUtf8().constData());
    if (again && mtpRitvy(again, folder))
        return std::make_unique<PortableHandheld>(again, folder, name);
    mtpClose(again);
    ShowError(QStringLiteral("%1 svarar inte. Anslut enheten och försök igen.").arg(name));
    return nullptr;
}

std::unique_ptr<Handheld> openDrive(const QString& root, const QString& name) {
    return std::make_unique<DriveHandheld>(root, name);
}

std::unique_ptr<Handheld> openDesktopSync() {
    auto store = FIOce::OpenDevice();
    return store ? std::make_unique<DesktopSyncHandheld>(std::move(store)) : nullptr;
}
