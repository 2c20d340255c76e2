#include "common/StandKey.h"
#include "common/records/Avd.h"
#include "platform/base/Text.h"
#include <QHash>

StandKey::StandKey() {
    bytes_.fill(' ');
}

StandKey::StandKey(QStringView text) {
    RecordText::write(bytes_.data(), length, text);
    std::replace(bytes_.begin(), bytes_.end(), '\0', ' ');
}

StandKey StandKey::ofRecord(QByteArrayView record) {
    Q_ASSERT(record.size() >= length);
    StandKey key;
    std::replace_copy(record.begin(), record.begin() + length, key.bytes_.begin(), '\0', ' ');
    return key;
}

StandKey StandKey::of(const Avd& stand) {
    return ofRecord({reinterpret_cast<const char*>(&stand), length});
}

QString StandKey::part(Part part) const {
    return Text::decode({bytes_.data() + offsets[part], widths[part]}).trimmed();
}

int StandKey::number(Part part) const {
    return this->part(part).toInt();
}

StandKey& StandKey::set(Part part, QStringView value) {
    RecordText::writeRightAdjusted(bytes_.data() + offsets[part], widths[part], value);
    return *this;
}

QVariantList StandKey::values(int parts) const {
    QVariantList values;
    for (int i = 0; i < parts; ++i)
        values << part(Part(i));
    return values;
}

QString StandKey::text() const {
    return Text::decode({bytes_.data(), length});
}

void StandKey::store(char* recordBytes) const {
    memcpy(recordBytes, bytes_.data(), length);
}

bool StandKey::sameStand(const StandKey& other) const {
    return memcmp(bytes_.data(), other.bytes_.data(), size_t(offsets[AVDSKIKT])) == 0;
}

size_t qHash(const StandKey& key, size_t seed) noexcept {
    return qHashBits(key.bytes(), StandKey::length, seed);
}
