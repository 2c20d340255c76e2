// List and tree views filled from lines "caption ; column ; column", the placing of windows, and help pages. Both kinds
// of view are QTreeWidgets.
#pragma once

#include "maplib/project/UbeUtils.h"

class QDialog;
class QTableView;
class QTreeWidget;
class QWidget;

namespace UbeUtils {

void FillListView(const QStringList& lines, QTreeWidget* view);              // and selects the first
void LoadListView(const QString& path, QTreeWidget* view);                   // empty when the file is missing
QStringList ListViewToLines(int column, const QTreeWidget* view);            // captions filled with blanks to `column`
void SaveListView(const QString& path, int column, const QTreeWidget* view); // throws FileError

// Icons: a file of that name in the folder that the item stands for, else the program's.
void SetTreeIcons(QTreeWidget* tree, const QString& iconFile);
void SetListIcons(const QString& projectFolder, QTreeWidget* view, const QString& iconFile);
bool SelectListItem(QTreeWidget* view, const QString& caption);

// Shows a dialog until it is closed, where and as large as it was last time. True after "Ok".
bool ExecForm(QDialog& form);

void ScaleGridToDpi(QTableView* grid); // rows and columns for screens above 96 dots an inch

// The page of a topic of the program's help, or its contents.
void ShowHelp(const QString& name, const QString& topic = {});

} // namespace UbeUtils
