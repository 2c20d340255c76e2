// kartbild KARTA BILD [BREDD [VÄST SYD ÖST NORD]] [--exakt]: a map of the program folder as a picture, BREDD pixels
// wide, whole or the rectangle given in metres. For looking at symbology and drawing without a window.
#include "maplib/definitions/DefFiler.h"
#include "maplib/state/RivData.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraFil.h"
#include "maplib/definitions/LagraKod.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

#include <QGuiApplication>
#include <cstdio>

static int fail(const QString& text) {
    std::fprintf(stderr, "kartbild: %s\n", qUtf8Printable(text));
    return 1;
}

int main(int argc, char** argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Paths::nameRuntimeFolder();
    const QGuiApplication app(argc, argv);
    QStringList words = app.arguments().mid(1);
    const bool exact = words.removeAll(QStringLiteral("--exakt")) > 0;
    if (words.size() < 2 || (words.size() > 3 && words.size() != 7))
        return fail(QStringLiteral("kartbild KARTA BILD [BREDD [VÄST SYD ÖST NORD]] [--exakt]"));

    const QString folder = Paths::programFolder();
    ProjUtil::ActiveProject().startFolder = ProjUtil::ActiveProject().projectFolder = folder;
    ProjUtil::ActiveProject().mapName = words[0];
    ProjUtil::ProjectLevels() = {folder};
    if (!DefFiler::LoadSheetIndex() || !DefFiler::LoadDefinitions())
        return fail(QStringLiteral("%1 går inte att öppna").arg(words[0]));
    DefFiler::LoadAttributeDefsForMap();
    LagraKod::SetupAttributeCodes(' ', QStringLiteral("*"));
    for (int row = 1; row <= MapState::rows; ++row) {
        for (int column = 1; column <= MapState::columns; ++column) {
            if (!RivData::SheetExists(row, column))
                continue;
            LagraFil::SetSheetFile(row, column);
            if (LagraFil::LoadMap() == LagraFil::LoadResult::Failed)
                return fail(LagraFil::MapFileName());
        }
    }

    Box box = RivData::SheetsExtent();
    if (words.size() == 7) {
        box = {};
        for (int i : {3, 5})
            box.add(RivData::ToInternalInt({Numbers::parseOr(words[i], 0), Numbers::parseOr(words[i + 1], 0)}));
    }
    const int width = words.size() > 2 ? words[2].toInt() : 1500;
    if (width < 1 || width > 20000 || box.x1 <= box.x0 || box.y1 <= box.y0)
        return fail(QStringLiteral("fel storlek"));
    const double scale = double(box.x1 - box.x0) / width;
    const int height = int((box.y1 - box.y0) / scale) + 1;
    if (height > 20000)
        return fail(QStringLiteral("fel storlek"));
    Surface surface(width, height);
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, width - 1, height - 1, scale, box.x0, box.y0);
    Grafikli::SetSmooth(!exact);
    Uppritni::RedrawMap(true);
    if (!surface.image().save(words[1]))
        return fail(words[1]);
    return 0;
}
