// The plan's codes in pcSKOG's. Most go by name: the plan's name for a code may be replaced by the export settings, and
// is then looked up in pcSKOG's own table. What pcSKOG does not know becomes 0 or an empty text.
#pragma once

#include <QMap>
#include <QString>

class CIni;
class PcSkogExporter;

struct CodeTables {
    QMap<int, QString> speciesNames; // by the plan's code, in small letters
    QMap<QString, int> speciesCodes; // by pcSKOG's name, in small letters
    QMap<int, QString> measureNames; // by the plan's code in the property's code system
    QMap<QString, int> measureCodes;
    QMap<QString, QString> measureTypes; // by the plan's letter, small
    QMap<int, QString> descriptions;
    QMap<int, int> descriptionLandUses; // by the plan's description code: the plan's land use
    QMap<int, int> landUses;            // by the plan's code
    QMap<int, QString> natureClasses;
    QMap<QString, std::pair<int, int>> siteRanges; // lowest and highest site index by species letter

    int species(int code) const { return speciesCodes.value(speciesNames.value(code)); }
    int measure(int code) const { return measureCodes.value(measureNames.value(code).toLower()); }
};

// Steps 1 and 2 of the export; false with a line in the error list.
bool load_transactiontables(PcSkogExporter& exporter);
bool MapLandUse(PcSkogExporter& exporter);

int SkiktCode(int layer);
int VegtypCode(int type);
QString NatureClassText(const PcSkogExporter& exporter, int natureClass);
QString SiteIndexText(const PcSkogExporter& exporter, const QString& h100); // "S28" gives "G28"
