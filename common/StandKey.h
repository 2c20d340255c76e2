// The key that ties a stand to its history, free texts and map areas: ten fields, 64 characters, each field
// right-adjusted with blanks.
#pragma once

#include <QString>
#include <QVariant>
#include <array>

struct Avd;

class StandKey {
public:
    enum Part { IDTYP, REGION, FASTID, UPPDRAG, SKIFTE, AVDNR, AVDDEL, AVDSKIKT, TRAKT, KOD, PartCount };
    static constexpr int length = 64;
    static constexpr std::array<int, PartCount> widths{4, 12, 9, 7, 6, 14, 2, 2, 4, 4};
    static constexpr std::array<int, PartCount> offsets{0, 4, 16, 25, 32, 38, 52, 54, 56, 60};

    StandKey();                                      // all blank
    explicit StandKey(QStringView text);             // 64 characters; a shorter text is filled with blanks
    static StandKey ofRecord(QByteArrayView record); // the first 64 bytes of a record that begins with the key
    static StandKey of(const Avd& stand);

    QString part(Part part) const;               // without its blanks
    int number(Part part) const;                 // 0 when it is none
    StandKey& set(Part part, QStringView value); // right-adjusted
    StandKey with(Part part, QStringView value) const { return StandKey(*this).set(part, value); }

    QVariantList values(int parts = PartCount) const;   // of its first parts, to find a register's rows by
    QString text() const;                               // 64 characters
    const char* bytes() const { return bytes_.data(); } // 64, code page 1252
    void store(char* recordBytes) const;

    // '0' the stand itself, '1' and '2' its layers, higher ones its deviating parts.
    int layer() const { return number(AVDSKIKT); }
    StandKey main() const { return with(AVDSKIKT, u"0"); } // the stand itself, whatever the layer
    // The same stand whatever the layer: all parts up to and with AVDDEL.
    bool sameStand(const StandKey& other) const;
    // What a person knows it by: all but TRAKT and KOD.
    bool sameNumber(const StandKey& other) const { return sameStand(other) && layer() == other.layer(); }
    // IDTYP, REGION, FASTID and UPPDRAG: what all stands of a property share.
    QString propertyHead() const { return text().left(32); }

    friend bool operator==(const StandKey& a, const StandKey& b) { return a.bytes_ == b.bytes_; }
    friend auto operator<=>(const StandKey& a, const StandKey& b) { return a.bytes_ <=> b.bytes_; } // register order

private:
    std::array<char, length> bytes_;
};
size_t qHash(const StandKey& key, size_t seed = 0) noexcept;

struct KeyChange {
    StandKey from, to;
};
