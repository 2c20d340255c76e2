// The companies whose logos reports can bear: from the Access file reduvuzo.mdb in the folder helpreg, or from
// reduvuzo.csv there. A company's picture is helpreg/logo/KEY_1.svg or .png.
#pragma once

#include "platform/registers/Definition.h"

#include <QImage>
#include <QString>
#include <vector>

class LogoTable {
public:
    struct Company {
        int key1 = 0;
        QString key2, name;
    };
    // False after a failure worth telling; nothing there is no failure.
    bool load(const QString& folder, QString* error);
    const std::vector<Company>& companies() const { return companies_; }
    // The same for reports: the table USERS.
    static const RecordDefinition& definition();
    std::vector<QByteArray> records() const;

    void choose(int row) { current_ = row; }
    const Company* current() const;
    QImage logo(const QSizeF& millimetres) const; // of the current one; null: none

private:
    QString folder_;
    std::vector<Company> companies_;
    int current_ = 0;
};
