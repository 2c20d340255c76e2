// Letters in the user's own mail program.
#pragma once

#include <QStringList>

namespace Mail {

struct Letter {
    QString to = {}, subject = {}, text = {};
    QStringList attachments = {}; // files that stay until the mail program has read them
};

// Opens a new letter for the user to finish and send. False with the reason; the program may still be starting when
// this returns.
bool compose(const Letter& letter, QString* error);

} // namespace Mail
