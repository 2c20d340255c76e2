#include "plan/mapwindow/dialogs/DialogRows.h"

#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/windows/FrmDigKn.h"
#include "plan/mapedit/windows/FrmInsRe.h"
#include "plan/mapedit/windows/FrmRamRu.h"
#include "plan/mapwindow/dialogs/FrmBytBl.h"
#include "plan/mapwindow/dialogs/FrmInsHa.h"
#include "plan/mapwindow/dialogs/FrmRitSa.h"
#include "plan/mapwindow/dialogs/FrmZooma.h"
#include "plan/mapwindow/dialogs/Inpass.h"
#include "plan/mapwindow/dialogs/TabletPass.h"
#include "plan/mapwindow/legend/TFormLegender.h"
#include "plan/mapwindow/raster/RasterBackground.h"
#include "plan/mapwindow/window/RedrawModes.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <QBoxLayout>
#include <QCoreApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

// The picture follows the drawing modes; a fresh one ends what was chosen for once.
static void drawByMode() {
    ViewMain::drawing() = {.layers = RedrawModes::layers, .under = RasterBackground::paint, .underFault = [] {
                               return RasterBackground::fault();
                           }};
    const MapCommand* known = MapCommands::find(QStringLiteral("UppdateraBildskarm"));
    if (!known)
        return;
    MapCommand refresh = *known;
    refresh.run = [draw = known->run] {
        RedrawModes::endTemporary();
        draw();
        if (TVIEWFORM* window = ViewMain::window())
            window->setStatus(1, RedrawModes::status(window->filledAreas()));
    };
    MapCommands::add(refresh);
}

static bool withoutQuickZoom() {
    return ViewMain::window() && !ViewMain::window()->quickZoomOn();
}

static void pointOut(const QString& caption, TFormDigKnappar::Command command) {
    ViewMain::window()->CloseToolWindows();
    FrmDigKn::window().start(caption, std::move(command));
}

// The name typed or looked for; empty: given up.
static QString askRasterFile(const QString& caption) {
    QDialog form(ViewMain::window());
    form.setObjectName(QStringLiteral("FormRasterbild"));
    form.setWindowTitle(caption);
    auto* column = new QVBoxLayout(&form);
    auto* edit = new QLineEdit(RasterBackground::current().file);
    edit->setObjectName(QStringLiteral("EditFil"));
    edit->setMinimumWidth(form.fontMetrics().averageCharWidth() * 50);
    edit->selectAll();
    auto* look = new QPushButton(QStringLiteral("&Bläddra..."));
    look->setObjectName(QStringLiteral("ButtonBladdra"));
    look->setAutoDefault(false);
    auto* label = new QLabel(QStringLiteral("&Ange raster filnamnet:"));
    label->setBuddy(edit);
    auto* row = new QHBoxLayout;
    row->addWidget(edit, 1);
    row->addWidget(look);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    column->addWidget(label);
    column->addLayout(row);
    column->addWidget(buttons);
    QObject::connect(look, &QPushButton::clicked, &form, [&] {
        const QString folder = Paths::folderOf(edit->text());
        const QString file = messages().openFile(caption, folder.isEmpty() ? ProjUtil::MapFolder() : folder,
                                                 QStringLiteral("Bilder (*.jpg *.bmp *.png *.tif *.jgw *.bpw)"));
        if (!file.isEmpty())
            edit->setText(Paths::samePath(Paths::folderOf(file), ProjUtil::MapFolder() + u'/') ? Paths::nameOf(file)
                                                                                               : file);
    });
    const auto enable = [=] { buttons->button(QDialogButtonBox::Ok)->setEnabled(!edit->text().trimmed().isEmpty()); };
    QObject::connect(edit, &QLineEdit::textChanged, &form, enable);
    enable();
    QObject::connect(buttons, &QDialogButtonBox::accepted, &form, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &form, &QDialog::reject);
    return form.exec() == QDialog::Accepted ? edit->text().trimmed() : QString();
}

