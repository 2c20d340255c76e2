// What the 64 attribute bytes of a map object mean. A map's settings name an attribute-definition file, which says for
// object codes which fields lie where in the bytes, which of them make the key, and how a label shows them. In the
// forest map an area's 64 bytes are its stand's key.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"
#include "maplib/store/MapObjects.h"

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <array>
#include <optional>
#include <vector>

using AttributeStyle = std::array<quint8, 7>; // flags (1 italic, 2 label shown, 4 bold, 8 underline, 32 hidden), height
                                              // in 0.1 mm, five characters of the outside style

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
    int block = 0;      // number of its "#A" block in the file
    int firstField = 0; // line of its first field
    int keyLength = 0, recordLength = 0;
    quint8 flags = 0, height = 25; // first two style bytes of new records
    int fieldNumber = 0;           // the counter field, 0 none
    bool trimZeros = false;
    // The next definition takes over while the byte at `position` compares so with `character`; position 0: never.
    int position = 0, comparison = 0; // 0 =, 1 <>, 2 <, 3 >
    quint8 character = 0;
    std::array<TRivAttriShowFData, 2> display; // the second is the label text
};

// One item of the conversion between outside values and the 64 bytes.
struct ConversionItem {
    // What the value is to the object. 14 to 16 have words in the file, and nobody uses them.
    enum Kind {
        Name = 0, // that the code is found by
        SecondName = 1,
        Code = 2,
        Attribute = 3,
        Style = 4,
        X = 5, // metres of the grid
        Y = 6,
        OtherX = 7,
        OtherY = 8,
        Text = 9,
        SecondText = 10,
        Placement = 11,
        Direction = 12,
        Height = 13,
        LineWidth = 14,
        Number = 15, // of the object in its file
        Constant = 16,
        Outside = 17 // an attribute that only the other program's file has
    };
    QString target, source;
    int kind = Name;
    char type = 'S'; // S text, I integer, F real
    int count = 1, number = 0;
    int start = 0, length = 0; // bytes the item refers to, 0: none
    int field = 0;             // or the field, 0: none
    bool twoDecimals = false;
};

namespace LagraKod {

constexpr int dataLength = 64;

// Definitions
void LoadAttributeDefs(const QString& fileName); // nothing when it is the loaded one; a missing file leaves none
void ReloadAttributeDefs(const QString& fileName);
bool HasAttributeDefs(); // attributes are on and a file with lines is loaded
// Builds the tables for a sheet ("0101", "*" for all); the letter says for which run (P, E, I, K, R or blank).
void SetupAttributeCodes(char runLetter, const QString& sheet);
bool AttributesOutdated(char runLetter);         // the tables were built for another run
int DefinitionOfCode(ObjectType type, int code); // -1 none
const AttributeDefinition* Definition(int index);
int CountDefFields(int definition);
std::vector<TRivAttriEditFData> ReadDefFields(int definition, int* fieldNumber = nullptr);

// The current object of a type. `definition` moves on to a sub-definition when the data ask for it.
bool HasAttributes(ObjectType type);
QByteArray GetAttributeData(int& definition, ObjectType type);                  // empty when it has none
void SetAttributeData(int definition, ObjectType type, const QByteArray& data); // empty removes the record
AttributeStyle GetAttributeStyle(ObjectType type);
void SetAttributeStyle(ObjectType type, const AttributeStyle& style);
Node GetAttributePoint(ObjectType type);
constexpr qint32 ownPlace = std::numeric_limits<qint32>::max(); // as x: an area's first node
void SetAttributePoint(ObjectType type, Node point);            // points and lines take it from the object itself
void SetAreaAttributeData(const QByteArray& data); // the 64 bytes of the current area; empty removes the record
void SetAreaAttributeStyle(const AttributeStyle& style, Node anchor);
QString AttributeText(ObjectType type, int code);      // the label, empty when there is nothing to show
QString AttributeShortText(ObjectType type, int code); // by the first display format
struct Label {
    QString text;
    AttributeStyle style;
    Node at;
};
// Of any object, in the store or not; nothing when it shows none.
std::optional<Label> LabelOf(const AttributeRecords& records, ObjectType type, int code);
AttributeStyle GetDefaultStyle(int definition);                               // of new records
bool AttributeDataStartsWith(ObjectType type, int code, QByteArrayView text); // in its key's bytes

// The forest map: an area's 64 bytes are its stand's key. Without attributes in the map there are no keys.
QByteArray GetAttributeKey(); // of the current area, empty when it has none
// The first area with the key becomes current; gives its code. Lagra::AreasWithKey gives them all.
std::optional<int> FindAttributeKey(QByteArrayView key);
// The area whose label's anchor lies nearest becomes current; gives its code. Code 0 and areas without data do not
// count, nor do those whose label is not a plain shown one, unless `anyStyle`.
std::optional<int> FindNearestAnchor(Node at, bool anyStyle);

// Data outside the store
QString FormatFieldValue(const TRivAttriEditFData& field, const QByteArray& data);
void PutFieldValue(const TRivAttriEditFData& field, QByteArray& data, const QString& text);
QByteArray BuildAttributeData(int definition, const std::vector<TRivAttriEditFData>& fields);
QString DisplayText(const AttributeDefinition& definition, int display, const QByteArray& data);

// Conversion of imported and exported values. Values that are being gathered for an object are its pending data.
bool LoadConversion(int block, int number);
int AddDataConversions(int position, QStringList& lines); // takes the lines up to "DATA:"; gives how many items
bool SetConversionFilter(const QString& text);            // "2=AB" or "1-4=ABCD"; "" for none; false when it is neither
int ConversionIndex();                                    // the item that holds the code name, -1 none
std::optional<ConversionItem> GetConversionData(int index);
bool SetConversionValue(int index, const QString& text); // true when the item took the value
void ComposePendingData();                               // begins anew
void SetPendingPoint(Node point);
void ApplyPendingAttributes(ObjectType type);

struct ConversionValue {
    ConversionItem item;
    QString text; // a blank when there is no value
    char type = 'S';
    int length = 0;
};
std::optional<ConversionValue> FirstConversionItem();
std::optional<ConversionValue> NextConversionItem();

// The objects of the conversion's definition in the order of their keys. Each becomes the current object of its type
// and its data the pending ones; the result is its code, -1 at the end.
int StartKeySearch(ObjectType type); // the first object of the lowest key
int NextKey();                       // the first object of the next key
int FindNextSameKey();
int CountSameKey(); // objects, for areas their rings
QByteArray CurrentKey();

} // namespace LagraKod
