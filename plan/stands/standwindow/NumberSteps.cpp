#include "plan/stands/standwindow/NumberSteps.h"

#include "common/StandNumberText.h"
#include "common/records/Avd.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/registers/RegisterWalk.h"

#include <QCollator>
#include <QHash>

static QString numberOf(const StandKey& key, int avtTyp) {
    return avtTyp == 0 ? key.part(StandKey::AVDNR) : AvdNrText(key, avtTyp);
}

bool NumberSteps::build(TDataModule1& plan) {
    if (!standSettings().stegaViaBestandsnummer) {
        forget();
        return false;
    }
    if (!numbers_.isEmpty() || !plan.isOpen())
        return !numbers_.isEmpty();
    const int avtTyp = FastAvtTyp(plan);
    QHash<QString, QString> firstOf;
    for (RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown); walk.next();) {
        const StandKey key = StandKey::of(walk.row<Avd>());
        if (const QString number = numberOf(key, avtTyp); !firstOf.contains(number))
            firstOf.insert(number, key.text());
    }
    numbers_ = firstOf.keys();
    QCollator order;
    order.setNumericMode(true);
    std::sort(numbers_.begin(), numbers_.end(), order);
    for (const QString& number : std::as_const(numbers_))
        keys_ << firstOf.value(number);
    return !numbers_.isEmpty();
}

void NumberSteps::forget() {
    numbers_.clear();
    keys_.clear();
}

QString NumberSteps::next(const StandKey& from, int direction, TDataModule1& plan) const {
    const qsizetype at = numbers_.indexOf(numberOf(from, FastAvtTyp(plan)));
    return at < 0 ? QString() : keys_.value(at + direction);
}
