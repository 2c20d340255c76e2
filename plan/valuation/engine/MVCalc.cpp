#include "plan/valuation/engine/MVCalc.h"

#include "common/CodeLists.h"
#include "common/Provenance.h"
#include "common/StandAreas.h"
#include "common/StandNumberText.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "plan/data/DebugMode.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/valuation/data/ResultStore.h"
#include "plan/valuation/engine/MVCut.h"
#include "plan/valuation/engine/MVLuse.h"
#include "plan/valuation/engine/MVPlan.h"
#include "plan/valuation/engine/MVTType.h"
#include "plan/valuation/engine/Pricing.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <QElapsedTimer>
#include <numbers>

namespace {

constexpr int oldestAge = 499;
constexpr int shelterwoodClass = 3;

bool isRegeneration(int measureClass) {
    return measureClass >= 6 && measureClass <= 10;
}
bool isNewGeneration(int measureClass) {
    return measureClass == 7 || measureClass == 8;
}
bool isCleaning(int measureClass) {
    return measureClass == 12 || measureClass == 13;
}

QString standLabel(const Avd& stand) {
    return StandKey::of(stand).text().mid(StandKey::offsets[StandKey::SKIFTE],
                                          StandKey::offsets[StandKey::TRAKT] - StandKey::offsets[StandKey::SKIFTE]);
}

std::map<int, MVPlan::MeasureKind> measureKinds(TDataModule1& plan) {
    std::map<int, MVPlan::MeasureKind> kinds;
    if (!plan.TableCUT.isOpen())
        return kinds;
    const FieldDefinition* code = plan.TableCUT.definition().find(plan.KdosystemCutFieldname());
    std::map<int, int> own; // by ATGKOD, which names the parts
    for (RegisterWalk walk(plan.TableCUT); walk.next();)
        own.try_emplace(walk.row<Kvcut>().ATGKOD, int(code->integer(walk.record())));
    for (RegisterWalk walk(plan.TableCUT); walk.next();) {
        const Kvcut& row = walk.row<Kvcut>();
        MVPlan::MeasureKind kind{row.ATGKLASS, {}};
        for (size_t i = 0; i < kind.parts.size(); ++i)
            if (const auto part = own.find(row.ATGKOMB[i]); part != own.end())
                kind.parts[i] = part->second;
        kinds.try_emplace(int(code->integer(walk.record())), kind);
    }
    return kinds;
}

MVSupp::Lists listsOf(TDataModule1& plan) {
    MVSupp::Lists lists;
    lists.speciesGroups = TradslagSummaLista(plan);
    for (const Choice& choice : TradslagLista(plan))
        lists.speciesNames.push_back(choice.text);
    for (const Choice& choice : BonitetLista(plan))
        lists.yearsToBreastHeight.insert(choice.text, choice.code.toInt());
    return lists;
}

// A setting that is no number changes nothing.
double basalAreaFactor() {
    return Numbers::parseOr(
        Settings::text(Settings::root + QStringLiteral("\\Mirvas\\vaxtmod"), QStringLiteral("Grundytejustering")), 1);
}

} // namespace

// What all stands of a run have in common, and what they add to.
struct ValuationRun::Shared {
    Shared(ValuationRun& run)
        : basis(run.plan_.basis()), lists(listsOf(run.plan_)), kinds(measureKinds(run.plan_)),
          species(lists.speciesNames, KodTextFranObjekt(0, LanduseLista(run.plan_))),
          prices(run.settings_, run.exchange_, basis, AtgardKostnadLista(run.plan_), assortments, resources) {
        for (int year = 0; year < runYears; ++year)
            growthOfMoney[size_t(year)] = std::pow(1 + run.settings_.interest / 100, year);
    }

    const CalculationBasis basis;
    const MVSupp::Lists lists;
    const std::map<int, MVPlan::MeasureKind> kinds;
    const double factor = basalAreaFactor();
    MVTType::Store species;
    MVSort::Store assortments;
    MVResurs::Store resources;
    MVCut::Store measures;
    Pricing::PriceList prices;
    std::array<double, runYears> growthOfMoney{}; // what a krona has become after so many years
    ResultRows rows;
    std::vector<ResultStore::Value> values;

