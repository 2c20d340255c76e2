#include "plan/mapwindow/window/RedrawModes.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/OpenMap.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/PainterDriver.h"
#include "maplib/draw/Sketch.h"
#include "maplib/draw/Surface.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/geometry/Filbibli.h"
#include "maplib/geometry/KartHant.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/MapView.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QPainter>
#include <QRegularExpression>
#include <map>

namespace RedrawModes {

namespace {

Box drawingArea() {
    return mapView() ? mapView()->drawingArea() : RivData::map().currentSheet().extent();
}

RivData::WorldRect drawingAreaWorld() {
    const Box box = drawingArea();
    const PointD a = RivData::ToWorld({double(box.x0), double(box.y0)});
    const PointD b = RivData::ToWorld({double(box.x1), double(box.y1)});
    return {a.x, b.y, b.x, a.y};
}

// A sheet's file as it was last read: pictures are drawn at every step of the map.
struct ReadSheet {
    Files::Stamp stamp;
    std::shared_ptr<const MapContents> contents; // null: it can't be read, which was said
    bool used = true;                            // by the picture that is being made
};
std::map<QString, ReadSheet>& readSheets() {
    static std::map<QString, ReadSheet> read;
    return read;
}

std::shared_ptr<const MapContents> sheetFile(const QString& file) {
    const QString path = Paths::resolve(file);
    const Files::Stamp stamp = Files::Stamp::of(path);
    ReadSheet& known = readSheets()[path];
    known.used = true;
    if (known.stamp == stamp && (known.contents || stamp.size < 0))
        return known.contents;
    known = {stamp, nullptr};
    QString error;
    MapContents sheet;
    const auto bytes = Files::readAll(path, &error);
    ByteReader reader(bytes ? QByteArrayView(*bytes) : QByteArrayView());
    if (bytes && KarFile::read(reader, sheet, error))
        known.contents = std::make_shared<const MapContents>(std::move(sheet));
    else if (stamp.size >= 0)
        Grafikli::Missing(path + QStringLiteral(": ") + error);
    return known.contents;
}

void store(const std::shared_ptr<const MapContents>& sheet) {
    if (sheet)
        LagraFil::Store(MapContents(*sheet));
}

// The open map with nothing in it: its symbology, units and visible codes.
std::shared_ptr<MapSession> emptyMap() {
    auto map = session().copy();
    const SessionScope scope(*map);
    mapStore().clear();
    return map;
}

// ---- plot logs ----

// The log is read and drawn once, here; the threads that paint the picture get the strokes.
MapLayer plotted(const QString& file) {
    const auto sketch =
        std::make_shared<Sketch>([&] { KartHant::DrawPlotLog(file, RivData::DrawOptions().colourMode == 0); });
    return {session().copy(), false, [sketch](const std::function<bool()>& goOn) {
                Grafikli::State& state = Grafikli::state();
                if (!goOn())
                    return;
                if (state.driver) // paper
                    return sketch->replay(*state.driver);
                if (!state.canvas)
                    return;
                const Grafikli::View& view = state.view;
                QPainter& painter = state.canvas->painter();
                painter.save();
                painter.setClipRect(QRect(QPoint(view.px0, view.py0), QPoint(view.px1, view.py1)));
                {
                    PainterDriver driver(painter, {Grafikli::GetScale(), QPointF(view.ox, view.oy), view.rect});
                    sketch->replay(driver);
                }
                painter.restore();
            }};
}

QString plotLogFile() {
    const QString& chosen = settings().plotLog;
    return chosen.isEmpty() ? DefFiler::MapSettingPath(DefFiler::Setting::PlotlogFarg, true, true)
                            : ProjUtil::SettingsFilePath(QStringLiteral("Mf"), chosen);
}

QString drawListFile() {
    const QString& chosen = settings().drawList;
    return chosen.isEmpty() ? DefFiler::MapSettingPath(DefFiler::Setting::RitLista, true, true)
                            : ProjUtil::SettingsFilePath(QStringLiteral("R_"), chosen);
}

MapLayer finished(bool areas, const QString& plotLog) {
    return plotLog.isEmpty() ? MapLayer::current(areas)
                             : plotted(ProjUtil::SettingsFilePath(QStringLiteral("Mf"), plotLog));
}

// ---- several sheets ----

bool isOpen(int row, int column) {
    return row == RivData::map().row && column == RivData::map().column;
}

std::vector<MapLayer> sheetLayers(bool areas) {
    struct Sheet {
        int order, row, column;
    };
    const MapState& state = RivData::map();
    const Box view = drawingArea();
    std::vector<Sheet> sheets;
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column)
            if (const TDelbladRec& sheet = state.sheet(row, column);
                isOpen(row, column) || (sheet.exists && sheet.layer > 0 && RivData::SheetOverlaps(row, column, view)))
                sheets.push_back({std::abs(sheet.layer), row, column});
    std::stable_sort(sheets.begin(), sheets.end(), [](const Sheet& a, const Sheet& b) { return a.order < b.order; });

