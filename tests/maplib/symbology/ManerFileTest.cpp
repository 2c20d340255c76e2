#include "maplib/symbology/ManerFile.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "tests/support/Print.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

namespace {

TManerDef make(ObjectType type, int code, const char* name, int level = 0) {
    TManerDef definition(type);
    definition.Code = code;
    definition.Level = level;
    definition.Name = QString::fromUtf8(name);
    return definition;
}

// One definition of each type with every optional part of its file form in use.
void fill(TManerListor& set) {
    TManerDef point = make(ObjectType::Point, 7, "Gränsmärke");
    point.PointDrawing = {Nodes{{1000, 0}, {-20, 30}}, Nodes{{4005, -6}}, Nodes{}};
    point.Pen[1].Width = 0.5f;
    point.Glyph = LagraMan::EncodeTrueTypeSymbol({QStringLiteral("Wingdings"), 0xf041, {1, 2, 3, 4, 5}});
    set.add(point);

    TManerDef line = make(ObjectType::Line, 399, "Väg");
    line.LineKind = 4;
    line.AreaBoundary = 3;
    line.GroundWidth = 7.5f;
    line.SymbLinTy = 1;
    line.SymbolSpacing = 12;
    line.GapPercent = -10;
    line.CentreLine = true;
    line.Pen[2].Tag = {60, quint8(-45), 2};
    line.DashList = {3, 1, 250};
    set.add(line);

    TManerDef area = make(ObjectType::Area, 42, "Myr", -9);
    area.Pen[0].Cmyk = {10, 20, 30, 0};
    area.Underlay = area.HatchLines = area.Border = true;
    area.PatternKind = 8;
    area.Pattern.assign(8, 0xaa);
    area.HatchCount = 9; // rows of two bytes
    area.HatchMask.assign(18, 1);
    set.add(area);

    TManerDef text = make(ObjectType::Text, 0, "Ort");
    text.LetterOutline = text.FrameFill = text.FrameOutline = true;
    text.Height = 3.5f;
    text.Font = QStringLiteral("3 serif");
    set.add(text);

    TManerDef symbol = make(ObjectType::Symbol, 99, "Tecken");
    symbol.TrueType = symbol.Background = true;
    symbol.FontName = QStringLiteral("Symbol");
    symbol.Pen[0].Cmyk = {0, 90, 0, 0}; // without a frame the file has no place of its own for it
    set.add(symbol);
    set.para.presence = TManerDef::Origin::Own;
    set.para.transferLineCode = 12;
    set.filmNames[19] = QStringLiteral("GULD");
    set.refreshOrder();
}

class ManerChain : public testing::Test {
protected:
    // Files R_... lie in the settings folder of a project without a chain.
    void SetUp() override {
        auto& project = ProjUtil::ActiveProject();
        before_ = project;
        project.projectFolder = folder_.path();
        Files::makeFolder(folder_.path() + QStringLiteral("/RITVY.UBE"));
        LagraMan::ForgetLoadedManer();
    }
    void TearDown() override { ProjUtil::ActiveProject() = before_; }

    QString path(const QString& name) { return folder_.path() + QStringLiteral("/RITVY.UBE/M_%1.INS").arg(name); }
    void write(const QString& name, const QString& inherits, std::vector<TManerDef> definitions, int orderMode = 1) {
        TManerListor set;
        set.orderMode = orderMode;
        if (!inherits.isEmpty())
            set.inherits[0] = QStringLiteral("P ") + inherits;
        for (auto& definition : definitions)
            set.add(definition);
        set.refreshOrder();
        ASSERT_TRUE(LagraMan::WriteManer(path(name), set));
    }

    QTemporaryDir folder_;
    std::remove_reference_t<decltype(ProjUtil::ActiveProject())> before_;
    ScriptedMessages said_;
};

} // namespace

