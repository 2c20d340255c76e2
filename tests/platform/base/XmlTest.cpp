#include "platform/base/Xml.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Xml, FilesOfBothEncodingsAreRead) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.xml");
    const QByteArray body = "<plan><avd nr='1' namn='Bj\xF6rk'>\xC5s</avd><avd nr=''/></plan>";
    const QByteArray ansi = "<?xml version=\"1.0\" encoding=\"Windows-1252\"?>\r\n" + body;
    for (const QByteArray& file : {ansi, QString::fromLatin1(body).toUtf8()}) {
        ASSERT_TRUE(Files::writeAll(path, file));
        const auto document = Xml::load(path);
        ASSERT_TRUE(document);
        const auto stands = Xml::select(*document, "//avd");
        ASSERT_EQ(stands.size(), 2u);
        EXPECT_EQ(Xml::attribute(stands[0], "namn"), QStringLiteral("Björk"));
        EXPECT_EQ(Xml::text(stands[0]), QStringLiteral("Ås"));
        EXPECT_EQ(Xml::attribute(stands[1], "nr"), QString(""));
        EXPECT_EQ(Xml::attribute(stands[1], "namn"), std::nullopt);
        EXPECT_TRUE(Xml::select(*document, "//avd[").empty());
    }
}

TEST(Xml, AFileThatIsNoneIsReportedWithItsPlace) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.xml");
    ScriptedMessages said;
    EXPECT_FALSE(Xml::load(path)); // no file
    EXPECT_TRUE(said.last().startsWith("Error: Kunde inte läsa in\r\n\"" + path)) << said.last().toStdString();
    ASSERT_TRUE(Files::writeAll(path, "<a>\n  <b></c>\n</a>"));
    EXPECT_FALSE(Xml::load(path));
    EXPECT_TRUE(said.last().contains("rad 2, kolumn ")) << said.last().toStdString();
    said.clear();
    QString problem;
    EXPECT_FALSE(Xml::load(path, &problem));
    EXPECT_TRUE(problem.contains("rad 2"));
    EXPECT_EQ(said.said(), QStringList());
}
