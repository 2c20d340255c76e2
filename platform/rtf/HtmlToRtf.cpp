#include "platform/rtf/HtmlToRtf.h"

#include "platform/base/Format.h"
#include "platform/base/Ini.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/rtf/RtfText.h"

#include <algorithm>

namespace {

constexpr int sizeStep = 2; // points between small, normal and big

// By name as written, else in any case; empty when it is not there.
template <class Map> QString lookUp(const Map& values, const char* name) {
    const QString key = QString::fromLatin1(name);
    QString found;
    for (const auto& [one, value] : values) {
        if (one == key)
            return value;
        if (found.isEmpty() && Text::sameText(one, key))
            found = value;
    }
    return found;
}

qsizetype firstBlank(QStringView tag) {
    return std::find_if(tag.begin(), tag.end(), [](QChar c) { return c.isSpace(); }) - tag.begin();
}

// name="value" pairs after the tag's name; the first of two equal names wins.
std::vector<std::pair<QString, QString>> attributes(QStringView tag) {
    std::vector<std::pair<QString, QString>> found;
    qsizetype at = firstBlank(tag);
    while (at < tag.size()) {
        while (at < tag.size() && tag[at].isSpace())
            ++at;
        const qsizetype equals = tag.indexOf(u'=', at);
        if (equals < 0)
            break;
        const QStringView name = tag.sliced(at, equals - at);
        at = equals + 1;
        if (at < tag.size() && tag[at] == u'"') {
            const qsizetype end = tag.indexOf(u'"', at + 1);
            const qsizetype stop = end < 0 ? tag.size() : end;
            found.emplace_back(name.toString(), tag.sliced(at + 1, stop - at - 1).toString());
            at = stop + 1;
        }
    }
    return found;
}

quint32 hexColor(QStringView text) {
    quint32 value = 0;
    for (const QChar c : text) {
        bool good = false;
        const uint digit = QString(c).toUInt(&good, 16);
        if (!good)
            break;
        value = value * 16 + digit;
    }
    return value;
}

} // namespace

HtmlToRtf::HtmlToRtf(const QString& settings) {
    const QString section = QStringLiteral("html2rtf");
    const CIni ini(settings.isEmpty() ? Paths::join(Paths::programFolder(), QStringLiteral("rtfhtml.ini")) : settings);
    const QStringList keys = ini.keys(section);
    for (const QString& key : keys)
        rules_.insert(key, Text::unquote(ini.value(section, key)));
}

QString HtmlToRtf::convert(const QString& html) {
    parse(html);
    QString rtf = QStringLiteral("{\\rtf1\\ansi\\ansicpg1252\\deff0\\deflang1053{\\fonttbl");
    if (fonts_.isEmpty())
        fonts_ += QStringLiteral("Times New Roman");
    for (int i = 0; i < fonts_.size(); ++i)
        rtf += FormatPrintf(QStringLiteral("{\\f%d\\fnil\\fcharset0 %s;}"), {i, RtfText::name(fonts_[i])});
    rtf += u'}';
    if (!colors_.isEmpty()) {
        QStringList entries;
        for (const QString& color : colors_) {
            const quint32 rgb = hexColor(color);
            entries +=
                FormatText(QStringLiteral("\\red{0}\\green{1}\\blue{2}"), {rgb >> 16 & 255, rgb >> 8 & 255, rgb & 255});
        }
        rtf += QStringLiteral("{\\colortbl") + entries.join(u';') + u'}';
    }
    return rtf + QStringLiteral("\\pard\\plain\\tx0") + body_ + u'}';
}

void HtmlToRtf::parse(QStringView html) {
    // The body follows "\tx0"; a digit or blank at its start must not be taken for part of that word.
    body_ = QStringLiteral("\\tx0");
    const qsizetype head = body_.size();
    qsizetype at = 0;
    while (at < html.size()) {
        const QChar c = html[at];
        if (c != u'<' && c != u'&') {
            const qsizetype start = at;
            while (at < html.size() && html[at] != u'<' && html[at] != u'&')
                ++at;
            text(html.sliced(start, at - start));
            continue;
        }
        const qsizetype end = html.indexOf(c == u'<' ? u'>' : u';', at);
        if (end < 0) {
            text(html.sliced(at), false);
            break;
        }
        if (c == u'&') {
            entity(html.sliced(at, end - at + 1).trimmed().toString());
            at = end + 1;
            continue;
        }
        QStringView inside = html.sliced(at + 1, end - at - 1).trimmed();
        at = end + 1;
        const bool closing = inside.startsWith(u'/');
        if (closing)
            inside = inside.sliced(1).trimmed();
        if (inside.endsWith(u'/'))
            inside = inside.chopped(1).trimmed();
        const QString name = inside.left(firstBlank(inside)).toString();
        tag(name, closing, inside);
        // What these hold is meant for the browser, not for the reader.
        for (const QStringView hidden : {u"style", u"script", u"title"})
            if (!closing && Text::sameText(name, hidden)) {
                const qsizetype close = html.indexOf(QStringLiteral("</") + hidden.toString(), at, Qt::CaseInsensitive);
                at = close < 0 ? html.size() : close;
            }
    }
    body_.remove(0, head);
}

