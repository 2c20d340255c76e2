#include "rivycmd/cmd/KommTolk.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "platform/base/Files.h"
#include "platform/base/Links.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFile>
#include <QStringDecoder>
#include <stdexcept>

namespace KommTolk {

void ResetMessages(RunReport* page) {
    TKommTolkPara& para = runState().para;
    para.baskatChanged = false;
    if (!para.copyTo)
        para.runCounter = 0;
    para.logFileGiven = false;
    para.logFileName.clear();
    para.messages = page;
    para.errorFlag = false;
    para.abortOnError = true;
}

void Say(const QString& line) {
    if (RunReport* page = runState().para.messages)
        page->add(line);
}

void ReportError(const QString& text) {
    RunState& run = runState();
    if (run.para.interactive) {
        messages().error(QStringLiteral("FEL: ") + text);
        return;
    }
    run.errorText = text;
    Say(QStringLiteral("FEL: ") + text);
}

void AddError(const QString& text) {
    RunState& run = runState();
    run.errorText = text;
    run.para.errorFlag = true;
    Say(QStringLiteral("FEL: ") + text);
}

void TransferMessages() {
    RunState& run = runState();
    if (!run.para.messages)
        return;
    for (const QString& line : run.para.messages->takeNew()) {
        if (run.para.copyTo)
            run.para.copyTo->add(line);
        if (run.errorText.isEmpty() && line.startsWith(u"FEL:"))
            run.errorText = line.mid(4);
        else if (run.warningText.isEmpty() && line.startsWith(u"OBS!!"))
            run.warningText = line.mid(5);
    }
}

// A log that was begun in code page 1252 goes on in UTF-8, as a whole.
static void makeUtf8(const QString& path) {
    QFile log(path);
    constexpr qint64 enough = 4000; // what was written last tells
    if (!log.open(QIODevice::ReadOnly) || !log.seek(std::max<qint64>(0, log.size() - enough)))
        return;
    QByteArray end = log.readAll();
    while (log.size() > enough && !end.isEmpty() && (end[0] & 0xc0) == 0x80) // in the middle of a letter
        end.remove(0, 1);
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(end);
    if (utf8.hasError() && log.seek(0))
        Files::writeAll(path, Text::decode(log.readAll()).toUtf8());
}

void AppendLog(const QStringList* lines, const QString& file, const QString& text) {
    if (file.isEmpty())
        return;
    QByteArray bytes;
    const auto put = [&](const QString& line) { bytes += line.toUtf8() + "\r\n"; };
    if (!text.isEmpty())
        put(text);
    if (lines)
        for (const QString& line : *lines)
            put(line);
    const QString path = Paths::resolve(file);
    const bool ours = !Links::leadsOut(path);
    if (ours)
        makeUtf8(path);
    QFile log(path);
    if (ours && log.open(QIODevice::Append) && log.write(bytes) == bytes.size() && log.flush())
        runState().noteWritten(path);
    else
        messages().error(QStringLiteral("Can not save to logfile: ") + file);
}

bool LoadBaseMap(bool again) {
    using DefFiler::Lack;
    const Lack lack = DefFiler::LoadActiveMap(again);
    if (lack != Lack::Nothing)
        ReportError(lack == Lack::Index      ? QStringLiteral("Karta saknas.")
                    : lack == Lack::OldIndex ? QStringLiteral("Gammal version av \"0000\" filen.")
                                             : QStringLiteral("Kunde ej läsa manéret"));
    return lack == Lack::Nothing;
}

QString SpecInTree(const QString& spec) {
    const int levels = ProjUtil::ProjectLevelCount();
    const QChar level = spec.isEmpty() ? QChar() : spec[0];
    if ((level.isDigit() && level.digitValue() >= levels - 1) || (level == u'P' && levels == 1))
        return (levels == 1 ? u'R' : u'P') + spec.mid(1);
    return spec;
}

QString PortableFolder(const QString& folder) {
    const auto& project = ProjUtil::ActiveProject();
    QString below;
    for (QString parent = folder; !parent.isEmpty(); parent.chop(1)) {
        for (const auto& [known, macro] : {std::pair{project.projectFolder, QStringLiteral("%ACTPROJKAT%")},
                                           {project.startFolder, QStringLiteral("%STARTKAT%")}})
            if (!known.isEmpty() && ProjUtil::SameFolder(parent, known))
                return macro + below;
        const QString name = Paths::nameOf(parent); // the map's own folder is another one with the next map
        below.prepend(u'\\' + (Text::sameText(name, project.mapName) ? QStringLiteral("%BASKAT%") : name));
        parent = Paths::folderOf(parent);
    }
    return folder;
}

std::optional<QString> Parameter(const QStringList& arguments, int n) {
    QStringList open; // the words of a quoted value so far
    int number = 0;
    for (const QString& word : arguments) {
        QString part = word;
        const bool begins = open.isEmpty() && part.startsWith(u'\'');
        if (begins)
            part.remove(0, 1);
        if (begins || !open.isEmpty()) {
            const bool ends = part.endsWith(u'\'');
            open += ends ? part.chopped(1) : part;
            if (!ends)
                continue;
            part = open.join(u' ');
            open.clear();
        }
        if (++number == n)
            return part;
    }
    return open.isEmpty() ? std::nullopt : std::optional(open.join(u' '));
}

} // namespace KommTolk
