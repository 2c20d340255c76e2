// What a check function works with: the sheet in the map store, the codes selected for it, its parameters, and the
// counters that the report is written from. The functions are in functions/; one more is one function here and its name
// in FunctionTable.cpp.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geometry/ActionFile.h"
#include "maplib/state/RivData.h"
#include "rivycmd/check/CheckParameters.h"

#include "platform/base/LongRun.h"

#include <QMap>
#include <array>
#include <exception>

// By object type and code. What is counted depends on the function; see Report.cpp.
struct CodeCount {
    int count = 0, second = 0;
    double size = 0; // metres of lines, hectares of areas
};
using CheckCounters = std::array<std::array<CodeCount, 400>, Codes::types>;

// What the advanced selection file says of codes besides which are selected.
struct CodeOrders {
    struct Code {
        int target = 0;        // the code that objects get; -1: they are dropped
        int order = 0;         // lowest first
        bool takesPart = true; // lines may be split and moved
    };
    std::array<std::array<Code, 400>, Codes::types> codes;
    bool named = false; // a head of the file names the function

    CodeOrders();
    Code& of(ObjectType type, int code) { return codes[std::size_t(type)][std::size_t(code)]; }
    const Code& of(ObjectType type, int code) const { return codes[std::size_t(type)][std::size_t(code)]; }
};

// Thrown when the user has stopped the run: the sheet in work keeps its file.
class CheckStopped : public std::exception {
    const char* what() const noexcept override { return "Avbrutet"; }
};

class CheckSheet {
public:
    CheckSheet(const CheckParameters& para, CheckCounters& counters, const CodeOrders& orders, ActionFile& actions)
        : para(para), orders(orders), view(RivData::map().currentSheet().extent()), actions(actions),
          counters_(counters) {}

    const CheckParameters& para;
    const CodeOrders& orders;
    const Box view;      // what the sheet covers: places outside of it are not used
    ActionFile& actions; // for what a person must look at; saved after the sheet
    QString title;       // of the function, for whoever watches
    QString error;       // why the function could not do it
    bool done = false;   // it has done it all the same
    // What the page is to say besides the counts: "Ihopkopplade linjer: %1", and of how many. Of what was asked for
    // and not done with "OBS!! " before it.
    QMap<QString, int> remarks;

    CodeCount& count(ObjectType type, int code) { return counters_[std::size_t(type)][std::size_t(code)]; }

    // Before each object, or oftener: says "Korsade linje.. 12" to whoever watches, and throws CheckStopped. Nothing in
    // the store may be half done then. `done`: how much of what it says, 0 to 1; negative where nobody knows.
    void watch(const char16_t* what, int code, double done = -1);
    int parts = 1; // so many things the function does one after another, each with a progress

private:
    CheckCounters& counters_;
    LongRun run_{{}};
    const char16_t* what_ = nullptr;
    int code_ = -1, part_ = -1;
    qint64 shown_ = 0;
};

class CheckMap;

namespace CheckFunctions {
void countObjects(CheckSheet& sheet);
void removeUnselected(CheckSheet& sheet);
void recode(CheckSheet& sheet);
void filterLines(CheckSheet& sheet);
void removeGaps(CheckSheet& sheet);
void removeDuplicates(CheckSheet& sheet);
void joinLines(CheckSheet& sheet);
void splitLines(CheckSheet& sheet);
void findLooseEnds(CheckSheet& sheet);
void trimStubs(CheckSheet& sheet);
void fitLineEnds(CheckSheet& sheet);
void cutOverlaps(CheckSheet& sheet);
void areasToLines(CheckSheet& sheet);
void parallelLines(CheckSheet& sheet);
void crossStrokes(CheckSheet& sheet);
void mergeAreas(CheckSheet& sheet);
void areasFromPoints(CheckSheet& sheet);
void areasToHoles(CheckSheet& sheet);
void readOtherMap(CheckSheet& sheet);
void transformMap(CheckMap& map);
void movePoints(CheckSheet& sheet);
void alignTexts(CheckSheet& sheet);
void markSameTexts(CheckSheet& sheet);
void exchangePointsTexts(CheckSheet& sheet);
void snapPoints(CheckSheet& sheet);
void setAttributes(CheckSheet& sheet);
} // namespace CheckFunctions
