// Text: QString in memory, code page 1252 (850 only where a format says so) in registers and files.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <map>

namespace Text {

enum class CodePage { Ansi1252, Oem850 };

// All 256 bytes have a character: the five bytes that 1252 leaves open become U+0081, U+008D, ... and come back.
QString decode(QByteArrayView bytes, CodePage page = CodePage::Ansi1252);
// The text of a fixed field: it ends at the first zero, or fills the field.
QString decodeField(QByteArrayView field, CodePage page = CodePage::Ansi1252);
// What the page lacks becomes its best likeness (curly quotes in 850 become straight ones), else `replacement`.
QByteArray encode(QStringView text, CodePage page = CodePage::Ansi1252, char replacement = '?');
// One byte of one page to the other with the system's best-fit choices.
char ansiToOem(char c);

// Swedish rules whatever the machine's locale.
QString upper(QStringView text);
QString lower(QStringView text);
int compare(QStringView a, QStringView b);   // sorts å, ä, ö last, ignores case
bool sameText(QStringView a, QStringView b); // equal but for case
bool startsWithText(QStringView text, QStringView start);
bool endsWithText(QStringView text, QStringView end);

// "a,b c,"d, e"": items between commas or blanks, quoted with " where they hold one (a quote inside is doubled).
QStringList splitCommaText(QStringView text);
QString joinCommaText(const QStringList& items);
// Plain splitting at a separator: "a;;b" has three parts, "" has none.
QStringList split(QStringView text, QChar separator = u';');
// "a=1;b=2" as a map. An item without exactly one pair separator is left out; blanks are kept; keys are lower-cased
// unless `keepCase`.
std::map<QString, QString> splitKeyValues(QStringView text, QChar itemSeparator, QChar pairSeparator,
                                          bool keepCase = false);
// The lines of a text with any line end; a last line end does not begin another line.
QStringList splitLines(QStringView text);

// The text without trailing blanks, filled with leading blanks to `width`; a longer one is left as it is.
QString rightAdjust(int width, QStringView text);
QString digitsOf(QStringView text); // "070-12 34" gives "0701234"
// Enclosed in `mark`, with a backslash before each one inside; and back (a text that is not enclosed stays).
QString quote(QStringView text, QChar mark = u'"');
QString unquote(QStringView text, QChar mark = u'"');
// "*" stands for any run of characters, "?" for one.
bool wildcardMatch(QStringView pattern, QStringView text, Qt::CaseSensitivity sensitivity = Qt::CaseSensitive);

// Text files: read with any line end, written with CR LF in the code page, beside the old file and renamed over it.
struct Lines {
    bool ok = false;
    QString error; // the system's words when not ok
    QStringList lines;
};
Lines readLines(const QString& path, CodePage page = CodePage::Ansi1252);
bool writeLines(const QString& path, const QStringList& lines, CodePage page = CodePage::Ansi1252,
                QString* error = nullptr);

} // namespace Text
