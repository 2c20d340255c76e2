#include "rivycmd/plot/PlotHant.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/geometry/KartHant.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/PlotHooks.h"
#include "rivycmd/plot/PlotKomm.h"
#include "rivycmd/plot/PlotLayout.h"
#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/Plotface.h"
#include "rivycmd/plot/drivers/PlotAI.h"
#include "rivycmd/plot/drivers/PlotHpgl.h"
#include "rivycmd/plot/drivers/PlotPost.h"
#include "rivycmd/plot/drivers/PlotRast.h"

#include <QSet>
#include <cmath>

using Plotface::para;
using P = AnvParaType;

namespace {

bool somethingDeselected() {
    for (const ObjectType type :
         {ObjectType::Point, ObjectType::Line, ObjectType::Area, ObjectType::Text, ObjectType::Symbol})
        for (int code = 0; code < Codes::of(type); ++code)
            if (!RivData::IsCodeSelected(type, code))
                return true;
    return false;
}

std::unique_ptr<TPlotDriver> makeDriver() {
    if (para().format == P::Raster)
        return std::make_unique<PlotRast>(para().bitsPerPixel <= 8 || para().image == P::Gif ? PlotHant::RasterPalette()
                                                                                             : QList<QRgb>());
    if (para().format == P::HpGl)
        return std::make_unique<PlotHpgl>();
    if (para().format == P::Illustrator)
        return std::make_unique<PlotAI>();
    return std::make_unique<PlotPost>();
}

// ---- drawing ----

// The drawing layer draws for the plot until the scope ends.
class PlotOutput {
public:
    PlotOutput() {
        Grafikli::state().cmyk = true;
        Grafikli::state().penMode = 1;
        Grafikli::SetSmooth(false);
        RitaText::State& text = RitaText::state();
        text = {};
        text.rotatedFont = para().format != P::Raster || para().rotatedTexts;
        Grafikli::SetDriver(nullptr);
        if (para().format == P::Raster)
            return; // the driver sets bitmap and view
        text.smallInFull = true;
        text.fontForced = para().format == P::PostScript || para().format == P::Illustrator;
        text.letterByLetter = para().letterByLetter;
        const MapRect& window = Plotface::state().window;
        Grafikli::SetCanvas(nullptr);
        Grafikli::SetView(true, 0, 0, Numbers::toInt32(window.x1 - window.x0), Numbers::toInt32(window.y1 - window.y0),
                          1, Numbers::toInt32(window.x0), Numbers::toInt32(window.y0));
        Grafikli::SetDriver(&hooks_);
    }

private:
    const DrawingScope keep_;
    PlotHooks hooks_;
};

// One output file: the pens of one drawing order, which has only those that are on the film. `number` is that of a
// colour or colour group, else -1.
struct Film {
    const ManerOrder* order = nullptr;
    int number = -1;
    QString name;
};

// Percent of the film's colour, or of black; negative: none.
int percentOf(const TManerDef& definition, int pen, int film) {
    if (film < 0)
        return definition.Pen[pen].Tone;
    return LagraMan::PenSeparation(definition, pen, film, para().colours == P::FourFilms);
}

// Calls back with every pen of the order that has something to draw.
template <class Visit> void walk(const TManerListor& set, const Film& film, Visit visit) {
    for (const TManerOrderEntry& entry : *film.order) {
        const TManerDef* definition = Uppritni::ResolveDrawEntry(set, entry);
        if (!definition || !mapStore().hasObjects(entry.type, entry.code))
            continue;
        const int percent = para().colours == P::Colour ? 100 : percentOf(*definition, entry.pen, film.number);
        if (!visit(entry, *definition, std::max(percent, 0)))
            return;
    }
}

bool hasObjects(const TManerListor& set, const Film& film) {
    bool any = false;
    walk(set, film, [&](const auto&...) { return !(any = true); });
    return any;
}

// Devices without fonts draw letters with the pen, whose width nobody else sets then.
void setLetterPen(ObjectType type, int code, int part) {
    const TManerDef* text = type == ObjectType::Text && part == 0 ? LagraMan::GetDefinition(type, code) : nullptr;
    if (text && para().format == P::HpGl)
        Grafikli::SetLineWidthMm(text->Height / (text->Bold ? 6.7 : 10));
}

void drawList(const TManerListor& set, const Film& film, LongRun& run) {
    Plotface::SetPenNumber(std::max(film.number, 0));
    walk(set, film, [&](const TManerOrderEntry& entry, const TManerDef& definition, int percent) {
        run.setText(QLatin1Char("PLYTS"[int(entry.type)]) + QString::number(entry.code));
        const TManerPen& pen = definition.Pen[entry.pen];
        Plotface::SetGrey(percent);
        if (pen.hasScreen())
            Plotface::SetScreen({pen.screen().frequency, pen.screen().angle, pen.screen().spot});
        setLetterPen(entry.type, entry.code, entry.pen);
        Uppritni::DrawCode(entry.type, definition, entry.code, entry.pen);
        if (pen.hasScreen())
            Plotface::RestoreScreen();
        run.step();
        if (Meny::AbortRequested())
            throw PlotError(QStringLiteral("Plottningen avbröts"));
        return true;
    });
}

void drawLabels() {
    Meny::ShowStatus(QStringLiteral("Alla koder ritas"));
    const bool colour = para().colours == P::Colour;
    if (colour) {
        Grafikli::SetColor(7, {0, 0, 0, 100});
        Grafikli::SetOverprint(true);
    } else {
        Plotface::SetGrey(100);
        RitaText::SetTextFrame(0, 0, 0);
    }
    RitaText::DrawAreaLabels(!colour);
}

template <class Draw> void plotFile(const QString& name, Draw draw) {
    const PlotOutput output;
    const auto driver = makeDriver();
    struct Close { // an error leaves no driver behind
        ~Close() { Plotface::state().driver = nullptr; }
    } const close;
    Plotface::OpenPlot(name, *driver);
    do {
        draw();
        PlotLayout::Draw(name);
    } while (driver->NextBand());
    Plotface::ClosePlot();
    KommTolk::Say(name);
}

void plotFilm(const TManerListor& set, const Film& film, const QString& name, bool labels) {
    LongRun run(film.name.isEmpty() ? QStringLiteral("Plottning") : film.name, qint64(film.order->size()) + 1);
    plotFile(name, [&] {
        drawList(set, film, run);
        if (labels)
            drawLabels();
    });
}

// ---- plot logs ----

// Draws what stands under one of the log's "FIL=" lines; file -1 draws nothing and finds their names.
class LogFile : public KartHant::PlotLogHooks {
public:
    explicit LogFile(int file) : wanted_(file) {}
    QStringList names;

