#include "maplib/project/FIOce.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

namespace {

// A device whose connection breaks when it is written to.
class BrokenDevice : public FolderDevice {
public:
    using FolderDevice::FolderDevice;
    bool write(const QString& path, QByteArrayView bytes) override {
        FolderDevice::write(path, bytes.first(bytes.size() / 2));
        return false;
    }
};

class Handheld : public testing::Test {
protected:
    Handheld() : home_(TestSupport::scratchHome()), home(home_->path()) {
        Files::makeFolder(Paths::join(home, QStringLiteral("dev\\Rivy")));
        use<FolderDevice>();
    }
    ~Handheld() override { FIOce::setDeviceMaker({}); }
    template <class Device> void use() {
        FIOce::setDeviceMaker([this] { return std::make_unique<Device>(Paths::join(home, QStringLiteral("dev"))); });
    }
    std::unique_ptr<QTemporaryDir> home_;
    QString home;
};

const QString onDevice = QStringLiteral("WinCe:\\Rivy\\lista.txt");

QString errorOf(const std::function<void()>& work) {
    try {
        work();
    } catch (const FileError& error) {
        return error.text();
    }
    return {};
}

} // namespace

TEST_F(Handheld, FilesGoThereAndBack) {
    for (const QStringList& lines : {QStringList{"Åkra", "Mo"}, QStringList{"Ny"}}) {
        MyFileCtrl::SaveStrings(onDevice, lines);
        EXPECT_EQ(MyFileCtrl::LoadStrings(onDevice), lines);
    }
    EXPECT_EQ(FIOce::FindEntries(QStringLiteral("\\Rivy\\*"), true).size(), 1u); // nothing temporary stays
}

TEST_F(Handheld, FoldersAreNoFilesAndOtherSpellingsAreLocal) {
    EXPECT_FALSE(MyFileCtrl::FileExists(QStringLiteral("WinCe:\\Rivy")));
    MyFileCtrl::SaveStrings(onDevice, {"A"});
    EXPECT_FALSE(MyFileCtrl::FileExists(QStringLiteral("wince:\\Rivy\\lista.txt")));
}

TEST_F(Handheld, ABrokenConnectionLeavesTheOldFile) {
    FIOce::SaveStrings(onDevice, {"gammal"});
    use<BrokenDevice>();
    EXPECT_EQ(errorOf([] { FIOce::SaveStrings(onDevice, {"ny och mycket längre"}); }),
              QStringLiteral("Kan ej skriva till filen: ") + onDevice);
    EXPECT_EQ(FIOce::LoadStrings(onDevice), QStringList{"gammal"});
    EXPECT_EQ(FIOce::FindEntries(QStringLiteral("\\Rivy\\*"), true).size(), 1u);
}

TEST_F(Handheld, FailuresAreTold) {
    EXPECT_EQ(errorOf([] { FIOce::LoadStrings(onDevice); }), QStringLiteral("Kan ej läsa filen: ") + onDevice);
    FIOce::setDeviceMaker([] { return nullptr; });
    EXPECT_EQ(errorOf([] { FIOce::FileExists(onDevice); }), QStringLiteral("Ingen kontakt med \"WinCe:\"."));
    FIOce::setDeviceMaker({});
    EXPECT_EQ(errorOf([] { FIOce::FileExists(onDevice); }),
              QStringLiteral("Ingen kontakt med \"WinCe:\". ActiveSynk ej installerad."));
}
