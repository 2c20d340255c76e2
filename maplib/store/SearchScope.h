// Which codes a search under the pointer looks at: those that are shown and that the user's search scope allows.
#pragma once

#include "maplib/definitions/RivData.h"
#include "maplib/symbology/LagraMan.h"

class SearchScope {
public:
    SearchScope(ObjectType type, int current)
        : type_(type), current_(current), scope_(RivData::DrawOptions().searchScope), set_(LagraMan::Set()) {
        if (scope_ == SameClass)
            if (const TManerDef* definition = LagraMan::GetDefinition(type, current))
                class_ = definition->LayerClass;
    }

    bool onlyCurrent() const { return scope_ == Current; }
    bool covers(int code) const {
        if (scope_ == Current)
            return code == current_;
        if (!RivData::IsCodeSelected(type_, code))
            return false;
        const TManerDef* definition = scope_ == SameClass && set_ ? set_->find(type_, code) : nullptr;
        return !definition || definition->LayerClass == class_;
    }

private:
    enum Scope { All = 0, SameClass = 1, Current = 2 };
    ObjectType type_;
    int current_, scope_;
    int class_ = 0;
    std::shared_ptr<TManerListor> set_;
};
