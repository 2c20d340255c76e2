// Which codes a search under the pointer looks at: those that are shown and that the user's search scope allows.
#pragma once

#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"

class SearchScope {
public:
    SearchScope(ObjectType type, int current)
        : type_(type), current_(current), scope_(RivData::DrawOptions().searchScope),
          class_(LagraMan::GetDefinition(type, current)->LayerClass) {}

    bool onlyCurrent() const { return scope_ == Current; }
    bool covers(int code) const {
        if (scope_ == Current)
            return code == current_;
        return RivData::IsCodeSelected(type_, code) && (scope_ != SameClass || !LagraMan::Set()->find(type_, code) ||
                                                        LagraMan::GetDefinition(type_, code)->LayerClass == class_);
    }

private:
    enum Scope { All = 0, SameClass = 1, Current = 2 };
    ObjectType type_;
    int current_, scope_, class_;
};
