// What the property's sheets were like when a device and the plan last had the same ones. The list lies on the device:
// several may have the property, and their clocks go as they like. So it is known who has drawn since.
#pragma once

#include "plan/exchange/handheld/Handheld.h"

#include <map>

class SheetStamps {
public:
    static inline const QString fileName = QStringLiteral("kartblad.lst"); // lines "ekba0101.kar;3f2a..."

    static QString of(const QString& sheet); // of a file's bytes; empty when there is none
    static SheetStamps on(Handheld& device, const QString& property);

    QString stamp(const QString& name) const; // empty: not known
    void set(const QString& name, const QString& stamp);
    bool write(const QString& path) const;

private:
    std::map<QString, QString> stamps_; // by name in lower case
};
