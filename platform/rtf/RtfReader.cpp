#include "platform/base/Text.h"
#include "platform/rtf/Rtf.h"

#include <QHash>
#include <QMap>
#include <QStringDecoder>
#include <functional>

namespace {

constexpr size_t deepestGroup = 1000;

constexpr int symbolPage = 42; // fonts of signs; their bullets matter, the rest is read as Latin
constexpr QChar lineBreak(0x2028);

enum class Place { Text, Skip, Fonts, Colors, ListMark };

struct Group {
    Place place = Place::Text;
    RichStyle style;
    int font = -1;
    int unicodeSkip = 1;     // characters that stand after \uN for readers without Unicode
    RichParagraph paragraph; // its form only
};

struct Font {
    QString name;
    int page = 0; // 0: the document's
};

int pageOfCharset(int charset) {
    static const QHash<int, int> pages{{2, symbolPage}, {77, 10000}, {128, 932},  {129, 949},  {134, 936},  {136, 950},
                                       {161, 1253},     {162, 1254}, {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257},
                                       {204, 1251},     {222, 874},  {238, 1250}, {255, 850}};
    return pages.value(charset);
}

QString decodeBytes(const QByteArray& bytes, int page) {
    if (page == 850)
        return Text::decode(bytes, Text::CodePage::Oem850);
    if (page == symbolPage)
        return Text::decode(bytes).replace(QChar(0xB7), QChar(0x2022));
    if (page != 0 && page != 1252) {
        const QByteArray name = page == 65001   ? QByteArray("UTF-8")
                                : page == 10000 ? QByteArray("macintosh")
                                : page == 437   ? QByteArray("IBM437")
                                                : "windows-" + QByteArray::number(page);
        QStringDecoder decoder(name.constData());
        if (decoder.isValid())
            return decoder(bytes);
    }
    return Text::decode(bytes);
}

class Reader {
public:
    explicit Reader(const QString& rtf) : in_(Text::encode(rtf)) {}

    RichText run(bool& whole) {
        whole = loop();
        flush();
        if (!text_.back().runs.empty() || text_.size() == 1)
            return std::move(text_);
        text_.pop_back(); // the last \par ends a paragraph, it begins none
        return std::move(text_);
    }

private:
    using Action = std::function<void(Reader&, int)>;

    bool loop() {
        bool sound = true;
        while (at_ < in_.size()) {
            const char c = in_[at_++];
            if (c == '{') {
                flush();
                fallback_ = 0;
                if (outer_.size() >= deepestGroup)
                    return false;
                outer_.push_back(now_);
            } else if (c == '}') {
                flush();
                fallback_ = 0;
                hideUnknown_ = false;
                if (outer_.empty())
                    return false;
                const Place left = now_.place;
                now_ = outer_.back();
                outer_.pop_back();
                if (left != now_.place)
                    leave(left);
            } else if (c == '\\') {
                sound = control() && sound;
            } else if (c != '\r' && c != '\n' && c != '\0') {
                byte(c);
            }
        }
        return sound && outer_.empty();
    }

    bool control() {
        if (at_ >= in_.size())
            return false;
        const qsizetype start = at_;
        const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
        while (at_ < in_.size() && isLetter(in_[at_]))
            ++at_;
        if (at_ == start)
            return symbol(in_[at_++]);
        const QByteArray word = in_.mid(start, at_ - start);
        const bool negative = at_ < in_.size() && in_[at_] == '-';
        if (negative)
            ++at_;
        const qsizetype digits = at_;
        qint64 number = 0;
        for (; at_ < in_.size() && in_[at_] >= '0' && in_[at_] <= '9'; ++at_)
            number = std::min<qint64>(number * 10 + (in_[at_] - '0'), INT32_MAX);
        hasNumber_ = at_ > digits;
        if (at_ < in_.size() && in_[at_] == ' ')
            ++at_;
        act(word, int(negative ? -number : number));
        return true;
    }

    bool symbol(char c) {
        switch (c) {
        case '\'': {
            bool good = false;
            const int value = in_.mid(at_, 2).toInt(&good, 16);
            if (!good || at_ + 2 > in_.size())
                return false;
            at_ += 2;
            byte(char(value));
            return true;
        }
        case '*':
            hideUnknown_ = true;
            return true;
        case '~':
            character(0x00A0);
            return true;
        case '-':
            character(0x00AD);
            return true;
        case '_':
            character(0x2011);
            return true;
        case '\r':
        case '\n':
            paragraph();
            return true;
        case '{':
        case '}':
        case '\\':
            byte(c);
            return true;
        default:
            return true;
        }
    }

    // A byte of text; bytes are decoded together, since some code pages need two for a character.
    void byte(char c) {
        if (fallback_ > 0)
            --fallback_;
        else if (now_.place != Place::Skip)
            bytes_ += c;
    }

    void character(char16_t c) {
        if (fallback_ > 0) {
            --fallback_;
            return;
        }
        flush();
        append(QString(QChar(c)));
    }

