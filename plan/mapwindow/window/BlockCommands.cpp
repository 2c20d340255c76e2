#include "plan/mapwindow/window/BlockCommands.h"

#include "maplib/geometry/BlockLib.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "plan/mapedit/windows/FrmSkriv.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "plan/mapedit/windows/GetObjekt.h"
#include "plan/mapwindow/window/Overlay.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"

using BlockLib::Block;

void askRectangle(TVIEWFORM& window, const QString& caption, std::function<void(const Box&)> done) {
    window.CloseToolWindows();
    FrmRekt::window().ask(caption, std::move(done));
}

namespace {

const QString blockMenu = QStringLiteral("&Redigera/&Block redigera");

void process(TVIEWFORM& window, Block block) {
    block.view = window.drawingArea();
    if (!BlockLib::ProcessBlock(block))
        return;
    window.redraw();
    window.showChanged();
}

bool hasHiddenObjects() {
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::of(ObjectType(type)); ++code)
            if (!RivData::IsCodeSelected(ObjectType(type), code) && mapStore().hasObjects(ObjectType(type), code))
                return true;
    return false;
}

// A block with something in it, and what the user wants done with objects that aren't seen.
void askBlock(TVIEWFORM& window, const QString& caption, const std::function<void(TVIEWFORM&, Block)>& done) {
    askRectangle(window, caption, [&window, done](const Box& box) {
        Block block;
        block.box = box;
        block.allCodes =
            !hasHiddenObjects() || messages().ask(QStringLiteral("EJ selekterade objekt finns. Ska dessa behandlas?"),
                                                  Answer::No) == Answer::Yes;
        block.kind = Block::Extent;
        const auto extent = BlockLib::ProcessBlock(block);
        if (!extent || extent->empty())
            return window.setStatus(1, QStringLiteral("Inget i rektangeln"));
        done(window, block);
    });
}

void deleteBlock(TVIEWFORM& window, Block::Kind kind, const QString& side) {
    askRectangle(window, QStringLiteral("Ta bort ") + side, [&window, kind, side](const Box& box) {
        if (messages().ask(QStringLiteral("OK att ta bort ") + side) != Answer::Yes)
            return;
        Block block;
        block.kind = kind;
        block.box = box;
        process(window, block);
    });
}

void placeBlock(TVIEWFORM& window, Block block, Block::Kind kind) {
    const Box box = *block.box;
    window.askPlace({box.x1 - box.x0, box.y1 - box.y0}, [&window, block, kind, box](Node to) mutable {
        block.kind = kind;
        block.at[0] = {to.x - box.x0, to.y - box.y0};
        process(window, block);
    });
}

std::array<Node, 4> corners(const Box& box, const TypedTransform& by) {
    const auto placed = [&](qint32 x, qint32 y) { return RivMath::RoundCoord(by(PointD(x, y))); };
    return {placed(box.x0, box.y0), placed(box.x1, box.y0), placed(box.x1, box.y1), placed(box.x0, box.y1)};
}

// The rectangle follows the typed values; it has to stay within the drawing area.
bool askValues(TVIEWFORM& window, const Box& box, int parts, TypedTransform& typed) {
    const QString layer = QStringLiteral("Block");
    typed.centre = {double(box.x0), double(box.y0)};
    const bool ok = FrmSkriv::EditTransform(typed, parts, [&](const TypedTransform& by) {
        const auto nodes = corners(box, by);
        QPolygonF outline;
        for (const Node node : nodes)
            outline << window.graf().WindowToScreen(node);
        window.canvas().setOverlay(layer, [outline](QPainter& painter) {
            QPainterPath path;
            path.addPolygon(outline);
            path.closeSubpath();
            strokeSeen(painter, path);
        });
        const Box room = window.drawingArea();
        return std::all_of(nodes.begin(), nodes.end(), [&](Node node) { return room.contains(node); });
    });
    window.canvas().setOverlay(layer, {});
    return ok;
}

void scaleBlock(TVIEWFORM& window, Block block) {
    TypedTransform typed;
    if (!askValues(window, *block.box, TypedTransform::ScaleBoth, typed))
        return;
    block.kind = typed.scaleX == typed.scaleY ? Block::Scale : Block::ScaleBoth;
    block.at[0] = corners(*block.box, typed)[2];
    block.scaleTexts.reset();
    process(window, block);
}

void rotateBlock(TVIEWFORM& window, Block block) {
    TypedTransform typed;
    if (!askValues(window, *block.box, TypedTransform::Rotate, typed))
        return;
    block.kind = Block::Rotate;
    block.at[0] = corners(*block.box, typed)[1];
    process(window, block);
}

void mirrorBlock(TVIEWFORM& window, Block block) {
    window.askPlace({0, 0}, [&window, block](Node first) {
        window.askPlace({0, 0}, [&window, block, first](Node second) mutable {
            block.kind = Block::Mirror;
            block.at = {first, second};
            process(window, block);
        });
        window.setStatus(1, QStringLiteral("2:a pkt på speglingslinje"));
    });
    window.setStatus(1, QStringLiteral("1:a pkt på speglingslinje"));
}

