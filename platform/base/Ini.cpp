#include "platform/base/Ini.h"

#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFileInfo>
#include <QStringDecoder>

namespace {

// A line break in a value would begin a line of its own.
QString oneLine(QString text) {
    return text.replace(u'\r', u' ').replace(u'\n', u' ').trimmed();
}

QStringList linesOf(QByteArrayView bytes, CIni::Encoding encoding) {
    if (bytes.endsWith('\x1A')) // the end mark of old text files
        bytes.chop(1);
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = encoding == CIni::Utf8 ? QString(utf8(bytes)) : QString();
    return Text::splitLines(encoding == CIni::Utf8 && !utf8.hasError() ? text : Text::decode(bytes));
}

} // namespace

CIni::CIni(const QString& path, Encoding encoding)
    : path_(path.isEmpty() ? path : Paths::resolve(path)), encoding_(encoding) {
    if (path_.isEmpty() || !QFileInfo::exists(path_))
        return;
    const auto bytes = Files::readAll(path_, &unreadable_);
    QString section;
    for (const QString& text : linesOf(bytes.value_or(QByteArray()), encoding)) {
        Line line;
        const QString bare = text.trimmed();
        const qsizetype equals = text.indexOf(u'=');
        if (bare.startsWith(u'[') && bare.contains(u']'))
            section = bare.mid(1, bare.indexOf(u']') - 1).trimmed();
        else if (!bare.startsWith(u';') && equals > 0)
            line.key = text.left(equals).trimmed();
        line.section = section;
        line.text = text;
        lines_.push_back(std::move(line));
    }
}

CIni::~CIni() {
    save();
}

QString CIni::valueOf(const Line& line) {
    return line.text.mid(line.text.indexOf(u'=') + 1).trimmed();
}

int CIni::find(const QString& section, const QString& key) const {
    int found = -1;
    if (!key.isEmpty())
        for (size_t i = 0; i < lines_.size(); ++i)
            if (Text::sameText(lines_[i].key, key) && Text::sameText(lines_[i].section, section)) {
                if (lines_[i].key == key)
                    return int(i);
                if (found < 0)
                    found = int(i);
            }
    return found;
}

bool CIni::hasKey(const QString& section, const QString& key) const {
    return find(section, key) >= 0;
}

QString CIni::value(const QString& section, const QString& key, const QString& otherwise) const {
    const int at = find(section, key);
    return at < 0 ? otherwise : valueOf(lines_[at]);
}

int CIni::intValue(const QString& section, const QString& key, int otherwise) const {
    return Numbers::parseIntOr(value(section, key), otherwise);
}

bool CIni::boolValue(const QString& section, const QString& key, bool otherwise) const {
    static const QStringList yes{QStringLiteral("1"), QStringLiteral("true"), QStringLiteral("ja"),
                                 QStringLiteral("yes"), QStringLiteral("on")};
    static const QStringList no{QStringLiteral("0"), QStringLiteral("false"), QStringLiteral("nej"),
                                QStringLiteral("no"), QStringLiteral("off")};
    const QString text = Text::lower(value(section, key));
    return yes.contains(text) || (otherwise && !no.contains(text));
}

QStringList CIni::sections() const {
    QStringList names;
    for (const Line& line : lines_)
        if (!line.section.isEmpty() && (names.isEmpty() || names.last() != line.section) &&
            !names.contains(line.section, Qt::CaseInsensitive))
            names += line.section;
    return names;
}

QStringList CIni::keys(const QString& section) const {
    QStringList names;
    for (const Line& line : lines_)
        if (!line.key.isEmpty() && Text::sameText(line.section, section))
            names += line.key;
    return names;
}

void CIni::setValue(const QString& section, const QString& key, const QString& value) {
    const QString text = oneLine(value);
    int at = find(section, key);
    if (at >= 0) {
        Line& line = lines_[at];
        if (valueOf(line) == text)
            return;
        qsizetype start = line.text.indexOf(u'=') + 1;
        while (start < line.text.size() && line.text[start].isSpace())
            ++start;
        line.text = line.text.left(start) + text;
        changed_ = true;
        return;
    }
    const QString name = oneLine(key);
    if (name.isEmpty())
        return;
    // After the section's last line that says something, so that blank lines stay between sections.
    at = int(lines_.size()) - 1;
    while (at >= 0 && !(Text::sameText(lines_[at].section, section) && !lines_[at].text.trimmed().isEmpty()))
        --at;
    if (at < 0 && !section.isEmpty()) {
        lines_.push_back({oneLine(section), {}, u'[' + oneLine(section) + u']'});
        at = int(lines_.size()) - 1;
    }
    const QString home = at < 0 ? section : lines_[at].section;
    lines_.insert(lines_.begin() + at + 1, Line{home, name, name + u'=' + text});
    changed_ = true;
}

void CIni::removeKey(const QString& section, const QString& key) {
    for (int at; (at = find(section, key)) >= 0; changed_ = true)
        lines_.erase(lines_.begin() + at);
}

void CIni::removeSection(const QString& section) {
    if (std::erase_if(lines_, [&](const Line& line) { return Text::sameText(line.section, section); }) > 0)
        changed_ = true;
}

void CIni::clear() {
    lines_.clear();
    changed_ = false;
}

bool CIni::save(QString* error) {
    if (!changed_ || path_.isEmpty())
        return true;
    if (!unreadable_.isEmpty()) {
        if (error)
            *error = unreadable_;
        return false;
    }
    QByteArray bytes;
    for (const Line& line : lines_)
        bytes += (encoding_ == Utf8 ? line.text.toUtf8() : Text::encode(line.text)) + "\r\n";
    if (!Files::writeAll(path_, bytes, error))
        return false;
    changed_ = false;
    return true;
}