    void flush() {
        if (bytes_.isEmpty())
            return;
        const int page = now_.place == Place::Text || now_.place == Place::ListMark ? fonts_.value(now_.font).page : 0;
        append(decodeBytes(std::exchange(bytes_, {}), page ? page : page_));
    }

    void append(const QString& text) {
        switch (now_.place) {
        case Place::Skip:
            break;
        case Place::Fonts:
            for (const QChar c : text)
                if (c != u';')
                    fonts_[now_.font].name += c;
            break;
        case Place::Colors:
            for (const QChar c : text)
                if (c == u';')
                    endColor();
            break;
        case Place::ListMark:
            mark_ += text;
            break;
        case Place::Text: {
            shapeParagraph();
            std::vector<RichRun>& runs = text_.back().runs;
            if (runs.empty() || !(runs.back().style == now_.style))
                runs.push_back({{}, now_.style});
            runs.back().text += text;
            break;
        }
        }
    }

    void leave(Place place) {
        if (place == Place::Colors && (color_ || colorGiven_))
            endColor(); // a last entry without its semicolon
        if (place == Place::Fonts && now_.place == Place::Text)
            now_.style.font = fonts_.value(now_.font = defaultFont_).name;
        if (place == Place::ListMark) {
            // The bullet before an item; a number stays as text.
            const QString mark = std::exchange(mark_, {});
            const QString sign = mark.trimmed();
            if (sign.size() == 1 && !sign[0].isLetterOrNumber())
                bullet_ = true;
            else if (!bullet_)
                append(mark);
        }
    }

    void endColor() {
        colors_.push_back(colorGiven_ ? std::optional<quint32>(color_) : std::nullopt);
        color_ = 0;
        colorGiven_ = false;
    }

    // A paragraph has the form that holds at its end; a last one without an end, that of its text.
    void shapeParagraph() {
        std::vector<RichRun> runs = std::move(text_.back().runs);
        text_.back() = now_.paragraph;
        text_.back().runs = std::move(runs);
        text_.back().bullet = bullet_;
    }

    void paragraph() {
        if (now_.place != Place::Text)
            return;
        flush();
        shapeParagraph();
        text_.emplace_back();
    }

    void colorPart(int shift, int value) {
        if (now_.place == Place::Colors) {
            color_ |= quint32(std::clamp(value, 0, 255)) << shift;
            colorGiven_ = true;
        }
    }

    std::optional<quint32> colorAt(int index) const {
        return index >= 0 && size_t(index) < colors_.size() ? colors_[size_t(index)] : std::nullopt;
    }

    void unicode(int number) {
        if (fallback_ > 0) {
            --fallback_;
            return;
        }
        character(char16_t(number));
        fallback_ = now_.unicodeSkip;
    }

    void chooseFont(int index) {
        if (now_.place == Place::Fonts) {
            fonts_[now_.font = index];
        } else {
            now_.font = index;
            now_.style.font = fonts_.value(index).name;
        }
    }

    void plain() {
        now_.style = {};
        chooseFont(defaultFont_);
    }

    bool on(int number) const { return !hasNumber_ || number != 0; }

    void act(const QByteArray& word, int number) {
        const bool hidden = std::exchange(hideUnknown_, false);
        if (word == "bin") {
            at_ += std::clamp<qsizetype>(number, 0, in_.size() - at_);
            return;
        }
        if (word == "u") {
            unicode(number);
            return;
        }
        if (now_.place == Place::Skip)
            return;
        const auto action = actions().constFind(word);
        if (action == actions().constEnd()) {
            if (hidden) {
                flush();
                now_.place = Place::Skip;
            }
            return;
        }
        flush();
        (*action)(*this, number);
    }

    static const QHash<QByteArray, Action>& actions();

