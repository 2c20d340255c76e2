// Reading, checking and drawing plot logs.
#include "maplib/geometry/KartHant.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace KartHant {

namespace {

enum Kind {
    File,
    Points,
    Lines,
    Areas,
    Letters,
    FirstFrame = 5,
    Symbols = 14,
    Labels = 15,
    LabelFrames = 16,
    Raster,
    Nothing
};

constexpr char letters[] = "PLYTS"; // by ObjectType

template <class T> struct Option {
    bool own = true; // as the symbology has it
    T value{};
};
// They keep their values from line to line.
struct Options {
    Option<Cmyk> colour;
    int grey = 100;
    Option<double> width;
    Option<int> cap, join;
    std::array<Option<int>, 3> screen;
    bool screenGiven = false;
    Option<double> margin{false, 1};
};

struct Entry {
    int kind = Nothing;
    ObjectType type = ObjectType::Point;
    int code = 0, part = 0, frameSymbol = 0;
    QString selector, rest; // of symbols; what follows "FIL=" and rasters
    const TManerDef* look = nullptr;
    QString missing; // "P12 ": there is no such look
};

class Reader {
public:
    explicit Reader(bool cmyk) : cmyk_(cmyk) {}

    QString error; // what is wrong beside the line itself
    Options options;

    // False: the line is wrong, or `entry.missing` says which look there is not.
    bool parse(const QString& line, Entry& entry) {
        entry = {};
        error.clear();
        constexpr qsizetype longest = 100;
        text_ = line.left(longest);
        at_ = 0;
        kindOf(entry);
        if (entry.kind == File || entry.kind == Raster || entry.kind >= Nothing)
            return true;
        if (entry.kind == Labels || entry.kind == LabelFrames) {
            entry.look = LagraMan::GetDefinition(ObjectType::Text, 0);
            return readOptions();
        }
        return codeOf(entry) && readOptions();
    }

private:
    QChar peek(qsizetype ahead = 0) const { return at_ + ahead < text_.size() ? text_[at_ + ahead] : QChar(); }
    bool take(char letter) {
        const bool there = peek() == QLatin1Char(letter);
        at_ += there;
        return there;
    }

    void kindOf(Entry& entry) {
        const auto of = [&](int kind, ObjectType type, int part = 0) {
            entry.kind = kind;
            entry.type = type;
            entry.part = part;
        };
        const char16_t first = peek().unicode();
        ++at_;
        switch (first) {
        case u'F':
            entry.kind = File;
            entry.rest = text_.mid(4);
            break;
        case u'P':
            of(Points, ObjectType::Point, take('B') ? 1 : take('C') ? 2 : 0);
            break;
        case u'L':
            of(Lines, ObjectType::Line, take('S') ? 1 : take('T') ? 2 : 0);
            break;
        case u'Y':
            of(Areas, ObjectType::Area, take('B') ? 1 : take('K') ? 2 : 0);
            break;
        case u'T':
            of(textKind(entry), ObjectType::Text);
            entry.part = entry.kind == Letters ? 0 : entry.kind == FirstFrame ? 1 : entry.kind % 2 == 0 ? 3 : 2;
            break;
        case u'S':
            of(Symbols, ObjectType::Symbol);
            entry.selector = QStringLiteral(" ");
            if (!peek().isDigit() && at_ < text_.size()) {
                entry.selector = text_[at_++];
                entry.part = entry.selector == QLatin1String("M");
                if (take('K'))
                    entry.selector += u'K';
            }
            break;
        case u'K':
            of(take('M') ? LabelFrames : Labels, ObjectType::Text);
            entry.part = entry.kind == LabelFrames ? 2 : 0;
            if (RivData::map().display.attributeLabels != 1)
                entry.kind = Nothing;
            break;
        case u'R':
            entry.kind = Raster;
            entry.rest = text_.mid(7);
            break;
        default:
            break;
        }
    }

