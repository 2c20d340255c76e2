// "Egen definierade": outputs or inputs that a run's window takes from a settings file of their own ("Eu", "Oi").
#pragma once

#include <QString>
#include <QStringList>
#include <map>

class QCheckBox;
class QComboBox;

namespace RunList {

// The files of that kind, and whether the run's settings name one of them.
void fill(QComboBox& files, QCheckBox& own, const QString& kind, const std::map<char, QString>& links);
QStringList rows(const QString& kind, const QString& spec, QStringView key); // values of "EXPORT:"; none: no such file
QString folder(const QString& given); // the whole path, as people are shown it; the map's folder without one
void tell(const QString& spec, const QString& head, const QStringList& rows);

} // namespace RunList
