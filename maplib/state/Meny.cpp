#include "maplib/state/Meny.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <string_view>

namespace Meny {

namespace {

struct State : Words {
    QString sheetName;
    State() {
        initCommandWords();
        initMenus();
    }
    void initCommandWords();
    void initMenus();
};

State& state() {
    return session().part<State>();
}

bool stopped = false; // of the whole program: a run may visit several maps
std::function<void(const QString&)> statusReceiver, captionReceiver;
QString& abortQuestion() {
    static QString text = QStringLiteral("Avbryt");
    return text;
}

constexpr int wordLength = 20, captionLength = 30;

QString text(std::u16string_view view) {
    return QString::fromUtf16(view.data(), qsizetype(view.size()));
}

void State::initCommandWords() {
    letters = {};
    functions = {};
    numbered = {};
    tablet = {};
    letters['Q' - 'A'] = QStringLiteral("#AVSLUT");
    functions[6 - 1] = QStringLiteral("#LAGRA");
    functions[7 - 1] = QStringLiteral("#FILAKTIV");
    static constexpr std::u16string_view words[] = {
        u"#AVSLUT",     u"#RITALLTLIN/PUN", u"#HAMTABUFFERT", u"#BYTBLAD",  u"#CLRSCR", u"#RITALLT",
        u"#MENY1",      u"#MENY2",          u"#RITPUNKT",     u"#RITLINJE", u"#RITYT",  u"#ANDRATEXT",
        u"#YTORLINJER", u"#SLUTENLIN",      u"#MENY3",        u"#PARA0",    u"#PARA2",  u"#VINKSTRECK",
        u"#BLOCK",      u"#BYTUT",          u"#MANERANDRA",   u"#PARA1",    u"#PARA3"};
    for (std::size_t i = 0; i < std::size(words); ++i)
        numbered[i] = text(words[i]);
}

void State::initMenus() {
    struct Item {
        std::u16string_view word, caption;
    };
    static constexpr Item items[4][7] = {{{u"#RITALLT", u"Rita allt"},
                                          {u"#RITPUNKT", u"Rita punkter"},
                                          {u"#RITLINJE", u"Rita linjer"},
                                          {u"#RITYT", u"Rita ytor"},
                                          {u"#MENY1", u"Meny1"},
                                          {u"#MENY2", u"Meny2"},
                                          {u"#MENY3", u"Meny3"}},
                                         {{u"#LAGRA", u"Säkerhetslagra"},
                                          {u"#BILDARKIV", u"Klistra in från bildarkiv"},
                                          {u"#SKARMDUMP", u"Skärmdump till skrivare"},
                                          {u"#SYMBHANT", u"Symbolhantering"},
                                          {u"#PKTYTHANT", u"Punkt ythantering"},
                                          {u"#TEXTHANT", u"Texthantering"}},
                                         {{u"#INPASS", u"Inpassning"},
                                          {u"#UPPRITNINGSATT", u"Uppritnings sätt"},
                                          {u"#SELEKTERA", u"Selektera objekt"},
                                          {u"#INSTALLNINGAR", u"Inställningar"},
                                          {u"#EXTRABLAD", u"Extra bladindelning"},
                                          {u"#MJUKZOOM", u"Förstora/Förminska"}},
                                         {{u"#KODSATT", u"Kodsättning"},
                                          {u"#SPECSYMB", u"Specialsymboler"},
                                          {u"#LANGDAREA", u"Beräkningar längd och area"},
                                          {u"#GETATGFIL", u"Behandla åtgärdsfilen"},
                                          {u"#FYLLAI", u"Fylla i"}}};
    menus = {};
    for (std::size_t menu = 0; menu < std::size(items); ++menu)
        for (std::size_t i = 0; i < std::size(items[menu]); ++i)
            menus[menu][i] = {text(items[menu][i].word), text(items[menu][i].caption)};
}

template <class Table> void setWord(Table& table, int index, const QString& word) {
    if (index >= 0 && index < int(table.size()))
        table[std::size_t(index)] = word.left(wordLength);
}

// "5 0 RITALLT ; Rita allt": kind, a blank, the place (a letter for kind 2), a separator, the word without its "#", a
// blank and one character more, the caption.
void setMenuLine(const QString& line) {
    const QChar kind = line.isEmpty() ? QChar() : line[0];
    QString rest = line.mid(2);
    if (kind < u'2' || kind > u'9' || rest.isEmpty())
        return;
    int place = 0;
    if (kind == u'2') {
        place = rest[0].unicode() - 'A';
        rest.remove(0, 1);
    } else {
        const int digits = rest.size() > 1 && rest[1] != u' ' ? 2 : 1;
        bool ok = false;
        place = rest.left(digits).toInt(&ok);
        if (!ok)
            return;
        rest.remove(0, digits);
    }
    if (rest.isEmpty())
        return;
    rest[0] = u'#';
    const qsizetype blank = rest.indexOf(u' ');
    const QString word = rest.left(blank);
    QString caption = blank < 0 ? QString() : rest.mid(blank + 2);
    if (caption.startsWith(u' '))
        caption.remove(0, 1);

    switch (kind.unicode()) {
    case '2':
        return setWord(state().letters, place, word);
    case '3':
        return setWord(state().functions, place - 1, word);
    case '4':
        return setWord(state().numbered, place, word);
    default:
        SetMenuEntry(kind.unicode() - '5', place, word, caption.isEmpty() ? word : caption);
    }
}

} // namespace

void ShowStatus(const QString& text) {
    if (statusReceiver)
        statusReceiver(text);
    else
        messages().status(text);
}

void setStatusReceiver(std::function<void(const QString&)> receiver) {
    statusReceiver = std::move(receiver);
}

void ShowError(const QString& text) {
    messages().error(text);
}

bool AskYesNo(const QString& question) {
    return messages().ask(question + u'?') == Answer::Yes;
}

std::optional<QString> AskText(const QString& prompt, const QString& text) {
    return messages().inputText({}, prompt, text);
}

std::optional<double> AskReal(const QString& prompt, double value, double min, double max) {
    const auto answer = AskText(prompt, Numbers::formatGeneral(value).replace(u'.', u','));
    if (!answer)
        return {};
    if (const auto number = UbeUtils::StrToFloatRange(*answer, min, max))
        return number;
    Meny::ShowError(QStringLiteral("Felaktigt tal"));
    return value;
}

std::optional<int> AskInteger(const QString& prompt, int value, int min, int max) {
    const auto answer = AskReal(prompt, value, min - 0.1, max + 0.1);
    return answer ? std::optional(Numbers::toInt32(*answer)) : std::nullopt;
}

bool IsCodeBlocked(ObjectType type, int code) {
    if (!RivData::map().inputLocks.selected(type, code))
        return false;
    Meny::ShowError(QStringLiteral("Objektet \"%1. %2\" är spärrad för inmatning.")
                        .arg(QString::number(code), LagraMan::GetDefinitionName(type, code)));
    return true;
}

void SetAbortQuestion(const QString& question) {
    abortQuestion() = question;
}

bool AbortRequested() {
    if (!stopped && LongRun::stopAsked()) {
        stopped = messages().ask(abortQuestion()) == Answer::Yes;
        if (!stopped)
            LongRun::goOn();
    }
    return stopped;
}

void ClearAbort() {
    stopped = false;
}

void setCaptionReceiver(std::function<void(const QString&)> receiver) {
    captionReceiver = std::move(receiver);
}

void ShowKartCaption() {
    if (!captionReceiver)
        return;
    const ProjUtil::TActProjPara& active = ProjUtil::ActiveProject();
    QString caption = active.mapName + QStringLiteral(" - ") + active.sheet + u' ' + state().sheetName;
    if (RivData::map().program.fileLocking)
        caption += RivData::map().fileActive ? QStringLiteral("  AKTIV") : QStringLiteral("  EJ aktiv");
    captionReceiver(caption);
}

void SetSheetName(const QString& name) {
    state().sheetName = name;
}

const Words& MenuTables() {
    return state();
}

void InitCommandWords() {
    state().initCommandWords();
}

void InitMenus() {
    state().initMenus();
}

void SetMenuEntry(int menu, int index, const QString& word, const QString& caption) {
    auto& menus = state().menus;
    if (menu >= 0 && menu < int(menus.size()) && index >= 0 && index < int(menus[0].size()))
        menus[std::size_t(menu)][std::size_t(index)] = {word.left(wordLength), caption.left(captionLength)};
}

QString WordOfKey(int key) {
    const Words& words = state();
    if (key >= 'A' && key <= 'Z')
        return words.letters[std::size_t(key - 'A')];
    if (key >= 1 && key <= 12)
        return words.functions[std::size_t(key - 1)];
    if (key >= 200 && key <= 215)
        return words.tablet[std::size_t(key - 200)];
    return {};
}

void SetKeyTable(QByteArrayView block) {
    constexpr int size = wordLength + 1;
    auto& tablet = state().tablet;
    for (int i = 0; i < int(tablet.size()) && (i + 1) * size <= block.size(); ++i)
        tablet[std::size_t(i)] = Text::decodeField(block.sliced(i * size, size));
}

void SetMenuLines(const QStringList& lines) {
    InitMenus();
    for (const QString& line : lines)
        setMenuLine(line);
}

void ConvertKeyScanCodes() {
    static constexpr struct {
        char16_t code, letter;
    } keys[] = {{19, u'R'}, {20, u'T'}, {22, u'U'}, {23, u'I'}, {24, u'O'}, {25, u'Y'},
                {30, u'A'}, {31, u'S'}, {32, u'D'}, {33, u'F'}, {34, u'G'}, {35, u'H'},
                {36, u'J'}, {37, u'K'}, {38, u'L'}, {44, u'Z'}, {48, u'B'}};
    for (QString& word : state().tablet) {
        if (word.size() < 2 || word[1] != u'1' || word[0] == u'#' || (word[0] >= u'1' && word[0] <= u'5'))
            continue;
        for (const auto& key : keys)
            if (word[0] == QChar(key.code)) {
                word[0] = QChar(key.letter);
                break;
            }
    }
}

} // namespace Meny
