#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"
#include "rivycmd/exchange/import/GapPieces.h"
#include "tests/support/FullDisk.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

namespace {

class Kept : public ImportSink {
public:
    std::vector<ExchangeObject> objects;
    QStringList notes;
    std::optional<TProjektion> found;
    QStringList known; // names of point codes

    void projection(const std::optional<TProjektion>& one) override {
        found = one;
        if (!one)
            notes += QStringLiteral("none");
    }
    bool named(ObjectType type, const QString& name) const override {
        return type == ObjectType::Point && known.contains(name);
    }
    void take(ExchangeObject object) override { objects.push_back(std::move(object)); }
    void note(const QString& line) override { notes += line; }
    void fieldNames(const QStringList&, const QString&, const std::function<bool(int)>&) override {}
    bool checkField(int, const QString&, int) override { return false; }
};

class Readers : public testing::Test {
protected:
    void read(const QByteArray& format, const QByteArray& text) {
        const QString path = folder.filePath(QStringLiteral("fil.txt"));
        ASSERT_TRUE(Files::writeAll(path, text));
        got = {};
        mapFormat(QString::fromLatin1(format))->read(path, job, got);
    }
    // "L VÄG 1,2 3,4": type, name and places of each object.
    QStringList shapes() const {
        QStringList result;
        for (const ExchangeObject& object : got.objects) {
            QString text = QString(u"PLYTS"[int(object.type)]) + u' ' + object.name;
            for (const auto& part : object.parts) {
                text += u'|';
                for (const PointD& at : part)
                    text += QStringLiteral(" %1,%2")
                                .arg(std::round(at.x * 1000) / 1000)
                                .arg(std::round(at.y * 1000) / 1000);
            }
            result += text + (object.text.isEmpty() ? QString() : u' ' + object.text);
        }
        return result;
    }
    QTemporaryDir folder;
    ImportJob job;
    Kept got;
};

using Shapes = QStringList;

} // namespace

TEST_F(Readers, MifObjectsAreEachGivenOnceWithTheirStyle) {
    read("MIF", "Version 300\nDelimiter \",\"\nColumns 1\n  A Char(9)\nData\n"
                "Point 1 2\n Symbol (34,0,9)\n"
                "Pline Multiple 2\n 2\n1 1\n2 2\n 2\n5 5\n6 6\n Pen (1,2,0)\n"
                "Region 1\n 4\n0 0\n4 0\n4 4\n0 0\n Pen (9,9,9)\n Brush (2,255)\n"
                "Rect 0 0 2 1\n Pen (3,2,0)\n"
                "Text \"a \"\"b\"\"\"\n 0 0 10 10\n Font (\"Arial\",0,0,0)\nNONE\n");
    EXPECT_EQ(shapes(), (Shapes{"P 34,0,9| 1,2", "L 1,2,0| 1,1 2,2| 5,5 6,6", "Y 2,255| 0,0 4,0 4,4 0,0",
                                "L 3,2,0| 0,0 0,1 2,1 2,0 0,0", "T \"Arial\",0,0,0| 0,1.7 a \"b\""}));
}

TEST_F(Readers, SosAreasAreMadeOfOtherObjectsPlaces) {
    read("SOS-MAP", "    1O GRANS\n     P 4 0 0 0\n    1K 0 0\n    2K 0 10\n    3K 10 10\n    4K 10 0\n"
                    "    2O YTA\n     P 1 0 0 1\n    1Z 1 1 4 10 0 0 0\n"
                    "    3O BRUNN\n     P 1 0 0 0\n    1K 5 5 100\n");
    EXPECT_EQ(shapes(),
              (Shapes{"L GRANS| 0,0 10,0 10,10 0,10", "P BRUNN| 5,5", "Y YTA| 0,0 10,0 10,10 0,10 0,10 0,0"}));
}

