#include "install/Builder.h"

#include "maplib/symbology/LagraMan.h"
#include "maplib/symbology/ManerFile.h"
#include "platform/base/Text.h"

#include <QHash>
#include <QRegularExpression>
#include <cmath>
#include <variant>

namespace {

using Field = std::variant<float TManerDef::*, bool TManerDef::*, quint8 TManerDef::*, qint8 TManerDef::*,
                           int TManerDef::*, QString TManerDef::*>;
const QHash<QString, Field> fields{
    {QStringLiteral("PointSize"), &TManerDef::PointSize},
    {QStringLiteral("LayerClass"), &TManerDef::LayerClass},
    {QStringLiteral("DefaultAlignment"), &TManerDef::DefaultAlignment},
    {QStringLiteral("LineKind"), &TManerDef::LineKind},
    {QStringLiteral("AreaBoundary"), &TManerDef::AreaBoundary},
    {QStringLiteral("GroundWidth"), &TManerDef::GroundWidth},
    {QStringLiteral("DashLength"), &TManerDef::DashLength},
    {QStringLiteral("GapLength"), &TManerDef::GapLength},
    {QStringLiteral("Dash2Length"), &TManerDef::Dash2Length},
    {QStringLiteral("Gap2Length"), &TManerDef::Gap2Length},
    {QStringLiteral("SymbLinTy"), &TManerDef::SymbLinTy},
    {QStringLiteral("SymbolShape"), &TManerDef::SymbolShape},
    {QStringLiteral("SymbolSpacing"), &TManerDef::SymbolSpacing},
    {QStringLiteral("GroupStep"), &TManerDef::GroupStep},
    {QStringLiteral("GroupCount"), &TManerDef::GroupCount},
    {QStringLiteral("SideOffset"), &TManerDef::SideOffset},
    {QStringLiteral("SymbolWidth"), &TManerDef::SymbolWidth},
    {QStringLiteral("SymbolLength"), &TManerDef::SymbolLength},
    {QStringLiteral("StartPercent"), &TManerDef::StartPercent},
    {QStringLiteral("DashPercent"), &TManerDef::DashPercent},
    {QStringLiteral("GapPercent"), &TManerDef::GapPercent},
    {QStringLiteral("AlternateSides"), &TManerDef::AlternateSides},
    {QStringLiteral("PointCode"), &TManerDef::PointCode},
    {QStringLiteral("Offset1"), &TManerDef::Offset1},
    {QStringLiteral("Offset2"), &TManerDef::Offset2},
    {QStringLiteral("CentreLine"), &TManerDef::CentreLine},
    {QStringLiteral("HatchLines"), &TManerDef::HatchLines},
    {QStringLiteral("Underlay"), &TManerDef::Underlay},
    {QStringLiteral("Border"), &TManerDef::Border},
    {QStringLiteral("HatchSpacing"), &TManerDef::HatchSpacing},
    {QStringLiteral("HatchDots"), &TManerDef::HatchDots},
    {QStringLiteral("HatchKind"), &TManerDef::HatchKind},
    {QStringLiteral("Height"), &TManerDef::Height},
    {QStringLiteral("Spacing"), &TManerDef::Spacing},
    {QStringLiteral("StylePrefix"), &TManerDef::StylePrefix},
    {QStringLiteral("FrameShape"), &TManerDef::FrameShape},
    {QStringLiteral("FrameSize"), &TManerDef::FrameSize},
    {QStringLiteral("LetterOutline"), &TManerDef::LetterOutline},
    {QStringLiteral("FrameFill"), &TManerDef::FrameFill},
    {QStringLiteral("FrameOutline"), &TManerDef::FrameOutline},
    {QStringLiteral("Justification"), &TManerDef::Justification},
    {QStringLiteral("Italic"), &TManerDef::Italic},
    {QStringLiteral("Bold"), &TManerDef::Bold},
    {QStringLiteral("Underline"), &TManerDef::Underline},
    {QStringLiteral("Font"), &TManerDef::Font},
    {QStringLiteral("Background"), &TManerDef::Background},
    {QStringLiteral("Frame"), &TManerDef::Frame},
};

constexpr const char* penNames[]{"", "GUL", "LILA", "RÖD", "TURKOS", "GRÖN", "BLÅ", "SVART"}; // by colour number

// The screen colour number whose colour comes nearest.
int colourNumber(const std::array<qint8, 4>& cmyk) {
    constexpr int colours[8][3]{{255, 255, 255}, {255, 255, 0}, {128, 0, 128}, {255, 0, 0},
                                {0, 255, 255},   {0, 128, 0},   {0, 0, 255},   {0, 0, 0}};
    int best = 0, nearest = 1 << 30;
    for (int number = 0; number < 8; ++number) {
        int distance = 0;
        for (int i = 0; i < 3; ++i) {
            const int level = std::max(0, 255 - (cmyk[i] + cmyk[3]) * 255 / 100);
            distance += (level - colours[number][i]) * (level - colours[number][i]);
        }
        if (distance < nearest) {
            nearest = distance;
            best = number;
        }
    }
    return best;
}

// Percent of black that looks as dark: for plots in black and white.
qint8 greyOf(const std::array<qint8, 4>& cmyk) {
    const double ink = 0.30 * cmyk[0] + 0.59 * cmyk[1] + 0.11 * cmyk[2];
    return qint8(std::lround(cmyk[3] + ink * (100 - cmyk[3]) / 100));
}

// Drawing nodes carry their command in x; see TManerDef::PointDrawing.
Nodes pointDrawing(const QString& text) {
    Nodes nodes;
    const auto add = [&](int command, const std::array<double, 2>& at) {
        const int x = int(std::lround(at[0])), value = command * 1000 + std::abs(x);
        nodes.push_back({x < 0 ? -value : value, int(std::lround(at[1]))});
    };
    for (const Stroke& stroke : readStrokes(text))
        for (std::size_t i = 0; i < stroke.points.size(); ++i) {
            constexpr int starts[]{1, 3, 4, 5};
            add(i == 0 ? starts[stroke.kind] : 0, stroke.points[i]);
        }
    return nodes;
}

class Source {
public:
    explicit Source(const QStringList& lines) {
        for (const QString& line : lines)
            try {
                read(line);
            } catch (const std::exception& error) {
                throw BuildError(line + QStringLiteral(": ") + QString::fromStdString(error.what()));
            }
        endLayer();
        for (std::size_t i = 0; i < std::size(penNames); ++i)
            set.filmNames[i] = QString::fromUtf8(penNames[i]);
    }
    TManerListor set;
    // The same as a plot log: a layer for drawing programs from each of the file's layers.
    QStringList plotLog{QStringLiteral("; Ritar kartan som manéret M_SKOG gör, med ett lager för varje grupp av koder."),
                        QStringLiteral("FIL=")};

private:
    struct Member {
        ObjectType type;
        int code;
        std::vector<int> pens; // in drawing order
    };