TEST(ManerFile, BlocksLieWhereTheFormatSays) {
    TManerListor set;
    set.orderMode = 0;
    TManerDef line = make(ObjectType::Line, 258, "Å");
    line.AreaBoundary = 9;
    line.Pen[0].PixelWidth = 4;
    set.add(line);
    const QByteArray bytes = ManerFile::write(set);
    ByteReader in(bytes);
    EXPECT_EQ(in.i16(), 38);
    EXPECT_EQ(in.bytes(10).toByteArray(), QByteArray("RIVY-MAN\xc9R"));
    std::vector<int> lengths;
    for (int i = 0; i < 14; ++i)
        lengths.push_back(in.i16());
    EXPECT_EQ(lengths, (std::vector<int>{0, 6, 38, 4, 6, 16, 48, 5, 8, 26, 17, 7, 0, 1}));
    EXPECT_EQ(in.u8(), 0); // inherits from none
    EXPECT_EQ(in.u8(), 0); // no order lists
    EXPECT_EQ(in.i16(), 0);
    EXPECT_EQ(in.i16(), 1);
    EXPECT_EQ(in.bytes(6).toByteArray(), QByteArray("\x02\x01\0\0\0\0", 6));
    EXPECT_EQ(in.bytes(3).toByteArray(), QByteArray("\x01\xc5\0", 3));
    const QByteArrayView pen = in.bytes(38);
    EXPECT_EQ(pen[0], 7);
    EXPECT_EQ(pen.sliced(2, 5).toByteArray(), QByteArray("\x64\xf6\xf6\xf6\x64"));
    EXPECT_EQ(pen[31], 4);
    EXPECT_EQ(in.bytes(6).toByteArray(), QByteArray("\0\x09\0\0\0\0", 6));
    EXPECT_EQ(in.left(), 6); // areas, texts and symbols: none
}

TEST(ManerFile, EveryFieldComesBack) {
    TManerListor set;
    fill(set);
    const QByteArray bytes = ManerFile::write(set);
    ManerFile::Content read;
    ASSERT_EQ(ManerFile::read(bytes, read), ManerFile::Result::Ok);

    TManerListor again;
    again.orderMode = read.orderMode;
    again.order = read.order;
    again.filmNames = read.filmNames;
    again.para = read.para;
    for (auto& list : read.definitions)
        for (auto& definition : list)
            ASSERT_TRUE(again.add(definition));
    EXPECT_EQ(ManerFile::write(again), bytes);

    const TManerDef& line = *again.find(ObjectType::Line, 399);
    EXPECT_EQ(line.DashList, (std::vector<quint8>{3, 1, 250}));
    EXPECT_FLOAT_EQ(line.GroundWidth, 7.5f);
    EXPECT_TRUE(line.Pen[2].hasScreen());
    EXPECT_EQ(line.Pen[2].screen().angle, -45);
    EXPECT_EQ(again.find(ObjectType::Symbol, 99)->Pen[0].Cmyk[1], 90);
    EXPECT_EQ(again.find(ObjectType::Area, 42, -9)->HatchMask.size(), 18u);
    const auto glyph = LagraMan::DecodeTrueTypeSymbol(again.find(ObjectType::Point, 7)->Glyph);
    ASSERT_TRUE(glyph);
    EXPECT_EQ(glyph->character, 0xf041);
    EXPECT_EQ(glyph->fontName, QStringLiteral("Wingdings"));
    EXPECT_EQ(glyph->values, (std::array<qint32, 5>{1, 2, 3, 4, 5}));
}

TEST(ManerFile, ATagOfAnOutsideSymbolIsNoScreen) {
    TManerPen pen;
    pen.setSource({40000, 1});
    EXPECT_FALSE(pen.hasScreen());
    EXPECT_EQ(pen.source().symbol, 40000);
    EXPECT_EQ(pen.source().layer, 1);
}

