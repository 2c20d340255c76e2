#include "rivycmd/tools/SymbolImport.h"

#include "platform/base/Numbers.h"
#include "platform/base/Xml.h"

#include <cmath>
#include <numeric>

namespace {

constexpr int onDashes = 50, nowhere = -10; // percent of a dash or gap at which symbols sit

bool isDashed(const TManerDef& def) {
    return def.LineKind == 1 || def.LineKind == 2;
}

void takeDashes(TManerDef& to, const TManerDef& from) {
    to.DashLength = from.DashLength;
    to.GapLength = from.GapLength;
    to.Dash2Length = from.Dash2Length;
    to.Gap2Length = from.Gap2Length;
    to.DashList = from.DashList;
    to.StartsWithGap = from.StartsWithGap;
}

} // namespace

bool SymbolImport::refuse(const QString& detail) {
    warn_(QStringLiteral("OBS! error: %1  symbol_id=%2  layer_id=%3").arg(detail).arg(symbol_).arg(level_ + 1));
    return false;
}

void SymbolImport::read(const pugi::xml_node& converter, TManerListor& set) {
    for (const pugi::xml_node category : converter.children()) {
        const std::string_view name = category.name();
        if (name == "header") {
            TManerDef line(ObjectType::Line), text(ObjectType::Text);
            line.Name = QStringLiteral("Linje 0");
            text.Name = QStringLiteral("Dummy text");
            set.add(line);
            set.add(text);
            continue;
        }
        const ObjectType type = name == "marker" ? ObjectType::Point
                                : name == "fill" ? ObjectType::Area
                                : name == "text" ? ObjectType::Text
                                                 : ObjectType::Line;
        for (const pugi::xml_node symbol : category.children("symbol"))
            readSymbol(symbol, type, set);
    }
}

void SymbolImport::readSymbol(const pugi::xml_node& symbol, ObjectType type, TManerListor& set) {
    symbol_ = -1;
    name_.clear();
    std::vector<Layer> layers;
    int number = 0;
    for (const pugi::xml_node part : symbol.children()) {
        const std::string_view name = part.name();
        if (name == "symbol_id") {
            symbol_ = Numbers::parseIntOr(Xml::text(part), -1);
        } else if (name == "symbol_name") {
            name_ = Xml::text(part);
        } else if (name == "layers") {
            constexpr int most = 10;
            auto layer = readLayer(part, type, ++number);
            if (layer && number <= most)
                layers.push_back(std::move(*layer));
        }
    }
    if (layers.size() == 1) {
        layers[0].def.DashPercent = onDashes;
        layers[0].def.GapPercent = nowhere;
        store(layers[0].def, 0, set);
    } else if (!layers.empty()) {
        combine(layers, set);
    }
}

std::optional<SymbolImport::Layer> SymbolImport::readLayer(const pugi::xml_node& node, ObjectType type, int number) {
    const auto code = std::find(symbols_.begin(), symbols_.end(), symbol_);
    if (symbol_ < 0 || code == symbols_.end())
        return std::nullopt;
    Layer layer{TManerDef(type), {}};
    layer.def.Code = int(code - symbols_.begin());
    layer.def.Name = name_.left(25);
    level_ = number - 1;
    bool ok = true;
    for (const pugi::xml_node value : node.children())
        ok = readValue(QString::fromUtf8(value.name()), Xml::text(value).trimmed(), layer) && ok;
    return ok && (type != ObjectType::Line || finishLine(layer)) ? std::optional(layer) : std::nullopt;
}

