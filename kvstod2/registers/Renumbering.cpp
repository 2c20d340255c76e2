#include "kvstod2/registers/Renumbering.h"

#include "common/StandKey.h"
#include "common/records/PlanRecords.h"
#include "common/records/Records.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/rtf/StripRtf.h"

#include <QHash>

#include <cstring>

namespace Renumbering {

namespace {

using Keys = QHash<QByteArray, QByteArray>;
constexpr int parcelLength = 38; // IDTYP to SKIFTE

void readKeys(const QString& table, Keys& keys, Keys* parcels = nullptr) {
    for (RegisterWalk walk(table, Omnumrering::definition()); walk.next();) {
        const QByteArray row = walk.record().toByteArray();
        const QByteArray old = row.first(StandKey::length), now = row.sliced(StandKey::length, StandKey::length);
        keys.insert(old, now);
        // Where a parcel is divided its name stays with its first stand.
        if (parcels && !parcels->contains(old.first(parcelLength)))
            parcels->insert(old.first(parcelLength), now.first(parcelLength));
    }
}

// Writes what `change` makes of every record.
template <class Change>
int rewrite(const RecordDefinition& definition, const QString& from, const QString& to, Change change) {
    Register target;
    if (const RegisterStatus status = target.open(to, definition); status != RegisterStatus::Ok)
        return -int(status);
    RegisterTransaction transaction(target);
    int written = 0;
    for (RegisterWalk source(from, definition); source.next(); ++written)
        if (target.insert(change(source.record().toByteArray())) != RegisterStatus::Ok)
            return written;
    const RegisterStatus status = transaction.commit();
    return status == RegisterStatus::Ok ? written : -int(status);
}

// One forgotten closing brace is forgiven; what cannot be read stays as it is.
QByteArray plainText(const QByteArray& text) {
    QByteArray plain = text;
    if (text.startsWith("{\\rtf1") && RtfToText(text, plain) == StrippedRtf::StillOpen)
        RtfToText(QByteArray(text + '}'), plain);
    return plain;
}

void replaceStart(QByteArray& record, const QByteArray& bytes) {
    memcpy(record.data(), bytes.constData(), size_t(bytes.size()));
}

} // namespace

int copy(const QString& table, const QString& definitionName, const QString& from, const QString& to) {
    const RecordDefinition* definition = Records::find(definitionName);
    if (!definition)
        return -int(RegisterStatus::FileNotFound);
    Keys keys;
    readKeys(table, keys);
    return rewrite(*definition, from, to, [&](QByteArray record) {
        if (const auto found = keys.constFind(record.first(StandKey::length)); found != keys.constEnd())
            replaceStart(record, *found);
        return record;
    });
}

int copyTexts(const QString& table, const QString& from, const QString& to) {
    Keys keys, parcels;
    readKeys(table, keys, &parcels);
    return rewrite(Tillreg::definition(), from, to, [&](QByteArray record) {
        constexpr int parcelName = 1;
        if (const auto found = keys.constFind(record.first(StandKey::length)); found != keys.constEnd())
            replaceStart(record, *found);
        else if (rowOf<Tillreg>(record).TYP == parcelName)
            if (const auto parcel = parcels.constFind(record.first(parcelLength)); parcel != parcels.constEnd())
                replaceStart(record, *parcel);
        return record;
    });
}

int copyPlainTexts(const QString& from, const QString& to) {
    const RegisterStatus created = Register::create(to, Tillreg::definition(), true);
    if (created != RegisterStatus::Ok)
        return -int(created);
    return rewrite(Tillreg::definition(), from, to, [](const QByteArray& record) {
        constexpr int head = sizeof(Tillreg);
        return record.first(head) + plainText(record.sliced(head));
    });
}

} // namespace Renumbering
