#include "platform/devices/Unpack.h"

#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFile>
#include <algorithm>
#include <minizip/unzip.h>

namespace Unpack {

namespace {

struct Closer {
    void operator()(void* archive) const { unzClose(archive); }
};
using ZipFile = std::unique_ptr<void, Closer>;

// Real files shrink to a tenth at best; what claims to be far larger than its archive only fills the disk.
constexpr qint64 harmless = 100 << 20, likely = 200;

// Each part of a name is checked: "../x", "C:\x" and "CON" lead elsewhere.
bool staysInside(const QString& name) {
    const QStringList parts = name.split(u'/');
    return std::all_of(parts.begin(), parts.end(), [](const QString& part) { return Paths::isPlainName(part); });
}

QString unpackBytes(unzFile archive, const Item& item, const QString& path) {
    Files::AtomicWriter writer(path);
    QByteArray buffer(1 << 16, Qt::Uninitialized);
    qint64 size = 0;
    for (int read; (read = unzReadCurrentFile(archive, buffer.data(), unsigned(buffer.size()))) != 0;) {
        if (read < 0)
            return QStringLiteral("skadad");
        size += read;
        if (size > item.size)
            return QStringLiteral("större än arkivet säger");
        if (LongRun::stopAsked())
            return QStringLiteral("avbruten");
        if (!writer.write(QByteArrayView(buffer).first(read)))
            return writer.error();
    }
    if (unzCloseCurrentFile(archive) != UNZ_OK || size != item.size)
        return QStringLiteral("skadad");
    return writer.commit() ? QString() : writer.error();
}

QString unpackItem(unzFile archive, const Item& item, const QString& folder) {
    const bool isFolder = item.name.endsWith(u'/');
    const QString name = isFolder ? item.name.chopped(1) : item.name;
    if (!staysInside(name))
        return QStringLiteral("otillåtet namn");
    const QString path = Paths::join(folder, name);
    if (!Files::makeFolder(isFolder ? path : Paths::folderOf(path)))
        return QStringLiteral("mappen kan inte skapas");
    if (isFolder)
        return {};
    if (item.size > harmless && item.size / std::max<qint64>(item.packed, 1) > likely)
        return QStringLiteral("orimligt stor");
    if (unzOpenCurrentFile(archive) != UNZ_OK)
        return QStringLiteral("skadad eller krypterad");
    return unpackBytes(archive, item, path);
}

} // namespace

std::optional<int> zip(const QString& archive, const QString& folder, const std::function<void(const Item&)>& done) {
    const ZipFile file(unzOpen64(QFile::encodeName(Paths::resolve(archive)).constData()));
    if (!file)
        return std::nullopt;
    int count = 0;
    for (int status = unzGoToFirstFile(file.get()); status == UNZ_OK; status = unzGoToNextFile(file.get())) {
        unz_file_info64 info;
        char name[4096];
        if (unzGetCurrentFileInfo64(file.get(), &info, name, sizeof name, nullptr, 0, nullptr, 0) != UNZ_OK)
            break;
        ++count;
        constexpr int utf8 = 0x800;
        const qsizetype length = std::min<qsizetype>(info.size_filename, sizeof name - 1);
        Item item;
        item.name =
            info.flag & utf8 ? QString::fromUtf8(name, length) : Text::decode({name, length}, Text::CodePage::Oem850);
        item.name.replace(u'\\', u'/');
        item.size = qint64(info.uncompressed_size);
        item.packed = qint64(info.compressed_size);
        item.error = unpackItem(file.get(), item, folder);
        if (done)
            done(item);
    }
    return count;
}

} // namespace Unpack
