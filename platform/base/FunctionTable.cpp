#include "platform/base/FunctionTable.h"

#include "platform/base/Paths.h"

#include <QCoreApplication>

FunctionTable::FunctionTable(const QString& library) {
    const bool bare = Paths::nameOf(library) == library;
    const QString name = Paths::extensionOf(library).compare(QLatin1String(".dll"), Qt::CaseInsensitive) == 0
                             ? Paths::withExtension(library, {})
                             : library;
    library_.setFileName(bare ? Paths::join(QCoreApplication::applicationDirPath(), name) : Paths::resolve(name));
}

bool FunctionTable::load() {
    return library_.isLoaded() || library_.load();
}
