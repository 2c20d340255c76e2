// The keys of plot settings files.
#include "rivycmd/plot/PlotKomm.h"

#include <gtest/gtest.h>

namespace {

// Reads the values of one key as the interpreter hands them over; false when one is refused.
bool read(AnvParaType& para, const QString& key, const QStringList& values) {
    for (int i = 0; i < values.size(); ++i) {
        const auto result = PlotKomm::HandlePlotKey(para, key, values[i], i + 1);
        if (!result.ok)
            return false;
        if (!result.wantsMore)
            return true;
    }
    return true;
}

struct Reader : SettingsHooks {
    AnvParaType para;
    Key startKey(const QString& key) override {
        return SettingsKeys::complete(PlotKomm::Keys(), para, key) ? Key::Complete : Key::TakesValues;
    }
    Value value(const QString& key, const QString& value, int number) override {
        return PlotKomm::HandlePlotKey(para, key, value, number);
    }
};

} // namespace

TEST(PlotSettings, WhatIsWrittenIsReadBack) {
    Reader first;
    const QStringList lines{
        "UTFORMAT: PostScript_4Farg Negativt: J RasterTathet: 120 RasterVinkel: 10 20",
        "RasterTyp: L SetPageParams: Xerox Offset: 5.5 -3 PlotBredd: 400 ManyPage: J 7 Staende: L",
        "StartInitFil: 'A b.txt' Rubrik: 'En karta' Passmarke: J",
        "Ram: 2.5 0.3 5 0:10:20:30 J 12",
        "Kryss: N",
        "FontNamn: 3FK 'Egen-Fet' Bokstav: J FontNamn: 3 'Egen'",
        "TillFil: J 'UT'",
    };
    ASSERT_EQ(KommTolk::InterpretCommandFile('P', {}, {}, first, &lines), KommTolk::End::Done);
    EXPECT_EQ(first.para.screenAngles, (std::array{10, 20, 90, 35}));
    EXPECT_EQ(first.para.frameColour, (Cmyk{0, 10, 20, 30}));
    EXPECT_TRUE(first.para.frameCornersOnly);
    EXPECT_EQ(first.para.fonts[3][3], "Egen-Fet");

    QStringList written;
    for (const char section : {'f', 'l', 'o'})
        written += PlotKomm::WritePlotSection(first.para, section);
    for (const QString& line : written)
        EXPECT_LE(line.size(), 77) << line.toStdString();
    Reader second;
    ASSERT_EQ(KommTolk::InterpretCommandFile('P', {}, {}, second, &written), KommTolk::End::Done);
    QStringList again;
    for (const char section : {'f', 'l', 'o'}) {
        again += PlotKomm::WritePlotSection(second.para, section);
        EXPECT_EQ(PlotKomm::DescribePlotSettings(second.para, section),
                  PlotKomm::DescribePlotSettings(first.para, section));
    }
    EXPECT_EQ(again, written);
    EXPECT_EQ(second.para.startInitFile, "A b.txt");
    EXPECT_EQ(PlotKomm::DescribePlotSettings(second.para, 'l'), "Rubrik Passmärke Ram ");
}

TEST(PlotSettings, ValuesOutOfTheirRangeAreRefused) {
    const struct {
        const char* key;
        QStringList values;
        bool good;
    } cases[] = {
        {"UTFORMAT", {"HPGL/2"}, true},
        {"UTFORMAT", {"METAFILE"}, true},
        {"OFFSET", {"M"}, true},
        {"OFFSET", {"1000", "0"}, false},
        {"STAENDE", {"S"}, true},
        {"STAENDE", {"X"}, false},
        {"NEGATIVT", {"JA"}, false},
        {"MAXKOORD", {"9"}, false},
        {"BITPERPIXEL", {"33"}, false},
        {"RASTERFIL_UPPLOS", {"0"}, false},
        {"RASTERFIL_UPPLOS", {"0,05"}, true},
        {"SKALA", {"0"}, false},
        {"RAM", {"N0", "x"}, true},
        {"RAM", {"0", "0.1", "7", "0000", "N"}, true},
        {"RAM", {"0", "0"}, false},
        {"FONTNAMN", {"0K", "Namn"}, true},
        {"FONTNAMN", {"X", "Namn"}, false},
        {"TILLFIL", {"K", "x"}, false},
        {"OKÄND", {"1"}, false},
    };
    for (const auto& [key, values, good] : cases) {
        AnvParaType para;
        EXPECT_EQ(read(para, QString::fromUtf8(key), values), good) << key << ' ' << values.join(u' ').toStdString();
    }
    AnvParaType para;
    ASSERT_TRUE(read(para, "RAMKOORD", {"3", "A5xB"}));
    EXPECT_EQ(para.tickColour, (Cmyk{100, 50, 100, -10}));
}
