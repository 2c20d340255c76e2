// The support library: engine and paths, code registers, and the stand calculation behind a C interface.
//
// Texts are UTF-8. Records are the raw bytes of their registers: a stand is 2008 bytes (common/records/Avd.h), a
// property 2006 (common/records/Fast.h); the caller owns them and no pointer is kept. `owner` is the calling window and
// is handed on to the message handler. No exception leaves the library: what fails is logged and answered with the
// function's failure value. One thread. Works without a display and without an application object.
//
// The log lies beside the host program under its name with the extension .log, or where the key "log" in section
// "development" of its .ini says.
#pragma once

#include <stdint.h>

#if defined(_WIN32)
#ifdef KVSTOD2_BUILD
#define KVSTOD2_API __declspec(dllexport)
#else
#define KVSTOD2_API __declspec(dllimport)
#endif
#else
#define KVSTOD2_API __attribute__((visibility("default")))
#endif

#ifdef __cplusplus
extern "C" {
#endif

// ---- messages -----------------------------------------------------------------------------------------------------

// The library has no window: what it has to say to the user goes to the host. Without a handler it goes to the log.
enum KvMessageKind { KvInformation = 0, KvWarning = 1, KvError = 2 };
typedef void (*KvMessageHandler)(void* owner, int kind, const char* caption, const char* text);
KVSTOD2_API void kvSetMessageHandler(KvMessageHandler handler);

// Called when long work begins, and then some ten times a second or more. Not 0: stop. `text` is null when the work has
// ended. Without a handler long work runs to its end.
typedef int (*KvProgressHandler)(const char* text, int done, int total);
KVSTOD2_API void kvSetProgressHandler(KvProgressHandler handler);

// A line in the library's log. Returns 0; the number is not read.
KVSTOD2_API int DBGMessage(int number, const char* text);

// ---- engine and paths: register status codes, 0 success -----------------------------------------------------------

KVSTOD2_API int BtrvStart(int mode);
KVSTOD2_API int BtrvStopp(void);
// Makes a property the library's own: code registers are read anew (the property's copies where its helpreg.ini names
// them) and the plan dictionary's aliases point at the property's registers. `standFile` is a name such as AV22024.btr.
KVSTOD2_API int SetPaths(const char* programFolder, const char* projectFolder, const char* property,
                         const char* standFile);
// Both work on a dictionary of the program folder: helpreg when `dictionary` contains that word in any case, else plan.
KVSTOD2_API int UppdateDDF(void* owner, const char* dictionary, const char* alias, const char* path);
// An empty register in place of an old one; its alias then points at it. A failure is also shown.
KVSTOD2_API int CreateBtrvFile(void* owner, const char* dictionary, const char* definition, const char* path);
// The property that the report printer and the analysis viewer open: kept in the user's settings.
KVSTOD2_API int SetDefaultFastighet(const char* programFolder, const char* projectFolder, const char* property,
                                    const char* year);
// Writes PLAINTXT.btr beside the folder's FRITEXT.btr: the same texts without RTF markup. Returns the number of texts,
// or a negative status.
KVSTOD2_API int CloneFritext(const char* planFolder);

// ---- code registers: 0 site indexes, 1 measures, 2 species, 3 descriptions, 4 counties, 5 land uses, 6 assortments,
// 7 resources, 8 biotopes --------------------------------------------------------------------------------------------

// Reads a register anew, all of them for -1. Returns how many could be read.
KVSTOD2_API int hrReload(int number);
// 1 when done; 0 without effect for another number or an empty path.
KVSTOD2_API int hrSetPath(int number, const char* path);
// Null for another number. The text is good until the path changes.
KVSTOD2_API const char* hrQueryPath(int number);
KVSTOD2_API const char* hrQueryAlias(int number);    // BONITET, KVCUT, ...
KVSTOD2_API const char* hrQueryFilename(int number); // without folder and extension

// ---- one stand ----------------------------------------------------------------------------------------------------

// The property that all calculations work with until the next call. Returns 0.
KVSTOD2_API int SetFastBuf(void* owner, const void* property);
// Writes what follows from a stand's entered figures into its record. Returns 0, -1 after a failure.
KVSTOD2_API int SetDataBuf(void* owner, void* stand);
// The plausibility check: every finding in a message of its own, or in FELLOG.btr with the property's FELLOG. Returns
// the number of findings.
KVSTOD2_API int KollAvd(const void* stand, void* owner);
// Mean diameter in mm of a species group (SUMMA in the species register) by age and site index; 0 for the age 0 or a
// text that begins with a blank.
KVSTOD2_API double FixaDiam(void* owner, double age, const char* h100, double idealYield, int speciesGroup);
// Brings a stand forward in place. Mode 1 also moves measures that are timed by period; years always come nearer.
KVSTOD2_API int CalcFramSkriv(void* owner, void* stand, int years, int mode);
// The economic map's sheet ("5F 9a") of a point in RT 90, in metres; empty outside the country. Returns the length.
KVSTOD2_API int Ekoblad(int easting, int northing, char* text, int capacity);

// ---- a whole property ---------------------------------------------------------------------------------------------

enum KvCalculateFlags {
    KvPrepareAndCheck = 1, // writes the derived values into the record first, and collects findings
    KvFiltered = 2,        // only a part of the property is calculated
    KvNewStand = 4         // the stand is no layer or part of the one before
};
KVSTOD2_API int CalculateStart(void* owner, const void* property, int reserved);
// Stands come in reverse key order.
KVSTOD2_API int CalculateAvd(void* owner, void* stand, int flags);
// The same for a host that cannot be sure of its record: one of another length is refused with 22.
KVSTOD2_API int CalculateAvdEx(void* owner, void* stand, int length, int flags);
// Symbols of the measure legend (ATGARD.LEG) by this factor. The map colours every stand with a measure, so the legend
// names all measures, whatever the periods.
KVSTOD2_API int MapAtgardsLegend(double scale, int firstPeriod, int lastPeriod);
// Writes results, legends and messages; puts totals and CALCOK into the property record.
KVSTOD2_API int CalculateStop(void* owner, void* property, int reserved);

// ---- renumbering: by NUMMER.btr of the property's folder ----------------------------------------------------------

// Each writes the register with its new keys into the empty one beside it (AVD.TMP, HIS.TMP, TLG.TMP) and returns the
// number of rows written; one that cannot be written ends the run there. Negative: nothing could be read or written.
KVSTOD2_API int OmnumreringAvd(void* owner);
KVSTOD2_API int OmnumreringHis(void* owner); // 0 without a history register
KVSTOD2_API int OmnumreringTlg(void* owner);

// ---- rich text: RTF and HTML are documents, bytes in code page 1252 as the registers hold them --------------------

// Returns the length of the RTF, 0 without a text or after a failure. `out` is filled up to `capacity`: a shorter text
// is followed by zeros, one that is as long has no end mark, and one that is longer is cut. Ask again with a larger
// buffer.
KVSTOD2_API int RTFFromHTML(const char* html, char* out, unsigned capacity);
// The plain text of an RTF text, cut to *length - 1 bytes and ended with a zero; *length becomes its whole length.
// Returns 0, or why the text is no sound RTF (platform/rtf/StripRtf.h); `out` is untouched then.
KVSTOD2_API int StripRTF(const char* rtf, char* out, unsigned* length);
// Plain ASCII with references for all other letters. Returns the whole length; `out` gets it cut to capacity - 1.
KVSTOD2_API int HTMLFromRTF(const char* rtf, char* out, int capacity);

// ---- pcSKOG: the open plan into the Paradox tables of a program beside ours ---------------------------------------
//
// Where pcSKOG keeps its tables is asked once a process: the user's settings, key SOFTWARE\pcskog\plancenter, values
// PlanDataDB, SysDataDB and MapDataDB. What a run could not do stands in pcskog-export-errors.txt in the program
// folder.
//
// The two lists are texts of quoted items between commas (a quote inside has a backslash before it). *length is the
// buffer's size and becomes the size needed, end mark included; a buffer that is too small gets nothing, and the answer
// is null. Ask with a null buffer first. An empty list has length 0.

KVSTOD2_API int pcSkogIsRunning(void);                                      // 1 while its planning program runs
KVSTOD2_API char* pcSkogQueryProjects(char* buffer, unsigned* length);      // names of its properties, sorted
KVSTOD2_API char* pcSkogQueryParadoxTables(char* buffer, unsigned* length); // full paths of the tables a run writes
// Adds the property of SetPaths() and SetFastBuf() with its stands, all or nothing; settings are those of the template,
// a property in pcSKOG. Returns the folder for its map, good until the next call, or null.
KVSTOD2_API const char* pcSkogExport(const char* templateProperty);
// Both go on with the property of the last pcSkogExport(), when its map lies in the map folder: they put pcSKOG's map
// viewer beside it, and give areas and stands the same numbers (1 when done).
KVSTOD2_API void pcSkogCopySkogviewFilesToDir(void);
KVSTOD2_API int pcSkogIdefix(void);
KVSTOD2_API int pcSkogCopyFilesToDir(const char* files, const char* folder); // between ";"; 1 when all were copied
// Codes and names of counties, municipalities and parishes into an ini file. 1 when there were any.
KVSTOD2_API int pcDumpLKF(const char* file);
// Sorts a Paradox table and writes it, its memos and its index anew. The old one becomes Backup.Db beside it; rows with
// a key that is taken go to KEYVIOL.DB. Returns 1, or 0 with the table as it was and the reason in the log.
KVSTOD2_API int pcSkogRebuildTable(const char* table);

// ---- portable devices: phones, and folders that the user's settings name as devices -------------------------------
//
// A device is opened under a handle; its folders and files have ids, "DEVICE" is the device itself. Buffers for an id
// hold 261 bytes. A missing argument, an unknown handle or id and whatever fails give 0; nothing is shown. Names are
// found in any case. The device and its storages are never deleted.

// Both lists go between ";", in the same order. Returns the length of the longer; they are copied when it is below
// `capacity`.
KVSTOD2_API int mtpDevices(unsigned capacity, char* names, char* ids);
// Also looks for the map program's folder (named Ritvy or pdx, with kartor.lst in it); MTP.INI remembers where it was.
KVSTOD2_API int mtpOpen(const char* device);
KVSTOD2_API int mtpClose(int handle);
KVSTOD2_API int mtpRitvy(int handle, char* id); // the map program's folder; -1, or 0 when there is none
// Directly below a folder; -1 and an empty id when there is none of that name.
KVSTOD2_API int mtpFolder(int handle, const char* parent, const char* name, char* id);
KVSTOD2_API int mtpFile(int handle, const char* parent, const char* name, char* id); // file or folder
// These four return 0xFFFF when done. A file that is there is replaced when the new one is whole, not before.
KVSTOD2_API int mtpCreateFolder(int handle, const char* parent, const char* name);
KVSTOD2_API int mtpCopyFileToDevice(int handle, const char* localFile, const char* parent, const char* name);
KVSTOD2_API int mtpCopyFileFromDevice(int handle, const char* folder, const char* name, const char* localFile);
KVSTOD2_API int mtpCopyFileFromDevice1(int handle, const char* file, const char* localFile);

typedef struct MtpFileEntry { // 1092 bytes; times are Windows file times, low half first; texts end with a zero
    uint32_t attributes;      // 0x10 folder, 0x40 storage, 0x80 file
    uint32_t created[2], accessed[2], written[2], sizeHigh, sizeLow;
    uint16_t name[260], id[268]; // UTF-16
} MtpFileEntry;
// Folders, storages, and the files that fit a mask such as "*.kar". Returns their number; they are copied when it is at
// most `capacity`.
KVSTOD2_API int mtpFiles(int handle, const char* folder, const char* mask, MtpFileEntry* entries, unsigned capacity);
// Names between ";". Returns the length of it all; `out` gets what it holds.
KVSTOD2_API int mtpSubfolders(int handle, const char* folder, char* out, int capacity);
KVSTOD2_API int mtpDeleteFolder(int handle, const char* folder); // with all in it; 1 when done
KVSTOD2_API int mtpDeleteFile(int handle, const char* file);     // 1 when done

#ifdef __cplusplus
}
#endif
