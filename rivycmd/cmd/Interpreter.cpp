// The grammar of settings files; what the pieces mean is the run's business.
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "platform/base/Dates.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/CommandLine.h"
#include "rivycmd/cmd/KommTolk.h"

#include <QDate>

void SettingsHooks::section(char, const QString&) {}
SettingsHooks::Key SettingsHooks::startKey(const QString&) {
    return Key::TakesValues;
}
SettingsHooks::Value SettingsHooks::value(const QString&, const QString&, int) {
    return {.ok = false};
}
std::optional<QString> SettingsHooks::macro(const QString&) {
    return {};
}
void SettingsHooks::command(const QString&) {}
void SettingsHooks::start(bool, bool) {}

namespace {

using KommTolk::ReportError;
using Value = SettingsHooks::Value;
constexpr int maxExpansions = 1000; // of one value: a macro may stand for itself
constexpr qsizetype maxLength = 100'000;

QString withoutLastSeparator(const QString& folder) {
    return folder.size() > 1 && (folder.endsWith(u'/') || folder.endsWith(u'\\')) ? folder.chopped(1) : folder;
}

class Interpretation {
public:
    Interpretation(char run, const QStringList& arguments, SettingsHooks& hooks)
        : run_(run), arguments_(arguments), hooks_(hooks) {}

    KommTolk::End read(const QStringList& lines);

private:
    enum class Line { Read, Failed, Stopped };

    bool heading(const QString& line, int number);
    bool linkedFile(const QString& line, char letter, QString link, int number);
    bool keyLine(const QString& line, int number); // a failure is reported
    Line keys(const QString& line);
    bool values(const QString& key, qsizetype& at, const QString& line);
    Value commonValue(const QString& key, const QString& value, int number);
    void baskat(const QString& value);
    void logFile(const QString& value);

    std::optional<QString> macro(const QString& name);
    // In a line for the command processor a value must be one harmless word. In a command line an unknown macro
    // counts as empty: an argument may be missing.
    enum class Where { Value, Command, Shell, ShellQuotes };
    std::optional<QString> expand(QString text, Where where);
    bool command(const QString& line, int number);