static void fitRasterImage() {
    const QString caption = QStringLiteral("Rasterbild inpassning"), file = askRasterFile(caption);
    if (file.isEmpty())
        return;
    if (RasterBackground::exists(file))
        pointOut(caption, [file](ToolIo& io) { Inpass::FitRasterImage(io, file); });
    else
        ShowError(QStringLiteral("Filen saknades."));
}

void addDialogRows() {
    drawByMode();
    MapCommands::add({.name = "Legender",
                      .menu = QStringLiteral("&Redigera"),
                      .text = "L&egender...",
                      .run = FrmLegen::ShowLegends,
                      .separator = true,
                      .order = 90});
    const QString view = QStringLiteral("&Visa");
    MapCommands::add({.name = "BytSkikt",
                      .word = "#BYTBLAD",
                      .menu = view,
                      .text = "&Byt skikt / delblad...",
                      .run = [] { FrmBytBl::RunBytDelblad(); },
                      .icon = "sheets",
                      .order = 51});
    MapCommands::add({.name = "UppritningsSatt",
                      .word = "#UPPRITNINGSATT",
                      .menu = view,
                      .text = "&Uppritningssätt...",
                      .run = FrmRitSa::ShowDrawingModeDialog,
                      .icon = "layers",
                      .order = 52});
    MapCommands::add({.name = "ZoomaFormular",
                      .word = "#MJUKZOOM_FORM",
                      .menu = QStringLiteral("V&erktyg/&Zooma - Rektangel"),
                      .text = "&Formulär...",
                      .run = [] { FrmZooma::ShowZoomDialog(); },
                      .enabled = withoutQuickZoom,
                      .icon = "zoomsection",
                      .hint = "Zooma rektangel",
                      .order = 13});
    MapCommands::add({.name = "ZoomaPeka",
                      .word = "#MJUKZOOM",
                      .menu = QStringLiteral("V&erktyg/&Zooma - Rektangel"),
                      .text = "&Peka",
                      .run = [] { pointOut(QStringLiteral("Zooma - Rektangel"), Inpass::ZoomByPointing); },
                      .enabled = withoutQuickZoom,
                      .order = 13});
    MapCommands::add({.name = "DigbordInpassning",
                      .word = "#INPASS",
                      .menu = QStringLiteral("V&erktyg"),
                      .text = "&Digbords inpassning...",
                      .run =
                          [] {
                              FrmInsHa::SetPointingDevice(FrmInsHa::Tablet);
                              if (digBord().isOpen())
                                  TabletPass::ShowMenu();
                          },
                      .order = 69});
    MapCommands::add({.name = "RasterbildInpassning",
                      .menu = QStringLiteral("V&erktyg"),
                      .text = "R&asterbild inpassning...",
                      .run = fitRasterImage,
                      .order = 70});
    MapCommands::add({.name = "InstallningarHardvara",
                      .word = "#HARDVARA",
                      .menu = QStringLiteral("&Inställningar"),
                      .text = "&Hårdvara...",
                      .run =
                          [] {
                              if (FrmInsHa::RunInsHardvaru())
                                  ViewMain::window()->showRectangle(ViewMain::window()->drawingArea());
                          },
                      .order = 11});
    MapCommands::add({.name = "InstallningarRedigering",
                      .word = "#INSTALLNINGAR",
                      .menu = QStringLiteral("&Inställningar"),
                      .text = "&Redigering...",
                      .run =
                          [] {
                              if (FrmInsRe::RunInsRedigering() && ViewMain::window())
                                  ViewMain::window()->redraw();
                          },
                      .order = 10});
    MapCommands::add({.name = "RamRutnat",
                      .menu = QStringLiteral("V&erktyg/S&pecial symboler"),
                      .text = "&Ram/Meridianer/Rutnät...",
                      .changesMap = true,
                      .run = FrmRamRu::RunRamRutnat,
                      .separator = true,
                      .order = 80});
    MapCommands::add({.name = "Om", .menu = QStringLiteral("&Hjälp"), .text = "&Om...", .needsMap = false, .run = [] {
                          messages().info(
                              QStringLiteral("RIVY - Ritvy projekthanterare\ntill\nKartredigerings delen\nVersion: ") +
                                  QCoreApplication::applicationVersion(),
                              QStringLiteral("Om"));
                      }});
}
