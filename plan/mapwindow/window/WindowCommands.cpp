#include "plan/mapwindow/window/WindowCommands.h"

#include "maplib/definitions/RivWUtil.h"
#include "maplib/dialogs/FrmOppna.h"
#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmUtsni.h"
#include "maplib/geometry/KartHant.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapHistory.h"
#include "maplib/store/SheetFile.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/devices/GpsPort.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/NewAttributes.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "plan/mapwindow/print/FrmPrint.h"
#include "plan/mapwindow/print/PictureFile.h"
#include "plan/mapwindow/window/BlockCommands.h"
#include "plan/mapwindow/window/MapGps.h"
#include "plan/mapwindow/window/MapUser.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/WholeFile.h"
#include "platform/widgets/Application.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QGuiApplication>
#include <QUrl>

static auto inWindow(void (*work)(TVIEWFORM&)) {
    return [work] {
        if (TVIEWFORM* window = ViewMain::window())
            work(*window);
    };
}

static QString mapFolder(const TVIEWFORM& window) {
    return Paths::join(window.property().projectFolder, window.property().property);
}

// What is seen of the map. The window may show more than there is.
static Box seenMap(const TVIEWFORM& window) {
    const Box seen = window.visible(), map = window.drawingArea();
    return {std::max(seen.x0, map.x0), std::max(seen.y0, map.y0), std::min(seen.x1, map.x1), std::min(seen.y1, map.y1)};
}

static void print(TVIEWFORM& window) {
    window.tellGoneColours();
    window.CloseToolWindows();
    const auto area = [](const Box& box) {
        return QRectF(box.x0, box.y0, double(box.x1) - box.x0, double(box.y1) - box.y0);
    };
    const std::optional<Box> stored = RivWUtil::ClipRectangle();
    TFormPrinta dialog({area(seenMap(window)), area(window.sheetExtent()), stored ? area(*stored) : QRectF()}, &window);
    if (dialog.exec() == QDialog::Accepted && FrmPrint::print(dialog.printer(), dialog.plan(), window))
        window.setStatus(1, QStringLiteral("Utskriften är klar."));
}

static void createJpeg(TVIEWFORM& window) {
    window.tellGoneColours();
    const auto metresOf = [&](const Box& area) { return window.pictureUnits(area) * RivData::UnitGround(); };
    const auto text = [](double metres) { return Numbers::formatFixedSv(metres, metres < 1 ? 2 : 1); };
    const double screen = metresOf(seenMap(window)), whole = metresOf(window.drawingArea());
    QString question =
        QStringLiteral("Vill Du endast skapa en skärmdump? (Nej=Hela ritarean)\r\nUpplösningen blir %1 meter")
            .arg(text(screen));
    if (whole != screen)
        question += QStringLiteral(", för hela ritarean %1 meter").arg(text(whole));
    const Answer answer = messages().ask(question, Answer::Cancel, true);
    if (answer == Answer::Cancel)
        return;
    const Box area = answer == Answer::Yes ? seenMap(window) : window.drawingArea();
    static QString last;
    const QString folder = mapFolder(window);
    const QString offered = !last.isEmpty() && Paths::samePath(Paths::folderOf(last), folder + u'/')
                                ? last
                                : Paths::join(folder, window.property().property + QStringLiteral("_Dump.jpg"));
    QString file = messages().saveFile(QStringLiteral("Skapa jpg fil"), offered, QStringLiteral("JPEG (*.jpg)"));
    if (file.isEmpty())
        return;
    if (Paths::extensionOf(file).isEmpty())
        file += QStringLiteral(".jpg");
    const WaitCursor hourglass;
    const QImage picture = window.pictureOf(area);
    if (!picture.isNull() &&
        SaveImageAsJpeg(file, picture, metresOf(area), RivData::ToWorld({double(area.x0), double(area.y0)}))) {
        last = file;
        ShowInfo(file + QStringLiteral(" skapad."));
    } else {
        ShowError(QStringLiteral("Skapning misslyckades."));
    }
}

