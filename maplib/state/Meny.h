// The map library's command words, the keys and menus that give them, and the thin layer through which every part of it
// speaks: errors, questions, status, and whether the user wants to stop. Tools speak through a ToolIo. Words begin with
// "#".
#pragma once

#include "maplib/Codes.h"

#include <QByteArrayView>
#include <QString>
#include <QStringList>
#include <array>
#include <functional>
#include <optional>

namespace Meny {

// --- speaking ---
void ShowStatus(const QString& text); // "" takes it away
// A window that shows the status texts in place of the host; none at start.
void setStatusReceiver(std::function<void(const QString&)> receiver);
void ShowError(const QString& text);
bool AskYesNo(const QString& question); // a "?" is added; unattended runs answer no

// What the user entered; nothing after "Avbryt". A number that is none or lies outside min..max is refused with a
// message and gives `value` back.
std::optional<QString> AskText(const QString& prompt, const QString& text);
std::optional<double> AskReal(const QString& prompt, double value, double min, double max);
std::optional<int> AskInteger(const QString& prompt, int value, int min, int max);

// Says so when the current sheet is closed for new objects of the code (see DefFiler::ApplySheetLocks).
bool IsCodeBlocked(ObjectType type, int code);

// Asked when the user presses Escape in a long loop; "Avbryt" at start.
void SetAbortQuestion(const QString& question);
// Asks the question when Escape was pressed; true from when the user has said yes until ClearAbort(). Cheap.
bool AbortRequested();
void ClearAbort();

// "FAST12 - 0101 Norra  AKTIV" to the map window; nobody listens at start.
void ShowKartCaption();
void setCaptionReceiver(std::function<void(const QString&)> receiver);
void SetSheetName(const QString& name); // the current sheet's title

// --- words ---
struct MenuEntry {
    QString word;    // up to 20 characters
    QString caption; // up to 30; empty: not shown
    friend bool operator==(const MenuEntry&, const MenuEntry&) = default;
};
using Menu = std::array<MenuEntry, 7>;

struct Words {
    std::array<QString, 26> letters;   // 'A'..'Z'
    std::array<QString, 12> functions; // F1..F12
    std::array<QString, 31> numbered;  // commands 0..30
    std::array<QString, 16> tablet;    // tablet buttons 200..215
    std::array<Menu, 6> menus;         // "#MENY0".."#MENY5"
};
const Words& MenuTables();

void InitCommandWords(); // the built-in ones
void InitMenus();
void SetMenuEntry(int menu, int index, const QString& word, const QString& caption); // both from 0

// The word of a key: 65..90 letters, 1..12 function keys, 200..215 tablet buttons. Empty when there is none.
QString WordOfKey(int key);

// From RIVDEF.DAT: the key table (sixteen fields of 21 bytes), then the menu lines, over the built-in contents.
void SetKeyTable(QByteArrayView block);
void SetMenuLines(const QStringList& lines);
void ConvertKeyScanCodes(); // key-table entries that are PC scan codes become letters

} // namespace Meny
