#include "platform/devices/Email.h"

#include "platform/base/Paths.h"
#include "platform/base/Settings.h"

namespace {

void tell(const std::function<void()>& event) {
    if (event)
        event();
}

const SMapi::Functions& mapi() {
    if (!TEmail::MapiAvail())
        throw EMapiUnavailable();
    return SMapi::functions();
}

QString defaultProfile() {
    const QString value = QStringLiteral("DefaultProfile"),
                  newer = QStringLiteral("Software\\Microsoft\\Windows NT\\CurrentVersion\\Windows Messaging "
                                         "Subsystem\\Profiles"),
                  older = QStringLiteral("Software\\Microsoft\\Windows Messaging Subsystem\\Profiles");
    return Settings::text(Settings::exists(newer, value) ? newer : older, value);
}

// "resultatrapport.zip" becomes "trapport.zip".
QString shortName(QString name) {
    constexpr qsizetype longest = 12, stem = 8;
    if (name.size() <= longest)
        return name;
    if (const qsizetype point = name.indexOf(u'.'); point > stem)
        name = name.sliced(point - stem);
    name = name.right(longest);
    while (name.startsWith(u'.'))
        name.remove(0, 1);
    return name;
}

} // namespace

TEmail::~TEmail() {
    if (session_ && MapiAvail())
        Logoff();
}

int TEmail::report(int code) const {
    if (code != SMapi::Success && OnMapiError)
        OnMapiError(code);
    return code;
}

int TEmail::Logon() {
    const SMapi::Functions& all = mapi();
    if (session_)
        return SMapi::Success;
    if (UseDefProfile)
        Profile = defaultProfile();
    tell(OnBeforeLogon);
    const int flags = (NewSession ? SMapi::NewSession : 0) | (DownLoadFirst ? SMapi::ForceDownload : 0);
    int code = all.MAPILogon(Profile, Password, flags, session_);
    if (code != SMapi::Success)
        code = all.MAPILogon({}, {}, flags | SMapi::LogonUi, session_);
    if (code == SMapi::Success)
        tell(OnAfterLogon);
    return report(code);
}

int TEmail::Logoff() {
    const SMapi::Functions& all = mapi();
    if (!session_)
        return SMapi::Success;
    tell(OnBeforeLogoff);
    const int code = all.MAPILogoff(std::exchange(session_, 0));
    tell(OnAfterLogoff);
    return code;
}

int TEmail::SendMail() {
    return deliver(mapi().MAPISendMail, 0, OnBeforeSendMail, OnAfterSendMail);
}

int TEmail::SaveMail() {
    return deliver(mapi().MAPISaveMail, UseLongMessageID ? SMapi::LongMessageId : 0, OnBeforeSaveMail, OnAfterSaveMail);
}

int TEmail::deliver(const Operation& operation, int flags, const std::function<void()>& before,
                    const std::function<void()>& after) {
    const bool wasOpen = session_ != 0;
    if (Logon() != SMapi::Success)
        return report(SMapi::LoginFailure);
    SMapi::Message message;
    int code = write(message);
    if (code == SMapi::Success) {
        tell(before);
        if (ShowDialog || message.recipients.empty())
            flags |= SMapi::Dialog;
        code = report(operation(session_, message, flags));
        if (code == SMapi::Success)
            tell(after);
    }
    if (!wasOpen)
        Logoff();
    return code;
}

int TEmail::write(SMapi::Message& message) {
    message.subject = Subject;
    message.text = Text;
    message.receipt = Acknowledge;
    for (const auto& [names, kind] :
         {std::pair(&Recipient, SMapi::Recipient::To), {&CC, SMapi::Recipient::Cc}, {&Bcc, SMapi::Recipient::Bcc}})
        if (const int code = resolve(*names, kind, message.recipients))
            return code;
    for (const QString& path : Attachment) {
        if (!Paths::fileExists(path))
            return report(SMapi::AttachmentNotFound);
        const QString name = Paths::nameOf(path);
        message.files.push_back({Paths::resolve(path), TruncAttFN ? shortName(name) : name});
    }
    return SMapi::Success;
}

int TEmail::resolve(QStringList& names, SMapi::Recipient::Class kind, std::vector<SMapi::Recipient>& found) {
    const auto ask = mapi().MAPIResolveName;
    for (QString& name : names) {
        if (name.isEmpty())
            continue;
        SMapi::Recipient known;
        int code = ask(session_, name, 0, known);
        if (code == SMapi::AmbiguousRecipient || code == SMapi::UnknownRecipient)
            code = ask(session_, name, SMapi::Dialog, known);
        if (code != SMapi::Success && code != SMapi::Failure)
            return report(code);
        const bool bracketed =
            name.contains(u'[') && name.contains(u']') && !known.name.contains(u'[') && !known.name.contains(u']');
        if (code == SMapi::Failure) {
            known = {kind, name, name};
        } else if (bracketed) { // an address as it is
            QString plain = name;
            plain.remove(plain.indexOf(u'['), 1).remove(plain.indexOf(u']'), 1);
            known = {kind, plain, plain};
        } else {
            name = known.name;
            known = {kind, known.name, known.address.isEmpty() ? known.name : known.address};
        }
        found.push_back(known);
    }
    return SMapi::Success;
}

bool openLetter(TEmail& letter, QString* error) {
    letter.ShowDialog = true;
    try {
        const int code = letter.SendMail();
        if (code != SMapi::Success)
            *error = code == SMapi::AttachmentNotFound ? QStringLiteral("bilagan finns inte")
                     : code == SMapi::Failure
                         ? QStringLiteral("datorn har inget e-postprogram, eller så kan det inte öppnas")
                         : QStringLiteral("e-postprogrammet svarar med felkod %1").arg(code);
        return code == SMapi::Success;
    } catch (const EMapiUnavailable&) {
        *error = QStringLiteral("datorn har inget e-postprogram");
        return false;
    }
}
