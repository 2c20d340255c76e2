#include "maplib/symbology/ManerFile.h"

#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr qint16 chainEnd = Node::none;

// Each block's fields are listed once, by the functions below; Out writes them, In reads them.
class Out {
public:
    template <class T> void u8(const T& value) { bytes.u8(int(value)); }
    template <class T> void i16(const T& value) { bytes.i16(int(value)); }
    void f32(float value) { bytes.f32(value); }
    void f64(double value) { bytes.f64(value); }
    void zeros(int count) { bytes.zeros(count); }
    ByteWriter bytes;
};

class In {
public:
    explicit In(QByteArrayView view) : bytes(view) {}
    template <class T> void u8(T& value) { value = T(bytes.u8()); }
    void u8(qint8& value) { value = bytes.i8(); }
    template <class T> void i16(T& value) { value = T(bytes.i16()); }
    void f32(float& value) { finite(bytes.f32(), value); }
    void f64(double& value) { finite(bytes.f64(), value); }
    void zeros(int count) { bytes.skip(count); }
    ByteReader bytes;

private:
    template <class T> static void finite(T read, T& value) {
        if (std::isfinite(read)) // a damaged length must not reach the pattern loops
            value = read;
    }
};

template <class Io> void penFields(Io& io, TManerPen& pen) {
    io.u8(pen.Color);
    io.u8(pen.Overprint);
    io.u8(pen.Tone);
    for (qint8& percent : pen.Cmyk)
        io.u8(percent);
    for (qint8& percent : pen.Film)
        io.u8(percent);
    io.f32(pen.Width);
    io.u8(pen.PixelWidth);
    io.u8(pen.Flag2);
    io.u8(pen.Cap);
    io.u8(pen.Join);
    for (quint8& byte : pen.Tag)
        io.u8(byte);
}

template <class Io> void headFields(Io& io, TManerDef& d) {
    qint8 level = qint8(d.Level);
    io.i16(d.Code);
    io.u8(level);
    d.Level = level;
    io.zeros(1);
    io.u8(d.LayerClass);
    io.u8(d.DefaultAlignment);
}

template <class Io> void lineFields(Io& io, TManerDef& d) {
    io.u8(d.LineKind);
    io.u8(d.AreaBoundary);
    io.f32(d.GroundWidth);
}

template <class Io> void dashFields(Io& io, TManerDef& d) {
    io.f32(d.DashLength);
    io.f32(d.GapLength);
    io.f32(d.Dash2Length);
    io.f32(d.Gap2Length);
}

template <class Io> void compositeFields(Io& io, TManerDef& d) {
    io.u8(d.SymbLinTy);
    io.u8(d.SymbolShape);
    io.f32(d.SymbolSpacing);
    io.f32(d.GroupStep);
    io.f32(d.SideOffset);
    io.f32(d.SymbolWidth);
    io.f32(d.SymbolLength);
    io.f32(d.Spare[0]);
    io.f32(d.Spare[1]);
    io.u8(d.GroupCount);
    io.u8(d.StartPercent);
    io.u8(d.DashPercent);
    io.u8(d.GapPercent);
    io.u8(d.AlternateSides);
    io.i16(d.PointCode);
    io.i16(d.SpareCode);
    io.f32(d.Offset1);
    io.f32(d.Offset2);
    io.u8(d.CentreLine);
}

template <class Io> void areaFields(Io& io, TManerDef& d) {
    io.u8(d.HatchLines);
    io.u8(d.Underlay);
    io.u8(d.Border);
    io.i16(d.PatternKind);
}

template <class Io> void hatchFields(Io& io, TManerDef& d) {
    io.i16(d.HatchCount);
    io.f32(d.HatchSpacing);
    io.u8(d.HatchDots);
    io.u8(d.HatchKind);
}

template <class Io> void textFields(Io& io, TManerDef& d) {
    io.f32(d.Height);
    io.f32(d.Spacing);
    io.f32(d.FrameSize);
    io.u8(d.StylePrefix);
    io.u8(d.LetterOutline);
    io.u8(d.FrameFill);
    io.u8(d.FrameOutline);
    io.u8(d.PlaceName);
    io.u8(d.FrameShape);
    io.u8(d.Justification);
    io.u8(d.LineBreak);
    io.u8(d.Italic);
    io.u8(d.Bold);
    io.u8(d.Underline);
    io.zeros(1);
    io.i16(d.FrameSymbolCode);
}

