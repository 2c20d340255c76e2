// Municipalities and parishes by county, from lkf.ini: lines of a key and a name, "0685=Vetlanda". Codes are two digits
// within what they lie in, as a property stores them.
#pragma once

#include <QString>
#include <map>
#include <vector>

class PlaceLists {
public:
    explicit PlaceLists(const QString& path); // a missing file gives empty lists
    bool available() const;                   // there are counties, municipalities and parishes

    struct Place {
        int code;
        QString name;
    };
    using Places = std::vector<Place>; // by code
    Places municipalities(int county) const;
    Places parishes(int county, int municipality) const;

    // The code of the place with this name, whatever its case; 0: none.
    static int codeOf(const Places& places, const QString& name);
    static int currentCounty(int county) { return county == 11 ? 12 : county; } // Kristianstad went into Skåne

private:
    Places within(const QString& key) const;
    std::map<QString, QString> names_; // by key: two digits a level
};
