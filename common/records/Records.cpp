#include "common/records/Records.h"
#include "common/records/Avd.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "common/records/ValuationRecords.h"
#include "platform/base/Text.h"

namespace {

// What a C++ type in a record is as a field.
template <class T> struct FieldOf;
template <FieldType type, int width> struct NumberField {
    static void describe(FieldDefinition& f) { f.type = type, f.width = width; }
};
template <> struct FieldOf<quint8> : NumberField<FieldType::Smallint, 4> {};
template <> struct FieldOf<qint16> : NumberField<FieldType::Smallint, 6> {};
template <> struct FieldOf<qint32> : NumberField<FieldType::Integer, 10> {};
template <> struct FieldOf<float> : NumberField<FieldType::Float, 10> {};
template <> struct FieldOf<double> : NumberField<FieldType::Float, 12> {};
template <> struct FieldOf<Money> : NumberField<FieldType::Currency, 10> {};
template <> struct FieldOf<Logical> : NumberField<FieldType::Boolean, 5> {};
template <> struct FieldOf<RecordDate> : NumberField<FieldType::Date, 10> {};
template <int N> struct FieldOf<FixedText<N>> : NumberField<FieldType::String, N> {};
template <int N> struct FieldOf<Note<N>> : NumberField<FieldType::Memo, 10> {};
template <int N> struct FieldOf<KeyText<N>> {
    static void describe(FieldDefinition& f) { f.type = FieldType::String, f.width = N, f.rightAdjusted = true; }
};

class Builder {
public:
    Builder(const char* name, int length) {
        definition_.name = QString::fromLatin1(name);
        definition_.length = length;
    }
    template <class T> void field(const char* name, size_t offset, const char* label, int decimals = 0, int width = 0) {
        add<T>(QString::fromLatin1(name), int(offset), QString::fromUtf8(label), decimals, width);
    }
    // A family's fields are numbered from 1, those of a table 11, 12 ... row by row.
    template <class T, size_t n>
    void family(const T (&)[n], const char* pattern, size_t offset, const char* label, int decimals = 0,
                int width = 0) {
        for (size_t i = 0; i < n; ++i)
            numbered<T>(QString::number(i + 1), pattern, offset + i * sizeof(T), label, decimals, width);
    }
    template <class T, size_t rows, size_t columns>
    void family(const T (&)[rows][columns], const char* pattern, size_t offset, const char* label, int decimals = 0,
                int width = 0) {
        // The price table's columns are top diameters: 10, 12 ... 50 cm.
        const bool diameters = columns == 21;
        for (size_t r = 0; r < rows; ++r)
            for (size_t c = 0; c < columns; ++c)
                numbered<T>(QString::number(r + 1) + QString::number(diameters ? 10 + 2 * c : c + 1), pattern,
                            offset + (r * columns + c) * sizeof(T), label, decimals, width);
    }
    void tail(const char* name, int longest, const char* label) {
        FieldDefinition f;
        f.name = QString::fromLatin1(name), f.label = QString::fromUtf8(label);
        f.type = FieldType::Memo, f.offset = definition_.length, f.longest = longest, f.width = 10;
        definition_.fields.push_back(f);
        definition_.longestTail = longest;
    }
    void key(const QStringList& fields, bool duplicates, const char* name = "") {
        KeyDefinition key;
        key.name = QString::fromLatin1(name);
        key.duplicates = duplicates;
        for (const QString& field : fields) {
            Q_ASSERT(definition_.indexOf(field) >= 0);
            key.segments.push_back({definition_.indexOf(field), false});
        }
        definition_.keys.push_back(key);
    }
    RecordDefinition take() { return std::move(definition_); }

private:
    template <class T>
    void numbered(const QString& number, const char* pattern, size_t offset, const char* label, int decimals,
                  int width) {
        add<T>(QString::fromLatin1(pattern).replace(u'#', number), int(offset),
               QString::fromUtf8(label).replace(u'#', number), decimals, width);
    }
    template <class T> void add(const QString& name, int offset, const QString& label, int decimals, int width) {
        FieldDefinition f;
        FieldOf<T>::describe(f);
        f.name = name, f.label = label, f.offset = offset, f.size = sizeof(T), f.decimals = decimals;
        if (width)
            f.width = width;
        definition_.fields.push_back(f);
    }
    RecordDefinition definition_;
};
// Room for later is no field.
template <class T> constexpr bool isField = true;
template <int N> constexpr bool isField<Unused<N>> = false;
template <> constexpr bool isField<Origin> = false; // of several values, for programs
template <> constexpr bool isField<Calculated> = false;

template <class T, class... Rest> void addField(Builder& b, Rest... rest) {
    if constexpr (isField<T>)
        b.field<T>(rest...);
}

const QStringList standKey{"IDTYP", "REGION", "FASTID",   "UPPDRAG", "SKIFTE",
                           "AVDNR", "AVDDEL", "AVDSKIKT", "TRAKT",   "KOD"};

} // namespace