void alignBlock(TVIEWFORM& window, Block block) {
    const std::vector<TFormValjFromMeny::Item> sides{
        {QStringLiteral("Vänsterkanter")}, {QStringLiteral("Mitt i väst-öst")}, {QStringLiteral("Högerkanter")},
        {QStringLiteral("Överkanter")},    {QStringLiteral("Mitt i nord-syd")}, {QStringLiteral("Underkanter")},
        {QStringLiteral("Gå ur")}};
    block.alignment = FrmValjM::ShowChoiceMenu(QStringLiteral("Justera"), sides, 0, true);
    if (block.alignment + 1 >= int(sides.size()))
        return;
    block.kind = Block::Align;
    process(window, block);
}

void recodeBlock(TVIEWFORM& window, Block block) {
    CodeChoice choice{.replace = true};
    do {
        if (!chooseCodes(choice, &window))
            return;
        block.kind = Block::Recode;
        block.type = choice.type;
        block.code = choice.from;
        block.target = choice.to;
        process(window, block);
    } while (messages().ask(QStringLiteral("Vill Du byta ut fler inom samma område?"), Answer::No) == Answer::Yes);
}

void addRow(const QString& name, const QString& text, int order, const std::function<void(TVIEWFORM&)>& work) {
    MapCommands::add({.name = name,
                      .menu = blockMenu,
                      .text = text,
                      .changesMap = true,
                      .run =
                          [work] {
                              if (TVIEWFORM* window = ViewMain::window())
                                  work(*window);
                          },
                      .order = order});
}

// The word of a submenu: its lines to choose from, the last one the way out.
void addChoice(const QString& name, const QString& word, const QString& caption, const QString& menu) {
    MapCommands::add({.name = name, .word = word, .run = [=] {
                          std::vector<const MapCommand*> rows;
                          for (const MapCommand& row : MapCommands::all())
                              if (row.menu == menu)
                                  rows.push_back(&row);
                          std::stable_sort(rows.begin(), rows.end(),
                                           [](const auto* a, const auto* b) { return a->order < b->order; });
                          std::vector<TFormValjFromMeny::Item> items;
                          for (const MapCommand* row : rows)
                              items.push_back({UbeUtils::CleanCaption(row->text)});
                          items.push_back({QStringLiteral("Gå ur")});
                          const auto chosen = size_t(FrmValjM::ShowChoiceMenu(caption, items, 0, true));
                          if (chosen < rows.size())
                              MapCommands::run(rows[chosen]->name);
                      }});
}

} // namespace

void addBlockRows() {
    const auto block = [](const QString& name, const QString& text, int order,
                          const std::function<void(TVIEWFORM&, Block)>& work) {
        const QString caption = QString(text).remove(u'&').remove(QStringLiteral("..."));
        addRow(name, text, order, [=](TVIEWFORM& window) { askBlock(window, caption, work); });
    };
    block(QStringLiteral("BlockFlytta"), QStringLiteral("&Flytta"), 30,
          [](TVIEWFORM& window, Block b) { placeBlock(window, b, Block::Move); });
    addRow(QStringLiteral("BlockInnanfor"), QStringLiteral("Ta bort &INNANFÖR"), 31,
           [](TVIEWFORM& window) { deleteBlock(window, Block::Delete, QStringLiteral("INNANFÖR")); });
    addRow(QStringLiteral("BlockUtanfor"), QStringLiteral("Ta bort &UTANFÖR"), 32,
           [](TVIEWFORM& window) { deleteBlock(window, Block::CutOutside, QStringLiteral("UTANFÖR")); });
    block(QStringLiteral("BlockKopiera"), QStringLiteral("&Kopiera"), 33,
          [](TVIEWFORM& window, Block b) { placeBlock(window, b, Block::Copy); });
    block(QStringLiteral("BlockSkala"), QStringLiteral("&Skala..."), 34, scaleBlock);
    block(QStringLiteral("BlockVrida"), QStringLiteral("&Vrida..."), 35, rotateBlock);
    block(QStringLiteral("BlockSpegla"), QStringLiteral("S&pegla"), 36, mirrorBlock);
    block(QStringLiteral("BlockJustera"), QStringLiteral("&Justera..."), 37, alignBlock);
    block(QStringLiteral("BlockBytUt"), QStringLiteral("&Byt ut..."), 38, recodeBlock);
    addChoice(QStringLiteral("BlockKommandon"), QStringLiteral("#BLOCK"), QStringLiteral("Block kommandon"), blockMenu);
    addChoice(QStringLiteral("SpecialSymboler"), QStringLiteral("#SPECSYMB"), QStringLiteral("Special symboler"),
              QStringLiteral("V&erktyg/S&pecial symboler"));
}