    // A stand that fails takes back what it has added.
    void keep() { species.keep(), assortments.keep(), resources.keep(), measures.keep(); }
    void forget() { species.forget(), assortments.forget(), resources.forget(), measures.forget(); }
};

// ---- one stand -----------------------------------------------------------------------------------------------------

class ValuationRun::Stand {
public:
    Stand(ValuationRun& run, Shared& shared, LongRun& progress, const Avd& stand)
        : run_(run), shared_(shared), progress_(progress), settings_(run.settings_) {
        trees_.stand = stand;
    }

    // False: it has no forest, or cannot be valued; then its errors say why.
    bool CalculateBestand() {
        if (!Init())
            return false;
        PMMDef::Berakna(trees_.records, trees_.ground);
        for (int period = 0; !felled() && !progress_.cancelled(); ++period) {
            if (age_ > oldestAge) {
                run_.MVFel(trees_.stand, QStringLiteral("Slutavverkning sker inte! Avbryter!"));
                break;
            }
            if (period == plannedPeriods && followsPlan_)
                followTemplate();
            BeraknaPeriod();
        }
        return true;
    }

private:
    static constexpr int plannedPeriods = 2; // that the stand's own measures drive

    bool Init();
    void followTemplate();
    void BeraknaPeriod();
    bool UtforAtgarder(PMMDef::Records& records, int age);
    struct Turn {                // of a measure among those of a year
        bool first = true;       // the trees that stand are counted with it
        bool chargesYear = true; // and so are the year's general costs
    };
    void carryOut(const PlannedMeasure& measure, Turn turn);
    qint64 changeTrees(const PlannedMeasure& measure, int species);
    void plantSpecies(const PlannedMeasure& measure);
    bool Skarmstallning();
    void SparaAr(const PMMDef::Records& records, int age);
    void add(MVTType::Record record, int species, int year);

    bool felled() const { return fellings_ >= fellingLimit_ + extraFelling_; }
    int generationAge(int age) const { return age - generationStart_; }
    int year(int age) const { return age - startingAge_; }
    qint64 standing(const TPmmTradslag& species) const {
        const double volume = trees_.productiveArea * species.volym;
        if (!std::isfinite(volume + species.stamantal + species.grundyta))
            throw std::runtime_error("Beståndets tillväxt kan inte räknas ut.");
        return std::llrint(volume);
    }
    bool chargeYear(int year) { // the yearly costs come once a year, also where a time is gone through twice
        if (year <= chargedThrough_)
            return false;
        chargedThrough_ = year;
        return true;
    }

    ValuationRun& run_;
    Shared& shared_;
    LongRun& progress_;
    const ValuationSettings& settings_;
    MVSupp::Trees trees_;
    std::vector<PlannedMeasure> own_; // the stand's measures, while it follows its plan
    MeasureCursor measures_, template_;
    bool followsPlan_ = false;
    int startingAge_ = 0, age_ = 0;
    int generationStart_ = 0;  // age of the stand at which its present trees began
    int templateOffset_ = 0;   // bare land begins with the template's first measure
    int lastTemplateAge_ = -1; // of the last row carried out
    int fellings_ = 0, fellingLimit_ = 2;
    int chargedThrough_ = -1;
    // A shelterwood's trees go later than the new ones come: from its final felling the stand is taken back to the cut.
    int shelterwoodAge_ = 0, finalFellingAge_ = 0;
    bool shelterwoodPending_ = false, extraFelling_ = false;
};

