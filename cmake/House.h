// What nearly every file of the house includes, read first and precompiled (Rooms.cmake). A file still names what it
// uses itself. Nothing of the house's own belongs here: a change would build everything anew.
#if defined(__cplusplus) && defined(QT_CORE_LIB)
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <variant>
#include <vector>

#include <QByteArray>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QObject>
#include <QString>
#include <QStringList>
#include <QVariant>
#endif