    void grey(int percent) override { Plotface::SetGrey(percent); }
    void screen(int frequency, int angle, int spot) override { Plotface::SetScreen({frequency, angle, spot}); }
    void file(const QString& name) override { names += name.section(u' ', 0, 0); }
    void layer(const QString& line) override {
        if (TPlotDriver* driver = Plotface::state().driver; driver && draws())
            driver->NewLayer(line);
    }
    bool raster(const QString&, bool) override { return true; }
    bool draws() const override { return wanted_ >= 0 && names.size() == wanted_ + 1; }
    void draw(ObjectType type, int code, int part) override {
        if (Meny::AbortRequested())
            throw PlotError(QStringLiteral("Plottningen avbröts"));
        setLetterPen(type, code, part);
        PlotLogHooks::draw(type, code, part);
        Plotface::RestoreScreen();
    }

private:
    const int wanted_;
};

// Illustrator sets the texts itself, so their fonts must have names that it knows.
class PlotFonts {
public:
    void collect() {
        const MapStore& store = mapStore();
        if (!para().title.isEmpty() || para().ticks || para().crosses)
            need(0, LetterStyle{0, 0});
        for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
            for (const TextGroup& group : store.texts(code))
                for (const TextPlacement& text : group.placements)
                    need(code, text.style);
        const auto label = [&](const auto& objects) {
            for (const auto& object : objects)
                for (const TAttriRec& record : object.attributes)
                    if (!record.isLabelHidden())
                        need(0, LetterStyle{record.style[0], record.style[1]});
        };
        for (int code = 0; code < Codes::of(ObjectType::Line); ++code) {
            label(store.lines(code));
            label(store.areas(code));
            label(store.points(code));
        }
    }
    QByteArrayList names;

private:
    void need(int code, const std::optional<LetterStyle>& own) {
        const TManerDef* text = LagraMan::GetDefinition(ObjectType::Text, code);
        const int number = text && !text->Font.isEmpty() ? text->Font[0].digitValue() : -1;
        const bool italic = own ? own->flags & 1 : text && text->Italic,
                   bold = own ? own->flags & 4 : text && text->Bold;
        const int font = std::max(number, 0) * 4 + italic + 2 * bold;
        if (std::exchange(seen_[size_t(font)], true))
            return;
        const QString& family = LagraTxt::Widths().fontNames[size_t(font / 4)];
        if (number >= 0 && family.isEmpty())
            throw PlotError(QStringLiteral("Windows font saknas för font nr: %1").arg(number));
        const QByteArray name = PlotAI::FontName(family, italic, bold);
        if (number >= 0 && name.isEmpty())
            throw PlotError(QStringLiteral("Fonten \"%1\" verkar inte vara installerad i Windows.").arg(family));
        if (const QByteArray known = name.isEmpty() ? PlotAI::otherFont : name; !names.contains(known))
            names += known;
    }
    std::array<bool, 40> seen_{};
};

QString plotName() {
    return para().name.isEmpty() ? ProjUtil::ActiveProject().mapName : para().name;
}

std::vector<Film> filmsOf(const TManerListor& set) {
    if (!para().films())
        return {{&set.order[para().colours == P::Colour ? TManerListor::DrawOrder : TManerListor::PlotOrder], -1, {}}};
    std::vector<Film> films;
    if (para().colours == P::FourFilms) {
        for (const char* name : {"CYAN", "MAGE", "GUL", "SVAR"})
            films.push_back(
                {&set.order[TManerListor::ProcessOrder + films.size()], int(films.size()), QString::fromLatin1(name)});
        return films;
    }
    for (int i = 0; i < TManerListor::films; ++i) {
        const QString& name = set.filmNames[i];
        films.push_back(
            {&set.order[TManerListor::FilmOrder + i], i, name.isEmpty() ? QStringLiteral("GR%1").arg(i) : name});
    }
    return films;
}

} // namespace

