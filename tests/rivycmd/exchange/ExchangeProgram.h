// The built program on a copy of the installation, with settings files that bring maps out and in.
#pragma once

#include "maplib/store/KarText.h"
#include "tests/rivycmd/Program.h"

class ExchangeProgram : public Program {
protected:
    // `settings`: keys before the outputs; `outputs`: EXPORT values.
    Result exportMap(const QString& settings, const QStringList& outputs) {
        QString text = settings + u'\n';
        for (const QString& output : outputs)
            text += QStringLiteral("EXPORT: '%1'\n").arg(output);
        write(QStringLiteral("E_UT.INS"), text + QStringLiteral("UTKAT: '%ACTPROJKAT%\\UT'\nSTARTDIREKT:"));
        return start({QStringLiteral("E_UT")});
    }
    // `input`: "P L Y T;karta.riv", out of the exports' folder.
    Result importMap(const QString& settings, const QString& input) {
        write(QStringLiteral("O_IN.INS"),
              settings + QStringLiteral("\nINKAT: '%ACTPROJKAT%\\UT'\nIMPORT: ';%1'\nSTARTDIREKT:").arg(input));
        return start({QStringLiteral("O_IN")});
    }
    // "L10 15": how many objects each code has, of the sample map.
    QStringList objects() {
        QStringList codes;
        for (const QString& line : start({QStringLiteral("K_RAKNA")}).page.split(u'\n'))
            if (line.contains(QStringLiteral(" ; ")) && QStringLiteral("PLYTS").contains(line[0]) && line[1].isDigit())
                codes += line.simplified().section(u' ', 0, 1);
        return codes;
    }
    // The sample map's sheet, as KarText.h has it.
    void put(const QString& text) {
        MapContents contents;
        QString error;
        ASSERT_TRUE(KarText::toMap(text, contents, error)) << error.toStdString();
        ByteWriter bytes;
        KarFile::write(bytes, contents);
        ASSERT_TRUE(Files::writeAll(path(sheet), bytes.data()));
    }
    QString content() const {
        const QByteArray file = bytes(sheet);
        ByteReader reader(file);
        MapContents contents;
        QString error;
        EXPECT_TRUE(KarFile::read(reader, contents, error)) << error.toStdString();
        return KarText::fromMap(contents);
    }
    QString out(const QString& name) const { return path(QStringLiteral("UT/") + name); }
    static QString tool(const QString& program, const QStringList& arguments) {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(program, arguments);
        EXPECT_TRUE(process.waitForFinished(60000));
        return QString::fromUtf8(process.readAll());
    }
};
