#include "platform/base/Text.h"
#include "platform/base/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Text;

static QByteArray allBytes() {
    QByteArray bytes;
    for (int i = 0; i < 256; ++i)
        bytes.append(char(i));
    return bytes;
}

TEST(Text, EveryByteOfACodePageComesBack) {
    for (const CodePage page : {CodePage::Ansi1252, CodePage::Oem850})
        EXPECT_EQ(encode(decode(allBytes(), page), page), allBytes());
    EXPECT_EQ(decode("\xC5\x80\x99"), QStringLiteral("Å€™"));
    EXPECT_EQ(decode("\x8F\x84\x94\xF1", CodePage::Oem850), QStringLiteral("Åäö±"));
}

TEST(Text, WhatAPageLacksBecomesItsLikeness) {
    EXPECT_EQ(encode(u"“Så” – ‘här’ … ✓", CodePage::Oem850), QByteArray("\"S\x86\" - 'h\x84r' . ?"));
    EXPECT_EQ(encode(u"ā├🌲!", CodePage::Ansi1252, '_'), QByteArray("a+_!"));
    EXPECT_EQ(ansiToOem('\xE5'), '\x86');
    const QString both = QStringLiteral("ÅÄÖåäöÉéÜüßñ½²³°§£¤×÷µ"); // letters and signs that both pages have
    QByteArray oem;
    for (const char c : encode(both))
        oem += ansiToOem(c);
    EXPECT_EQ(decode(oem, CodePage::Oem850), both);
}

TEST(Text, SwedishCaseAndOrder) {
    EXPECT_EQ(upper(u"åäöéßµÿ x1"), QStringLiteral("ÅÄÖÉßµŸ X1"));
    EXPECT_EQ(lower(u"ÅÄÖ ÉX"), QStringLiteral("åäö éx"));
    EXPECT_TRUE(sameText(u"Åtgärdsvolymenhet", u"åtgärdsvolymenhet"));
    EXPECT_FALSE(sameText(u"Å", u"A"));
    EXPECT_TRUE(endsWithText(u"A.URV", u".urv"));
    QStringList names{QStringLiteral("Öst"),  QStringLiteral("zeta"), QStringLiteral("Ärla"), QStringLiteral("10"),
                      QStringLiteral("Åsen"), QStringLiteral("alm"),  QStringLiteral("Al"),   QStringLiteral("_x"),
                      QStringLiteral("idé"),  QStringLiteral("ide"),  QStringLiteral("ider")};
    std::sort(names.begin(), names.end(), [](const QString& a, const QString& b) { return compare(a, b) < 0; });
    EXPECT_EQ(names.join(u' '), QStringLiteral("_x 10 Al alm ide idé ider zeta Åsen Ärla Öst"));
    EXPECT_EQ(compare(u"GRAN", u"gran"), 0);
}

TEST(Text, CommaTextKeepsItemsWithBlanksAndQuotes) {
    const QStringList items{QStringLiteral("a"), QString(), QStringLiteral("b c"), QStringLiteral("d \"e\", f")};
    EXPECT_EQ(joinCommaText(items), QStringLiteral("a,,\"b c\",\"d \"\"e\"\", f\""));
    EXPECT_EQ(splitCommaText(joinCommaText(items)), items);
    EXPECT_EQ(splitCommaText(u" a  b , c,"),
              (QStringList{QStringLiteral("a"), QStringLiteral("b"), QStringLiteral("c"), QString()}));
    EXPECT_EQ(splitCommaText(u"\"open"), QStringList{QStringLiteral("open")});
    EXPECT_EQ(splitCommaText(joinCommaText({QString()})), QStringList{QString()});
    EXPECT_TRUE(splitCommaText(u"").isEmpty());
}

TEST(Text, ListsPairsAndMasks) {
    EXPECT_EQ(split(u"a;;b").size(), 3);
    EXPECT_TRUE(split(u"").isEmpty());
    const std::map<QString, QString> pairs{{QStringLiteral("a"), QStringLiteral(" 1")}};
    EXPECT_EQ(splitKeyValues(u"A: 1;b;c:d:e;", u';', u':'), pairs);
    EXPECT_EQ(splitKeyValues(u"A: 1", u';', u':', true).begin()->first, QStringLiteral("A"));
    EXPECT_EQ(quote(u"a\"b"), QStringLiteral("\"a\\\"b\""));
    EXPECT_EQ(unquote(quote(u"a\"b")), QStringLiteral("a\"b"));
    EXPECT_EQ(unquote(u"\""), QStringLiteral("\""));
    EXPECT_EQ(digitsOf(u"070-12 34"), QStringLiteral("0701234"));
    EXPECT_EQ(rightAdjust(4, u"12  "), QStringLiteral("  12"));
    EXPECT_EQ(rightAdjust(2, u"1234"), QStringLiteral("1234"));
    const struct {
        QStringView pattern, text;
        bool fits;
    } cases[] = {{u"*.btr", u"a.btr", true},
                 {u"AV?????.BTR", u"AV22024.BTR", true},
                 {u"a*b*c", u"aXbYbZc", true},
                 {u"a*b*c", u"aXbYbZ", false},
                 {u"*", u"", true},
                 {u"?", u"", false},
                 {u"*.btr", u"a.BTR", false},
                 {u"**a", u"ba", true}};
    for (const auto& c : cases)
        EXPECT_EQ(wildcardMatch(c.pattern, c.text), c.fits) << c.pattern.toString().toStdString();
}

TEST(Text, FilesAreReadWithAnyLineEndAndWrittenWithOurs) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.txt"));
    ASSERT_TRUE(Files::writeAll(path, "\xE5\r\nb\nc\rd\n\ne\x1A"));
    const QStringList lines{QStringLiteral("å"), QStringLiteral("b"), QStringLiteral("c"),
                            QStringLiteral("d"), QString(),           QStringLiteral("e")};
    EXPECT_EQ(readLines(path).lines, lines);
    ASSERT_TRUE(writeLines(path, lines, CodePage::Oem850));
    EXPECT_EQ(*Files::readAll(path), QByteArray("\x86\r\nb\r\nc\r\nd\r\n\r\ne\r\n"));
    const Lines missing = readLines(folder.filePath(QStringLiteral("none.txt")));
    EXPECT_FALSE(missing.ok);
    EXPECT_FALSE(missing.error.isEmpty());
}
