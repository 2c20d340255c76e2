#include "rivycmd/cmd/Fields.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/cmd/frProjektion.h"

#include <algorithm>

namespace {

// "K 6.5 7.2 ..." without its key.
QString extentText(const TUtbredning& extent) {
    return FrmUtbre::KapRektText(extent).section(u' ', 1);
}

QString colourText(const Cmyk& colour) {
    QStringList percents;
    for (const qint8 percent : colour)
        percents += QString::number(std::max<int>(percent, 0));
    return percents.join(u':');
}

} // namespace

// ---- what most walks do alike ----

bool Fields::projection(TProjektion& value, const Name& name) {
    QString text = frProjektion::ProjectionText(value);
    if (!rest(text, name))
        return false;
    const auto read = frProjektion::ParseProjection(text);
    if (read)
        value = *read;
    else
        refuse();
    return read.has_value();
}

int Fields::find(const std::vector<Word>& words, const QString& text) {
    const auto first = [&](auto matches) {
        const auto found = std::find_if(words.begin(), words.end(), matches);
        return found == words.end() ? -1 : int(found - words.begin());
    };
    const int same = first([&](const Word& word) { return word.written.compare(text, Qt::CaseInsensitive) == 0; });
    return same >= 0 || text.isEmpty()
               ? same
               : first([&](const Word& word) { return word.written.startsWith(text[0], Qt::CaseInsensitive); });
}

void Fields::readColour(const QString& text, Cmyk& colour) {
    if (text.size() <= 3)
        return;
    if (!text.left(4).contains(u':')) {
        for (int i = 0; i < 4; ++i) {
            const QChar c = text[i].toUpper();
            if (c >= u'0' && c <= u'9')
                colour[i] = qint8(c.digitValue() * 10);
            else if (c == u'A' || c == u'B')
                colour[i] = c == u'A' ? 100 : -10;
        }
        return;
    }
    const QStringList parts = text.split(u':');
    for (int i = 0; i < 4; ++i)
        if (const auto percent = Numbers::parseInt(parts.value(i)); percent && *percent >= 0 && *percent <= 100)
            colour[i] = qint8(*percent);
}

QString Fields::unitText(double value, Unit unit) {
    const auto& map = RivData::map();
    const auto onMap = [](double mm) { return QStringLiteral("(=%1 mm)").arg(Numbers::formatFixed(mm, 3)); };
    switch (unit) {
    case None:
        break;
    case Metres:
        return QStringLiteral(" m ") + onMap(map.unitGround > 0 ? value / map.unitGround * map.unitMm : 0);
    case MapUnits:
        return u' ' + onMap(value * map.unitMm);
    case Millimetres:
        return QStringLiteral(" mm");
    case Degrees:
        return QStringLiteral(" grader");
    }
    return {};
}

bool Fields::on(bool& flag, const Name& name) {
    yesNo(flag, name);
    return flag;
}

bool Fields::instead(bool& flag, const QString&, const Name& name) {
    yesNo(flag, name);
    return flag;
}

bool Fields::choice(int& value, const QStringList& words, const Name& name) {
    QString text = words.value(value);
    if (!raw(text, name))
        return false;
    for (int i = 0; i < words.size(); ++i)
        if (text.compare(words[i], Qt::CaseInsensitive) == 0) {
            value = i;
            return true;
        }
    refuse();
    return false;
}

bool Fields::colour(Cmyk& value, const Name& name) {
    QString text = colourText(value);
    const bool read = raw(text, name);
    if (read)
        readColour(text, value);
    return read;
}

bool Fields::spec(QString& value, const Name& name, const QString&) {
    QString text = value.isEmpty() ? QStringLiteral("-") : CmdUtils::QuoteValue(value);
    const bool read = raw(text, name);
    if (read)
        value = text == QLatin1String("-") ? QString() : KommTolk::SpecInTree(text);
    return read;
}

bool Fields::map(QString& value, const Name& name) {
    QString text = value.startsWith(u'%') || value.isEmpty() ? value : u'\'' + value + u'\'';
    return raw(text, name);
}

bool Fields::sheets(TDelbladUrval& value, const Name& name) {
    QString text = RivUrval::SelectionText(value).section(u' ', 1);
    const bool read = raw(text, name);
    if (read && !Run::readSheets(text, value))
        refuse();
    return read;
}

bool Fields::extent(TUtbredning& value, const Name& name) {
    QString text = extentText(value);
    if (!raw(text, name))
        return false;
    qsizetype at = 0;
    FrmUtbre::ValueResult result{.ok = true, .wantsMore = true};
    for (int number = 1; result.ok && result.wantsMore; ++number) {
        const auto word = CmdPUtil::NextToken(at, text);
        result = word ? FrmUtbre::ParseKapRekt(*word, number, value) : FrmUtbre::ValueResult{.ok = result.mayEnd};
    }
    if (!result.ok)
        refuse();
    return result.ok;
}

// ---- reading ----

