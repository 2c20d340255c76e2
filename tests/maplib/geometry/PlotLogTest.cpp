#include "maplib/geometry/KartHant.h"
#include "maplib/symbology/LagraMan.h"
#include "tests/maplib/draw/Recorder.h"
#include "tests/maplib/store/StoreFixture.h"
#include "tests/support/TestSupport.h"

#include "maplib/draw/Grafikli.h"

namespace {

class PlotLogOnMap : public MapTest {
protected:
    PlotLogOnMap() {
        RivData::SelectAll();
        RivData::map().unitMm = 0.1;
        TManerDef line(ObjectType::Line), area(ObjectType::Area);
        for (int code : {5, 7}) {
            line.Code = area.Code = code;
            line.Pen[0].Width = float(code);
            line.Pen[0].Cmyk = area.Pen[0].Cmyk = {qint8(code), 0, 0, 0};
            LagraMan::Set()->add(line);
            LagraMan::Set()->add(area);
        }
    }
    QString write(const char* name, QByteArrayView bytes) const {
        const QString path = home->filePath(QString::fromUtf8(name));
        EXPECT_TRUE(Files::writeAll(path, bytes));
        return path;
    }
    QString log(const char* text) const { return write("LOGG.INS", QByteArrayView(text)); }
    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
};

} // namespace

TEST_F(PlotLogOnMap, ALogDrawsItsCodesInTheLookThatItNames) {
    load(QStringLiteral("linje 5 0,0 100,0\nlinje 7 0,50 100,50\n"));
    Recorder seen;
    seen.pens = true;
    const Grafikli::Scope keep;
    Grafikli::SetDriver(&seen);
    EXPECT_TRUE(KartHant::DrawPlotLog(
        log("FIL=Karta\r\nLAGER=Vägar\r\nL5(7) - 0.5 \r\nL7 A000 \" \r\nL5(N-9) - \r\nL5 50 \r\n"), true));
    const QString lines = seen.all();
    EXPECT_TRUE(lines.contains(QStringLiteral("C 7 0 0 0"))) << lines.toStdString();
    EXPECT_TRUE(lines.contains(QStringLiteral("W 0.5,M 0 0,L 100 0")) || lines.contains(QStringLiteral("W 0.5")))
        << lines.toStdString();
    EXPECT_TRUE(lines.contains(QStringLiteral("C 100 0 0 0")));
    const QString said = messages.said().join(u'\n');
    EXPECT_TRUE(said.contains(QStringLiteral("Nivå i manéret ej definierad")));
    EXPECT_TRUE(said.contains(QStringLiteral("Rad nr= 6")));
}

TEST_F(PlotLogOnMap, TheCheckNamesWhatALogLeavesOut) {
    load(QStringLiteral("linje 5 0,0 100,0\nyta 7 0,0 9,0 9,9 0,0\n"));
    const auto says = [&](const char* text, const char* said) {
        messages.answer(Answer::Yes);
        const bool ok = KartHant::CheckPlotLog(log(text), true, false);
        EXPECT_TRUE(messages.last().contains(QString::fromUtf8(said))) << messages.last().toStdString();
        return ok;
    };
    EXPECT_TRUE(says("FIL=a\nL5 \n", "Följande saknades i logfilen\n Y7\n"));
    EXPECT_TRUE(says("FIL=a\nL5 \nY7 - \n", "Inget saknades i logfilen"));
    EXPECT_FALSE(says("L5 \nFIL=a\n", "\"FIL=\" saknas"));
    EXPECT_FALSE(says("FIL=a\nL400 \n", "Rad nr= 2"));
    EXPECT_FALSE(says("FIL=a\nL5 50 \n", "EJ CMYK-koder"));
}