// A value that is wrong is said and left out; the layer stays.
bool SymbolImport::readValue(const QString& name, const QString& value, Layer& layer) {
    TManerPen& pen = layer.def.Pen[0];
    const auto number = Numbers::parse(value);
    const auto wrong = [&] { return refuse(name + u'=' + value) || true; };
    const auto among = [&](const QStringList& words, quint8& field) {
        if (const auto at = words.indexOf(value.toUpper()); at >= 0)
            field = quint8(at);
    };
    if (name == QLatin1String("layer_id")) {
        level_ = Numbers::parseIntOr(value, 1) - 1;
        pen.setSource({symbol_, level_ + 1});
    } else if (name == QLatin1String("layertype")) {
        layer.type = value.toLower();
    } else if (name == QLatin1String("units")) {
        layer.factor = (value == QLatin1String("points")        ? 0.3527777777777778
                        : value == QLatin1String("inches")      ? 25.4
                        : value == QLatin1String("centimeters") ? 10.0
                                                                : 1.0) /
                       shapeUnits_;
    } else if (name == QLatin1String("color")) {
        const QStringList parts = value.split(u' ', Qt::SkipEmptyParts);
        std::array<qint8, 4> colour{};
        bool ok = parts.size() >= 5 && parts[0] == QLatin1String("CMYK");
        for (qsizetype i = 0; ok && i < 4; ++i) {
            const auto percent = Numbers::parse(parts[i + 1]);
            ok = percent && *percent >= 0 && *percent <= 100;
            colour[size_t(i)] = qint8(std::lround(percent.value_or(0)));
        }
        if (!ok)
            return wrong();
        pen.Cmyk = colour;
    } else if (name == QLatin1String("width")) {
        if (!number || *number < 1e-9)
            return wrong();
        pen.Width = float(*number);
    } else if (name == QLatin1String("cap")) {
        among({QStringLiteral("BUTT"), QStringLiteral("ROUND"), QStringLiteral("SQUARE")}, pen.Cap);
    } else if (name == QLatin1String("join")) {
        among({QStringLiteral("MITER"), QStringLiteral("ROUND"), QStringLiteral("BEVEL")}, pen.Join);
    } else if (name == QLatin1String("pattern")) {
        layer.pattern = value;
    } else if (name == QLatin1String("interval")) {
        layer.interval = value;
    } else if (name == QLatin1String("lineoffset")) {
        if (!number)
            return wrong();
        layer.def.Offset1 = float(*number);
    } else if (name == QLatin1String("characterindex")) {
        layer.def.SpareCode = Numbers::parseIntOr(value, -1);
    }
    return true;
}

// Dashes and gaps in turn, a dash first. A 0 in between joins its neighbours.
std::optional<std::vector<int>> SymbolImport::patternOf(Layer& layer, bool marker) {
    constexpr size_t most = 16;
    constexpr int listEnd = 255;
    const auto wrong = [&](const QString& why) {
        refuse(why + layer.pattern);
        return std::nullopt;
    };
    std::vector<int> values;
    bool join = false;
    for (const QString& word : layer.pattern.split(u' ', Qt::SkipEmptyParts)) {
        const auto value = Numbers::parse(word);
        if (!value || *value < 0 || *value >= listEnd)
            return wrong(QStringLiteral("pattern="));
        const int whole = int(std::lround(*value));
        if (std::exchange(join, false))
            values.back() += whole;
        else if (whole == 0 && !values.empty())
            join = true;
        else if (values.size() < most)
            values.push_back(whole);
    }
    if (values.empty() || std::any_of(values.begin(), values.end(), [](int value) { return value >= listEnd; }))
        return wrong(QStringLiteral("pattern="));
    TManerDef& def = layer.def;
    def.DashPercent = qint8(std::min(values[0], 100));
    def.GapPercent = qint8(values.size() > 1 ? std::min(values[1], 100) : 0);
    if (!marker && values.size() > 1) {
        def.StartsWithGap = values[0] == 0;
        if (def.StartsWithGap) {
            values.erase(values.begin());
            std::rotate(values.begin(), values.begin() + 1, values.end());
            if (values.size() % 2 == 1 && values.size() > 1) { // two gaps meet where the pattern begins anew
                const int gap = values.back();
                values.pop_back();
                values.back() += gap;
            }
        } else if (values.size() % 2 == 1) { // the last dash goes on in the first
            values[0] += values.back();
            values.pop_back();
        }
    }
    if (std::any_of(values.begin() + (marker ? 1 : 0), values.end(), [](int value) { return value == 0; }))
        return wrong(QStringLiteral("0 in Pattern "));
    if (values.size() > 2)
        def.DashList.assign(values.begin(), values.end());
    return values;
}

