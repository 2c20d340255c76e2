// From a selection to the stands that it chooses: the filter of the stand register, and the print filter that tells
// reports which stands to print.
#pragma once

#include "plan/stands/selection/Selection.h"

struct SelectedStands {
    std::vector<StandKey> keys; // in the register's order
    double area = 0;            // hectares
    bool stopped = false;       // by the user; then there are none
};

// Filters the stand register to what the selection accepts. With no stand, or when stopped, all stands are shown and
// the register has no selection. `fixed`: stands keep their place in or out of it however they change, until it is
// applied again; else each change counts at once.
SelectedStands applySelection(const std::shared_ptr<const Selection>& selection, bool fixed, TDataModule1& plan);

// Exactly these stands, however they change, their keys included.
void selectStands(const std::vector<StandKey>& stands, TDataModule1& plan);

// The selection applied last, off and on again. False: there is none (any more), and all stands are shown.
bool hasSelection(TDataModule1& plan);
bool switchSelection(bool on, TDataModule1& plan);

std::vector<StandKey> shownStands(TDataModule1& plan);

// Writes PRFILTER.BTR anew. The number of stands in it; 0 after a message when it cannot be written.
qint64 ByggPrFilter(const std::vector<StandKey>& stands, TDataModule1& plan);
