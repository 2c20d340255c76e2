#include "maplib/MapSession.h"
#include "maplib/state/RivData.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/cmd/FrmKarLa.h"
#include "rivycmd/cmd/frProjektion.h"

#include <gtest/gtest.h>

using namespace KontKomm;

namespace {

// As written back after reading; "-!" when it is not valid.
QString again(const char* function, const QString& text) {
    CheckParameters para;
    const CheckFunction* f = KontHant::FindFunction(QString::fromUtf8(function));
    return ParseParameters(*f, text, para) ? FunctionParameters(*f, para) : QStringLiteral("-!");
}

} // namespace

TEST(CheckParameters, EveryFunctionReadsWhatItWrites) {
    EXPECT_EQ(KontHant::Functions().size(), 27u);
    for (const CheckFunction& function : KontHant::Functions()) {
        const QString name = function.title();
        CheckParameters para;
        ASSERT_TRUE(ParseParameters(function, DefaultParameters(name), para)) << name.toStdString();
        const QString written = FunctionParameters(function, para);
        EXPECT_EQ(again(name.toUtf8().constData(), written), written);
        DescribeParameters(function, para);
        EXPECT_EQ(FunctionParameters(function, para), written);
        EXPECT_FALSE(ParseParameters(function, QString(), para));
    }
}

TEST(CheckParameters, TakeShortFormsAndRefuseWhatIsOutOfRange) {
    const struct {
        const char *function, *text, *written;
    } cases[] = {
        {"KOLLAOBJEKT", "J", "Ja"},
        {"TABORTOBJEKT", "-", "0.000 ; 0.000"},
        {"TABORTOBJEKT", "1,5 ; 2", "1.500 ; 2.000"},
        {"DING_NOD", "-", "-1"},
        {"DING_NOD", "200", "-!"},
        {"DELA", "2 ; 1", "-!"},
        {"FILTRERA", "Jenks ; 1 ; 2 ; 3", "Jenks ; 1.000 ; 2.000 ; 3.000 ; Nej"},
        {"FILTRERA", "Douglas ; 1 ; Nej ; Spline", "Douglas ; 1.000 ; Nej ; Spline"},
        {"PUNKTTILLYTA", "N ; P ; J ; N ; 7 ; Koord ; J", "Nej ; Punkt ; Ja ; Nej ; 7 ; Koord ; Ja"},
        {"TRANSFORMERA", "Helmert ; 0 ; 1 ; 0 ; 0 ; 0 ; 1", "-!"},
        {"TRANSFORMERA", "A ; 1234567.8912 ; 1 ; 0.0000123 ; 0 ; 0 ; 1",
         "Affin ; 1234567.8912 ; 1.000 ; 1.23E-5 ; 0.000 ; 0.000 ; 1.000"},
        {"LASIN", "S ; D:\\Skog\\Norra ; 0102 ; K ; 1 ; 2 ; 3 ; 4",
         "SELEKT ; D:\\Skog\\Norra ; 0102 ; K ; 1.000 ; 2.000 ; 3.000 ; 4.000"},
        {"LASIN", "N ; - ; 0101 ; E", "-!"},
        {"PROJEKTION", "0 ; 1 ; 0 ; 0 ; 15 00 ; 1 ; 0 ; 150000", "-!"}, // the meridian as the zone is called
        {"BYTA_PUNKT_TEXT", "T ; 3 ; gammal ; S ; 4 ; ny", "Txt ; 3 ; gammal ; Sym ; 4 ; ny"},
        {"TEXT_DUBBLETTER", "REGKART ; 30 ; 0 ; 1", "RegKart ; 30.000 ; 0 ; 1"},
        {"TEXT_DUBBLETTER", "R ; 30 ; 0 ; 1", "Reg ; 30.000 ; 0 ; 1"},
        {"SET_ATTRIBUT", "N ; P1,2 ; a,\"b;c\"", "Nej ; P1,2 ; a,\"b;c\""},
        {"SET_ATTRIBUT", "N ;  ; a", "-!"}, // would be every code
        {"SET_ATTRIBUT", "N ; XYZ ; a", "-!"},
    };
    for (const auto& [function, text, written] : cases)
        EXPECT_EQ(again(function, QString::fromUtf8(text)), QString::fromUtf8(written)) << function << ' ' << text;
}

TEST(CheckParameters, AreDescribedInColumns) {
    MapSession map;
    const SessionScope scope(map);
    RivData::map().unitGround = 0.2;
    RivData::map().unitMm = 0.04;
    CheckParameters para;
    EXPECT_EQ(DescribeParameters(*KontHant::FindFunction(QStringLiteral("DELA")), para),
              (QStringList{QStringLiteral("  Avstånd linjeslut - linje       2.000 m (=0.400 mm)"),
                           QStringLiteral("  Avstånd anslutning - koordinat  1.000 m (=0.200 mm)"),
                           QStringLiteral("  Lagra i åtgärdsfilen            NEJ")}));
    EXPECT_EQ(DescribeParameters(*KontHant::FindFunction(QStringLiteral("PROJEKTION")), para).last(),
              QStringLiteral("System: 2.5 gon V RT90"));
}

TEST(MapCreation, OriginFollowsSizeAndResolution) {
    const auto origin = [](const char* unit, const char* bits) {
        const QString text = QStringLiteral("Ny ; 10000 ; 10000 ; %1 ; 1360 ; 1365 ; 6200 ; 6205 ; 1 ; 1 ; 1 ; 1 ; %2");
        const auto para = FrmKarLa::ParseSkapaKartaPara(text.arg(QLatin1String(unit), QLatin1String(bits)));
        return FrmKarLa::ComputeOrigin(*para);
    };
    using Origin = FrmKarLa::Origin;
    EXPECT_EQ(origin("0.045", "16").range, 32);
    EXPECT_EQ(origin("0.045", "16").at, (PointD{1360000, 6205000}));
    EXPECT_EQ(origin("0.01", "16").range, 64);
    EXPECT_DOUBLE_EQ(origin("0.01", "16").at.x, 1363200);
    EXPECT_DOUBLE_EQ(origin("0.01", "16").at.y, 6201800);
    EXPECT_EQ(origin("0.001", "16").problem, Origin::TooFine);
    EXPECT_EQ(origin("0.001", "32").problem, Origin::Fits);
    EXPECT_EQ(origin("9", "32").problem, Origin::TooSmall);
}

TEST(MapCreation, ParametersComeBackToTheLastDigit) {
    const auto read = [](const QString& text) { return FrmKarLa::ParseSkapaKartaPara(text); };
    auto para = read(QStringLiteral("Ny;15000;10000;0,03;1350.123456789;1353;6200;6203"));
    ASSERT_TRUE(para);
    EXPECT_EQ(para->areaScale, 1);
    EXPECT_FALSE(para->wide);
    para->projection.ellipsoid = TProjektion::Grs80;
    const QString text = FrmKarLa::BuildSkapaKartaText(*para);
    EXPECT_EQ(FrmKarLa::BuildSkapaKartaText(*read(text)).section(u';', 0, 11), text.section(u';', 0, 11));
    EXPECT_EQ(read(text)->projection.axis, 6378137);
    for (const char* wrong : {"Ny;0;10000;0.03;1350;1353;6200;6203", "Ny;1;1;0.03;1353;1350;6200;6203",
                              "Ny;1;1;0.03;1;2;3;4;1;1;1;1;16;0;4;0;0;15;1;0;0", "Ny"})
        EXPECT_FALSE(read(QString::fromUtf8(wrong))) << wrong;
}
