#include "maplib/dialogs/MapListViews.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "platform/base/Paths.h"

#include <QTreeWidget>
#include <QTreeWidgetItemIterator>

namespace ProjUtil {

void ShowProjectTree(const ProjectTree& tree, QTreeWidget* view) {
    view->clear();
    view->setHeaderHidden(true);
    std::vector<QTreeWidgetItem*> parents; // by depth
    int index = 0;
    for (const ProjectNode& node : tree.nodes) {
        const std::size_t depth = std::min<std::size_t>(std::size_t(std::max(0, node.depth)), parents.size());
        const QStringList text{node.text()};
        auto* item = depth ? new QTreeWidgetItem(parents[depth - 1], text) : new QTreeWidgetItem(view, text);
        parents.resize(depth);
        parents.push_back(item);
        if (index++ == tree.selected)
            view->setCurrentItem(item);
    }
    view->expandAll();
}

ProjectTree TreeOf(const QTreeWidget* view) {
    ProjectTree tree;
    for (QTreeWidgetItemIterator it(const_cast<QTreeWidget*>(view)); *it; ++it) {
        int depth = 0;
        for (const QTreeWidgetItem* parent = (*it)->parent(); parent; parent = parent->parent())
            ++depth;
        const auto [folder, title] = UbeUtils::SplitValueComment((*it)->text(0));
        if (*it == view->currentItem())
            tree.selected = int(tree.nodes.size());
        tree.nodes.push_back({depth, folder, title});
    }
    return tree;
}

} // namespace ProjUtil

namespace RivWUtil {

namespace {

QString selectedCaption(const QTreeWidget* view) {
    const QList<QTreeWidgetItem*> selected = view->selectedItems();
    return selected.isEmpty() ? QString() : selected.first()->text(0);
}

} // namespace

void LoadProjectMaps(const QString& projectFolder, QTreeWidget* maps) {
    const auto found = ScanProjectMaps(projectFolder);
    if (!found)
        return;
    const QString selected = selectedCaption(maps);
    UbeUtils::FillListView(found->lines, maps);
    if (found->writable)
        UbeUtils::SaveListView(Paths::join(projectFolder, mapList), 8, maps);
    if (!selected.isEmpty())
        UbeUtils::SelectListItem(maps, selected);
}

void FillSheetList(const QString& projectFolder, const QString& map, const QString& sheet, QTreeWidget* sheets,
                   QTreeWidget* maps) {
    const bool found = map.isEmpty() || UbeUtils::SelectListItem(maps, map);
    const QString selected = selectedCaption(maps);
    if (found && !selected.isEmpty())
        UbeUtils::LoadListView(Paths::join(projectFolder, selected, QStringLiteral("DELBLAD.LST")), sheets);
    else
        sheets->clear();
    if (!map.isEmpty())
        UbeUtils::SelectListItem(sheets, sheet);
    ProjUtil::ActiveProject().mapName = selected;
}

void FillMapList(QTreeWidget* tree, QTreeWidget* maps, QTreeWidget* sheets) {
    const ProjectTree nodes = ProjUtil::TreeOf(tree);
    const QString project = ProjUtil::ActiveProject().projectFolder;
    ProjUtil::BuildProjectChain(nodes, nodes.selected, project);
    UbeUtils::LoadListView(Paths::join(project, mapList), maps);
    UbeUtils::SetListIcons(project, maps, QStringLiteral("Karta.ico"));
    const auto [map, sheet] = UbeUtils::SplitValueComment(ProjUtil::GetProjectEntry());
    FillSheetList(project, map, sheet, sheets, maps);
}

} // namespace RivWUtil