TEST_F(Readers, LettersAreThoseThatTheFileSays) {
    const auto dxf = [this](const QByteArray& head, const QByteArray& layer) {
        read("DXF", head + "0\nSECTION\n2\nENTITIES\n0\nPOINT\n8\n" + layer + "\n10\n1\n20\n2\n0\nENDSEC\n0\nEOF\n");
        return shapes();
    };
    const Shapes point{"P VÄG| 1,2"};
    EXPECT_EQ(dxf("9\n$ACADVER\n1\nAC1032\n", "V\xc3\x84G"), point);
    EXPECT_EQ(dxf("9\n$ACADVER\n1\nAC1015\n", "V\xc4G"), point);
    EXPECT_EQ(dxf("", "V\xc4G"), point);
    read("MIF", "Version 1520\nCharset \"UTF-8\"\nData\nPoint 1 2\n Symbol (V\xc3\x84G)\n");
    EXPECT_EQ(shapes(), point);
    read("MIF", "Version 300\nCharset \"WindowsLatin1\"\nData\nPoint 1 2\n Symbol (V\xc4G)\n");
    EXPECT_EQ(shapes(), point);
}

TEST_F(Readers, DxfLinesThatMeetAreOne) {
    const auto line = [](const char* layer, int x, int y, int u, int v) {
        return QByteArray("0\nLINE\n8\n") + layer + "\n10\n" + QByteArray::number(x) + "\n20\n" +
               QByteArray::number(y) + "\n11\n" + QByteArray::number(u) + "\n21\n" + QByteArray::number(v) + "\n";
    };
    read("DXF", "0\nSECTION\n2\nENTITIES\n" + line("A", 0, 0, 1, 0) + line("A", 1, 1, 1, 0) + line("A", 5, 5, 6, 6) +
                    line("B", 6, 6, 7, 7) + "0\nENDSEC\n0\nEOF\n");
    EXPECT_EQ(shapes(), (Shapes{"L A| 0,0 1,0 1,1", "L A| 5,5 6,6", "L B| 6,6 7,7"}));
}

TEST_F(Readers, DxfTellsWhatItCannotReadAndClosesWhatIsClosed) {
    const QByteArray vertices = "10\n0\n20\n0\n10\n4\n20\n0\n10\n4\n20\n4\n";
    read("DXF", "0\nSECTION\n2\nENTITIES\n0\nLWPOLYLINE\n8\nA\n70\n129\n" + vertices +
                    "0\nLWPOLYLINE\n8\nB\n70\n128\n" + vertices +
                    "0\nSPLINE\n8\nA\n0\nMTEXT\n8\nA\n1\nHej\n0\nSPLINE\n8\nA\n0\nENDSEC\n0\nEOF\n");
    EXPECT_EQ(shapes(), (Shapes{"L A| 0,0 4,0 4,4 0,0", "L B| 0,0 4,0 4,4"}));
    EXPECT_EQ(got.notes, Shapes{"OBS!! 3 objekt av slag som inte kan läsas: SPLINE, MTEXT"});
}

TEST_F(Readers, VgKartTellsOfCodesWithoutANumber) {
    read("V/G-KART", "Textfil\r\nLBilv\xe4g\r\n1 2\r\n3 4\r\nL7\r\n5 6\r\n7 8\r\nPSten\r\n5 6\r\n");
    EXPECT_EQ(shapes(), Shapes{"L | 6,5 8,7"});
    EXPECT_EQ(got.notes, Shapes{"OBS!! 2 objekt har ingen kod i siffror och är inte med."});
}

