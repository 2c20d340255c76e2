#include "rivycmd/exchange/import/ImpoHant.h"

#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/geometry/Cirkel.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/LagraFil.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/import/GapPieces.h"

#include <QRegularExpression>
#include <numbers>

namespace {

constexpr double directionMm = 10;      // how far away a direction point is put
constexpr PointD nowhere{1e300, 1e300}; // has no place on the map's grid

// "5", and "5U---" as our own shapefiles have it, where the other letters tell how the text was spread or bent.
std::optional<int> placementOf(const QString& text) {
    const bool good = !text.isEmpty() && text[0] >= u'1' && text[0] <= u'9' && !(text.size() > 1 && text[1].isDigit());
    return good ? std::optional(text[0].digitValue()) : std::nullopt;
}

void widen(RivData::WorldRect& extent, const RivData::WorldRect& by) {
    extent.west = std::min(extent.west, by.west);
    extent.south = std::min(extent.south, by.south);
    extent.east = std::max(extent.east, by.east);
    extent.north = std::max(extent.north, by.north);
}

} // namespace

// ---- files ----

void ImpoHant::setStoring(bool store) {
    store_ = store;
    transferCode_ = LagraFil::TransferCode();
}

void ImpoHant::beginInputs() {
    table_.forgetNew();
    file_ = {};
    codeFieldValid_ = true;
    met_ = false;
    if (store_)
        edit_.emplace();
}

void ImpoHant::beginFile(const QString& stem) {
    stem_ = stem;
    missingCode_ = toldOfTransfer_ = countsRows_ = countsStands_ = false;
    for (std::size_t i = 0; i < fieldNumbers_.size(); ++i) {
        const QString& text = job_.fields[i];
        constexpr double most = 9999;
        const auto number = UbeUtils::StrToFloatRange(text, 0, most);
        fieldNumbers_[i] = text.isEmpty() ? 0 : number ? int(std::nearbyint(*number)) : -1;
    }
}

void ImpoHant::endFile() {
    convert_.reset();
    widen(all_.extent, file_.extent);
}

void ImpoHant::projection(const std::optional<TProjektion>& found) {
    TProjektion& own = RivData::map().projection;
    if (!found) {
        say(QStringLiteral("OBS!! Ej giltigt projektionssystem"));
    } else if (adopt_) {
        own = *found;
        adopt_ = false;
    } else if (!RivMath::SameProjection(*found, own)) {
        convert_ = RivMath::SetupProjectionPair(*found, own);
        say(QStringLiteral("Annat projektionssystem än kartan"));
    }
}

// Stands that left this program come back with their keys, also when nobody asks for attributes.
void ImpoHant::knowOwnAreas(const QStringList& names) {
    if (job_.input.attributes)
        return;
    job_.conversion.reset(); // another file's
    const AttributeDefinition* stands = LagraKod::Definition(LagraKod::DefinitionOfBlock(0));
    if (!stands || job_.input.oneKind() != ObjectType::Area)
        return;
    AttributeConversion own(*stands, 0);
    const auto& items = own.items();
    const auto ours = [](const ConversionItem& item, const QString& name) { return item.target == name; };
    if (!items.empty() && items[0].length == LagraKod::dataLength && names.size() >= qsizetype(items.size()) &&
        std::equal(items.begin(), items.end(), names.begin(), ours)) // others call a field KEY, too
        job_.conversion.emplace(std::move(own));
}

