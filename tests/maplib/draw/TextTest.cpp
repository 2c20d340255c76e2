#include "Recorder.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/Surface.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// One millimetre a map unit, texts 10 high.
class Texts : public testing::Test {
protected:
    Texts() {
        RivData::map().unitMm = 1;
        TManerDef text(ObjectType::Text), symbol(ObjectType::Symbol);
        text.Height = 10;
        symbol.Height = 10;
        symbol.Spacing = 2;
        LagraMan::Set()->add(text);
        LagraMan::Set()->add(symbol);
        LagraMan::RebuildLevelTables(*LagraMan::Set());
        Grafikli::SetDriver(&recorder);
    }
    TManerDef& style(ObjectType type = ObjectType::Text) { return *LagraMan::GetDefinition(type, 0); }
    TextPlacement& place(const QString& text, Node start, Node end = {}, bool rotated = false, bool spread = false,
                         int alignment = 7) {
        TextPlacement& p = written.placement;
        p.text = text;
        RitaText::SetTextPlacement(written, start, end, rotated, spread, false, alignment);
        return p;
    }
    QString draw() {
        recorder.lines.clear();
        RitaText::DrawText(written, written.placement.start);
        return recorder.all();
    }

    MapText written;
    MapSession own;
    SessionScope current{own};
    Grafikli::Scope keep;
    Recorder recorder;
};

TEST_F(Texts, placementFollowsAlignmentAndDirection) {
    const double width = RitaText::TextWidth(written, "HHHH");
    EXPECT_NEAR(width, 4 * 0.722 * 13.33, 0.1);
    EXPECT_EQ(RitaText::TextWidth(written, ""), 4);

    const int w = int(std::nearbyint(width)), half = int(std::nearbyint(width / 2));
    EXPECT_EQ(place("HHHH", {100, 100}).anchor, (Node{100, 100}));
    EXPECT_EQ(written.placement.end, (Node{100 + w, 100}));
    EXPECT_EQ(place("HHHH", {100, 100}, {}, false, false, 5).anchor, (Node{100 - half, 105}));
    EXPECT_EQ(place("HHHH", {100, 100}, {}, false, false, 3).anchor, (Node{100 - w, 110}));
    // Downward: the end lies the text's width below its start.
    EXPECT_EQ(place("HHHH", {100, 100}, {100, 900}, true).end, (Node{100, 100 + w}));
    // Spread over 200 units, but not over fewer than it needs.
    place("HHHH", {0, 0}, {200, 0}, false, true);
    EXPECT_NEAR(written.letterSpacing, (200 - width) / 3, 1e-6);
    place("HHHH", {0, 0}, {10, 0}, false, true);
    EXPECT_EQ(written.letterSpacing, 0);
    EXPECT_FALSE(place("HHHH", {5, 5}, {5, 5}, true).rotated);
}

TEST_F(Texts, lettersByCode) {
    EXPECT_EQ(RitaText::LetterCount(written, "(]0197)b"), 2);
    EXPECT_EQ(RitaText::LetterCount(written, "(]1)"), 4);
    EXPECT_EQ(RitaText::LetterCount(written, "(]123456)"), 9);
    EXPECT_EQ(RitaText::LetterCount(written, "(]99999)"), 8);
    RitaText::state().letterByLetter = false;
    place("(]0197)b", {0, 0});
    EXPECT_EQ(draw(), "T Åb 0 0");
    RitaText::state().letterByLetter = true;
}

TEST_F(Texts, linesAreJustifiedAndFramedOnce) {
    const double first = RitaText::TextWidth(written, "HHHH"), second = RitaText::TextWidth(written, "HH");
    style().Justification = 2;
    style().Spacing = 0;
    style().FrameFill = true;
    style().FrameSize = 1;
    RitaText::state().letterByLetter = false;
    place("HHHH|HH", {0, 0});
    const QStringList drawn = draw().split(u',');
    RitaText::state().letterByLetter = true;
    ASSERT_EQ(drawn.size(), 3);
    auto at = [&](int i, int word) { return drawn[i].section(u' ', word, word).toDouble(); };
    EXPECT_EQ(drawn[0].left(9), "Q 1 -1 -1"); // filled, one millimetre beyond the letters ...
    EXPECT_NEAR(at(0, 3), -11, 0.01);         // ... of both lines
    EXPECT_NEAR(at(0, 4), first + 1, 0.01);
    EXPECT_NEAR(at(0, 5), 13, 0.01);
    EXPECT_EQ(drawn[1], "T HHHH 0 0");
    EXPECT_NEAR(at(2, 2), first - second, 0.01); // to the right end of the first line
    EXPECT_NEAR(at(2, 3), 12, 0.01);
}

