#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Settings.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

static QString s(const char* text) {
    return QString::fromUtf8(text);
}

class IniTest : public testing::Test {
protected:
    QTemporaryDir folder;
    QString path = folder.filePath(s("a.ini"));
    void put(const QByteArray& text) { ASSERT_TRUE(Files::writeAll(path, text)); }
    QByteArray text() const { return Files::readAll(path).value_or("missing"); }
};

TEST_F(IniTest, OnlyTheChangedLineChanges) {
    put("; v\xE5r fil\r\n\r\n[Html2Rtf]\r\n/b = "
        "\\b0\r\nKostnad(kr/ha)=12\r\nnonsense\r\n\r\n[\xD6rter/gr\xE4s]\r\nx=a=b\r\n");
    {
        CIni ini(path);
        EXPECT_EQ(ini.value(s("html2rtf"), s("/B")), s("\\b0"));
        EXPECT_EQ(ini.value(s("örter/gräs"), s("X")), s("a=b"));
        EXPECT_EQ(ini.keys(s("HTML2RTF")), (QStringList{s("/b"), s("Kostnad(kr/ha)")}));
        EXPECT_EQ(ini.sections(), (QStringList{s("Html2Rtf"), s("Örter/gräs")}));
        ini.setValue(s("HTML2RTF"), s("/B"), s("\\b1"));
        ini.setValue(s("html2rtf"), s("ny"), s("ö\r\n[x]"));
        ini.setValue(s("Sist"), s("k"), s("v"));
    }
    EXPECT_EQ(text(), QByteArray("; v\xE5r fil\r\n\r\n[Html2Rtf]\r\n/b = \\b1\r\nKostnad(kr/ha)=12\r\nnonsense\r\n"
                                 "ny=\xF6  [x]\r\n\r\n[\xD6rter/gr\xE4s]\r\nx=a=b\r\n[Sist]\r\nk=v\r\n"));
}

TEST_F(IniTest, WhatPeopleEditIsUtf8) {
    for (const QByteArray& old : {QByteArray("[a]\r\nk=Sk\xC3\xA5ne\r\n"),
                                  QByteArray("\xEF\xBB\xBF[a]\nk=Sk\xC3\xA5ne"), QByteArray("[a]\r\nk=Sk\xE5ne\r\n")}) {
        put(old);
        CIni ini(path, CIni::Utf8);
        EXPECT_EQ(ini.value(s("a"), s("k")), s("Skåne"));
        ini.setValue(s("a"), s("n"), s("Växjö"));
        EXPECT_TRUE(ini.save());
        EXPECT_EQ(text(), QByteArray("[a]\r\nk=Sk\xC3\xA5ne\r\nn=V\xC3\xA4xj\xC3\xB6\r\n"));
    }
}

TEST_F(IniTest, NothingIsWrittenWithoutAChange) {
    put("[a]\nk=1\n");
    {
        CIni ini(path);
        ini.setValue(s("A"), s("K"), s("1"));
        EXPECT_FALSE(ini.changed());
        ini.setValue(s("A"), s("K"), s("2"));
        ini.clear();
    }
    EXPECT_EQ(text(), QByteArray("[a]\nk=1\n"));
    {
        CIni ini(path);
        ini.clear();
        ini.setValue(s("lkf"), s("01"), s("Län"));
    }
    EXPECT_EQ(text(), QByteArray("[lkf]\r\n01=L\xE4n\r\n"));
    {
        CIni none(folder.filePath(s("none.ini")));
        EXPECT_EQ(none.value(s("a"), s("b"), s("c")), s("c"));
    }
    EXPECT_FALSE(QFileInfo::exists(folder.filePath(s("none.ini"))));
}

TEST_F(IniTest, NonsenseGivesTheDefault) {
    put("[a]\r\nn=12x\r\nb=kanske\r\nj=Ja\r\nf=off\r\n=v\r\n[b\r\nc=1");
    CIni ini(path);
    EXPECT_EQ(ini.intValue(s("a"), s("n"), 7), 7);
    EXPECT_TRUE(ini.boolValue(s("a"), s("b"), true));
    EXPECT_FALSE(ini.boolValue(s("a"), s("b"), false));
    EXPECT_TRUE(ini.boolValue(s("a"), s("j"), false));
    EXPECT_FALSE(ini.boolValue(s("a"), s("f"), true));
    EXPECT_EQ(ini.value(s("a"), s("c")), s("1"));
    EXPECT_FALSE(ini.hasKey(s("a"), QString()));
}

TEST_F(IniTest, AFileThatCannotBeReadIsNotOverwritten) {
    ASSERT_TRUE(Files::makeFolder(path)); // what is there cannot be read as a file
    CIni ini(path);
    ini.setValue(s("a"), s("b"), s("c"));
    QString error;
    EXPECT_FALSE(ini.save(&error));
    EXPECT_FALSE(error.isEmpty());
}

class SettingsTest : public IniTest {
protected:
    void SetUp() override { Settings::setFile(path); }
    const QString key = Settings::root + s("\\Projekt");
};

TEST_F(SettingsTest, ValuesComeBackWhateverTheyHold) {
    for (const char* value : {"", " kant ", "rad 1\r\nrad 2", "50 %0041", "a=b;[c]", "🌲 ’x’", "\"a b\",c"}) {
        Settings::setText(key, s("Na=me ["), s(value));
        Settings::reload();
        EXPECT_EQ(Settings::text(key, s("NA=ME [")), s(value));
    }
    Settings::setInteger(key, s("Åtgärdsvolymenhet"), -5);
    Settings::setBoolean(key, s("av"), false);
    EXPECT_EQ(Settings::integer(s("software\\kvistrama\\GRANSYN\\settings\\projekt"), s("åtgärdsvolymenhet"), 0), -5);
    EXPECT_FALSE(Settings::boolean(key, s("av"), true));
    EXPECT_EQ(Settings::integer(key, s("none"), 3), 3);
    EXPECT_EQ(Settings::names(key), (QStringList{s("Na=me ["), s("Åtgärdsvolymenhet"), s("av")}));
    Settings::setText(key + s("\\Under\\Djup"), s("x"), s("1"));
    Settings::removeKey(key);
    EXPECT_FALSE(Settings::exists(key, s("av")));
    EXPECT_FALSE(Settings::exists(key + s("\\Under\\Djup"), s("x")));
}

TEST_F(SettingsTest, ProgramsThatRunAtOnceKeepEachOthersValues) {
    constexpr int programs = 4, values = 25;
    for (int p = 0; p < programs; ++p)
        if (fork() == 0) {
            for (int i = 0; i < values; ++i)
                Settings::setInteger(key, s("%1-%2").arg(p).arg(i), i);
            _exit(Settings::writable() ? 0 : 1);
        }
    for (int p = 0; p < programs; ++p) {
        int status = -1;
        wait(&status);
        EXPECT_EQ(status, 0);
    }
    EXPECT_EQ(Settings::names(key).size(), programs * values);
}

TEST_F(SettingsTest, AFolderThatCannotBeWrittenIsSaid) {
    put("x");
    Settings::setFile(path + s("/under/settings.ini"));
    Settings::setText(key, s("a"), s("b"));
    EXPECT_FALSE(Settings::writable());
    EXPECT_EQ(Settings::text(key, s("a"), s("default")), s("default"));
}