void ImpoHant::fieldNames(const QStringList& names, const QString& where,
                          const std::function<bool(int field)>& allDiffer) {
    knowOwnAreas(names);
    // Most programs number the rows in a first column of their own, and row 31 is no road.
    static const QStringList numbering{QStringLiteral("OBJECTID"), QStringLiteral("OID"), QStringLiteral("FID"),
                                       QStringLiteral("GID"), QStringLiteral("ID")};
    countsRows_ = fieldNumbers_[0] == 1 && !job_.input.attributes && !job_.codeByFileName &&
                  numbering.contains(names.value(0), Qt::CaseInsensitive) && allDiffer(0);
    if (countsRows_)
        say(QStringLiteral("OBS!! Fältet %1 numrerar bara filens rader och ger inga koder.").arg(names[0]));
    // Others have their stands' numbers there, and stand 46 is no biotope. Who sends codes calls the field so, or has a
    // table of his own that says what its numbers are.
    static const QRegularExpression codes(QStringLiteral("kod|code|typ"), QRegularExpression::CaseInsensitiveOption);
    countsStands_ = fieldNumbers_[0] == 1 && job_.input.oneKind() == ObjectType::Area &&
                    job_.codeFile == QLatin1String("R IMPORT") && job_.newCodes == ImportJob::Given &&
                    job_.givenCodes[std::size_t(ObjectType::Area)] >= 0 && !names.value(0).contains(codes);
    for (std::size_t i = 0; i < fieldNumbers_.size(); ++i) {
        if (fieldNumbers_[i] >= 0)
            continue;
        const auto same = [&](const QString& name) { return name.compare(job_.fields[i], Qt::CaseInsensitive) == 0; };
        const auto at = std::find_if(names.begin(), names.end(), same) - names.begin();
        if (at == names.size())
            throw ExchangeError(QStringLiteral("Fältnamnet %1 fanns ej i %2.").arg(job_.fields[i], where));
        fieldNumbers_[i] = int(at) + 1;
    }
}

bool ImpoHant::checkField(int index, const QString& name, int length) {
    if (!job_.conversion || index >= int(job_.conversion->items().size()))
        return false;
    const ConversionItem* item = &job_.conversion->items()[std::size_t(index)];
    if (item->kind == ConversionItem::Code) {
        if (name.compare(u"RIVYKOD", Qt::CaseInsensitive) != 0) {
            codeFieldValid_ = false;
            say(QStringLiteral("OBS!! Namnet på RivyKod attributfältet är <> RIVYKOD"));
        }
    } else if (length != item->count && job_.input.attributes) { // others widen the fields of what we sent them
        say(QStringLiteral("OBS!! Filens attribut fältlängen \"%1 = %2\" är <> förväntade %3")
                .arg(name)
                .arg(length)
                .arg(item->count));
    }
    return true;
}

// ---- places ----

void ImpoHant::setRectangle(const RivData::WorldRect& r) {
    const double half = job_.unitGround * 0.49;
    rectangle_ = r;
    limits_ = {r.west - half, r.south - half, r.east + half, r.north + half};
}

PointD ImpoHant::onGrid(PointD place) const {
    if (job_.convert)
        place = (place - job_.fileOrigin) * job_.factor + job_.gridOriginKm * 1000;
    return convert_ ? RivMath::TransformBetweenSystems(*convert_, place).value_or(nowhere) : place;
}

bool ImpoHant::measure(const ExchangeObject::Part& part) {
    const auto boxOf = [](PointD place) { return RivData::WorldRect{place.x, place.y, place.x, place.y}; };
    file_.coordinates += qint64(part.size());
    RivData::WorldRect extent = Measures().extent;
    for (const PointD& place : part)
        widen(extent, boxOf(place));
    if (inside({extent.west, extent.south}) && inside({extent.east, extent.north})) { // as most do
        widen(file_.extent, extent);
        return true;
    }
    qint64 outside = 0;
    for (const PointD& place : part) {
        outside += !inside(place);
        if (place != nowhere)
            widen(file_.extent, boxOf(place));
    }
    file_.outside += outside;
    return outside == 0;
}

bool ImpoHant::inside(PointD p) const {
    return p.x >= limits_.west && p.x <= limits_.east && p.y >= limits_.south && p.y <= limits_.north;
}

Nodes ImpoHant::nodesOf(const ExchangeObject::Part& part) const {
    const MapState& map = RivData::map(); // asked once: a file may have a million places
    Nodes nodes;
    nodes.reserve(part.size());
    for (const PointD& place : part)
        if (const Node node = RivMath::RoundCoord(map.toInternal(place)); nodes.empty() || nodes.back() != node)
            nodes.push_back(node);
    return nodes;
}

