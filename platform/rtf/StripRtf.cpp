#include "platform/rtf/StripRtf.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

using namespace std::string_view_literals;

// Everything in these groups is left out.
constexpr std::string_view skippedGroups[] = {
    "author",     "buptim",  "colortbl", "comment",  "creatim", "doccomm", "fonttbl",  "footer",  "footerf",
    "footerl",    "footerr", "footnote", "ftncn",    "ftnsep",  "ftnsepc", "header",   "headerf", "headerl",
    "headerr",    "info",    "keywords", "operator", "pict",    "printim", "private1", "revtim",  "rxe",
    "stylesheet", "subject", "tc",       "title",    "txe",     "xe",
};

// Known words without a text; they matter only in that "\*" before them does not hide their group.
constexpr std::string_view properties[] = {
    "b",       "u",        "i",        "li",      "ri",    "fi",       "cols",    "sbknone",
    "sbkcol",  "sbkeven",  "sbkodd",   "sbkpage", "pgnx",  "pgny",     "pgndec",  "pgnucrm",
    "pgnlcrm", "pgnucltr", "pgnlcltr", "qc",      "ql",    "qr",       "qj",      "paperw",
    "paperh",  "margl",    "margr",    "margt",   "margb", "pgnstart", "facingp", "landscape",
};

constexpr std::pair<std::string_view, char> characters[] = {
    {"par", '\n'}, {"tab", '\t'}, {"ldblquote", '"'}, {"rdblquote", '"'}, {"{", '{'}, {"}", '}'}, {"\\", '\\'},
};

constexpr size_t deepest = 100000;

bool isLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

int hexDigit(char c) {
    if (c >= '0' && c <= '9')
        return c - '0';
    c |= 0x20;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

class Stripper {
public:
    explicit Stripper(QByteArrayView rtf) : in_(rtf) {}

    StrippedRtf run() {
        result_.code = loop();
        return std::move(result_);
    }

private:
    enum class Input : char { Normal, Binary, Hex };
    struct Group {
        bool skip = false;
        Input input = Input::Normal;
    };

    void take(char c) {
        if (!now_.skip)
            result_.text += c;
    }

    int loop() {
        int hexDigits = 0, hexByte = 0;
        while (at_ < in_.size()) {
            const char c = in_[at_++];
            if (now_.input == Input::Binary) {
                take(c);
                if (--binary_ < 1)
                    now_.input = Input::Normal;
            } else if (c == '{') {
                if (outer_.size() >= deepest)
                    return StrippedRtf::TooDeep;
                outer_.push_back(now_);
                now_.input = Input::Normal;
            } else if (c == '}') {
                if (outer_.empty())
                    return StrippedRtf::NeverOpened;
                now_ = outer_.back();
                outer_.pop_back();
            } else if (c == '\\') {
                hexDigits = hexByte = 0;
                if (const int code = control())
                    return code;
            } else if (c == '\r' || c == '\n') {
                continue;
            } else if (now_.input == Input::Hex) {
                const int digit = hexDigit(c);
                if (digit < 0)
                    return StrippedRtf::BadHex;
                hexByte = hexByte * 16 + digit;
                if (++hexDigits == 2) {
                    take(char(hexByte));
                    now_.input = Input::Normal;
                    hexDigits = hexByte = 0;
                }
            } else {
                take(c);
            }
        }
        return outer_.empty() ? StrippedRtf::Good : StrippedRtf::StillOpen;
    }

    int control() {
        if (at_ >= in_.size())
            return StrippedRtf::EndsInControl;
        const qsizetype start = at_;
        qint64 parameter = 0;
        if (!isLetter(in_[at_])) {
            ++at_;
            act(std::string_view(in_.data() + start, 1), parameter);
            return 0;
        }
        while (at_ < in_.size() && isLetter(in_[at_]))
            ++at_;
        const std::string_view word(in_.data() + start, size_t(at_ - start));
        const bool negative = at_ < in_.size() && in_[at_] == '-';
        if (negative && ++at_ >= in_.size())
            return StrippedRtf::EndsInControl;
        for (; at_ < in_.size() && in_[at_] >= '0' && in_[at_] <= '9'; ++at_)
            parameter = std::min<qint64>(parameter * 10 + (in_[at_] - '0'), INT32_MAX);
        if (at_ < in_.size() && in_[at_] == ' ')
            ++at_;
        act(word, negative ? -parameter : parameter);
        return 0;
    }

    void act(std::string_view word, qint64 parameter) {
        const bool hideUnknown = std::exchange(hideUnknown_, false);
        const auto is = [&](std::string_view one) { return one == word; };
        if (word == "bin"sv) {
            now_.input = Input::Binary;
            binary_ = parameter;
        } else if (word == "'"sv) {
            if (!now_.skip)
                now_.input = Input::Hex;
        } else if (word == "*"sv) {
            hideUnknown_ = !now_.skip;
        } else if (std::ranges::any_of(skippedGroups, is)) {
            now_.skip = true;
        } else if (const auto sign = std::ranges::find(characters, word, &std::pair<std::string_view, char>::first);
                   sign != std::end(characters)) {
            take(sign->second);
        } else if (hideUnknown && std::ranges::none_of(properties, is)) {
            now_.skip = true;
        }
    }

    QByteArrayView in_;
    qsizetype at_ = 0;
    Group now_;
    std::vector<Group> outer_;
    qint64 binary_ = 0;
    bool hideUnknown_ = false;
    StrippedRtf result_;
};

} // namespace

StrippedRtf stripRtf(QByteArrayView rtf) {
    return Stripper(rtf).run();
}

int RtfToText(QByteArrayView rtf, QByteArray& plain) {
    StrippedRtf result = stripRtf(rtf);
    if (result.code == StrippedRtf::Good)
        plain = std::move(result.text);
    return result.code;
}
