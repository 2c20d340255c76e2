#include "platform/rtf/PlainText.h"

#include <gtest/gtest.h>

TEST(RtfToText, KeepsTheDocumentsCharactersAndNothingElse) {
    const struct {
        QByteArray rtf, plain;
        RtfStatus status;
    } cases[] = {
        {"{\\rtf1\\ansi Hello\\par World}", "Hello\nWorld", RtfStatus::Ok},
        {"{\\rtf1{\\fonttbl{\\f0 Arial;}}{\\*\\generator Qt;}{\\nosuch kept}\\f0\\fs20 Gr\\'e5 al\\tab \\'E5}",
         "kept" "Gr\xE5 al\t\xE5", RtfStatus::Ok},
        {"{\\rtf1 a\r\nb \\{c\\} \\ldblquote d\\rdblquote}", "ab {c} \"d\"", RtfStatus::Ok},
        {"{\\rtf1 \\u229?}", "?", RtfStatus::Ok},
        {"{\\rtf1 \\bin3 {}\\x}", "{}\\x", RtfStatus::Ok},
        {"{\\rtf1{\\pict\\bin2 }}text}after}", "", RtfStatus::StackUnderflow},
        {"{\\rtf1 {open}", "", RtfStatus::UnmatchedBrace},
        {"{\\rtf1 }}", "", RtfStatus::StackUnderflow},
        {"{\\rtf1 \\'g1}", "", RtfStatus::InvalidHex},
        {"{\\rtf1 text\\", "", RtfStatus::EndOfText},
    };
    for (const auto& c : cases) {
        QByteArray plain;
        EXPECT_EQ(RtfToText(c.rtf, plain), c.status) << c.rtf.constData();
        EXPECT_EQ(plain, c.plain) << c.rtf.constData();
    }
}

TEST(RtfToText, PlainTextsPassAndOneBraceMayBeForgotten) {
    EXPECT_EQ(plainTextOf("Spara {torrakorna}"), "Spara {torrakorna}");
    EXPECT_EQ(plainTextOf("{\\rtf1 Spara torrakorna"), "Spara torrakorna");
    EXPECT_EQ(plainTextOf("{\\rtf1 \\'zz}"), "{\\rtf1 \\'zz}");
}