// ---- records and codes ----

ImpoHant::Values ImpoHant::recordOf(const ExchangeObject& object) {
    record_.reset();
    if (object.attributes.isEmpty())
        return {};
    return job_.conversion ? convertedRecord(object.attributes) : ownRecord(object.attributes);
}

ImpoHant::Values ImpoHant::ownRecord(const QStringList& fields) const {
    const auto field = [&](std::size_t which) {
        return fieldNumbers_[which] > 0 ? fields.value(fieldNumbers_[which] - 1).trimmed() : QString();
    };
    Values values;
    values.name = countsRows_ || (countsStands_ && Numbers::parse(field(0))) ? CodeTable::noCode : field(0);
    values.direction = field(1);
    if (job_.input.reads(ObjectType::Text) || job_.input.reads(ObjectType::Symbol)) {
        values.text = field(2);
        values.hasText = fieldNumbers_[2] > 0;
        values.placement = field(3);
        values.height = field(4);
        values.spacing = field(5);
    }
    return values;
}

ImpoHant::Values ImpoHant::convertedRecord(const QStringList& fields) {
    record_ = job_.conversion->record(fields);
    Values values;
    const int codeField = job_.conversion->nameItem();
    values.name = codeField < 0 ? CodeTable::noCode : fields.value(codeField).trimmed();
    std::optional<double> east, north;
    const auto& items = job_.conversion->items();
    for (qsizetype i = 0; i < std::min(fields.size(), qsizetype(items.size())); ++i) {
        const QString text = fields[i].trimmed();
        switch (items[std::size_t(i)].kind) {
        case ConversionItem::SecondName:
            values.second = text;
            break;
        case ConversionItem::Code:
            if (codeFieldValid_)
                values.code = text;
            break;
        case ConversionItem::X:
            east = Numbers::parse(text);
            break;
        case ConversionItem::Y:
            north = Numbers::parse(text);
            break;
        case ConversionItem::Text:
            values.text = text;
            values.hasText = true;
            break;
        case ConversionItem::SecondText:
            values.group = text;
            break;
        case ConversionItem::Placement:
            values.placement = text;
            break;
        case ConversionItem::Direction:
            values.direction = text;
            break;
        case ConversionItem::Height:
            values.height = text;
            break;
        default:
            break;
        }
    }
    if (east && north)
        values.at = PointD(*east, *north);
    return values;
}

const CodeTable::Entry* ImpoHant::byName(ObjectType type, const QString& name) {
    if (!job_.input.reads(type))
        return nullptr;
    return &table_.select(job_, type, job_.codeByFileName ? stem_ : name);
}

// "P12" and "12"; nothing when it is no number.
const CodeTable::Entry* ImpoHant::byCode(ObjectType type, const QString& code) {
    const auto number =
        Numbers::parseInt(CodeTable::withoutDecimals(!code.isEmpty() && !code[0].isDigit() ? code.sliced(1) : code));
    if (!number)
        return nullptr;
    direct_ = {};
    direct_.type = CodeTable::Type(type);
    direct_.code = int(std::clamp<qint64>(*number, 0, Codes::of(type) - 1));
    return &direct_;
}

