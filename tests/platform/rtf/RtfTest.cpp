#include "platform/rtf/Rtf.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "platform/rtf/HtmlToRtf.h"
#include "platform/rtf/StripRtf.h"
#include "tests/support/TestSupport.h"

#include <QTemporaryDir>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextList>
#include <gtest/gtest.h>

static QString s(const char* text) {
    return QString::fromUtf8(text);
}

// What the class library's editor wrote for a note with a bullet list.
static const QString note =
    s(R"({\rtf1\ansi\ansicpg1252\deff0\deflang1053{\fonttbl{\f0\fnil\fcharset0 Arial;}{\f1\fnil\fcharset2 Symbol;}}
{\colortbl ;\red255\green0\blue0;}
\viewkind4\uc1\pard\qc\b\f0\fs24 H\'e4nsyn\b0\par
\pard{\pntext\f1\'B7\tab}{\*\pn\pnlvlblt\pnf1\pnindent0{\pntxtb\'B7}}\fi-200\li200\fs20 L\'e4mna \cf1 torrtr\'e4d\cf0\par
{\pntext\f1\'B7\tab}Spara l\'f6v\par
\pard\li720\ri360 Slut \i kursivt\i0\par
\par
})");

TEST(Rtf, ANoteIsReadWithItsForms) {
    bool whole = false;
    const RichText text = Rtf::read(note, &whole);
    EXPECT_TRUE(whole);
    ASSERT_EQ(text.size(), 5u);
    EXPECT_EQ(text[0].align, RichParagraph::Align::Center);
    EXPECT_EQ(text[0].runs[0].text, s("Hänsyn"));
    EXPECT_TRUE(text[0].runs[0].style.bold);
    EXPECT_EQ(text[0].runs[0].style.font, s("Arial"));
    EXPECT_EQ(text[0].runs[0].style.size, 12);
    EXPECT_TRUE(text[1].bullet && text[2].bullet && !text[3].bullet);
    EXPECT_EQ(text[1].runs[1].text, s("torrträd"));
    EXPECT_EQ(text[1].runs[1].style.color, 0xFF0000u);
    EXPECT_EQ(text[3].left, 36);
    EXPECT_EQ(text[3].right, 18);
    EXPECT_EQ(Rtf::toPlainText(note), s("Hänsyn\nLämna torrträd\nSpara löv\nSlut kursivt\n"));
}

TEST(Rtf, PlainCharactersOfManyWritings) {
    const struct {
        const char *rtf, *plain;
    } cases[] = {
        {R"({\rtf1\ansi Hello\par World})", "Hello\nWorld"},
        {R"({\rtf1 \u229?\u8217'\uc2\u228\'e4xy})", "å’äy"},
        {R"({\rtf1 \u229{x}y})", "åxy"},
        {R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset238 Arial CE;}{\f2\fcharset255 Terminal;}}\f1\'b3\f0\'b3\f2\'86})",
         "ł³å"},
        {R"({\rtf1\ansi\ansicpg850 \'86\'84\'94})", "åäö"},
        {R"({\rtf1{\info{\author X}}{\*\okand text}{\pict 0102}{\*\bkmkstart a}a{\object{\*\objdata 01}}b})", "ab"},
        {R"({\rtf1{\pict\bin3 }}\}b})", "b"},
        {R"({\rtf1{\field{\*\fldinst HYPERLINK "http://x"}{\fldrslt l\'e4nk}}})", "länk"},
        {R"({\rtf1 a\line b\tab c\~\{\}\\ \endash\bullet})", "a\nb\tc\u00a0{}\\ –•"},
        {"{\\rtf1 a\r\nb\\\r\nc}", "ab\nc"},
        {"{\\rtf1 {\\pntext 1.\\tab}punkt}", "1.\tpunkt"},
        {"inte rtf {\\b}", "inte rtf {\\b}"},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Rtf::toPlainText(s(c.rtf)), s(c.plain)) << c.rtf;
}

