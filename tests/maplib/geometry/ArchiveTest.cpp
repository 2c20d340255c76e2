#include "maplib/geometry/KartHant.h"
#include "tests/maplib/store/StoreFixture.h"

#include <QTemporaryDir>

namespace {

class PictureArchive : public MapTest {
protected:
    static void open(const char* objects) {
        mapStore().clear();
        QString error;
        ASSERT_TRUE(LagraFil::ReadText(QStringLiteral("karta bred\n") + QString::fromUtf8(objects), error));
        RivData::map().wide = true;
    }
    QTemporaryDir folder;
    QString file = folder.filePath("bild.LIB");
};

TEST_F(PictureArchive, KeepsWhatLiesInARectangle) {
    const struct {
        const char* map;
        Box box;
        const char* pasted; // at 1000,1000
    } cases[] = {
        {"linje 4 10,10 200,10\npunkt 2 500,500 mot 500,501\n", {0, 0, 100, 100}, "linje 4 1010,1010 1100,1010\n"},
        {"linje 4 70010,70010 70050,70010\n", {70000, 70000, 70100, 70100}, "linje 4 1010,1010 1050,1010\n"},
        {"linje 4 10,10 40000,10\n", {0, 0, 70000, 100}, "linje 4 1000,1000 40990,1000\n"},
    };
    for (const auto& [map, box, pasted] : cases) {
        open(map);
        const QString before = text();
        EXPECT_EQ(KartHant::SaveRectAsKarta(file, box), "");
        EXPECT_EQ(text(), before);
        open("");
        EXPECT_EQ(KartHant::PasteFromArchive(file, {1000, 1000}, {200000, 200000}, 1), "");
        EXPECT_EQ(text(), pasted) << map;
    }
}

TEST_F(PictureArchive, ACopyDoesNotTakeTheKeyOfItsOriginal) {
    const QByteArray key = QByteArray(64, '7');
    const QString square = QStringLiteral("yta 5 %1,10 %2,10 %2,90 %1,90 %1,10");
    const QString stand = square.arg(10).arg(90) + QStringLiteral(" attribut \"") + key + u'"';
    RivData::map().program.attributes = true;
    const auto paste = [&] { return KartHant::PasteFromArchive(file, {1000, 0}, {200000, 200000}, 1); };
    const auto stands = [&] { return mapStore().areasWithKey(key).size(); };
    open(qUtf8Printable(stand + u'\n'));
    ASSERT_EQ(stands(), 1u);
    ASSERT_EQ(KartHant::SaveRectAsKarta(file, {0, 0, 100, 100}), "");
    EXPECT_EQ(paste(), "");
    EXPECT_EQ(text().count("yta 5"), 2);
    EXPECT_EQ(stands(), 1u);
    open(""); // cut there, and put here
    EXPECT_EQ(paste(), "");
    EXPECT_EQ(stands(), 1u);
}

TEST_F(PictureArchive, RefusesWhatItCannotHold) {
    open("linje 4 10,10 70000,10\n");
    EXPECT_EQ(KartHant::SaveRectAsKarta(file, {0, 0, 70100, 100}), "Kan inte lagra. Utbredningen är för stor.");
    EXPECT_EQ(KartHant::SaveRectAsKarta(file, {0, 50, 100, 100}), "Rektangeln är tom.");
    EXPECT_FALSE(KartHant::ReadArchiveExtent(file));
}

} // namespace
