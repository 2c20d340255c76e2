// A map file as text that people read, compare and edit: UTF-8, one line an object, in the file's order.
//
//   karta attribut                          also: bred (32-bit coordinates), oem, textläge=2
//   linje 12  100,200 150,220 glapp 160,230 glapp 200,230
//   punkt 5   100,200 mot 100,150
//   yta 42    0,0 90,0 90,90 0,0 hål 10,10 20,10 20,20 10,10 attribut "0129..." ankare 50,40 stil 2,20,0,0,0,0,0
//   text 7    "Ekbacken" plats "Ekbacken" 40,50 80,50 40,50 läge=7 böjd längs 40,50 60,55 80,50
//   symbol 3  "" plats "12" 40,50 40,50 40,50 läge=5 egen=2,25
//
// Coordinates are internal map units, y downward. "streck=9" and "avstånd=9" are the dash and symbol markers of the
// place before them. In texts \" \\ and \x1F stand for what cannot be written plainly. Lines that begin with # are
// comments.
#pragma once

#include "maplib/store/KarFile.h"

namespace KarText {

QString fromMap(const MapContents& map);
// False, with the line and what was expected there, when the text is not as above.
bool toMap(const QString& text, MapContents& map, QString& error);

} // namespace KarText
