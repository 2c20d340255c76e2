#include "rivycmd/check/ParaFields.h"

#include "maplib/state/RivData.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"
#include "rivycmd/cmd/frProjektion.h"

#include <algorithm>

void ParaFields::projection(TProjektion& value, const QString& caption) {
    QString text = frProjektion::ProjectionText(value);
    rest(text, caption);
    if (const auto read = frProjektion::ParseProjection(text))
        value = *read;
    else
        refuse();
}

// ---- reading ----

ParaReader::ParaReader(const QString& text) : rest_(text.trimmed()) {
    ok_ = !UbeUtils::SplitValueComment(rest_).value.trimmed().isEmpty();
}

QString ParaReader::next() {
    const auto [value, rest] = UbeUtils::SplitValueComment(rest_);
    rest_ = rest;
    return value.trimmed();
}

bool ParaReader::none() {
    return rest_ == QLatin1String("-");
}

void ParaReader::yesNo(bool& value, const QString&) {
    const QString text = ok_ ? next() : QString();
    ok_ = !text.isEmpty();
    if (ok_)
        value = text.startsWith(u'J');
}

void ParaReader::number(double& value, Range range, const QString&, int, Unit) {
    const auto read = ok_ ? UbeUtils::StrToFloatRange(next(), range.min, range.max) : std::nullopt;
    ok_ = read.has_value();
    value = read.value_or(value);
}

void ParaReader::integer(int& value, int min, int max, const QString& caption) {
    double read = value;
    number(read, {double(min), double(max)}, caption, 0, None);
    value = Numbers::toInt32(read);
}

void ParaReader::word(int& value, const std::vector<Word>& words, int otherwise, const QString&) {
    if (!ok_)
        return;
    const QString text = next();
    const auto found = std::find_if(words.begin(), words.end(), [&](const Word& word) {
        return !text.isEmpty() && text[0].toUpper() == word.written[0].toUpper();
    });
    if (found != words.end())
        value = int(found - words.begin());
    else if (otherwise >= 0)
        value = otherwise;
}

void ParaReader::letter(QChar& value, const QString&) {
    const QString text = ok_ ? next() : QString();
    ok_ = !text.isEmpty();
    if (ok_)
        value = text[0];
}

void ParaReader::text(QString& value, const QString&) {
    if (ok_)
        value = next();
}

void ParaReader::rest(QString& value, const QString&) {
    if (ok_)
        value = rest_.trimmed();
    rest_.clear();
}

// ---- writing ----

QString ParaWriter::text() const {
    if (fields_.isEmpty())
        return QStringLiteral("-");
    QString text = fields_.join(QStringLiteral(" ; ")).trimmed();
    if (text.endsWith(u';'))
        text.chop(1);
    return text.trimmed();
}

void ParaWriter::yesNo(bool& value, const QString&) {
    fields_ += value ? QStringLiteral("Ja") : QStringLiteral("Nej");
}

// Three decimals, unless that would lose something.
void ParaWriter::number(double& value, Range, const QString&, int, Unit) {
    const QString text = Numbers::formatFixed(value, 3);
    fields_ += Numbers::parse(text) == value ? text : Numbers::formatGeneral(value);
}

void ParaWriter::integer(int& value, int, int, const QString&) {
    fields_ += QString::number(value);
}

void ParaWriter::word(int& value, const std::vector<Word>& words, int, const QString&) {
    fields_ += words[std::size_t(std::clamp(value, 0, int(words.size()) - 1))].written;
}

void ParaWriter::letter(QChar& value, const QString&) {
    fields_ += value;
}

void ParaWriter::text(QString& value, const QString&) {
    fields_ += value;
}

void ParaWriter::rest(QString& value, const QString&) {
    fields_ += value;
}

// ---- describing ----

QStringList ParaLines::lines() const {
    qsizetype widest = 0;
    for (const Item& item : items_)
        widest = std::max(widest, item.caption.size());
    QStringList lines;
    for (const auto& [caption, value] : items_)
        lines +=
            caption.isEmpty() ? value : QStringLiteral("  ") + caption.leftJustified(gap_ ? widest + gap_ : 0) + value;
    return lines;
}

void ParaLines::yesNo(bool& value, const QString& caption) {
    items_.push_back({caption, value ? QStringLiteral("JA") : QStringLiteral("NEJ")});
}

void ParaLines::number(double& value, Range, const QString& caption, int decimals, Unit unit) {
    QString text = Numbers::formatFixed(value, decimals);
    const auto& map = RivData::map();
    const auto onMap = [](double mm) { return QStringLiteral("(=%1 mm)").arg(Numbers::formatFixed(mm, 3)); };
    switch (unit) {
    case None:
        break;
    case Metres:
        text += QStringLiteral(" m ") + onMap(map.unitGround > 0 ? value / map.unitGround * map.unitMm : 0);
        break;
    case MapUnits:
        text += u' ' + onMap(value * map.unitMm);
        break;
    case Millimetres:
        text += QStringLiteral(" mm");
        break;
    case Degrees:
        text += QStringLiteral(" grader");
        break;
    }
    items_.push_back({caption, text});
}

void ParaLines::integer(int& value, int, int, const QString& caption) {
    items_.push_back({caption, QString::number(value)});
}

void ParaLines::word(int& value, const std::vector<Word>& words, int, const QString& caption) {
    items_.push_back({caption, words[std::size_t(std::clamp(value, 0, int(words.size()) - 1))].shown});
}

void ParaLines::letter(QChar& value, const QString& caption) {
    items_.push_back({caption, value});
}

void ParaLines::text(QString& value, const QString& caption) {
    items_.push_back({caption, value});
}

void ParaLines::rest(QString& value, const QString& caption) {
    items_.push_back({caption, value});
}
