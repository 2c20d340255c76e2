#include "platform/base/Numbers.h"
#include "platform/base/Dates.h"
#include "platform/base/Format.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <random>

using namespace Numbers;

TEST(Numbers, FixedNotationRoundsHalvesAwayFromZero) {
    const struct {
        double value;
        int decimals, significant;
        const char* expected;
    } cases[] = {
        {0.125, 2, 15, "0.13"},
        {1.005, 2, 15, "1.01"},
        {20.5, 0, 15, "21"},
        {-0.5, 0, 15, "-1"},
        {-0.4, 0, 15, "0"},
        {-0.004, 2, 15, "0.00"},
        {0, 1, 15, "0.0"},
        {999.995, 2, 15, "1000.00"},
        {0.05, 1, 15, "0.1"},
        {0.04, 1, 15, "0.0"},
        {0.0004, 2, 15, "0.00"},
        {1234567, 0, 3, "1230000"},
        {1e20, 1, 15, "100000000000000000000.0"},
        {2.675, 2, 15, "2.68"},
        {-1234.5, 3, 15, "-1234.500"},
        {0.3 - 0.1, 15, 15, "0.200000000000000"},
        {9.5, 0, 15, "10"},
        {0.5, 0, 15, "1"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(formatFixed(c.value, c.decimals, c.significant).toStdString(), c.expected) << c.value;
    EXPECT_EQ(formatFixedSv(12.345, 2), QStringLiteral("12,35"));
}

TEST(Numbers, FilesGetTheSameNumbersAsPeople) {
    std::mt19937 random(15);
    const auto any = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    for (int i = 0; i < 20000; ++i) {
        const int decimals = any(0, 8);
        // Whole thousandths and the like: often a half, or next to it.
        const double value = any(-9999999, 9999999) / std::pow(10, any(-6, 9)) + (i % 3 ? 0 : any(-9, 9) * 1e-10);
        QByteArray bytes = "x";
        appendFixed(bytes, value, decimals);
        ASSERT_EQ(QString::fromLatin1(bytes), u'x' + formatFixed(value, decimals)) << value << ' ' << decimals;
    }
}

TEST(Numbers, GeneralNotationIsTheShortest) {
    const std::pair<double, const char*> cases[] = {
        {0.1, "0.1"},       {0.00001, "1E-5"},  {0.0001, "0.0001"}, {123456, "123456"},
        {0.1 + 0.2, "0.3"}, {-2.50, "-2.5"},    {1e15, "1E15"},     {1e14, "100000000000000"},
        {0, "0"},           {1.5e-7, "1.5E-7"}, {100, "100"},
    };
    for (const auto& [value, expected] : cases)
        EXPECT_EQ(formatGeneral(value).toStdString(), expected);
}

TEST(Numbers, MasksShowSwedishNumbers) {
    const struct {
        const char* mask;
        double value;
        const char* expected;
    } cases[] = {
        {",0.00", 1234567.891, "1 234 567,89"},
        {",0.00", 0, "0,00"},
        {",0.00", -1234.5, "-1 234,50"},
        {"#.#", 12.34, "12,3"},
        {"#.#", 12, "12"},
        {"#.#", 0.5, ",5"},
        {"#.#", 0, ""},
        {"0%", 37.5, "38%"},
        {"0.0;-0.0;", -2.25, "-2,3"},
        {"0.0;-0.0;", 0, "0,0"},
        {"0;;'inget'", 0, "inget"},
        {"0.0", 0.95, "1,0"},
        {"%10.2m", 1234.5, "1 234,50 kr"},
        {"%8.1f", 2.25, "     2,3"},
        {"000", 7, "007"},
        {"0.0", -0.04, "0,0"},
        {"0 m3sk", 12, "12 m3sk"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(formatMask(QString::fromUtf8(c.mask), c.value).toStdString(), c.expected) << c.mask;
}

TEST(Numbers, ReadsCommaAndPointAndNothingElse) {
    EXPECT_EQ(parse(u" 12,5 "), 12.5);
    EXPECT_EQ(parse(u"-0.25"), -0.25);
    EXPECT_EQ(parse(u"+3"), 3);
    EXPECT_EQ(parse(u"1E-5"), 1e-5);
    EXPECT_EQ(parse(formatMask(",0.0", -1650000.5)), -1650000.5) << "as the program itself writes it";
    EXPECT_EQ(parseInt(u"650 000"), 650000);
    for (const QStringView text : std::initializer_list<QStringView>{u"", u"  ", u"1.234,5", u"12 m", u"nan", u"inf",
                                                                     u"0x10", u"1 2", u"1 23 456", u"+-1", u"-"})
        EXPECT_FALSE(parse(text)) << text.toString().toStdString();
    EXPECT_EQ(parseInt(u" 42 "), 42);
    EXPECT_FALSE(parseInt(u"4.2"));
    EXPECT_FALSE(parseInt(u"99999999999999999999"));
    EXPECT_EQ(parseIntOr(u"5000000000", 7), 7);
    EXPECT_EQ(leadingInt(u" 12 st"), 12);
    EXPECT_EQ(leadingInt(u"-7,9"), -7);
    EXPECT_EQ(leadingInt(u"99999999999"), std::numeric_limits<int>::max());
    EXPECT_EQ(leadingInt(u"st"), 0);
}

TEST(Numbers, CoordinatesRoundHalvesToEven) {
    EXPECT_EQ(roundHalfEven(2.5), 2);
    EXPECT_EQ(roundHalfEven(3.5), 4);
    EXPECT_EQ(roundHalfEven(-2.5), -2);
    EXPECT_EQ(roundHalfAway(-2.5), -3);
    EXPECT_EQ(toInt32(1e12), std::numeric_limits<qint32>::max());
    EXPECT_EQ(toInt32(std::numeric_limits<double>::quiet_NaN()), 0);
}

TEST(Format, PlaceholdersTakeTheirArgumentsAsTheyAre) {
    EXPECT_EQ(FormatText(QStringLiteral("{1}-{0:03d} {2:08x} {3:.6f} {4}"), {7, "a", -1, 0.5, true}),
              QStringLiteral("a-007 ffffffff 0.500000 true"));
    EXPECT_EQ(FormatText(QStringLiteral("{0:2d}|{0:-4d}|{9}|{x}|{"), {5}), QStringLiteral(" 5|5   |{9}|{x}|{"));
    EXPECT_EQ(FormatText(QStringLiteral("{0:d} {1:s} {2}"), {"12 st", 3, static_cast<const char*>(nullptr)}),
              QStringLiteral("0 3 <null>"));
    EXPECT_EQ(FormatPrintf(QStringLiteral("%s: %5.1f%% hr = 0x%lx %c %s"), {"å", 12.25, -2147467259, 65}),
              QStringLiteral("å:  12.3% hr = 0x80004005 A %s"));
}

TEST(Dates, ReadAndWrittenTheSameOnEveryMachine) {
    const QDate day(2024, 2, 29);
    EXPECT_EQ(Dates::isoDate(day), QStringLiteral("2024-02-29"));
    for (const QStringView text :
         std::initializer_list<QStringView>{u"2024-02-29", u"20240229", u"24-02-29", u" 240229 "})
        EXPECT_EQ(Dates::parse(text), day) << text.toString().toStdString();
    for (const QStringView text :
         std::initializer_list<QStringView>{u"", u"2023-02-29", u"2024/02/29", u"2024-2-29", u"29", u"abcd-ef-gh"})
        EXPECT_FALSE(Dates::parse(text).isValid()) << text.toString().toStdString();
    EXPECT_EQ(Dates::addYears(day, 1), QDate(2023 + 2, 2, 28));
    EXPECT_EQ(Dates::toYmd(day), 20240229);
}

TEST(Dates, OleDaysGoBothWays) {
    EXPECT_EQ(Dates::toOleDate(QDateTime(QDate(1900, 1, 1), QTime(12, 0))), 2.5);
    EXPECT_EQ(Dates::toOleDate(QDateTime(QDate(1899, 12, 29), QTime(6, 0))), -1.25);
    for (const QDateTime& time :
         {QDateTime(QDate(2024, 5, 17), QTime(13, 45, 59)), QDateTime(QDate(1880, 5, 17), QTime(23, 59, 59))})
        EXPECT_EQ(Dates::fromOleDate(Dates::toOleDate(time)), time);
}
