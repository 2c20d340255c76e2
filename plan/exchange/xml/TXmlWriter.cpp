#include "plan/exchange/xml/TXmlWriter.h"

#include <charconv>
#include <cmath>
#include <stdexcept>

namespace {

constexpr qsizetype bufferSize = 1 << 16;

// XML has no place for them, not even as entities.
QString withoutControls(QString text) {
    const auto barred = [](QChar c) {
        return (c < u' ' && c != u'\t' && c != u'\r' && c != u'\n') || c == QChar(0xFFFE) || c == QChar(0xFFFF);
    };
    if (std::any_of(text.cbegin(), text.cend(), barred))
        text.removeIf(barred);
    return text;
}

} // namespace

QString EscapeXml(QString text) {
    return text.replace(u'&', QStringLiteral("&amp;"))
        .replace(u'>', QStringLiteral("&gt;"))
        .replace(u'<', QStringLiteral("&lt;"));
}

QString UnescapeXml(QString text) {
    return text.replace(QStringLiteral("&lt;"), QStringLiteral("<"))
        .replace(QStringLiteral("&gt;"), QStringLiteral(">"))
        .replace(QStringLiteral("&amp;"), QStringLiteral("&"));
}

TXmlWriter::TXmlWriter(QByteArrayView root, Files::AtomicWriter& file) : file_(file) {
    buffer_.reserve(bufferSize * 2);
    put("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n");
    StartElement(root);
}

TXmlWriter::~TXmlWriter() {
    while (!open_.isEmpty())
        EndElement();
    file_.write(buffer_);
}

void TXmlWriter::put(QByteArrayView bytes) {
    buffer_.append(bytes);
    if (buffer_.size() >= bufferSize) {
        file_.write(buffer_);
        buffer_.resize(0);
    }
}

void TXmlWriter::closeTag() {
    if (tagOpen_)
        put(">\r\n");
    tagOpen_ = false;
}

void TXmlWriter::StartElement(QByteArrayView name) {
    closeTag();
    put(QByteArray(open_.size(), ' ') + '<' + name.toByteArray() + ' ');
    open_ += name.toByteArray();
    tagOpen_ = true;
}

void TXmlWriter::EndElement() {
    if (open_.isEmpty())
        return;
    const QByteArray name = open_.takeLast();
    put(tagOpen_ ? QByteArray("/>\r\n") : QByteArray(open_.size(), ' ') + "</" + name + ">\r\n");
    tagOpen_ = false;
}

void TXmlWriter::putAttribute(QByteArrayView name, QByteArrayView value) {
    if (!tagOpen_)
        throw std::logic_error("Tagen får inte vara stängd när attribute skall anges. Tag: " +
                               (open_.isEmpty() ? QByteArray() : open_.last()).toStdString());
    if (optimize_ && value.isEmpty())
        return;
    put(name);
    put("=\"");
    put(value);
    put("\" ");
}

void TXmlWriter::AddAttribute(QByteArrayView name, QStringView text) {
    putAttribute(name, EscapeXml(withoutControls(text.trimmed().toString())).replace(u'"', u'\'').toUtf8());
}

void TXmlWriter::AddFloatAttribute(QByteArrayView name, double value) {
    if (!std::isfinite(value))
        value = 0;
    if (optimize_ && value == 0)
        return;
    char digits[32];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::general, 15).ptr;
    putAttribute(name, {digits, end});
}

void TXmlWriter::AddFloatAttribute(QByteArrayView name, float value) {
    char digits[32];
    const auto end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    double nearest = 0;
    std::from_chars(digits, end, nearest);
    AddFloatAttribute(name, nearest);
}

void TXmlWriter::AddIntegerAttribute(QByteArrayView name, qint64 value) {
    if (!optimize_ || value != 0)
        putAttribute(name, QByteArray::number(value));
}

void TXmlWriter::AddBooleanAttribute(QByteArrayView name, bool value) {
    AddIntegerAttribute(name, value);
}

void TXmlWriter::AddCData(const QString& text) {
    closeTag();
    // An end mark within the text is shared out between two sections, which readers join.
    put("<![CDATA[" + withoutControls(text).toUtf8().replace("]]>", "]]]]><![CDATA[>") + "]]>");
}

void TXmlWriter::AddList(const QStringList& lines, const std::vector<int>& codes) {
    closeTag();
    const bool named = !lines.isEmpty() && lines.first().contains(u'=');
    for (qsizetype i = 0; i < lines.size(); ++i) {
        StartElement("item");
        if (named) {
            AddAttribute("value", lines[i].section(u'=', 0, 0));
            AddAttribute("display", lines[i].section(u'=', 1));
        } else {
            AddIntegerAttribute("value", size_t(i) < codes.size() ? codes[size_t(i)] : i);
            AddAttribute("display", lines[i]);
        }
        EndElement();
    }
}

void TXmlWriter::push(bool optimize) {
    pushed_.push_back(optimize_);
    optimize_ = optimize;
}

void TXmlWriter::PopOptimize() {
    if (pushed_.empty())
        throw std::logic_error("Optimization stack is empty");
    optimize_ = pushed_.back();
    pushed_.pop_back();
}
