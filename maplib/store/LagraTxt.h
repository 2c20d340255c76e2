// Texts (codes 0..199) and symbol strings (0..99) of the map store, and the letter widths of the ten text fonts.
// Callers exchange one text at a time through a buffer: walking loads the current group and placement into it, the
// store operations write it back. Code that only reads uses mapStore().texts(code) and symbols(code).
#pragma once

#include "maplib/store/MapStore.h"

#include <QStringList>

struct TextBuffer {
    int code = 0;
    bool symbols = false;    // the operations act on symbol strings
    bool newGroup = true;    // NewText starts a group; otherwise the current group gets one more placement
    QString groupText;       // register text, up to 60 characters
    TextPlacement placement; // text up to 999 characters
    // Worked out by the text drawing:
    double letterSpacing = 0, cosine = 1, sine = 0;
    // With attribute mode 2 the group's 64 bytes; a first byte 0 means none.
    std::array<char, TAttriRec::dataSize> attributes{};
};

// Width tables: entry 0 is the reference, the others the letter widths in its unit, by the character's code in the
// loaded letter order (code page 1252 unless MapState::oemTexts).
struct LetterStyleWidths {
    QString faceName;
    std::array<qint16, 256> widths{};
};
struct LetterWidths {
    bool loaded = false;
    std::array<std::array<LetterStyleWidths, 4>, 10> fonts; // by font number and style: plain, 1, 2, both
    std::array<QString, 10> fontNames{QStringLiteral("Arial")};
};

namespace LagraTxt {

TextBuffer& Buffer(); // the session's, or the thread's own within an OwnTextScope
constexpr int maxGroupText = 60, maxText = 999;

struct TextModes {
    double heightFactor = 1; // of the letter font
    int attributeMode = 0;   // 2: every group carries 64 bytes (place names); kept in the map file
};
TextModes& Modes();
// Of the bytes 128..159 for the plot output.
const std::array<char16_t, 32>& SpecialCharacters();

// ---- buffer ----
QString GetPlacementText();
void SetPlacementText(const QString& text); // an own style stays
QString GetGroupText();
void SetGroupText(const QString& text);
void LoadPlacement(); // the current group and placement into the buffer

// ---- walking; false at the end, and nothing changes ----
bool FirstGroup();
bool NextGroup();
bool ResumeAfterDeletedGroup();
bool FirstPlacement();
bool NextPlacement();
bool ResumeAfterDeletedPlacement();
void SetCurrentGroup(Ref<TextGroup> group);
Ref<TextGroup> CurrentGroupRef();
const TextGroup* CurrentGroup();
const TextPlacement* CurrentPlacement();
int CountPlacements();

// ---- changing ----
void NewText();
void StorePlacementValues();
void ReplaceText(bool all);
void ReplaceGroupText();
void DeletePlacement();                   // and its group with the last one; kept for undo
bool RestoreUndoText(int code, int type); // type 3 texts, 4 symbols
void MoveGroupToCode(int code);
void LeaveGroup(); // the current placement becomes a group of its own, under the buffer's register text

void StartBendLine(Node first);
void AddBendNode(Node node);

// ---- finding ----
void SetCycling(bool on);
bool FindTextAt(Node at); // loads it into the buffer
Node LastHitPoint();
void FindGroupByText(const QString& text);

// BOKSTBR2.TAB or BOKSTBRE.TAB from the first folder when given, else from the other.
bool LoadLetterWidths(const QString& folder, const QString& firstFolder);
const LetterWidths& Widths();

} // namespace LagraTxt

// This thread has a text buffer of its own until the scope ends, which begins as a copy of the one before.
class OwnTextScope {
public:
    OwnTextScope();
    ~OwnTextScope();
    OwnTextScope(const OwnTextScope&) = delete;
    OwnTextScope& operator=(const OwnTextScope&) = delete;

private:
    TextBuffer text_;
    TextBuffer* before_;
};

// The text operations act on symbol strings (or texts) until the scope ends.
class SymbolModeScope {
public:
    explicit SymbolModeScope(bool symbols) : before_(LagraTxt::Buffer().symbols) {
        LagraTxt::Buffer().symbols = symbols;
    }
    ~SymbolModeScope() { LagraTxt::Buffer().symbols = before_; }
    SymbolModeScope(const SymbolModeScope&) = delete;
    SymbolModeScope& operator=(const SymbolModeScope&) = delete;

private:
    bool before_;
};