// How many symbols a group has and how far apart they stand, from a pattern of symbols and pauses.
void SymbolImport::markerSpacing(const std::vector<int>& pattern, double interval, TManerDef& def) const {
    const auto p = [&](size_t number) { return number <= pattern.size() ? pattern[number - 1] : 0; };
    def.StartPercent = p(1) == 0 ? 50 : 0;
    const auto group = [&](int count, double step, double distance) {
        def.GroupCount = quint8(std::clamp(count, 1, 255));
        def.GroupStep = float(step);
        def.SymbolSpacing = float(distance);
    };
    if (p(1) == 0 && p(2) > 0 && p(3) > 1) {
        group(p(3), interval, p(2) * interval + interval * interval / 2);
    } else if (p(1) == 0 && p(2) > 0 && p(3) == 1 && p(5) == 1) {
        double step = (p(4) + 1) * interval;
        for (size_t i = 7; i <= 15 && p(i) == 1; i += 2)
            step += 1;
        group(2, step, p(2) * interval + step * step / 2);
    } else if (p(1) > 1 && p(2) > 0) {
        group(p(1), interval, (p(1) + p(2)) * interval);
    }
    if (def.GroupCount == 1) {
        const int sum = std::accumulate(pattern.begin(), pattern.end(), 0);
        def.SymbolSpacing = float(sum > 0 ? sum * interval : interval);
    }
}

bool SymbolImport::finishLine(Layer& layer) {
    TManerDef& def = layer.def;
    def.Pen[0].Width *= float(layer.factor);
    def.Offset1 *= float(layer.factor);
    const auto given = Numbers::parse(layer.interval);
    if (!given || *given < 0)
        return refuse(QStringLiteral("interval=") + layer.interval);
    const double interval = *given * layer.factor;
    if (layer.type == QLatin1String("markerline")) {
        const auto pattern = patternOf(layer, true);
        if (!pattern)
            return false;
        if ((*pattern)[0] + (pattern->size() > 1 ? (*pattern)[1] : 0) == 0 || interval <= 0)
            return refuse(QStringLiteral("Pattern<=0 ") + layer.pattern);
        def.Pen[1] = def.Pen[0];
        def.LineKind = def.SymbLinTy = 3;
        def.SideOffset = std::exchange(def.Offset1, 0.f);
        markerSpacing(*pattern, interval, def);
        return true;
    }
    if (layer.pattern.indexOf(u' ') > 0) {
        const auto pattern = patternOf(layer, false);
        if (!pattern)
            return false;
        const auto length = [&](size_t i) { return float((*pattern)[i] * interval); };
        if (pattern->size() > 1 && interval > 0) {
            def.LineKind = 1;
            def.DashLength = length(0);
            def.GapLength = length(1);
            if (pattern->size() > 3) {
                def.LineKind = 2;
                def.Dash2Length = length(2);
                def.Gap2Length = length(3);
            }
        }
    }
    if (def.Offset1 != 0) {
        def.SymbLinTy = def.LineKind;
        def.LineKind = 5;
    }
    return true;
}

// ---- several layers of one symbol ----

