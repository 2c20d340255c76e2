// A letter on its way through the user's mail program. Each operation gives a code of Simple MAPI, 0 when it went well;
// without a mail program it throws EMapiUnavailable.
//
//     TEmail letter;
//     letter.Recipient = {"eva@example.com"};
//     letter.Attachment = {path};
//     letter.SendMail();
#pragma once

#include "platform/devices/SMapi.h"

#include <QStringList>
#include <stdexcept>

struct EMapiUnavailable : std::runtime_error {
    EMapiUnavailable() : runtime_error("MAPI services are not available on this system") {}
};

class TEmail {
public:
    QStringList Recipient, CC, Bcc; // names that the address book knows are replaced by its own
    QStringList Attachment;         // files that stay until the mail program has read them
    QString Subject, Text, Profile, Password;
    bool ShowDialog = false;  // the user may change the letter first; always so without a recipient
    bool Acknowledge = false; // a receipt is asked for
    bool UseDefProfile = false;
    bool TruncAttFN = true;                         // attachments get names of eight letters and an ending
    bool UseLongMessageID = true;                   // a saved letter is known by up to 512 characters, not 64
    bool DownLoadFirst = false, NewSession = false; // how to log on

    std::function<void()> OnBeforeLogon, OnAfterLogon, OnBeforeLogoff, OnAfterLogoff, OnBeforeSendMail, OnAfterSendMail,
        OnBeforeSaveMail, OnAfterSaveMail;
    std::function<void(int code)> OnMapiError;

    TEmail() = default;
    ~TEmail(); // logs off
    TEmail(const TEmail&) = delete;
    TEmail& operator=(const TEmail&) = delete;

    static constexpr char Version[] = "2.09.02";
    static bool MapiAvail() { return bool(SMapi::functions().MAPISendMail); }
    int Logon();
    int Logoff();
    int SendMail(); // logs on and off again unless that was done before
    int SaveMail();

private:
    using Operation = std::function<int(SMapi::Session, const SMapi::Message&, int flags)>;
    int deliver(const Operation& operation, int flags, const std::function<void()>& before,
                const std::function<void()>& after);
    int write(SMapi::Message& message);
    int resolve(QStringList& names, SMapi::Recipient::Class kind, std::vector<SMapi::Recipient>& found);
    int report(int code) const;

    SMapi::Session session_ = 0;
};

// Opens the letter for the user to finish. False with the reason in words for the user.
bool openLetter(TEmail& letter, QString* error);