template <class Io> void symbolFields(Io& io, TManerDef& d) {
    io.f32(d.Height);
    io.f32(d.Spacing);
    io.u8(d.StylePrefix);
    io.u8(d.Background);
    io.u8(d.Frame);
    io.u8(d.SpareFlag);
    io.u8(d.FrameShape);
    io.i16(d.SpareValues[0]);
    io.i16(d.SpareValues[1]);
}

template <class Io> void paraFields(Io& io, TManerSetPara& para) {
    io.u8(para.presence);
    for (double& value : para.reals)
        io.f64(value);
    for (int& code : para.codes)
        io.i16(code);
    io.f64(para.real);
    io.i16(para.transferLineCode);
    io.i16(para.themeAreaCode);
}

template <class Io> void orderFields(Io& io, TManerOrderEntry& entry) {
    qint8 level = qint8(entry.level);
    io.u8(entry.type);
    io.i16(entry.pen);
    io.i16(entry.code);
    io.u8(level);
    entry.level = level;
    io.u8(entry.visible);
}

// Lengths of the blocks, in the order of the header.
enum Block {
    Head,
    Pen,
    PointSize,
    Line,
    Dash,
    Composite,
    Area,
    Hatch,
    Texts,
    Symbol,
    OrderEntry,
    Para,
    OrderMode,
    blocks
};
constexpr std::array<int, blocks> lengths{6, 38, 4, 6, 16, 48, 5, 8, 26, 17, 7, 53, 1};
constexpr int headerLength = 38, nameLength = 25, descriptionLength = 50, inheritsLength = 120, fontLength = 30,
              fontNameLength = 125, filmNameLength = 7;
const QString magic = QStringLiteral("RIVY-MANÉR");

// The dash list has no place of its own; it stands where the description would: "#S" (or "#U" when the pattern starts
// with its gap) and two hexadecimal digits a length.
QString fileDescription(const TManerDef& d) {
    if (d.DashList.empty() && !d.StartsWithGap)
        return d.Description;
    const QByteArray list(reinterpret_cast<const char*>(d.DashList.data()), qsizetype(d.DashList.size()));
    return (d.StartsWithGap ? QStringLiteral("#U") : QStringLiteral("#S")) + QString::fromLatin1(list.toHex());
}

void takeDescription(TManerDef& d, const QString& text) {
    d.Description = text;
    if (d.Type != ObjectType::Line || !(text.startsWith(u"#S") || text.startsWith(u"#U")) || text.size() % 2)
        return;
    const QByteArray digits = text.sliced(2).toLatin1(), list = QByteArray::fromHex(digits);
    if (list.toHex() != digits)
        return;
    d.Description.clear();
    d.DashList.assign(list.begin(), list.end());
    d.StartsWithGap = text[1] == u'U';
}

