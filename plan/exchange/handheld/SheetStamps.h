// What the property's sheets and its fastighet.xml were like when a device and the plan last had the same ones. The
// list lies on the device: several may have the property, and their clocks go as they like. So it is known who has
// changed what since, and by `numbers` what the stands were called (DeviceNames.h). While a property is sent its list
// is gone: without one, a device may have a half set.
#pragma once

#include "plan/exchange/handheld/Handheld.h"

#include <map>

class SheetStamps {
public:
    static inline const QString fileName = QStringLiteral("kartblad.lst"),   // lines "ekba0101.kar;3f2a..."
        numbers = QStringLiteral("nummer"), origin = QStringLiteral("mapp"); // the property's folder

    static QString of(const QString& file); // of its bytes; empty when there is none
    static SheetStamps on(Handheld& device, const QString& property);

    QString stamp(const QString& name) const; // empty: not known
    void set(const QString& name, const QString& stamp);
    template <class Which> void erase(Which which) {
        std::erase_if(stamps_, [&](const auto& one) { return which(one.first, one.second); });
    }
    bool write(const QString& path) const;

private:
    std::map<QString, QString> stamps_; // by name in lower case
};