const CodeTable::Entry* ImpoHant::choose(const ExchangeObject& object, const Values& values) {
    if (object.code >= 0)
        return job_.input.reads(object.type) ? byCode(object.type, QString::number(object.code)) : nullptr;
    if (!object.recordNames || object.attributes.isEmpty()) {
        const int before = table_.newDetails();
        const CodeTable::Entry* entry = byName(object.type, object.name);
        if (entry && !object.font.isEmpty() && table_.newDetails() > before) {
            const int code = object.type == ObjectType::Symbol
                                 ? LagraMan::FindTrueTypeSymbolCode(object.font)
                                 : LagraMan::FindTrueTypePointCode(object.letter, object.font);
            if (code >= 0)
                table_.setCode(*entry, code);
        }
        return entry;
    }
    ObjectType type = object.type;
    if (type == ObjectType::Point && values.hasText && !job_.input.reads(ObjectType::Point))
        type = job_.input.reads(ObjectType::Symbol) ? ObjectType::Symbol : ObjectType::Text;
    if (!values.code.isEmpty()) {
        if (!job_.input.reads(type))
            return nullptr;
        if (const CodeTable::Entry* entry = byCode(type, values.code))
            return entry;
    }
    const QString name = (values.name.isEmpty() ? values.code : values.name) + values.second;
    const bool missing = name.isEmpty() && !job_.codeByFileName && job_.input.reads(type);
    missingCode_ |= missing && (job_.input.attributes || fieldNumbers_[0] > 0);
    return byName(type, missing ? CodeTable::noCode : name);
}

// ---- storing ----

void ImpoHant::take(ExchangeObject object) {
    if (goOn && !goOn())
        throw ExchangeError(QStringLiteral("Importen avbröts."));
    const bool moves = job_.convert || convert_;
    allInside_ = true;
    for (ExchangeObject::Part& part : object.parts) {
        if (moves)
            for (PointD& place : part)
                place = onGrid(place);
        allInside_ &= measure(part);
    }
    if (moves) {
        if (object.towards)
            object.towards = onGrid(*object.towards);
        for (PointD& place : object.bend)
            place = onGrid(place);
    }
    const Values values = recordOf(object);
    const CodeTable::Entry* chosen = choose(object, values);
    met_ |= chosen != nullptr;
    if (!store_ || !chosen || !chosen->stored || object.parts.empty())
        return;
    const CodeTable::Entry entry = *chosen;
    if (entry.objectType() == ObjectType::Line && entry.code == transferCode_) {
        if (!std::exchange(toldOfTransfer_, true))
            say(QStringLiteral("OBS!! Linjer med kod %1 är överföringslinjer och lagras ej.").arg(entry.code));
        return;
    }
    if (object.type == ObjectType::Point || object.isTextLike())
        storePoint(object, entry, values);
    else if (entry.type == CodeTable::Area)
        storeArea(object, entry, values);
    else
        storeLine(object, entry);
}

AttributeRecords ImpoHant::recordsAt(Node anchor) const {
    if (!record_)
        return {};
    TAttriRec record;
    record.data = record_->data;
    record.style = record_->style;
    record.anchor = anchor;
    return {record};
}

// Another property's stands have numbers of their own, and most begin with 1. Who asks for attributes gets them as they
// are.
bool ImpoHant::isElsewhere(Node middle) const {
    if (job_.input.attributes || brought_.contains(record_->bytes().toByteArray()))
        return false;
    const auto known = mapStore().areasWithKey(record_->bytes());
    return !known.empty() && std::ranges::none_of(known, [&](const KeyedArea& found) {
        return AreaShapes::inside(*mapStore().find(found.area), middle);
    });
}

// What leaves the rectangle ends on its edge, and begins there again.
void ImpoHant::storeLine(const ExchangeObject& object, const CodeTable::Entry& entry) {
    const PointD least(limits_.west, limits_.south), greatest(limits_.east, limits_.north);
    for (const ExchangeObject::Part& part : object.parts) {
        if (allInside_ || std::all_of(part.begin(), part.end(), [this](PointD p) { return inside(p); })) {
            storePiece(object, entry, part);
            continue;
        }
        ExchangeObject::Part piece;
        for (std::size_t i = 1; i < part.size(); ++i) {
            Segment segment{part[i - 1], part[i]};
            if (!RivMath::ClipSegment(segment, least, greatest))
                continue;
            if (piece.empty() || piece.back() != segment.a) {
                storePiece(object, entry, piece);
                piece = {segment.a};
            }
            piece.push_back(segment.b);
        }
        storePiece(object, entry, piece);
    }
}

