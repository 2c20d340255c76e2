#include "rivycmd/check/FunctionTable.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/check/CheckSheet.h"
#include "rivycmd/cmd/frProjektion.h"

#include <algorithm>

namespace {

using F = Fields;
using P = CheckParameters;

constexpr F::Range any{}, positive{0, 1e300, 0, 99999}, upTo99999{0, 99999};

void count(F& f, P& p) {
    f.yesNo(p.lengths, QStringLiteral("Räkna längder och arealer"));
}

void limits(F& f, P& p) {
    if (f.none()) {
        p.limits = {};
        return;
    }
    const auto limit = [&](double& value, const QString& caption) {
        QString unlimited;
        f.describing() && value <= 0 ? f.text(unlimited, caption) : f.number(value, any, caption, 2);
    };
    limit(p.limits.length, QStringLiteral("Längd i mm mindre än"));
    limit(p.limits.area, QStringLiteral("Area i mm2 mindre än"));
}

// Which codes become which, the selection file says.
void recoding(F& f, P& p) {
    limits(f, p);
    if (f.forming())
        f.note(QStringLiteral("Bytningen sätts via avancerad selektering."));
}

void split(F& f, P& p) {
    f.number(p.topology.endDistance, positive, {QStringLiteral("Avstånd linjeslut - linje"), "EditDela1"}, 3,
             F::Metres);
    f.number(p.topology.vertexDistance, positive, {QStringLiteral("Avstånd anslutning - koordinat"), "EditDela2"}, 3,
             F::Metres);
    f.yesNo(p.topology.storeConnections, {QStringLiteral("Lagra i åtgärdsfilen"), "CheckBoxDelaAnslutVeri"});
}

void dangling(F& f, P& p) {
    int& code = p.topology.markPoint;
    const QString caption = QStringLiteral("Rapportera i");
    if (f.describing()) {
        QString where = code < 0 ? QStringLiteral("Åtgärdsfilen") : QStringLiteral("Som punkt nr: %1").arg(code);
        f.text(where, caption);
    } else {
        bool inFile = code < 0;
        if (f.none() ||
            f.instead(inFile, QStringLiteral("-1"), {QStringLiteral("Rapportera i åtgärdsfilen"), "RadioGroupDingNod"}))
            code = -1;
        else
            f.integer(code = std::max(code, 0), 0, Codes::of(ObjectType::Point) - 1,
                      {QStringLiteral("Rapportera som punkt nr:"), "EditDingNodPktNr"});
    }
}

void stubs(F& f, P& p) {
    f.number(p.topology.stubLength, positive, {QStringLiteral("Längd på linjestump"), "EditRensa1"}, 3, F::Metres);
}

void filter(F& f, P& p) {
    TFilterPara& filter = p.filter.filter;
    f.word(filter.method,
           {{QStringLiteral("Ubes"), QStringLiteral("Ubes")},
            {QStringLiteral("Jenks"), QStringLiteral("Jenks")},
            {QStringLiteral("Douglas"), QStringLiteral("Douglas")}},
           -1, QStringLiteral("Algoritm"));
    switch (filter.method) {
    case TFilterPara::Jenks:
        f.number(filter.tolerance1, positive, QStringLiteral("Avst. mellan 1 och 2"), 3, F::MapUnits);
        f.number(filter.tolerance2, positive, QStringLiteral("Avst. mellan 1 och 3"), 3, F::MapUnits);
        f.number(filter.angleLimit, positive, QStringLiteral("Vinkeln  1-2 och 2-3"), 3, F::Degrees);
        break;
    case TFilterPara::Douglas:
        f.number(filter.tolerance1, positive, QStringLiteral("Bredden på korridoren"), 3, F::MapUnits);
        f.yesNo(filter.addDistances, QStringLiteral("Koll från slutet igen"));
        break;
    default:
        f.number(filter.tolerance1, positive, QStringLiteral("Avst. mellan 2 och linjen 1-3"), 3, F::MapUnits);
        f.yesNo(filter.addDistances, QStringLiteral("Addera ovanstående avstånd"));
        f.number(filter.tolerance2, positive, QStringLiteral("Spestigvinkel"), 3, F::MapUnits);
    }
    f.word(p.filter.smoothing,
           {{QStringLiteral("Nej"), QStringLiteral("Nej")},
            {QStringLiteral("Riv"), QStringLiteral("Riv - båge")},
            {QStringLiteral("Spline"), QStringLiteral("Spline")}},
           0, QStringLiteral("Efterutjämning"));
    if (f.forming())
        f.note(QStringLiteral("Varje yta filtreras för sig: grannars gräns kan bli två."));
}

void areaFromPoint(F& f, P& p) {
    auto& a = p.areaFromPoint;
    f.yesNo(a.allAreas, {QStringLiteral("Kolla bland alla ytor vid koll om finns redan"), "CheckBoxYtpKollAllaYtor"});
    f.word(a.islands,
           {{QStringLiteral("Nej"), QStringLiteral("NEJ")},
            {QStringLiteral("Ja"), QStringLiteral("JA")},
            {QStringLiteral("Punkt"), QStringLiteral("JA, med hjälp av punktsymbolerna")}},
           0, {QStringLiteral("Skapa öar automatiskt"), "RadioGroupYtpOar"});
    const QString heading = f.forming() ? QStringLiteral("Verifiering: ") : QString();
    f.yesNo(a.verifyDone, {heading + QStringLiteral("Vid klart"), "CheckBoxVeriSlut"});
    f.yesNo(a.verifyCrossings, {heading + QStringLiteral("Vid korsning"), "CheckBoxVeriVidKors"});
    f.integer(a.polygonCode, 0, 999, {QStringLiteral("Polygonbildande kod"), "EditYtpPolykod"});
    f.word(a.lines,
           {{QStringLiteral("Delade"), QStringLiteral("Delade")},
            {QStringLiteral("Koord"), QStringLiteral("Koordinat i korsning")},
            {QStringLiteral("Spagetti"), QStringLiteral("Spagetti")}},
           2, {QStringLiteral("Typ av linjer"), "RadioGroupYtpTypavLinje"});
    if (a.lines == 2)
        f.number(a.tolerance, positive, {QStringLiteral("Tolerans:"), "EditYtpTole"}, 3, F::Millimetres);
    f.yesNo(a.bridges, {QStringLiteral("Tillåt \"broar\" till öar"), "CheckBoxYtpTillatBroar"});
}

void join(F& f, P& p) {
    f.yesNo(p.join.connect, {QStringLiteral("Koppla ihop"), "CheckBoxKopplaIhop"});
    f.number(p.join.tolerance, positive, {QStringLiteral("Tolerans"), "EditSlasam1"}, 3, F::Metres);
}

void duplicates(F& f, P& p) {
    f.yesNo(p.duplicatesAmongAll, QStringLiteral("Kolla bland alla linjer"));
}

void overlaps(F& f, P& p) {
    f.number(p.overlapTolerance, upTo99999, QStringLiteral("Linje tolerans (mm)"), 2);
}

void outlines(F& f, P& p) {
    f.yesNo(p.outlines.clearFirst, QStringLiteral("Rensa linjerna först"));
    f.number(p.outlines.distance, upTo99999, QStringLiteral("Undvika överlappning Avst mm"), 2);
    if (f.forming())
        f.note(QStringLiteral("Till vilka linjekoder sätts via avancerad selektering."));
}

void affinity(F& f, P& p) {
    std::array<double, 6>& a = p.transformation.affinity.p;
    if (f.describing()) {
        if (!p.transformation.affine)
            return;
        const auto row = [&](int at) {
            return QStringLiteral("%1 + %2*VO + %3*SN")
                .arg(Numbers::formatFixed(a[at], 1), Numbers::formatFixed(a[at + 1], 3),
                     Numbers::formatFixed(a[at + 2], 3));
        };
        f.line(QStringLiteral("Affin"));
        f.line(row(0));
        f.line(row(3));
        return;
    }
    int kind = p.transformation.affine ? 1 : 0;
    f.word(kind, {{QStringLiteral("-"), QStringLiteral("-")}, {QStringLiteral("Affin"), QStringLiteral("Affin")}}, 0,
           QStringLiteral("Typ"));
    if (kind != 1) {
        f.refuse();
        return;
    }
    p.transformation.affine = true;
    static const QStringList names{QStringLiteral("A0, öst + m"), QStringLiteral("A1 * öst"),
                                   QStringLiteral("A2 * norr"),   QStringLiteral("B0, norr + m"),
                                   QStringLiteral("B1 * öst"),    QStringLiteral("B2 * norr")};
    for (std::size_t i = 0; i < a.size(); ++i)
        f.number(a[i], any, names[qsizetype(i)]);
}

void projection(F& f, P& p) {
    TProjektion& target = p.transformation.target;
    if (f.describing()) {
        f.line(QStringLiteral("Transformerar kartan till:"));
        f.line(QStringLiteral("Ellipsoid: ") + frProjektion::EllipsoidName(target));
        f.line(QStringLiteral("System: ") + frProjektion::SystemName(target));
        return;
    }
    p.transformation.affine = false;
    f.projection(target, QStringLiteral("Projektion"));
}

void otherMap(F& f, P& p) {
    auto& o = p.other;
    f.word(o.clear,
           {{QStringLiteral("JA"), QStringLiteral("Ja, hela basen")},
            {QStringLiteral("SELEKT"), QStringLiteral("Ja, bara de selekterade")},
            {QStringLiteral("NEJ"), QStringLiteral("Nej")}},
           -1, QStringLiteral("Rensa före inläsningen:"));
    if (f.describing()) {
        const auto orPoint = [](const QString& text) { return text.isEmpty() ? QStringLiteral(".") : text; };
        f.line(QStringLiteral("  ") + orPoint(o.folder) + u'\\' + orPoint(o.map) + u'\\' + o.sheet);
        QString clip = FrmUtbre::KapRektText(o.clip).section(u' ', 1);
        f.text(clip, QStringLiteral("Kapning:"));
        return;
    }
    QString source = o.map.isEmpty() ? QStringLiteral("-") : o.folder.isEmpty() ? o.map : o.folder + u'\\' + o.map;
    f.text(source, QStringLiteral("Karta (- den aktuella):"));
    const bool named = source != QLatin1String("-");
    o.map = named ? Paths::nameOf(source) : QString();
    o.folder = named ? Paths::folderOf(source).chopped(Paths::folderOf(source).isEmpty() ? 0 : 1) : QString();
    f.text(o.sheet, QStringLiteral("Delblad:"));
    if (f.forming()) { // the window that all runs have, in kilometres
        f.extent(o.clip, QStringLiteral("Kapning:"));
        return;
    }
    QString kind(QLatin1Char(o.clip.kind));
    f.text(kind, {});
    o.clip.kind = kind.isEmpty() ? 'B' : kind[0].toUpper().toLatin1();
    switch (o.clip.kind) {
    case 'E':
        f.text(o.clip.extract, {});
        if (o.clip.extract.isEmpty())
            f.refuse();
        break;
    case 'I':
        f.integer(o.clip.row, 1, MapState::rows, {});
        f.integer(o.clip.column, 1, MapState::columns, {});
        break;
    case 'K':
        f.number(o.clip.west, any, {});
        f.number(o.clip.east, any, {});
        f.number(o.clip.south, any, {});
        f.number(o.clip.north, any, {});
        break;
    default:
        break;
    }
}

constexpr int lastLine = Codes::of(ObjectType::Line) - 1, lastPoint = Codes::of(ObjectType::Point) - 1;

void parallel(F& f, P& p) {
    f.integer(p.parallel.from, 0, lastLine, QStringLiteral("Linje att parallellförskjuta"));
    f.integer(p.parallel.to, 0, lastLine, QStringLiteral("Nya linjens nr"));
    f.number(p.parallel.distance, {0.0001, 1e300}, QStringLiteral("Avstånd i mm"));
    f.yesNo(p.parallel.bothSides, QStringLiteral("Åt båda håll"));
    f.yesNo(p.parallel.deleteSource, QStringLiteral("Ta bort mitt linjen"));
}

void ticks(F& f, P& p) {
    f.integer(p.ticks.from, 0, lastLine, QStringLiteral("Linje att sätta tvärstreck på"));
    f.integer(p.ticks.to, 0, lastLine, QStringLiteral("Tvärstreckens linjen nr"));
    f.number(p.ticks.length, {0.0001, 1e300}, QStringLiteral("Avstånd i mm"));
    f.yesNo(p.ticks.last, QStringLiteral("Även sista koordinaten"));
    if (!f.describing())
        f.yesNo(p.ticks.fifth, {});
}

void move(F& f, P& p) {
    f.integer(p.move.code, 0, lastPoint, QStringLiteral("Punkt nummer att vrida"));
    f.number(p.move.east, any, QStringLiteral("Mm att flytta: - Väst + Öst"), 2);
    f.number(p.move.north, any, QStringLiteral("Mm att flytta: - Syd + Norr"), 2);
    f.number(p.move.turn, {-360, 360}, QStringLiteral("Grader att vrida medurs"), 1);
}

void alignment(F& f, P& p) {
    const auto place = [&](QChar& value, QChar more, const QString& caption) {
        f.letter(value, caption);
        if (f.forming() && value != more && (value < u'1' || value > u'9'))
            f.refuse(QStringLiteral("1 till 9 eller ") + more);
    };
    place(p.alignment.from, u'A', QStringLiteral("Ändra de med läget (A=Alla)"));
    place(p.alignment.to, u'D', QStringLiteral("Ändra till läget (D=Default)"));
}

void sameTexts(F& f, P& p) {
    f.word(p.sameTexts.among,
           {{QStringLiteral("Kart"), QStringLiteral("Karttexter")},
            {QStringLiteral("Reg"), QStringLiteral("Registertexter")},
            {QStringLiteral("RegKart"), QStringLiteral("Registertexter med kart")}},
           1, QStringLiteral("Kolla bland"));
    f.number(p.sameTexts.distance, positive, QStringLiteral("Avståndet mellan texterna i mm"), 0);
    f.integer(p.sameTexts.point, 0, lastPoint, QStringLiteral("Rapportera som punkt nr"));
    f.integer(p.sameTexts.emptyPoint, 0, lastPoint, QStringLiteral("Rapportera tomma texter som punkt nr"));
}

void exchange(F& f, P& p) {
    const auto side = [&](P::Side& side, const QString& caption, const QString& text) {
        f.word(side.type,
               {{QStringLiteral("Pkt"), QStringLiteral("Punkter")},
                {QStringLiteral("Txt"), QStringLiteral("Texter")},
                {QStringLiteral("Sym"), QStringLiteral("Symboler")}},
               -1, caption);
        constexpr ObjectType types[]{ObjectType::Point, ObjectType::Text, ObjectType::Symbol};
        f.integer(side.code, F::Range{0, 9999, 0, double(Codes::of(types[side.type]) - 1)}, QStringLiteral("Nummer"));
        f.follows(side.type != 0); // points have none
        if (!f.describing() || side.type != 0)
            f.text(side.text, text);
        f.follows(true);
    };
    side(p.exchange.from, QStringLiteral("Flytta"), QStringLiteral("Bara de med texten/symbolen"));
    side(p.exchange.to, QStringLiteral("Till"), QStringLiteral("Ny text/symbol"));
    if (f.forming() && p.exchange.from.type == p.exchange.to.type && p.exchange.from.code == p.exchange.to.code)
        f.refuse(QStringLiteral("Samma slag och nummer på båda sidor"));
}

void snap(F& f, P& p) {
    f.integer(p.snap.line, 0, lastLine, QStringLiteral("Linje att snappa mot"));
    f.integer(p.snap.point, 0, lastPoint, QStringLiteral("Punkt att snapppa"));
    f.number(p.snap.positive, {0, 999999}, QStringLiteral("Max positiv flytt i mm"), 2);
    f.number(p.snap.negative, {0, 999999}, QStringLiteral("Max negativ flytt i mm"), 2);
    f.yesNo(p.snap.alongTurn, QStringLiteral("Bara flytta längs vridningen"));
    f.yesNo(p.snap.turnAsLine, QStringLiteral("Vridningen som linjen"));
    f.yesNo(p.snap.straight, QStringLiteral("Även \"raka\" punkter"));
    f.yesNo(p.snap.rightAngles, QStringLiteral("Justera vinkelrätheten"));
}

void attributes(F& f, P& p) {
    f.yesNo(p.attributes.onlyWithout, {QStringLiteral("Bara de utan attribut"), "CheckBoxBaraUtanAttribut"});
    f.text(p.attributes.selection, {QStringLiteral("Selektering"), "EditSelekt"});
    if (!RivUrval::NamesCodes(p.attributes.selection)) // would be every code
        f.refuse();
    f.rest(p.attributes.values, {QStringLiteral("Attribut"), "EditSetAttribut"});
    if (f.forming()) {
        f.note(QStringLiteral("Komma seperad sträng. Tomt=oförändrad.  \"\"=blankt"));
        if (p.attributes.values.isEmpty())
            f.refuse(QStringLiteral("Ska fyllas i"));
    }
}

} // namespace

