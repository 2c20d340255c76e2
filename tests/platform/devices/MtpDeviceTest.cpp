// A phone played by a table of functions: no real one is there.
#include "platform/devices/MtpDevice.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>

namespace {

struct Object {
    uint32_t parent;
    std::string name;
    bool folder;
    QByteArray bytes;
};
constexpr uint32_t card = 0x10001, top = 0xFFFFFFFF;
std::map<uint32_t, Object> objects;
bool plugged = true, circle = false; // DCIM (3) is then also a folder in Åre (4), which lies in it
uint32_t last = 100;

LIBMTP_mtpdevice_t* openPhone(LIBMTP_raw_device_t*) {
    auto* storage = static_cast<LIBMTP_devicestorage_t*>(calloc(1, sizeof(LIBMTP_devicestorage_t)));
    storage->id = card;
    storage->StorageDescription = strdup("Internt minne");
    auto* device = static_cast<LIBMTP_mtpdevice_t*>(calloc(1, sizeof(LIBMTP_mtpdevice_t)));
    device->storage = storage;
    return device;
}

const MtpFunctions phone{
    .detect =
        [](LIBMTP_raw_device_t** devices, int* count) {
            *devices = static_cast<LIBMTP_raw_device_t*>(calloc(1, sizeof(LIBMTP_raw_device_t)));
            *count = 1;
            return LIBMTP_ERROR_NONE;
        },
    .open = openPhone,
    .release =
        [](LIBMTP_mtpdevice_t* device) {
            free(device->storage->StorageDescription);
            free(device->storage);
            free(device);
        },
    .name = [](LIBMTP_mtpdevice_t*) { return strdup("Jonas telefon"); },
    .list =
        [](LIBMTP_mtpdevice_t*, uint32_t, uint32_t parent) {
            LIBMTP_file_t* first = nullptr;
            for (auto one = objects.rbegin(); plugged && one != objects.rend(); ++one)
                if (one->second.parent == parent || (circle && parent == 4 && one->first == 3)) {
                    auto* file = static_cast<LIBMTP_file_t*>(calloc(1, sizeof(LIBMTP_file_t)));
                    file->item_id = one->first;
                    file->filename = strdup(one->second.name.c_str());
                    file->filesize = uint64_t(one->second.bytes.size());
                    file->filetype = one->second.folder ? LIBMTP_FILETYPE_FOLDER : LIBMTP_FILETYPE_UNKNOWN;
                    file->modificationdate = 1700000000;
                    file->next = first;
                    first = file;
                }
            return first;
        },
    .read =
        [](LIBMTP_mtpdevice_t*, uint32_t id, MTPDataPutFunc put, void* to, LIBMTP_progressfunc_t shown,
           const void* data) {
            uint32_t taken = 0;
            QByteArray& bytes = objects[id].bytes;
            put(nullptr, to, uint32_t(bytes.size()), reinterpret_cast<unsigned char*>(bytes.data()), &taken);
            return plugged && !shown(taken, taken, data) ? 0 : -1;
        },
    .write =
        [](LIBMTP_mtpdevice_t*, MTPDataGetFunc get, void* from, LIBMTP_file_t* file, LIBMTP_progressfunc_t shown,
           const void* data) {
            QByteArray bytes(qsizetype(file->filesize) + 10, '\0');
            uint32_t given = 0;
            get(nullptr, from, uint32_t(bytes.size()), reinterpret_cast<unsigned char*>(bytes.data()), &given);
            if (!plugged || shown(given, file->filesize, data))
                return -1;
            objects[file->item_id = ++last] = {file->parent_id, file->filename, false, bytes.left(given)};
            return 0;
        },
    .rename =
        [](LIBMTP_mtpdevice_t*, uint32_t id, char* name) {
            objects[id].name = name;
            return plugged ? 0 : -1;
        },
    .makeFolder =
        [](LIBMTP_mtpdevice_t*, char* name, uint32_t parent, uint32_t) {
            objects[++last] = {parent, name, true, {}};
            return last;
        },
    .remove = [](LIBMTP_mtpdevice_t*, uint32_t id) { return plugged && objects.erase(id) ? 0 : -1; },
};

class MtpDeviceTest : public testing::Test {
protected:
    MtpDeviceTest() {
        plugged = true, circle = false;
        objects = {{1, {top, "Ritvy", true, {}}},
                   {2, {1, "kartor.lst", false, "Åby"}},
                   {3, {top, "DCIM", true, {}}},
                   {4, {3, "Åre", true, {}}}};
    }
    std::vector<MtpDevice::Found> found = MtpDevice::all(phone);
    DeviceStore& device = *found.at(0).device;
};

} // namespace

TEST_F(MtpDeviceTest, FilesComeAndGoByTheirPaths) {
    EXPECT_EQ(found[0].name, "Jonas telefon");
    ASSERT_EQ(device.find("\\*").size(), 1u);
    EXPECT_TRUE(device.find("*")[0].storage);
    EXPECT_EQ(device.find("Internt minne/*").size(), 2u);
    EXPECT_EQ(device.find("\\Internt minne\\Ritvy\\K*.lst").at(0).size, 4);
    EXPECT_EQ(device.read("Internt minne/Ritvy/kartor.lst"), QByteArray("Åby"));

    const QString file = "Internt minne/Ritvy/kartor.lst";
    ASSERT_TRUE(replaceOnDevice(device, file, "new", QDateTime::currentDateTime()));
    EXPECT_EQ(device.read(file), QByteArray("new"));
    EXPECT_EQ(device.find("Internt minne/Ritvy/*").size(), 1u);

    ASSERT_TRUE(device.makeFolder("Internt minne/Ritvy/Ekbacken"));
    ASSERT_TRUE(device.write("Internt minne/Ritvy/Ekbacken/a", "1"));
    EXPECT_FALSE(device.removeFolder("Internt minne/Ritvy/Ekbacken")) << "it is not empty";
    EXPECT_TRUE(device.remove("Internt minne/Ritvy/Ekbacken/a"));
    EXPECT_TRUE(device.removeFolder("Internt minne/Ritvy/Ekbacken"));
    EXPECT_FALSE(device.removeFolder("Internt minne") || device.write("a", "1") || device.makeFolder("b"));
}

TEST_F(MtpDeviceTest, AnUnpluggedPhoneKeepsItsFiles) {
    const QString file = "Internt minne/Ritvy/kartor.lst";
    ASSERT_TRUE(device.read(file).has_value());
    plugged = false;
    EXPECT_FALSE(device.read(file).has_value());
    EXPECT_FALSE(replaceOnDevice(device, file, "new"));
    EXPECT_FALSE(device.remove(file));
    EXPECT_EQ(objects[2].bytes, "Åby");
}

TEST_F(MtpDeviceTest, AFolderInItselfIsShownOnce) {
    circle = true;
    EXPECT_EQ(device.find("Internt minne/DCIM/*").size(), 1u);
    EXPECT_TRUE(device.find("Internt minne/DCIM/Åre/*").empty());
}
