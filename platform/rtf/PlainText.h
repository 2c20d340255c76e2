// The plain characters of an RTF text, byte for byte in its own code page (1252 in the registers).
#pragma once

#include <QByteArray>

enum class RtfStatus : int {
    Ok = 0,
    StackUnderflow = 1, // a group closes that was never opened
    UnmatchedBrace = 3, // a group is still open at the end
    InvalidHex = 4,     // after \' comes something else than two hexadecimal digits
    EndOfText = 7       // the text ends within a control word
};

bool isRtf(QByteArrayView text); // begins with "{\rtf1"

// \par becomes a line feed, \tab a tab; tables, headers and unknown \* groups are left out. `plain` only changes on Ok.
RtfStatus RtfToText(QByteArrayView rtf, QByteArray& plain);
// The same for texts that may be RTF or plain. One forgotten closing brace is forgiven; what cannot be read stays as it
// is.
QByteArray plainTextOf(QByteArrayView text);
