#include "platform/base/Numbers.h"
#include "platform/rtf/Rtf.h"

#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextList>

namespace {

constexpr double pixelsPerPoint = 96.0 / 72; // a document's own lengths, whatever the screen
constexpr QChar lineBreak(0x2028);

QString hexColor(quint32 rgb) {
    return u'#' + QString::number(rgb & 0xFFFFFF, 16).rightJustified(6, u'0');
}

QString spanOf(const RichStyle& style) {
    QString css;
    if (!style.font.isEmpty())
        css += QStringLiteral("font-family:'%1';").arg(QString(style.font).remove(u'\'').remove(u'\\'));
    if (style.size > 0)
        css += QStringLiteral("font-size:%1pt;").arg(Numbers::formatGeneral(style.size));
    if (style.bold)
        css += QStringLiteral("font-weight:bold;");
    if (style.italic)
        css += QStringLiteral("font-style:italic;");
    if (style.underline || style.strike)
        css += QStringLiteral("text-decoration:%1%2;")
                   .arg(style.underline ? QStringLiteral("underline ") : QString(),
                        style.strike ? QStringLiteral("line-through") : QString());
    if (style.script)
        css += style.script > 0 ? QStringLiteral("vertical-align:super;") : QStringLiteral("vertical-align:sub;");
    if (style.color)
        css += QStringLiteral("color:%1;").arg(hexColor(*style.color));
    if (style.background)
        css += QStringLiteral("background-color:%1;").arg(hexColor(*style.background));
    return css;
}

QString paragraphStyle(const RichParagraph& paragraph) {
    static constexpr const char* aligns[] = {"", "text-align:right;", "text-align:center;", "text-align:justify;"};
    QString css = QStringLiteral("margin:%1pt %2pt %3pt %4pt;")
                      .arg(Numbers::formatGeneral(paragraph.before), Numbers::formatGeneral(paragraph.right),
                           Numbers::formatGeneral(paragraph.after), Numbers::formatGeneral(paragraph.left));
    if (paragraph.first != 0)
        css += QStringLiteral("text-indent:%1pt;").arg(Numbers::formatGeneral(paragraph.first));
    return css + QLatin1String(aligns[int(paragraph.align)]);
}

RichText plainParagraphs(const QString& text) {
    RichText result;
    const QStringList lines = QString(text).remove(u'\r').split(u'\n');
    for (const QString& line : lines) {
        result.emplace_back();
        if (!line.isEmpty())
            result.back().runs.push_back({line, {}});
    }
    return result;
}

QTextCharFormat formatOf(const RichStyle& style) {
    QTextCharFormat format;
    if (!style.font.isEmpty())
        format.setFontFamilies({style.font});
    if (style.size > 0)
        format.setFontPointSize(style.size);
    if (style.bold)
        format.setFontWeight(QFont::Bold);
    format.setFontItalic(style.italic);
    format.setFontUnderline(style.underline);
    format.setFontStrikeOut(style.strike);
    if (style.script)
        format.setVerticalAlignment(style.script > 0 ? QTextCharFormat::AlignSuperScript
                                                     : QTextCharFormat::AlignSubScript);
    if (style.color)
        format.setForeground(QColor(*style.color));
    if (style.background)
        format.setBackground(QColor(*style.background));
    return format;
}

RichStyle styleOf(const QTextCharFormat& format, const QFont& standard) {
    RichStyle style;
    const QStringList families = format.fontFamilies().toStringList();
    style.font = families.isEmpty() ? standard.family() : families.first();
    style.size = format.hasProperty(QTextFormat::FontPointSize) ? format.fontPointSize()
                 : format.hasProperty(QTextFormat::FontPixelSize)
                     ? format.intProperty(QTextFormat::FontPixelSize) / pixelsPerPoint
                 : standard.pointSizeF() > 0 ? standard.pointSizeF()
                                             : standard.pixelSize() / pixelsPerPoint;
    style.bold = format.fontWeight() >= QFont::DemiBold;
    style.italic = format.fontItalic();
    style.underline = format.fontUnderline();
    style.strike = format.fontStrikeOut();
    if (format.verticalAlignment() == QTextCharFormat::AlignSuperScript)
        style.script = 1;
    else if (format.verticalAlignment() == QTextCharFormat::AlignSubScript)
        style.script = -1;
    if (format.foreground().style() != Qt::NoBrush)
        style.color = format.foreground().color().rgb() & 0xFFFFFF;
    if (format.background().style() != Qt::NoBrush)
        style.background = format.background().color().rgb() & 0xFFFFFF;
    return style;
}

} // namespace

