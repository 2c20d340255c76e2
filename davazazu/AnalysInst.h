// Which fields of the results the table shows.
#pragma once

class QWidget;
class Table;
class TableGrid;

void ChooseColumns(TableGrid& grid, const Table& results, QWidget* owner);
