// Files that change together on a handheld: without done() each old one comes back, and new ones go.
//
//     Sending sending(device, "Ekbacken");
//     if (sending.send(files))
//         sending.done();
#pragma once

#include "plan/exchange/handheld/Handheld.h"

#include <QTemporaryDir>

class Sending {
public:
    Sending(Handheld& device, const QString& folder) : device_(device), folder_(folder) {}
    ~Sending() { takeBack(); }
    Sending(const Sending&) = delete;
    Sending& operator=(const Sending&) = delete;

    // Into the folder, under their own names, with their progress. False when the user has stopped it or, after a
    // message, one cannot be sent.
    bool send(const QStringList& files);
    // One file, to any folder. `old` comes from keepOld().
    bool send(const QString& file, const QString& folder, const QString& name, const QString& old);
    // From the folder. False, after a message, when it stays there.
    bool remove(const QString& name);
    // Fetches what is there under a name; `old` is empty when there is nothing. False when it cannot be fetched.
    bool keepOld(const QString& folder, const QString& name, QString& old);
    void done() { sent_.clear(); }

private:
    bool takeBack();                  // false when the device does not let it
    bool failed(const QString& name); // takes all back and tells: false
    struct Sent {
        QString folder, name, old;
    };
    Handheld& device_;
    const QString folder_;
    const QTemporaryDir old_;
    std::vector<Sent> sent_;
    int kept_ = 0;
};