TEST(Rtf, DamagedTextGivesWhatCanBeRead) {
    const std::pair<QString, QString> cases[] = {
        {s("{\\rtf1 kvar"), s("kvar")},
        {s("{\\rtf1 kvar}} mer"), s("kvar")},
        {s("{\\rtf1 kvar\\"), s("kvar")},
        {s("{\\rtf1 kvar\\'"), s("kvar")},
        {s("{\\rtf1 kvar\\'zz}"), s("kvarzz")},
        {s("{\\rtf1 kvar{\\pict\\bin99999999999 x}"), s("kvar")},
        {s("{\\rtf1 kvar") + QString(1000000, u'{'), s("kvar")},
    };
    for (const auto& [rtf, plain] : cases) {
        bool whole = true;
        Rtf::read(rtf, &whole);
        EXPECT_FALSE(whole) << rtf.left(40).toStdString();
        EXPECT_EQ(Rtf::toPlainText(rtf), plain);
    }
    // Every cut and every changed byte of a real note ends in a text.
    for (qsizetype i = 6; i < note.size(); ++i) {
        Rtf::toPlainText(note.left(i));
        for (const char16_t c : {u'{', u'}', u'\\', u'-'}) {
            QString changed = note;
            changed[i] = QChar(c);
            QTextDocument document;
            Rtf::load(changed, document);
        }
    }
}

TEST(Rtf, AnEditedDocumentComesBack) {
    QTextDocument first, second;
    Rtf::load(note, first);
    EXPECT_FALSE(first.isModified());
    EXPECT_FALSE(first.isUndoAvailable());
    QTextCursor cursor(&first);
    cursor.movePosition(QTextCursor::End);
    cursor.insertText(s("{Ny} \\rad\t“’€ 🌲 ł;"));
    cursor.insertText(QString(QChar(0x2028)) + s("12"));
    const QString rtf = Rtf::fromDocument(first);
    for (const QChar c : rtf)
        ASSERT_LT(c.unicode(), 128);
    Rtf::load(rtf, second);
    EXPECT_EQ(second.toPlainText(), first.toPlainText());
    EXPECT_EQ(Rtf::fromDocument(second), rtf);
    const QTextBlock bullet = second.findBlockByNumber(2);
    ASSERT_TRUE(bullet.textList());
    EXPECT_EQ(bullet.textList()->count(), 2);
    EXPECT_EQ(second.findBlockByNumber(3).blockFormat().leftMargin(), 48);
    EXPECT_EQ(second.firstBlock().begin().fragment().charFormat().fontPointSize(), 12);
}

TEST(Rtf, HtmlIsWholeAndEscaped) {
    const QString html = Rtf::toHtml(note);
    for (const char* part : {"<ul>", "font-weight:bold", "text-align:center", "color:#ff0000;\">torrträd</span>"})
        EXPECT_TRUE(html.contains(s(part))) << part;
    EXPECT_EQ(html.count(s("<li ")), 2);
    EXPECT_TRUE(Rtf::toHtml(s("{\\rtf1 a<b>&\\line c}")).contains(s("a&lt;b&gt;&amp;<br>c")));
    EXPECT_FALSE(Rtf::toHtml(s("{\\rtf1{\\fonttbl{\\f0 A\"><script>;}}\\f0 x}")).contains(s("<script>")));
}

TEST(StripRtf, BytesAndResultCodes) {
    const struct {
        const char* rtf;
        int code;
        const char* plain;
    } cases[] = {
        {R"({\rtf1\ansi Hello\par World})", 0, "Hello\nWorld"},
        {R"({\rtf1{\fonttbl{\f0 Arial;}}{\*\okand x}{\*\b y}\okand z})", 0, "yz"},
        {R"({\rtf1 \'e5\'E5\u229?\ldblquote\tab})", 0, "\xE5\xE5?\"\t"},
        {R"({\rtf1 a\'g0})", 4, "a"},
        {R"({{\rtf1 a})", 3, "a"},
        {R"({\rtf1 a}})", 1, "a"},
        {R"({\rtf1 a\)", 7, "a"},
        {R"({\rtf1 a\b-)", 7, "a"},
        {R"({\rtf1 a\bin3 {}\b})", 0, "a{}\\b"},
        {R"({\rtf1 a\bin0 {b})", 0, "a{b"},
        {R"({\rtf1{\pict\bin2 }}x}a})", 0, "a"},
        {"{\\rtf1 a\r\nb\\par", 3, "ab\n"},
    };
    for (const auto& c : cases) {
        const StrippedRtf result = stripRtf(c.rtf);
        EXPECT_EQ(result.code, c.code) << c.rtf;
        EXPECT_EQ(result.text, c.plain) << c.rtf;
        QByteArray plain = "kvar";
        EXPECT_EQ(RtfToText(c.rtf, plain), c.code);
        EXPECT_EQ(plain, c.code ? "kvar" : c.plain);
    }
    EXPECT_EQ(stripRtf(QByteArray(1000000, '{')).code, 2);
}

