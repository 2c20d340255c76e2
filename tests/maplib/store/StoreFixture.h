// An empty map of its own for every test, filled from and read as the text of KarText.h.
#pragma once

#include "maplib/state/RivData.h"
#include "maplib/store/KarText.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/LagraPun.h"
#include "maplib/store/LagraTxt.h"
#include "platform/base/Messages.h"

#include <gtest/gtest.h>

inline void PrintTo(const Node& node, std::ostream* out) {
    *out << '(' << node.x << ", " << node.y << ')';
}

class MapTest : public testing::Test {
protected:
    // Objects come to stand in the text's order: each reader puts them at the head of their code.
    static void load(const QString& text) {
        MapContents map;
        QString error;
        ASSERT_TRUE(KarText::toMap(QStringLiteral("karta\n") + text, map, error)) << error.toStdString();
        ByteWriter once;
        KarFile::write(once, map);
        ByteReader first(once.data());
        ASSERT_TRUE(LagraFil::ReadKar(first, error)) << error.toStdString();
        ByteWriter turned;
        LagraFil::WriteKar(turned, false);
        Lagra::ClearAll();
        ByteReader second(turned.data());
        ASSERT_TRUE(LagraFil::ReadKar(second, error));
        Lagra::SetChanged(false);
    }
    // Without the header.
    static QString text() {
        ByteWriter file;
        LagraFil::WriteKar(file, false);
        ByteReader reader(file.data());
        MapContents map;
        QString error;
        KarFile::read(reader, map, error);
        const QString text = KarText::fromMap(map);
        return text.sliced(text.indexOf(u'\n') + 1);
    }

    ScriptedMessages messages;

private:
    MapSession session_;
    SessionScope scope_{session_};
};
