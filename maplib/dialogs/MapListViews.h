// The project tree and the lists of maps and sheets in the windows that choose a map.
#pragma once

#include "maplib/project/ProjUtil.h"
#include "maplib/definitions/RivWUtil.h"

class QTreeWidget;

namespace ProjUtil {

void ShowProjectTree(const ProjectTree& tree, QTreeWidget* view);
ProjectTree TreeOf(const QTreeWidget* view);

} // namespace ProjUtil

namespace RivWUtil {

void LoadProjectMaps(const QString& projectFolder, QTreeWidget* maps); // keeps the selected map
// Shows the sheets of `map` and selects it and `sheet`; without a map name those of the map that is selected. The
// selected map becomes the current one.
void FillSheetList(const QString& projectFolder, const QString& map, const QString& sheet, QTreeWidget* sheets,
                   QTreeWidget* maps);
void FillMapList(QTreeWidget* tree, QTreeWidget* maps, QTreeWidget* sheets); // of the selected project

} // namespace RivWUtil
