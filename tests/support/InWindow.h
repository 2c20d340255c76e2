// For tests that drive modal windows: works in the one that the next call opens, then closes it.
#pragma once

#include <QApplication>
#include <QDialog>
#include <QTimer>
#include <functional>
#include <gtest/gtest.h>

inline void inWindow(const std::function<void(QDialog&)>& work) {
    QTimer::singleShot(0, qApp, [work] {
        auto* window = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(window);
        work(*window);
        if (window->isVisible())
            window->reject();
    });
}
