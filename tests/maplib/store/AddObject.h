// One more object in the open map, for tests that begin with some.
#pragma once

#include "maplib/store/MapEdit.h"

template <class T> Ref<T> addObject(int code, T object) {
    MapEdit edit;
    const Ref<T> ref = edit.add(code, std::move(object));
    edit.commit();
    return ref;
}

inline void addObject(ObjectType type, int code, TextGroup group) {
    MapEdit edit;
    edit.add(type, code, std::move(group));
    edit.commit();
}