void PlotHant::PreparePlot() {
    P& p = Plotface::state().para;
    Grafikli::TakeMissing();
    Meny::ClearAbort();
    Meny::SetAbortQuestion(QStringLiteral("Avbryt plottningen"));
    if (somethingDeselected())
        messages().info(QStringLiteral("OBS! Bort selekterade objekt finns"));
    PlotLayout::Check();
    PlotFonts fonts;
    if (p.format == P::Illustrator)
        fonts.collect();
    Plotface::state().fonts = fonts.names;
    const auto films = filmsOf(*LagraMan::Set());
    if (p.films() && !p.viaPlotLog &&
        std::none_of(films.begin(), films.end(), [](const Film& film) { return hasObjects(*LagraMan::Set(), film); }))
        KommTolk::Say(QStringLiteral("OBS!! Ingen film har objekt: inget plottas."));
    if (p.toFile) {
        while (p.folder.size() > 1 && (p.folder.endsWith(u'\\') || p.folder.endsWith(u'/')))
            p.folder.chop(1);
        if (p.folder.isEmpty())
            throw PlotError(QStringLiteral("Plott mapp saknas."));
        p.folder = PlotUt::placeOf(p.folder);
        if (!Paths::folderExists(p.folder) && !Files::makeFolder(p.folder))
            throw PlotError(QStringLiteral("Kan ej skapa mappen ") + p.folder);
    }
    if (!p.startInitFile.isEmpty() && !Paths::fileExists(p.startInitFile))
        throw PlotError(QStringLiteral("Start initfilen %1 saknas.").arg(p.startInitFile));
    if (!p.endInitFile.isEmpty() && !Paths::fileExists(p.endInitFile))
        throw PlotError(QStringLiteral("Slut initfilen %1 saknas.").arg(p.endInitFile));
}

