#pragma once

void addDialogRows(); // windows of the map window that are no tools: legends, drawing mode, settings, sheets
