#include "platform/devices/SMapi.h"

#include <QProcess>
#include <QStandardPaths>

namespace SMapi {

// An argument list, never a command line: whatever stands in the letter stays text.
static int openLetter(const QString& opener, const Message& message) {
    QStringList arguments{QStringLiteral("--utf8")};
    if (!message.subject.isEmpty())
        arguments << QStringLiteral("--subject") << message.subject;
    if (!message.text.isEmpty())
        arguments << QStringLiteral("--body") << message.text;
    for (const File& file : message.files)
        arguments << QStringLiteral("--attach") << file.path;
    QStringList to;
    for (const Recipient& one : message.recipients) {
        if (one.address.startsWith(u'-'))
            continue;
        if (one.kind == Recipient::To)
            to << one.address;
        else
            arguments << (one.kind == Recipient::Cc ? QStringLiteral("--cc") : QStringLiteral("--bcc")) << one.address;
    }
    // It ends soon, unless it is the mail program itself: that one goes on, also when this program ends.
    constexpr int patience = 5000; // ms
    auto* process = new QProcess;
    QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
    process->setStandardOutputFile(QProcess::nullDevice());
    process->setStandardErrorFile(QProcess::nullDevice());
    process->start(opener, arguments + to);
    if (!process->waitForFinished(patience))
        return process->state() == QProcess::NotRunning ? Failure : Success;
    return process->exitStatus() == QProcess::NormalExit && process->exitCode() == 0 ? Success : Failure;
}

static Functions ofThisComputer() {
    const QString opener = QStandardPaths::findExecutable(QStringLiteral("xdg-email"));
    if (opener.isEmpty())
        return {};
    Functions all;
    all.MAPILogon = [](const QString&, const QString&, int, Session& session) { return session = 1, int(Success); };
    all.MAPILogoff = [](Session) { return int(Success); };
    all.MAPISendMail = [opener](Session, const Message& message, int) { return openLetter(opener, message); };
    all.MAPISaveMail = [](Session, const Message&, int) { return int(NotSupported); };
    all.MAPIResolveName = [](Session, const QString&, int, Recipient&) { return int(Failure); }; // as it is written
    return all;
}

Functions& functions() {
    static Functions table = ofThisComputer();
    return table;
}

} // namespace SMapi
