#include "common/Analyses.h"

#include <algorithm>

const std::vector<Analysis>& analyses() {
    static const QStringList classes{"Label1o2", "NUMBEROFSTAND", "AREALHA",  "AREALPROC", "VOLUMEM3",
                                     "VOLUMEHA", "INCREMENTM3HA", "MEDELAGE", "CUTM3"};
    static const std::vector<Analysis> all{
        {"",
         -1,
         {"Analys", "Label1o2", "Grupp", "NUMBEROFSTAND", "AREALHA", "AREALPROC", "VOLUMEM3", "VOLUMEHA", "MEASUREHA",
          "MEASUREM3"}},
        {"Ägoslag", 0, {"Label1o2", "NUMBEROFSTAND", "AREALHA", "AREALPROC", "VOLUMEM3", "VOLUMEHA", "INCREMENTM3HA"}},
        {"Åldersklasser", 1, QStringList{"Grupp", "LABEL2"} + classes.mid(1)},
        {"Huggningsklasser", 2, classes},
        {"Målklasser", 3, classes},
        {"Trädslag", 4, {"Label1o2", "VOLUMEM3", "VOLUMEHA", "AREALHA", "AREALPROC", "INCREMENTM3HA", "MEDELAGE"}},
        {"Naturvårdsklasser", 5, classes},
        {"Avverkning", 6, {"Label1o2", "NUMBEROFSTAND", "MEASUREHA", "MEASUREM3", "VOLUMEHA"}},
        {"Skogsvård", 7, {"Label1o2", "Grupp", "NUMBEROFSTAND", "MEASUREHA"}},
        {"Smör-redovisning", 15, classes}};
    return all;
}

const Analysis* analysisOf(int type) {
    const auto found = std::find_if(analyses().begin(), analyses().end(),
                                    [&](const Analysis& analysis) { return analysis.type == type; });
    return found == analyses().end() ? nullptr : &*found;
}

bool isGrouped(int type) {
    return type == 1 || type == 7;
}

QString labelOf(const Resultat& row) {
    const QString first = row.LABEL1.text().trimmed(), second = row.LABEL2.text().trimmed();
    switch (row.TYPE) {
    case 2:
    case 5:
    case 15:
        return second.isEmpty() ? first : second;
    case 6:
    case 7:
        return first + QStringLiteral(", ") + second;
    default:
        return first;
    }
}

QString measureTiming(int priority, const Fast& property) {
    if (priority <= 0)
        return QStringLiteral("Förfallen");
    if (property.PRIORITET)
        return QString::number(property.YEAR + priority - 1);
    static const char* const periods[] = {"Omg.", "Inom 5 år", "Inom 10 år", "Efter 10 år"};
    return QString::fromUtf8(periods[std::min(priority, 4) - 1]);
}