    int textKind(Entry& entry) {
        if (take('M'))
            return FirstFrame;
        int kind = Letters;
        if (take('B'))
            kind = 6;
        else if (take('R'))
            kind = 8;
        else if (take('O'))
            kind = 10;
        else if (take('P')) {
            kind = 12;
            entry.frameSymbol = number().value_or(-1);
        }
        return kind != Letters && take('M') ? kind + 1 : kind;
    }

    static bool partOfNumber(QChar c) { return c.isDigit() || c == u'.' || c == u'-'; }
    std::optional<int> number() {
        while (at_ < text_.size() && !partOfNumber(text_[at_]))
            ++at_;
        const qsizetype from = at_;
        while (at_ < text_.size() && partOfNumber(text_[at_]))
            ++at_;
        bool ok = false;
        const int value = QStringView(text_).sliced(from, at_ - from).left(19).toInt(&ok);
        return ok ? std::optional(value) : std::nullopt;
    }

    bool codeOf(Entry& entry) {
        const auto code = number();
        if (!code || !Codes::valid(entry.type, *code) ||
            (entry.kind >= 12 && entry.kind <= 13 && !Codes::valid(ObjectType::Point, entry.frameSymbol)))
            return false;
        entry.code = *code;
        int look = *code, level = 0;
        if (take('(')) {
            const bool ofLevel = take('N');
            const auto value = number();
            if (!value)
                return false;
            (ofLevel ? level : look) = *value;
            if (std::abs(level) > TManerListor::maxLevel || !LagraMan::Set()->level(level)) {
                error = QStringLiteral("Nivå i manéret ej definierad");
                return false;
            }
            if (!Codes::valid(entry.type, look))
                return false;
        }
        ++at_; // the character behind the code or its parenthesis
        entry.look = LagraMan::Set()->find(entry.type, look, level);
        if (!entry.look)
            entry.missing = QLatin1Char(letters[int(entry.type)]) + QString::number(look) + u' ';
        return entry.look != nullptr;
    }

    static std::optional<Cmyk> colourOf(const QString& token) {
        const QStringList parts = token.split(u':');
        Cmyk colour{};
        if (parts.size() == 1 ? token.size() < 4 : parts.size() < 4)
            return std::nullopt;
        for (qsizetype i = 0; i < 4; ++i) {
            bool ok = true;
            int value = 0;
            if (parts.size() > 1)
                value = parts[i].toInt(&ok);
            else if (token[i] == u'A')
                value = 100;
            else if (token[i] == u'B')
                value = -10;
            else
                value = token[i].digitValue() * 10;
            if (!ok || value < -10 || value > 100 || (value < 0 && parts.size() > 1) || (value < 0 && token[i] != u'B'))
                return std::nullopt;
            colour[size_t(i)] = qint8(value);
        }
        return colour;
    }

    template <class T> static bool read(const QString& token, Option<T>& option, double least, double most) {
        option.own = token == QLatin1String("-");
        if (option.own)
            return true;
        const auto value = Numbers::parse(token);
        option.value = T(value.value_or(0));
        return value && *value >= least && *value <= most;
    }

    bool readOptions() {
        const QStringList tokens = text_.mid(at_).split(u' ', Qt::SkipEmptyParts);
        options.screenGiven = false;
        for (qsizetype i = 0; i < std::min<qsizetype>(tokens.size(), 10); ++i)
            if (tokens[i] != QLatin1String("\"") && !readOption(int(i), tokens[i]))
                return false;
        return true;
    }

    bool readOption(int place, const QString& token) {
        constexpr double any = 1e9;
        Option<int> unused;
        switch (place) {
        case 0:
            return readColour(token);
        case 1:
            return read(token, options.width, 1e-9, any);
        case 2:
            return read(token, options.cap, 0, 2);
        case 3:
            return read(token, options.join, 0, 2);
        case 4:
        case 5:
            return read(token, unused, -any, any);
        case 9:
            return !(token[0].isDigit() || token == QLatin1String("-")) || read(token, options.margin, 0, any);
        default:
            options.screenGiven = true;
            return read(token, options.screen[size_t(place - 6)], -any, any);
        }
    }

