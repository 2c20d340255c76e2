// Texts and symbol strings: placed straight, turned, stretched or along a line; moved, deleted, given another code.
// What is written stands in ToolState::lettering.
#pragma once

class ToolIo;

namespace TextHant {

void PlaceTexts(ToolIo& io, int code);               // "Normalt"
void Extended(ToolIo& io, int code, bool symbols);   // "Utökad"
void ChangeCode(ToolIo& io, int code, bool symbols); // "Byt ut"
void MoveByWord(ToolIo& io, int code);               // "Flytta text med kod": as the register knows them
void NumberContours(ToolIo& io, int code);           // "Kurvbesiffring"

// "Ändra": what the user has written takes the place of the current text, in a new code too. False: it can't, and all
// is as it was.
bool ChangeText(int code, bool symbols);
void NameText(); // the same for its name in the register alone

} // namespace TextHant
