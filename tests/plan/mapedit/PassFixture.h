// A tool's test is a map as text, what the user does, and the map afterwards (see PassScript.h).
#pragma once

#include "plan/mapedit/tools/PassScript.h"
#include "tests/maplib/store/StoreFixture.h"

class PassTest : public MapTest {
protected:
    QString after(const QString& map, const QString& script) {
        said.clear();
        load(map);
        runPassScript(script, [&](const QString& text) { said << text; });
        return text().trimmed();
    }
    QStringList said; // labels, messages and status texts, as they came
};

struct PassCase {
    const char *what, *map, *script, *after,
        *said = ""; // `said`: parts of what the tool says, in this order, parted by ";"
};
