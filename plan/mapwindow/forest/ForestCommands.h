#pragma once

void addForestRows(); // and makes the forest map the program's map window
