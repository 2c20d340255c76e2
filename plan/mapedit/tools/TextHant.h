// Texts and symbol strings: placed straight, turned, stretched or along a line; moved, deleted, given another code.
// What is written stands in ToolState::lettering.
#pragma once

class ToolIo;

namespace TextHant {

void PlaceTexts(ToolIo& io, int code);               // "Normalt"
void Extended(ToolIo& io, int code, bool symbols);   // "Utökad"
void ChangeCode(ToolIo& io, int code, bool symbols); // "Byt ut"
void NumberContours(ToolIo& io, int code);           // "Kurvbesiffring"

} // namespace TextHant
