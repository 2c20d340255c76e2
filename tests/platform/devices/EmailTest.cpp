#include "platform/devices/Email.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "platform/base/Files.h"

namespace {

// A mail program with an address book of two.
class Email : public testing::Test {
protected:
    void SetUp() override {
        SMapi::Functions& mail = SMapi::functions();
        usual = mail;
        mail.MAPILogon = [this](const QString& profile, const QString&, int flags, SMapi::Session& session) {
            steps += QStringLiteral("logon %1 %2").arg(profile).arg(flags);
            if (profile == u"okänd")
                return int(SMapi::LoginFailure);
            session = 7;
            return int(SMapi::Success);
        };
        mail.MAPILogoff = [this](SMapi::Session) { return steps += QStringLiteral("logoff"), int(SMapi::Success); };
        mail.MAPISendMail = [this](SMapi::Session, const SMapi::Message& message, int flags) {
            sent = message;
            steps += QStringLiteral("send %1").arg(flags);
            return int(SMapi::Success);
        };
        mail.MAPIResolveName = [](SMapi::Session, const QString& name, int flags, SMapi::Recipient& found) {
            if (name == u"eva" && !flags)
                return int(SMapi::AmbiguousRecipient);
            found = {SMapi::Recipient::To, QStringLiteral("Eva Ek"), QStringLiteral("eva@example.com")};
            return int(name == u"eva" || name.contains(u'[') ? SMapi::Success : SMapi::Failure);
        };
    }
    void TearDown() override { SMapi::functions() = usual; }
    SMapi::Functions usual;
    SMapi::Message sent;
    QStringList steps;
};

TEST_F(Email, FindsItsRecipientsAndNamesItsFiles) {
    QTemporaryDir folder;
    TEmail letter;
    letter.Recipient = {"eva", "bo@example.com", ""};
    letter.CC = {"[SMTP:al@example.com]"};
    letter.Profile = QStringLiteral("okänd");
    for (const char* name : {"resultatrapport.zip", "kort.zip", "a.mycketlang"}) {
        letter.Attachment += folder.filePath(name);
        ASSERT_TRUE(Files::writeAll(letter.Attachment.last(), "x"));
    }
    EXPECT_EQ(letter.SendMail(), SMapi::Success);
    EXPECT_EQ(steps, QStringList({"logon okänd 0", "logon  1", "send 0", "logoff"}));
    QStringList to, files;
    for (const SMapi::Recipient& one : sent.recipients)
        to += QStringLiteral("%1 %2 %3").arg(one.kind).arg(one.name, one.address);
    EXPECT_EQ(to, QStringList({"1 Eva Ek eva@example.com", "1 bo@example.com bo@example.com",
                               "2 SMTP:al@example.com SMTP:al@example.com"}));
    EXPECT_EQ(letter.Recipient[0], "Eva Ek");
    for (const SMapi::File& file : sent.files)
        files += file.name;
    EXPECT_EQ(files, QStringList({"trapport.zip", "kort.zip", "a.mycketlang"}));

    int how = 0;
    SMapi::functions().MAPISaveMail = [&](SMapi::Session, const SMapi::Message&, int flags) { return how = flags, 0; };
    EXPECT_EQ(letter.SaveMail(), SMapi::Success);
    EXPECT_EQ(how, SMapi::LongMessageId);
}

TEST_F(Email, SaysWhyALetterIsNotSent) {
    TEmail letter;
    letter.Attachment = {"/finns/inte.zip"};
    int told = 0;
    letter.OnMapiError = [&](int code) { told = code; };
    EXPECT_EQ(letter.SendMail(), SMapi::AttachmentNotFound);
    EXPECT_EQ(told, SMapi::AttachmentNotFound);
    EXPECT_EQ(steps.last(), "logoff");
    SMapi::functions().MAPISendMail = {};
    EXPECT_THROW(letter.SendMail(), EMapiUnavailable);
    QString error;
    EXPECT_FALSE(openLetter(letter, &error));
    EXPECT_EQ(error, "datorn har inget e-postprogram");
}

} // namespace
