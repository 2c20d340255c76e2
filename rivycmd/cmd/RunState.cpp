#include "rivycmd/cmd/RunState.h"

#include "maplib/project/ProjUtil.h"

void RunReport::add(const QString& line) {
    lines_ += line;
    if (added)
        added(line);
}

void RunReport::clear() {
    lines_.clear();
    taken_ = 0;
}

QStringList RunReport::takeNew() {
    const QStringList fresh = lines_.sliced(taken_);
    taken_ = lines_.size();
    return fresh;
}

void RunState::noteWritten(const QString& path) {
    if (!written.contains(path))
        written += path;
}

bool RunState::holds(const QString& sheetFile) const {
    return !openSheet.isEmpty() && ProjUtil::SameFolder(sheetFile, openSheet);
}

RunState& runState() {
    static RunState state;
    return state;
}

NestedRun::NestedRun(RunReport* page) : before_(runState().para) {
    runState().para.interactive = false;
    runState().para.copyTo = page;
}

NestedRun::~NestedRun() {
    const int counter = runState().para.runCounter;
    runState().para = before_;
    runState().para.runCounter = counter;
}