// Half a map unit off at most, in whatever lengths the file has, and no more nodes than that takes.
TEST_F(Readers, CurvesAreAsCloseAsTheMapShowsThem) {
    job.unitGround = 0.1;
    for (const double factor : {1.0, 1000.0, 0.01}) { // metres, kilometres, centimetres
        job.convert = factor != 1;
        job.factor = factor;
        const double radius = 100 / factor;
        const QByteArray size = QByteArray::number(radius, 'f', 6), twice = QByteArray::number(2 * radius, 'f', 6);
        for (const auto& [format, text] :
             {std::pair("DXF", "0\nSECTION\n2\nENTITIES\n0\nCIRCLE\n8\nA\n10\n" + size + "\n20\n" + size + "\n40\n" +
                                   size + "\n0\nENDSEC\n0\nEOF\n"),
              std::pair("MIF", "Data\nEllipse 0 0 " + twice + ' ' + twice + "\n Pen (1,2,0)\n")}) {
            SCOPED_TRACE(testing::Message() << format << ' ' << factor);
            read(format, text);
            ASSERT_EQ(got.objects.size(), 1u);
            const auto& ring = got.objects[0].parts[0];
            double off = 0;
            for (std::size_t i = 1; i < ring.size(); ++i)
                off = std::max(off, 100 - RivMath::Distance((ring[i - 1] + ring[i]) * 0.5, {radius, radius}) * factor);
            EXPECT_LE(off, 0.0501);
            EXPECT_GT(off, 0.04);
        }
    }
}

TEST_F(Readers, KfArcsRunAsTheirCentreOrRadiusSays) {
    // From 0, 0 to 10 m east and 10 m north. Clockwise round a place in the east, the way goes north first.
    const struct {
        const char *arc, *passes;
        double x, y, length;
    } cases[]{
        {"M +  0.0,10.0", "round a centre", 10, 0, 5 * M_PI}, {"M -  10.0,0.0", "the other way round", 0, 10, 5 * M_PI},
        {"R 10.0", "with a radius", 10, 0, 5 * M_PI},         {"R -10.0", "to the other side", 0, 10, 5 * M_PI},
        {"S 10.0", "the long way", 0, 10, 15 * M_PI},
    };
    for (const auto& [arc, passes, x, y, length] : cases) {
        job.unitGround = 0.01;
        read("KF", "L VAG      1\n" + QByteArray("M K 0.0,0.0").leftJustified(37) + QByteArray(arc).leftJustified(20) +
                       "\nM K 10.0,10.0\nE\n");
        ASSERT_EQ(got.objects.size(), 1u) << passes;
        const auto& line = got.objects[0].parts[0];
        double walked = 0;
        for (std::size_t i = 0; i < line.size(); ++i) {
            EXPECT_NEAR(RivMath::Distance(line[i], {x, y}), 10, 1e-6) << passes;
            walked += i ? RivMath::Distance(line[i - 1], line[i]) : 0;
        }
        EXPECT_NEAR(walked, length, 0.1) << passes;
        EXPECT_EQ(line.back(), PointD(10, 10)) << passes;
    }
}

TEST_F(Readers, OldOcadFilesKeepHolesAndCurves) {
    const auto words = [](std::initializer_list<int> values) {
        ByteWriter bytes;
        for (const int value : values)
            bytes.i16(qint16(value));
        return bytes.data();
    };
    const QByteArray line = words({101, 2, 5, 0, 0, 0, 0, 0, -32766, -32767, 0, 100, 100, 100, 100, 0}),
                     area = words(
                         {205, 3, 9, 0, 0, 0, 0, 0, 90, 0, 90, 90, 0, 90, -32768, 0, 10, 10, 20, 10, 20, 20, 10, 10}),
                     point = words({7, 1, 1, 0, 90, 0, 5, 6});
    constexpr int entries = 4, size = 24;
    const auto entry = [](qsizetype at, const QByteArray& object) {
        ByteWriter bytes;
        bytes.i32(0), bytes.i32(0), bytes.i32(qint32(at / 4)), bytes.i16(qint16(object.size() / 4));
        return bytes.data().leftJustified(size, '\0');
    };
    job.unitGround = 0.03; // as fine as the map shows curves
    read("OCAD", (words({3245, 0, 5, 0, entries * size, 0}).leftJustified(size, '\0') + entry(0, line) +
                  entry(line.size(), area) + entry(line.size() + area.size(), point) + line + area + point));
    ASSERT_EQ(got.objects.size(), 3u) << got.notes.join(u'\n').toStdString();
    const auto& curve = got.objects[0].parts[0];
    EXPECT_EQ(got.objects[0].name, QStringLiteral("101"));
    ASSERT_GT(curve.size(), 3u);
    EXPECT_NEAR(std::max_element(curve.begin(), curve.end(), [](PointD a, PointD b) { return a.y < b.y; })->y, 75, 3);
    EXPECT_EQ(got.objects[1].parts.size(), 2u);
    EXPECT_EQ(got.objects[1].parts[1].front(), PointD(10, 10));
    EXPECT_EQ(got.objects[2].parts[0][0], PointD(5, 6));
    EXPECT_EQ(got.objects[2].angle, 90);
}

