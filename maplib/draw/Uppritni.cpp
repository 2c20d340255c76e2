#include "maplib/draw/Uppritni.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/LongRun.h"

#include <QElapsedTimer>

namespace Uppritni {
namespace {

QString nameOf(ObjectType type) {
    static const QString names[] = {QStringLiteral("punkt"), QStringLiteral("linje"), QStringLiteral("yta"),
                                    QStringLiteral("text"), QStringLiteral("symbol")};
    return names[int(type)];
}

} // namespace

void DrawCode(ObjectType type, const TManerDef& definition, int code, int part) {
    switch (type) {
    case ObjectType::Point:
        RitaPunk::SetPointStyle(definition, part);
        return RitaPunk::DrawPointCode(code, part, false);
    case ObjectType::Line:
        return RitaLinj::DrawLinesWithStyle(definition, code, part);
    case ObjectType::Area:
        RitaYta::SetAreaStyle(definition, part);
        return RitaYta::DrawAreaCode(code, part, false);
    case ObjectType::Text:
        RitaText::SetTextStyle(definition, part);
        return RitaText::DrawTextCode(code, part, false);
    case ObjectType::Symbol:
        RitaSymb::SetSymbolStyle(definition, part);
        return RitaText::DrawSymbolCode(code, part, false);
    }
}

int& UnlistedCodes() {
    static int count = 0;
    return count;
}

void ClearStatus() {
    Meny::ShowStatus({});
}

const TManerDef* ResolveDrawEntry(const TManerListor& set, const TManerOrderEntry& entry) {
    if (!Codes::valid(entry.type, entry.code) || !RivData::IsCodeSelected(entry.type, entry.code) ||
        !set.level(entry.level))
        return nullptr;
    const TManerDef* definition = set.find(entry.type, entry.code, entry.level);
    return definition || entry.level != 0 ? definition : LagraMan::GetDefinition(entry.type, entry.code);
}

void RedrawMap(bool drawAreas) {
    static bool running = false; // an abort test lets events through, and one of them may ask for a redraw
    if (running)
        return;
    struct Running {
        Running() { running = true; }
        ~Running() {
            running = false;
            Meny::SetAbortQuestion({});
            ClearStatus();
        }
    } const guard;
    const Grafikli::Scope keep;

    Meny::SetAbortQuestion(QStringLiteral("Avbryt uppritningen"));
    Meny::ShowStatus(QStringLiteral("Kartan ritas upp.."));
    Meny::ClearAbort();
    Grafikli::ForgetMissing();
    Grafikli::SetPenMode(1);
    LongRun run(QStringLiteral("Kartan ritas upp.."));
    QElapsedTimer timer;
    timer.start();
    qint64 shown = 0;
    // After every step: the window follows a long redraw, and the user may stop it.
    auto stopped = [&] {
        const auto& refresh = Grafikli::state().refresh;
        if (refresh && timer.elapsed() - shown > 100) {
            GrafBuff::FlushJoin();
            refresh();
            shown = timer.elapsed();
        }
        run.step();
        return Meny::AbortRequested();
    };

    const MapStore& store = mapStore();
    const DefFiler::DrawListView list = DefFiler::DrawList();
    if (list.set && list.entries) {
        for (const TManerOrderEntry& entry : *list.entries) {
            const TManerDef* definition = ResolveDrawEntry(*list.set, entry);
            if (!definition || (entry.type == ObjectType::Area && !drawAreas && entry.code != 0) ||
                !store.hasObjects(entry.type, entry.code))
                continue;
            DrawCode(entry.type, *definition, entry.code, entry.pen);
            if (stopped())
                return;
        }
    }
    Meny::ShowStatus(QString::number(timer.elapsed()));

    for (ObjectType type :
         {ObjectType::Area, ObjectType::Point, ObjectType::Line, ObjectType::Text, ObjectType::Symbol}) {
        for (int code = 0; code < Codes::of(type); ++code) {
            if (list.listed[size_t(type)][size_t(code)] || !store.hasObjects(type, code))
                continue;
            if (const TManerDef* definition = LagraMan::GetDefinition(type, code)) {
                if (list.set && !list.set->find(type, code))
                    Grafikli::Missing(QStringLiteral("Manér saknas: %1 %2").arg(nameOf(type)).arg(code));
                DrawCode(type, *definition, code, 0);
            }
            ++UnlistedCodes();
            if (stopped())
                return;
        }
    }
    if (RivData::map().display.attributeLabels == 1)
        RitaText::DrawAreaLabels(false);
}

} // namespace Uppritni
