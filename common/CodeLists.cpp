#include "common/CodeLists.h"
#include "platform/base/Ini.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include <QMap>

namespace {

// As they stand in the ini file. An empty first entry: code 0 means none.
const std::pair<const char*, const char*> builtInLists[] = {
    {"CSV_AGOSLAG_GRUPPKOD", "Produktiv skogsmark;Impediment;Inägomark;Övrig landareal;Vatten"},
    {"CSV_ATGARDSALTERNATIV",
     ";Grundförslag;Högre alternativ;Lägre alternativ;Följdåtgärd;Ytterligare åtgärd;Planerad;Utförd;Alternativ"},
    {"CSV_ATGARDS_ENHETER", ";m3sk;ha;m;st;stammar"},
    {"CSV_BARIGHETSTYPER", ";Tjällossning;Efter lätt regn;Torr mark, sommar;Lätt tjälad mark;Tjälad mark"},
    {"CSV_BESKRIVNING_KLASS",
     "Övrigt;Trädslag;Skador;Utförda "
     "åtgärder;Markbeskrivning;Ägoslag;Hjälpord;Lägeskoder;Slutenhet;Tidpunkt;Karaktär;Hänsynsområde"},
    {"CSV_BESTANDSNUMMERTYPER", "Skifte / beståndsnummer;Karta / XX YY;Karta / XXX YYY"},
    {"CSV_BRANDKLASSER", ";(A) Brinner Aldrig;(S) Brinner Sällan;(I) Brinner Ibland;(O) Brinner Ofta"},
    {"CSV_DIAMETERTYPER", "Da, Aritmetisk diameter;Dg, Grundytans medeldiameter;Dgv, Grundytevägd diameter"},
    {"CSV_FUKTIGHETSKLASSER", ";Torr;Frisk;Fuktig;Blöt"},
    {"CSV_GRUNDFORHALLANDEN", ";Mycket goda;Goda;Medelgoda;Dåliga;Mycket dåliga"},
    {"CSV_HOJDTYPER", "Hg, Aritmetisk medelhöjd;Hgv, Grundytevägd medelhöjd;Öh,Övre höjd"},
    {"CSV_HUGGNINGSKLASSER", ";K1;K2;R1;R2;G1;G2;S1;S2;S3;E1;E2;E3"},
    {"CSV_JORDARTER",
     ";Morän grusig (1);Morän sandig (2);Morän sandig-mo (3);Morän moig mjälig lerig (4);Sediment grusig (5);Sediment "
     "grovsand (6);Sediment mellansand (7);Sediment grovmo (8);Sediment finmo mjäla lera (9);Torv (10)"},
    {"CSV_LEGENDSTORLEKAR", "Mycket liten;Liten;Normal;Stor;Mycket stor"},
    {"CSV_LUTNINGSKLASSER",
     ";Plan mark 0-6 °;Mellanklass 6-10 °;Måttlig lutning 11-18 °;Mellanklass 19-27 °;Stark lutning >27 °"},
    {"CSV_MALKLASSER", ";PG;PF;NS;NO"},
    {"CSV_MARKSLAG", ";Fastmark;Torvmark"},
    {"CSV_NATURTYPER",
     ";nystörda marker i unga successionsfaser (1);ofta/omfattande brandstörda marker normalt (2);sällan/småskaligt "
     "störda marker, normalt beväxta (3);ädellövskog av alm, lönn/lind/ask med inbladning (4);vattenståndsstörda "
     "skogav av al, björk eller sälg (5);"
     "kulturpåverkade skogar präglade av pågående (6);bokskogar med inblandning av andra lövträd (7)"},
    {"CSV_NATURVARDEN", ";Bevarande;Nyskapande"},
    {"CSV_PDX_AVD_TLG", "notering;naturvård;produktionsmål;åtgärdskommentar"},
    {"CSV_PDX_FAST_TLG", "allmänt;produktionsmål;naturvård"},
    {"CSV_SKIKT", ";Fröträd/Överståndare;Underbestånd;Avvikande del 1;Avvikande del 2;Avvikande del 3"},
    {"CSV_SYSTEMKODSTYPER", "Kvistrama;ÖSI-Koder;Egna koder;Standard koder;SVS-koder"},
    {"CSV_TILLVAXTSTYPER", "Tillväxtprocent;ÖSI-Tillväxt;Funktioner;Riksskogstaxeringen"},
    {"CSV_TSL_KVALITETER", ";Mycket god;God;Normal;Dålig;Mycket dålig"},
    {"CSV_VEGETATIONSTYPER", ";Högörttyp utan ris (1);Högörttyp med ris (2);Lågörttyp utan ris (3);Lågörttyp med ris "
                             "(4);Mark utan fältskikt (5);Bredbladig grästyp + örnbräken (6);"
                             "Smalbladig grästyp (7);Starr - fräkentyp (8);Blåbärstyp (9);Lingontyp (10);Kråkbär - "
                             "ljungtyp (11);Fattig ristyp (12);Lavriktyp (13);Lavtyp (14);Lågörttyp (15);"
                             "Högörttyp (16);Frisk rikört kalkkrävande flora (17);Blåbär/fräken (18);Högstarr "
                             "(19);Klotstarr (20);Odon/lingon/skvattram (21);Lågstarr (22);Rosling/tranbär (23)"},
    {"CSV_YTSTRUKTURER",
     ";Mycket jämn markyta;Lite ojämn markyta;Något ojämn markyta;Ojämn markyta;Mycket ojämn markyta"},
};

QMap<QString, QStringList>& read() {
    static QMap<QString, QStringList> lists;
    return lists;
}

CIni& ini() {
    static std::unique_ptr<CIni> file;
    if (read().isEmpty()) // the first question since the start or a reload
        file = std::make_unique<CIni>(Paths::join(Paths::programFolder(), QStringLiteral("kvstod.ini")));
    return *file;
}

} // namespace

