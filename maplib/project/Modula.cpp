#include "maplib/project/Modula.h"

#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <algorithm>

namespace Modula {

namespace {

ConstField textOf(ConstField field) {
    return field.first(std::size_t(Length(field)));
}

// `text` may lie in `to`.
void put(Field to, QByteArrayView text) {
    const std::size_t count = std::min<std::size_t>(to.size(), std::size_t(text.size()));
    std::copy_n(text.begin(), count, to.begin());
    if (count < to.size())
        to[count] = 0;
}

QByteArray bytesOf(ConstField field) {
    return {field.data(), Length(field)};
}

} // namespace

int AssignStr(Field field, const QString& text) {
    put(field, Text::encode(text));
    return int(text.size());
}

QString ArrayToStr(ConstField field) {
    return Text::decode({field.data(), Length(field)});
}

int Length(ConstField field) {
    return int(std::find(field.begin(), field.end(), '\0') - field.begin());
}

void AssignArray(Field to, ConstField from) {
    put(to, {from.data(), Length(from)});
}

void Concat(ConstField a, ConstField b, Field to) {
    put(to, bytesOf(a) + bytesOf(b));
}

void Append(Field to, ConstField text) {
    Concat(to, text, to);
}

void Insert(ConstField text, Field into, int position) {
    put(into, bytesOf(into).insert(std::clamp(position, 0, Length(into)), bytesOf(text)));
}

void Delete(Field field, int position, int count) {
    if (position >= 0 && count > 0 && position < Length(field))
        put(field, bytesOf(field).remove(position, count));
}

int Extract(ConstField from, int position, int count, Field to) {
    const QByteArray part = position < 0 || count <= 0 ? QByteArray() : bytesOf(from).mid(position, count);
    put(to, part);
    return int(std::min<std::size_t>(to.size(), std::size_t(part.size())));
}

bool Equal(ConstField a, ConstField b) {
    const ConstField x = textOf(a), y = textOf(b);
    return !x.empty() && std::equal(x.begin(), x.end(), y.begin(), y.end());
}

int FindChar(ConstField field, char c) {
    const ConstField text = textOf(field);
    const auto at = std::find(text.begin(), text.end(), c);
    return at == text.end() ? -1 : int(at - text.begin());
}

std::optional<int> ArrayToInt(ConstField field) {
    const auto value = Numbers::parseInt(ArrayToStr(field));
    if (!value || *value != int(*value))
        return {};
    return int(*value);
}

} // namespace Modula
