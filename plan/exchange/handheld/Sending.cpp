#include "plan/exchange/handheld/Sending.h"

#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

bool Sending::takeBack() {
    bool done = true;
    for (auto sent = sent_.rbegin(); sent != sent_.rend(); ++sent)
        if (sent->old.isEmpty())
            done = (device_.removeFile(sent->folder, sent->name) || !device_.hasFile(sent->folder, sent->name)) && done;
        else
            done = device_.send(sent->old, sent->folder, sent->name) && done;
    sent_.clear();
    return done;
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
    if (!device_.send(file, folder, name))
        return false; // the old one is still there
    sent_.push_back({folder, name, old});
    return true;
}

bool Sending::failed(const QString& name) {
    ShowError(QStringLiteral("%1 kan inte kopieras till handdatorn. ").arg(name) +
              (takeBack() ? QStringLiteral("Där är allt som förut. Kontrollera att den har plats och inte är "
                                           "skrivskyddad.")
                          : QStringLiteral("Den svarar inte, och där kan nu ligga både gamla och nya filer: "
                                           "anslut den och gör om det.")));
    return false;
}

bool Sending::remove(const QString& name) {
    QString old;
    if (!keepOld(folder_, name, old) || (!old.isEmpty() && !device_.removeFile(folder_, name)))
        return failed(name);
    if (!old.isEmpty())
        sent_.push_back({folder_, name, old});
    return true;
}

bool Sending::send(const QStringList& files) {
    LongRun run(QStringLiteral("Uppdaterar filer i handdatorn..."), files.size());
    for (const QString& file : files) {
        const QString name = Paths::nameOf(file);
        run.setText(name + QStringLiteral("..."));
        if (!run.step(0))
            return false;
        if (QString old; !keepOld(folder_, name, old) || !send(file, folder_, name, old))
            return failed(name);
        run.step();
    }
    return !run.cancelled();
}