TEST_F(Texts, lettersFollowTheirCurve) {
    TextPlacement& p = written.placement;
    p.text = "HHHHHHHH";
    p.bend = {{0, 0}, {40, 0}, {40, 200}};
    p.start = p.anchor = {0, 0};
    p.end = {40, 200};
    p.bent = p.rotated = true;
    RitaText::state().rotatedFont = true;
    draw();
    RitaText::state().rotatedFont = false;
    ASSERT_EQ(recorder.lines.size(), 8);
    auto coordinate = [&](int letter, int word) { return recorder.lines[letter].section(u' ', word, word).toDouble(); };
    EXPECT_EQ(coordinate(3, 3) == 0, true); // along the first leg
    EXPECT_NEAR(coordinate(7, 2), 40, 3);   // down the second
    for (int i = 1; i < 8; ++i)
        EXPECT_GT(coordinate(i, 2) + coordinate(i, 3), coordinate(i - 1, 2) + coordinate(i - 1, 3));

    p.anchor = {7, 7}; // not a node of the curve: straight, and the store keeps what it has
    const quint64 revision = mapStore().revision();
    draw();
    EXPECT_EQ(recorder.lines.size(), 8);
    EXPECT_EQ(mapStore().revision(), revision);
}

TEST_F(Texts, tinyTextsAreBoxes) {
    Surface surface(60, 40);
    Grafikli::SetDriver(nullptr);
    Grafikli::SetCanvas(&surface);
    auto pixelsOfText = [&](double scale) {
        Grafikli::SetViewReal(true, 0, 0, 59, 39, scale, 0, 0);
        surface.setInk(0xffffffffu);
        surface.fillRect(0, 0, surface.width(), surface.height());
        place("HHHH", {int(10 * scale), int(20 * scale)});
        RitaText::DrawText(written, written.placement.start);
        QStringList row;
        for (int x = 0; x < 60; ++x)
            if (surface.at(x, 19) != 0xffffffffu)
                row << QString::number(x);
        return row.join(u' ');
    };
    const int right = 10 + int(std::nearbyint(RitaText::TextWidth(written, "HHHH") / 2.6));
    EXPECT_EQ(pixelsOfText(2.6), QStringLiteral("10 %1").arg(right)); // 3.8 pixels high
    EXPECT_GT(pixelsOfText(1).size(), 12);
}

TEST_F(Texts, measuringCoversWhatIsDrawn) {
    place("HHHH", {100, 100}, {100, 900}, true);
    Box box;
    RitaText::MeasureText(written, box);
    const int width = int(std::nearbyint(RitaText::TextWidth(written, "HHHH")));
    EXPECT_EQ(box.x0, 100);
    EXPECT_EQ(box.x1, 110); // the tops of letters that run south look east
    EXPECT_EQ(box.y0, 100);
    EXPECT_EQ(box.y1, 100 + width);
    EXPECT_TRUE(recorder.lines.isEmpty());
}

TEST_F(Texts, labelsShowASecondTextBesideOrBelow) {
    RitaText::state().letterByLetter = false;
    auto label = [&](const char* formula) {
        recorder.lines.clear();
        AttributeStyle look{2, 100};
        for (int i = 0; formula[i]; ++i)
            look[size_t(i) + 2] = quint8(formula[i]);
        EXPECT_TRUE(RitaText::DrawLabel("12", look, {100, 100}));
        QStringList out;
        for (const QString& line : recorder.lines)
            out << line.section(u' ', 1, 1) + u' ' + line.section(u' ', 3);
        return out.join(u',');
    };
    Grafikli::SetView(true, 0, 0, 500, 500, 1, 0, 0);
    EXPECT_EQ(label(""), "12 105");
    EXPECT_EQ(label("/ab"), "12 105,/ab 105");
    EXPECT_EQ(label("-34"), "12 105,- 112,34 119"); // 0.7 and 1.4 heights below
    EXPECT_EQ(label("_34"), "12 105,_ 105,34 119"); // its stroke lies below its line
    EXPECT_FALSE(RitaText::DrawLabel("12", {34, 100}, {100, 100}));
    EXPECT_TRUE(RitaText::DrawLabel("12", {2, 100}, {504, 100})); // its left half is seen
    EXPECT_FALSE(RitaText::DrawLabel("12", {2, 100}, {600, 100}));
    RitaText::state().letterByLetter = true;
}

