// The support library's reduction of RTF to plain bytes: strict, with a result code, and without Unicode (\uN is passed
// over, what follows it stays). Texts for people go through Rtf::toPlainText.
#pragma once

#include <QByteArray>

struct StrippedRtf {
    enum Code {
        Good = 0,
        NeverOpened = 1, // a group closed that was never opened
        TooDeep = 2,     // no room for another open group
        StillOpen = 3,   // a group still open at the end
        BadHex = 4,
        EndsInControl = 7, // the text ends right after "\" or after the "-" of a parameter
    };
    int code = Good;
    QByteArray text; // up to the error when there was one
};

StrippedRtf stripRtf(QByteArrayView rtf);
// The plain text in `plain` only when the result is 0.
int RtfToText(QByteArrayView rtf, QByteArray& plain);
