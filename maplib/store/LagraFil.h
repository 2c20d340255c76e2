// The map file of one sheet (*.KAR): every object with its code and attribute records. `kardump` writes it as text.
// Which file it is, SheetFile.h knows.
#pragma once

#include "platform/base/Files.h"

#include <QString>

class MapStore;
struct MapContents;

namespace LagraFil {

enum class LoadResult { Loaded, Missing, Failed };
// Adds the file's objects to the store, which the caller has emptied. A missing file is an empty sheet. After a
// failure, which is reported with the file's name (or told in `error`), the store is as it was and SaveMap refuses to
// replace the file.
LoadResult LoadMap(QString* error = nullptr);
// Writes the map when it has changed; an empty map leaves no file. False, reported, when it could not be stored: the
// old file is untouched then and the map still counts as changed. What others have written meanwhile is never replaced.
// Sheets that were loaded together are written into one file only when `together` says that this is meant.
bool SaveMap(bool together = false);

// Bodies in files of other kinds. ReadKar changes nothing unless the whole body can be read; `error` then says why not.
bool ReadKar(ByteReader& file, QString& error);
void WriteKar(ByteWriter& file, bool wide);
// Objects that were read already, into the active set.
void Store(MapContents&& contents);

// The map as the text of KarText.h, its objects in the store's order. A text that can't be read changes nothing.
bool ReadText(const QString& text, QString& error);
QString WriteText();

// Lines of the transfer code go with the user from one sheet or map to the next. No map file holds them.
int TransferCode(); // -1: the symbology names none
void SaveTransferLines();
void LoadTransferLines(); // those that lie inside the sheet

} // namespace LagraFil