    void read(const QString& line) {
        const QString word = line.section(u' ', 0, 0), rest = line.section(u' ', 1).trimmed();
        static const QStringList types{QStringLiteral("punkt"), QStringLiteral("linje"), QStringLiteral("yta"),
                                       QStringLiteral("text"), QStringLiteral("symbol")};
        if (word == u"färg") {
            const QStringList parts = rest.split(u' ', Qt::SkipEmptyParts);
            colours_[parts.value(0)] = colour(parts.sliced(1));
        } else if (word == u"lager") {
            endLayer();
            layerName_ = rest;
        } else if (word == u"standard") {
            standard_ = rest;
        } else if (const auto type = types.indexOf(word); type >= 0) {
            define(ObjectType(type), rest);
        } else {
            throw BuildError(QStringLiteral("unknown word"));
        }
    }

    static std::array<qint8, 4> colour(const QStringList& percent) {
        if (percent.size() != 4)
            throw BuildError(QStringLiteral("a colour has four numbers"));
        std::array<qint8, 4> cmyk;
        for (int i = 0; i < 4; ++i)
            cmyk[i] = qint8(percent[i].toInt());
        return cmyk;
    }

    TManerPen pen(const QString& text) const {
        const QStringList parts = text.split(u'/');
        TManerPen pen;
        if (colours_.contains(parts[0]))
            pen.Cmyk = colours_[parts[0]];
        else
            pen.Cmyk = colour(parts[0].split(u','));
        pen.Color = quint8(colourNumber(pen.Cmyk));
        pen.Tone = greyOf(pen.Cmyk);
        if (pen.Color > 0) // the pens of a plotter; none draws white
            pen.Film[pen.Color] = pen.Tone;
        pen.Width = parts.value(1, QStringLiteral("0.13")).toFloat();
        pen.PixelWidth = quint8(std::max(1.0, std::round(pen.Width / 0.25)));
        pen.Cap = quint8(parts.value(2, QStringLiteral("0")).toInt());
        pen.Join = quint8(parts.value(3, QStringLiteral("1")).toInt());
        return pen;
    }

