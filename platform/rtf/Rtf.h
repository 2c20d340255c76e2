// Rich text: notes and property texts are kept as RTF in registers and files, edited in a QTextDocument and shown
// as plain text or HTML. RTF travels as QString, as the registers give it; a file's bytes go through Text::decode.
//
// Read: fonts, sizes, bold, italic, underline, colours, alignment, indents, bullets, text in the code page of its font
// and as \uN. Pictures and embedded objects are left out, nothing outside the text is ever loaded.
#pragma once

#include <QString>
#include <optional>
#include <vector>

class QTextDocument;

struct RichStyle {
    QString font;
    double size = 0; // points; 0: the reader's own
    bool bold = false, italic = false, underline = false, strike = false;
    int script = 0;                           // 1 raised, -1 lowered
    std::optional<quint32> color, background; // 0xRRGGBB
    bool operator==(const RichStyle&) const = default;
};

struct RichRun {
    QString text; // "\t" and, for a line break within the paragraph, U+2028
    RichStyle style;
};

struct RichParagraph {
    enum class Align { Left, Right, Center, Justify };
    Align align = Align::Left;
    double left = 0, right = 0, first = 0; // indents in points; `first` counts from `left`
    double before = 0, after = 0;          // space in points
    bool bullet = false;
    std::vector<RichRun> runs;
};

using RichText = std::vector<RichParagraph>;

namespace Rtf {

bool isRtf(QStringView text); // begins with "{\rtf"

// `whole` tells whether the text was sound; what could be read of a damaged one is returned all the same.
RichText read(const QString& rtf, bool* whole = nullptr);
QString write(const RichText& text);

// A text that is not RTF counts as plain text in these three.
QString toPlainText(const QString& text);
QString toHtml(const QString& text);
void load(const QString& text, QTextDocument& document); // replaces what the document holds

QString fromDocument(const QTextDocument& document);

} // namespace Rtf