static void openOther(TVIEWFORM& window) {
    const TActProjPara& now = window.property();
    FrmOppna::Choice choice{now.projectFolder, now.property, now.sheet};
    if (!FrmOppna::ChooseMap({}, choice))
        return;
    TActProjPara other = now;
    other.projectFolder = choice.projectFolder;
    other.property = choice.map;
    other.sheet = choice.sheet;
    window.setPointerMode(PointerMode::Pan);
    window.openMap(other);
}

static void addFileRows() {
    const QString menu = QStringLiteral("&Arkiv");
    MapCommands::add({.name = "Oppna",
                      .menu = menu,
                      .text = "&Öppna...",
                      .needsMap = false,
                      .run = inWindow(openOther),
                      .icon = "open",
                      .order = 10});
    MapCommands::add({.name = "SkrivUtInstallningar",
                      .menu = menu,
                      .text = "Skriv ut - &Inställningar...",
                      .needsMap = false,
                      .run = inWindow([](TVIEWFORM& window) { FrmPrint::showSetup(&window); }),
                      .separator = true,
                      .order = 40});
    MapCommands::add({.name = "SkrivUt",
                      .word = "#SKARMDUMP",
                      .menu = menu,
                      .text = "Skriv &ut...",
                      .shortcut = QKeySequence::Print,
                      .run = inWindow(print),
                      .icon = "print",
                      .order = 41});
    MapCommands::add(
        {.name = "SkapaJpg", .menu = menu, .text = "Skapa &jpg fil...", .run = inWindow(createJpeg), .order = 42});
    MapCommands::add({.name = "Spara",
                      .word = "#LAGRA",
                      .menu = menu,
                      .text = "&Spara",
                      .run = inWindow([](TVIEWFORM& window) { window.save(); }),
                      .enabled = [] { return mapStore().changed; },
                      .icon = "save",
                      .order = 20});
    MapCommands::add({.name = "Avsluta",
                      .word = "#AVSLUT",
                      .menu = menu,
                      .text = "&Avsluta",
                      .needsMap = false,
                      .run = inWindow([](TVIEWFORM& window) { window.close(); }),
                      .separator = true,
                      .order = 900});
}

static const QString archives = QStringLiteral("Bildarkiv (*.LIB)");

static void copyToArchive(TVIEWFORM& window) {
    const QString caption = QStringLiteral("Kopiera till lokalt bildarkiv");
    askRectangle(window, caption, [&window, caption](const Box& box) {
        const QString file = messages().saveFile(caption, RivData::map().secondFolder, archives);
        if (file.isEmpty())
            return;
        if (const QString fault = KartHant::SaveRectAsKarta(file, box); !fault.isEmpty())
            return ShowError(fault);
        window.setStatus(1, QStringLiteral("%1 är sparad.").arg(file));
    });
}

static void pasteArchive(TVIEWFORM& window) {
    const QString file =
        messages().openFile(QStringLiteral("Klistra in från lokalt bildarkiv"), RivData::map().secondFolder, archives);
    if (file.isEmpty())
        return;
    const std::optional<Box> extent = KartHant::ReadArchiveExtent(file);
    const Box map = window.drawingArea();
    if (!extent)
        return ShowError(QStringLiteral("%1 är inget bildarkiv.").arg(file));
    const Node size{extent->x1 - extent->x0, extent->y1 - extent->y0};
    if (size.x > map.x1 - map.x0 || size.y > map.y1 - map.y0)
        return ShowError(QStringLiteral("Bilden är för stor"));
    window.askPlace(size, [&window, file](Node at) {
        const Box limit = window.drawingArea();
        if (const QString fault = KartHant::PasteFromArchive(file, at, {limit.x1, limit.y1}, 1); !fault.isEmpty())
            ShowError(fault);
        window.redraw();
    });
}

// "Ångra" and "Gör om".
static void goBack(TVIEWFORM& window, bool back) {
    const std::optional<Box> changed = back ? mapHistory().undo() : mapHistory().redo();
    window.setStatus(1, changed ? QString()
                        : back  ? QStringLiteral("Det finns inget att ångra.")
                                : QStringLiteral("Det finns inget att göra om."));
    if (!changed)
        return;
    window.showText({}); // what it frames may be gone, or elsewhere
    if (newAttributes)
        newAttributes->mapWentBack();
    window.refresh(*changed);
}

