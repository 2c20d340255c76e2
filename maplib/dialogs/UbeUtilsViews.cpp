#include "maplib/dialogs/UbeUtilsViews.h"

#include "maplib/project/FIOce.h"
#include "maplib/project/MyFileCtrl.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/FormState.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDialog>
#include <QHeaderView>
#include <QLayout>
#include <QPointer>
#include <QScreen>
#include <QSignalBlocker>
#include <QStyle>
#include <QTableView>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>
#include <QUrl>

namespace UbeUtils {

namespace {

QIcon iconIn(const QString& folder, const QString& iconFile) {
    const QString path = Paths::join(folder, iconFile);
    return Paths::fileExists(path) ? QIcon(Paths::resolve(path)) : QApplication::windowIcon();
}

} // namespace

void FillListView(const QStringList& lines, QTreeWidget* view) {
    view->setUpdatesEnabled(false);
    view->clear();
    QList<QTreeWidgetItem*> items;
    for (const QString& line : lines)
        items << new QTreeWidgetItem(SplitColumns(line));
    view->addTopLevelItems(items);
    if (!items.isEmpty())
        view->setCurrentItem(items.first());
    view->setUpdatesEnabled(true);
}

void LoadListView(const QString& path, QTreeWidget* view) {
    FillListView(LoadListFile(path), view);
}

QStringList ListViewToLines(int column, const QTreeWidget* view) {
    QStringList lines;
    for (int i = 0; i < view->topLevelItemCount(); ++i) {
        const QTreeWidgetItem* item = view->topLevelItem(i);
        QString line = item->text(0);
        if (item->columnCount() > 1)
            line = line.leftJustified(column);
        for (int c = 1; c < item->columnCount(); ++c)
            line += QStringLiteral(" ; ") + item->text(c);
        lines << line;
    }
    return lines;
}

void SaveListView(const QString& path, int column, const QTreeWidget* view) {
    MyFileCtrl::SaveStrings(path, ListViewToLines(column, view));
}

void SetTreeIcons(QTreeWidget* tree, const QString& iconFile) {
    QList<QTreeWidgetItem*> nodes;
    for (QTreeWidgetItemIterator it(tree); *it; ++it)
        nodes << *it;
    // The last two are the backup disk and the handheld, which are slow to ask.
    for (qsizetype i = 0; i < nodes.size(); ++i)
        nodes[i]->setIcon(0, i + 2 < nodes.size() ? iconIn(SplitValueComment(nodes[i]->text(0)).value, iconFile)
                                                  : QApplication::windowIcon());
}

void SetListIcons(const QString& projectFolder, QTreeWidget* view, const QString& iconFile) {
    if (FIOce::IsCePath(projectFolder))
        return;
    {
        const QSignalBlocker once(view->model()); // each icon would have all rows measured anew
        for (int i = 0; i < view->topLevelItemCount(); ++i)
            view->topLevelItem(i)->setIcon(
                0, iconIn(Paths::join(projectFolder, view->topLevelItem(i)->text(0)), iconFile));
    }
    view->doItemsLayout();
}

bool SelectListItem(QTreeWidget* view, const QString& caption) {
    view->clearSelection();
    const int count = view->topLevelItemCount();
    for (int i = 0; i < count; ++i) {
        QTreeWidgetItem* item = view->topLevelItem(i);
        if (!Text::sameText(item->text(0), caption))
            continue;
        view->setCurrentItem(item);
        if (view->isVisible())
            view->scrollToItem(view->topLevelItem(std::min(i + 2, count - 1))); // some of what follows is seen too
        return true;
    }
    return false;
}

bool ExecForm(QDialog& form) {
    if (!form.testAttribute(Qt::WA_Resized))
        form.adjustSize(); // nobody has given it a size
    form.move(form.screen()->availableGeometry().center() - form.rect().center());
    RestoreFormPos(&form);
    const bool accepted = form.exec() == QDialog::Accepted;
    SaveFormPos(&form);
    return accepted;
}

void ScaleGridToDpi(QTableView* grid) {
    const double factor = grid->logicalDpiX() / 96.0;
    if (factor <= 1)
        return;
    QHeaderView* rows = grid->verticalHeader();
    if (rows->defaultSectionSize() <= 16)
        rows->setDefaultSectionSize(qRound(rows->defaultSectionSize() * factor));
    for (int column = 0; column < grid->horizontalHeader()->count(); ++column)
        grid->setColumnWidth(column, int(grid->columnWidth(column) * factor));
}

void ShowHelp(const QString& name, const QString& topic) {
    const QString page = (topic.isEmpty() ? QStringLiteral("index") : topic) + QStringLiteral(".html");
    const QString path = Paths::join(Paths::programFolder(), name, page);
    if (!Paths::fileExists(path) || !QDesktopServices::openUrl(QUrl::fromLocalFile(Paths::resolve(path))))
        messages().info(QStringLiteral("Hjälpsidan \"%1\" kan inte visas.").arg(path));
}

} // namespace UbeUtils
