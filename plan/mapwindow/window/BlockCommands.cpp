#include "plan/mapwindow/window/BlockCommands.h"

#include "maplib/dialogs/places/FrmTrans.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/tools/SpecLib.h"
#include "plan/mapedit/windows/FrmDigKn.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "plan/mapedit/windows/GetObjekt.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"

#include <QTimer>

using BlockLib::Block;

void askRectangle(TVIEWFORM& window, const QString& caption, std::function<void(const Box&)> done) {
    window.CloseToolWindows();
    FrmRekt::window().ask(caption, std::move(done));
}

namespace {

bool hasHiddenObjects() {
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::of(ObjectType(type)); ++code)
            if (!RivData::IsCodeSelected(ObjectType(type), code) && mapStore().hasObjects(ObjectType(type), code))
                return true;
    return false;
}

void deleteBlock(TVIEWFORM& window, Block::Kind kind, const QString& side) {
    askRectangle(window, QStringLiteral("Ta bort ") + side, [kind, side](const Box& box) {
        if (messages().ask(QStringLiteral("OK att ta bort ") + side) != Answer::Yes)
            return;
        Block block;
        block.kind = kind;
        block.box = box;
        SpecLib::run(block);
    });
}

// The rectangle follows the pointer to its new place.
void moveBlock(TVIEWFORM& window) {
    askRectangle(window, QStringLiteral("Flytta"), [&window](const Box& box) {
        window.askPlace({box.x1 - box.x0, box.y1 - box.y0}, [box](Node to) {
            Block block;
            block.box = box;
            block.at[0] = {to.x - box.x0, to.y - box.y0};
            SpecLib::run(block);
        });
    });
}

// ---- "Block kommandon": pointed out step by step ----

// In place of the tool that was open.
void pointOut(const QString& caption, TFormDigKnappar::Command command) {
    if (TVIEWFORM* window = ViewMain::window())
        window->CloseToolWindows();
    FrmDigKn::window().start(caption, std::move(command));
}

const QString commandMenu = QStringLiteral("V&erktyg/&Block kommandon");

void start(const QString& what, SpecLib::BlockWork work) {
    work.block.allCodes =
        !hasHiddenObjects() ||
        messages().ask(QStringLiteral("EJ selekterade objekt finns. Ska dessa behandlas?"), Answer::No) == Answer::Yes;
    pointOut(QStringLiteral("Block kommandon - ") + what, [work](ToolIo& io) {
        while (SpecLib::Blocks(io, work))
            ;
    });
}

void alignBlock() {
    const std::vector<TFormValjFromMeny::Item> sides{
        {QStringLiteral("Till vänster")}, {QStringLiteral("Till väst-öst mitt")}, {QStringLiteral("Till höger")},
        {QStringLiteral("Till uppe")},    {QStringLiteral("Till norr-syd mitt")}, {QStringLiteral("Till nere")},
        {QStringLiteral("Gå ur")}};
    SpecLib::BlockWork work;
    work.block.kind = Block::Align;
    work.block.alignment = FrmValjM::ShowChoiceMenu(QStringLiteral("Justera"), sides, 0, true);
    if (work.block.alignment + 1 < int(sides.size()))
        start(QStringLiteral("Justera - ") + sides[size_t(work.block.alignment)].caption, work);
}

void recodeBlock() {
    SpecLib::BlockWork work;
    work.block.kind = Block::Recode;
    work.ask = [choice = CodeChoice{.replace = true}, all = std::optional<bool>()](Block& block) mutable {
        if (!chooseCodes(choice, ViewMain::window()))
            return false;
        block.type = choice.type;
        block.code = choice.from;
        block.target = choice.to;
        block.symbolNumbers = choice.symbols;
        if (!all)
            all = block.allCodes;
        block.allCodes = *all && !choice.symbols; // those that are hidden may draw with another library
        return true;
    };
    start(QStringLiteral("Byt ut"), work);
}

void transform(const FrmTrans::Choice& choice, const BlockLib::Prepared& prepared) {
    SpecLib::BlockWork work;
    work.block.kind = Block::Transform;
    work.block.whole = choice.wanted.insideOnly;
    work.block.place = [place = prepared.place](Node node) { return RivMath::RoundCoord(place(PointD(node))); };
    if (!choice.wholeSheet)
        return start(QStringLiteral("Transformera"), work);
    if (messages().ask(QStringLiteral("Vill Du transformera hela delbladet?")) != Answer::Yes)
        return;
    const Box all = BlockLib::MapExtent(false), room = ViewMain::window()->drawingArea();
    for (const Node corner : {Node{all.x0, all.y0}, {all.x1, all.y0}, {all.x1, all.y1}, {all.x0, all.y1}})
        if (!room.contains(work.block.place(corner)))
            return messages().error(QStringLiteral("Kartan hamnar utanför ritarean."));
    SpecLib::run(work.block);
}