    bool readColour(const QString& token) {
        const bool own = token == QLatin1String("-");
        const auto colour = colourOf(token);
        if (cmyk_) {
            options.colour = {own, colour.value_or(Cmyk{})};
            if (!own && !colour)
                error = QStringLiteral("Filen innehåller EJ CMYK-koder");
            return own || colour;
        }
        bool ok = false;
        options.grey = token.toInt(&ok);
        if (colour)
            error = QStringLiteral("Filen innehåller EJ raster%");
        return ok && !colour && options.grey >= 0 && options.grey <= 100;
    }

    const bool cmyk_;
    QString text_;
    qsizetype at_ = 0;
};

std::optional<QStringList> linesOf(const QString& file) {
    if (file.isEmpty())
        return std::nullopt;
    const Text::Lines lines = Text::readLines(Paths::resolve(file));
    if (!lines.ok)
        Meny::ShowError(QStringLiteral("Kunde ej öppna plotlog filen"));
    return lines.ok ? std::optional(lines.lines) : std::nullopt;
}

const QString layer = QStringLiteral("LAGER=");

} // namespace

bool CheckPlotLog(const QString& file, bool cmyk, bool quiet) {
    Meny::ShowStatus(QStringLiteral("Logfilen kollas..."));
    const auto lines = linesOf(file);
    if (!lines)
        return false;
    Reader reader(cmyk);
    Entry entry;
    std::array<std::array<bool, 400>, Codes::types> covered{};
    QString missing;
    bool fileNamed = false;
    const auto wrong = [](const QString& text) {
        Meny::ShowError(text);
        return false;
    };
    for (qsizetype i = 0; i < lines->size(); ++i) {
        if (lines->at(i).startsWith(layer))
            continue;
        const bool ok = reader.parse(lines->at(i), entry);
        if (entry.kind == File)
            fileNamed = true;
        else if (entry.kind < Nothing && !fileNamed)
            return wrong(QStringLiteral("\"FIL=\" saknas i plotlogfilen"));
        if (!entry.missing.isEmpty()) {
            if (mapStore().hasObjects(entry.type, entry.code))
                missing += entry.missing;
            continue;
        }
        if (!ok)
            return wrong((reader.error.isEmpty() ? QString() : reader.error + u'\n') +
                         QStringLiteral("Fel på logfilen. Inget göres.  Rad nr= %1").arg(i + 1));
        const bool covers = (entry.kind >= Points && entry.kind <= Letters) || entry.kind == Symbols;
        if (covers)
            covered[size_t(entry.type)][size_t(entry.code)] = true;
        if (quiet && cmyk && entry.kind >= Points && entry.kind <= LabelFrames)
            Grafikli::Driver().Color(reader.options.colour.own && entry.look
                                         ? entry.look->Pen[size_t(std::min(entry.part, 2))].Cmyk
                                         : reader.options.colour.value);
    }
    Meny::ShowStatus({});
    if (quiet)
        return true;
    if (!missing.isEmpty())
        Meny::ShowError(QStringLiteral("Följande saknade manér:\n%1\nInget körs ut.").arg(missing));
    QString uncovered;
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::of(ObjectType(type)); ++code)
            if (!covered[size_t(type)][size_t(code)] && mapStore().hasObjects(ObjectType(type), code))
                uncovered += u' ' + QString(QLatin1Char(letters[type])) + QString::number(code);
    return Meny::AskYesNo(
        uncovered.isEmpty() ? QStringLiteral("Inget saknades i logfilen. OK att köra ut")
                            : QStringLiteral("Följande saknades i logfilen\n%1\nSka det köras ut ändå").arg(uncovered));
}