TEST_F(Readers, AnAreaTooLargeForOcadIsToldAndTheOthersComeAlong) {
    ExportJob out;
    out.extent = {0, 0, 1000, 1000};
    const QString path = folder.filePath(QStringLiteral("karta.ocd"));
    const auto writer = mapFormat(u"OCAD")->writer({path}, out);
    ExchangeObject object;
    object.type = object.source = ObjectType::Area;
    object.parts = {{{0, 0}, {900, 0}, {900, 900}, {0, 0}}};
    writer->write(object);
    EXPECT_EQ(writer->leftOut(), QString());
    object.parts[0].insert(object.parts[0].begin(), 5000, {1, 1});
    writer->write(object);
    writer->finish();
    EXPECT_TRUE(writer->leftOut().contains(QStringLiteral("5003 koordinater"))) << writer->leftOut().toStdString();
    mapFormat(u"OCAD")->read(path, job, got);
    EXPECT_EQ(got.objects.size(), 1U);
}

TEST(ExchangeFiles, OnAFullDiskAllOfASetStayAsTheyWere) {
    const QTemporaryDir folder;
    const QStringList paths{folder.filePath("a.shp"), folder.filePath("a.dbf")};
    for (const QString& path : paths)
        ASSERT_TRUE(Files::writeAll(path, "old"));
    {
        ExchangeFile shapes(paths[0]), table(paths[1]);
        const FullDisk full;
        shapes.put("new");
        table.put(QByteArray(1000, 'x'));
        EXPECT_THROW(ExchangeFile::finish({&shapes, &table}), ExchangeError);
    }
    for (const QString& path : paths)
        EXPECT_EQ(Files::readAll(path), "old") << path.toStdString();
}

