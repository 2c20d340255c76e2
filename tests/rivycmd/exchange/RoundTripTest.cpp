#include "tests/rivycmd/exchange/ExchangeProgram.h"

namespace {

const QString everything = QStringLiteral(";P L Y T;karta");

} // namespace

TEST_F(ExchangeProgram, BringsEveryObjectOutAndInAgain) {
    const QStringList before = objects();
    ASSERT_GT(before.size(), 20);
    const struct { const char *format, *file; } cases[]{{"V/G-KART", "karta.riv"}};
    for (const auto& [format, file] : cases) {
        SCOPED_TRACE(format);
        const QString word = QString::fromUtf8(format);
        EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: ") + word, {everything}).code, 0);
        const Result in = importMap(QStringLiteral("INFORMAT: %1\nRENSA_BASFIL: J").arg(word),
                                    QStringLiteral("P L Y T;") + QString::fromUtf8(file));
        EXPECT_EQ(in.code, 0) << in.page.toStdString();
        EXPECT_TRUE(in.page.contains(QStringLiteral("Alla koordinater innanför."))) << in.page.toStdString();
        EXPECT_EQ(objects(), before);
    }
}

TEST_F(ExchangeProgram, KeepsTheMapWhenNoFileCouldBeRead) {
    const auto before = mapFiles();
    QDir(path({})).mkdir(QStringLiteral("UT"));
    ASSERT_TRUE(Files::writeAll(out(QStringLiteral("fel.shp")), QByteArray(500, 'x')));
    for (const char* clear : {"J", "S"}) {
        const Result result = importMap(QStringLiteral("INFORMAT: SHAPE\nRENSA_BASFIL: ") + QString::fromUtf8(clear),
                                        QStringLiteral("L;fel.shp"));
        EXPECT_EQ(result.code, 1);
        EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Inte en ArcView shape fil.")));
        EXPECT_EQ(mapFiles(), before);
    }
}