    void define(ObjectType type, const QString& text) {
        static const QRegularExpression head(QStringLiteral("^(\\d+) \"([^\"]*)\"(.*)$"));
        static const QRegularExpression item(QStringLiteral("([^\\s=]+)=(?:\"([^\"]*)\"|(\\S+))"));
        const auto match = head.match(text);
        if (!match.hasMatch())
            throw BuildError(QStringLiteral("no code and name"));
        TManerDef definition(type);
        definition.Code = match.captured(1).toInt();
        definition.Name = match.captured(2);
        if (definition.Name.size() > 25 || set.find(type, definition.Code))
            throw BuildError(QStringLiteral("the name is too long or the code is taken"));
        QString order;
        auto items = item.globalMatch((type == ObjectType::Area ? standard_ : QString()) + u' ' + match.captured(3));
        while (items.hasNext()) {
            const auto found = items.next();
            const QString value = found.captured(2) + found.captured(3);
            if (found.captured(1) == u"följd")
                order = value;
            else
                set_(definition, found.captured(1), value);
        }
        // The file keeps a symbol string's own colour only where it has a frame.
        definition.PartPen.fill(definition.Pen[0]);

        static const std::array<std::vector<int>, Codes::types> usual{
            {{0, 1, 2}, {0, 1, 2}, {1, 0, 2}, {2, 1, 0, 3}, {1, 0}}};
        Member member{type, definition.Code, usual[int(type)]};
        if (!order.isEmpty()) {
            member.pens.clear();
            for (const QString& pen : order.split(u','))
                member.pens.push_back(pen.toInt());
        }
        if (!set.add(std::move(definition)))
            throw BuildError(QStringLiteral("no such code"));
        layer_.push_back(member);
    }

    void set_(TManerDef& definition, const QString& key, const QString& value) {
        if (key.startsWith(u"penna") && key.size() == 6) {
            definition.Pen.at(std::size_t(key[5].digitValue())) = pen(value);
        } else if (key.startsWith(u"rita") && key.size() == 5) {
            definition.PointDrawing.at(std::size_t(key[4].digitValue())) = pointDrawing(value);
        } else if (key == u"skärm") { // a plotter keeps the nearest one
            const auto name = std::find(std::begin(penNames), std::end(penNames), value.toStdString());
            if (name == std::end(penNames))
                throw BuildError(QStringLiteral("no such screen colour"));
            definition.Pen[0].Color = quint8(name - std::begin(penNames));
        } else if (key == u"HatchMask") {
            const QStringList rows = value.split(u' ');
            definition.HatchCount = int(rows.size());
            definition.HatchMask.assign(std::size_t(TManerDef::patternBytes(definition.HatchCount)), 0);
            for (qsizetype r = 0; r < rows.size(); ++r) {
                if (rows[r].size() != rows.size())
                    throw BuildError(QStringLiteral("a hatch mask is a square"));
                for (qsizetype c = 0; c < rows.size(); ++c)
                    if (rows[r][c] == u'1')
                        definition.HatchMask[std::size_t(r * ((rows.size() + 7) / 8) + c / 8)] |= quint8(1 << c % 8);
            }
        } else if (fields.contains(key)) {
            std::visit(
                [&](auto member) {
                    auto& target = definition.*member;
                    using Value = std::remove_reference_t<decltype(target)>;
                    if constexpr (std::is_same_v<Value, QString>) {
                        target = value;
                    } else {
                        bool ok = false;
                        target = Value(value.toDouble(&ok));
                        if (!ok)
                            throw BuildError(key + QStringLiteral(" is a number"));
                    }
                },
                fields[key]);
        } else {
            throw BuildError(QStringLiteral("unknown key ") + key);
        }
    }

