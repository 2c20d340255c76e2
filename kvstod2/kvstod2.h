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

// ---- messages ------------------------------------------------------------------------------------------------------

// The library has no window: what it has to say to the user goes to the host. Without a handler it goes to the log.
enum KvMessageKind { KvInformation = 0, KvWarning = 1, KvError = 2 };
typedef void (*KvMessageHandler)(void* owner, int kind, const char* caption, const char* text);
KVSTOD2_API void kvSetMessageHandler(KvMessageHandler handler);

// A line in the library's log. Returns 0; the number is not read.
KVSTOD2_API int DBGMessage(int number, const char* text);

// ---- engine and paths: register status codes, 0 success
// ---------------------------------------------------------------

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

// ---- one stand -----------------------------------------------------------------------------------------------------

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

// ---- a whole property ----------------------------------------------------------------------------------------------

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

// ---- renumbering: by NUMMER.btr of the property's folder
// ---------------------------------------------------------------

// Each writes the register with its new keys into the empty one beside it (AVD.TMP, HIS.TMP, TLG.TMP) and returns the
// number of rows written; one that cannot be written ends the run there. Negative: nothing could be read or written.
KVSTOD2_API int OmnumreringAvd(void* owner);
KVSTOD2_API int OmnumreringHis(void* owner); // 0 without a history register
KVSTOD2_API int OmnumreringTlg(void* owner);

#ifdef __cplusplus
}
#endif
