#include "rivycmd/cmd/SettingsKey.h"

#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"

// ---- reading ----

void KeyReader::refuse(const QString& error) {
    ok_ = false;
    if (!error.isEmpty())
        KommTolk::ReportError(error);
}

bool KeyReader::yesNo(bool& value, const Name&) {
    if (!mine())
        return false;
    value = value_ == QLatin1String("J");
    return ok_ = value || value_ == QLatin1String("N");
}

bool KeyReader::number(double& value, Range range, const Name&, int, Unit) {
    if (!mine())
        return false;
    const auto read = UbeUtils::StrToFloatRange(value_, range.min, range.max);
    value = read.value_or(value);
    return ok_ = read.has_value();
}

bool KeyReader::integer(int& value, Range range, const Name& name) {
    double read = value;
    if (!number(read, range, name, 0, None))
        return false;
    value = int(Numbers::roundHalfEven(read));
    return true;
}

bool KeyReader::word(int& value, const std::vector<Word>& words, int, const Name&) {
    if (!mine())
        return false;
    const int found = find(words, value_);
    value = found < 0 ? value : found;
    return ok_ = found >= 0;
}

bool KeyReader::text(QString& value, const Name&) {
    if (!mine())
        return false;
    value = value_ == QLatin1String("-") ? QString() : value_;
    return true;
}

bool KeyReader::letter(QChar& value, const Name&) {
    if (!mine())
        return false;
    if (value_.isEmpty())
        return ok_ = false;
    value = value_[0];
    return true;
}

bool KeyReader::rest(QString& value, const Name& name) {
    return text(value, name);
}

bool KeyReader::raw(QString& value, const Name&) {
    if (!mine())
        return false;
    value = value_;
    return true;
}

bool KeyReader::on(bool& flag, const Name&) {
    if (number_ == 1)
        flag = !value_.startsWith(u'N', Qt::CaseInsensitive);
    at_ += !flag; // the "N" was the value
    return flag;
}

bool KeyReader::instead(bool& flag, const QString& word, const Name&) {
    if (number_ != 1 || value_ != word)
        return false;
    ++at_;
    return flag = true;
}

bool KeyReader::extent(TUtbredning& value, const Name&) {
    if (number_ == 0) {
        ++at_;
        return false;
    }
    const auto read = FrmUtbre::ParseKapRekt(value_, number_, value);
    ok_ = read.ok;
    mayEnd_ = read.mayEnd;
    at_ = number_ + read.wantsMore;
    return ok_;
}

// ---- writing ----

bool KeyWriter::add(const QString& value) {
    values_ += std::exchange(off_, false) ? u'N' + value : value;
    return false;
}

QStringList KeyWriter::items() {
    again();
    return items_;
}

void KeyWriter::again() {
    if (!values_.isEmpty())
        items_ += key_ + QStringLiteral(": ") + values_.join(u' ');
    values_.clear();
}

bool KeyWriter::bare() {
    items_ += key_ + u':';
    return false;
}

bool KeyWriter::yesNo(bool& value, const Name&) {
    return add(value ? QStringLiteral("J") : QStringLiteral("N"));
}

bool KeyWriter::number(double& value, Range range, const Name&, int, Unit) {
    const QString fixed = range.written < 0 ? QString() : Numbers::formatFixed(value, range.written);
    return add(!fixed.isEmpty() && Numbers::parse(fixed) == value ? fixed : Numbers::formatGeneral(value));
}

bool KeyWriter::integer(int& value, Range, const Name&) {
    return add(QString::number(value));
}

bool KeyWriter::word(int& value, const std::vector<Word>& words, int, const Name&) {
    return add(words[std::size_t(std::clamp(value, 0, int(words.size()) - 1))].written);
}

bool KeyWriter::text(QString& value, const Name&) {
    return add(value.isEmpty() ? QStringLiteral("-") : u'\'' + value + u'\'');
}

bool KeyWriter::letter(QChar& value, const Name&) {
    return add(value);
}

bool KeyWriter::rest(QString& value, const Name& name) {
    return text(value, name);
}

bool KeyWriter::raw(QString& value, const Name&) {
    return add(value);
}

bool KeyWriter::on(bool& flag, const Name&) {
    off_ = !flag;
    alone_ = true;
    return true;
}

bool KeyWriter::instead(bool& flag, const QString& word, const Name&) {
    if (flag)
        add(word);
    return flag;
}
