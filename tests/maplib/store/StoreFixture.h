// An empty map of its own for every test, filled from and read as the text of KarText.h.
#pragma once

#include "maplib/state/RivData.h"
#include "maplib/store/KarText.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"
#include "platform/base/Messages.h"
#include "tests/maplib/store/AddObject.h"

#include <gtest/gtest.h>

inline void PrintTo(const Node& node, std::ostream* out) {
    *out << '(' << node.x << ", " << node.y << ')';
}

class MapTest : public testing::Test {
protected:
    static void load(const QString& text) {
        QString error;
        ASSERT_TRUE(LagraFil::ReadText(QStringLiteral("karta\n") + text, error)) << error.toStdString();
        mapStore().changed = false;
    }
    // Without the header.
    static QString text() {
        const QString text = LagraFil::WriteText();
        return text.sliced(text.indexOf(u'\n') + 1);
    }

    ScriptedMessages messages;

private:
    MapSession session_;
    SessionScope scope_{session_};
};