void ImpoHant::storePiece(const ExchangeObject& object, const CodeTable::Entry& entry,
                          const ExchangeObject::Part& piece) {
    Nodes nodes = nodesOf(piece);
    if (nodes.size() < 2)
        return;
    if (entry.reverse)
        std::reverse(nodes.begin(), nodes.end());
    if (entry.smooth || object.smooth)
        nodes = Cirkel::Smooth(nodes, Cirkel::Curve::Arcs);
    ++stored_;
    if (object.strip && object.strip->width > 0)
        return storeStrip(*object.strip, entry.code, nodes);
    if (entry.type == CodeTable::Second) {
        gaps_[entry.code].push_back(std::move(nodes));
        return;
    }
    Line line(std::move(nodes));
    line.attributes = recordsAt(line.nodes.front());
    edit_->add(entry.code, std::move(line));
}

void ImpoHant::storeStrip(const ExchangeObject::Strip& strip, int code, const Nodes& middle) {
    const auto sides = Kontr1::OffsetLine(middle, strip.width / job_.unitMm / 2);
    if (strip.keepMiddle || !sides)
        edit_->add(code, Line(middle));
    if (!sides)
        return;
    edit_->add(code, Line(sides->first));
    edit_->add(code, Line(sides->second));
    if (strip.areaCode < 0)
        return;
    Nodes ring = sides->joined();
    if (ring.front() != ring.back())
        ring.push_back(ring.front());
    Area area;
    area.rings.emplace_back(std::move(ring));
    edit_->add(strip.areaCode, std::move(area));
}

// What leaves the rectangle is cut exactly at its edges.
void ImpoHant::storeArea(const ExchangeObject& object, const CodeTable::Entry& entry, const Values& values) {
    std::vector<std::vector<Ring>> areas;
    std::vector<Ring> rings;
    for (std::size_t i = 0; i < object.parts.size(); ++i) {
        Nodes nodes = nodesOf(object.parts[i]);
        if (!nodes.empty() && nodes.front() != nodes.back())
            nodes.push_back(nodes.front());
        const bool outer = std::find(object.outer.begin(), object.outer.end(), int(i)) != object.outer.end();
        if (outer && !object.regroup && !rings.empty())
            areas.push_back(std::exchange(rings, {}));
        if (nodes.size() >= 4)
            rings.emplace_back(std::move(nodes));
    }
    if (!rings.empty())
        areas.push_back(std::move(rings));
    if (object.regroup && !areas.empty())
        areas = AreaShapes::regroup(std::move(areas.front()));

    const Node a = RivData::ToInternalInt({rectangle_.west, rectangle_.north}),
               b = RivData::ToInternalInt({rectangle_.east, rectangle_.south});
    const Box box = Box::of(a, b);
    const auto put = [&](std::vector<Ring> rings) {
        Area area;
        area.rings = std::move(rings);
        if (entry.smooth || object.smooth)
            for (Ring& ring : area.rings)
                ring.nodes = Cirkel::Smooth(ring.nodes, Cirkel::Curve::Arcs);
        const AreaShapes::Rings shape = AreaShapes::ringsOf(area);
        if (record_) {
            const Node middle = AreaShapes::innerPoint(shape).value_or(shape[0][0]);
            if (isElsewhere(middle)) {
                ++elsewhere_;
            } else {
                brought_ += record_->bytes().toByteArray();
                area.attributes = recordsAt(values.at ? RivData::ToInternalInt(*values.at) : middle);
            }
        } else if (!object.key.isEmpty() && object.key[0] != '\0' && RivData::map().program.attributes) {
            TAttriRec& record = area.attributes.emplace_back();
            record.setBytes(object.key);
            record.style = {LabelFlag::Shown, 25};
            record.anchor = RivData::ToInternalInt(object.label);
        }
        edit_->add(entry.code, std::move(area));
        ++stored_;
    };
    for (std::vector<Ring>& rings : areas) {
        const Box extent = rings.front().box();
        if (!extent.meets(box))
            continue;
        if (box.contains({extent.x0, extent.y0}) && box.contains({extent.x1, extent.y1})) {
            put(std::move(rings));
            continue;
        }
        Area whole;
        whole.rings = std::move(rings);
        const auto pieces = AreaShapes::cutToBox(AreaShapes::ringsOf(whole), box);
        if (!pieces) {
            say(QStringLiteral("OBS!! En yta gick ej att kapa vid utbredningen och har ej lagrats."));
            continue;
        }
        for (const AreaShapes::Rings& piece : *pieces) {
            std::vector<Ring> cut;
            for (const Nodes& nodes : piece)
                cut.emplace_back(nodes);
            put(std::move(cut));
        }
    }
}