class Writer {
public:
    explicit Writer(const TManerListor& set) {
        int version = 0;
        for (const auto& d : set.definitions[int(ObjectType::Point)])
            version |= !d->Glyph.empty();
        for (const auto& d : set.definitions[int(ObjectType::Symbol)])
            version |= d->TrueType;
        versioned_ = version;
        const bool ownPara = set.para.presence != TManerDef::Origin::Inherited;

        ByteWriter& w = out_.bytes;
        w.i16(headerLength);
        w.bytes(Text::encode(magic));
        w.i16(version);
        for (int block = 0; block < blocks; ++block)
            w.i16(block == Para && !ownPara ? 0 : lengths[block]);
        string(set.inherits[0], inheritsLength);
        w.u8(set.orderMode);
        for (const auto& list : set.definitions) {
            const auto own = [](const auto& d) { return d->Own != TManerDef::Origin::Inherited; };
            w.i16(int(std::count_if(list.begin(), list.end(), own)));
            for (const auto& d : list)
                if (own(d))
                    definition(*d);
        }
        if (ownPara) {
            TManerSetPara para = set.para;
            paraFields(out_, para);
        }
        if (set.orderMode != 0) {
            for (const ManerOrder& order : set.order) {
                w.i16(int(order.size()));
                for (TManerOrderEntry entry : order)
                    orderFields(out_, entry);
            }
            w.i16(0);
            for (const QString& name : set.filmNames)
                string(name, filmNameLength);
        }
    }
    const QByteArray& data() const { return out_.bytes.data(); }

private:
    void string(const QString& text, int capacity) {
        const QByteArray bytes = Text::encode(text).left(capacity);
        out_.bytes.u8(int(bytes.size()));
        out_.bytes.bytes(bytes);
    }
    void chain(const Nodes& nodes) {
        for (const Node& node : nodes) {
            out_.bytes.i16(node.x);
            out_.bytes.i16(node.y);
        }
        out_.bytes.i16(chainEnd);
    }
    void pattern(const std::vector<quint8>& rows, int side) {
        QByteArray bytes(reinterpret_cast<const char*>(rows.data()), qsizetype(rows.size()));
        bytes.resize(TManerDef::patternBytes(side), '\0');
        out_.bytes.bytes(bytes);
    }
    void definition(const TManerDef& original) {
        TManerDef d = original; // the field lists take both ways and so need a changeable record
        headFields(out_, d);
        string(d.Name, nameLength);
        string(fileDescription(d), descriptionLength);
        switch (d.Type) {
        case ObjectType::Point:
            penFields(out_, d.Pen[0]);
            out_.f32(d.PointSize);
            for (int part = 0; part < 3; ++part) {
                chain(d.PointDrawing[part]);
                if (part > 0 && !d.PointDrawing[part].empty())
                    penFields(out_, d.Pen[part]);
            }
            if (versioned_)
                chain(d.Glyph);
            break;
        case ObjectType::Line:
            penFields(out_, d.Pen[0]);
            lineFields(out_, d);
            if (d.LineKind != TManerDef::Solid)
                dashFields(out_, d);
            if (d.LineKind >= TManerDef::SymbolLine) {
                penFields(out_, d.Pen[1]);
                compositeFields(out_, d);
                if (d.CentreLine)
                    penFields(out_, d.Pen[2]);
            }
            break;
        case ObjectType::Area:
            penFields(out_, d.Pen[0]);
            areaFields(out_, d);
            pattern(d.Pattern, d.PatternKind);
            if (d.HatchLines) {
                hatchFields(out_, d);
                pattern(d.HatchMask, d.HatchCount);
            }
            if (d.Underlay)
                penFields(out_, d.Pen[1]);
            else
                out_.u8(d.Pen[1].Color);
            if (d.Border)
                penFields(out_, d.Pen[2]);
            break;
        case ObjectType::Text:
            penFields(out_, d.Pen[0]);
            textFields(out_, d);
            if (d.LetterOutline)
                penFields(out_, d.Pen[1]);
            if (d.FrameFill)
                penFields(out_, d.Pen[2]);
            if (d.FrameOutline)
                penFields(out_, d.Pen[3]);
            string(d.Font, fontLength);
            break;
        case ObjectType::Symbol:
            if (!d.Frame) // the file then has the symbols' own pen only as the first part's
                d.PartPen[0] = d.Pen[0];
            if (versioned_)
                out_.u8(d.TrueType);
            if (d.TrueType) {
                penFields(out_, d.PartPen[0]);
                string(d.FontName, fontNameLength);
            } else {
                for (TManerPen& pen : d.PartPen)
                    penFields(out_, pen);
            }
            symbolFields(out_, d);
            if (d.Background)
                penFields(out_, d.Pen[1]);
            if (d.Frame)
                penFields(out_, d.Pen[0]);
            break;
        }
    }

    Out out_;
    bool versioned_ = false;
};

class Reader {
public:
    explicit Reader(QByteArrayView bytes) : in_(bytes) {}