    std::vector<MapLayer> layers;
    if (!settings().layered) {
        const auto all = session().copy();
        for (const Sheet& sheet : sheets)
            if (!isOpen(sheet.row, sheet.column)) {
                const auto contents = sheetFile(ProjUtil::SheetFileName(sheet.row, sheet.column));
                const SessionScope scope(*all);
                store(contents);
            }
        const SessionScope scope(*all);
        return {MapLayer::current(areas)};
    }
    for (const Sheet& sheet : sheets) {
        if (isOpen(sheet.row, sheet.column)) {
            layers.push_back(MapLayer::current(areas));
            continue;
        }
        const auto contents = sheetFile(ProjUtil::SheetFileName(sheet.row, sheet.column));
        const auto map = emptyMap();
        const SessionScope scope(*map);
        store(contents);
        layers.push_back(MapLayer::current(areas));
    }
    return layers;
}

// ---- other maps ----

// A session with the symbology of another map; its objects come in the units of the open one.
std::map<QString, std::unique_ptr<OpenMap>>& symbologies() {
    static std::map<QString, std::unique_ptr<OpenMap>> known;
    return known;
}

std::shared_ptr<MapSession> symbologyOf(const Filbibli::OtherMap& other) {
    std::unique_ptr<OpenMap>& map = symbologies()[ProjUtil::MapFolder(other.project, other.name)];
    if (!map)
        map = std::make_unique<OpenMap>(MapPlace{other.project, other.name, {}});
    if (map->error().isEmpty())
        return map->session().copy();
    Grafikli::Missing(QStringLiteral("Manerfiler saknas. De gamla används"));
    return emptyMap();
}

std::optional<Filbibli::OtherMap> matched(const OtherMap& wanted) {
    QString why;
    auto other = Filbibli::MatchOtherMap(wanted.projectFolder, wanted.map, drawingAreaWorld(), why);
    if (!other)
        Grafikli::Missing(why);
    return other;
}

// In the units of the open map.
std::vector<MapContents> sheetsOf(const Filbibli::OtherMap& other, const std::vector<ProjUtil::SheetNumber>& numbers) {
    const BlockLib::Place place = [&](Node n) {
        return RivMath::RoundCoord(PointD(n) * other.scale + PointD(other.shift));
    };
    std::vector<MapContents> sheets;
    for (const ProjUtil::SheetNumber sheet : numbers)
        if (const auto read = sheetFile(Paths::join(
                other.project, other.name,
                other.name.left(4) + ProjUtil::SheetNumberText(sheet.row, sheet.column) + QStringLiteral(".KAR"))))
            BlockLib::move(sheets.emplace_back(*read), place);
    return sheets;
}

std::optional<MapLayer> otherMap(const OtherMap& wanted, const std::optional<TKodSelektering>& codes, bool areas,
                                 const QString& plotLog) {
    const auto other = matched(wanted);
    if (!other)
        return std::nullopt;
    const MapState own = RivData::map();
    const auto map = symbologyOf(*other);
    const SessionScope scope(*map);
    RivData::map() = own;
    RivData::map().unitMm /= other->scale;
    if (codes)
        RivData::map().selection = *codes;
    for (MapContents& sheet : sheetsOf(*other, wanted.sheets))
        LagraFil::Store(std::move(sheet));
    return finished(areas, plotLog);
}

// ---- draw lists ----

std::vector<ProjUtil::SheetNumber> sheetsOf(const TDelbladUrval& selection) {
    std::vector<ProjUtil::SheetNumber> sheets;
    TFindDelbladUrval at;
    for (bool more = RivUrval::FirstSheet(selection, false, at); more; more = RivUrval::NextSheet(selection, at))
        sheets.push_back({at.row, at.column});
    return sheets;
}

std::optional<TKodSelektering> codesOf(const QString& text) {
    if (text.isEmpty())
        return std::nullopt;
    if (text.startsWith(u'N'))
        return RivUrval::ParseCodeSelection(text.mid(1).trimmed());
    TKodSelektering codes = RivData::map().selection;
    RivUrval::LoadCodeSelection(text, codes);
    return codes;
}

std::optional<MapLayer> layerOf(const Line& line, bool areas) {
    if (!line.map.isEmpty())
        return otherMap({line.projectFolder, line.map, sheetsOf(line.sheets)}, codesOf(line.codes), areas,
                        line.plotLog);
    const auto map = emptyMap();
    for (const ProjUtil::SheetNumber sheet : sheetsOf(line.sheets)) {
        if (isOpen(sheet.row, sheet.column)) {
            ByteWriter bytes;
            LagraFil::WriteKar(bytes, true);
            ByteReader reader(bytes.data());
            QString error;
            const SessionScope scope(*map);
            LagraFil::ReadKar(reader, error);
        } else if (const auto contents = sheetFile(ProjUtil::SheetFileName(sheet.row, sheet.column))) {
            const SessionScope scope(*map);
            store(contents);
        }
    }
    const auto codes = codesOf(line.codes);
    const SessionScope scope(*map);
    if (codes)
        RivData::map().selection = *codes;
    return finished(areas, line.plotLog);
}

std::vector<MapLayer> listLayers(bool areas) {
    std::vector<MapLayer> layers;
    for (const QString& text : Text::readLines(drawListFile()).lines)
        if (const auto line = ParseRedrawSpec(text))
            if (auto layer = layerOf(*line, areas))
                layers.push_back(std::move(*layer));
    return layers;
}

void addEnds(const Nodes& line, const Box& within, Nodes& ends) {
    const int last = NodeEdit::previousReal(line, int(line.size()));
    if (last <= 0 || line.front() == line[size_t(last)])
        return;
    for (const Node end : {line.front(), line[size_t(last)]})
        if (end.x > within.x0 && end.x < within.x1 && end.y > within.y0 && end.y < within.y1 &&
            std::find(ends.begin(), ends.end(), end) == ends.end())
            ends.push_back(end);
}

void addEnds(const MapContents& sheet, const Box& within, Nodes& ends) {
    for (const auto& lines : sheet.lines)
        for (const ::Line& line : lines)
            addEnds(line.nodes, within, ends);
}

} // namespace

