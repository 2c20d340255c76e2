// A tool's test is a map as text, what the user does, and the map afterwards (see PassScript.h). Whatever a tool has
// done is taken back at the end, which must give the map that was.
#pragma once

#include "maplib/store/MapHistory.h"
#include "plan/mapedit/tools/PassScript.h"
#include "tests/maplib/store/StoreFixture.h"

class PassTest : public MapTest {
protected:
    QString after(const QString& map, const QString& script) {
        takeBack();
        said.clear();
        load(map);
        before_ = text();
        mapHistory().begin();
        runPassScript(script, [&](const QString& text) { said << text; });
        return text().trimmed();
    }
    void TearDown() override { takeBack(); }
    QStringList said; // labels, messages and status texts, as they came

private:
    void takeBack() {
        if (before_.isNull())
            return;
        while (mapHistory().undo())
            ;
        EXPECT_EQ(text(), std::exchange(before_, {}));
    }
    QString before_;
};

struct PassCase {
    const char *what, *map, *script, *after,
        *said = ""; // `said`: parts of what the tool says, in this order, parted by ";"
};