void PlotHant::ComputeTransform(const MapRect& window, const MapRect& whole) {
    const P& p = para();
    Plotface::State& s = Plotface::state();
    const double factor = RivData::MapScale() / p.scale;
    s.scaleFactor = p.format == P::PostScript ? 1 : factor;
    s.postScriptRatio = p.format == P::PostScript ? factor : 1;
    s.mmPerUnit = RivData::UnitMm() * s.scaleFactor;
    s.window = window;

    const auto paperOf = [&](const MapRect& rect) {
        // Room for what stands around the map.
        const double side =
            p.margin + (p.registrationMarks ? 10 : 0) + (p.frame ? p.frameOffset + p.frameWidth / 2 : 0);
        const bool labels = p.crosses && p.crossLabels;
        const double left = side + (labels && !p.registrationMarks ? 10 : 0);
        const double top = left + (!p.title.isEmpty() && (labels || !p.registrationMarks) ? 10 : 0);
        const double k = s.mmPerUnit, r = s.postScriptRatio;
        return MapRect{rect.x0 * k - left / r, rect.y0 * k - top / r, rect.x1 * k + side / r, rect.y1 * k + side / r};
    };
    s.paper = paperOf(window);
    Plotface::SetClipWindow(PointD(window.x0, window.y0) * s.mmPerUnit, PointD(window.x1, window.y1) * s.mmPerUnit);

    const MapRect full = paperOf(whole);
    const bool wide = full.x1 - full.x0 > full.y1 - full.y0;
    const bool upright = p.format == P::Raster || p.upright == P::AlwaysUpright || (p.upright == P::RuleS && !wide) ||
                         (p.upright == P::RuleL && wide);
    PointD offset = PointD(p.offsetX, p.offsetY) * (1 / s.postScriptRatio);
    if (p.format == P::HpGl && p.centred) {
        offset = {-(s.paper.x1 - s.paper.x0) / 2, -(s.paper.y1 - s.paper.y0) / 2};
        if (!upright)
            std::swap(offset.x, offset.y);
    }
    Plotface::SetPlotTransform(upright, offset.x, offset.y);
}

PlotHant::Size PlotHant::OutputSize() {
    const Plotface::State& s = Plotface::state();
    return {(s.sheet.width - s.sheet.offsetX) * s.postScriptRatio,
            (s.sheet.height - s.sheet.offsetY) * s.postScriptRatio};
}

std::vector<PlotHant::Page> PlotHant::PreparePages(const MapRect& whole) {
    ComputeTransform(whole, whole);
    const P& p = para();
    if (!p.pages)
        return {{whole, {}}};
    const Plotface::State& s = Plotface::state();
    const double mm = s.mmPerUnit * s.postScriptRatio; // on paper, a map unit
    const double around = (s.paper.x1 - s.paper.x0) * s.postScriptRatio - (whole.x1 - whole.x0) * mm,
                 along = (s.paper.y1 - s.paper.y0) * s.postScriptRatio - (whole.y1 - whole.y0) * mm;
    const double width = ((s.upright ? p.maxWidth : p.maxHeight) - around) / mm,
                 height = ((s.upright ? p.maxHeight : p.maxWidth) - along) / mm, overlap = p.overlap / mm;
    if (!(width > 0 && height > 0))
        return {{whole, {}}};
    if (overlap >= width || overlap >= height) // there would be no end of pages
        throw PlotError(QStringLiteral("Sidornas överlapp är större än sidan"));
    constexpr size_t most = 10'000;
    // Where the pages of one direction begin.
    const auto starts = [&](double from, double to, double size) {
        std::vector<double> at{from};
        const double slack = p.format == P::Raster ? p.pixelMm / mm : 0;
        while (at.back() + size < to - slack && at.size() < most)
            at.push_back(at.back() + size - overlap);
        return at;
    };
    const auto columns = starts(whole.x0, whole.x1, width), rows = starts(whole.y0, whole.y1, height);
    if (columns.size() * rows.size() > most)
        throw PlotError(QStringLiteral("För många sidor"));
    std::vector<Page> pages;
    for (size_t row = 0; row < rows.size(); ++row)
        for (size_t column = 0; column < columns.size(); ++column)
            pages.push_back(
                {{columns[column], rows[row], std::min(columns[column] + width, whole.x1),
                  std::min(rows[row] + height, whole.y1)},
                 QString::number(column).rightJustified(3, u'_') + QString::number(row).rightJustified(3, u'_')});
    return pages;
}

