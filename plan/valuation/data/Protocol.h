// A valuation's protocol (*.mv): its settings, a comment, and the two templates that it uses. An ini file; what others
// have written in it stays.
#pragma once

#include "plan/valuation/data/ValuationSettings.h"

#include <QStringList>

struct Protocol {
    ValuationSettings settings;
    QStringList comment;
    QString managementTemplate, exchangeTemplate; // full names; empty: none named

    // What the file lacks or what cannot be read keeps its default.
    static Protocol read(const QString& path);
    bool write(const QString& path, QString* error) const;
};

// Whether a valuation may write its settings or shares into a file: it is missing or empty, or holds such already. The
// files of a property from elsewhere can name any other; it keeps what it has. False with the reason.
bool takesValuation(const QString& path, QString* error = nullptr);