// In the middle of a tool what it has done goes, and nothing that was done before it.
static void undo(TVIEWFORM& window) {
    const auto whatItDid = [before = MapUser::stepBefore()] {
        mapHistory().settle();
        if (mapHistory().lastStep() != before)
            MapCommands::run(QStringLiteral("Angra"));
    };
    if (!editSession().defer(whatItDid))
        goBack(window, true);
}

static void addEditRows() {
    const QString menu = QStringLiteral("&Redigera");
    MapCommands::add({.name = "Angra",
                      .menu = menu,
                      .text = "Ån&gra",
                      .shortcut = QKeySequence(Qt::CTRL | Qt::Key_Z),
                      .endsEdit = false, // it does so itself
                      .changesMap = true,
                      .run = inWindow(undo),
                      .icon = "undo",
                      .order = 1});
    MapCommands::add({.name = "GorOm",
                      .menu = menu,
                      .text = "Gör &om",
                      .shortcut = QKeySequence(Qt::CTRL | Qt::Key_Y),
                      .changesMap = true,
                      .run = inWindow([](TVIEWFORM& window) { goBack(window, false); }),
                      .order = 2});
    MapCommands::add({.name = "KopieraKlippbord",
                      .menu = menu,
                      .text = "Kopiera till &klippbordet",
                      .shortcut = QKeySequence::Copy,
                      .run = inWindow([](TVIEWFORM& window) {
                          askRectangle(window, QStringLiteral("Kopiera till klippbordet"), [&window](const Box& box) {
                              const QImage picture = window.pictureOf(box);
                              if (picture.isNull())
                                  return ShowError(QStringLiteral("Skapning misslyckades."));
                              QGuiApplication::clipboard()->setImage(picture);
                              window.setStatus(1, QStringLiteral("Bilden ligger på klippbordet."));
                          });
                      }),
                      .icon = "copy",
                      .separator = true,
                      .order = 10});
    MapCommands::add({.name = "KopieraPreview",
                      .menu = menu,
                      .text = "Kopiera till &preview fil",
                      .run = inWindow([](TVIEWFORM& window) {
                          askRectangle(window, QStringLiteral("Kopiera till preview fil"), [&window](const Box& box) {
                              const QString file =
                                  Paths::resolve(Paths::join(mapFolder(window), QStringLiteral("PREVIEW.BMP")));
                              WholeFile picture(file);
                              if (!window.pictureOf(box).save(&picture, "bmp") || !picture.commit())
                                  return ShowError(QStringLiteral("%1 kan inte sparas. %2").arg(file, picture.error()));
                              window.setStatus(1, QStringLiteral("%1 är sparad.").arg(file));
                          });
                      }),
                      .order = 11});
    MapCommands::add({.name = "KopieraBildarkiv",
                      .menu = menu,
                      .text = "Kopiera till &lokalt bildarkiv",
                      .run = inWindow(copyToArchive),
                      .order = 12});
    MapCommands::add({.name = "KlistraBildarkiv",
                      .word = "#BILDARKIV",
                      .menu = menu,
                      .text = "Klistra &in från lokalt bildarkiv...",
                      .changesMap = true,
                      .run = inWindow(pasteArchive),
                      .order = 13});
}

static void giveSection(TVIEWFORM& window) {
    window.CloseToolWindows();
    FrmRekt::window().ask(
        QStringLiteral("Ange utsnitt"),
        [](const Box& box) {
            RivData::map().clip = {ProjUtil::MapFolder(), box.x0, box.y0, box.x1, box.y1};
        },
        RivWUtil::ClipRectangle(), true);
}

