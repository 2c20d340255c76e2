#include "plan/mapedit/edit/PlaceName.h"

#include "platform/base/Text.h"

namespace PlaceName {

bool isPlace(const Record& record) {
    return record[0] == 'O';
}

QString value(const Record& record, Field field) {
    return Text::decode(QByteArray(record.data() + field.from, field.length).replace('\0', ' ')).trimmed();
}

void set(Record& record, Field field, const QString& value) {
    const QByteArray bytes = Text::encode(value).leftJustified(field.length, ' ', true);
    std::copy(bytes.begin(), bytes.end(), record.begin() + field.from);
}

void prepare(Record& record, bool place) {
    constexpr int placeEnd = part.from + part.length, textEnd = id.from + id.length;
    record[0] = place ? 'O' : 'U';
    const auto end = record.begin() + (place ? placeEnd : textEnd);
    std::replace_if(
        record.begin() + 1, end, [](char letter) { return quint8(letter) < ' '; }, ' ');
    *end = '\0';
    if (place && value(record, language).isEmpty())
        set(record, language, QStringLiteral("SV"));
}

QString described(const Record& record) {
    if (!isPlace(record))
        return QStringLiteral("Uplysningstext ID=") + value(record, id);
    return QStringLiteral("Ort ID=%1  Karttext ID=%2  Språk=%3  Avstav. del=%4")
        .arg(value(record, place), value(record, mapText), value(record, language), value(record, part));
}

void beginParts(Record& record) {
    if (char& number = record[part.from]; number < '1' || number > '8')
        number = '1';
}

void nextPart(Record& record) {
    ++record[part.from];
    set(record, isPlace(record) ? mapText : id, {});
}

} // namespace PlaceName
