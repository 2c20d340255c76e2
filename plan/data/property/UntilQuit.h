// The program's one object of a kind, made at first use and gone with the application: its registers are closed while
// everything they stand on is still there.
#pragma once

#include <QCoreApplication>
#include <utility>

template <class Object> Object& untilQuit() {
    static Object* one = nullptr;
    if (!one) {
        one = new Object;
        qAddPostRoutine([] { delete std::exchange(one, nullptr); });
    }
    return *one;
}