bool ValuationRun::Stand::Init() {
    const Avd& stand = trees_.stand;
    if (stand.LANDUSEGRUPP != 0)
        return false;
    const QString h100 = stand.H100.text().trimmed();
    const QString site = MVSupp::isSiteIndex(h100) ? run_.measures_.find(h100) : QString();
    if (site.isEmpty()) {
        run_.MVFel(stand, QStringLiteral("Beståndets bonitet finns inte med i skötselmallen!"));
        return false;
    }
    for (const double figure : {double(stand.AREAL), double(stand.VOLTOT), double(stand.GYTA), double(stand.FORMTAL),
                                double(stand.BONITET), double(stand.BEREKGYTA)})
        if (!std::isfinite(figure))
            throw std::runtime_error("Beståndet har uppgifter som inte är tal.");
    PMMDef::Nollstall(trees_.records, trees_.ground);
    trees_.productiveArea = StandAreas::productive(stand);
    trees_.ground.h100 = h100;
    trees_.ground.idealYield = stand.BONITET;
    trees_.ground.yearsToBreastHeight = MVSupp::TabellBrosthojd(h100);
    trees_.yearsToBreastHeight = shared_.lists.yearsToBreastHeight.value(h100);
    if (trees_.yearsToBreastHeight == 0)
        trees_.yearsToBreastHeight = trees_.ground.yearsToBreastHeight;
    MVSupp::FyllYta(trees_, shared_.basis.property, settings_);
    MVSupp::FyllTradslagen(trees_, shared_.basis.property, shared_.lists);
    if (const QStringList names = MVSupp::notSimulated(trees_, shared_.lists); !names.isEmpty()) {
        run_.MVFel(stand, QStringLiteral("%1 kan inte simuleras och har inget värde.").arg(names.join(u", ")));
        if (!trees_.hasSpecies())
            return false;
    }

    constexpr double worthMeasuring = 20; // m3sk/ha that such a stand usually has
    if (stand.VOLTOT <= 0 && stand.GYTA > 0 && stand.BEREKVOLHA >= worthMeasuring)
        run_.MVFel(stand, QStringLiteral("Beståndet har grundyta men ingen volym, och är värderat efter grundytan. Är "
                                         "det avverkat ska det vara kalmark."));
    const int layer = StandKey::of(stand).layer();
    fellingLimit_ = layer == 1 || layer == 2 ? 1 : 2;
    startingAge_ = age_ = stand.ALDER;
    template_ = MeasureCursor(run_.measures_.rows(site));
    measures_ = template_;
    if (settings_.planProposal) {
        QStringList unresolved;
        own_ = MVPlan::Bygg(stand, h100, site,
                            {.measures = run_.measures_,
                             .kinds = shared_.kinds,
                             .classNames = CodeLists::CuttingClasses(),
                             .overdueMeasures = settings_.overdueMeasures,
                             .priorityIsYear = shared_.basis.property.PRIORITET,
                             .ownIncomes = settings_.income != ValuationSettings::Income::FixedPrice,
                             .ownCosts = settings_.cost != ValuationSettings::Cost::FixedPrice},
                            unresolved);
        for (const QString& text : unresolved)
            run_.MVFel(stand, text);
        measures_ = MeasureCursor(own_);
        followsPlan_ = true;
    }
    if (startingAge_ == 0) {
        constexpr int latestStart = 100;
        if (template_.firstAge(latestStart) < 0) {
            run_.MVFel(stand, QStringLiteral("Finns ingen plantering/sådd i skötselmallen för ") + h100);
            return false;
        }
        templateOffset_ = std::max(measures_.firstAge(latestStart), 0);
    }
    MVSupp::JusteraGrundyta(trees_, shared_.factor, [this] { return progress_.cancelled(); });
    shared_.species.begin(stand, trees_.productiveArea);
    return true;
}

// The plan's ten years are over. Land that it has left bare is planted as the template says.
void ValuationRun::Stand::followTemplate() {
    followsPlan_ = false;
    measures_ = template_;
    lastTemplateAge_ = -1;
    const bool bare =
        std::ranges::all_of(trees_.records, [](const TPmmTradslag& species) { return species.stamantal <= 0; });
    if (bare) {
        generationStart_ = age_;
        templateOffset_ = std::max(template_.firstAge(oldestAge), 0);
    }
}

namespace {

// What every year of a period adds to a species, from its state now and five years on.
using Increments = std::array<std::array<double, 13>, VAXTMOD_SPECIES>;
constexpr std::array<double TPmmTradslag::*, 13> growing{
    &TPmmTradslag::grundyta,     &TPmmTradslag::stamantal,    &TPmmTradslag::dg,    &TPmmTradslag::abrh,
    &TPmmTradslag::totgrundyta,  &TPmmTradslag::totstamantal, &TPmmTradslag::volym, &TPmmTradslag::grundytaUt,
    &TPmmTradslag::dodlangsamt,  &TPmmTradslag::dodsnabbt,    &TPmmTradslag::HDom,  &TPmmTradslag::volymtillv,
    &TPmmTradslag::grundytetillv};
constexpr size_t ownRates = 11; // from here on: the year's own growth, not a sum of growth

Increments incrementsOf(const PMMDef::Records& now, const PMMDef::Records& later) {
    Increments result;
    for (size_t i = 0; i < now.size(); ++i)
        for (size_t k = 0; k < growing.size(); ++k)
            result[i][k] = (later[i].*growing[k] - now[i].*growing[k]) / 5;
    return result;
}

PMMDef::Records aYearOn(PMMDef::Records records, const Increments& increments) {
    for (size_t i = 0; i < records.size(); ++i) {
        for (size_t k = 0; k < growing.size(); ++k)
            records[i].*growing[k] = increments[i][k] + (k < ownRates ? records[i].*growing[k] : 0);
        if (std::exchange(records[i].nygallrad, 0))
            records[i].ghist = 1;
    }
    return records;
}

} // namespace

