#include "plan/data/property/FileSwap.h"
#include "platform/base/Files.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <gtest/gtest.h>

#ifdef Q_OS_UNIX
#include <sys/wait.h>
#include <unistd.h>

TEST(FileSwapTest, AProgramThatDiesHalfwayHasChangedNothing) {
    const auto home = TestSupport::scratchHome();
    const QString folder = home->filePath("Skog");
    ASSERT_TRUE(Files::makeFolder(folder));
    const auto write = [&](const char* name) { return Files::writeAll(folder + '/' + name, name); };
    const auto contents = [&] {
        QStringList all;
        for (const QString& name : QDir(folder).entryList(QDir::Files))
            all << name + '=' + QString::fromLatin1(Files::readAll(folder + '/' + name).value_or("?"));
        return all.join(' ');
    };
    const auto swapBoth = [&](FileSwap& swap) {
        swap.replace(folder + "/A.btr", folder + "/A.TMP", folder + "/A.DEL");
        swap.replace(folder + "/B.btr");
    };
    ASSERT_TRUE(write("A.btr") && write("B.btr") && write("A.TMP"));
    const pid_t other = fork();
    if (other == 0) {
        FileSwap swap(folder);
        swapBoth(swap);
        _exit(0); // without any tidying up
    }
    waitpid(other, nullptr, 0);
    EXPECT_TRUE(contents().contains("A.btr=A.TMP"));
    EXPECT_TRUE(FileSwap::recover(folder));
    EXPECT_TRUE(contents().startsWith("A.btr=A.btr ")) << contents().toStdString();
    EXPECT_TRUE(contents().contains("B.btr=B.btr"));
    EXPECT_FALSE(FileSwap::recover(folder));

    ASSERT_TRUE(write("A.TMP"));
    FileSwap swap(folder);
    swapBoth(swap);
    swap.commit();
    EXPECT_TRUE(contents().startsWith("A.btr=A.TMP A.DEL=A.btr REGISTER.LCK=")) << contents().toStdString();
}
#endif
