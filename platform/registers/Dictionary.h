// A dictionary (FILE.DDF): under which alias which register file is found. Shared by all programs: each question is
// answered from the file, so a running program follows a change at once. Files below the dictionary's parent folder
// are kept relative to it, and the whole folder can be moved.
#pragma once

#include "platform/registers/Status.h"
#include <QMap>
#include <QString>

class Dictionary {
public:
    explicit Dictionary(const QString& folder); // made with the first alias that is set

    QString file(const QString& alias) const; // empty when unknown; aliases in any case
    [[nodiscard]] RegisterStatus setFile(const QString& alias, const QString& path);
    [[nodiscard]] RegisterStatus setFiles(const QMap<QString, QString>& pathsByAlias); // all or none

private:
    QString path_, base_;
};
