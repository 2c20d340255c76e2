// Tools used from a script as a person uses them from the window, for tests and kartrita. What the tools say comes as
// it would be seen. One step a line, or several parted by ";":
//
//     skala 4               map units a pixel; 1 at the start
//     kod ytor 12           the code of new objects of a kind
//     kör linjer 0 30       chooses a kind, a place in its list of functions and a code; or a word: kör #PARA0 30
//     vit 100,200           röd, grön, blå, gul, radera as well; pek only moves the pointer
//     skriv Ekbacken        what new texts or symbol strings say
//     ord #SELEKTERA        a command chosen while the tool waits: it ends, and the command would go
//     svar 12               to the next question: a text or number, ja, nej or avbryt
//
// An input that finds no tool at work begins the next pass, as a click does. When a pass is out of inputs, every wait
// has ended.
#pragma once

#include <QString>
#include <functional>

// Throws std::invalid_argument for a step that is none, std::logic_error for a tool that goes on after its end.
void runPassScript(const QString& script, const std::function<void(const QString& said)>& say = {});