namespace Rtf {

QString toPlainText(const QString& text) {
    if (!isRtf(text))
        return text;
    QStringList lines;
    for (const RichParagraph& paragraph : read(text)) {
        QString line;
        for (const RichRun& run : paragraph.runs)
            line += run.text;
        lines += line.replace(lineBreak, u'\n');
    }
    return lines.join(u'\n');
}

QString toHtml(const QString& text) {
    QString html = QStringLiteral("<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"></head><body>\n");
    bool inList = false;
    for (const RichParagraph& paragraph : isRtf(text) ? read(text) : plainParagraphs(text)) {
        if (paragraph.bullet != inList)
            html += inList ? QStringLiteral("</ul>\n") : QStringLiteral("<ul>\n");
        inList = paragraph.bullet;
        const QString tag = inList ? QStringLiteral("li") : QStringLiteral("p");
        html += QStringLiteral("<%1 style=\"%2\">").arg(tag, paragraphStyle(paragraph));
        for (const RichRun& run : paragraph.runs) {
            const QString inside = run.text.toHtmlEscaped().replace(lineBreak, QStringLiteral("<br>"));
            const QString css = spanOf(run.style);
            html += css.isEmpty() ? inside
                                  : QStringLiteral("<span style=\"") + css.toHtmlEscaped() + QStringLiteral("\">") +
                                        inside + QStringLiteral("</span>");
        }
        if (paragraph.runs.empty())
            html += QStringLiteral("<br>");
        html += QStringLiteral("</") + tag + QStringLiteral(">\n");
    }
    if (inList)
        html += QStringLiteral("</ul>\n");
    return html + QStringLiteral("</body></html>\n");
}

void load(const QString& text, QTextDocument& document) {
    document.clear();
    QTextCursor cursor(&document);
    cursor.beginEditBlock();
    QTextList* list = nullptr;
    bool first = true;
    for (const RichParagraph& paragraph : isRtf(text) ? read(text) : plainParagraphs(text)) {
        static constexpr Qt::AlignmentFlag aligns[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter,
                                                       Qt::AlignJustify};
        QTextBlockFormat format;
        format.setAlignment(aligns[int(paragraph.align)]);
        // A bullet's indent is the list's own.
        format.setLeftMargin(paragraph.bullet ? 0 : paragraph.left * pixelsPerPoint);
        format.setTextIndent(paragraph.bullet ? 0 : paragraph.first * pixelsPerPoint);
        format.setRightMargin(paragraph.right * pixelsPerPoint);
        format.setTopMargin(paragraph.before * pixelsPerPoint);
        format.setBottomMargin(paragraph.after * pixelsPerPoint);
        const QTextCharFormat mark = paragraph.runs.empty() ? QTextCharFormat() : formatOf(paragraph.runs[0].style);
        if (first) {
            cursor.setBlockFormat(format);
            cursor.setBlockCharFormat(mark);
        } else {
            cursor.insertBlock(format, mark);
        }
        first = false;
        if (!paragraph.bullet)
            list = nullptr;
        else if (list)
            list->add(cursor.block());
        else
            list = cursor.createList(QTextListFormat::ListDisc);
        for (const RichRun& run : paragraph.runs)
            cursor.insertText(run.text, formatOf(run.style));
    }
    cursor.endEditBlock();
    document.clearUndoRedoStacks();
    document.setModified(false);
}

QString fromDocument(const QTextDocument& document) {
    RichText text;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        RichParagraph& paragraph = text.emplace_back();
        const QTextBlockFormat format = block.blockFormat();
        const Qt::Alignment align = format.alignment();
        paragraph.align = align & Qt::AlignRight     ? RichParagraph::Align::Right
                          : align & Qt::AlignHCenter ? RichParagraph::Align::Center
                          : align & Qt::AlignJustify ? RichParagraph::Align::Justify
                                                     : RichParagraph::Align::Left;
        paragraph.left = (format.leftMargin() + format.indent() * document.indentWidth()) / pixelsPerPoint;
        paragraph.right = format.rightMargin() / pixelsPerPoint;
        paragraph.first = format.textIndent() / pixelsPerPoint;
        paragraph.before = format.topMargin() / pixelsPerPoint;
        paragraph.after = format.bottomMargin() / pixelsPerPoint;
        if (const QTextList* list = block.textList()) {
            const QTextListFormat::Style style = list->format().style();
            paragraph.bullet = style == QTextListFormat::ListDisc || style == QTextListFormat::ListCircle ||
                               style == QTextListFormat::ListSquare;
            if (!paragraph.bullet) // numbers are kept as text
                paragraph.runs.push_back(
                    {list->itemText(block) + u'\t', styleOf(block.charFormat(), document.defaultFont())});
        }
        for (auto part = block.begin(); !part.atEnd(); ++part)
            paragraph.runs.push_back(
                {part.fragment().text(), styleOf(part.fragment().charFormat(), document.defaultFont())});
    }
    return write(text);
}

} // namespace Rtf