// ---- symbol strings ----

class SymbolStrings : public Texts {
protected:
    SymbolStrings() {
        written.symbols = true;
        ByteWriter out;
        out.i16(0);
        out.i16(0);
        out.i16(13); // the highest number
        for (int number = 0; number <= 13; ++number) {
            if (number != 7 && number != 12) {
                out.i16(0);
                continue;
            }
            out.i16(108);
            out.bytes(QByteArray("Gran", 4).leftJustified(12, '\0'));
            for (int part = 0; part < 3; ++part) {
                out.zeros(12);
                out.f32(0.01);
                out.zeros(10);
            }
            out.zeros(4);
            out.i16(500);
            out.i16(250);
            out.i16(0);
            out.u16(number == 7 ? 1007 : 0);
            out.zeros(6);
            for (int part = 0; part < 3; ++part) {
                out.i16(-32765); // no areas
                if (part == 0)   // a stroke across the symbol
                    for (int v : {0, 0, 500, -250, -32767})
                        out.i16(v);
                out.i16(-32766);
                out.i16(-32766); // no dots
            }
        }
        file = folder.filePath("SYM.DAT");
        Files::writeAll(file, out.data());
        loaded = DefFiler::LoadSymbolLibrary(false, file);
    }
    QTemporaryDir folder;
    QString file;
    bool loaded = false;
};

TEST_F(SymbolStrings, raisedSymbolsStandAboveTheNextOne) {
    ASSERT_TRUE(loaded);
    EXPECT_EQ(RitaSymb::SymbolName(0, 7), "Gran");
    EXPECT_EQ(RitaSymb::SymbolOfExtNumber(1007), 7);
    EXPECT_EQ(RitaSymb::GetSymbol(8), nullptr);
    EXPECT_EQ(RitaSymb::SymbolStringWidth(written, "12 -7 12"), 22); // 10 + 2 + 10
    EXPECT_EQ(RitaSymb::SymbolStringWidth(written, ""), 4);

    place("12 -7 12", {0, 0});
    EXPECT_EQ(draw(), "M 0 0,L 10 -5,M 12 -10,L 22 -15,M 12 0,L 22 -5");
    place("12|12", {0, 0}); // the block stands on its last line
    EXPECT_EQ(draw(), "M 0 -12,L 10 -17,M 0 0,L 10 -5");
}

TEST_F(SymbolStrings, numbersAreReplacedInPlace) {
    auto replace = [](QString text, int before, int after) {
        const bool found = RitaSymb::ReplaceSymbolNumber(0, text, before, after);
        return text + (found ? "" : " (as it was)");
    };
    EXPECT_EQ(replace("3 7 9", 7, -1), "3 9");
    EXPECT_EQ(replace("3 -7|7 9", 7, 12), "3 -12|12 9");
    EXPECT_EQ(replace("3 7|9", 7, -1), "3|9");
    EXPECT_EQ(replace("3 9", 7, 12), "3 9 (as it was)");
    EXPECT_EQ(replace("3 7", 7, 99), "3 7 (as it was)");
}

TEST_F(SymbolStrings, damagedLibrariesAreRefused) {
    QByteArray bytes = *Files::readAll(file);
    for (int length = 0; length < bytes.size(); length += 7) {
        Files::writeAll(file, bytes.left(length));
        EXPECT_FALSE(DefFiler::LoadSymbolLibrary(false, file)) << length;
        EXPECT_EQ(RitaSymb::GetSymbol(7), nullptr);
    }
    EXPECT_FALSE(DefFiler::LoadSymbolLibrary(false, folder.filePath("saknas")));
}

} // namespace