TEST(ManerFile, ShorterPensOfOlderFilesKeepTheirDefaults) {
    TManerListor set;
    set.orderMode = 0;
    TManerDef line = make(ObjectType::Line, 1, "A");
    line.Pen[0].Width = 3;
    line.Pen[0].Cap = 2;
    set.add(line);
    QByteArray bytes = ManerFile::write(set);
    bytes[16] = 31; // the pen length in the header: no flags, ends and joins
    bytes.remove(42 + 4 + 6 + 3 + 31, 7);
    ManerFile::Content read;
    ASSERT_EQ(ManerFile::read(bytes, read), ManerFile::Result::Ok);
    const TManerPen& pen = read.definitions[1].at(0).Pen[0];
    EXPECT_FLOAT_EQ(pen.Width, 3);
    EXPECT_EQ(pen.Cap, 0);
    EXPECT_EQ(pen.Join, 1);
}

TEST(ManerFile, DamagedFilesAreRefusedAndNeverReadPastTheirEnd) {
    TManerListor set;
    fill(set);
    const QByteArray good = ManerFile::write(set);
    for (qsizetype length = 0; length < good.size(); length += 7) {
        ManerFile::Content read;
        EXPECT_EQ(ManerFile::read(good.first(length), read), ManerFile::Result::Damaged) << length;
    }
    std::mt19937 random(7);
    for (int run = 0; run < 3000; ++run) {
        QByteArray bad = good;
        for (int i = 0; i < 3; ++i)
            bad[qsizetype(random() % std::size_t(bad.size()))] = char(random());
        ManerFile::Content read;
        ManerFile::read(bad, read);
        for (const auto& list : read.definitions)
            for (const TManerDef& d : list)
                ASSERT_TRUE(std::isfinite(d.DashLength) && std::isfinite(d.SymbolSpacing) && std::isfinite(d.Height));
    }
}

TEST_F(ManerChain, OwnDefinitionsHideInheritedOnes) {
    write(QStringLiteral("BAS"), {}, {make(ObjectType::Line, 1, "Bas 1"), make(ObjectType::Line, 2, "Bas 2")});
    write(QStringLiteral("EGEN"), QStringLiteral("BAS"), {make(ObjectType::Line, 2, "Egen 2")});
    ASSERT_TRUE(LagraMan::LoadManer(path(QStringLiteral("EGEN"))));
    EXPECT_EQ(LagraMan::GetDefinitionName(ObjectType::Line, 1), QStringLiteral("Bas 1"));
    EXPECT_EQ(LagraMan::GetDefinitionName(ObjectType::Line, 2), QStringLiteral("Egen 2"));
    EXPECT_EQ(LagraMan::GetDefinition(ObjectType::Line, 2)->Own, TManerDef::Origin::OwnReplacing);
    EXPECT_EQ(LagraMan::GetDefinition(ObjectType::Line, 3)->Name, QStringLiteral("Default maner"));

    // Written again, only what is its own.
    ASSERT_TRUE(LagraMan::WriteManer(path(QStringLiteral("KOPIA")), *LagraMan::Set()));
    ManerFile::Content copy;
    ASSERT_EQ(ManerFile::read(*Files::readAll(path(QStringLiteral("KOPIA"))), copy), ManerFile::Result::Ok);
    EXPECT_EQ(copy.definitions[1].size(), 1u);
    EXPECT_EQ(copy.inherits, QStringLiteral("P BAS"));
}

TEST_F(ManerChain, AChangedFileIsReadAgainAndADrawingKeepsItsSet) {
    write(QStringLiteral("A"), {}, {make(ObjectType::Area, 1, "Före")});
    ASSERT_TRUE(LagraMan::LoadManer(path(QStringLiteral("A"))));
    const auto drawing = LagraMan::Set();
    ASSERT_TRUE(LagraMan::LoadManer(path(QStringLiteral("A"))));
    EXPECT_EQ(LagraMan::Set(), drawing);
    write(QStringLiteral("A"), {}, {make(ObjectType::Area, 1, "Efter bytet")});
    ASSERT_TRUE(LagraMan::LoadManer(path(QStringLiteral("A"))));
    EXPECT_EQ(LagraMan::GetDefinitionName(ObjectType::Area, 1), QStringLiteral("Efter bytet"));
    EXPECT_EQ(drawing->find(ObjectType::Area, 1)->Name, QStringLiteral("Före"));
}

