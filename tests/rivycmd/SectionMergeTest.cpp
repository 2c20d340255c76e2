#include "rivycmd/cmd/SectionMerge.h"

#include <gtest/gtest.h>

namespace {

QStringList lines(const char* text) {
    return QString::fromUtf8(text).split(u'\n');
}

} // namespace

TEST(SectionMerge, OnlyWhatAPersonChangedDiffers) {
    const struct {
        const char *name, *file, *shown, *now, *saved;
    } cases[] = {
        {"a value", "utformat: dxf   A: 1\nfritt\n", "UTFORMAT: DXF  A: 1  B: 2\n", "UTFORMAT: MIF  A: 1  B: 2\n",
         "UTFORMAT: MIF   A: 1\nfritt\n"},
        {"a macro beside it", "A: %1%  B: 'x y'\n", "A: 0  B: 'x y'\n", "A: 0  B: 'z'\n", "A: %1%  B: 'z'\n"},
        {"what the file did not say", "A: 1  C: 3\n", "A: 1  B: 2  C: 3\n", "A: 1  B: 5  C: 3\n", "A: 1  C: 3  B: 5\n"},
        {"one of several", "F: 5 '87'\n", "F: 1 'J'  F: 5 '87'\n", "F: 1 'N'  F: 5 '87'\n", "F: 5 '87'\nF: 1 'N'\n"},
        {"the same one", "F: 5 '87'\n", "F: 1 'J'  F: 5 '87'\n", "F: 1 'J'  F: 5 '21'\n", "F: 5 '21'\n"},
        {"a row taken away", "E: ';P;a'\nE: ;L;b\nU: 'x'\n", "E: ';P;a'\nE: ';L;b'\nU: 'x'\n", "E: ';L;b'\nU: 'x'\n",
         "E: ;L;b\nU: 'x'\n"},
        {"a row more", "E: ';P;a'\nU: 'x'\n", "E: ';P;a'\nU: 'x'\n", "E: ';P;a'\nE: ';L;b'\nU: 'x'\n",
         "E: ';P;a'\nE: ';L;b'\nU: 'x'\n"},
        {"another start", "U: 'x'\nE: 1\nSTARTDIREKT:\n", "E: 1\nU: 'x'  STARTDIREKT: \n",
         "E: 1\nU: 'x'  INTERAKTIVT: STARTDIREKT: \n", "U: 'x'\nE: 1\nINTERAKTIVT: STARTDIREKT:\n"},
        {"before the start", "A: 'x'\nSTARTDIREKT:\n", "A: 'x'\nSTARTDIREKT: \n", "A: 'x'\nB: 'y'\nSTARTDIREKT: \n",
         "A: 'x'\nB: 'y'\nSTARTDIREKT:\n"},
        {"before a start on the same line", "A: 1  STARTDIREKT:\n", "A: 1\nSTARTDIREKT: \n",
         "A: 1  B: 2\nSTARTDIREKT: \n", "A: 1  B: 2\nSTARTDIREKT:\n"},
        {"a row more before it", "F: 1  F: 2  STARTDIREKT:\n", "F: 1\nF: 2\nSTARTDIREKT: \n",
         "F: 1\nF: 2\nF: 3\nSTARTDIREKT: \n", "F: 1\nF: 2\nF: 3\nSTARTDIREKT:\n"},
        {"a start for the first time", "U: 'x'\nE: 1\n", "E: 1\nU: 'x'\n", "E: 1\nU: 'x'  STARTMENY: \n",
         "U: 'x'\nE: 1\nSTARTMENY:\n"},
    };
    for (const auto& [name, file, shown, now, saved] : cases) {
        EXPECT_EQ(SectionMerge::merge(lines(file), lines(shown), lines(now)).join(u'\n').toStdString(), saved) << name;
        EXPECT_EQ(SectionMerge::merge(lines(file), lines(shown), lines(shown)), lines(file)) << name;
    }
}