static void addViewRows() {
    const QString menu = QStringLiteral("&Visa");
    MapCommands::add({.name = "AngeUtsnitt",
                      .word = "#ANGEUTSNITT",
                      .menu = menu,
                      .text = "&Ange utsnitt",
                      .run = inWindow(giveSection),
                      .icon = "section",
                      .separator = true,
                      .order = 20});
    MapCommands::add({.name = "AngivetUtsnitt",
                      .menu = menu + QStringLiteral("/&Välj utsnitt"),
                      .text = "&Angivet",
                      .run = inWindow([](TVIEWFORM& window) {
                          if (const auto section = RivWUtil::ClipRectangle())
                              window.showRectangle(*section);
                      }),
                      .enabled = [] { return RivWUtil::HasClipRectangle(); },
                      .order = 25});
    MapCommands::add({.name = "SparadeUtsnitt",
                      .menu = menu + QStringLiteral("/&Välj utsnitt"),
                      .text = "&Sparade...",
                      .run = inWindow([](TVIEWFORM& window) {
                          QString name;
                          Box section;
                          if (FrmUtsni::EditUtsnitt(true, false, name, section))
                              window.showRectangle(section);
                      }),
                      .order = 26});
    MapCommands::add({.name = "LagraUtsnitt",
                      .menu = menu,
                      .text = "&Lagra utsnitt...",
                      .run = inWindow([](TVIEWFORM& window) {
                          QString name;
                          Box section = RivWUtil::ClipRectangle().value_or(seenMap(window));
                          FrmUtsni::EditUtsnitt(false, false, name, section);
                      }),
                      .order = 32});
    MapCommands::add({.name = "Selektering",
                      .word = "#SELEKTERA",
                      .menu = menu,
                      .text = "&Selektering...",
                      .run = inWindow([](TVIEWFORM& window) {
                          QString own;
                          const auto looks = LagraMan::Set(); // a symbol may be edited there
                          if (FrmSelek::ShowSelection(true, own) || looks != LagraMan::Set())
                              window.redraw();
                      }),
                      .icon = "codes",
                      .separator = true,
                      .order = 50});
    MapCommands::add({.name = "UppdateraBildskarm",
                      .word = "#UPPDATERA_SKARM",
                      .menu = menu,
                      .text = "Upp&datera bildskärm",
                      .run = inWindow([](TVIEWFORM& window) { window.redraw(); }),
                      .icon = "refresh",
                      .order = 10});
    MapCommands::add({.name = "HelaKartan",
                      .menu = menu,
                      .text = "&Hela kartan",
                      .run = inWindow([](TVIEWFORM& window) { window.showWholeSheet(); }),
                      .order = 30});
    MapCommands::add({.name = "HelaKartanPaSkarmen",
                      .menu = menu,
                      .text = "H&ela kartan på skärmen",
                      .run = inWindow([](TVIEWFORM& window) { window.showWholeInWindow(); }),
                      .icon = "zoomall",
                      .order = 31});
    MapCommands::add({.name = "FarglagdaYtor",
                      .menu = menu,
                      .text = "Med &färglagda ytor",
                      .run = inWindow([](TVIEWFORM& window) {
                          window.setFilledAreas(!window.filledAreas());
                          MapCommands::run(QStringLiteral("UppdateraBildskarm")); // which says what is drawn now
                      }),
                      .checked = [] { return ViewMain::window() && ViewMain::window()->filledAreas(); },
                      .separator = true,
                      .order = 80});
    MapCommands::add({.name = "Rullningslister",
                      .menu = menu,
                      .text = "Med &rullningslister",
                      .run = inWindow([](TVIEWFORM& window) { window.canvas().setBars(!window.canvas().bars()); }),
                      .checked = [] { return ViewMain::window() && ViewMain::window()->canvas().bars(); },
                      .order = 81});
}

static void addPointerRows() {
    const struct {
        const char *name, *text, *icon;
        PointerMode mode;
    } rows[] = {
        {"Panorera", "&Panorera", "pan", PointerMode::Pan},
        {"ZoomaInPeka", "Zooma &in - Peka", "zoomin", PointerMode::ZoomIn},
        {"ZoomaUtPeka", "Zooma &ut - Peka", "zoomout", PointerMode::ZoomOut},
    };
    int order = 10;
    for (const auto& [name, text, icon, mode] : rows)
        MapCommands::add(
            {.name = name,
             .menu = QStringLiteral("V&erktyg"),
             .text = QString::fromUtf8(text),
             .run =
                 [mode = mode] {
                     TVIEWFORM* window = ViewMain::window();
                     window->quickZoom(0);
                     window->CloseToolWindows();
                     window->setPointerMode(mode);
                 },
             .checked = [mode = mode] { return ViewMain::window() && ViewMain::window()->pointerMode() == mode; },
             .icon = icon,
             .order = order++});
}

