#include "kvstod2/exchange/paradox/PxLib.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

extern "C" {
#include <paradox.h>
}

namespace {

// Memory comes zeroed: pxlib reads some of what it never wrote.
void* zeroed(pxdoc_t*, size_t size, const char*) {
    return calloc(1, size);
}
void* resized(pxdoc_t*, void* memory, size_t size, const char*) {
    return realloc(memory, size);
}
void freed(pxdoc_t*, void* memory) {
    free(memory);
}
void ignored(pxdoc_t*, int, const char*, void*) {}

struct Closer {
    void operator()(pxdoc_t* document) const {
        PX_close(document);
        PX_delete(document);
    }
    void operator()(FILE* file) const { fclose(file); }
};
using Document = std::unique_ptr<pxdoc_t, Closer>;
using MemoryFile = std::unique_ptr<FILE, Closer>;

Document document() {
    return Document(PX_new3(ignored, zeroed, resized, freed, nullptr));
}

} // namespace

namespace PxLib {

QByteArray primaryIndex(const QByteArray& table, int keyFields) {
    const MemoryFile from(fmemopen(const_cast<char*>(table.constData()), size_t(table.size()), "rb"));
    const Document rows = document();
    if (!from || !rows || PX_open_fp(rows.get(), from.get()) != 0)
        return {};

    auto* fields = static_cast<pxfield_t*>(zeroed(nullptr, sizeof(pxfield_t) * size_t(keyFields), nullptr));
    int keyLength = 0;
    for (int i = 0; i < keyFields; ++i) {
        fields[i] = *PX_get_field(rows.get(), i);
        fields[i].px_fname = strdup(fields[i].px_fname);
        keyLength += fields[i].px_ftype == pxfBCD ? decimalBytes : fields[i].px_flen;
    }
    // An entry for each block of the table, in blocks of 2 KB, and those of the levels above.
    constexpr qint64 block = 2048;
    const qint64 blocks = table.size() / 1024, entries = std::max<qint64>((block - 6) / (keyLength + 6), 2);
    QByteArray bytes(block * (4 + 2 * blocks / entries), '\0');
    {
        const MemoryFile to(fmemopen(bytes.data(), size_t(bytes.size()), "w+b"));
        const Document index = document(); // writes its last block when it is closed
        if (!to || PX_create_fp(index.get(), fields, keyFields, to.get(), pxfFileTypPrimIndex) != 0 ||
            PX_write_primary_index(rows.get(), index.get()) != 0 || fflush(to.get()) != 0)
            return {};
    }
    quint16 used = 0;
    memcpy(&used, bytes.constData() + 0x0C, sizeof used);
    return bytes.left(block * (1 + used));
}

QByteArray packDecimal(const QString& number, int decimals) {
    QByteArray text = number.toLatin1(), stored(decimalBytes, '\0');
    if (!text.contains('.')) // without one the digits would be taken for decimals
        text += '.';
    static const Document codec = document();
    PX_put_data_bcd(codec.get(), stored.data(), decimals, text.data());
    return stored;
}

QString unpackDecimal(QByteArrayView stored, int decimals) {
    QByteArray bytes = stored.toByteArray();
    char* text = nullptr;
    static const Document codec = document();
    PX_get_data_bcd(codec.get(), reinterpret_cast<unsigned char*>(bytes.data()), decimals, &text);
    QString number = QString::fromLatin1(text ? text : "");
    free(text);
    if (number.endsWith(u'.'))
        number.chop(1);
    return number;
}

} // namespace PxLib
