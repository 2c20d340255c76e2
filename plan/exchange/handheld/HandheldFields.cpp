#include "plan/exchange/handheld/HandheldFields.h"

#include <QStringList>

HandheldField handheldField(const QString& field) {
    static const HandheldField renamed[] = {{QStringLiteral("HTSL"), QStringLiteral("tslheight"), 0.1},
                                            {QStringLiteral("DIAMTSL"), QStringLiteral("tsldiam"), 0.1},
                                            {QStringLiteral("STAMTSL"), QStringLiteral("tslstems")},
                                            {QStringLiteral("GYTSL"), QStringLiteral("tslbasalarea")}};
    for (const HandheldField& family : renamed)
        if (field.size() == family.field.size() + 1 && field.startsWith(family.field))
            return {field, family.attribute + field.back(), family.unit};
    const bool tenths = field == QStringLiteral("DIAM") || field == QStringLiteral("HOJD");
    return {field, field.toLower(), tenths ? 0.1 : 1};
}

const std::vector<HandheldField>& handheldFields() {
    static const std::vector<HandheldField> all = [] {
        std::vector<HandheldField> fields;
        // "#" stands for 1 to `count`: all fields of 1 come before those of 2.
        const auto add = [&](const char* names, int count = 1) {
            for (int n = 1; n <= count; ++n)
                for (const QString& name : QString::fromLatin1(names).split(u' '))
                    fields.push_back(handheldField(QString(name).replace(u'#', QString::number(n))));
        };
        add("SKIFTE AVDNR AVDDEL AVDSKIKT AREAL ALDER HKL H100 BONITET VOLTOT VOLHA TILLV");
        add("TSL# TSLKOD# HTSL# DIAMTSL# GYTSL# STAMTSL#", 6);
        add("DIAM HOJD GYTA STAM MALKLASS PROCKOMB");
        add("BKOD#", 3);
        add("CUT# PRI# UTGP# TYP# UTGV#", 4);
        add("AVDGRUND JORDART YTF LUTN VEGTYP FUKTKLASS");
        add("AVDRKOD# AREALAVDRAG#HAPROC HAPROC# PROCD#", 3);
        add("Naturvarden NATURKLASS NATURTYP NATURPOINT SENASTDATUM EKOBLAD");
        fields.push_back({QStringLiteral("ls_age"), QStringLiteral("lsa")});
        return fields;
    }();
    return all;
}