static void addGpsRows() {
    const QString menu = QStringLiteral("&Inställningar/&Gps");
    MapCommands::add({.name = "GpsMottagare",
                      .menu = menu,
                      .text = "&Mottagare",
                      .run = inWindow([](TVIEWFORM& window) { window.gps().follow(!gpsPort().isOpen()); }),
                      .checked = [] { return gpsPort().isOpen(); },
                      .order = 80});
    MapCommands::add({.name = "GpsSpara",
                      .menu = menu,
                      .text = "&Spåra med linje",
                      .changesMap = true,
                      .run = inWindow([](TVIEWFORM& window) { window.gps().trace(!window.gps().tracing()); }),
                      .checked = [] { return ViewMain::window() && ViewMain::window()->gps().tracing(); },
                      .enabled = [] { return gpsPort().isOpen(); },
                      .order = 81});
}

static void addHelpRows() {
    MapCommands::add({.name = "Hjalp",
                      .menu = QStringLiteral("&Hjälp"),
                      .text = "&Hjälp",
                      .shortcut = QKeySequence(Qt::Key_F1),
                      .needsMap = false,
                      .run = [] {
                          const QString page = Paths::resolve(Paths::join(
                              Paths::programFolder(), QStringLiteral("Rivy"), QStringLiteral("index.html")));
                          if (!QDesktopServices::openUrl(QUrl::fromLocalFile(page)))
                              ShowError(QStringLiteral("%1 kan inte visas.").arg(page));
                      }});
}

static void addQuickZoom() {
    const auto row = [](const char* name, const char* text, void (*run)(TVIEWFORM&), std::function<bool()> enabled) {
        MapCommands::add({.name = name,
                          .menu = QStringLiteral("V&erktyg/&Snabbzoom"),
                          .text = QString::fromUtf8(text),
                          .run = inWindow(run),
                          .enabled = std::move(enabled),
                          .order = 20});
    };
    const auto unless = [](int units) {
        return [units] { return ViewMain::window() && ViewMain::window()->unitsBeforeQuickZoom() != units; };
    };
    row(
        "SnabbForstoring1", "Snabb förstoring &1 PÅ", [](TVIEWFORM& window) { window.quickZoom(1); }, unless(1));
    row(
        "SnabbForstoring2", "Snabb förstoring &2 PÅ", [](TVIEWFORM& window) { window.quickZoom(2); }, unless(2));
    row(
        "SnabbForstoringAv", "Snabb förstoring &AV", [](TVIEWFORM& window) { window.quickZoom(0); },
        [] { return ViewMain::window() && ViewMain::window()->quickZoomOn(); });
    row("SnabbPanorering", "Snabb &panorering PÅ",
        [](TVIEWFORM& window) {
            window.quickZoom(0);
            window.setQuickPan(true);
        },
        {});
}

// What has a word and no line in a menu.
static void addWords() {
    MapCommands::add({.name = "RensaSkarm", .word = "#CLRSCR", .run = inWindow([](TVIEWFORM& window) {
                                                                   window.graf().clearPicture();
                                                                   window.canvas().refresh();
                                                               })});
    MapCommands::add({.name = "RitaAllt", .word = "#RITALLT", .run = inWindow([](TVIEWFORM& window) {
                                                                  window.setFilledAreas(true);
                                                                  window.redraw();
                                                              })});
    MapCommands::add({.name = "RitaLinjerPunkter", .word = "#RITALLTLIN/PUN", .run = inWindow([](TVIEWFORM& window) {
                                                                                  window.drawOver(false);
                                                                              })});
    MapCommands::add({.name = "FilAktiv",
                      .word = "#FILAKTIV",
                      .run = inWindow([](TVIEWFORM& window) {
                          window.setPointerMode(PointerMode::Pan);
                          if (!RivData::map().fileActive)
                              sheetFile().mayChange(true);
                          else if (window.save())
                              sheetFile().giveBack();
                          window.showChanged();
                      }),
                      .enabled = [] { return RivData::map().program.fileLocking; }});
}

void addWindowCommands() {
    addFileRows();
    addEditRows();
    addBlockRows();
    addViewRows();
    addPointerRows();
    addQuickZoom();
    addWords();
    addGpsRows();
    addHelpRows();
}