TEST_F(ManerChain, TenFilesAreTheLimit) {
    for (int i = 1; i <= 11; ++i)
        write(QStringLiteral("F%1").arg(i), i < 11 ? QStringLiteral("F%1").arg(i + 1) : QString(),
              {make(ObjectType::Point, i, "P")});
    EXPECT_TRUE(LagraMan::LoadManer(path(QStringLiteral("F2"))));
    EXPECT_EQ(said_.said().size(), 0);
    EXPECT_FALSE(LagraMan::LoadManer(path(QStringLiteral("F1"))));
    EXPECT_EQ(said_.last(), QStringLiteral("Error: Kan bara ärva 10 filer"));
}

TEST_F(ManerChain, WhatCannotBeReadIsNamed) {
    write(QStringLiteral("ARV"), QStringLiteral("BORTA"), {make(ObjectType::Point, 1, "P")});
    EXPECT_FALSE(LagraMan::LoadManer(path(QStringLiteral("ARV"))));
    EXPECT_TRUE(said_.last().contains(QStringLiteral("M_BORTA.INS saknades"))) << said_.last().toStdString();
    EXPECT_EQ(LagraMan::GetDefinitionName(ObjectType::Point, 1), QStringLiteral("P")); // what was read stays

    QByteArray newer = *Files::readAll(path(QStringLiteral("ARV")));
    newer[12] = 2;
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("NY")), newer));
    EXPECT_FALSE(LagraMan::LoadManer(path(QStringLiteral("NY"))));
    EXPECT_EQ(said_.last(), QStringLiteral("Error: FEL: Maner filen skapad av nyare version av Rivy."));

    EXPECT_FALSE(LagraMan::WriteManer(folder_.path() + QStringLiteral("/saknas/M_X.INS"), *LagraMan::Set()));
    EXPECT_TRUE(said_.last().startsWith(QStringLiteral("Error: Kunde ej lagra :")));
}

TEST_F(ManerChain, InheritedDefinitionsFollowTheOrderOfTheirFile) {
    std::vector<TManerDef> base;
    for (const int code : {1, 3, 5})
        base.push_back(make(ObjectType::Line, code, "Bas"));
    write(QStringLiteral("BAS"), {}, base);
    // The base file draws 5 first.
    TManerListor set;
    ASSERT_TRUE(LagraMan::ReadManerChain(path(QStringLiteral("BAS")), set));
    auto& order = set.order[TManerListor::DrawOrder];
    std::rotate(order.begin(), order.end() - 1, order.end());
    ASSERT_TRUE(LagraMan::WriteManer(path(QStringLiteral("BAS")), set));

    // The own file was arranged when the base file still drew 5 last, with its own 6 right behind it.
    const auto codes = [&] {
        std::vector<int> list;
        for (const auto& entry : LagraMan::Set()->order[TManerListor::DrawOrder])
            list.push_back(entry.code);
        return list;
    };
    write(QStringLiteral("EGEN"), QStringLiteral("BAS"), {make(ObjectType::Line, 6, "Egen")}, 2);
    ASSERT_TRUE(LagraMan::LoadManer(path(QStringLiteral("EGEN"))));
    auto& own = LagraMan::Set()->order[TManerListor::DrawOrder];
    std::sort(own.begin(), own.end(), [](const auto& a, const auto& b) { return a.code < b.code; });
    ASSERT_EQ(codes(), (std::vector<int>{1, 3, 5, 6}));
    ASSERT_TRUE(LagraMan::WriteManer(path(QStringLiteral("EGEN")), *LagraMan::Set()));

    LagraMan::ForgetLoadedManer();
    ASSERT_TRUE(LagraMan::LoadManer(path(QStringLiteral("EGEN"))));
    EXPECT_EQ(codes(), (std::vector<int>{5, 6, 1, 3})); // 6 moves with the 5 that it followed
}