    // Pen by pen through the layer: where roads meet, all edges lie beneath all fillings.
    void endLayer() {
        if (!layer_.empty())
            plotLog += QStringLiteral("LAGER=\"%1\"").arg(layerName_);
        for (std::size_t step = 0; step < 4; ++step)
            for (const Member& member : layer_)
                if (step < member.pens.size() &&
                    LagraMan::PenInUse(*set.find(member.type, member.code), member.pens[step])) {
                    for (const auto order : {TManerListor::PlotOrder, TManerListor::DrawOrder})
                        set.order[order].push_back({member.type, member.pens[step], member.code});
                    plotLog += logEntry(*set.find(member.type, member.code), member.pens[step]);
                }
        layer_.clear();
        standard_.clear();
    }

    // "L12 -": everything as the symbology has it.
    static QString logEntry(const TManerDef& definition, int pen) {
        static const std::array<std::array<QString, 4>, Codes::types> parts{
            {{QStringLiteral("P"), QStringLiteral("PB"), QStringLiteral("PC"), {}},
             {QStringLiteral("L"), QStringLiteral("LS"), QStringLiteral("LT"), {}},
             {QStringLiteral("Y"), QStringLiteral("YB"), QStringLiteral("YK"), {}},
             {QStringLiteral("T"), QStringLiteral("TM"), {}, {}},
             {QStringLiteral("S"), QStringLiteral("SM"), {}, {}}}};
        const QString part = parts[std::size_t(definition.Type)][std::size_t(pen)],
                      code = QString::number(definition.Code);
        if (!part.isEmpty())
            return part + code + QStringLiteral(" -");
        static const std::array<QString, 4> frames{QStringLiteral("TB"), QStringLiteral("TR"), QStringLiteral("TO"),
                                                   QStringLiteral("TP")};
        const QString symbol = definition.FrameShape == 3 ? QString::number(definition.PointCode) + u' ' : QString();
        return frames[std::min<std::size_t>(definition.FrameShape, 3)] + symbol +
               (pen == 2 ? QStringLiteral("M") : QString()) + code + QStringLiteral(" - - - - - - - - - -");
    }

    QHash<QString, std::array<qint8, 4>> colours_;
    QString standard_, layerName_;
    std::vector<Member> layer_;
};

} // namespace

void Steps::symbology(const Place& place) {
    Source source(place.lines(QStringLiteral("symbology/skog.txt")));
    source.set.para.presence = TManerDef::Origin::Own;
    source.set.para.transferLineCode = 399;
    source.set.refreshOrder(); // the separations; the two general orders are complete
    place.save(QStringLiteral("RITVY.UBE/M_SKOG.INS"), ManerFile::write(source.set));
    source.plotLog += {QStringLiteral("LAGER=\"Etiketter\""), QStringLiteral("K 0:0:0:100")};
    place.save(QStringLiteral("RITVY.UBE/MfSKOG.INS"), Text::encode(source.plotLog.join(QStringLiteral("\r\n"))));
}
