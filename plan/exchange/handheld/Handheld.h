// A handheld that the user has chosen, connected as long as the object lives. On it the field program has a folder with
// kartor.lst, its list of maps, and a folder for each property.
#pragma once

#include "platform/devices/DeviceStore.h"

#include <QStringList>
#include <memory>

class Handheld {
public:
    enum Kind {
        Portable,   // found by the support library, which also knows where its map folder is
        Drive,      // a memory card, or a phone that is shown as a folder
        DesktopSync // the old kind, whose programs tell in an ini file where their folders are
    };
    Handheld(Kind kind, const QString& name, const QString& drive = {}) : kind(kind), name(name), drive(drive) {}
    virtual ~Handheld() = default;
    Handheld(const Handheld&) = delete;
    Handheld& operator=(const Handheld&) = delete;

    const Kind kind;
    const QString name;
    const QString drive; // the folder that a drive is

    // Before anything else; offers to make what a new card lacks. False when there are none, or the user has given up.
    // Until then a drive's folders are named from its own on.
    virtual bool FindDeviceFolders() = 0;

    // Folders are named from the one with kartor.lst on: "", "Ekbacken", "Raster\Anpassad".
    virtual std::vector<DeviceStore::Entry> list(const QString& folder) = 0;
    virtual bool makeFolder(const QString& folder) = 0;   // with its parents; true also when it was there
    virtual bool removeFolder(const QString& folder) = 0; // with the files in it

    // Both replace a file only when the new one is whole. Nothing is called by a name that is more than a name.
    bool fetch(const QString& folder, const QString& name, const QString& localFile);
    bool send(const QString& localFile, const QString& folder, const QString& name);
    virtual bool removeFile(const QString& folder, const QString& name) = 0;

    // Files of a folder that fit a mask, such as "*.kar"; several between ";".
    QStringList files(const QString& folder, const QString& masks);
    bool hasFile(const QString& folder, const QString& name);

protected:
    virtual bool doFetch(const QString& folder, const QString& name, const QString& localFile) = 0;
    virtual bool doSend(const QString& localFile, const QString& folder, const QString& name) = 0;
};

// The list of maps on a drive, whole: the one that was chosen last, else one near its top. Empty when there is none.
QString mapListOn(const QString& drive);

// The device with this id of the support library's; null after a message.
std::unique_ptr<Handheld> openPortable(const QString& id, const QString& name);
std::unique_ptr<Handheld> openDrive(const QString& root, const QString& name);
std::unique_ptr<Handheld> openDesktopSync(); // null: none answers
