// Walks that the check functions share.
#pragma once

#include "maplib/state/RivData.h"
#include "rivycmd/check/CheckSheet.h"

template <class Work> void forCodes(ObjectType type, bool selected, Work work) {
    for (int code = 0; code < Codes::of(type); ++code)
        if (RivData::IsCodeSelected(type, code) == selected)
            work(code);
}

template <class Work> void forTextTypes(Work work) {
    for (const ObjectType type : {ObjectType::Text, ObjectType::Symbol})
        work(type);
}
