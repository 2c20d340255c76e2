#include "davazazu/AnalysisTypes.h"

#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

const std::array<TAnalysTyp, 16>& analysisTypes() {
    using T = TAnalysTyp;
    static const std::array<TAnalysTyp, 16> types{
        {{0, "Ägoslag", T::LandUse, 0, "LABEL1", "AREALHA", "AREALHA"},
         {1, "Ålderklasser", T::Species, 0, "LABEL1", "AREALPROC", "VOLUMEM3", true},
         {2, "Huggningsklasser", T::None, 0, "LABEL2", "AREALHA", "AREALHA"},
         {3, "Målklasser", T::None, 0, "LABEL1", "AREALHA", "AREALHA"},
         {4, "Trädslag", T::None, 0, "LABEL1", "AREALHA", "VOLUMEM3"},
         {5, "Naturvårdsklasser", T::None, 0, "LABEL1", "AREALHA", "AREALHA"},
         {6, "Avverkning", T::Measures, 0, "LABEL2", "AREALHA", "AREALHA"},
         {7, "Skogsvård", T::Species, 0, "LABEL1", "AREALHA", "AREALHA"},
         {8, "Röjning", T::None, 0, "LABEL1", "AREALHA", "AREALHA"},
         {15, "Smör", T::None, 0, "LABEL2", "AREALHA", "AREALHA"},
         {16, "Lövdominarade", T::None, 0, "LABEL1", "AREALHA", "AREALHA"},
         {17, "Grandominerade", T::None, 0, "LABEL2", "AREALHA", "AREALHA"},
         {20, "Budget", T::Measures, 0, "LABEL2", "AREALHA", "AREALHA"},
         {30, "Åtgärder", T::None, 0, "LABEL2", "AREALHA", "AREALHA"},
         {40, "Ståndortsindex", T::Trees, 0, "LABEL1", "AREALHA", "AREALHA"},
         {}}};
    return types;
}

Rotations Rotations::read(const QString& results) {
    constexpr int speciesType = 4, layers = 50, otherwise = 100;
    Rotations all{{QStringLiteral("Alla")}, {otherwise}, {0}};
    double volume = 0, weighted = 0;
    RegisterWalk walk(results, Resultat::definition());
    while (walk.isOpen() && walk.next()) {
        const Resultat& row = walk.row<Resultat>();
        if (row.TYPE != speciesType)
            continue;
        const int years = row.VOLUMEM3 > 0 ? Numbers::toInt32(row.OMLOPPSTID) : 0;
        all.species << row.LABEL1.text().trimmed();
        all.years.push_back(years);
        all.groups.push_back(row.NR);
        volume += row.VOLUMEM3, weighted += double(row.VOLUMEM3) * years;
    }
    if (volume > 0)
        all.years[0] = Numbers::toInt32(weighted / volume);
    const int first = all.years.size() > 1 ? all.years[1] : 0;
    all.species << QStringLiteral("Skikt/Fröträd");
    all.years.push_back(first + 10);
    all.groups.push_back(layers);
    return all;
}

QStringList groupNames(TAnalysTyp::Groups groups, const Rotations& rotations) {
    switch (groups) {
    case TAnalysTyp::LandUse:
        return {"Alla", "Produktiv", "Impedeiment", "Inägor", "Övrig mark", "Vatten"};
    case TAnalysTyp::Species:
        return rotations.species;
    case TAnalysTyp::Measures:
        return {"Alla", "Första gallring", "Gallring", "Föryngring", "Avverning ÖF"};
    case TAnalysTyp::Trees:
        return {"Alla", "Tall", "Gran", "Björk", "Bok", "Ek", "Contorta", "Sitka"};
    default:
        return {};
    }
}

bool belongsTo(const TAnalysTyp& type, int group, const Rotations& rotations, const Resultat& row) {
    if (row.TYPE != type.type || type.groups == TAnalysTyp::None)
        return row.TYPE == type.type;
    if (type.groups == TAnalysTyp::Species)
        return row.GROUP == rotations.groups[size_t(std::max(group, 0))];
    return group > 0 ? row.GROUP == group - 1 : row.GROUP >= 0;
}

QStringList distinctLabels(const QStringList& labels, const QStringList& firstNames, const QStringList& secondNames) {
    QStringList all;
    for (qsizetype i = 0; i < labels.size(); ++i) {
        const bool saysMore = !firstNames[i].isEmpty() && !secondNames[i].isEmpty() && firstNames[i] != secondNames[i];
        all << (labels.count(labels[i]) > 1 && saysMore ? firstNames[i] + QStringLiteral(", ") + secondNames[i]
                                                        : labels[i]);
    }
    return all;
}

std::vector<double> evenDistribution(const QStringList& upperAges, int rotation) {
    constexpr double bareLand = 4;
    size_t count = 0;
    for (const QString& label : upperAges) {
        const QString digits = Text::digitsOf(label);
        if (digits.size() >= 2 && digits.toInt() > rotation)
            break;
        ++count;
    }
    if (count == 0)
        return {};
    std::vector<double> shares(count, (100 - bareLand) / double(count));
    shares[0] = bareLand;
    shares.push_back(0);
    return shares;
}

QString pictureName(const QString& group) {
    return Paths::plainName(group, QStringLiteral("Diagram")) + QStringLiteral(".BMP");
}