namespace {

void setLook(const Entry& entry) {
    switch (entry.type) {
    case ObjectType::Point:
        return RitaPunk::SetPointStyle(*entry.look, entry.part);
    case ObjectType::Line:
        return RitaLinj::SetLineStyle(*entry.look, entry.part);
    case ObjectType::Area:
        return RitaYta::SetAreaStyle(*entry.look, entry.part);
    case ObjectType::Text:
        return RitaText::SetTextStyle(*entry.look, entry.part);
    case ObjectType::Symbol:
        return RitaSymb::SetSymbolStyle(*entry.look, entry.part);
    }
}

void setOptions(const Entry& entry, const Options& options, bool cmyk, PlotLogHooks* hooks) {
    if (cmyk && !options.colour.own)
        Grafikli::SetColor(0, options.colour.value);
    else if (!cmyk && hooks)
        hooks->grey(options.grey);
    if (!options.width.own && options.width.value > 0)
        Grafikli::SetLineWidthMm(options.width.value);
    if (!options.cap.own)
        Grafikli::SetLineCap(options.cap.value);
    if (!options.join.own)
        Grafikli::SetLineJoin(options.join.value);
    if (hooks && options.screenGiven) {
        constexpr int asBefore = 9999;
        const auto value = [&](size_t i) { return options.screen[i].own ? asBefore : options.screen[i].value; };
        hooks->screen(value(0), value(1), value(2));
    }
    if (entry.kind >= FirstFrame && entry.kind < Symbols)
        RitaText::SetTextFrame(entry.kind - FirstFrame, entry.frameSymbol,
                               options.margin.own ? double(entry.look->FrameSize) : options.margin.value);
}

void drawCode(ObjectType type, int code, int part) {
    switch (type) {
    case ObjectType::Point:
        return RitaPunk::DrawPointCode(code, part, false);
    case ObjectType::Line:
        return RitaLinj::DrawLineCode(code, part, false);
    case ObjectType::Area:
        return RitaYta::DrawAreaCode(code, part, false);
    case ObjectType::Text:
        return RitaText::DrawTextCode(code, part, false);
    case ObjectType::Symbol:
        return RitaText::DrawSymbolCode(code, part, false);
    }
}

void draw(const Entry& entry, const Options& options, bool cmyk, PlotLogHooks* hooks) {
    if (entry.kind == File || entry.kind == Raster) {
        if (hooks)
            entry.kind == File ? hooks->file(entry.rest) : void(hooks->raster(entry.rest, false));
        return;
    }
    if (entry.kind == Nothing || !entry.look || (hooks && !hooks->draws()))
        return;
    const DrawingScope keep;
    Grafikli::state().cmyk = true;
    setLook(entry);
    setOptions(entry, options, cmyk, hooks);
    if (entry.type == ObjectType::Symbol)
        RitaSymb::state().selection = entry.selector;
    if (entry.kind == Labels || entry.kind == LabelFrames)
        RitaText::DrawAreaLabels(true);
    else if (RivData::IsCodeSelected(entry.type, entry.code))
        hooks ? hooks->draw(entry.type, entry.code, entry.part) : drawCode(entry.type, entry.code, entry.part);
}

} // namespace

void PlotLogHooks::draw(ObjectType type, int code, int part) {
    drawCode(type, code, part);
}

bool DrawPlotLog(const QString& file, bool cmyk, PlotLogHooks* hooks) {
    Meny::ShowStatus(QStringLiteral("Vänta.."));
    const auto lines = linesOf(file);
    if (!lines)
        return false;
    Reader reader(cmyk);
    Entry entry;
    QString missing;
    for (qsizetype i = 0; i < lines->size(); ++i) {
        const QString& line = lines->at(i);
        if (line.startsWith(layer)) {
            if (hooks)
                hooks->layer(line.sliced(layer.size()));
            continue;
        }
        if (reader.parse(line, entry) && (entry.kind != Raster || !hooks || hooks->raster(entry.rest, true)))
            draw(entry, reader.options, cmyk, hooks);
        else if (!entry.missing.isEmpty())
            missing += !hooks || hooks->draws() ? entry.missing : QString();
        else
            Meny::ShowError((reader.error.isEmpty() ? QString() : reader.error + u'\n') +
                            QStringLiteral("Fel på logfilen.  Rad nr= %1").arg(i + 1));
    }
    if (!missing.isEmpty())
        Meny::ShowError(QStringLiteral("Följande saknade manér:\n%1\n och har ej ritats.").arg(missing));
    Meny::ShowStatus({});
    return true;
}

} // namespace KartHant
