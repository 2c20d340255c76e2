#include "tests/rivycmd/exchange/ExchangeProgram.h"

namespace {

const QString everything = QStringLiteral(";P L Y T;karta");

} // namespace

TEST_F(ExchangeProgram, BringsEveryObjectOutAndInAgain) {
    const QStringList before = objects();
    ASSERT_GT(before.size(), 20);
    const QString named = QStringLiteral("SELEKT: A 'R IMPORT'\nRENSA_BASFIL: J\nINFORMAT: ");
    const struct {
        const char *format, *file, *out, *in;
    } cases[]{{"V/G-KART", "karta.riv", "", ""}, {"MIF", "karta.mif", "F_PARA: 6 'R SKOG'", ""}};
    for (const auto& [format, file, out, in] : cases) {
        SCOPED_TRACE(format);
        const QString word = QString::fromUtf8(format);
        EXPECT_EQ(exportMap(QStringLiteral("UTFORMAT: %1 ").arg(word) + QLatin1String(out), {everything}).code, 0);
        const Result back =
            importMap(named + word + u' ' + QLatin1String(in), QStringLiteral("P L Y T;") + QString::fromUtf8(file));
        EXPECT_EQ(back.code, 0) << back.page.toStdString();
        EXPECT_TRUE(back.page.contains(QStringLiteral("Alla koordinater innanför."))) << back.page.toStdString();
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
