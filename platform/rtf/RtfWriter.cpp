#include "platform/rtf/Rtf.h"
#include "platform/rtf/RtfText.h"

#include <QStringList>
#include <cmath>

namespace {

class Writer {
public:
    QString run(const RichText& text) {
        for (const RichParagraph& paragraph : text)
            write(paragraph);
        if (fonts_.isEmpty())
            fonts_ += QStringLiteral("Times New Roman");
        QString rtf = QStringLiteral("{\\rtf1\\ansi\\ansicpg1252\\deff0\\deflang1053{\\fonttbl");
        for (int i = 0; i < fonts_.size(); ++i)
            rtf += QStringLiteral("{\\f%1\\fnil\\fcharset0 ").arg(i) + RtfText::name(fonts_[i]) + QStringLiteral(";}");
        rtf += QStringLiteral("}\r\n");
        if (!colors_.empty()) {
            rtf += QStringLiteral("{\\colortbl ;");
            for (const quint32 c : colors_)
                rtf += QStringLiteral("\\red%1\\green%2\\blue%3;").arg(c >> 16 & 255).arg(c >> 8 & 255).arg(c & 255);
            rtf += QStringLiteral("}\r\n");
        }
        return rtf + QStringLiteral("\\uc1") + body_ + u'}';
    }

private:
    void word(const char* name) { body_ += u'\\' + QLatin1String(name); }
    void word(const char* name, int number) {
        word(name);
        body_ += QString::number(number);
    }
    void length(const char* name, double points) {
        if (const int twips = int(std::lround(points * 20)))
            word(name, twips);
    }

    void write(RichParagraph paragraph) {
        word("pard");
        // The text of the mark serves readers that do not know lists.
        if (paragraph.bullet) {
            body_ += QStringLiteral("{\\pntext\\'95\\tab}{\\*\\pn\\pnlvlblt\\pnindent0{\\pntxtb\\'95}}");
            if (paragraph.left == 0 && paragraph.first == 0) {
                paragraph.left = 10;
                paragraph.first = -10;
            }
        }
        length("li", paragraph.left);
        length("ri", paragraph.right);
        length("fi", paragraph.first);
        length("sb", paragraph.before);
        length("sa", paragraph.after);
        static constexpr const char* aligns[] = {nullptr, "qr", "qc", "qj"};
        if (paragraph.align != RichParagraph::Align::Left)
            word(aligns[int(paragraph.align)]);
        for (const RichRun& run : paragraph.runs) {
            style(run.style);
            body_ += u' ';
            for (const QChar c : run.text)
                character(c.unicode());
        }
        body_ += QStringLiteral("\\par\r\n");
    }

    void style(const RichStyle& s) {
        word("plain");
        if (!s.font.isEmpty())
            word("f", indexOf(fonts_, s.font));
        if (s.size > 0)
            word("fs", int(std::lround(s.size * 2)));
        if (s.bold)
            word("b");
        if (s.italic)
            word("i");
        if (s.underline)
            word("ul");
        if (s.strike)
            word("strike");
        if (s.script)
            word(s.script > 0 ? "super" : "sub");
        if (s.color)
            word("cf", 1 + indexOf(colors_, *s.color));
        if (s.background)
            word("highlight", 1 + indexOf(colors_, *s.background));
    }

    void character(char16_t c) {
        if (c == u'\t')
            body_ += QStringLiteral("\\tab ");
        else if (c == 0x2028)
            body_ += QStringLiteral("\\line ");
        else if (c >= 32 && c != 0xFFFC) // no other controls, no places of objects
            body_ += RtfText::escaped(c);
    }

    template <class List, class T> static int indexOf(List& list, const T& item) {
        const auto found = std::find(list.begin(), list.end(), item);
        const int index = int(found - list.begin());
        if (found == list.end())
            list.push_back(item);
        return index;
    }

    QString body_;
    QStringList fonts_;
    std::vector<quint32> colors_;
};

} // namespace

QString Rtf::write(const RichText& text) {
    return Writer().run(text);
}
