// Files packed into one: a zip archive, or a cabinet when the name ends in ".cab". What stood under the name stays
// until finish(); without it, and after a failure, nothing has changed.
//
//     if (const auto archive = Archive::create(path, &error); !archive || !archive->add("Ekbacken/KART.INI", bytes) ||
//     ...
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <memory>

class Archive {
public:
    static std::unique_ptr<Archive> create(const QString& path, QString* error); // null: no file can be made there
    virtual ~Archive() = default;

    // Names have "/" between their folders.
    virtual bool add(const QString& name, QByteArrayView bytes, const QDateTime& written) = 0;
    virtual bool finish() = 0;
    QString error() const { return error_; }

protected:
    bool fail(const QString& error) {
        error_ = error;
        return false;
    }
    QString error_;
};
