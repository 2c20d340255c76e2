#include "platform/devices/Archive.h"

#include "platform/base/Files.h"
#include "platform/base/Links.h"
#include "platform/base/Paths.h"

#include <QFile>
#include <libdeflate.h>
#include <libgcab.h>
#include <minizip/zip.h>

namespace {

// minizip writes the frame; libdeflate packs in a sixth of the time, and smaller.
class ZipArchive : public Archive {
public:
    explicit ZipArchive(const QString& path)
        : path_(path), temporary_(path + Files::unfinished),
          packer_(libdeflate_alloc_compressor(9), libdeflate_free_compressor) {
        Links::clear(temporary_);
        archive_ = zipOpen64(QFile::encodeName(temporary_).constData(), APPEND_STATUS_CREATE);
    }
    ~ZipArchive() override {
        if (!archive_)
            return;
        zipClose(archive_, nullptr);
        Files::remove(temporary_);
    }
    bool isOpen() const { return archive_; }

    bool add(const QString& name, QByteArrayView bytes, const QDateTime& written) override {
        constexpr int utf8 = 1 << 11, unixVersion = 3 << 8 | 20; // else readers take the names for another code page
        QByteArray packed(qsizetype(libdeflate_deflate_compress_bound(packer_.get(), size_t(bytes.size()))),
                          Qt::Uninitialized);
        packed.resize(qsizetype(libdeflate_deflate_compress(packer_.get(), bytes.data(), size_t(bytes.size()),
                                                            packed.data(), size_t(packed.size()))));
        zip_fileinfo info{};
        const QDate date = written.date();
        const QTime time = written.time();
        info.tmz_date = {uInt(time.second()), uInt(time.minute()),    uInt(time.hour()),
                         uInt(date.day()),    uInt(date.month() - 1), uInt(date.year())};
        info.external_fa = 0100644u << 16;
        const uLong sum = libdeflate_crc32(0, bytes.data(), size_t(bytes.size()));
        const bool ok = zipOpenNewFileInZip4_64(archive_, name.toUtf8().constData(), &info, nullptr, 0, nullptr, 0,
                                                nullptr, Z_DEFLATED, 9, 1, -MAX_WBITS, DEF_MEM_LEVEL,
                                                Z_DEFAULT_STRATEGY, nullptr, 0, unixVersion, utf8, 1) == ZIP_OK &&
                        zipWriteInFileInZip(archive_, packed.constData(), unsigned(packed.size())) == ZIP_OK &&
                        zipCloseFileInZipRaw64(archive_, ZPOS64_T(bytes.size()), sum) == ZIP_OK;
        return ok || fail(QStringLiteral("%1 kan inte skrivas").arg(path_));
    }
    bool finish() override {
        const bool closed = zipClose(std::exchange(archive_, nullptr), nullptr) == ZIP_OK;
        if (closed && error_.isEmpty() && Files::rename(temporary_, path_))
            return true;
        Files::remove(temporary_);
        return fail(QStringLiteral("%1 kan inte skrivas").arg(path_));
    }

private:
    const QString path_, temporary_;
    std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer_;
    zipFile archive_;
};

struct Unref {
    void operator()(void* object) const { g_object_unref(object); }
};
template <class T> using Held = std::unique_ptr<T, Unref>;

// The library can write a whole cabinet only; it is made in memory, so that a failed one leaves the old file.
class CabArchive : public Archive {
public:
    explicit CabArchive(const QString& path)
        : path_(path), cabinet_(gcab_cabinet_new()), folder_(gcab_folder_new(GCAB_COMPRESSION_MSZIP)) {}

    bool add(const QString& name, QByteArrayView bytes, const QDateTime& written) override {
        GBytes* content = g_bytes_new(bytes.data(), gsize(bytes.size()));
        const Held<GCabFile> file(
            gcab_file_new_with_bytes(QString(name).replace(u'/', u'\\').toUtf8().constData(), content));
        g_bytes_unref(content);
        GDateTime* date = g_date_time_new_from_unix_local(written.toSecsSinceEpoch());
        gcab_file_set_date_time(file.get(), date);
        g_date_time_unref(date);
        gcab_file_set_attributes(file.get(), GCAB_FILE_ATTRIBUTE_ARCH | GCAB_FILE_ATTRIBUTE_NAME_IS_UTF);
        return gcab_folder_add_file(folder_.get(), file.get(), FALSE, nullptr, nullptr) ||
               fail(QStringLiteral("%1 får inte plats i arkivet").arg(name));
    }
    bool finish() override {
        const Held<GOutputStream> stream(g_memory_output_stream_new_resizable());
        if (!error_.isEmpty() || !gcab_cabinet_add_folder(cabinet_.get(), folder_.get(), nullptr) ||
            !gcab_cabinet_write_simple(cabinet_.get(), stream.get(), nullptr, nullptr, nullptr, nullptr) ||
            !g_output_stream_close(stream.get(), nullptr, nullptr))
            return fail(QStringLiteral("%1 kan inte packas").arg(path_));
        GBytes* bytes = g_memory_output_stream_steal_as_bytes(G_MEMORY_OUTPUT_STREAM(stream.get()));
        gsize size = 0;
        const void* data = g_bytes_get_data(bytes, &size);
        const bool written =
            Files::writeAll(path_, QByteArrayView(static_cast<const char*>(data), qsizetype(size)), &error_);
        g_bytes_unref(bytes);
        return written;
    }

private:
    const QString path_;
    Held<GCabCabinet> cabinet_;
    Held<GCabFolder> folder_;
};

} // namespace

std::unique_ptr<Archive> Archive::create(const QString& path, QString* error) {
    if (Paths::extensionOf(path).compare(QStringLiteral(".cab"), Qt::CaseInsensitive) == 0)
        return std::make_unique<CabArchive>(Paths::resolve(path));
    auto archive = std::make_unique<ZipArchive>(Paths::resolve(path));
    if (archive->isOpen())
        return archive;
    *error = QStringLiteral("%1 kan inte skapas").arg(path);
    return nullptr;
}
