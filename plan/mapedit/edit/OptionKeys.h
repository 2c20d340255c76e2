// Drawing options by their letter: Ctrl and the letter in the map window and in the editing settings, or a tablet's
// button.
#pragma once

struct TDrawOptions;

// The next value of the letter's option ('A' to 'Z'). False: no option has this letter.
bool ToggleOptionKey(TDrawOptions& options, int letter);
