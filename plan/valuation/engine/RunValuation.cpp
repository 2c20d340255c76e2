#include "plan/valuation/engine/RunValuation.h"

#include "common/Dictionary.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/engine/MVCalc.h"
#include "plan/valuation/engine/PMMDef.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

namespace {

// Another price list for as long as the run lasts, also in the exchange template.
class PriceListScope {
public:
    PriceListScope(TDataModule1& plan, const QString& name, ExchangeTemplate& exchange)
        : plan_(plan), exchange_(exchange), before_(HelpregSokvag(CodeRegister::SORTIM, plan)) {
        const QString path = CodeRegisters::namedFile(CodeRegister::SORTIM, name, plan.project().projectFolder);
        changed_ = !path.isEmpty() && !Paths::samePath(path, before_);
        if (changed_ && !helpregSetPath(CodeRegister::SORTIM, path, plan_))
            throw RegisterError(RegisterStatus::FileNotFound,
                                QStringLiteral("Prislistan %1 kan inte användas.").arg(name));
        if (changed_)
            exchange_.readPrices(plan_);
    }
    ~PriceListScope() {
        if (!changed_)
            return;
        helpregSetPath(CodeRegister::SORTIM, before_, plan_);
        exchange_.readPrices(plan_);
    }
    PriceListScope(const PriceListScope&) = delete;
    PriceListScope& operator=(const PriceListScope&) = delete;

private:
    TDataModule1& plan_;
    ExchangeTemplate& exchange_;
    const QString before_;
    bool changed_ = false;
};

// A forest without measures, shares or prices has a value, too, and a wrong one.
void requireWhatIsChosen(TDataModule1& plan, const ValuationSettings& settings, const ManagementTemplate& measures,
                         const ExchangeTemplate& exchange) {
    using Cost = ValuationSettings::Cost;
    using Income = ValuationSettings::Income;
    const MVData::Files& files = MVData::filer();
    const bool timber = settings.income == Income::Calculation || settings.income == Income::Exchange ||
                        (settings.income == Income::Template && measures.calculates(&PlannedMeasure::calculateRevenue));
    const bool machines = settings.cost == Cost::Calculation ||
                          (settings.cost == Cost::Template && measures.calculates(&PlannedMeasure::calculateCost));
    QStringList missing;
    for (const auto& [number, name, needed] : {std::tuple(CodeRegister::KVCUT, "Åtgärdsregistret", true),
                                               {CodeRegister::TREESLAG, "Trädslagsregistret", true},
                                               {CodeRegister::SORTIM, "Prislistan", timber},
                                               {CodeRegister::RESURS, "Resursregistret", machines}})
        if (const Table& table = plan.codeTable(number); needed && (!table.isOpen() || table.isEmpty()))
            missing << QStringLiteral("%1 saknas eller är tomt: %2").arg(QString::fromUtf8(name), table.path());
    if (measures.isEmpty())
        missing << QStringLiteral("Skötselmallen är tom: %1").arg(files.skotselmall);
    if (settings.income == Income::Exchange && !exchange.hasShares())
        missing << QStringLiteral("Utbytesmallen saknas eller är tom: %1").arg(files.utbytesmall);
    if (!missing.isEmpty())
        throw std::runtime_error(missing.join(u'\n').toStdString());
}

struct GrowthLogScope {
    explicit GrowthLogScope(bool on) {
        if (on)
            PMMDef::Starta();
    }
    ~GrowthLogScope() { PMMDef::Stoppa(); }
    GrowthLogScope(const GrowthLogScope&) = delete;
    GrowthLogScope& operator=(const GrowthLogScope&) = delete;
};

} // namespace

ValuationOutcome RunValuation(TDataModule1& plan, const ValuationSettings& settings, ExchangeTemplate& exchange,
                              const ValuationLogs& logs) {
    const MVData::Files& files = MVData::filer();
    ValuationOutcome outcome;
    try {
        const GrowthLogScope growthLog(logs.growthModel);
        const PriceListScope prices(plan, settings.priceList, exchange);
        ManagementTemplate measures;
        measures.read(files.skotselmall, AtgardKlassLista(plan));
        requireWhatIsChosen(plan, settings, measures, exchange);
        LongRun progress(QStringLiteral("Värdering"));
        ValuationRun run(plan, settings, measures, exchange,
                         {MVData::kortNamn(files.skotselmall), MVData::kortNamn(files.utbytesmall),
                          MVData::kortNamn(files.protokoll)});
        run.detailedStatus = logs.details;
        outcome.complete = run.run(progress);
        outcome.stored = true;
        outcome.errors = run.errors();
        outcome.status = run.status();
        UppdateDDF(HelpregDir(), QStringLiteral("VALUE"), files.skotselmall);
    } catch (const std::exception& error) {
        outcome.errors << QString::fromUtf8(error.what());
        ShowError(QStringLiteral("Värderingen kunde inte göras. Bestånd och resultat är som förut.\n%1")
                      .arg(outcome.errors.last()));
    }
    Files::writeAll(Paths::join(Paths::programFolder(), QStringLiteral("mirvas.log")),
                    outcome.status.join(u'\n').toUtf8());
    return outcome;
}
