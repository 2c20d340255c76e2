// An exchange format: a pair of files in formats/ and a row in FormatTable.cpp. A writer gets whole objects, so that no
// format announces parts that never come; a reader hands on what it finds and knows nothing of the map.
#pragma once

#include "rivycmd/cmd/Fields.h"
#include "rivycmd/exchange/ExchangeObject.h"

#include <functional>
#include <memory>

struct ExportJob; // export/ExportJob.h
struct ImportJob; // import/ImportJob.h
struct TProjektion;

class MapWriter {
public:
    virtual ~MapWriter() = default; // without finish(): there is no file
    virtual void write(const ExchangeObject& object) = 0;
    virtual void finish() = 0;
    // An error line for objects that the format has no room for; all others are in the file.
    virtual QString leftOut() const { return {}; }
};

// The measuring pass and the storing pass of an import.
class ImportSink {
public:
    virtual ~ImportSink() = default;
    // The file's own projection; none: it has one that we do not know. Before the first object.
    virtual void projection(const std::optional<TProjektion>& found) = 0;
    virtual bool named(ObjectType type, const QString& name) const = 0; // the code table has exactly this name
    virtual void take(ExchangeObject object) = 0;
    virtual void note(const QString& line) = 0; // for the report; "OBS!!" begins a warning
    // The fields of the records to come. Throws when the settings name one that is not there. `where`: "MIF filen".
    // `allDiffer`: whether no value of a field, from 0, comes twice.
    virtual void fieldNames(const QStringList& names, const QString& where,
                            const std::function<bool(int field)>& allDiffer) = 0;
    // The same for a table whose fields have a length; false: the ones after it need not be told.
    virtual bool checkField(int index, const QString& name, int length) = 0;
};

// What "F_PARA: 2 'J'" sets; read, written and shown from one place.
template <class Job> struct FormatParameter {
    int number;
    void (*fields)(Fields& fields, Job& job);
};

struct MapFormat {
    QString word = {}; // of settings files: "SHAPE"
    // For people; exports and imports may call one format differently. Empty: it is none of theirs.
    QString caption = {}, importCaption = {};
    QStringList endings = {}; // of the files of a set, the main one first: {".shp", ".dbf", ".shx"}
    QStringList (*endingsOf)(const ExportJob& job) = nullptr; // where they depend on the job
    QStringList extensions(const ExportJob& job) const { return endingsOf ? endingsOf(job) : endings; }
    // `paths` as `extensions`; those that the job does not need are empty. Null: is only read.
    std::unique_ptr<MapWriter> (*writer)(const QStringList& paths, const ExportJob& job) = nullptr;
    std::vector<FormatParameter<ExportJob>> exportParameters = {};
    void (*read)(const QString& path, const ImportJob& job, ImportSink& sink) = nullptr; // null: is only written
    std::vector<FormatParameter<ImportJob>> importParameters = {};
    bool openEnd = false;      // nothing in a file tells that it is whole
    bool oneKind = false;      // a file holds points, lines or areas, not several of them
    bool wholeLines = false;   // a line that goes out in pieces, by its gaps, cannot have a record
    bool tellsChanges = false; // a file itself says what became of each object since the last one
    // Its texts are placed by their lower left corner alone; null: as the map places them.
    bool (*lowerLeft)(const ExportJob& job) = nullptr;
    QString (*styles)(const ExportJob& job) = nullptr; // spec of the "Sm" file that tells how objects look there

    // ---- for the editor of settings files ----
    void (*fresh)(ExportJob& job) = nullptr; // sets what a new file begins with, where a run takes something else
    // Lines that the format takes over as they stand, and ticks that propose some: "J" or "N" each.
    struct Proposal {
        const char* name;
        QString caption;
        QStringList lines;
    };
    struct Lines {
        QString caption;
        QStringList& (*of)(ExportJob& job);
        QString proposalCaption = {}, heading = {}; // "Columns %1": how many follow
        std::vector<Proposal> proposals = {};
        QString& (*proposed)(ExportJob& job) = nullptr;
    };
    std::optional<Lines> lines = {};
};

const std::vector<MapFormat>& mapFormats();   // never empty; the first one is the default
const MapFormat* mapFormat(QStringView word); // null: there is none

namespace FormatFields {
// Values of F_PARA, which are written in quotes: "F_PARA: 1 'J'".
bool text(Fields& f, QString& value, const Fields::Name& name);
bool yesNo(Fields& f, bool& value, const Fields::Name& name);
// The place of one of the words: "F_PARA: 2 '1'".
bool oneOf(Fields& f, int& value, const QStringList& words, const Fields::Name& name);
bool oneOf(Fields& f, bool& value, const QStringList& words, const Fields::Name& name); // true is the second
bool integer(Fields& f, int& value, int min, int max, const Fields::Name& name);
// A text of several lines, each a parameter: the first has a number of its own, all others share one. An editor has a
// field of its own for it (MapFormat::Lines).
void firstLine(Fields& f, QStringList& lines);
void furtherLines(Fields& f, QStringList& lines, int number);
template <class Job> const FormatParameter<Job>* find(const std::vector<FormatParameter<Job>>& all, int number) {
    for (const auto& parameter : all)
        if (parameter.number == number)
            return &parameter;
    return nullptr;
}
} // namespace FormatFields