void ImpoHant::storePoint(const ExchangeObject& object, const CodeTable::Entry& entry, const Values& values) {
    if (object.parts[0].empty() || !inside(object.parts[0][0]))
        return;
    const double reach = directionMm / job_.unitMm;
    PointD at(RivData::ToInternalInt(object.parts[0][0]));
    std::optional<PointD> towards;
    double angle = object.angle;
    if (values.direction.size() == 14) { // two numbers of seven digits: a place
        const auto east = Numbers::parse(QStringView(values.direction).left(7)),
                   north = Numbers::parse(QStringView(values.direction).sliced(7));
        if (east && north)
            towards = RivData::ToInternal({*east, *north});
    } else if (!values.direction.isEmpty()) {
        angle = Numbers::parseOr(values.direction, 0);
    }
    const auto turnedTo = [&](double degrees) {
        const double radians = degrees * std::numbers::pi / 180;
        return at + PointD(std::cos(radians), -std::sin(radians)) * reach;
    };
    if (object.towards && !towards)
        towards = RivData::ToInternal(*object.towards);
    if (!towards && angle != 0)
        towards = turnedTo(angle);

    if (entry.east != 0 || entry.north != 0) {
        PointD step = PointD(-entry.east, entry.north) * (RivData::SymbolFactors()[0] / job_.unitMm);
        const double height = Numbers::parseOr(values.height, 0);
        if (height > 0 && entry.referenceHeight > 0)
            step = step * (height * job_.heightScale / entry.referenceHeight);
        if (towards) {
            const double length = std::max(RivMath::Distance(at, *towards), 1e-9);
            const PointD along = (*towards - at) * (1 / length);
            step = {step.x * along.x - step.y * along.y, step.x * along.y + step.y * along.x};
            towards = *towards + step;
        }
        at = at + step;
    }
    if (entry.angle != 0)
        towards = turnedTo((towards ? -RivMath::BearingDegrees(at, *towards) : 0) - entry.angle);

    const Node place = RivMath::RoundCoord(at);
    const std::optional<Node> direction = towards ? std::optional(RivMath::RoundCoord(*towards)) : std::nullopt;
    const bool text = object.isTextLike() || entry.type == CodeTable::Text || entry.type == CodeTable::Symbol;
    if (text)
        return storeText(object, entry, values, place, direction);
    edit_->add(entry.code, PointObject{place, direction.value_or(Node()), recordsAt(place)});
    ++stored_;
}

QString ImpoHant::textFromFile(QString text) const {
    text = job_.dosText ? UbeUtils::OemToAnsi(text) : table_.fromDos(text); // not twice
    RitaText::ConvertSpecialLetters(text, true);
    return text;
}

