// The support library for C++ hosts: texts as QString, and its messages as the host's own. The other functions are
// called as kvstod2.h has them.
#pragma once

#include "kvstod2/kvstod2.h"
#include "platform/base/Messages.h"
#include <QString>

namespace SupportLibrary {

// Once, when the host has installed its message port.
inline void showMessages() {
    kvSetMessageHandler([](void*, int kind, const char* caption, const char* text) {
        const QString words = QString::fromUtf8(text), title = QString::fromUtf8(caption);
        if (kind == KvError)
            messages().error(words, title);
        else if (kind == KvWarning)
            messages().warning(words, title);
        else
            messages().info(words, title);
    });
}

inline int setPaths(const QString& programFolder, const QString& projectFolder, const QString& property,
                    const QString& standFile) {
    return SetPaths(programFolder.toUtf8().constData(), projectFolder.toUtf8().constData(),
                    property.toUtf8().constData(), standFile.toUtf8().constData());
}
inline int setDefaultProperty(const QString& programFolder, const QString& projectFolder, const QString& property,
                              const QString& year) {
    return SetDefaultFastighet(programFolder.toUtf8().constData(), projectFolder.toUtf8().constData(),
                               property.toUtf8().constData(), year.toUtf8().constData());
}
inline int cloneFreeTexts(const QString& planFolder) {
    return CloneFritext(planFolder.toUtf8().constData());
}
inline void log(const QString& text) {
    DBGMessage(0, text.toUtf8().constData());
}

// Code registers 0 to 8; an empty text for another number.
inline QString registerPath(int number) {
    return QString::fromUtf8(hrQueryPath(number));
}
inline QString registerAlias(int number) {
    return QString::fromUtf8(hrQueryAlias(number));
}
inline QString registerFileName(int number) {
    return QString::fromUtf8(hrQueryFilename(number));
}
inline bool setRegisterPath(int number, const QString& path) {
    return hrSetPath(number, path.toUtf8().constData()) == 1;
}

inline double meanDiameter(double age, const QString& h100, double idealYield, int speciesGroup) {
    return FixaDiam(nullptr, age, h100.toUtf8().constData(), idealYield, speciesGroup);
}
inline QString economicMapSheet(int easting, int northing) {
    char text[16];
    return QString::fromUtf8(text, Ekoblad(easting, northing, text, sizeof text));
}

} // namespace SupportLibrary