    char run_;
    const QStringList& arguments_;
    SettingsHooks& hooks_;
    QString blad_, fyra_, anv_, datum_ = Dates::isoDate(QDate::currentDate());
    bool skipSection_ = false; // notes and prompts hold free text
    bool askBeforeKey_ = false, menu_ = false, commands_ = false;
};

KommTolk::End Interpretation::read(const QStringList& lines) {
    using enum KommTolk::End;
    for (int i = 0; i < lines.size(); ++i) {
        const QString& line = lines[i];
        if (commands_) {
            if (line.startsWith(u'#'))
                return Menu;
            if (line.startsWith(u"STARTDIREKT:"))
                return Done;
            if (!command(line, i + 1))
                return Failed;
        } else if (line.startsWith(u'#')) {
            if (run_ == 'B' && line.size() > 1 && line[1] == u'C')
                commands_ = true;
            else if (!heading(line, i + 1))
                return menu_ ? Menu : Failed;
        } else if (!skipSection_ && !keyLine(line, i + 1)) {
            return menu_ ? Menu : Failed;
        }
    }
    return commands_ ? Menu : Done;
}

bool Interpretation::heading(const QString& line, int number) {
    const auto [name, comment] = UbeUtils::SplitValueComment(line);
    const char letter = CmdPUtil::SectionLetter(run_, name);
    skipSection_ = Text::startsWithText(name, u"#NOTERING") || Text::startsWithText(name, u"#STYR");
    if (comment.startsWith(u'#'))
        return linkedFile(line, letter, comment.mid(1), number);
    hooks_.section(letter, {});
    return true;
}

bool Interpretation::linkedFile(const QString& line, char letter, QString link, int number) {
    if (letter == '?') {
        ReportError(QStringLiteral("Fel vid länkfil: ") + line);
        return false;
    }
    const QString kind = QString(QLatin1Char(run_)) + QLatin1Char(letter);
    const QString path = ProjUtil::SettingsFilePath(kind, link);
    if (link.size() > 1 && link[0].isDigit() && link[1] == u' ' &&
        link[0].digitValue() == ProjUtil::ProjectLevelCount() - 1)
        link[0] = u'P';
    hooks_.section(letter, link);
    if (!Paths::fileExists(path)) {
        ReportError(QStringLiteral("Filen \"%1\" saknas.").arg(path));
        return false;
    }
    const Text::Lines file = CmdPUtil::ReadSettings(path);
    if (!file.ok) {
        ReportError(path + QStringLiteral(" kunde ej läsas."));
        return false;
    }
    if (skipSection_)
        return true;
    for (const QString& linked : file.lines) {
        if (linked.startsWith(u'#') && UbeUtils::SplitValueComment(linked).comment.startsWith(u'#'))
            KommTolk::Say(QStringLiteral("OBS!! En länk i en länkad fil följs inte: ") + linked);
        if (!keyLine(linked, number)) {
            if (!menu_)
                ReportError(QStringLiteral("Fel i filen :") + path);
            return false;
        }
    }
    return true;
}

bool Interpretation::keyLine(const QString& line, int number) {
    switch (keys(line)) {
    case Line::Read:
        return true;
    case Line::Stopped:
        return false;
    case Line::Failed:
        break;
    }
    ReportError(QStringLiteral("KOMMANDOFIL FEL.  Rad: %1\r\n").arg(number) + line);
    return false;
}

Interpretation::Line Interpretation::keys(const QString& line) {
    qsizetype at = 0;
    while (auto word = CmdPUtil::NextToken(at, line)) {
        if (*word == QLatin1String(";"))
            continue;
        if (!word->endsWith(u':'))
            return Line::Read;
        if (askBeforeKey_ && !Meny::AskYesNo(QStringLiteral("Fortsätt med kommandofilen")))
            return Line::Stopped;
        const QString key = word->chopped(1);
        askBeforeKey_ = key == QLatin1String("INTERAKTIVT");
        if (key == QLatin1String("STARTMENY")) {
            menu_ = true;
            return Line::Stopped;
        }
        try {
            if (askBeforeKey_) {
                hooks_.start(false, true);
            } else if (key == QLatin1String("STARTDIREKT")) {
                hooks_.start(true, runState().para.interactive);
            } else {
                const auto kind = hooks_.startKey(key);
                if (kind == SettingsHooks::Key::Wrong ||
                    (kind == SettingsHooks::Key::TakesValues && !values(key, at, line)))
                    return Line::Failed;
            }
        } catch (const std::exception& error) {
            ReportError(QStringLiteral("Oväntat fel: ") + QString::fromUtf8(error.what()));
            return Line::Failed;
        }
    }
    return Line::Read;
}

bool Interpretation::values(const QString& key, qsizetype& at, const QString& line) {
    bool mayEnd = false;
    for (int number = 1;; ++number) {
        auto word = CmdPUtil::NextToken(at, line);
        if (!word && mayEnd)
            return true;
        // Older import files end before the last three columns.
        if (!word && run_ == 'O' && key == QLatin1String("FALTNR_MAP_ATTRI") && number >= 4 && number <= 6)
            word = QStringLiteral("0");
        const auto value = word ? expand(*word, Where::Value) : std::nullopt;
        if (!value)
            return false;
        const Value result = commonValue(key, *value, number);
        if (!result.ok)
            return false;
        if (!result.wantsMore)
            return true;
        mayEnd = result.mayEnd;
    }
}

Value Interpretation::commonValue(const QString& key, const QString& value, int number) {
    const auto sheetNumber = [&](int& to) {
        const auto read = UbeUtils::StrToFloatRange(value, 1, MapState::rows);
        if (read)
            to = int(Numbers::toInt32(*read));
        return Value{.ok = read.has_value()};
    };
    if (key == QLatin1String("BLAD"))
        blad_ = value;
    else if (key == QLatin1String("FYRA"))
        fyra_ = value.left(4);
    else if (key == QLatin1String("ANV"))
        anv_ = value;
    else if (key == QLatin1String("DATUM"))
        datum_ = value;
    else if (key == QLatin1String("BASKATROT")) {
        if (value != QLatin1String("-"))
            ProjUtil::ActiveProject().projectFolder = withoutLastSeparator(value);
    } else if (key == QLatin1String("DELBLAD") || key == QLatin1String("RAD"))
        return sheetNumber(RivData::map().row);
    else if (key == QLatin1String("SKIKT") || key == QLatin1String("KOL"))
        return sheetNumber(RivData::map().column);
    else if (key == QLatin1String("LOGFIL"))
        logFile(value);
    else if (key == QLatin1String("AVBRYT_VID_FEL"))
        runState().para.abortOnError = value.startsWith(u'J', Qt::CaseInsensitive);
    else {
        if (key == QLatin1String("BASKAT") && number == 1)
            baskat(value);
        return hooks_.value(key, value, number);
    }
    return {};
}

void Interpretation::baskat(const QString& value) {
    auto& project = ProjUtil::ActiveProject();
    const QString name = Paths::nameOf(value);
    if (!Text::sameText(name, project.mapName))
        runState().para.baskatChanged = true;
    if (const QString folder = Paths::folderOf(value); !folder.isEmpty())
        project.projectFolder = withoutLastSeparator(folder);
    // The word has lost its case; the map's folder still has it.
    const QString map = ProjUtil::MapFolder(project.projectFolder, name);
    project.mapName = Paths::folderExists(map) ? Paths::nameOf(Paths::resolve(map)) : name;
}

void Interpretation::logFile(const QString& value) {
    TKommTolkPara& para = runState().para;
    para.logFileGiven = !value.startsWith(u'-');
    para.logFileName.clear();
    if (!para.logFileGiven)
        return;
    const QString folder = withoutLastSeparator(Paths::folderOf(value));
    const bool inMap = folder.isEmpty() || Text::sameText(folder, ProjUtil::ActiveProject().mapName);
    para.logFileName = inMap ? Paths::join(ProjUtil::MapFolder(), Paths::nameOf(value)) : value;
}

std::optional<QString> Interpretation::macro(const QString& name) {
    const auto& project = ProjUtil::ActiveProject();
    if (name.size() == 1 && name[0] >= u'1' && name[0] <= u'9')
        return KommTolk::Parameter(arguments_, name[0].digitValue());
    if (name == QLatin1String("BLAD"))
        return blad_;
    if (name == QLatin1String("FYRA"))
        return fyra_;
    if (name == QLatin1String("ANV"))
        return anv_;
    if (name == QLatin1String("DATUM"))
        return datum_;
    if (name == QLatin1String("STARTKAT"))
        return project.startFolder;
    if (name == QLatin1String("ACTPROJKAT"))
        return project.projectFolder;
    if (name == QLatin1String("BASKAT") || name == QLatin1String("ACTBASKAT"))
        return project.mapName;
    if (name == QLatin1String("DELBLAD") || name == QLatin1String("RAD"))
        return QString::number(RivData::map().row);
    if (name == QLatin1String("SKIKT") || name == QLatin1String("KOL"))
        return QString::number(RivData::map().column);
    if (name == QLatin1String("ACTFILVAL"))
        return project.sheet;
    return hooks_.macro(name);
}

// What people have named: a % there begins no macro, unless all of it is one ("%ACTFILVAL%" as an argument).
static bool isName(const QString& macro, const QString& value) {
    return ((macro.size() == 1 && macro[0] >= u'1' && macro[0] <= u'9') ||
            QStringList{"STARTKAT", "ACTPROJKAT", "BASKAT", "ACTBASKAT"}.contains(macro)) &&
           (!value.startsWith(u'%') || value.indexOf(u'%', 1) != value.size() - 1);
}

std::optional<QString> Interpretation::expand(QString text, Where where) {
    QString done; // and free of macros
    for (int i = 0; i < maxExpansions && text.size() < maxLength; ++i) {
        const auto from = text.indexOf(u'%');
        if (from < 0)
            return done + text;
        const auto to = text.indexOf(u'%', from + 1);
        if (to <= from + 1)
            return {};
        const QString name = text.mid(from + 1, to - from - 1);
        auto value = macro(name);
        if (!value && where != Where::Value)
            value = QString();
        else if (where == Where::Shell || where == Where::ShellQuotes)
            value = CommandLine::shellWord(*value, where == Where::ShellQuotes);
        if (!value)
            return {};
        done += text.first(from);
        text.remove(0, to + 1);
        isName(name, *value) ? done += *value : text.prepend(*value);
    }
    return {};
}

// A line of the command section, its macros expanded. It is split into words again when it runs, so a word that the
// expansion has changed is quoted: its blanks and its case are its own.
bool Interpretation::command(const QString& line, int number) {
    if (const QString text = line.trimmed(); text.isEmpty() || text.startsWith(u';')) {
        hooks_.command(line);
        return true;
    }
    Where where = Where::Command;
    QStringList parts;
    for (const CommandLine::Word& word : CommandLine::split(line)) {
        const bool quotes = where == Where::Shell && word.quote == u'"';
        auto text = expand(word.text, quotes ? Where::ShellQuotes : where);
        if (text && text->isEmpty() && !word.text.isEmpty())
            continue;
        if (text && where == Where::Shell)
            text = quotes ? u'"' + *text + u'"' : *text;
        else if (text && (!word.quote.isNull() || *text != word.text))
            text = CommandLine::quoted(*text);
        if (!text) {
            ReportError(QStringLiteral("KOMMANDOFIL FEL.  Rad: %1\r\n").arg(number) + line);
            return false;
        }
        parts += *text;
        if (word.quote.isNull() && word.text == QLatin1String("DOS:"))
            where = Where::Shell;
    }
    hooks_.command(parts.join(u' '));
    return true;
}

} // namespace

KommTolk::End KommTolk::InterpretCommandFile(char run, const QString& file, const QStringList& arguments,
                                             SettingsHooks& hooks, const QStringList* lines) {
    runState().para.errorFlag = false;
    if (lines)
        return Interpretation(run, arguments, hooks).read(*lines);
    if (!Paths::fileExists(file)) {
        ReportError(file + QStringLiteral(" finns ej lagrad på disk."));
        return End::Failed;
    }
    const Text::Lines read = CmdPUtil::ReadSettings(file);
    if (!read.ok) {
        ReportError(file + QStringLiteral(" kunde ej läsas."));
        return End::Failed;
    }
    return Interpretation(run, arguments, hooks).read(read.lines);
}