void HtmlToRtf::tag(const QString& name, bool closing, QStringView inside) {
    const QString key = closing ? u'/' + name : name;
    const auto rule = rules_.contains(key) ? rules_.constFind(key) : rules_.constFind(Text::lower(key));
    if (rule != rules_.constEnd()) {
        control(*rule);
        return;
    }
    const Values values = attributes(inside);
    const QString style = lookUp(values, "style");
    if (!style.isEmpty()) {
        align(lookUp(values, "align"));
        color("cf", lookUp(values, "color"));
        color("cb", lookUp(values, "bgcolor"));
        const auto css = Text::splitKeyValues(style, u';', u':', true);
        font(Text::unquote(lookUp(css, "font-family")));
        size(Numbers::leadingInt(lookUp(css, "font-size")));
        color("cf", lookUp(css, "color"));
        color("cb", lookUp(css, "background-color"));
        align(lookUp(css, "text-align"));
        const QString slant = lookUp(css, "font-style"), line = lookUp(css, "text-decoration");
        if (!slant.isEmpty())
            toggle("i", slant != QLatin1String("normal"), italic_);
        if (line == QLatin1String("underline") || line == QLatin1String("none"))
            toggle("ul", line != QLatin1String("none"), underline_);
    }
    const QString kind = Text::lower(name);
    if (kind == QLatin1String("font") && !closing) {
        font(lookUp(values, "face"));
        color("cf", lookUp(values, "color"));
        size(Numbers::leadingInt(lookUp(values, "size")));
        color("cb", lookUp(values, "bgcolor"));
    } else if (kind == QLatin1String("center")) {
        align(closing ? QStringLiteral("left") : kind);
    } else if (kind == QLatin1String("small") || kind == QLatin1String("big")) {
        const bool larger = (kind == QLatin1String("big")) != closing;
        size(std::max(size_ + (larger ? sizeStep : -sizeStep), 1));
    }
}

void HtmlToRtf::entity(const QString& entity) {
    if (entity.size() > 1 && entity[1] == u'#') {
        const bool hexadecimal = entity.startsWith(QLatin1String("&#x"), Qt::CaseInsensitive);
        const int number = hexadecimal ? entity.sliced(3).chopped(1).trimmed().toInt(nullptr, 16)
                                       : Numbers::parseIntOr(Text::digitsOf(entity), 0);
        if (number > 0 && number <= 255)
            body_ += RtfText::hex(char(number));
        else if (number > 255 && number <= 0x10FFFF)
            for (const QChar c : QString::fromUcs4(reinterpret_cast<const char32_t*>(&number), 1))
                character(c.unicode());
    } else if (const auto rule = rules_.constFind(entity); rule != rules_.constEnd()) {
        control(*rule);
    } else {
        text(entity, false);
    }
}

void HtmlToRtf::text(QStringView characters, bool dropControls) {
    for (const QChar c : characters)
        if (!dropControls || c.unicode() >= 32)
            character(c.unicode());
}

void HtmlToRtf::character(char16_t c) {
    if (RtfText::wouldJoin(body_, c))
        body_ += u' ';
    body_ += RtfText::escaped(c);
}

void HtmlToRtf::control(const QString& rtf) {
    if (!rtf.isEmpty() && RtfText::wouldJoin(body_, rtf[0].unicode()))
        body_ += u' ';
    body_ += rtf;
}

void HtmlToRtf::font(const QString& name) {
    if (name.isEmpty())
        return;
    if (!fonts_.contains(name))
        fonts_ += name;
    body_ += FormatText(QStringLiteral("\\f{0}"), {int(fonts_.indexOf(name))});
}

void HtmlToRtf::color(const char* word, QString color) {
    if (color.startsWith(u'#'))
        color.remove(0, 1);
    if (color.isEmpty())
        return;
    if (!colors_.contains(color))
        colors_ += color;
    body_ += FormatText(QStringLiteral("\\{0}{1}"), {word, int(colors_.indexOf(color))});
}

void HtmlToRtf::align(const QString& how) {
    if (how.isEmpty())
        return;
    body_ += how == QLatin1String("center")            ? QStringLiteral("\\qc")
             : how == QLatin1String("right")           ? QStringLiteral("\\qr")
             : how.startsWith(QLatin1String("justif")) ? QStringLiteral("\\qj") // CSS says justify
                                                       : QStringLiteral("\\ql");
}

void HtmlToRtf::size(int points) {
    if (points <= 0)
        return;
    size_ = std::min(points, 1638);
    body_ += FormatText(QStringLiteral("\\fs{0}"), {size_ * 2});
}

void HtmlToRtf::toggle(const char* word, bool on, bool& state) {
    if (on != state)
        body_ += FormatText(QStringLiteral("\\{0}{1}"), {word, on ? 1 : 0});
    state = on;
}

QString HtmlTillRtf(const QString& text) {
    if (!Text::startsWithText(text, u"<html") && !Text::startsWithText(text, u"<!DOCTYPE HTML"))
        return text;
    return HtmlToRtf().convert(text);
}