Mode mode() {
    return RivData::DrawOptions().redrawModes ? Mode(RivData::map().window.redrawMode) : OpenSheet;
}

void setMode(Mode mode) {
    RivData::map().window.redrawMode = mode;
    RivData::DrawOptions().redrawModes = mode != OpenSheet;
}

Settings& settings() {
    static Settings current;
    return current;
}

std::vector<MapLayer> layers(bool areas) {
    if (settings().keptFrom != ProjUtil::MapFolder()) {
        settings().kept.clear();
        settings().keptOnly = false;
    }
    std::vector<MapLayer> beneath;
    const auto drawnAnyway = [](const ProjUtil::SheetNumber& sheet) {
        return mode() == Sheets && !settings().keptOnly && RivData::map().sheet(sheet.row, sheet.column).layer > 0;
    };
    for (const KeptSheet& kept : settings().kept)
        if (drawnAnyway(kept.sheet))
            continue; // twice it would have darker lines
        else if (!isOpen(kept.sheet.row, kept.sheet.column))
            beneath.push_back(kept.layer);
        else if (settings().keptOnly) // its copy is older than what the user does in it
            beneath.push_back(MapLayer::current(areas));
    if (settings().keptOnly)
        return beneath;
    std::vector<MapLayer> layers;
    if (mode() == Sheets)
        layers = sheetLayers(areas);
    else if (mode() == PlotLog && Paths::fileExists(plotLogFile()))
        layers = {plotted(plotLogFile())};
    else if (mode() == DrawList)
        layers = listLayers(areas);
    if (layers.empty())
        layers = {MapLayer::current(areas)};
    layers.insert(layers.begin(), beneath.begin(), beneath.end());
    for (const OtherMap& other : settings().over)
        if (!ProjUtil::SameFolder(ProjUtil::MapFolder(other.projectFolder, other.map), ProjUtil::MapFolder()))
            if (auto layer = otherMap(other, std::nullopt, areas, {}))
                layers.push_back(std::move(*layer));
    auto& sheets = readSheets();
    for (auto sheet = sheets.begin(); sheet != sheets.end();)
        sheet = std::exchange(sheet->second.used, false) ? std::next(sheet) : sheets.erase(sheet);
    return layers;
}

