#include "plan/mapwindow/dialogs/SheetList.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

bool NamedSheet::isOpen() const {
    return row == RivData::map().row && column == RivData::map().column;
}

std::vector<NamedSheet> sheetsOfMap() {
    const QStringList lines = Text::readLines(Paths::join(ProjUtil::MapFolder(), QStringLiteral("DELBLAD.LST"))).lines;
    std::vector<NamedSheet> sheets;
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column) {
            if (!RivData::SheetExists(row, column))
                continue;
            NamedSheet sheet{row, column, ProjUtil::SheetNumberText(row, column)};
            const auto line = std::find_if(lines.begin(), lines.end(),
                                           [&](const QString& text) { return text.startsWith(sheet.title); });
            if (line != lines.end())
                sheet.title = *line;
            sheets.push_back(sheet);
        }
    return sheets;
}
