// A folder plays the phone, through the C interface.
#include "kvstod2/exchange/devices/PortableDevice.h"
#include "kvstod2/kvstod2.h"

#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Settings.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <gtest/gtest.h>

#include <cstring>

namespace {

const QString devices = Settings::root + "\\Portabla enheter";

// The library has settings of its own and reads their place once.
const QTemporaryDir settingsFolder;
const QString settingsFile = settingsFolder.filePath("settings.ini");
const bool named = qputenv("GRANSYN_SETTINGS", settingsFile.toUtf8());

class Devices : public testing::Test {
protected:
    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
    QDir phone{home->filePath("phone")};
    int handle = 0;

    void SetUp() override {
        put("DCIM/1/a.jpg", "picture");
        put("Program/Ritvy/kartor.lst", "Ekbacken");
        put("Program/Ritvy/Ekbacken/Ekba0101.KAR", "map");
        put("Program/Ritvy/a;b/x", "x");
        Settings::setFile(settingsFile);
        Settings::setText(devices, "Lots; telefon", phone.path());
        SetPaths(home->path().toUtf8().data(), home->path().toUtf8().data(), "", "");
    }
    void put(const QString& path, const QByteArray& bytes) {
        phone.mkpath(QFileInfo(path).path());
        Files::writeAll(phone.filePath(path), bytes);
    }
    QByteArray get(const QString& path) { return Files::readAll(phone.filePath(path)).value_or("none"); }
    // The id of the map program's folder.
    QByteArray open() {
        char names[100], ids[100], id[261] = "";
        EXPECT_GT(mtpDevices(100, names, ids), 0);
        EXPECT_STREQ(names, "Lots, telefon");
        handle = mtpOpen(ids);
        EXPECT_GT(handle, 0);
        return mtpRitvy(handle, id) == -1 ? id : "none";
    }
    QByteArray find(const QByteArray& parent, const char* name) {
        char id[261] = "";
        EXPECT_EQ(mtpFile(handle, parent.data(), name, id), -1);
        return id;
    }
};

} // namespace

TEST_F(Devices, TheMapProgramIsFoundListedFilledAndEmptied) {
    const QByteArray ritvy = open();
    const QByteArray property = find(ritvy, "EKBACKEN"), map = find(property, "ekba0101.kar");
    EXPECT_FALSE(property.isEmpty() || map.isEmpty());
    EXPECT_EQ(find(ritvy, "no such"), "");

    char folders[100];
    EXPECT_EQ(mtpSubfolders(handle, ritvy.data(), folders, sizeof folders), 8) << "a name with ; would be two";
    EXPECT_STREQ(folders, "Ekbacken");
    EXPECT_EQ(mtpSubfolders(handle, ritvy.data(), folders, 4), 8);
    EXPECT_STREQ(folders, "Ekb");

    MtpFileEntry entries[3] = {};
    ASSERT_EQ(mtpFiles(handle, ritvy.data(), "*.LST", entries, 2), 3);
    EXPECT_EQ(entries[0].attributes, 0u) << "no room, nothing copied";
    ASSERT_EQ(mtpFiles(handle, ritvy.data(), "*.LST", entries, 3), 3);
    EXPECT_EQ(QString::fromUtf16(reinterpret_cast<char16_t*>(entries[2].name)), "kartor.lst");
    EXPECT_EQ(entries[2].attributes, 0x80u);
    EXPECT_EQ(entries[2].sizeLow, 8u);
    EXPECT_EQ(entries[0].attributes, 0x10u);
    const quint64 ticks = quint64(entries[2].written[1]) << 32 | entries[2].written[0];
    const qint64 seconds = qint64(ticks / 10000000) - 11644473600;
    EXPECT_LT(std::abs(seconds - QDateTime::currentSecsSinceEpoch()), 100);

    const QByteArray local = home->filePath("lokal.txt").toUtf8();
    Files::writeAll(local, "Åkerby");
    EXPECT_EQ(mtpCreateFolder(handle, ritvy.data(), "Ny"), 0xFFFF);
    EXPECT_EQ(mtpCreateFolder(handle, ritvy.data(), "ny"), 0xFFFF);
    EXPECT_EQ(mtpCopyFileToDevice(handle, local.data(), ritvy.data(), "KARTOR.LST"), 0xFFFF);
    EXPECT_EQ(get("Program/Ritvy/kartor.lst"), "Åkerby");
    EXPECT_EQ(mtpCopyFileFromDevice(handle, property.data(), "ekba0101.kar", local.data()), 0xFFFF);
    EXPECT_EQ(Files::readAll(local), QByteArray("map"));
    EXPECT_EQ(mtpCopyFileFromDevice1(handle, find(ritvy, "kartor.lst").data(), local.data()), 0xFFFF);
    EXPECT_EQ(Files::readAll(local), QByteArray("Åkerby"));

    EXPECT_EQ(mtpDeleteFile(handle, map.data()), 1);
    EXPECT_EQ(mtpDeleteFolder(handle, property.data()), 1);
    EXPECT_FALSE(phone.exists("Program/Ritvy/Ekbacken"));
    EXPECT_EQ(mtpDeleteFolder(handle, "DEVICE"), 0);
    mtpClose(handle);
    mtpClose(handle);
    EXPECT_EQ(mtpDeleteFolder(handle, ritvy.data()), 0);
    const int before = handle;
    open();
    EXPECT_GT(handle, before);
}

