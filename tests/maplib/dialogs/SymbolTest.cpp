// The drawing of a point symbol, from letters and archives, and its window.
#include "maplib/dialogs/codes/ManFPkt.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "tests/support/TestSupport.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPushButton>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <set>

using namespace SymbolDrawing;

namespace {

// A line, a dot and an area with a hole; a second pen with a line left of the point.
const Drawing drawing{
    Nodes{{1005, -4}, {10, 6}, {3000, 0}, {4000, 0}, {20, 0}, {20, 20}, {0, 0}, {5005, 2}, {10, 2}, {10, 8}, {5, 2}},
    Nodes{{-1030, 0}, {-10, 0}}, Nodes{}};

TManerDef point() {
    TManerDef definition(ObjectType::Point);
    definition.Code = 7;
    definition.Name = QStringLiteral("Brunn");
    definition.PointDrawing = drawing;
    return definition;
}

} // namespace

TEST(SymbolDrawing, ComesBackFromAnArchive) {
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("BRUNN.LIB"));
    ASSERT_EQ(writeArchive(file, drawing), QString());
    const Fitted read = readArchive(file);
    ASSERT_EQ(read.error, QString());
    // Its middle is the symbol's point now.
    const Drawing expected = moved(drawing, {5, -8});
    const auto sorted = [](const Drawing& drawing) {
        std::multiset<std::pair<int, int>> nodes;
        for (const Nodes& chain : drawing)
            for (const Node node : chain)
                nodes.insert({node.x, node.y});
        return nodes;
    };
    EXPECT_EQ(sorted(read.drawing), sorted(expected));
    ASSERT_TRUE(Files::writeAll(file, Files::readAll(file)->left(20)));
    EXPECT_FALSE(readArchive(file).error.isEmpty());
}

TEST(SymbolDrawing, ALetterStandsOnItsBaseLine) {
    Letter letter;
    letter.font = QStringLiteral("Arial");
    letter.character = 'O';
    const Shapes shapes = letterShapes(letter);
    ASSERT_EQ(shapes[0].size(), 1u);
    EXPECT_EQ(shapes[0][0].parts.size(), 2u); // with its hole
    const Box box = extent(fit(shapes, BaseLine, letter, 1).drawing);
    EXPECT_GT(box.x0, 0);
    EXPECT_NEAR(box.y1, 0, 10);
    EXPECT_LT(box.y0, -250);

    const auto line = [](double length) { return Shapes{{{{Shape::Line, {{{0, 0}, {length, 0}}}}}, {}, {}}}; };
    EXPECT_EQ(fit(line(999), Middle, {}, 1).error, QString());
    EXPECT_EQ(fit(line(1000), Middle, {}, 1).error, QStringLiteral("Symbolen har för stor utbredning"));
    EXPECT_EQ(fit({}, Middle, {}, 1).error, QStringLiteral("Koordinater saknas för linje/punkt/yta nr 0."));
}

TEST(SymbolEditor, TheCrossIsTheSymbolsPoint) {
    ScriptedMessages said;
    TFormManerPkt window(point(), {});
    window.show();
    const auto in = [&window]<class Widget>(const char* name, Widget*) -> Widget& {
        return *window.findChild<Widget*>(QLatin1String(name));
    };
    EXPECT_EQ(in("LabelStorlek", (QLabel*)nullptr).text(), QStringLiteral("2,50 * 1,20 mm"));
    auto& scale = in("EditSkalfaktor", (QLineEdit*)nullptr);
    scale.setText(QStringLiteral("0"));
    EXPECT_FALSE(in("BitBtnOk", (QPushButton*)nullptr).isEnabled());
    scale.setText(QStringLiteral("2"));
    EXPECT_EQ(in("LabelStorlek", (QLabel*)nullptr).text(), QStringLiteral("5,00 * 2,40 mm"));
    if (const QByteArray folder = qgetenv("GRANSYN_PICTURES"); !folder.isEmpty())
        window.grab().save(QString::fromLocal8Bit(folder) + QStringLiteral("/TFormManerPkt.png"));

    // At zoom 2 the drawing's middle, (-5, 8), is the picture's. The upright line of the cross goes 10 units west.
    QWidget* picture = window.findChild<QWidget*>(QStringLiteral("ImageEdit"))->findChild<QWidget*>();
    const QPoint cross(125 + 5 * 2, 20);
    for (const auto& [type, west] :
         {std::pair{QEvent::MouseButtonPress, 0}, {QEvent::MouseMove, 20}, {QEvent::MouseButtonRelease, 20}}) {
        const QPointF at = cross - QPoint(west, 0);
        QMouseEvent event(type, at, picture->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(picture, &event);
    }
    const TManerDef definition = window.definition();
    EXPECT_EQ(definition.PointSize, 2);
    EXPECT_EQ(definition.PointDrawing[0][0], (Node{1015, -4}));
    EXPECT_EQ(definition.PointDrawing[1][0], (Node{-1020, 0}));

    in("ButtonCopyToArkiv", (QPushButton*)nullptr).click();
    EXPECT_TRUE(said.last().contains(QStringLiteral("Koppling till bildarkiv saknas.")));
}