void keepOpenSheet(bool areas) {
    const ProjUtil::SheetNumber open{RivData::map().row, RivData::map().column};
    if (std::exchange(settings().keptFrom, ProjUtil::MapFolder()) != ProjUtil::MapFolder())
        settings().kept.clear();
    std::erase_if(settings().kept, [&](const KeptSheet& kept) { return kept.sheet == open; });
    settings().kept.push_back({open, MapLayer::current(areas)});
}

void endTemporary() {
    symbologies().clear();
    settings().kept.clear();
    settings().keptOnly = false;
    if (const auto before = std::exchange(settings().before, std::nullopt))
        setMode(*before);
}

QString status(bool areas) {
    QString text = QStringLiteral("Aktuellt delblad uppritad.");
    if (mode() == Sheets)
        text = QStringLiteral("Flera delblad uppritade.");
    else if (mode() == PlotLog)
        return QStringLiteral("Aktuellt delblad uppritad med logfilen: ") + Paths::stemOf(plotLogFile());
    else if (mode() == DrawList)
        text = Paths::fileExists(drawListFile())
                   ? QStringLiteral("Uppritat med ritlistan: ") + Paths::stemOf(drawListFile())
                   : QStringLiteral("Gick ej att rita upp med ritlista.");
    return areas ? text : text + QStringLiteral("  Utan ytor.");
}

std::optional<Line> ParseRedrawSpec(const QString& text) {
    if (text.trimmed().isEmpty())
        return std::nullopt;
    const QStringList parts = (text.contains(u';') ? text : PlotLogLineToSpec(text)).split(u';');
    if (parts[0].trimmed() != QStringLiteral("KAR"))
        return std::nullopt;
    Line line;
    bool ok = false;
    // "*3,4" is the one sheet of row 3 and column 4.
    static const QRegularExpression one(QStringLiteral("^\\*(\\d+),(\\d+)$"));
    line.sheets =
        RivUrval::ParseSelection(parts.value(2).trimmed().replace(one, QStringLiteral("*\\1-\\1,\\2-\\2")), &ok);
    if (!ok)
        return std::nullopt;
    line.codes = parts.value(3).trimmed();
    line.plotLog = parts.value(4).trimmed();
    const QString path = parts.value(1).trimmed();
    const auto& open = ProjUtil::ActiveProject();
    const QString folder = Paths::folderOf(path);
    line.projectFolder = folder.isEmpty() ? open.projectFolder : ProjUtil::FolderFrom(open.projectFolder, folder);
    line.map = Paths::nameOf(path);
    if (line.map == QStringLiteral("-") ||
        (Text::sameText(line.map, open.mapName) && ProjUtil::SameFolder(line.projectFolder, open.projectFolder)))
        line.map.clear();
    return line;
}

QString PlotLogLineToSpec(const QString& line) {
    const QStringList words = line.split(u' ', Qt::SkipEmptyParts);
    if (words.size() < 5)
        return {};
    QString folder = words[0] == u'-' ? QString() : words[0];
    if (folder.endsWith(u'\\') || folder.endsWith(u'/'))
        folder.chop(1);
    const QString file = words[1] == u'-' ? QString() : words[1];
    const QString path = folder.isEmpty() || file.isEmpty() ? folder + file : folder + u'\\' + file;
    const QString rest = words.mid(5).join(u' ');
    const bool log = words[2] == QStringLiteral("LOG");
    return QStringList{QStringLiteral("KAR"), path, QStringLiteral("*%1,%2").arg(words[3], words[4]),
                       log || rest.isEmpty() ? QString() : u'N' + rest, log ? rest : QString()}
        .join(u';');
}

Nodes lineEnds() {
    const Box within = drawingArea();
    Nodes ends;
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column)
            if (!isOpen(row, column) && RivData::SheetOverlaps(row, column, within))
                if (const auto sheet = sheetFile(ProjUtil::SheetFileName(row, column)))
                    addEnds(*sheet, within, ends);
    return ends;
}

Nodes lineEnds(const OtherMap& map) {
    Nodes ends;
    if (const auto other = matched(map))
        for (const MapContents& sheet : sheetsOf(*other, map.sheets))
            addEnds(sheet, drawingArea(), ends);
    return ends;
}

} // namespace RedrawModes
