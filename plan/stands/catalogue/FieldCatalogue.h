// The project's field catalogue, PLAN/AktivaFa.Lst: what each field of the stand register is called and where it is
// used. One line a field, "AREAL ; Areal (ha) ; 10100", the flags in the order of the members below.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <optional>
#include <vector>

struct CatalogueField {
    QString field; // the register's name
    QString name;  // what people see
    bool table = false, form = false, filter = false, isProtected = false, exported = false;
};

QString AktivaFaltFil(const TActProjPara& project = activeProject());

// The delivered one when there is none. Nothing when that is missing too, or when there is an `error`: then every field
// is used as the register defines it. One that cannot be read must not be written over.
std::optional<std::vector<CatalogueField>> readFieldCatalogue(const QString& path, QString* error = nullptr);
bool writeFieldCatalogue(const QString& path, const std::vector<CatalogueField>& fields, QString* error = nullptr);

// A name as conditions and formulas write it: its letters and digits only.
QString asWord(const QString& name);

// The fields that conditions and formulas may use, as two parallel lists: their words and the register's names. Fields
// that share a name are told apart by the register's name behind it: "Uttag1", "Uttag1_UTGV1".
void LasFilterFalt(QStringList& displayNames, QStringList& fieldNames, TDataModule1& plan);
