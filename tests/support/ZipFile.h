// Zip archives for tests, with any names.
#pragma once

#include <QByteArray>
#include <QFile>
#include <QString>
#include <gtest/gtest.h>
#include <minizip/zip.h>
#include <utility>
#include <vector>

inline void makeZip(const QString& path, const std::vector<std::pair<QByteArray, QByteArray>>& items) {
    zipFile archive = zipOpen64(QFile::encodeName(path).constData(), APPEND_STATUS_CREATE);
    ASSERT_TRUE(archive) << path.toStdString();
    for (const auto& [name, bytes] : items) {
        constexpr int utf8 = 0x800, version = 20;
        const zip_fileinfo info{};
        ASSERT_EQ(zipOpenNewFileInZip4_64(archive, name.constData(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                          Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY,
                                          nullptr, 0, version, utf8, 0),
                  ZIP_OK);
        ASSERT_EQ(zipWriteInFileInZip(archive, bytes.constData(), unsigned(bytes.size())), ZIP_OK);
        ASSERT_EQ(zipCloseFileInZip(archive), ZIP_OK);
    }
    ASSERT_EQ(zipClose(archive, nullptr), ZIP_OK);
}
