#include "install/Builder.h"

#include "platform/base/Files.h"
#include "platform/base/Ini.h"

#include <QFile>
#include <QFileInfo>
#include <cmath>

QString Place::property() const {
    return CIni(from(QStringLiteral("property.ini"))).sections().value(0);
}

QStringList Place::lines(const QString& name) const {
    QFile file(from(name));
    if (!file.open(QIODevice::ReadOnly))
        throw BuildError(name + QStringLiteral(": ") + file.errorString());
    QStringList lines;
    for (const QString& line : QString::fromUtf8(file.readAll()).split(u'\n'))
        if (const QString text = line.trimmed(); !text.isEmpty() && !text.startsWith(u';'))
            lines += text;
    return lines;
}

void Place::save(const QString& name, QByteArrayView bytes) const {
    const QString path = to(name);
    QString error;
    if (!Files::makeFolder(QFileInfo(path).path()) || !Files::writeAll(path, bytes, &error))
        throw BuildError(path + QStringLiteral(": ") + error);
}

std::vector<Stroke> readStrokes(const QString& text) {
    std::vector<Stroke> strokes;
    char16_t command = 0;
    bool fresh = false; // the next point is the first after its letter
    for (const QString& word : text.split(u' ', Qt::SkipEmptyParts)) {
        if (word.size() == 1 && QStringView(u"MLDFHO@").contains(word[0])) {
            command = word[0].unicode();
            fresh = true;
            continue;
        }
        std::vector<double> n;
        for (const QString& number : word.split(u',')) {
            bool ok = false;
            n.push_back(number.toDouble(&ok));
            if (!ok)
                throw BuildError(QStringLiteral("no number in a stroke: ") + word);
        }
        const bool circle = command == u'O' || command == u'@';
        if (n.size() != (circle ? 3u : 2u) || command == 0)
            throw BuildError(QStringLiteral("a stroke cannot begin so: ") + word);
        if (circle) {
            Stroke stroke{command == u'O' ? Stroke::Line : Stroke::Fill, {}};
            const int corners = std::max(12, 4 * int(std::sqrt(n[2]) + 1));
            for (int i = 0; i <= corners; ++i) {
                const double angle = 2 * M_PI * (i % corners) / corners;
                stroke.points.push_back({n[0] + n[2] * std::cos(angle), n[1] + n[2] * std::sin(angle)});
            }
            strokes.push_back(stroke);
        } else if (command == u'L' || (!fresh && command != u'D')) {
            if (strokes.empty())
                throw BuildError(QStringLiteral("a line needs a start: ") + word);
            strokes.back().points.push_back({n[0], n[1]});
        } else {
            const auto kind = command == u'D'   ? Stroke::Dot
                              : command == u'F' ? Stroke::Fill
                              : command == u'H' ? Stroke::Hole
                                                : Stroke::Line;
            strokes.push_back({kind, {{n[0], n[1]}}});
        }
        fresh = false;
    }
    return strokes;
}
