// Per-user settings: a tree of keys with named values, found whatever their case. They lie in one file of the user's
// configuration folder that all programs share while they run; GRANSYN_SETTINGS names another file.
#pragma once

#include <QString>
#include <QStringList>

namespace Settings {

// The root under which the house keeps everything: "SOFTWARE\Kvistrama\Gransyn\Settings".
inline const QString root = QStringLiteral("SOFTWARE\\Kvistrama\\Gransyn\\Settings");

// `key` is a path with "\" from the root of the user's settings, such as root + "\\Projekt".
QString text(const QString& key, const QString& name, const QString& otherwise = {});
int integer(const QString& key, const QString& name, int otherwise);
bool boolean(const QString& key, const QString& name, bool otherwise);
bool exists(const QString& key, const QString& name);
QStringList names(const QString& key);

void setText(const QString& key, const QString& name, const QString& value);
void setInteger(const QString& key, const QString& name, int value);
void setBoolean(const QString& key, const QString& name, bool value);
void removeKey(const QString& key);

// Written at once by every setter; this tells whether the last write succeeded, and reload() forgets what was read.
bool writable();
void reload();
void setFile(const QString& path); // for tests

} // namespace Settings