void ValuationRun::Stand::BeraknaPeriod() {
    const int from = age_;
    PMMDef::Records now = trees_.records;
    Increments increments{};
    for (int i = 0; i < 5; ++i) {
        if (i > 0)
            now = aYearOn(now, increments);
        if (!UtforAtgarder(now, from + i)) {
            SparaAr(now, from + i);
        } else if (Skarmstallning() || felled()) {
            return;
        }
        PMMDef::Berakna(now, trees_.ground);
        PMMDef::Records later = now;
        PMMDef::Vaxa(later, trees_.ground);
        increments = incrementsOf(now, later);
        if (progress_.cancelled())
            break;
    }
    trees_.records = aYearOn(now, increments);
    age_ = from + 5;
}

bool ValuationRun::Stand::UtforAtgarder(PMMDef::Records& records, int age) {
    if (generationAge(age) < 0) {
        run_.MVFel(trees_.stand, QStringLiteral("FEL!!! För ungt bestånd (%1 år, modellen kräver minst %2 år)")
                                     .arg(generationAge(age))
                                     .arg(0));
        return false;
    }
    if (measures_.isEmpty())
        return false;
    const int wanted = generationAge(age) + templateOffset_;
    if (!measures_.goToAge(wanted)) {
        // A last measure whose time has passed is made up for, once.
        const int found = measures_.row().age;
        if (found > wanted || found == lastTemplateAge_ || measures_.next())
            return false;
    }
    lastTemplateAge_ = measures_.row().age;
    trees_.records = records;
    age_ = age;
    bool finalFelling = false;
    Turn turn{.first = true, .chargesYear = chargeYear(year(age))};
    do {
        const PlannedMeasure& measure = measures_.row();
        carryOut(measure, turn);
        turn = {.first = false, .chargesYear = false};
        finalFelling |= measure.withdrawal >= 1;
        if (finalFelling) {
            trees_.bareLand();
        } else if (measure.measureClass == shelterwoodClass && !followsPlan_ && !shelterwoodPending_) {
            shelterwoodAge_ = age;
            shelterwoodPending_ = extraFelling_ = true;
        }
    } while (measures_.next() && measures_.row().age == wanted && !progress_.cancelled());
    if (finalFelling) {
        generationStart_ = age;
        templateOffset_ = 0;
        ++fellings_;
        if (shelterwoodPending_)
            finalFellingAge_ = age;
    }
    records = trees_.records;
    return true;
}

