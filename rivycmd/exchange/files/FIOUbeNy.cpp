#include "rivycmd/exchange/files/FIOUbeNy.h"

#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

#include <QFile>
#include <array>
#include <charconv>
#include <cmath>

namespace {

constexpr qsizetype block = 1 << 16;

} // namespace

// ---- reading ----

TFIOUbe::TFIOUbe(const QString& path) : file_(std::make_unique<QFile>(Paths::resolve(path))), block_(block, '\0') {
    if (!Paths::fileExists(path) || !file_->open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        throw ExchangeError(QStringLiteral("Fil kunde ej öppnas."));
    size_ = file_->size();
}

TFIOUbe::~TFIOUbe() = default;

bool TFIOUbe::fill() {
    if (at_ > 0) {
        memmove(block_.data(), block_.data() + at_, std::size_t(filled_ - at_));
        start_ += at_;
        filled_ -= at_;
        at_ = 0;
    }
    const qint64 read = file_->read(block_.data() + filled_, block_.size() - filled_);
    filled_ += std::max<qint64>(read, 0);
    return read > 0;
}

bool TFIOUbe::ReadLine(QByteArrayView& line) {
    qsizetype searched = 0;
    for (;;) {
        const char* start = block_.constData() + at_;
        const qsizetype there = filled_ - at_;
        const auto* end = static_cast<const char*>(memchr(start + searched, '\n', std::size_t(there - searched)));
        qsizetype length = end ? end - start : there, next = end ? length + 1 : length;
        if (length > longestLine)
            length = next = longestLine;
        else if (!end) {
            searched = there;
            if (fill())
                continue;
            if (there == 0)
                return false;
            start = block_.constData() + at_;
        }
        at_ += next;
        lineEnded_ = next > length;
        line = QByteArrayView(start, length);
        if (line.endsWith('\r'))
            line.chop(1);
        if (memchr(line.data(), '\r', std::size_t(line.size()))) {
            line_ = line.toByteArray();
            line_.removeIf([](char c) { return c == '\r'; });
            line = line_;
        }
        return true;
    }
}

QByteArrayView TFIOUbe::Read(qsizetype count) {
    while (filled_ - at_ < count)
        if (count > block_.size() || !fill())
            return {};
    at_ += count;
    return {block_.constData() + at_ - count, count};
}

bool TFIOUbe::Read(void* into, qsizetype count) {
    char* to = static_cast<char*>(into);
    while (count > 0) {
        if (at_ == filled_ && !fill())
            return false;
        const qsizetype part = std::min(count, filled_ - at_);
        memcpy(to, block_.constData() + at_, std::size_t(part));
        at_ += part;
        to += part;
        count -= part;
    }
    return true;
}

void TFIOUbe::Seek(qint64 position) {
    if (position >= start_ && position <= start_ + filled_) {
        at_ = position - start_;
        return;
    }
    start_ = std::clamp<qint64>(position, 0, size_);
    at_ = filled_ = 0;
    file_->seek(start_);
}

std::optional<double> plainNumber(QByteArrayView text) {
    // So few digits and powers of ten are exact, and so is their quotient.
    static constexpr std::array<double, 16> powers{1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                                   1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const bool negative = text.startsWith('-');
    const char* point = nullptr;
    quint64 digits = 0;
    for (const char* at = text.begin() + negative; at != text.end(); ++at)
        if (*at >= '0' && *at <= '9')
            digits = digits * 10 + quint64(*at - '0');
        else if (*at == '.' && !point)
            point = at;
        else
            return {};
    const qsizetype count = text.size() - negative - (point != nullptr);
    if (count < 1 || count >= qsizetype(powers.size()))
        return {};
    const double value = double(digits) / powers[point ? std::size_t(text.end() - point - 1) : 0];
    return negative ? -value : value;
}

std::optional<double> NumbersIn::next() {
    const auto part = [](char c) { return (c >= '0' && c <= '9') || c == '.' || c == '-'; };
    while (at_ < end_ && !part(*at_))
        ++at_;
    const char* const from = at_;
    while (at_ < end_ && part(*at_))
        ++at_;
    if (const auto plain = plainNumber({from, at_}))
        return plain;
    double value = 0;
    const auto [stop, error] = std::from_chars(from, at_, value, std::chars_format::fixed);
    if (error != std::errc() || stop != at_ || !std::isfinite(value))
        return {};
    return value;
}

bool NumbersIn::place(double& x, double& y) {
    const auto first = next(), second = first ? next() : std::nullopt;
    if (!second)
        return false;
    x = *first;
    y = *second;
    return true;
}

void FileLetters::setUtf8(QByteArrayView said) {
    const QByteArray name = said.toByteArray().toUpper();
    utf8_ = name.contains("UTF-8") || name.contains("UTF8") || name.contains("65001");
}

// ---- writing ----

ExchangeFile::ExchangeFile(const QString& path) : path_(path), file_(path) {
    block_.reserve(blockSize * 2);
    check(file_.write({}));
}

void ExchangeFile::check(bool good) const {
    if (!good)
        throw ExchangeError(QStringLiteral("Kunde ej skapafilen: %1 (%2)").arg(path_, file_.error()));
}

void ExchangeFile::flush() {
    check(file_.writeAt(start_, block_));
    start_ += block_.size();
    block_.resize(0);
}

void ExchangeFile::number(double value, int decimals) {
    Numbers::appendFixed(block_, value, decimals);
}

void ExchangeFile::place(PointD at, int decimals) {
    Numbers::appendFixed(block_, at.x, decimals);
    block_ += ' ';
    Numbers::appendFixed(block_, at.y, decimals);
}

void ExchangeFile::patch(qint64 position, QByteArrayView bytes) {
    if (position < start_) {
        flush();
        check(file_.writeAt(position, bytes));
        return;
    }
    memcpy(block_.data() + (position - start_), bytes.data(), std::size_t(bytes.size()));
}

void ExchangeFile::finish(std::initializer_list<ExchangeFile*> files) {
    for (ExchangeFile* file : files)
        if (file)
            file->flush(), file->check(file->file_.sync());
    for (ExchangeFile* file : files)
        if (file)
            file->check(file->file_.commit());
}

QString oneLine(QString text) {
    for (QChar& letter : text)
        if (letter < u' ')
            letter = u' ';
    return text;
}