TEST(HtmlToRtf, WithoutRules) {
    const QString head =
        s(R"({\rtf1\ansi\ansicpg1252\deff0\deflang1053{\fonttbl{\f0\fnil\fcharset0 Times New Roman;}}\pard\plain\tx0)");
    const struct {
        const char *html, *body;
    } cases[] = {
        {"Hej", "Hej"},
        {"{å\n\\}", R"(\'7b\'e5\'5c\'7d)"},
        {"12 st", " 12 st"}, // not part of \tx0
        {"a<b", "a<b"},
        {"a&amp;&#229;&#8217;&#9731;&b", R"(a&amp;\'e5\'92\u9731?&b)"},
        {"<p align=\"center\">a</p>", "a"},
        {"<p align=\"center\" style=\"x:y\">a</p>", R"(\qc a)"},
        {"<p style=\"font-style:italic\">a<i style=\"font-style:italic\">b</i>", R"(\i1ab)"},
        {"<p style=\"font-size: 9pt; color:red\">a", R"(\fs18a)"},
        {"<font size=\"12\">a</font><small>b</small>c", R"(\fs24a\fs20b\fs24c)"},
        {"<center>a</center>", R"(\qc a\ql)"},
        {"<style>p { }</style><title>T</title>a", "a"},
    };
    const QTemporaryDir folder;
    for (const auto& c : cases) {
        const QString rtf = HtmlToRtf(folder.filePath(s("none.ini"))).convert(s(c.html));
        EXPECT_EQ(rtf, head + s(c.body) + u'}') << c.html;
    }
}

TEST(HtmlToRtf, FontsColoursAndRules) {
    const QTemporaryDir folder;
    const QString ini = folder.filePath(s("rtfhtml.ini"));
    ASSERT_TRUE(Files::writeAll(ini, "[html2rtf]\r\nbr=\\line\r\n/p=\"\\par \"\r\n&aring;=\\'e5\r\n&Aring;=\\'c5\r\n"));
    const QString rtf =
        HtmlToRtf(ini).convert(s("<html><font face=\"Arial\" color=\"#ff0000\">Hej<BR/>d&aring;&Aring;</font>"
                                 "<font face=\"Verdana\">5</font><p>x</p>y<font face=\"A;}\\b\">"));
    EXPECT_EQ(
        rtf,
        s(R"({\rtf1\ansi\ansicpg1252\deff0\deflang1053{\fonttbl{\f0\fnil\fcharset0 Arial;}{\f1\fnil\fcharset0 Verdana;})"
          R"({\f2\fnil\fcharset0 A\'7d\'5cb;}}{\colortbl\red255\green0\blue0}\pard\plain\tx0)"
          R"(\f0\cf0Hej\line d\'e5\'c5\f1 5x\par y\f2})"));
    EXPECT_EQ(Rtf::toPlainText(rtf), s("Hej\ndåÅ5x\ny"));
    EXPECT_EQ(Rtf::read(rtf)[0].runs[0].style.color, 0xFF0000u);
    const QString shipped = TestSupport::sourceFolder() + s("/install/files/rtfhtml.ini");
    EXPECT_EQ(Rtf::toPlainText(
                  HtmlToRtf(shipped).convert(s("<html><body><h1>Avd 3</h1><p>G&ouml;dsla &amp; "
                                               "<b>r&Ouml;j</b>&nbsp;&lt;5&gt;<br>12 &euro;</p></body></html>"))),
              s("Avd 3\nGödsla & rÖj\u00a0<5>\n12 €"));
    EXPECT_EQ(HtmlTillRtf(s("a < b")), s("a < b"));
    EXPECT_TRUE(Rtf::isRtf(HtmlTillRtf(s("<!doctype html><html>a"))));
}
