// What becomes of the objects that a reader finds: a code, the map's own projection and grid, its rectangle, and a
// place in the store. Without storing it only measures.
#pragma once

#include "maplib/geom/Projection.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"
#include "rivycmd/exchange/import/CodeTable.h"

class ImpoHant : public ImportSink {
public:
    ImpoHant(ImportJob& job, CodeTable& table) : job_(job), table_(table) {}

    // ---- the run ----
    // Where objects may lie, edges included; the extent of everything when a map is being created.
    void setRectangle(const RivData::WorldRect& rectangle);
    const RivData::WorldRect& rectangle() const { return rectangle_; }
    void setStoring(bool store);
    void adoptProjection() { adopt_ = true; } // the first file's becomes the map's
    std::function<void(const QString& line)> say;
    std::function<void(const QString& error)> fail;
    std::function<bool()> goOn; // asked for every object; false: the user has stopped the run

    struct Measures {
        RivData::WorldRect extent{1e300, 1e300, -1e300, -1e300};
        qint64 coordinates = 0, outside = 0;
        bool empty() const { return extent.west > extent.east; }
    };
    const Measures& file() const { return file_; }
    const Measures& all() const { return all_; }
    bool missedCode() const { return missingCode_; } // a record of the file has none where it should
    qint64 stored() const { return stored_; }        // objects, since the run began
    bool metNone() const { return !met_; }           // of the kinds that the input run reads
    void beginInputs();                              // of one input run: counts, new details
    void beginFile(const QString& stem);             // its name without extension, which may be the code's name
    void endFile();                                  // its projection counts no longer
    void endInputs();                                // joins the pieces of lines, and the map gets all that was read

    // ---- the reader ----
    void projection(const std::optional<TProjektion>& found) override;
    bool named(ObjectType type, const QString& name) const override { return table_.named(type, name); }
    void take(ExchangeObject object) override;
    void note(const QString& line) override { say(line); }
    void fieldNames(const QStringList& names, const QString& where,
                    const std::function<bool(int field)>& allDiffer) override;
    bool checkField(int index, const QString& name, int length) override;

private:
    void knowOwnAreas(const QStringList& names);
    bool isElsewhere(Node middle) const; // the map has the stand of the object's record, but not there
    // What an object's record says of it. Empty texts: nothing.
    struct Values {
        QString name, second, code, text, group, placement, direction, height, spacing;
        std::optional<PointD> at;
        bool hasText = false;
    };
    Values recordOf(const ExchangeObject& object);
    Values ownRecord(const QStringList& fields) const;
    Values convertedRecord(const QStringList& fields);
    const CodeTable::Entry* choose(const ExchangeObject& object, const Values& values);
    const CodeTable::Entry* byName(ObjectType type, const QString& name);
    const CodeTable::Entry* byCode(ObjectType type, const QString& code);

    PointD onGrid(PointD place) const;              // of the map
    bool measure(const ExchangeObject::Part& part); // true: all of it lies inside
    bool inside(PointD place) const;
    void storeLine(const ExchangeObject& object, const CodeTable::Entry& entry);
    void storePiece(const ExchangeObject& object, const CodeTable::Entry& entry, const ExchangeObject::Part& piece);
    void storeStrip(const ExchangeObject::Strip& strip, int code, const Nodes& middle);
    void storeArea(const ExchangeObject& object, const CodeTable::Entry& entry, const Values& values);
    void storePoint(const ExchangeObject& object, const CodeTable::Entry& entry, const Values& values);
    void storeText(const ExchangeObject& object, const CodeTable::Entry& entry, const Values& values, Node at,
                   std::optional<Node> towards);
    Nodes nodesOf(const ExchangeObject::Part& part) const;
    AttributeRecords recordsAt(Node anchor) const; // of the object that is being stored
    QString textFromFile(QString text) const;

    ImportJob& job_;
    CodeTable& table_;
    CodeTable::Entry direct_;               // of an object that brings its code
    RivData::WorldRect rectangle_, limits_; // limits_: what rounds onto the rectangle's edge lies on it
    Measures file_, all_;
    std::optional<RivMath::ProjectionPair> convert_;
    std::optional<MapEdit> edit_;     // between beginInputs() and endInputs()
    std::optional<TAttriRec> record_; // of the object that is being stored
    QString stem_;
    std::map<int, std::vector<Nodes>> gaps_; // by line code, until the lines that they join have been read
    std::array<int, 6> fieldNumbers_{1};     // from 1; 0: none
    qint64 stored_ = 0;
    int elsewhere_ = 0;        // areas that came without their stand's number
    QSet<QByteArray> brought_; // stands of this run: each may have parts in several files
    int transferCode_ = -1;    // of lines that no map file keeps
    bool store_ = false, adopt_ = false, codeFieldValid_ = true, missingCode_ = false, toldOfTransfer_ = false,
         met_ = false, countsRows_ = false, countsStands_ = false, allInside_ = true; // of the object
};