void SymbolImport::combine(std::vector<Layer>& layers, TManerListor& set) {
    int next = 0;
    float base = 0; // width of the lowest level
    const auto emit = [&](const TManerDef& def, int level) {
        if (next == 0)
            base = def.Pen[0].Width;
        store(def, level, set);
        ++next;
    };
    const auto take = [&](const std::function<bool(const TManerDef&)>& fits) -> const TManerDef* {
        for (Layer& layer : layers)
            if (!layer.used && fits(layer.def)) {
                layer.used = true;
                return &layer.def;
            }
        return nullptr;
    };
    const auto kind = [](int wanted) { return [wanted](const TManerDef& def) { return def.LineKind == wanted; }; };
    const auto solid = kind(0);

    while (const TManerDef* marker = take(kind(3))) {
        TManerDef def = *marker;
        if (const TManerDef* dashes = take(isDashed)) {
            const int own = def.DashPercent ? def.DashPercent : def.GapPercent,
                      other = dashes->DashPercent ? dashes->DashPercent : dashes->GapPercent;
            def.Pen[0] = dashes->Pen[0];
            takeDashes(def, *dashes);
            def.SymbLinTy = dashes->LineKind;
            def.DashPercent = own < other ? onDashes : nowhere;
            def.GapPercent = own < other ? nowhere : onDashes;
        } else if (const TManerDef* line = take(solid)) {
            def.Pen[0] = line->Pen[0];
            def.SymbLinTy = 0;
        }
        const auto mirrors = [&](const TManerDef& other) {
            return other.LineKind == 3 && other.SpareCode == def.SpareCode && def.SideOffset != 0 &&
                   std::abs(other.SideOffset) == std::abs(def.SideOffset);
        };
        if (const TManerDef* other = take(mirrors)) {
            def.AlternateSides = true;
            def.SymbolSpacing = other->SymbolSpacing / 2;
        }
        if (const TManerDef* centre =
                take([&](const TManerDef& other) { return solid(other) && other.Pen[0].Width < def.Pen[0].Width; })) {
            def.Pen[2] = centre->Pen[0];
            def.CentreLine = true;
        }
        emit(def, next);
    }

    while (const TManerDef* side = take(kind(5))) {
        TManerDef def = *side;
        bool opposite = false;
        if (const TManerDef* other = take(kind(5))) {
            opposite = def.Offset1 * other->Offset1 < 0;
            def.Pen[1] = other->Pen[0];
            def.Offset2 = opposite ? std::abs(other->Offset1) : -other->Offset1;
            if (opposite)
                def.Offset1 = std::abs(def.Offset1);
            if (other->SymbLinTy != def.SymbLinTy)
                refuse(QStringLiteral("Olika SymbLinTy på Tvådelad."));
        }
        const float width = def.Pen[0].Width, offset = def.Offset1;
        const bool alike = opposite && def.SymbLinTy == 0 && def.Offset1 == def.Offset2 && def.Pen[1].Width == width;
        const auto fills = [&](const TManerDef& core) {
            return core.LineKind <= 2 && core.Pen[0].Width >= 2 * (offset - width / 2) - 0.01f &&
                   core.Pen[0].Width <= width + 2 * offset + 0.01f;
        };
        if (const TManerDef* core = alike ? take(fills) : nullptr) { // a wide line under a narrower one
            def.LineKind = 4;
            def.SymbLinTy = core->LineKind;
            takeDashes(def, *core);
            def.Pen[0].Width = width + 2 * offset;
            if (isDashed(*core)) {
                def.Pen[1] = def.Pen[0];
                def.Pen[0] = core->Pen[0];
            } else {
                def.Pen[1] = core->Pen[0];
            }
            def.Offset1 = def.Offset2 = 0;
        } else if (const TManerDef* centre = take(solid)) {
            def.Pen[2] = centre->Pen[0];
            def.CentreLine = true;
        }
        emit(def, next);
    }

    for (const Layer& layer : layers)
        if (!layer.used) // a wider one lies beneath
            emit(layer.def, next > 0 && layer.def.Pen[0].Width > base ? -next : next);
}

void SymbolImport::store(TManerDef def, int level, TManerListor& set) {
    def.Level = level;
    if (std::abs(level) > TManerListor::maxLevel) {
        refuse(QStringLiteral("Nivå %1 finns inte").arg(level));
        return;
    }
    for (size_t code = 0; code < symbols_.size(); ++code)
        if (symbols_[code] == symbol_) {
            def.Code = int(code);
            if (!set.add(def))
                refuse(QStringLiteral("Kod %1 finns inte").arg(code));
        }
}