void ImpoHant::storeText(const ExchangeObject& object, const CodeTable::Entry& entry, const Values& values, Node at,
                         std::optional<Node> towards) {
    const bool symbol = entry.type == CodeTable::Symbol;
    const QString given = (values.hasText ? values.text : object.text).trimmed();
    if (given.isEmpty() && (symbol || values.hasText))
        return;
    MapText made{entry.code, symbol, {}};
    TextGroup group;
    QString text = given.isEmpty() ? QStringLiteral("?") : given;
    const TManerDef* definition = LagraMan::GetDefinition(entry.objectType(), entry.code);
    if (symbol) {
        if (const auto number = Numbers::parseInt(text); number && !(definition && definition->TrueType))
            text = QString::number(RitaSymb::SymbolOfExtNumber(int(*number)));
    } else {
        text = textFromFile(text);
        const QString name = !values.group.isEmpty() ? values.group : object.group;
        group.name = textFromFile(name.isEmpty() ? given : name.trimmed()).left(LagraTxt::maxGroupText);
    }
    if (definition && !symbol && definition->LineBreak)
        text.replace(u'\n', QLatin1Char(definition->LineBreak));
    made.placement.text = oneLine(text).left(LagraTxt::maxText);

    // Metres on the ground become millimetres on the map.
    double height = object.height;
    if (const auto read = Numbers::parse(values.height); read && job_.unitGround > 0)
        height = *read * job_.unitMm / job_.unitGround * job_.heightScale;
    const bool ownHeight = definition && definition->StylePrefix && height > 0;
    if (ownHeight && std::abs(height - double(definition->Height)) > 0.05) {
        constexpr double most = 255;
        made.placement.style = LetterStyle{quint8(2 + (object.italic ? 1 : 0)),
                                           quint8(std::clamp(std::nearbyint(height * 10), 1.0, most))};
    }

    int alignment = object.alignment;
    if (const auto read = placementOf(values.placement))
        alignment = *read;
    else if (!object.isTextLike())
        alignment = symbol ? 5 : 1;
    const double spacing = Numbers::parseOr(values.spacing, object.spread);
    const bool spread = (spacing > 0 || object.stretched) && !symbol;
    if (spacing > 0 && spread) {
        const double width = RitaText::TextWidth(made, made.placement.text) * (100 + spacing) / 100;
        const Node end = towards.value_or(Node{at.x + 100, at.y});
        towards = RivMath::PointAlongInt(at, end, RivMath::DistanceInt(at, end), width);
    }
    Nodes& bend = made.placement.bend;
    for (const PointD& place : object.bend)
        if (const Node node = RivData::ToInternalInt(place); bend.empty() || bend.back() != node)
            bend.push_back(node);
    const bool bent = bend.size() > 1;
    RitaText::SetTextPlacement(made, at, towards.value_or(Node{at.x, at.y}), towards.has_value(), spread, bent,
                               otherRows(alignment));
    if (bent) // the letters begin at a node of the line
        made.placement.anchor = *std::min_element(bend.begin(), bend.end() - 1, [at](Node a, Node b) {
            return RivMath::DistanceInt(a, at) < RivMath::DistanceInt(b, at);
        });
    else
        bend.clear();
    if (!object.key.isEmpty()) { // the map's texts keep their place-name keys from now on
        LagraTxt::Modes().attributeMode = 2;
        if (object.key[0] != '\0')
            group.attributes.emplace_back().setBytes(object.key);
    }
    if (record_)
        group.attributes = recordsAt({0, 0});
    group.placements.push_back(std::move(made.placement));
    edit_->add(entry.objectType(), entry.code, std::move(group));
    ++stored_;
}

void ImpoHant::endInputs() {
    for (auto& [code, pieces] : std::exchange(gaps_, {})) {
        std::vector<Line> lines;
        for (const Ref<Line> line : edit_->lines(code)) {
            lines.push_back(*edit_->find(line));
            edit_->remove(line);
        }
        std::reverse(lines.begin(), lines.end()); // the newest is the first
        for (Line& line : GapPieces::join(std::move(lines), std::move(pieces)))
            edit_->add(code, std::move(line));
    }
    edit_->commit();
    edit_.reset();
    if (const int stands = std::exchange(elsewhere_, 0); stands > 0)
        say(QStringLiteral("OBS!! %1 ytor kom in utan nummer: kartan har redan de bestånden på andra platser.")
                .arg(stands));
}
