#include "platform/rtf/PlainText.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <vector>

namespace {

// Groups that hold no text of the document. Sorted.
constexpr std::string_view hiddenGroups[] = {
    "author",  "buptim",   "colortbl", "comment",  "creatim", "doccomm",  "fonttbl", "footer",    "footerf",
    "footerl", "footerr",  "footnote", "ftncn",    "ftnsep",  "ftnsepc",  "header",  "headerf",   "headerl",
    "headerr", "info",     "keywords", "operator", "pict",    "printim",  "private1", "revtim",   "rxe",
    "stylesheet", "subject", "tc",     "title",    "txe",     "xe"};

// Formatting that says nothing in plain text, but is known: \* before it hides no group. Sorted.
constexpr std::string_view properties[] = {
    "b",       "cols",    "facingp",  "fi",       "i",        "landscape", "li",     "margb",   "margl",  "margr",
    "margt",   "paperh",  "paperw",   "pgndec",   "pgnlcltr", "pgnlcrm",   "pgnstart", "pgnucltr", "pgnucrm", "pgnx",
    "pgny",    "qc",      "qj",       "ql",       "qr",       "ri",        "sbkcol", "sbkeven", "sbknone", "sbkodd",
    "sbkpage", "u"};

template <size_t n> bool contains(const std::string_view (&words)[n], std::string_view word) {
    return std::binary_search(std::begin(words), std::end(words), word);
}

int hexDigit(char c) {
    return c >= '0' && c <= '9'   ? c - '0'
           : c >= 'a' && c <= 'f' ? c - 'a' + 10
           : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                  : -1;
}

class Reader {
public:
    explicit Reader(QByteArrayView text) : text_(text) {}
    QByteArray plain;

    RtfStatus read() {
        while (at_ < text_.size()) {
            const char c = text_[at_++];
            RtfStatus status = RtfStatus::Ok;
            if (c == '{') {
                hidden_.push_back(skip_);
            } else if (c == '}') {
                if (hidden_.empty())
                    return RtfStatus::StackUnderflow;
                skip_ = hidden_.back();
                hidden_.pop_back();
            } else if (c == '\\') {
                status = control();
            } else if (c != '\r' && c != '\n') {
                put(c);
            }
            if (status != RtfStatus::Ok)
                return status;
        }
        return hidden_.empty() ? RtfStatus::Ok : RtfStatus::UnmatchedBrace;
    }

private:
    void put(char c) {
        if (!skip_)
            plain += c;
    }

    RtfStatus control() {
        if (at_ >= text_.size())
            return RtfStatus::EndOfText;
        const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
        const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
        if (!isLetter(text_[at_]))
            return symbol(text_[at_++]);

        const qsizetype start = at_;
        while (at_ < text_.size() && isLetter(text_[at_]))
            ++at_;
        const std::string_view word(text_.data() + start, size_t(at_ - start));
        const bool negative = at_ < text_.size() && text_[at_] == '-';
        if (negative && ++at_ >= text_.size())
            return RtfStatus::EndOfText;
        qint64 number = 0;
        while (at_ < text_.size() && isDigit(text_[at_]))
            number = std::min<qint64>(number * 10 + (text_[at_++] - '0'), 1 << 30);
        if (at_ < text_.size() && text_[at_] == ' ')
            ++at_;
        return keyword(word, negative ? 0 : number);
    }

    RtfStatus symbol(char c) {
        if (c == '\'') {
            if (skip_)
                return RtfStatus::Ok;
            const int high = at_ < text_.size() ? hexDigit(text_[at_]) : 0;
            const int low = at_ + 1 < text_.size() ? hexDigit(text_[at_ + 1]) : 0;
            if (high < 0 || low < 0)
                return RtfStatus::InvalidHex;
            if (at_ + 1 < text_.size())
                put(char(high * 16 + low));
            at_ = std::min(at_ + 2, text_.size());
        } else if (c == '*') {
            skipUnknown_ = skipUnknown_ || !skip_;
            return RtfStatus::Ok;
        } else if (c == '{' || c == '}' || c == '\\') {
            put(c);
        } else {
            unknown();
        }
        skipUnknown_ = false;
        return RtfStatus::Ok;
    }

    RtfStatus keyword(std::string_view word, qint64 number) {
        if (word == "par")
            put('\n');
        else if (word == "tab")
            put('\t');
        else if (word == "ldblquote" || word == "rdblquote")
            put('"');
        else if (word == "bin") {
            // Also a parameter of 0 takes one byte: the text has been read that way for as long as it has been stored.
            const qsizetype count = std::min<qsizetype>(std::max<qint64>(number, 1), text_.size() - at_);
            if (!skip_)
                plain.append(text_.data() + at_, count);
            at_ += count;
        } else if (contains(hiddenGroups, word))
            skip_ = true;
        else if (!contains(properties, word))
            unknown();
        skipUnknown_ = false;
        return RtfStatus::Ok;
    }

    void unknown() { skip_ = skip_ || skipUnknown_; }

    QByteArrayView text_;
    qsizetype at_ = 0;
    std::vector<bool> hidden_; // of the groups around
    bool skip_ = false, skipUnknown_ = false;
};

} // namespace

bool isRtf(QByteArrayView text) { return text.startsWith("{\\rtf1"); }

RtfStatus RtfToText(QByteArrayView rtf, QByteArray& plain) {
    Reader reader(rtf);
    const RtfStatus status = reader.read();
    if (status == RtfStatus::Ok)
        plain = reader.plain;
    return status;
}

QByteArray plainTextOf(QByteArrayView text) {
    QByteArray plain = text.toByteArray();
    if (isRtf(text) && RtfToText(text, plain) == RtfStatus::UnmatchedBrace)
        RtfToText(plain + '}', plain);
    return plain;
}