QString CodeLists::builtIn(const QString& name) {
    for (const auto& [known, text] : builtInLists)
        if (name == QLatin1String(known))
            return QString::fromUtf8(text);
    return {};
}

QStringList CodeLists::names() {
    QStringList all;
    for (const auto& entry : builtInLists)
        all << QLatin1String(entry.first);
    return all;
}

const QStringList& CodeLists::list(const QString& name) {
    return fromIni(QStringLiteral("kvconst"), name);
}

const QStringList& CodeLists::fromIni(const QString& section, const QString& name) {
    const QString key = section + u'/' + name;
    if (const auto it = read().constFind(key); it != read().constEnd())
        return *it;
    const QStringList found = Text::split(ini().value(section, name, builtIn(name)));
    return *read().insert(key, found);
}

const QStringList& CodeLists::CuttingClasses() {
    const QString section = QStringLiteral("cutting classes"), key = section;
    if (const auto it = read().constFind(key); it != read().constEnd())
        return *it;
    QStringList found;
    const int count = qBound(0, ini().intValue(section, QStringLiteral("count"), 31), 1000);
    for (int i = 0; i < count; ++i)
        found << ini().value(section, QString::number(i));
    return *read().insert(key, found);
}

void CodeLists::reload() {
    read().clear();
}

const QStringList& CodeLists::speciesGroups() {
    static const QStringList groups{"Tall", "Gran", "Löv", "Contorta", "Ek", "Bok", "Björk"};
    return groups;
}
const QStringList& CodeLists::assortmentUnits() {
    static const QStringList units{"m3to", "m3fub", "m3fpb", "m3sk", "m3s", "st", "kg"};
    return units;
}
const QStringList& CodeLists::resourceUnits() {
    static const QStringList units{"m3", "m3fpb", "m3fub", "m3sk",  "m3to", "m3s", "km", "m",
                                   "dm", "ha",    "m2",    "styck", "avd",  "ton", "kg"};
    return units;
}
const QStringList& CodeLists::timeUnits() {
    static const QStringList units{"År", "Månad", "Dag", "Timme", "Minut", "G0", "G15", "Ingen"};
    return units;
}

QString CodeLists::KodText(int n, const QStringList& list) {
    return n >= 0 && n < list.size() ? list[n] : QString::number(n);
}
