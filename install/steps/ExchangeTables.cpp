#include "install/Builder.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Text.h"

#include <QSet>

// What other programs call the map's codes, made from the symbology so that the two agree:
//     SdSKOG    names, for exports                          L31 Skogsbilväg
//     SmSKOG    how MapInfo draws them                      L31 3,2,3355443
//     SdOCAD    symbol numbers                              L31 2031
//     SdIMPORT  all of these and the numbers, for imports    L31 31

namespace {

constexpr QStringView letters = u"PLYTS"; // by ObjectType

// Strict readers of names take no blanks, quotes or wildcards.
QString nameOf(const TManerDef& definition) {
    QString name = definition.Name;
    for (QChar& letter : name)
        if (!letter.isLetterOrNumber() && letter != u'-')
            letter = u'_';
    while (name.contains(QStringLiteral("__")))
        name.replace(QStringLiteral("__"), QStringLiteral("_"));
    return name;
}

// `shade` tells codes apart that look alike; nobody sees it.
QString colourOf(const TManerPen& pen, quint32 shade) {
    return QString::number((Grafikli::CmykToRgb(pen.Cmyk) & 0xffffff) ^ shade);
}

bool isSeen(const TManerPen& pen) {
    constexpr quint32 white = 0xffffff;
    return pen.Width > 0 && (Grafikli::CmykToRgb(pen.Cmyk) & white) != white;
}

// The values of MapInfo's PEN, BRUSH, SYMBOL and FONT.
QString penOf(const TManerDef& definition, std::size_t pen, quint32 shade) {
    constexpr int solid = 2, dashed = 5, widest = 7;
    constexpr float pixel = 0.25f; // mm
    const int width = std::clamp(int(definition.Pen[pen].Width / pixel + 0.5f), 1, widest);
    const bool dashes = definition.LineKind == 1 || definition.LineKind == 2;
    return QStringLiteral("%1,%2,%3").arg(width).arg(dashes ? dashed : solid).arg(colourOf(definition.Pen[pen], shade));
}

QString brushOf(const TManerDef& definition, quint32 shade) {
    return QStringLiteral("2,") + colourOf(definition.Pen[0], shade);
}

QString styleOf(const TManerDef& definition, quint32 shade) {
    switch (definition.Type) {
    case ObjectType::Line:
        return penOf(definition, 0, shade);
    case ObjectType::Area:
        return brushOf(definition, shade) + u';' +
               (definition.Border ? penOf(definition, 2, 0) : QStringLiteral("1,1,0"));
    case ObjectType::Point: // some are filled with white within their ring
        return QStringLiteral("34,%1,9").arg(
            colourOf(*std::find_if(std::begin(definition.Pen), std::end(definition.Pen) - 1, isSeen), shade));
    case ObjectType::Text:
        return QStringLiteral("\"Arial\",%1,0,%2")
            .arg((definition.Bold ? 1 : 0) + (definition.Italic ? 2 : 0))
            .arg(colourOf(definition.Pen[0], shade));
    case ObjectType::Symbol:
        return colourOf(definition.Pen[0], shade) + QStringLiteral(",20,\"Arial\",0");
    }
    return {};
}

} // namespace

void Steps::exchangeTables(const Place& place) {
    TManerListor set;
    if (!LagraMan::ReadManerChain(place.to(QStringLiteral("RITVY.UBE/M_SKOG.INS")), set))
        throw BuildError(QStringLiteral("M_SKOG.INS"));
    QStringList names{QStringLiteral("CASE SENSITIVE")}, styles = names, numbers, all;
    QSet<QString> seen{QStringLiteral("L1,2,0")}; // other programs draw all lines so: theirs have no code
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::count[std::size_t(type)]; ++code) {
            const TManerDef* definition = set.find(ObjectType(type), code);
            if (!definition || (ObjectType(type) == ObjectType::Line && code == set.para.transferLineCode))
                continue;
            const QString head = letters[type] + QString::number(code) + u' ';
            names += head + nameOf(*definition);
            // Ours that looks so has a shade that no other code has come to.
            quint32 shade = ObjectType(type) == ObjectType::Line && code == 0 ? 0x10101 : 0;
            QString style, known; // an import meets an area's brush alone
            do {
                style = styleOf(*definition, shade++);
                known = style.section(u';', 0, 0);
            } while (seen.contains(letters[type] + known));
            seen.insert(letters[type] + known);
            styles += head + style;
            // As formats write a code that has no name: 31, L31, an area's outline 1101, and KF's fixed nine digits.
            constexpr int kf[]{10, 20, 40, 60, 60};
            const int symbol = 1000 * (type + 1) + code;
            for (const QString& name :
                 {nameOf(*definition), nameOf(*definition).left(10), head.trimmed(), QString::number(code), known,
                  QString::number(type == int(ObjectType::Area) ? code + 1000 : code), QString::number(symbol),
                  QStringLiteral("0000%1%2").arg(code, 3, 10, QLatin1Char('0')).arg(kf[type])})
                all += head + name;
            numbers += head + QString::number(symbol);
        }
    const auto save = [&](const char* name, const QStringList& lines) {
        place.save(QStringLiteral("RITVY.UBE/") + QLatin1String(name),
                   Text::encode((lines + QStringList{QStringLiteral("SLUT"), {}}).join(QStringLiteral("\r\n"))));
    };
    save("SdSKOG.INS", names);
    save("SmSKOG.INS", styles);
    save("SdOCAD.INS", numbers);
    save("SdIMPORT.INS", all);
}
