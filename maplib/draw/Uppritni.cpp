#include "maplib/draw/Uppritni.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/DrawingScope.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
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

using GoOn = std::function<bool()>;

bool drawListed(const DefFiler::DrawListView& list, bool drawAreas, const GoOn& goOn) {
    for (const TManerOrderEntry& entry : *list.entries) {
        const TManerDef* definition = ResolveDrawEntry(*list.set, entry);
        if (!definition || (entry.type == ObjectType::Area && !drawAreas && entry.code != 0) ||
            !mapStore().hasObjects(entry.type, entry.code))
            continue;
        DrawCode(entry.type, *definition, entry.code, entry.pen);
        if (!goOn())
            return false;
    }
    return true;
}

bool drawUnlisted(const DefFiler::DrawListView& list, const GoOn& goOn) {
    for (ObjectType type :
         {ObjectType::Area, ObjectType::Point, ObjectType::Line, ObjectType::Text, ObjectType::Symbol}) {
        for (int code = 0; code < Codes::of(type); ++code) {
            if (list.listed[size_t(type)][size_t(code)] || !mapStore().hasObjects(type, code))
                continue;
            if (const TManerDef* definition = LagraMan::GetDefinition(type, code)) {
                if (!list.set->find(type, code))
                    Grafikli::Missing(QStringLiteral("Manér saknas: %1 %2").arg(nameOf(type)).arg(code));
                DrawCode(type, *definition, code, 0);
            }
            ++UnlistedCodes();
            if (!goOn())
                return false;
        }
    }
    return true;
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
    thread_local int count = 0;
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

bool DrawObjects(bool drawAreas, const std::function<bool()>& goOn) {
    const DrawingScope keep;
    const DefFiler::DrawListView list = DefFiler::DrawList();
    Grafikli::SetPenMode(1);
    if (!drawListed(list, drawAreas, goOn) || !drawUnlisted(list, goOn))
        return false;
    RitaText::DrawAreaLabels(false);
    return true;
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

    const DrawingScope keep;

    Meny::SetAbortQuestion(QStringLiteral("Avbryt uppritningen"));
    Meny::ShowStatus(QStringLiteral("Kartan ritas upp.."));
    Meny::ClearAbort();
    Grafikli::TakeMissing();
    Grafikli::SetPenMode(1);
    LongRun run(QStringLiteral("Kartan ritas upp.."));
    QElapsedTimer timer;
    timer.start();
    qint64 shown = 0;
    // After every step: the window follows a long redraw, and the user may stop it.
    const GoOn goOn = [&] {
        const auto& refresh = Grafikli::state().refresh;
        if (refresh && timer.elapsed() - shown > 100) {
            GrafBuff::FlushJoin();
            refresh();
            shown = timer.elapsed();
        }
        run.step();
        return !Meny::AbortRequested();
    };
    const DefFiler::DrawListView list = DefFiler::DrawList();
    if (!drawListed(list, drawAreas, goOn))
        return;
    Meny::ShowStatus(QString::number(timer.elapsed()));
    if (!drawUnlisted(list, goOn))
        return;
    Meny::ShowStatus(QStringLiteral("Alla koder ritas"));
    RitaText::DrawAreaLabels(false);
}

} // namespace Uppritni