// The window comes back when its places have been pointed out in the map.
void transformBlock(FrmTrans::Choice choice) {
    if (!FrmTrans::ChooseTransformation(choice))
        return;
    if (choice.point == 0) {
        if (const auto prepared = BlockLib::PrepareTransformation(choice.wanted, RivData::map()))
            transform(choice, *prepared);
        return;
    }
    pointOut(QStringLiteral("Transformera"), [choice](ToolIo& io) mutable {
        if (SpecLib::controlPoints(io, choice.wanted.points, choice.point, choice.points) != SpecLib::Pointed::GivenUp)
            QTimer::singleShot(0, [choice] { transformBlock(choice); });
    });
}

void addRow(const QString& name, const QString& text, int order, const std::function<void(TVIEWFORM&)>& work) {
    MapCommands::add({.name = name,
                      .menu = QStringLiteral("&Redigera/&Block redigera"),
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
    addRow(QStringLiteral("BlockFlytta"), QStringLiteral("&Flytta"), 30, moveBlock);
    addRow(QStringLiteral("BlockInnanfor"), QStringLiteral("Ta bort &INNANFÖR"), 31,
           [](TVIEWFORM& window) { deleteBlock(window, Block::Delete, QStringLiteral("INNANFÖR")); });
    addRow(QStringLiteral("BlockUtanfor"), QStringLiteral("Ta bort &UTANFÖR"), 32,
           [](TVIEWFORM& window) { deleteBlock(window, Block::CutOutside, QStringLiteral("UTANFÖR")); });

    int order = 70;
    const auto command = [&](const QString& name, const QString& text, const std::function<void()>& run) {
        MapCommands::add(
            {.name = name, .menu = commandMenu, .text = text, .changesMap = true, .run = run, .order = order++});
    };
    const auto block = [&](const QString& name, const QString& text, Block::Kind kind) {
        command(name, text, [kind, what = UbeUtils::CleanCaption(text)] {
            SpecLib::BlockWork work;
            work.block.kind = kind;
            start(what, work);
        });
    };
    block(QStringLiteral("KommandoFlytta"), QStringLiteral("&Flytta"), Block::Move);
    block(QStringLiteral("KommandoInnanfor"), QStringLiteral("Ta bort &innanför"), Block::Delete);
    block(QStringLiteral("KommandoKopiera"), QStringLiteral("&Kopiera"), Block::Copy);
    block(QStringLiteral("KommandoSkala"), QStringLiteral("&Skala"), Block::Scale);
    block(QStringLiteral("KommandoVrida"), QStringLiteral("&Vrida"), Block::Rotate);
    command(QStringLiteral("KommandoTransformera"), QStringLiteral("&Transformera..."), [] { transformBlock({}); });
    block(QStringLiteral("KommandoSpegla"), QStringLiteral("S&pegla"), Block::Mirror);
    command(QStringLiteral("KommandoJustera"), QStringLiteral("&Justera..."), alignBlock);
    command(QStringLiteral("KommandoBytUt"), QStringLiteral("&Byt ut..."), recodeBlock);
    block(QStringLiteral("KommandoUtanfor"), QStringLiteral("Ta bort &utanför"), Block::CutOutside);
    addChoice(QStringLiteral("BlockKommandon"), QStringLiteral("#BLOCK"), QStringLiteral("Block kommandon"),
              commandMenu);

    const QString symbols = QStringLiteral("V&erktyg/S&pecial symboler");
    const auto symbol = [&](const QString& name, const QString& text, bool (*draw)(ToolIo&)) {
        MapCommands::add({.name = name,
                          .menu = symbols,
                          .text = text,
                          .changesMap = true,
                          .run =
                              [draw, what = UbeUtils::CleanCaption(text)] {
                                  pointOut(QStringLiteral("Special symboler - ") + what, [draw](ToolIo& io) {
                                      while (draw(io))
                                          ;
                                  });
                              },
                          .order = 81});
    };
    symbol(QStringLiteral("Skjutbana"), QStringLiteral("&Skjutbana"), SpecLib::ShootingRange);
    symbol(QStringLiteral("Idrottsplats"), QStringLiteral("&Idrottsplats"), SpecLib::SportsGround);
    symbol(QStringLiteral("Dammbyggnad"), QStringLiteral("&Dammbyggnad"), SpecLib::Dam);
    addChoice(QStringLiteral("SpecialSymboler"), QStringLiteral("#SPECSYMB"), QStringLiteral("Special symboler"),
              symbols);
}