    QByteArray in_;
    qsizetype at_ = 0;
    Group now_;
    std::vector<Group> outer_;
    QByteArray bytes_;
    int page_ = 1252, defaultFont_ = 0, fallback_ = 0;
    bool hideUnknown_ = false, hasNumber_ = false, colorGiven_ = false;
    bool bullet_ = false; // holds until \pard, also when set in a group of its own
    quint32 color_ = 0;
    QString mark_;
    QMap<int, Font> fonts_;
    std::vector<std::optional<quint32>> colors_;
    RichText text_{RichParagraph()};
};

const QHash<QByteArray, Reader::Action>& Reader::actions() {
    static const QHash<QByteArray, Action> table = [] {
        QHash<QByteArray, Action> t;
        for (const char* word : {"author",     "buptim",
                                 "comment",    "creatim",
                                 "datafield",  "doccomm",
                                 "footer",     "footerf",
                                 "footerl",    "footerr",
                                 "footnote",   "header",
                                 "headerf",    "headerl",
                                 "headerr",    "info",
                                 "keywords",   "listtable",
                                 "fldinst",    "object",
                                 "operator",   "pict",
                                 "pntxta",     "pntxtb",
                                 "printim",    "private1",
                                 "revtim",     "rxe",
                                 "stylesheet", "subject",
                                 "tc",         "title",
                                 "txe",        "xe",
                                 "nonshppict", "shppict",
                                 "themedata",  "colorschememapping",
                                 "datastore",  "listoverridetable"})
            t[word] = [](Reader& r, int) { r.now_.place = Place::Skip; };
        const auto sign = [&](const char* word, char16_t c) { t[word] = [c](Reader& r, int) { r.character(c); }; };
        sign("tab", u'\t');
        sign("cell", u'\t');
        sign("line", lineBreak.unicode());
        sign("lquote", 0x2018);
        sign("rquote", 0x2019);
        sign("ldblquote", 0x201C);
        sign("rdblquote", 0x201D);
        sign("endash", 0x2013);
        sign("emdash", 0x2014);
        sign("bullet", 0x2022);
        sign("enspace", 0x2002);
        sign("emspace", 0x2003);
        for (const char* word : {"par", "row", "sect", "page"})
            t[word] = [](Reader& r, int) { r.paragraph(); };

        t["fonttbl"] = [](Reader& r, int) { r.now_.place = Place::Fonts; };
        t["colortbl"] = [](Reader& r, int) { r.now_.place = Place::Colors; };
        for (const char* word : {"pntext", "listtext"})
            t[word] = [](Reader& r, int) { r.now_.place = Place::ListMark; };
        t["red"] = [](Reader& r, int n) { r.colorPart(16, n); };
        t["green"] = [](Reader& r, int n) { r.colorPart(8, n); };
        t["blue"] = [](Reader& r, int n) { r.colorPart(0, n); };

        t["ansicpg"] = [](Reader& r, int n) { r.page_ = n; };
        t["mac"] = [](Reader& r, int) { r.page_ = 10000; };
        t["pc"] = [](Reader& r, int) { r.page_ = 437; };
        t["pca"] = [](Reader& r, int) { r.page_ = 850; };
        t["deff"] = [](Reader& r, int n) { r.defaultFont_ = n; };
        t["f"] = [](Reader& r, int n) { r.chooseFont(n); };
        t["fcharset"] = [](Reader& r, int n) {
            if (r.now_.place == Place::Fonts)
                r.fonts_[r.now_.font].page = pageOfCharset(n);
        };
        t["uc"] = [](Reader& r, int n) { r.now_.unicodeSkip = std::clamp(n, 0, 100); };

        t["plain"] = [](Reader& r, int) { r.plain(); };
        t["fs"] = [](Reader& r, int n) { r.now_.style.size = std::clamp(n, 0, 3276) / 2.0; };
        t["b"] = [](Reader& r, int n) { r.now_.style.bold = r.on(n); };
        t["i"] = [](Reader& r, int n) { r.now_.style.italic = r.on(n); };
        for (const char* word : {"ul", "uld", "uldb", "uldash", "ulw", "ulwave", "ulth"})
            t[word] = [](Reader& r, int n) { r.now_.style.underline = r.on(n); };
        t["ulnone"] = [](Reader& r, int) { r.now_.style.underline = false; };
        t["strike"] = [](Reader& r, int n) { r.now_.style.strike = r.on(n); };
        t["super"] = [](Reader& r, int n) { r.now_.style.script = r.on(n) ? 1 : 0; };
        t["sub"] = [](Reader& r, int n) { r.now_.style.script = r.on(n) ? -1 : 0; };
        t["nosupersub"] = [](Reader& r, int) { r.now_.style.script = 0; };
        t["cf"] = [](Reader& r, int n) { r.now_.style.color = r.colorAt(n); };
        for (const char* word : {"cb", "highlight", "chcbpat"})
            t[word] = [](Reader& r, int n) { r.now_.style.background = r.colorAt(n); };

        t["pard"] = [](Reader& r, int) {
            r.now_.paragraph = {};
            r.bullet_ = false;
        };
        const auto align = [&](const char* word, RichParagraph::Align how) {
            t[word] = [how](Reader& r, int) { r.now_.paragraph.align = how; };
        };
        align("ql", RichParagraph::Align::Left);
        align("qr", RichParagraph::Align::Right);
        align("qc", RichParagraph::Align::Center);
        align("qj", RichParagraph::Align::Justify);
        const auto length = [&](const char* word, double RichParagraph::*field) { // twentieths of a point
            t[word] = [field](Reader& r, int n) { r.now_.paragraph.*field = std::clamp(n, -31680, 31680) / 20.0; };
        };
        length("li", &RichParagraph::left);
        length("ri", &RichParagraph::right);
        length("fi", &RichParagraph::first);
        length("sb", &RichParagraph::before);
        length("sa", &RichParagraph::after);
        t["pn"] = [](Reader&, int) {};
        t["pnlvlblt"] = [](Reader& r, int) { r.bullet_ = true; };
        return t;
    }();
    return table;
}

} // namespace

namespace Rtf {

bool isRtf(QStringView text) {
    return text.startsWith(u"{\\rtf");
}

RichText read(const QString& rtf, bool* whole) {
    bool sound = false;
    RichText text = Reader(rtf).run(sound);
    if (whole)
        *whole = sound;
    return text;
}

} // namespace Rtf
