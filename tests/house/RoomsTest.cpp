// ARCHITECTURE.md draws the house; folders and includes must keep to it.
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {

// Folders in the order of the drawing: "maplib/", "maplib/geom/", ...
QStringList drawnRooms() {
    QStringList rooms;
    QString house;
    const QStringList text = Text::readLines(TestSupport::sourceFolder() + "/ARCHITECTURE.md").lines;
    for (qsizetype i = text.indexOf("```") + 1; i < text.size() && text[i] != "```"; ++i) {
        if (!text[i].startsWith(u' '))
            rooms << (house = text[i].section(u'/', 0, 0) + u'/');
        static const QRegularExpression folder(QStringLiteral("\\G  (\\w+/)"));
        for (auto all = folder.globalMatch(text[i]); all.hasNext();)
            rooms << house + all.next().captured(1);
    }
    return rooms;
}

} // namespace

TEST(House, everyFolderStandsInItsDrawing) {
    const QStringList drawn = drawnRooms();
    for (const QString& folder : QDir(TestSupport::sourceFolder()).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        EXPECT_TRUE(folder.startsWith("build") || drawn.contains(folder + u'/')) << folder.toStdString();
}

TEST(House, aRoomUsesOnlyWhatStandsAboveIt) {
    const QString source = TestSupport::sourceFolder();
    const QStringList order = drawnRooms();
    const auto floorOf = [&](const QString& file) { // the innermost room that the drawing names
        qsizetype best = -1;
        for (qsizetype i = 0; i < order.size(); ++i)
            if (file.startsWith(order[i]) && (best < 0 || order[i].size() > order[best].size()))
                best = i;
        return best;
    };
    ASSERT_GT(order.size(), 10);
    for (const QString& room : order) {
        if (room.count('/') > 1 || room == "tests/" || room == "bench/")
            continue;
        QDirIterator files(source + '/' + room, {"*.h", "*.cpp"}, QDir::Files, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString file = files.next().mid(source.size() + 1);
            if (file.endsWith("/main.cpp")) // brings the rooms together
                continue;
            for (const QString& line : Text::readLines(source + '/' + file).lines) {
                static const QRegularExpression include(QStringLiteral("^#include \"(.+/.+)\""));
                const QString used = include.match(line).captured(1);
                EXPECT_LE(floorOf(used), floorOf(file)) << file.toStdString() << " includes " << used.toStdString();
            }
        }
    }
}
