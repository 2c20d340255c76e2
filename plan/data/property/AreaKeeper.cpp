#include "plan/data/property/AreaKeeper.h"

#include "common/StandAreas.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Numbers.h"

static int layerOf(const StandKey& key) {
    const QString text = key.part(StandKey::AVDSKIKT);
    const auto layer = Numbers::parseInt(text);
    if (!layer && !text.isEmpty())
        throw RegisterError(RegisterStatus::InvalidKey,
                            QStringLiteral("Skiktet \"%1\" i %2 är inget tal.").arg(text, standName(key)));
    return int(layer.value_or(0));
}

void AreaKeeper::update(Avd& stand, const StandKey& key) {
    if (!key.sameStand(key_))
        key_ = key, parts_ = 0;
    UppdateraArealAvdrag(stand);
    const int layer = layerOf(key);
    if (layer == 0) {
        stand.AREALAVDRAG = parts_ > 0.01 ? float(parts_) : 0;
        parts_ = 0;
    } else if (layer > 2) {
        parts_ += stand.AREAL;
    } else if (stand.SAMAREALHUVUDAVD) {
        if (const std::optional<Avd> main = mainStand(key))
            stand.AREAL = float(std::max(main->AREAL - parts_ - StandAreas::smallDeductions(*main), 0.0));
    }
}

std::optional<Avd> AreaKeeper::mainStand(const StandKey& key) {
    QVariantList values;
    for (int part = 0; part < StandKey::AVDSKIKT; ++part)
        values << key.part(StandKey::Part(part));
    if (others_.equal(0, values) != RegisterStatus::Ok || StandKey::ofRecord(others_.record()).layer() != 0)
        return std::nullopt;
    Avd main = others_.row<Avd>();
    UppdateraArealAvdrag(main);
    return main;
}
