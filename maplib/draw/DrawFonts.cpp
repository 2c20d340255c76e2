#include "maplib/draw/DrawFonts.h"

#include "maplib/draw/Grafikli.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"

#include <QFont>
#include <QFontDatabase>
#include <QFontInfo>
#include <QHash>
#include <QPainterPathStroker>
#include <QPen>
#include <QRawFont>
#include <QtEndian>
#include <optional>

namespace DrawFonts {
namespace {

constexpr int measure = 1000; // pixels an em that letters are measured at

struct Loaded {
    QRawFont font;
    QHash<char32_t, quint32> glyphs;
    QHash<quint32, QPainterPath> outlines; // at `measure` pixels
    QHash<quint32, double> advances;
    struct Sized {
        quint32 glyph;
        double em, pen;
        friend bool operator==(const Sized&, const Sized&) = default;
        friend size_t qHash(const Sized& s, size_t seed) { return qHashMulti(seed, s.glyph, s.em, s.pen); }
    };
    QHash<Sized, QList<QPolygonF>> shapes;
};

// Families with the same letter widths as those that a symbology made on another system asks for.
QString standIn(const QString& family) {
    static const QHash<QString, QString> same{{QStringLiteral("arial"), QStringLiteral("Liberation Sans")},
                                              {QStringLiteral("helvetica"), QStringLiteral("Liberation Sans")},
                                              {QStringLiteral("times new roman"), QStringLiteral("Liberation Serif")},
                                              {QStringLiteral("times"), QStringLiteral("Liberation Serif")},
                                              {QStringLiteral("courier new"), QStringLiteral("Liberation Mono")},
                                              {QStringLiteral("courier"), QStringLiteral("Liberation Mono")}};
    return same.value(family.toLower());
}

QString familyInUse(const QString& family) {
    static const bool shipped = [] { // the fonts that come with the installation, whatever the machine has
        const QString folder = Paths::join(Paths::programFolder(), QStringLiteral("fonts"));
        for (const QString& file : Paths::find(folder, QStringLiteral("*.ttf")))
            if (const auto font = Files::readAll(file)) // each thread opens it when it needs it: the file may be gone
                QFontDatabase::addApplicationFontFromData(*font);
        return true;
    }();
    Q_UNUSED(shipped);
    if (QFontDatabase::hasFamily(family))
        return family;
    const QString same = standIn(family);
    return !same.isEmpty() && QFontDatabase::hasFamily(same) ? same : QString();
}

Loaded& load(const Face& face) {
    thread_local QHash<QString, Loaded> loaded;
    const QString key = face.family + u'\n' + (face.italic ? u'i' : u'-') + (face.bold ? u'b' : u'-');
    const auto found = loaded.find(key);
    if (found != loaded.end())
        return *found;
    QString family = familyInUse(face.family);
    if (family.isEmpty())
        family = familyInUse(QStringLiteral("Arial"));
    QFont font(family);
    font.setPixelSize(measure);
    font.setItalic(face.italic);
    font.setBold(face.bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    Loaded made;
    made.font = QRawFont::fromFont(font);
    return *loaded.insert(key, made);
}

quint32 glyphOf(Loaded& face, char32_t letter) {
    const auto known = face.glyphs.constFind(letter);
    if (known != face.glyphs.constEnd())
        return *known;
    const QList<quint32> glyphs = face.font.glyphIndexesForString(QString::fromUcs4(&letter, 1));
    const quint32 glyph = glyphs.isEmpty() ? 0 : glyphs.first();
    face.glyphs.insert(letter, glyph);
    return glyph;
}

double advanceOf(Loaded& face, quint32 glyph) {
    const auto known = face.advances.constFind(glyph);
    if (known != face.advances.constEnd())
        return *known;
    const QList<QPointF> advances = face.font.advancesForGlyphIndexes({glyph});
    const double advance = advances.isEmpty() ? 0 : advances.first().x() / measure;
    face.advances.insert(glyph, advance);
    return advance;
}

const QPainterPath& outlineOf(Loaded& face, quint32 glyph) {
    const auto known = face.outlines.constFind(glyph);
    if (known != face.outlines.constEnd())
        return *known;
    return *face.outlines.insert(glyph, face.font.pathForGlyph(glyph));
}

const QList<QPolygonF>& shapeOf(Loaded& face, const Loaded::Sized& key) {
    constexpr qsizetype most = 5000; // a user who zooms asks for ever new sizes
    const auto known = face.shapes.constFind(key);
    if (known != face.shapes.constEnd())
        return *known;
    if (face.shapes.size() >= most)
        face.shapes.clear();
    constexpr double fine = 4; // curves become lines that lie an eighth of a pixel off at most
    const double scale = key.em / measure * fine;
    QPainterPath path = QTransform::fromScale(scale, scale).map(outlineOf(face, key.glyph));
    path.setFillRule(Qt::WindingFill);
    if (key.pen > 0) {
        const QPen pen(Qt::black, key.pen * fine, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
        path.addPath(QPainterPathStroker(pen).createStroke(path));
        path = path.simplified();
    }
    QList<QPolygonF> shape = path.toSubpathPolygons();
    for (QPolygonF& polygon : shape)
        for (QPointF& p : polygon)
            p /= fine;
    return *face.shapes.insert(key, shape);
}

void sayMissing(const Face& face) {
    if (!available(face.family))
        Grafikli::Missing(QStringLiteral("Typsnittet %1 saknas.").arg(face.family));
}

} // namespace

double width(const Face& face, const QString& text) {
    Loaded& loaded = load(face);
    double sum = 0;
    for (char32_t letter : text.toUcs4())
        sum += advanceOf(loaded, glyphOf(loaded, letter));
    return sum;
}

QPainterPath outline(const Face& face, const QString& text, double em) {
    sayMissing(face);
    Loaded& loaded = load(face);
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    double x = 0;
    const double scale = em / measure;
    for (char32_t letter : text.toUcs4()) {
        const quint32 glyph = glyphOf(loaded, letter);
        path.addPath(QTransform(scale, 0, 0, scale, x * em, 0).map(outlineOf(loaded, glyph)));
        x += advanceOf(loaded, glyph);
    }
    return path;
}

QPainterPath shape(const Face& face, const QString& text, double em, double pen, const QTransform& place) {
    sayMissing(face);
    Loaded& loaded = load(face);
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    double x = 0;
    for (char32_t letter : text.toUcs4()) {
        const quint32 glyph = glyphOf(loaded, letter);
        const QTransform to = QTransform::fromTranslate(x * em, 0) * place;
        for (const QPolygonF& polygon : shapeOf(loaded, {glyph, em, pen}))
            path.addPolygon(to.map(polygon));
        x += advanceOf(loaded, glyph);
    }
    return path;
}

double descent(const Face& face) {
    return load(face).font.descent() / measure;
}

bool available(const QString& family) {
    thread_local QHash<QString, bool> known;
    const auto found = known.constFind(family);
    return found != known.constEnd() ? *found : *known.insert(family, !familyInUse(family).isEmpty());
}

CharacterRange characters(const QString& family) {
    const QByteArray table = load({family}).font.fontTable("OS/2");
    if (table.size() < 68)
        return {};
    return {qFromBigEndian<quint16>(table.constData() + 64), qFromBigEndian<quint16>(table.constData() + 66)};
}

QString postScriptName(const Face& face) {
    const QByteArray table = load(face).font.fontTable("name");
    auto u16 = [&](qsizetype at) {
        return at + 2 <= table.size() ? int(qFromBigEndian<quint16>(table.constData() + at)) : 0;
    };
    const int count = u16(2), strings = u16(4);
    for (int i = 0; i < count; ++i) {
        const qsizetype record = 6 + 12 * qsizetype(i);
        const qsizetype length = u16(record + 8), at = strings + u16(record + 10);
        if (u16(record + 6) != 6 || length == 0 || at + length > table.size())
            continue;
        QString name;
        const bool wide = u16(record) != 1; // only the old single-byte platform writes bytes
        for (qsizetype k = 0; k + (wide ? 1 : 0) < length; k += wide ? 2 : 1)
            name += wide ? QChar(u16(at + k)) : QChar(uchar(table[at + k]));
        return name;
    }
    return {};
}

} // namespace DrawFonts