void ValuationRun::Stand::carryOut(const PlannedMeasure& measure, Turn turn) {
    if (isRegeneration(measure.measureClass) && !trees_.hasSpecies())
        plantSpecies(measure);
    const bool felling = isFellingClass(measure.measureClass);
    const int now = year(age_);
    if (shared_.prices.log)
        run_.MVLogg(
            QStringLiteral("DEBUG: Åtgärd(%1), ålder: %2; Uttag: %3%, Kostnad: %4, Intäkt: %5 Produktiv areal: %6")
                .arg(measure.code)
                .arg(generationAge(age_))
                .arg(measure.withdrawal * 100, 8, 'f', 1)
                .arg(measure.cost)
                .arg(measure.revenue)
                .arg(trees_.productiveArea, 0, 'f', 1));
    for (int species = 0; species < VAXTMOD_SPECIES; ++species) {
        const double area = trees_.areas[size_t(species)];
        if (trees_.shares[size_t(species)] <= 0)
            continue;
        const qint64 withdrawal = changeTrees(measure, species);
        const Pricing::Outcome outcome = shared_.prices.price(measure,
                                                              {.species = species,
                                                               .year = now,
                                                               .age = generationAge(age_),
                                                               .withdrawal = withdrawal,
                                                               .firstOfMeasure = species == trees_.firstSpecies()},
                                                              trees_);
        const TPmmTradslag& trees = trees_.records[size_t(species)];
        MVTType::Record record;
        record.area = area;
        record.withdrawal = withdrawal;
        record.volume = turn.first ? standing(trees) : -withdrawal;
        record.income = outcome.income;
        (felling ? record.felling : record.silviculture) = outcome.cost;
        record.general = toAmount(settings_.costPerM3sk * double(withdrawal) +
                                  (turn.chargesYear ? settings_.costPerHectare * area : 0.0));
        record.stems = std::nearbyint(trees.stamantal);
        record.basalArea = trees.grundyta;
        add(record, species, now);
        shared_.measures.LaggTill(
            now, measure.measureClass,
            {true, withdrawal, record.income, record.general, record.silviculture, record.felling, area});
    }
}

// What a measure does to the trees of a species. Returns the m3sk that it takes out of the stand.
qint64 ValuationRun::Stand::changeTrees(const PlannedMeasure& measure, int species) {
    TPmmTradslag& trees = trees_.records[size_t(species)];
    const double stems = trees_.shares[size_t(species)] * measure.stems;
    if (measure.stems > 0) {
        if (isCleaning(measure.measureClass)) {
            if (const double left = std::nearbyint(stems); left > 0 && left < trees.stamantal)
                trees.stamantal = left;
            trees.grundyta = trees.dg > 0 ? trees.dg / 2 * trees.dg / 2 * std::numbers::pi * trees.stamantal : 0;
            trees.nygallrad = 1;
        } else if (isNewGeneration(measure.measureClass)) {
            trees.abrh = trees_.breastHeightAge(generationAge(age_));
            trees.grundyta = trees.volym = trees.dg = 0;
            trees.stamantal = stems;
        } else {
            trees.stamantal = std::max(trees.stamantal, 0.0) + stems;
        }
        return 0;
    }
    if (measure.withdrawal <= 0)
        return 0;
    const double taken = std::nearbyint(measure.withdrawal * trees.volym), left = 1 - 0.95 * measure.withdrawal;
    trees.volym -= taken;
    for (double TPmmTradslag::*figure :
         {&TPmmTradslag::grundyta, &TPmmTradslag::stamantal, &TPmmTradslag::totgrundyta, &TPmmTradslag::totstamantal})
        trees.*figure *= left;
    trees_.records[0].nygallrad = 1; // where the model looks for it
    return std::llrint(trees_.productiveArea * taken);
}

// Land without trees gets those of the template, or the first species in the register that suits the site.
void ValuationRun::Stand::plantSpecies(const PlannedMeasure& measure) {
    Avd& stand = trees_.stand;
    const QChar letter = trees_.ground.h100[0];
    int code = measure.species, position = 0;
    if (code < 1) {
        const int group = MVSupp::groupOfLetter(letter);
        position = MVSupp::PositionForBokstav(stand, letter, shared_.lists);
        code = stand.TSLKOD[position - 1];
        if (shared_.lists.groupOf(code) != group) {
            const auto suits = std::ranges::find(shared_.lists.speciesGroups, group);
            code = suits == shared_.lists.speciesGroups.end() ? 0 : int(suits - shared_.lists.speciesGroups.begin());
        }
    } else {
        position = MVSupp::PositionForKod(stand, code, shared_.lists);
        for (int row = 0; row < 6 && position == 0; ++row)
            if (stand.TSLKOD[row] == 0)
                position = row + 1;
        if (position == 0) {
            position = 6;
            run_.MVFel(stand, QStringLiteral("Hittade ingen plats för %1! Har använt plats 6!!")
                                  .arg(shared_.lists.speciesNames.at(size_t(code))));
        }
    }
    stand.TSLKOD[position - 1] = qint16(code);
    stand.TSL[position - 1] = 100;
    MVSupp::findSpecies(trees_, shared_.lists);
    if (!trees_.hasSpecies())
        throw std::runtime_error(QStringLiteral("%1 kan inte simuleras.")
                                     .arg(MVSupp::notSimulated(trees_, shared_.lists).join(u", "))
                                     .toStdString());
    shared_.species.plant(code, trees_.productiveArea);
}