const std::vector<CheckFunction>& KontHant::Functions() {
    using namespace CheckFunctions;
    // clang-format off
    static const std::vector<CheckFunction> table{
        {.name = u"KOLLAOBJEKT", .description = u"Kollar vilka och hur många objekt som finns", .changesMap = false, .fields = count, .defaults = u"Nej", .run = countObjects, .total = u"objekt fanns totalt."},
        {.name = u"TABORTOBJEKT", .description = u"Tar bort icke selekterade objekt", .fields = limits, .gap = 0, .defaults = u"0 ; 0", .run = removeUnselected, .total = u"objekt togs bort totalt."},
        {.name = u"BYTAOBJEKT", .description = u"Byter/Slår samman/Tar bort objekt", .codesFromFile = true, .fields = recoding, .gap = 0, .defaults = u"0 ; 0", .run = recode},
        {.name = u"DELA", .description = u"Delning och anslutning av linjer", .fields = split, .gap = 2, .defaults = u"2.000 ; 1.000 ; Nej", .run = splitLines, .total = u"ändpunkter är flyttade totalt."},
        {.name = u"DING_NOD", .description = u"Kontroll av dinglande noder", .changesMap = false, .fields = dangling, .defaults = u"-1", .run = findLooseEnds, .total = u"dinglande noder är funna totalt."},
        {.name = u"RENSA_STUMPAR", .description = u"Tar bort korta linjestumpar där ena ändan är fri", .fields = stubs, .gap = 2, .defaults = u"3.0", .run = trimStubs, .total = u"linje stumpar är borttagna totalt."},
        {.name = u"FILTRERA", .description = u"Filtrera bort onödiga koordinater", .fields = filter, .defaults = u"Ubes ; 0.500 ; Ja ; 3.000 ; Nej", .run = filterLines, .total = u"%2 koordinater före och efter körningen."},
        {.name = u"PUNKTTILLYTA", .description = u"Skapar ytor utifrån delbladets punktsymboler ", .fields = areaFromPoint, .gap = 2, .defaults = u"Nej ; Nej ; Ja ; Nej ; 1 ; Spagetti ; 0.100 ; Nej", .run = areasFromPoints, .total = u"Punkter fanns. Varav %2 st ej gick att omvandla till ytor."},
        {.name = u"MASKAUTOAR", .description = u"Maskar ut öar om en yta har andra ytor inom sig", .run = areasToHoles, .total = u"st öar skapades. %2 st ej gick att skapa öar."},
        {.name = u"SLASAMLINJER", .description = u"Slår samman / kopplar ihop linjer", .fields = join, .gap = 2, .defaults = u"Nej ; 1.000", .run = joinLines, .total = u"sammanslagningar utfördes"},
        {.name = u"SLASAMYTOR", .description = u"Slår samman ytor", .run = mergeAreas, .total = u"sammanslagningar utfördes"},
        {.name = u"RENSADUBBLETTER", .description = u"Tar bort objekt som helt ligger ovan på andra objekt", .fields = duplicates, .defaults = u"Nej", .run = removeDuplicates, .total = u"dubbletter togs bort"},
        {.name = u"RENSA_OVERLAPP", .description = u"Tar bort objekt som delvis ligger ovan på andra objekt", .fields = overlaps, .defaults = u"0", .run = cutOverlaps, .total = u"linje togs bort eller ändrades"},
        {.name = u"RAKNAOMLINJESLUTEN", .description = u"Ser till att streck/symb linjer slutar rätt", .run = fitLineEnds},
        {.name = u"TABORT_UPPEHALL", .description = u"Tar bort uppehållen på linjer", .run = removeGaps, .total = u"uppehåll togs bort"},
        {.name = u"YTA_TILL_LINJE", .description = u"Omvandlar ytor till linjer", .codesFromFile = true, .fields = outlines, .defaults = u"Nej ; 0", .run = areasToLines, .total = u"linjer skapades"},
        {.name = u"TRANSFORMERA", .description = u"Transformerar alla kartans koordinater", .fields = affinity, .defaults = u"Affin ; 0.0 ; 1.000 ; 0.000 ; 0.0 ; 0.000 ; 1.000", .runMap = transformMap},
        {.name = u"PROJEKTION", .description = u"Transformerar till annan projektion", .fields = projection, .defaults = nullptr, .runMap = transformMap},
        {.name = u"LASIN", .description = u"Läser in karta från annan karta / delblad", .fields = otherMap, .defaults = u"JA ; - ; 0101 ; B", .run = readOtherMap},
        {.name = u"PARALINJER", .description = u"Parallellförskjuter linjer / Skapa dubbellinjer", .fields = parallel, .defaults = u"0 ; 0 ; 1.0 ; JA ; JA", .run = parallelLines, .total = u"linjer skapades"},
        {.name = u"TVARSTRECK", .description = u"Skapar tvärstreck i varje koordinat på en linje.", .fields = ticks, .defaults = u"0 ; 0 ; 1.0 ; JA ; NEJ", .run = crossStrokes, .total = u"linjer skapades"},
        {.name = u"FLYTT_VRID_PKT", .description = u"Flyttar och/eller vrider punktsymboler.", .fields = move, .defaults = u"0 ; 0.0 ; 0.0 ; 0.0", .run = movePoints, .total = u"punkter flyttades och/eller vreds"},
        {.name = u"ANDRA_TEXTLAGE", .description = u"Ändrar texters/symbolers insättningspunkter.", .fields = alignment, .defaults = u"1 ; D", .run = alignTexts, .total = u"text/symbol lägen ändrades"},
        {.name = u"TEXT_DUBBLETTER", .description = u"Rapporterar om samma text ligger nära varandra.", .fields = sameTexts, .defaults = u"Kart ; 30 ; 0 ; 1", .run = markSameTexts, .total = u"rapport punkter lagrade, varav %2 pga tom textsträng."},
        {.name = u"BYTA_PUNKT_TEXT", .description = u"Bytar ut punkter till texter/symboler och tvärt om.", .fields = exchange, .defaults = u"Pkt ; 0 ;  ; Txt ; 0 ;", .run = exchangePointsTexts, .total = u"utbytade"},
        {.name = u"SNAPPA_PUNKTER", .description = u"Snappa om punkter mot linjer.", .fields = snap, .defaults = u"1 ; 1 ; 1 ; 1 ; J ; N ; N ; N", .run = snapPoints, .total = u"om snappade. %2 ej om snappade finns i åtgärdsfilen"},
        {.name = u"SET_ATTRIBUT", .description = u"Tilldelar attribut för kartobjekt.", .fields = attributes, .gap = 2, .defaults = u"JA ; P0 ; 1", .run = setAttributes, .total = u"attribut blev tilldelade"},
    };
    // clang-format on
    return table;
}

const CheckFunction* KontHant::FindFunction(const QString& name) {
    const auto& table = Functions();
    const auto found = std::find_if(table.begin(), table.end(), [&](const CheckFunction& f) { return f.is(name); });
    return found == table.end() ? nullptr : &*found;
}

bool KontKomm::ParseParameters(const CheckFunction& function, const QString& text, CheckParameters& para) {
    FieldReader reader(text);
    if (reader.ok())
        function.fields(reader, para);
    return reader.ok();
}

QString KontKomm::FunctionParameters(const CheckFunction& function, CheckParameters para) {
    FieldWriter writer;
    function.fields(writer, para);
    return writer.text();
}

QString KontKomm::DefaultParameters(const QString& name) {
    const CheckFunction* function = KontHant::FindFunction(name);
    if (!function)
        return {};
    return function->defaults ? QString::fromUtf16(function->defaults)
                              : frProjektion::ProjectionText(RivData::map().projection);
}

QStringList KontKomm::DescribeParameters(const CheckFunction& function, CheckParameters para) {
    FieldLines lines(function.gap);
    function.fields(lines, para);
    return lines.lines();
}
