// What mail programs offer other programs: Simple MAPI, as far as letters are written with it. Here a new letter opens
// in the user's mail program; another system, or a test, puts its own functions into the table.
#pragma once

#include <QString>
#include <functional>
#include <vector>

namespace SMapi {

// Numbers of the published interface.
enum Code {
    Success = 0,
    Failure = 2,
    LoginFailure = 3,
    AttachmentNotFound = 11,
    UnknownRecipient = 14,
    AmbiguousRecipient = 21,
    NotSupported = 26
};
enum Flag { LogonUi = 0x1, NewSession = 0x2, Dialog = 0x8, ForceDownload = 0x1000, LongMessageId = 0x4000 };

struct Recipient {
    enum Class { To = 1, Cc, Bcc } kind = To;
    QString name, address;
};
struct File {
    QString path, name; // as it is, and as the letter calls it
};
struct Message {
    QString subject, text;
    bool receipt = false;
    std::vector<Recipient> recipients;
    std::vector<File> files;
};
using Session = quintptr; // 0: none

struct Functions {
    std::function<int(const QString& profile, const QString& password, int flags, Session& session)> MAPILogon;
    std::function<int(Session session)> MAPILogoff;
    std::function<int(Session session, const Message&message, int flags)> MAPISendMail, MAPISaveMail;
    std::function<int(Session session, const QString& name, int flags, Recipient& found)> MAPIResolveName;
};
// No MAPISendMail: this computer has no mail program.
Functions& functions();

} // namespace SMapi
