// The support library for C++ hosts: texts as QString, and its messages as the host's own. The other functions are
// called as kvstod2.h has them.
#pragma once

#include "kvstod2/kvstod2.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include <QString>
#include <QStringList>
#include <memory>

namespace SupportLibrary {

// The library's long work as a run of the host's, with its window and its "Avbryt".
inline int showProgress(const char* text, int done, int total) {
    static std::unique_ptr<LongRun> run;
    if (!text) {
        run.reset();
        return 0;
    }
    const QString words = QString::fromUtf8(text);
    if (!run)
        run = std::make_unique<LongRun>(words, total);
    run->setText(words);
    run->setMaximum(total);
    run->moveTo(done);
    return run->cancelled();
}

inline void show(int kind, const QString& caption, const QString& text) {
    if (kind == KvError)
        messages().error(text, caption);
    else if (kind == KvWarning)
        messages().warning(text, caption);
    else
        messages().info(text, caption);
}

// Once, when the host has installed its message port.
inline void showMessages() {
    kvSetProgressHandler(showProgress);
    kvSetMessageHandler([](void*, int kind, const char* caption, const char* text) {
        show(kind, QString::fromUtf8(caption), QString::fromUtf8(text));
    });
}

inline int setPaths(const QString& programFolder, const QString& projectFolder, const QString& property,
                    const QString& standFile) {
    return SetPaths(programFolder.toUtf8().constData(), projectFolder.toUtf8().constData(),
                    property.toUtf8().constData(), standFile.toUtf8().constData());
}
// ---- pcSKOG -------------------------------------------------------------------------------------------------------

// The quoted items of one of the library's two lists.
inline QStringList pcSkogList(char* (*ask)(char* buffer, unsigned* length)) {
    unsigned length = 0;
    ask(nullptr, &length);
    QByteArray text(length, '\0');
    if (length == 0 || !ask(text.data(), &length))
        return {};
    QStringList items;
    bool inside = false;
    for (const QChar c : QString::fromUtf8(text.constData())) {
        if (c == u'"' && inside && items.last().endsWith(u'\\'))
            items.last().back() = c;
        else if (c == u'"' && (inside = !inside))
            items += QString();
        else if (c != u'"' && inside)
            items.last() += c;
    }
    return items;
}
inline QStringList pcSkogProperties() {
    return pcSkogList(pcSkogQueryProjects);
}
inline QStringList pcSkogTables() {
    return pcSkogList(pcSkogQueryParadoxTables);
}
// The folder for the property's map; empty: see the error list.
inline QString exportToPcSkog(const QString& templateProperty) {
    return QString::fromUtf8(pcSkogExport(templateProperty.toUtf8().constData()));
}

} // namespace SupportLibrary