void PlotHant::PlotFilms(const Page& page, bool allFilms) {
    const auto set = LagraMan::Set();
    const QString title = plotName();
    const bool labels = !DefFiler::AttributePath(false).isEmpty();
    constexpr int labelFilm = 7; // of colour groups; none of the four process films has them
    Plotface::State& s = Plotface::state();
    s.angle = 45;
    if (!para().films())
        return plotFilm(*set, filmsOf(*set).front(), title + page.suffix, labels);

    QSet<QString> names;
    for (const Film& film : filmsOf(*set)) {
        const bool any = hasObjects(*set, film);
        if (!allFilms) {
            const Answer answer =
                any ? messages().ask(QStringLiteral("Ska film \"%1\" köras ut?").arg(film.name), Answer::No, true)
                : messages().confirm(QStringLiteral("Film \"%1\" saknar objekt").arg(film.name)) ? Answer::No
                                                                                                 : Answer::Cancel;
            if (answer == Answer::Cancel)
                return;
            if (answer == Answer::No)
                continue;
        }
        if (!any)
            continue;
        const bool four = para().colours == P::FourFilms;
        if (four)
            s.angle = para().screenAngles[film.number];
        QString name = title.left(4) + film.name.left(4);
        if (names.contains(name.toUpper())) // groups whose names begin alike
            name = title.left(4) + QStringLiteral("GR%1").arg(film.number);
        names += name.toUpper();
        plotFilm(*set, film, name + page.suffix, labels && !four && film.number == labelFilm);
    }
}

void PlotHant::PlotViaLog(const Page& page) {
    const QString log = ProjUtil::SettingsFilePath(PlotKomm::PlotLogKind(para()), PlotKomm::PlotLog(para()));
    const bool cmyk = para().colours == P::Colour;
    LogFile all(-1);
    if (!KartHant::CheckPlotLog(log, cmyk, true) || !KartHant::DrawPlotLog(log, cmyk, &all))
        throw PlotError(QStringLiteral("Plotlogfilen kan inte användas: ") + PlotKomm::PlotLog(para()));
    const QString base = plotName();
    KommTolk::Say(QStringLiteral("Skapar %1 via plotlogfil").arg(base));
    QSet<QString> written;
    for (int i = 0; i < all.names.size(); ++i) {
        const QString& own = all.names[i];
        const QString name = (own.isEmpty() ? base : base.left(4) + own) + page.suffix;
        if (written.contains(name.toUpper()))
            throw PlotError(QStringLiteral("Plotlogfilen har två filer med namnet ") + name);
        written += name.toUpper();
        Plotface::state().angle = i < 4 ? para().screenAngles[size_t(i)] : 45;
        plotFile(name, [&] {
            LogFile file(i);
            KartHant::DrawPlotLog(log, cmyk, &file);
        });
    }
}

QList<QRgb> PlotHant::RasterPalette() {
    constexpr int most = 256;
    QList<QRgb> colours{0xffffffff};
    const auto set = LagraMan::Set();
    const auto add = [&](const Cmyk& cmyk) {
        const QRgb colour = Grafikli::CmykToRgb(cmyk) | 0xff000000u;
        if (colours.size() < most && !colours.contains(colour))
            colours += colour;
    };
    for (const TManerOrderEntry& entry : set->order[TManerListor::DrawOrder])
        if (const TManerDef* definition = Uppritni::ResolveDrawEntry(*set, entry);
            definition && mapStore().hasObjects(entry.type, entry.code))
            add(definition->Pen[entry.pen].Cmyk);
    add({0, 0, 0, 100});
    if (para().frame) {
        add(para().frameColour);
        add(para().tickColour);
    }
    return colours;
}
