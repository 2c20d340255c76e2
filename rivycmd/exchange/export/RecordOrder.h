// The map's objects in the order of their attribute records' keys, so that those of one record stand side by side.
#pragma once

#include "maplib/definitions/LagraKod.h"

#include <variant>

// Which records go out: "2=AB" (the second field), "1-4=ABCD" (the bytes as they stand) or "56-56<1" (bytes that come
// before these, as do none); "" for all.
class RecordFilter {
public:
    RecordFilter(const AttributeDefinition& definition, const QString& text); // throws ExchangeError
    bool passes(const QByteArray& data) const;

private:
    std::optional<TRivAttriEditFData> field_;
    int start_ = 0, length_ = 0; // of the bytes, from 1; 0: not asked for
    bool before_ = false;
    QString value_;
};

struct KeyedObject {
    QByteArray key;
    int code = 0;
    const TAttriRec* record = nullptr;
    std::variant<const PointObject*, const Line*, const Area*, const TextGroup*> object;
};
// Those whose records are of the definition. Of the objects that share a key those with a shown label come first.
std::vector<KeyedObject> objectsByKey(ObjectType type, int definition, const RecordFilter& filter);
