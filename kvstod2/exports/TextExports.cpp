#include "kvstod2/exports/Guard.h"

#include "platform/base/Text.h"
#include "platform/rtf/HtmlToRtf.h"
#include "platform/rtf/Rtf.h"
#include "platform/rtf/StripRtf.h"

#include <algorithm>
#include <cstring>

namespace {

// What fits, always with its end mark.
void copyCut(const QByteArray& text, char* out, size_t capacity) {
    if (!out || capacity == 0)
        return;
    const size_t length = std::min(size_t(text.size()), capacity - 1);
    memcpy(out, text.constData(), length);
    out[length] = 0;
}

// References for all letters that are not ASCII: no code page can spoil them.
QByteArray asciiHtml(const QString& html) {
    QByteArray bytes;
    for (const uint c : html.toUcs4())
        bytes += c < 128 ? QByteArray(1, char(c)) : "&#" + QByteArray::number(c) + ';';
    return bytes;
}

QByteArray rtfOf(const char* html) {
    const auto failed = [](const QString& line, const QString& shown) {
        library().log().writeLine(line);
        library().say(nullptr, Library::Kind::Error, QStringLiteral("html::rtf"), shown);
        return QByteArray();
    };
    try {
        return Text::encode(HtmlToRtf().convert(Text::decode(html)));
    } catch (const std::exception& e) {
        return failed(FormatText(QStringLiteral("std exception {0:s} {1}"), {e.what(), strerror(errno)}),
                      QStringLiteral("Standard Exception!\n") + QString::fromUtf8(e.what()));
    } catch (...) {
        return failed(QStringLiteral("Unsupported exception class - ?"), QStringLiteral("Exception!"));
    }
}

} // namespace

int RTFFromHTML(const char* html, char* out, unsigned capacity) {
    return guarded("RTFFromHTML", 0, [&] {
        if (!html)
            return 0;
        const QByteArray rtf = rtfOf(html);
        if (out) {
            const size_t length = std::min(size_t(rtf.size()), size_t(capacity));
            memcpy(out, rtf.constData(), length);
            memset(out + length, 0, capacity - length);
        }
        return int(rtf.size());
    });
}

int StripRTF(const char* rtf, char* out, unsigned* length) {
    return guarded("StripRTF", int(StrippedRtf::TooDeep), [&] {
        if (!length || *length == 0 || !rtf) {
            if (out)
                *out = 0;
            if (length)
                *length = 0;
            return 0;
        }
        const StrippedRtf plain = stripRtf(rtf);
        if (plain.code == StrippedRtf::Good)
            copyCut(plain.text, out, *length);
        *length = unsigned(plain.text.size());
        return plain.code;
    });
}

int HTMLFromRTF(const char* rtf, char* out, int capacity) {
    return guarded("HTMLFromRTF", 0, [&] {
        if (!rtf)
            return 0;
        const QByteArray html = asciiHtml(Rtf::toHtml(Text::decode(rtf)));
        copyCut(html, out, size_t(std::max(capacity, 0)));
        return int(html.size());
    });
}