// Whatever a file holds, its reader ends, and what it says is a sentence. The files begin as what the writers make of a
// small map; GRANSYN_MUTATIONS asks for more of them than a test has time for, GRANSYN_SEED for others.
TEST_F(Readers, DamagedFilesEndInWords) {
    const int mutations = std::max(60, qEnvironmentVariableIntValue("GRANSYN_MUTATIONS"));
    std::mt19937 random(20261225u + unsigned(qEnvironmentVariableIntValue("GRANSYN_SEED")));
    const auto below = [&random](qsizetype n) { return qsizetype(random() % std::max<size_t>(size_t(n), 1)); };
    ExportJob out;
    out.extent = {0, 0, 1000, 1000};
    job.input.types.fill(true);
    for (const MapFormat& format : mapFormats()) {
        if (!format.read || format.word == QLatin1String("TX-FILER")) // which lays texts out in a map
            continue;
        std::map<QString, QByteArray> files;
        const auto keep = [&](const QStringList& paths) {
            for (const QString& path : paths)
                if (!path.isEmpty())
                    files[path] = Files::readAll(path).value_or(QByteArray());
        };
        const QString main = folder.filePath(QStringLiteral("karta.x"));
        for (const ObjectType type : {ObjectType::Area, ObjectType::Line, ObjectType::Point, ObjectType::Text}) {
            if (format.word == QLatin1String("ORTNAMN") || !format.writer) {
                ASSERT_TRUE(Files::writeAll(main, "'O',1,2,3,4,5,'6','Sjön',6344000,1450000,2,0,1,'','','N','','N'\r\n"
                                                  "    1O A\n     P 4 0 0 0\n    1K 0 0\n    2K 9 9\n    2O Y\n"
                                                  "     P 1 0 0 1\n    1Z 1 1 2 5 0 0 0\n"));
                keep({main});
                break;
            }
            out.format = &format;
            for (std::size_t i = 0; i < Codes::types; ++i)
                out.output.as[i] = ObjectType(i) == type ? TUtkorPara::Itself : TUtkorPara::No;
            QStringList paths{main};
            for (const QString& extension : format.extensions(out).mid(1))
                paths += extension.isEmpty() ? QString() : folder.filePath(QStringLiteral("karta") + extension);
            const auto writer = format.writer(paths, out);
            ExchangeObject object;
            object.type = object.source = type;
            object.code = 7;
            object.text = QStringLiteral("Högeberg");
            object.height = object.width = 2;
            object.parts = {{{100, 100}}};
            if (type == ObjectType::Line || type == ObjectType::Area)
                object.parts = {{{0, 0}, {900, 0}, {900, 900}, {0, 0}},
                                {{500, 100}, {600, 100}, {600, 200}, {500, 100}}};
            for (int i = 0; i < 5; ++i)
                writer->write(object);
            writer->finish();
            keep(paths);
            job.input.types.fill(false);
            job.input.types[std::size_t(type)] = true;
            for (int i = 0; i < mutations; ++i) {
                for (const auto& [path, whole] : files) {
                    QByteArray bytes = whole;
                    for (qsizetype n = below(4); n >= 0 && !bytes.isEmpty(); --n) {
                        const qsizetype at = below(bytes.size());
                        switch (below(4)) {
                        case 0:
                            bytes[at] = char(random());
                            break;
                        case 1:
                            bytes.truncate(at);
                            break;
                        case 2:
                            bytes.replace(at, 4, QByteArray(4, below(2) ? '\xff' : '\x7f'));
                            break;
                        default:
                            bytes.insert(at, bytes.mid(below(bytes.size()), 40));
                        }
                    }
                    QFile file(path); // thousands of times: no need to wait for the disk
                    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
                    file.write(i == 0 ? whole : bytes);
                }
                got = {};
                try {
                    format.read(main, job, got);
                    EXPECT_TRUE(i > 0 || !got.objects.empty()) << format.word.toStdString();
                } catch (const ExchangeError& error) {
                    EXPECT_FALSE(error.text().isEmpty()) << format.word.toStdString();
                    EXPECT_NE(i, 0) << format.word.toStdString() << ": " << error.what();
                }
            }
            for (const auto& [path, whole] : files)
                QFile::remove(path);
            files.clear();
        }
    }
}

TEST(Gaps, GoBackBetweenTheirLines) {
    const std::vector<Line> lines{Line(Nodes{{0, 0}, {10, 0}}), Line(Nodes{{50, 0}, {20, 0}}),
                                  Line(Nodes{{0, 90}, {9, 90}})};
    const auto joined = GapPieces::join(lines, {{{20, 1}, {15, 0}, {10, 0}}, {{70, 70}, {80, 80}}});
    const Node gap{0, Node::gapMarker};
    ASSERT_EQ(joined.size(), 3u);
    EXPECT_EQ(joined[0].nodes, (Nodes{{50, 0}, {20, 0}, gap, {15, 0}, {10, 0}, gap, {0, 0}}));
    EXPECT_EQ(joined[1].nodes, lines[2].nodes);
    EXPECT_EQ(joined[2].nodes, (Nodes{{70, 70}, {80, 80}}));
}
