#include "plan/exchange/handheld/Sending.h"

#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

Sending::~Sending() {
    for (auto sent = sent_.rbegin(); sent != sent_.rend(); ++sent)
        if (sent->old.isEmpty())
            device_.removeFile(sent->folder, sent->name);
        else
            device_.send(sent->old, sent->folder, sent->name);
}

bool Sending::keepOld(const QString& folder, const QString& name, QString& old) {
    old.clear();
    if (!device_.hasFile(folder, name))
        return true;
    old = old_.filePath(QString::number(kept_++));
    return device_.fetch(folder, name, old);
}

bool Sending::send(const QString& file, const QString& folder, const QString& name, const QString& old) {
    if (!old.isEmpty() && Files::readAll(old) == Files::readAll(file))
        return true;
    sent_.push_back({folder, name, old});
    return device_.send(file, folder, name);
}

bool Sending::send(const QStringList& files) {
    LongRun run(QStringLiteral("Uppdaterar filer i handdatorn..."), files.size());
    for (const QString& file : files) {
        const QString name = Paths::nameOf(file);
        run.setText(name + QStringLiteral("..."));
        if (!run.step(0))
            return false;
        if (QString old; !keepOld(folder_, name, old) || !send(file, folder_, name, old)) {
            ShowError(QStringLiteral("%1 kan inte kopieras till handdatorn. Där är allt som förut.").arg(name));
            return false;
        }
        run.step();
    }
    return !run.cancelled();
}
