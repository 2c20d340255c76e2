// impexp.map in the program folder: which commands a script of the map program stands for. An ini file with a section a
// script, its keys "1", "2", ... a command each, and "common" for how the batch file is written:
//
//     [K_KVKARTA.INS]
//     1=%RIVYCMD% K_KVKARTA %FASTIGHETSNAMN% %west% %east% %south% %north%
//
// A command's words are parted before its macros are replaced, so that a name with blanks stays one word. The batch
// file is a record of the same commands, for people; nothing runs it.
#pragma once

#include "common/Project.h"
#include "plan/mapwindow/bridge/MapJob.h"
#include "platform/base/Ini.h"

class ImpExpMap {
public:
    // `parameters`: "west=1350,east=1355", what %west% and %east% stand for.
    ImpExpMap(const QString& script, const TActProjPara& property, const QString& parameters = {});

    bool hasCommands() const { return !templates_.isEmpty(); }
    // The files and folders that the commands want of the user, each asked for once. False: cancelled, or the file asks
    // in a way that cannot be understood, which it has said.
    bool ask();

    std::vector<MapJob::Command> commands() const;
    QString BatFileName() const;
    QStringList batch() const;
    QString SystemInfoLine() const; // "Key: nt5.1, OS: nt(2), 5.1(2600), Service Pack 3"
    bool showsInfo() const { return isOn(QStringLiteral("showinfo")); }

    // All macros replaced. For the batch file a word that gets a value with blanks comes between quotes, and values are
    // in the command interpreter's code page.
    QString ExpandMacros(const QString& text, bool forBatch = false) const;

private:
    struct Macro {
        QString name, value;
        bool own = true; // one of ours; else given by the caller or the user, and inserted as it is
    };
    QString setting(const QString& key) const; // by system: [nt5.1], [nt5], [nt], then [common]
    bool isOn(const QString& key) const { return ini_.value(QStringLiteral("common"), key) == QLatin1String("1"); }
    const Macro* find(QStringView name) const;
    QString answer(const QString& query, bool& given);

    const CIni ini_;
    const QString script_, programFolder_;
    QStringList templates_;
    std::vector<Macro> macros_;
};