FieldReader::FieldReader(const QString& text) : rest_(text.trimmed()) {
    ok_ = !UbeUtils::SplitValueComment(rest_).value.trimmed().isEmpty();
}

QString FieldReader::next() {
    const auto [value, rest] = UbeUtils::SplitValueComment(rest_);
    rest_ = rest;
    return value.trimmed();
}

bool FieldReader::none() {
    return rest_ == QLatin1String("-");
}

bool FieldReader::yesNo(bool& value, const Name&) {
    const QString text = ok_ ? next() : QString();
    ok_ = !text.isEmpty();
    if (ok_)
        value = text.startsWith(u'J');
    return ok_;
}

bool FieldReader::number(double& value, Range range, const Name&, int, Unit) {
    const auto read = ok_ ? UbeUtils::StrToFloatRange(next(), range.min, range.max) : std::nullopt;
    ok_ = read.has_value();
    value = read.value_or(value);
    return ok_;
}

bool FieldReader::integer(int& value, Range range, const Name& name) {
    double read = value;
    number(read, range, name, 0, None);
    value = Numbers::toInt32(read);
    return ok_;
}

bool FieldReader::word(int& value, const std::vector<Word>& words, int otherwise, const Name&) {
    if (!ok_)
        return false;
    if (const int found = find(words, next()); found >= 0 || otherwise >= 0)
        value = found >= 0 ? found : otherwise;
    return true;
}

bool FieldReader::letter(QChar& value, const Name&) {
    const QString text = ok_ ? next() : QString();
    ok_ = !text.isEmpty();
    if (ok_)
        value = text[0];
    return ok_;
}

bool FieldReader::text(QString& value, const Name&) {
    if (ok_)
        value = next();
    return ok_;
}

bool FieldReader::rest(QString& value, const Name&) {
    if (ok_)
        value = rest_.trimmed();
    rest_.clear();
    return ok_;
}

bool FieldReader::instead(bool& flag, const QString& word, const Name&) {
    flag = ok_ && UbeUtils::SplitValueComment(rest_).value.trimmed() == word;
    if (flag)
        next();
    return flag;
}

// ---- writing ----

QString FieldWriter::text() const {
    if (fields_.isEmpty())
        return QStringLiteral("-");
    QString text = fields_.join(QStringLiteral(" ; ")).trimmed();
    if (text.endsWith(u';'))
        text.chop(1);
    return text.trimmed();
}

bool FieldWriter::add(const QString& text) {
    fields_ += text;
    return false;
}

bool FieldWriter::yesNo(bool& value, const Name&) {
    return add(value ? QStringLiteral("Ja") : QStringLiteral("Nej"));
}

// Three decimals, unless that would lose something.
bool FieldWriter::number(double& value, Range, const Name&, int, Unit) {
    const QString text = Numbers::formatFixed(value, 3);
    return add(Numbers::parse(text) == value ? text : Numbers::formatGeneral(value));
}

bool FieldWriter::integer(int& value, Range, const Name&) {
    return add(QString::number(value));
}

bool FieldWriter::word(int& value, const std::vector<Word>& words, int, const Name&) {
    return add(words[std::size_t(std::clamp(value, 0, int(words.size()) - 1))].written);
}

bool FieldWriter::letter(QChar& value, const Name&) {
    return add(value);
}

bool FieldWriter::text(QString& value, const Name&) {
    return add(value);
}

bool FieldWriter::rest(QString& value, const Name&) {
    return add(value);
}

bool FieldWriter::instead(bool& flag, const QString& word, const Name&) {
    if (flag)
        add(word);
    return flag;
}

// ---- describing ----

QStringList FieldLines::lines() const {
    qsizetype widest = 0;
    for (const Item& item : items_)
        widest = std::max(widest, item.caption.size());
    QStringList lines;
    for (const auto& [caption, value] : items_)
        lines +=
            caption.isEmpty() ? value : QStringLiteral("  ") + caption.leftJustified(gap_ ? widest + gap_ : 0) + value;
    return lines;
}

bool FieldLines::add(const Name& name, const QString& value) {
    items_.push_back({name.caption, value});
    return false;
}

bool FieldLines::yesNo(bool& value, const Name& name) {
    return add(name, value ? QStringLiteral("JA") : QStringLiteral("NEJ"));
}

bool FieldLines::number(double& value, Range, const Name& name, int decimals, Unit unit) {
    return add(name, Numbers::formatFixed(value, decimals) + unitText(value, unit));
}

bool FieldLines::integer(int& value, Range, const Name& name) {
    return add(name, QString::number(value));
}

bool FieldLines::word(int& value, const std::vector<Word>& words, int, const Name& name) {
    return add(name, words[std::size_t(std::clamp(value, 0, int(words.size()) - 1))].shown);
}

bool FieldLines::letter(QChar& value, const Name& name) {
    return add(name, value);
}

bool FieldLines::text(QString& value, const Name& name) {
    return add(name, value);
}

bool FieldLines::rest(QString& value, const Name& name) {
    return add(name, value);
}
