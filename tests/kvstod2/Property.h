// The sample property's stands and code registers in a scratch folder, made from the installation's sources.
#pragma once

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "kvstod2/registers/HelpRegisters.h"
#include <QTemporaryDir>
#include <memory>
#include <vector>

class Property {
public:
    Property();

    QString programFolder() const { return home_->path(); }
    QString folder() const { return home_->filePath(QStringLiteral("Ekbacken")); } // the property's own
    QString registers() const { return home_->filePath(QStringLiteral("helpreg")); }

    Fast fast;
    std::vector<Avd> stands; // in key order
    HelpRegisters::Tables tables;

    Avd& stand(const char* parcel, const char* number, int layer = 0);
    // All stands into AV22024.btr.
    void store() const;

private:
    std::unique_ptr<QTemporaryDir> home_;
};

// A record without anything in it.
Avd emptyStand();
