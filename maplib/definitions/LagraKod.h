// What the 64 attribute bytes of a map object mean. A map's settings name an attribute-definition file, which says for
// object codes which fields lie where in the bytes, which of them make the key, and how a label shows them. In the
// forest map an area's 64 bytes are its stand's key.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"
#include "maplib/store/MapObjects.h"
#include "maplib/store/SlotList.h"

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <array>
#include <optional>
#include <vector>

// A field of a definition. Places are counted from 1 in the 64 bytes.
struct TRivAttriEditFData {
    QString name;
    int start = 0, length = 0;
    QString format; // as for printf without "%"; the last letter is the type, '-' in front puts texts to the left
    QString fourth;
    QString value;
    bool editable = true;

    char type() const; // 'd' whole number, 'f' real, 's' text
};

// A label: a printf-like format and the fields it shows.
struct TRivAttriShowFData {
    struct Reference {
        int start = 0, length = 0;
        char type = 's';
    };
    QString format;
    std::vector<Reference> references;
};

struct AttributeDefinition {
    int block = 0; // number of its "#A" block in the file
    std::vector<TRivAttriEditFData> fields;
    QStringList conversions; // its "CONV" lines: how exchange files name and lay out the values
    int keyLength = 0, recordLength = 0;
    quint8 flags = 0, height = 25; // first two style bytes of new records
    int fieldNumber = 0;           // the counter field, from 1; 0 none
    bool trimZeros = false;
    // The next definition takes over while the byte at `position` compares so with `character`; position 0: never.
    int position = 0, comparison = 0; // 0 =, 1 <>, 2 <, 3 >
    quint8 character = 0;
    std::array<TRivAttriShowFData, 2> display; // the second is the label text
};

namespace LagraKod {

constexpr int dataLength = 64;

// Definitions
void LoadAttributeDefs(const QString& fileName); // nothing when it is the loaded one; a missing file leaves none
bool HasAttributeDefs();                         // attributes are on and a file with lines is loaded
void SetupAttributeCodes(const QString& sheet);  // the definitions that count for it ("0101", "*": for all)
int DefinitionOfCode(ObjectType type, int code); // -1 none
int DefinitionOfBlock(int block);                // -1 none for this sheet
const AttributeDefinition* Definition(int index);
bool DefinitionsAreInData(); // the records' first bytes name them, not the objects' codes

// The records of any object, in the store or not. `definition` moves on to a sub-definition when the data ask for it.
QByteArray DataOf(const AttributeRecords& records, int& definition);             // empty when there are none
void PutData(AttributeRecords& records, int definition, const QByteArray& data); // empty: none are left

QString TextOf(const AttributeRecords& records, ObjectType type, int code);      // the label; empty: nothing to show
QString ShortTextOf(const AttributeRecords& records, ObjectType type, int code); // by the first display format
bool StartsWith(const AttributeRecords& records, ObjectType type, int code, QByteArrayView text); // in its key's bytes
struct Label {
    QString text;
    AttributeStyle style;
    Node at;
};
std::optional<Label> LabelOf(const AttributeRecords& records, ObjectType type, int code);
AttributeStyle GetDefaultStyle(int definition); // of new records

// The area whose label's anchor lies nearest. Code 0 and areas without data do not count, nor do those whose label is
// not a plain shown one, unless `anyStyle`.
struct LabelledArea {
    int code = 0;
    Ref<Area> area;
};
std::optional<LabelledArea> FindNearestAnchor(Node at, bool anyStyle);

// Data
QString FormatFieldValue(const TRivAttriEditFData& field, const QByteArray& data);
void PutFieldValue(const TRivAttriEditFData& field, QByteArray& data, const QString& text);
QByteArray BuildAttributeData(int definition, const std::vector<TRivAttriEditFData>& fields);
QString DisplayText(const AttributeDefinition& definition, int display, const QByteArray& data);
QStringList PartsOf(const QString& line); // between ";", without the blanks round them
// "5-16" as first byte (from 1) and length, kept inside the 64; nothing when it is no such thing.
std::optional<std::pair<int, int>> ReadSpan(const QString& text);
QByteArrayView BytesAt(const QByteArray& data, int start, int length); // from 1; what there is of them

} // namespace LagraKod
