#include "plan/data/property/FreeTexts.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

namespace {

constexpr int parcelName = 1;

const QStringList& fields() {
    static const QStringList names = [] {
        QStringList list;
        for (const KeySegment& segment : Tillreg::definition().keys.front().segments)
            list << Tillreg::definition().fields[size_t(segment.field)].name;
        return list;
    }();
    return names;
}

StandKey currentKey(int type, const TDataModule1& plan) {
    return fritextKey(type, plan.currentKey());
}

} // namespace

bool IsFastFritextTyp(int type) {
    return type == parcelName || (type >= 21 && type <= 29);
}

StandKey fritextKey(int type, const StandKey& stand) {
    if (!IsFastFritextTyp(type))
        return stand;
    StandKey key = stand;
    for (int part = StandKey::SKIFTE; part < StandKey::PartCount; ++part)
        key.set(StandKey::Part(part), u"0");
    if (type == parcelName)
        key.set(StandKey::SKIFTE, stand.part(StandKey::SKIFTE));
    return key;
}

static bool locate(int type, const StandKey& key, TDataModule1& plan) {
    return plan.TableTLG.isOpen() && plan.TableTLG.locate(fields(), key.values() << type);
}

static void insert(int type, const StandKey& key, TDataModule1& plan) {
    Table& texts = plan.TableTLG;
    texts.insert();
    key.store(texts.editRecord().data());
    texts.editRow<Tillreg>().TYP = qint16(type);
    texts.recordTouched();
    texts.post();
}

static QString read(int type, const StandKey& key, TDataModule1& plan) {
    if (!plan.TableTLG.isOpen())
        return {};
    RegisterWalk walk(plan.TableTLG);
    return walk.find(key.values() << type) ? plan.TableTLG.field(u"FRITEXT").value(walk.record()).toString()
                                           : QString();
}

QString LasFritext(int type, TDataModule1& plan) {
    return read(type, currentKey(type, plan), plan);
}

static bool remove(int type, const StandKey& key, TDataModule1& plan) {
    try {
        while (locate(type, key, plan))
            plan.TableTLG.remove();
        return true;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Texten kunde inte tas bort.\n") + error.text());
        return false;
    }
}

bool SparaFritext(int type, const StandKey& stand, const QString& text, TDataModule1& plan) {
    const StandKey key = fritextKey(type, stand);
    if (text.isEmpty())
        return remove(type, key, plan);
    if (read(type, key, plan) == text)
        return true;
    Table& texts = plan.TableTLG;
    try {
        const int longest = texts.field(u"FRITEXT").definition().longest;
        if (Text::encode(text).size() > longest)
            throw RegisterError(RegisterStatus::WrongLength,
                                QStringLiteral("Texten är för lång: högst %1 tecken får plats.").arg(longest));
        if (!locate(type, key, plan))
            insert(type, key, plan);
        texts.edit();
        texts.field(u"FRITEXT").setText(text);
        texts.post();
        return true;
    } catch (const RegisterError& error) {
        texts.cancel();
        ShowError(QStringLiteral("Texten kunde inte sparas.\n") + error.text());
        return false;
    }
}

bool SparaFritext(int type, const QString& text, TDataModule1& plan) {
    if (const qint64 stand = plan.TableAVD.position();
        !IsFastFritextTyp(type) && stand && !RegisterWalk(plan.TableAVD).goTo(stand)) {
        ShowError(QStringLiteral("Någon annan har tagit bort beståndet, och texten kan inte sparas."));
        return false;
    }
    return SparaFritext(type, currentKey(type, plan), text, plan);
}