bool ValuationRun::Stand::Skarmstallning() {
    if (!shelterwoodPending_ || shelterwoodAge_ >= finalFellingAge_)
        return false;
    generationStart_ = age_ = shelterwoodAge_;
    trees_.bareLand();
    if (PMMDef::isLogging())
        PMMDef::Logga(QStringLiteral("Justera för skärmställning"));
    shelterwoodPending_ = false;
    shelterwoodAge_ = finalFellingAge_ = 0;
    return true;
}

void ValuationRun::Stand::SparaAr(const PMMDef::Records& records, int age) {
    const int now = year(age);
    const bool charges = chargeYear(now);
    for (int species = 0; species < VAXTMOD_SPECIES; ++species) {
        const double area = trees_.areas[size_t(species)];
        if (area <= 0)
            continue;
        const TPmmTradslag& trees = records[size_t(species)];
        MVTType::Record record;
        record.area = area;
        record.volume = standing(trees);
        record.general = charges ? toAmount(settings_.costPerHectare * area) : 0;
        record.stems = std::nearbyint(trees.stamantal);
        record.basalArea = trees.grundyta;
        add(record, species, now);
    }
}

void ValuationRun::Stand::add(MVTType::Record record, int species, int year) {
    const auto today = [divisor = shared_.growthOfMoney[size_t(std::clamp(year, 0, runYears - 1))]](qint64 amount) {
        return amount ? std::llrint(double(amount) / divisor) : 0;
    };
    record.incomeNow = today(record.income), record.generalNow = today(record.general);
    record.silvicultureNow = today(record.silviculture), record.fellingNow = today(record.felling);
    shared_.species.LaggTill(record, year, trees_.stand, trees_.parts(species));
}

// ---- the run -------------------------------------------------------------------------------------------------------

ValuationRun::ValuationRun(TDataModule1& plan, const ValuationSettings& settings, const ManagementTemplate& measures,
                           const ExchangeTemplate& exchange, ValuationNames names)
    : plan_(plan), settings_(settings), measures_(measures), exchange_(exchange), names_(std::move(names)) {}

ValuationRun::~ValuationRun() = default;

void ValuationRun::MVFel(const Avd& stand, const QString& text) {
    const StandKey key = StandKey::of(stand);
    const int avtTyp = plan_.TableFAST.isEmpty() ? 0 : int(plan_.TableFAST.row<Fast>().AVTTYP);
    errors_ << key.part(StandKey::SKIFTE) + u'/' + AvdNrMedSkikt(key, avtTyp) + QStringLiteral(": ") + text;
    status_ << text;
    findings_.push_back(resultRow(2, 0, int(findings_.size()) + 1, 0, standLabel(stand)));
    findings_.back().RESESERV.set(text);
}

// Lines that begin a stand always, the others when asked for.
void ValuationRun::MVLogg(const QString& text) {
    if (debugMode() && (detailedStatus || text.contains(u'\r')))
        status_ << text;
}

bool ValuationRun::run(LongRun& run) {
    errors_.clear(), status_.clear(), findings_.clear();
    PMMDef::beginRun();
    QElapsedTimer timer;
    timer.start();
    const RunScope scope(plan_);
    ResultStore store(plan_); // says at once when nothing can be stored
    Shared shared(*this);
    if (debugMode() && detailedStatus)
        shared.prices.log = [this](const QString& text) { MVLogg(text); };
    const QByteArray state = // also of stands that nobody values
        stateOfPlan(RegisterWalk(plan_.TableAVD), shared.basis.property);
    const int valued = valueStands(run, shared);
    for (const auto& [species, volume] : shared.assortments.unpriced())
        errors_ << QStringLiteral("%1: %2 m3sk avverkas utan pris. Trädslaget saknar andelar eller priser.")
                       .arg(shared.lists.speciesNames.at(size_t(species)),
                            Numbers::formatMask(QStringLiteral(",0"), volume));
    const Origin origin =
        originOf(plan_.project().year, valued, allStands(plan_.AvdAntal(), plan_.TableFAST.row<Fast>()), state);
    if (debugMode())
        MVLogg(QStringLiteral("\rBeräkningen tog %1 s").arg(double(timer.elapsed()) / 1000, 0, 'f', 1));
    const bool complete = !run.cancelled();
    ResultRows& rows = shared.rows; // those of the stands are there
    MVLuse::ReportLanduse(plan_, rows);
    MVLuse::ReportAsset(plan_, rows);
    shared.species.reportProperty(rows);
    shared.species.ReportTraslag(settings_, rows);
    shared.assortments.Rapport(settings_, plan_, rows);
    shared.measures.ReportCutting(settings_, CodeLists::CuttingClasses(), shared.basis.property.YEAR, rows);
    shared.resources.Rapport(settings_, plan_, rows);
    rows.insert(rows.end(), findings_.begin(), findings_.end());
    store.write(
        rows, [&](Mvparams& row) { setParameters(row, origin); }, shared.values);
    return complete;
}

