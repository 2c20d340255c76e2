#include "rivycmd/exchange/export/RecordOrder.h"

#include "maplib/store/MapStore.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "rivycmd/exchange/ExchangeObject.h"

RecordFilter::RecordFilter(const AttributeDefinition& definition, const QString& text) {
    if (text.trimmed().isEmpty())
        return;
    const qsizetype equals = text.indexOf(u'='), less = text.indexOf(u'<');
    before_ = less >= 0 && (equals < 0 || less < equals);
    const qsizetype sign = before_ ? less : equals;
    const QString where = text.left(std::max<qsizetype>(sign, 0)).trimmed();
    value_ = text.sliced(sign + 1);
    if (const int field = Numbers::parseIntOr(where, 0);
        !before_ && field > 0 && field <= int(definition.fields.size())) {
        field_ = definition.fields[std::size_t(field - 1)];
        value_ = value_.trimmed();
    } else if (const auto span = LagraKod::ReadSpan(where);
               where.contains(u'-') && span && value_.size() == span->second) {
        std::tie(start_, length_) = *span;
    } else {
        throw ExchangeError(QStringLiteral("Fel på attribut filtrerings strängen"));
    }
}

bool RecordFilter::passes(const QByteArray& data) const {
    if (field_)
        return LagraKod::FormatFieldValue(*field_, data).trimmed() == value_;
    if (length_ == 0)
        return true;
    const QByteArray value = Text::encode(value_);
    const int order = LagraKod::BytesAt(data, start_, length_).compare(value);
    return before_ ? order < 0 : order == 0;
}

std::vector<KeyedObject> objectsByKey(ObjectType type, int definition, const RecordFilter& filter) {
    const AttributeDefinition& of = *LagraKod::Definition(definition);
    const bool named = LagraKod::DefinitionsAreInData();
    std::vector<KeyedObject> found;
    const auto add = [&](int code, const auto& objects) {
        for (const auto& object : objects) {
            if (object.attributes.empty())
                continue;
            const TAttriRec& record = object.attributes.front();
            const QByteArray data = record.bytes().toByteArray(), key = data.left(of.keyLength);
            if (key != QByteArray(key.size(), '\0') && (!named || quint8(data[0]) == definition) && filter.passes(data))
                found.push_back({key, code, &record, &object});
        }
    };
    const MapStore& store = mapStore();
    for (int code = 0; code < Codes::of(type); ++code) {
        if (LagraKod::DefinitionOfCode(type, code) != definition && !(named && type == ObjectType::Point))
            continue;
        switch (type) {
        case ObjectType::Point:
            add(code, store.points(code));
            break;
        case ObjectType::Line:
            add(code, store.lines(code));
            break;
        case ObjectType::Area:
            add(code, store.areas(code));
            break;
        case ObjectType::Text:
            add(code, store.texts(code));
            break;
        case ObjectType::Symbol:
            add(code, store.symbols(code));
            break;
        }
    }
    const auto hidden = [](const KeyedObject& one) { return one.record->isLabelHidden(); };
    std::stable_sort(found.begin(), found.end(), [&](const KeyedObject& a, const KeyedObject& b) {
        return a.key != b.key ? a.key < b.key : !hidden(a) && hidden(b);
    });
    return found;
}