    ManerFile::Result read(ManerFile::Content& content) {
        const int length = in_.i16();
        ByteReader header(in_.bytes(length));
        const QByteArray expected = Text::encode(magic);
        if (in_.failed() || header.bytes(expected.size()) != QByteArrayView(expected))
            return ManerFile::Result::Damaged;
        const int version = header.i16();
        if (version > 1)
            return ManerFile::Result::Newer;
        versioned_ = version == 1;
        for (int& block : lengths_)
            block = header.atEnd() ? 0 : std::max<int>(header.i16(), 0);

        content.inherits = string(inheritsLength);
        if (lengths_[OrderMode] > 0) {
            content.orderMode = in_.u8();
            in_.skip(lengths_[OrderMode] - 1);
        }
        for (int type = 0; type < Codes::types; ++type) {
            const int count = in_.i16();
            for (int i = 0; i < count && !in_.failed(); ++i)
                content.definitions[type].push_back(definition(ObjectType(type)));
        }
        content.hasPara = lengths_[Para] > 0;
        if (content.hasPara)
            block(Para, [&](auto& io) { paraFields(io, content.para); });
        if (content.orderMode != 0) {
            for (ManerOrder& order : content.order) {
                const int count = in_.i16();
                for (int i = 0; i < count && !in_.failed(); ++i) {
                    TManerOrderEntry entry;
                    block(OrderEntry, [&](auto& io) { orderFields(io, entry); });
                    if (int(entry.type) < Codes::types)
                        order.push_back(entry);
                }
            }
            in_.i16();
            for (QString& name : content.filmNames)
                name = string(filmNameLength);
        }
        return in_.failed() ? ManerFile::Result::Damaged : ManerFile::Result::Ok;
    }

private:
    // A block of the file's length over the record's present values: what the file does not cover stays.
    template <class Fields> void block(Block kind, Fields fields) {
        Out present;
        fields(present);
        QByteArray bytes = present.bytes.data();
        const QByteArrayView read = in_.bytes(lengths_[kind]);
        std::copy_n(read.begin(), std::min(read.size(), bytes.size()), bytes.begin());
        In merged(bytes);
        fields(merged);
    }
    void pen(TManerPen& pen) {
        block(Pen, [&](auto& io) { penFields(io, pen); });
    }
    QString string(int capacity) {
        const QByteArrayView bytes = in_.bytes(in_.u8());
        return Text::decodeField(bytes.first(std::min<qsizetype>(bytes.size(), capacity)));
    }
    Nodes chain() {
        Nodes nodes;
        for (int x = in_.i16(); x != chainEnd && !in_.failed(); x = in_.i16())
            nodes.push_back({x, in_.i16()});
        return nodes;
    }
    std::vector<quint8> pattern(int side) {
        const QByteArrayView bytes = in_.bytes(TManerDef::patternBytes(side));
        return {bytes.begin(), bytes.end()};
    }
    TManerDef definition(ObjectType type) {
        TManerDef d(type);
        block(Head, [&](auto& io) { headFields(io, d); });
        d.Name = string(nameLength);
        takeDescription(d, string(descriptionLength));
        switch (type) {
        case ObjectType::Point:
            pen(d.Pen[0]);
            block(PointSize, [&](auto& io) { io.f32(d.PointSize); });
            for (int part = 0; part < 3; ++part) {
                d.PointDrawing[part] = chain();
                if (part > 0 && !d.PointDrawing[part].empty())
                    pen(d.Pen[part]);
            }
            if (versioned_)
                d.Glyph = chain();
            break;
        case ObjectType::Line:
            pen(d.Pen[0]);
            block(Line, [&](auto& io) { lineFields(io, d); });
            if (d.LineKind != TManerDef::Solid)
                block(Dash, [&](auto& io) { dashFields(io, d); });
            if (d.LineKind >= TManerDef::SymbolLine) {
                pen(d.Pen[1]);
                block(Composite, [&](auto& io) { compositeFields(io, d); });
                if (d.CentreLine)
                    pen(d.Pen[2]);
            }
            break;
        case ObjectType::Area:
            pen(d.Pen[0]);
            block(Area, [&](auto& io) { areaFields(io, d); });
            d.Pattern = pattern(d.PatternKind);
            if (d.HatchLines) {
                block(Hatch, [&](auto& io) { hatchFields(io, d); });
                d.HatchMask = pattern(d.HatchCount);
            }
            if (d.Underlay)
                pen(d.Pen[1]);
            else
                d.Pen[1].Color = in_.u8();
            if (d.Border)
                pen(d.Pen[2]);
            break;
        case ObjectType::Text:
            pen(d.Pen[0]);
            block(Texts, [&](auto& io) { textFields(io, d); });
            if (d.LetterOutline)
                pen(d.Pen[1]);
            if (d.FrameFill)
                pen(d.Pen[2]);
            if (d.FrameOutline)
                pen(d.Pen[3]);
            d.Font = string(fontLength);
            break;
        case ObjectType::Symbol:
            d.TrueType = versioned_ && in_.u8() != 0;
            if (d.TrueType) {
                pen(d.PartPen[0]);
                d.FontName = string(fontNameLength);
            } else {
                for (TManerPen& part : d.PartPen)
                    pen(part);
            }
            block(Symbol, [&](auto& io) { symbolFields(io, d); });
            if (d.Background)
                pen(d.Pen[1]);
            if (d.Frame)
                pen(d.Pen[0]);
            else
                d.Pen[0] = d.PartPen[0];
            break;
        }
        return d;
    }

    ByteReader in_;
    std::array<int, blocks> lengths_{};
    bool versioned_ = false;
};

} // namespace

ManerFile::Result ManerFile::read(QByteArrayView bytes, Content& content) {
    return Reader(bytes).read(content);
}

QByteArray ManerFile::write(const TManerListor& set) {
    return Writer(set).data();
}
