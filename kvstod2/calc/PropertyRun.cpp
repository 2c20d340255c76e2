#include "kvstod2/calc/PropertyRun.h"

#include "kvstod2/calc/Legends.h"
#include "platform/base/Paths.h"

#include <algorithm>

namespace {

bool isOk(RegisterStatus status) {
    return status == RegisterStatus::Ok;
}

QString resultsIn(const QString& planFolder) {
    return Paths::resolve(Paths::join(planFolder, QStringLiteral("RESULTAT.btr")));
}
QString findingsIn(const QString& planFolder) {
    return Paths::resolve(Paths::join(planFolder, QStringLiteral("FELLOG.btr")));
}

// Under their stand's key.
RegisterStatus insertFinding(Register& findings, const StandKey& stand, const QString& text) {
    QByteArray record = Omnumrering::definition().emptyRecord();
    stand.store(record.data());
    reinterpret_cast<Omnumrering*>(record.data())->NOTERING.set(text);
    return findings.insert(record);
}

RegisterStatus madeSure(const QString& path, const RecordDefinition& definition) {
    Register reg;
    return isOk(reg.open(path, definition)) ? RegisterStatus::Ok : Register::create(path, definition, true);
}

} // namespace

PropertyRun::PropertyRun(const StandCalculation::Context& context) : context_(context), results_(context) {}

RegisterStatus PropertyRun::prepare(const QString& planFolder) {
    const RegisterStatus status = madeSure(resultsIn(planFolder), Resultat::definition());
    return isOk(status) ? madeSure(findingsIn(planFolder), Omnumrering::definition()) : status;
}

void PropertyRun::calculate(Avd& stand) {
    const StandKey key = StandKey::of(stand);
    for (const Checks::Finding& finding : Checks::check(stand, context_))
        found_.push_back({key, finding.message()});
    StandCalculation::calculate(stand, context_);
}

RegisterStatus PropertyRun::Stored::open(const QString& planFolder) {
    const RegisterStatus status = results.open(resultsIn(planFolder), Resultat::definition());
    return isOk(status) ? findings.open(findingsIn(planFolder), Omnumrering::definition()) : status;
}

RegisterStatus PropertyRun::write(Stored& stored) {
    RegisterStatus status = stored.results.clear();
    if (isOk(status))
        status = stored.findings.clear();
    for (const Resultat& row : results_.rows())
        if (isOk(status))
            status = stored.results.insert({reinterpret_cast<const char*>(&row), sizeof row});
    for (const Found& found : found_)
        if (isOk(status))
            status = insertFinding(stored.findings, found.stand, found.text);
    return status;
}

void PropertyRun::setTotals(Fast& property) const {
    property.ANTALAVD = results_.standCount();
    property.ANTALFEL = qint32(found_.size());
    property.TOTALAREAL = float(results_.landArea());
    property.PRODAREAL = float(results_.productiveArea());
    property.TILLVAXTHA = float(results_.growthPerHectare());
    property.IDEALBON = float(results_.meanYield());
}

QStringList PropertyRun::writeLegends(const QString& planFolder, std::optional<double> measureScale) const {
    const Fast& property = context_.property;
    QStringList failures;
    QString error;
    const auto written = [&](bool done) {
        if (!done)
            failures << error;
    };
    written(Legends::writeLandUse(planFolder, Legends::scale(property.LEGSIZEAGO), results_.landUseColours(),
                                  results_.patterns(), context_, &error));
    written(Legends::writeMeasures(planFolder, measureScale.value_or(Legends::scale(property.LEGSIZEATG)),
                                   results_.measureColours(), results_.patterns(), &error));
    written(Legends::writeBudget(planFolder, Legends::scale(property.LEGSIZEATG), results_.budgetColours(),
                                 results_.patterns(), property.PRIORITET, &error));
    return failures;
}

QString PropertyRun::findingsText() const {
    // One box for all; a box a finding would keep the user busy for an hour on a large property.
    constexpr size_t shown = 12;
    std::vector<Found> found = found_; // the last stand came first
    std::ranges::stable_sort(found, {}, &Found::stand);
    found.resize(std::min(shown, found.size()));
    QStringList lines;
    for (const auto& [stand, text] : found)
        lines += QStringLiteral("%1/%2: %3").arg(stand.part(StandKey::SKIFTE), stand.part(StandKey::AVDNR), text);
    if (found_.size() > shown)
        lines += QStringLiteral("... och %1 till, se sidan Logg").arg(found_.size() - shown);
    return lines.join(u'\n');
}

RegisterStatus storeFindings(const QString& planFolder, const StandKey& stand,
                             const std::vector<Checks::Finding>& findings) {
    const QString path = findingsIn(planFolder);
    Register log;
    RegisterStatus status =
        Paths::fileExists(path) ? RegisterStatus::Ok : Register::create(path, Omnumrering::definition());
    if (isOk(status))
        status = log.open(path, Omnumrering::definition());
    if (!isOk(status))
        return status;
    RegisterTransaction transaction(log);
    while (isOk(log.equal(0, stand.values())) && isOk(log.remove()))
        ;
    for (const Checks::Finding& finding : findings)
        if (isOk(status))
            status = insertFinding(log, stand, finding.message());
    return isOk(status) ? transaction.commit() : status;
}