#define ADD_FIELD(type, name, ...) addField<type>(b, #name, offsetof(Row, name), __VA_ARGS__);
#define ADD_FAMILY(type, name, dimensions, pattern, ...)                                                               \
    {                                                                                                                  \
        static const type shape dimensions = {};                                                                       \
        b.family(shape, pattern, offsetof(Row, name), __VA_ARGS__);                                                    \
    }
// The keys follow as statements on `b`.
#define RECORD_DEFINITION(Type, Name, LIST, ...)                                                                       \
    const RecordDefinition& Type::definition() {                                                                       \
        using Row = Type;                                                                                              \
        static const RecordDefinition d = [] {                                                                         \
            Builder b(Name, sizeof(Row));                                                                              \
            LIST(ADD_FIELD, ADD_FAMILY)                                                                                \
            __VA_ARGS__;                                                                                               \
            return b.take();                                                                                           \
        }();                                                                                                           \
        return d;                                                                                                      \
    }

RECORD_DEFINITION(Avd, "AVD", AVD_RECORD, b.key(standKey, false))
RECORD_DEFINITION(Fast, "FAST", FAST_RECORD, b.key({"YEAR"}, false))
RECORD_DEFINITION(Historik, "HISTORIK", HISTORIK_RECORD, b.key(standKey + QStringList{"HISDATE"}, true))
RECORD_DEFINITION(Tillreg, "TILLREG", TILLREG_RECORD, b.tail("FRITEXT", 32000, "Fritext"),
                  b.key(standKey + QStringList{"TYP"}, true))
RECORD_DEFINITION(Omnumrering, "OMNUMRERING", OMNUMRERING_RECORD,
                  b.key({"IDTYP1", "REGION1", "FASTID1", "UPPDRAG1", "SKIFTE1", "AVDNR1", "AVDEL1", "AVDSKIKT1",
                         "TRAKT1", "KOD1"},
                        true))
RECORD_DEFINITION(Assets, "ASSETS", ASSETS_RECORD, b.key({"ID"}, true))
RECORD_DEFINITION(Resultat, "RESULTAT", RESULTAT_RECORD, b.key({"TYPE", "GROUP", "NR"}, true))

RECORD_DEFINITION(Bonitet, "BONITET", BONITET_RECORD, b.key({"H100"}, false))
RECORD_DEFINITION(Kvcut, "KVCUT", KVCUT_RECORD, b.key({"ATGKOD"}, false), b.key({"ATGOSI"}, true),
                  b.key({"ATGEGEN"}, true), b.key({"ATGSTAND"}, true), b.key({"SVSKOD"}, true),
                  b.key({"ATGNAMN"}, true))
RECORD_DEFINITION(Treeslag, "TREESLAG", TREESLAG_RECORD, b.key({"KOD"}, false), b.key({"NAMN"}, true))
RECORD_DEFINITION(Beskriv, "BESKRIV", BESKRIV_RECORD, b.key({"KVISKOD"}, false), b.key({"OSIKOD"}, true),
                  b.key({"EGENKOD"}, true), b.key({"STANDARD"}, true), b.key({"SVSKOD"}, true),
                  b.key({"BESKRTXT"}, true))
RECORD_DEFINITION(County, "COUNTY", COUNTY_RECORD, b.key({"COUNTYKOD"}, false))
RECORD_DEFINITION(Landuse, "LANDUSE", LANDUSE_RECORD, b.key({"AGOSLAGSKOD"}, false))
RECORD_DEFINITION(Sortim, "SORTIM", SORTIM_RECORD, b.key({"SORTID"}, false))
RECORD_DEFINITION(Resurs, "RESURS", RESURS_RECORD, b.key({"FRKOD"}, false))
RECORD_DEFINITION(Biotop, "BIOTOP", BIOTOP_RECORD, b.key({"ID"}, false))

RECORD_DEFINITION(Value, "VALUE", VALUE_RECORD, b.key({"SI", "AGE"}, true, "0 - SI+AGE"),
                  b.key({"AGE", "SI"}, true, "1 - AGE+SI"))
RECORD_DEFINITION(Resvarde, "RESVARDE", RESVARDE_RECORD, b.key({"TYP", "GROUP", "NR"}, true))
RECORD_DEFINITION(Mvparams, "MVPARAMS", MVPARAMS_RECORD, b.key({"TIDSOMFATTNING"}, true))

namespace Records {

std::vector<const RecordDefinition*> all() {
    return {&Avd::definition(),         &Fast::definition(),     &Historik::definition(), &Tillreg::definition(),
            &Omnumrering::definition(), &Assets::definition(),   &Resultat::definition(), &Bonitet::definition(),
            &Kvcut::definition(),       &Treeslag::definition(), &Beskriv::definition(),  &County::definition(),
            &Landuse::definition(),     &Sortim::definition(),   &Resurs::definition(),   &Biotop::definition(),
            &Value::definition(),       &Resvarde::definition(), &Mvparams::definition()};
}

const RecordDefinition* find(QStringView name) {
    for (const RecordDefinition* definition : all())
        if (definition->name.compare(name.trimmed(), Qt::CaseInsensitive) == 0)
            return definition;
    return nullptr;
}

} // namespace Records
