// Documents through the C interface, with buffers as callers have them.
#include "kvstod2/kvstod2.h"

#include "platform/base/Text.h"

#include <QByteArray>
#include <gtest/gtest.h>

namespace {

QByteArray rtf(const char* html) {
    QByteArray out(RTFFromHTML(html, nullptr, 0), '?');
    EXPECT_EQ(RTFFromHTML(html, out.data(), unsigned(out.size())), out.size());
    return out;
}

} // namespace

TEST(TextExports, HtmlBecomesRtf) {
    const char* const head = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\deflang1053{\\fonttbl{\\f0\\fnil\\fcharset0 Times New "
                             "Roman;}}\\pard\\plain\\tx0";
    const struct {
        const char *html, *body;
    } cases[] = {
        {"Spara l\xF6v", "Spara l\\'f6v"},
        {"&#229;&#xE5;&#XE4;", "\\'e5\\'e5\\'e4"},
        {"<p style=\"text-align:justify\">a</p>", "\\qj a"},
        {"<p style=\"text-align:justified\">a</p>", "\\qj a"},
    };
    for (const auto& one : cases)
        EXPECT_EQ(rtf(one.html), QByteArray(head) + one.body + '}') << one.html;

    char small[12];
    memset(small, '?', sizeof small);
    EXPECT_GT(RTFFromHTML("a", small, 10), 10);
    EXPECT_EQ(QByteArray(small, 12), "{\\rtf1\\ans??");
    EXPECT_EQ(RTFFromHTML(nullptr, small, 10), 0);
}

TEST(TextExports, RtfBecomesTextAndHtml) {
    char out[20] = "old";
    unsigned length = sizeof out;
    EXPECT_EQ(StripRTF("{\\rtf1\\ansi H\\'e4nsyn\\par x}", out, &length), 0);
    EXPECT_STREQ(out, "H\xE4nsyn\nx");
    EXPECT_EQ(length, 8u);
    length = 1;
    EXPECT_EQ(StripRTF("{\\rtf1 abc}", out, &length), 0);
    EXPECT_STREQ(out, "");
    EXPECT_EQ(length, 3u);
    length = sizeof out;
    strcpy(out, "kept");
    EXPECT_EQ(StripRTF("{\\rtf1 abc", out, &length), 3);
    EXPECT_STREQ(out, "kept");

    char html[4000];
    const int whole = HTMLFromRTF("{\\rtf1\\ansi \\b H\\'e4nsyn\\b0}", html, sizeof html);
    EXPECT_EQ(whole, int(strlen(html)));
    EXPECT_TRUE(strstr(html, "H&#228;nsyn")) << html;
    EXPECT_EQ(HTMLFromRTF("{\\rtf1 abc}", html, 5), HTMLFromRTF("{\\rtf1 abc}", nullptr, 0));
    EXPECT_EQ(strlen(html), 4u);
}