// Without the property's comment, which is the user's own.
void ValuationRun::setParameters(Mvparams& row, const Origin& origin) const {
    const ValuationSettings& s = settings_;
    row.URSPRUNG = origin;
    row.FORFALLNA = s.planProposal && s.overdueMeasures;
    row.PRISLISTA.set(s.priceList);
    row.GALLRINGSMALL = s.thinningTemplate, row.SLUTAVVERKNINGSTIDP = s.finalFellingComputed;
    row.PLANFORSLAG = s.planProposal;
    row.UTBYTESMALL = s.income == ValuationSettings::Income::Exchange;
    row.KALKYLRANTA = float(s.interest);
    row.TIDSOMFATTNING = qint16(s.span);
    row.TIDSSTEG0 = quint8(s.youngStep), row.TIDSSTEG10 = quint8(s.laterStep);
    row.BORTSATTNINGSKALKYL = quint8(s.cost), row.SORTIMENTSKALKYL = quint8(s.income);
    row.ALLMKOSTHA = float(s.costPerHectare), row.ALLMKOSTM3SK = float(s.costPerM3sk);
    row.TORRMARK = s.dry, row.VATMARK = s.wet;
    row.ORTERELLERGRAS = s.grass, row.BLABARELLERLINGON = s.cowberry;
    row.OMRADE = quint8(s.region), row.KLIMATZON = quint8(s.climateZone);
    row.PATH_SKOTSELMALL.set(names_.managementTemplate);
    row.PATH_UTBYTESMALL.set(names_.exchangeTemplate);
    row.PATH_INSTALLNINGAR.set(names_.protocol);
}

void ValuationRun::describe(const Avd& stand, int number) {
    if (!debugMode() && !PMMDef::isLogging())
        return;
    const QString text = QStringLiteral("Bestånd %1.%2 (%3%4), H100: %5, ålder: %6, bonitet %7");
    const auto filled = [&](const QString& mark) {
        return text.arg(stand.AVDNR.text().trimmed(), stand.AVDDEL.text().trimmed(), mark)
            .arg(number)
            .arg(stand.H100.text())
            .arg(stand.ALDER)
            .arg(double(stand.BONITET), 0, 'f', 0);
    };
    MVLogg(QStringLiteral("\r\r\r") + filled({}));
    PMMDef::Logga(filled(QStringLiteral("#")));
}

int ValuationRun::valueStands(LongRun& run, Shared& shared) {
    run.setMaximum(AntalBestand(plan_));
    int number = 1; // counts all, so that rows of the result can be told apart
    int valued = 0; // land without forest has its value in the calculation
    for (RegisterWalk walk(plan_.TableAVD, RegisterWalk::Shown); walk.next();) {
        const Avd stand = walk.row<Avd>();
        describe(stand, number);
        Stand one(*this, shared, run, stand);
        try {
            const bool hasValue = one.CalculateBestand();
            valued += (hasValue || stand.LANDUSEGRUPP != 0) && !run.cancelled();
            if (hasValue) {
                shared.keep();
                shared.species.reportStand(number, standLabel(stand), shared.rows);
                shared.values.push_back({walk.position(), double(shared.species.presentValue()) / 10000});
            }
        } catch (const std::exception& error) {
            shared.forget();
            MVFel(stand, QString::fromUtf8(error.what()));
        }
        ++number;
        if (!run.step())
            break;
    }
    return valued;
}
