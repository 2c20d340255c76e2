#include "platform/devices/Mail.h"

#include <QProcess>
#include <QStandardPaths>

bool Mail::compose(const Letter& letter, QString* error) {
    const QString opener = QStandardPaths::findExecutable(QStringLiteral("xdg-email"));
    if (opener.isEmpty()) {
        *error = QStringLiteral("datorn har inget e-postprogram (xdg-email saknas)");
        return false;
    }
    // An argument list, never a command line: whatever stands in the letter stays text.
    QStringList arguments{QStringLiteral("--utf8")};
    if (!letter.subject.isEmpty())
        arguments << QStringLiteral("--subject") << letter.subject;
    if (!letter.text.isEmpty())
        arguments << QStringLiteral("--body") << letter.text;
    for (const QString& file : letter.attachments)
        arguments << QStringLiteral("--attach") << file;
    if (!letter.to.isEmpty() && !letter.to.startsWith(u'-'))
        arguments << letter.to;
    if (QProcess::startDetached(opener, arguments))
        return true;
    *error = QStringLiteral("%1 kan inte startas").arg(opener);
    return false;
}