TEST_F(Devices, WhatLeadsElsewhereOrIsMissingIsRefused) {
    const QByteArray ritvy = open(), local = home->filePath("kept").toUtf8();
    char id[261];
    Files::writeAll(local, "old");
    EXPECT_EQ(mtpFolder(handle, "../..", "tmp", id), 0);
    EXPECT_EQ(mtpFolder(handle, "o99", "tmp", id), 0);
    EXPECT_EQ(mtpFolder(handle, nullptr, "tmp", id) + mtpFolder(handle, ritvy.data(), "", id) +
                  mtpFolder(99, ritvy.data(), "a", id) + mtpRitvy(handle, nullptr) + mtpOpen("") + mtpOpen("x"),
              0);
    EXPECT_EQ(mtpCreateFolder(handle, ritvy.data(), "../../ut"), 0);
    EXPECT_EQ(mtpCopyFileToDevice(handle, local.data(), ritvy.data(), "..\\ut"), 0);
    EXPECT_EQ(mtpCopyFileToDevice(handle, "no such file", ritvy.data(), "kartor.lst"), 0);
    EXPECT_EQ(mtpCopyFileToDevice(handle, local.data(), ritvy.data(), "Ekbacken"), 0) << "a folder stays a folder";
    EXPECT_EQ(get("Program/Ritvy/kartor.lst"), "Ekbacken");
    EXPECT_EQ(mtpCopyFileFromDevice(handle, ritvy.data(), "no such", local.data()), 0);
    EXPECT_EQ(Files::readAll(local), QByteArray("old"));
}

TEST_F(Devices, TheFolderOfLastTimeIsAskedFirst) {
    const auto remembered = [&] { return CIni(home->filePath("MTP.INI")).value("Lots, telefon", "Ritvy"); };
    open();
    EXPECT_EQ(remembered(), "Program/Ritvy");
    put("A/Ritvy/kartor.lst", ""); // would be found first
    const QByteArray again = open();
    EXPECT_FALSE(find(again, "Ekbacken").isEmpty());
    phone.rename("Program/Ritvy", "Program/Old");
    EXPECT_EQ(find(open(), "Ekbacken"), "");
    EXPECT_EQ(remembered(), "A/Ritvy");

    // Only the first of that name counts; the other name is then tried.
    phone.remove("A/Ritvy/kartor.lst");
    phone.rename("A/Ritvy", "A/Other");
    put("B/Ritvy/x", ""), put("C/Ritvy/kartor.lst", ""), put("D/PDX/kartor.lst", "");
    open();
    EXPECT_EQ(remembered(), "D/PDX");
}

namespace {

// Fails from the call `left` on, as an unplugged device does.
class Unplugged : public FolderDevice {
public:
    Unplugged(const QString& folder, int& left) : FolderDevice(folder), left_(left) {}
    std::vector<Entry> find(const QString& mask) override {
        return here() ? FolderDevice::find(mask) : std::vector<Entry>();
    }
    std::optional<QByteArray> read(const QString& path) override {
        return here() ? FolderDevice::read(path) : std::nullopt;
    }
    bool write(const QString& path, QByteArrayView bytes) override {
        return here() && FolderDevice::write(path, bytes);
    }
    bool move(const QString& from, const QString& to) override { return here() && FolderDevice::move(from, to); }
    bool remove(const QString& path) override { return here() && FolderDevice::remove(path); }
    bool setTime(const QString& path, const QDateTime& time) override {
        return here() && FolderDevice::setTime(path, time);
    }
    bool makeFolder(const QString& path) override { return here() && FolderDevice::makeFolder(path); }
    bool removeFolder(const QString& path) override { return here() && FolderDevice::removeFolder(path); }

private:
    bool here() { return left_-- > 0; }
    int& left_;
};

} // namespace

TEST_F(Devices, PulledOutAtAnyMomentNothingIsLost) {
    const QString local = home->filePath("local");
    for (int calls = 0;; ++calls) {
        int left = 1000;
        PortableDevice device(std::make_unique<Unplugged>(phone.path(), left), "x");
        Files::writeAll(local, "new");
        put("Program/Ritvy/kartor.lst", "old");
        left = calls;
        const bool copied = !device.CopyFileToDevice(local, device.mapFolder(), "kartor.lst").isEmpty();
        const bool ended = left > 0;
        const bool kept = phone.exists("Program/Ritvy/kartor.lst") || phone.exists("Program/Ritvy/kartor.$$$");
        EXPECT_TRUE(kept) << calls;
        EXPECT_TRUE(!copied || get("Program/Ritvy/kartor.lst") == "new") << calls;

        left = calls;
        Files::writeAll(local, "mine");
        const bool fetched = device.CopyFileFromDevice(device.FindFile(device.mapFolder(), "kartor.lst"), local);
        EXPECT_EQ(Files::readAll(local) != QByteArray("mine"), fetched) << calls;
        if (ended)
            break;
    }
}
