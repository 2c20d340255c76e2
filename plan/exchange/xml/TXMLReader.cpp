#include "plan/exchange/xml/TXMLReader.h"

#include "plan/exchange/xml/TXmlWriter.h"
#include "platform/base/Text.h"

#include <algorithm>

namespace {

bool isBlank(char c) {
    return c == ' ' || c == '\t' || c == '\n' || c == '\r' || c == '\x1a';
}

bool isNameCharacter(char c) {
    return c == '-' || c == '_' || (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

// Some handhelds write the code page's own bytes.
QString fromBytes(QByteArrayView bytes) {
    return bytes.isValidUtf8() ? QString::fromUtf8(bytes) : Text::decode(bytes);
}

} // namespace

QString TXMLReader::decode(QByteArrayView value) {
    return value.contains('&') ? UnescapeXml(fromBytes(value)) : fromBytes(value);
}

QString TXMLReader::text() const {
    return (literal_ ? fromBytes(text_) : decode(text_)).trimmed();
}

bool TXMLReader::take(QByteArrayView expected) {
    const bool there = bytes_.sliced(at_).startsWith(expected);
    at_ += there ? expected.size() : 0;
    return there;
}

void TXMLReader::skipBlanks() {
    while (at_ < bytes_.size() && isBlank(bytes_[at_]))
        ++at_;
}

QByteArrayView TXMLReader::takeName() {
    const qsizetype begin = at_;
    while (at_ < bytes_.size() && isNameCharacter(bytes_[at_]))
        ++at_;
    return bytes_.sliced(begin, at_ - begin);
}

bool TXMLReader::skipPast(QByteArrayView end) {
    const qsizetype found = bytes_.indexOf(end, at_);
    at_ = found < 0 ? bytes_.size() : found + end.size();
    return found >= 0;
}

bool TXMLReader::skipComments() {
    skipBlanks();
    while (take("<!--")) {
        if (!skipPast("-->"))
            return false;
        skipBlanks();
    }
    return true;
}

bool TXMLReader::Read() {
    if (ended_) { // what stands behind the root is left of a longer file that was here before
        broken_ = !skipComments() || at_ < bytes_.size();
        return false;
    }
    broken_ = broken_ || !readTag();
    return !broken_;
}

bool TXMLReader::readTag() {
    if (at_ == 0)
        take("\xEF\xBB\xBF");
    if (!skipComments())
        return false;
    from = at_;
    if (!take("<"))
        return false;
    skipBlanks();
    kind = take("/") ? End : take("?") ? Instruction : Start;
    name = takeName();
    if (name.isEmpty() || (kind != End && !readAttributes()))
        return false;
    if (kind == End)
        attributes.clear();
    skipBlanks();
    if (kind == Instruction && !take("?"))
        return false;
    if (kind == Start && take("/"))
        kind = Empty;
    if (!take(">"))
        return false;
    to = at_;
    return nest() && readText();
}

bool TXMLReader::readAttributes() {
    attributes.clear();
    for (skipBlanks(); next() != '/' && next() != '>' && next() != '?'; skipBlanks()) {
        Attribute attribute{.name = {}, .value = {}, .from = at_, .to = 0};
        attribute.name = takeName();
        skipBlanks();
        if (attribute.name.isEmpty() || !take("="))
            return false;
        skipBlanks();
        if (!take("\""))
            return false;
        const qsizetype begin = at_;
        if (!skipPast("\""))
            return false;
        attribute.value = bytes_.sliced(begin, at_ - 1 - begin);
        attribute.to = at_ + (next() == ' ');
        attributes.push_back(attribute);
    }
    return true;
}

// Each end tag ends the element that was begun last.
bool TXMLReader::nest() {
    if (kind == Start) {
        open_.push_back(name);
    } else if (kind == End) {
        if (open_.empty() || open_.back() != name) {
            at_ = from;
            return false;
        }
        open_.pop_back();
    }
    ended_ = kind != Instruction && open_.empty();
    return true;
}

bool TXMLReader::readText() {
    text_.clear();
    if (ended_ || kind == Instruction)
        return true;
    skipBlanks();
    literal_ = bytes_.sliced(at_).startsWith("<![CDATA[");
    while (take("<![CDATA[")) { // a text with "]]>" in it stands in two
        const qsizetype begin = at_;
        if (!skipPast("]]>"))
            return false;
        text_ += bytes_.sliced(begin, at_ - 3 - begin);
    }
    if (literal_)
        return true;
    const qsizetype begin = at_, end = bytes_.indexOf('<', at_);
    at_ = end < 0 ? bytes_.size() : end;
    text_ += bytes_.sliced(begin, at_ - begin);
    return true;
}

QString TXMLReader::problem() const {
    if (!broken_)
        return {};
    const QByteArrayView before = bytes_.first(at_);
    const qsizetype line = before.lastIndexOf('\r');
    const QByteArrayView column = before.sliced(line + 1);
    return QStringLiteral("rad %1, kolumn: %2, tecken: %3, %4")
        .arg(before.count('\r') + 1)
        .arg(column.size() - column.count('\n') + 1)
        .arg(quint8(next()))
        .arg(QString::number(at_, 16).toUpper(), 8, u'0');
}
