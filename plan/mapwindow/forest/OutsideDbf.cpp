#include "plan/mapwindow/forest/OutsideDbf.h"

#include "common/records/Avd.h"
#include "platform/base/FileError.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RegisterWalk.h"

namespace {

QString standNumber(const StandKey& key) {
    const QString part = key.part(StandKey::AVDDEL), number = key.part(StandKey::AVDNR);
    return part.isEmpty() || part == QLatin1String("0") ? number : number + u'.' + part;
}

void writeStand(RDb3File& to, const StandKey& key, const Avd* stand) {
    const QString number = standNumber(key);
    constexpr int digits = 7; // that a stand's area has
    to.setText(QStringLiteral("AREA"), Numbers::formatFixed(stand ? double(stand->AREAL) * 10000 : 0, 0, digits));
    to.setInteger(QStringLiteral("X_KOORD"), stand ? stand->KOORDX1 : 0);
    to.setInteger(QStringLiteral("Y_KOORD"), stand ? stand->KOORDY1 : 0);
    to.setText(
        QStringLiteral("BASSID"),
        QStringList{key.part(StandKey::IDTYP), key.part(StandKey::FASTID), key.part(StandKey::SKIFTE), number}.join(
            u'/'));
    to.setText(QStringLiteral("YLP_TYP"), QString::number(stand ? stand->AGOSLAG : 0));
    to.setText(QStringLiteral("TEXT"), number);
}

// A record with no figures but its type.
void writeType(RDb3File& to, int type, const QString& id) {
    for (const auto& field : to.fields())
        if (field.type == 'N')
            to.setInteger(field.name, 0);
    to.setText(QStringLiteral("BASSID"), id);
    to.setText(QStringLiteral("YLP_TYP"), QString::number(type));
}

template <class Write> void rewrite(const QString& path, const QStringList& fields, Write write) {
    if (!Paths::fileExists(path))
        return;
    const QString beside = Paths::join(Paths::folderOf(path), QStringLiteral("$temp.dbf"));
    QString error;
    RDb3File from, to;
    if (!from.open(path, true))
        throw FileError(QStringLiteral("%1 kan inte läsas.").arg(path));
    if (!RDb3File::create(beside, fields, &error) || !to.open(beside))
        throw FileError(QStringLiteral("%1 kan inte skrivas: %2").arg(beside, error));
    bool good = true;
    for (int i = 0; i < from.recordCount() && good; ++i) {
        good = from.goTo(i) && to.append();
        if (good)
            write(from, to);
    }
    from.close();
    if (!to.close() || !good || !Files::rename(beside, path)) {
        Files::remove(beside);
        throw FileError(QStringLiteral("%1 kan inte skrivas.").arg(path));
    }
}

} // namespace

void OutsideDbf::exportTo(const QString& folder, TDataModule1& plan) {
    const QStringList place{QStringLiteral("X_KOORD,N,8,0"), QStringLiteral("Y_KOORD,N,8,0")},
        about{QStringLiteral("BASSID,C,60,0"), QStringLiteral("YLP_TYP,C,3,0"), QStringLiteral("TEXT,C,30,0")};
    RegisterWalk stands(plan.TableAVD);
    rewrite(Paths::join(folder, QStringLiteral("ytor.dbf")), QStringList{QStringLiteral("AREA,C,16,3")} + place + about,
            [&](const RDb3File& from, RDb3File& to) {
                const StandKey key(from.value(QStringLiteral("KEY")).toString());
                writeStand(to, key, stands.find(key.values()) ? &stands.row<Avd>() : nullptr);
            });
    rewrite(Paths::join(folder, QStringLiteral("symboler.dbf")),
            place + about + QStringList{QStringLiteral("ROTATION,N,3,0")}, [](const RDb3File& from, RDb3File& to) {
                writeType(to, from.integer(QStringLiteral("TEXT")), QStringLiteral("0/0/0/0"));
            });
    rewrite(Paths::join(folder, QStringLiteral("linjer.dbf")),
            place + QStringList{QStringLiteral("LANGD,N,17,3"), QStringLiteral("BREDD,N,8,0")} + about,
            [](const RDb3File& from, RDb3File& to) {
                writeType(to, from.integer(QStringLiteral("TYP")), QStringLiteral("0/0/0/0/0"));
            });
}
