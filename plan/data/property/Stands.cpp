#include "plan/data/property/Stands.h"
#include "common/CodeLists.h"
#include "common/StandAreas.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "kvstod2/calc/MapSheet.h"
#include "kvstod2/calc/PropertyRun.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/StandRows.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"

#include <QSet>
#include <bit>
#include <cmath>

namespace {

const QStringList keyFields{QStringLiteral("IDTYP"),   QStringLiteral("REGION"),   QStringLiteral("FASTID"),
                            QStringLiteral("UPPDRAG"), QStringLiteral("SKIFTE"),   QStringLiteral("AVDNR"),
                            QStringLiteral("AVDDEL"),  QStringLiteral("AVDSKIKT"), QStringLiteral("TRAKT"),
                            QStringLiteral("KOD")};

bool hasStand(const TDataModule1& plan) {
    return plan.isOpen() && !plan.TableAVD.isEmpty();
}

} // namespace

QString standName(const StandKey& key) {
    QString text = QStringLiteral("bestånd %1 i skifte %2").arg(key.part(StandKey::AVDNR), key.part(StandKey::SKIFTE));
    if (key.number(StandKey::AVDDEL))
        text += QStringLiteral(", del %1").arg(key.part(StandKey::AVDDEL));
    if (key.layer())
        text +=
            QStringLiteral(" (%1)").arg(CodeLists::KodText(key.layer(), CodeLists::list(QStringLiteral("CSV_SKIKT"))));
    return text;
}

StandKey keyOf(const StandNumber& stand, TDataModule1& plan) {
    StandKey key = plan.currentKey();
    for (int part = 0; part < StandKey::PartCount; ++part)
        if (key.part(StandKey::Part(part)).isEmpty())
            key.set(StandKey::Part(part), plan.defaultKey().part(StandKey::Part(part)));
    key.set(StandKey::SKIFTE, stand.parcel.trimmed()).set(StandKey::AVDNR, stand.number.trimmed());
    return key.set(StandKey::AVDDEL, stand.part.trimmed()).set(StandKey::AVDSKIKT, stand.layer.trimmed());
}

qint64 AntalBestand(TDataModule1& plan) {
    return plan.TableAVD.isFiltered() ? qint64(plan.TableAVD.positions().size()) : plan.AvdAntal();
}

bool selectionHasEmptied(TDataModule1& plan) {
    if (!plan.TableAVD.isFiltered() || RegisterWalk(plan.TableAVD, RegisterWalk::Shown).next())
        return false;
    ShowInfo(QStringLiteral("Inget bestånd uppfyller längre urvalet. Gör ett nytt urval, eller visa alla bestånd."));
    return true;
}

// ---- finding -------------------------------------------------------------------------------------------------------

QString HelaNyckel(TDataModule1& plan) {
    return hasStand(plan) ? plan.currentKey().text() : QString();
}

bool FindHelaNyckel(const QString& key, TDataModule1& plan) {
    return plan.isOpen() && plan.TableAVD.locate(keyFields, StandKey(key).values());
}

bool LocateAvd(const StandNumber& stand, TDataModule1& plan) {
    if (!plan.isOpen())
        return false;
    const StandKey key = keyOf(stand, plan);
    return plan.TableAVD.locate(keyFields, key.values()) || plan.TableAVD.locate(keyFields.first(8), key.values(8));
}

bool isFirstUntouched(const TDataModule1& plan) {
    RegisterWalk stands(plan.TableAVD);
    if (!stands.next())
        return false;
    const Avd& first = stands.row<Avd>();
    QByteArray fresh = plan.newStand();
    Avd& stand = *reinterpret_cast<Avd*>(fresh.data());
    RecalculateAvd(stand);
    StandKey::of(first).store(fresh.data());
    stand.UPPDATUM = first.UPPDATUM;
    stand.SENASTDATUM = first.SENASTDATUM;
    return stands.record() == fresh && !stands.next();
}

int lastNumberOf(const QString& parcel, const TDataModule1& plan) {
    int last = 0;
    for (RegisterWalk walk(plan.TableAVD); walk.next();)
        if (const StandKey key = StandKey::of(walk.row<Avd>()); key.part(StandKey::SKIFTE) == parcel)
            last = std::max(last, key.number(StandKey::AVDNR));
    return last;
}

// ---- adding and deleting -------------------------------------------------------------------------------------------

static std::optional<StandKey> inOtherYear(const StandKey& stand, const TDataModule1& plan) {
    try {
        return OtherYears(plan.project()).find(stand);
    } catch (const RegisterError& error) {
        Log(error.text()); // opening it says the same to the user
        return {};
    }
}

// A new stand gets TRAKT and KOD from the current one, but a number that is known has its own: else there would be two
// stands of one number, and a layer beside its stand.
static StandKey newKeyOf(const StandNumber& stand, TDataModule1& plan) {
    const StandKey key = keyOf(stand, plan);
    std::optional<StandKey> known;
    if (RegisterWalk walk(plan.TableAVD);
        walk.find(key.values(StandKey::TRAKT)) || walk.find(key.values(StandKey::AVDSKIKT)))
        known = StandKey::ofRecord(walk.record());
    else
        known = inOtherYear(key, plan);
    return known
               ? key.with(StandKey::TRAKT, known->part(StandKey::TRAKT)).with(StandKey::KOD, known->part(StandKey::KOD))
               : key;
}

bool InfogaAvd(const StandNumber& stand, TDataModule1& plan) {
    return plan.isOpen() && InfogaHelaNyckel(newKeyOf(stand, plan), plan);
}

bool InfogaHelaNyckel(const StandKey& key, TDataModule1& plan) {
    if (!plan.isOpen())
        return false;
    Table& table = plan.TableAVD;
    try {
        if (table.state() != Table::State::Insert) // else what was written before the number belongs to it
            table.insert();
        key.store(table.editRecord().data());
        table.recordTouched();
        table.post();
        return true;
    } catch (const RegisterError& error) {
        table.cancel();
        ShowError(error.status() == RegisterStatus::DuplicateKey
                      ? QStringLiteral("Det finns redan ett %1.").arg(standName(key))
                      : QStringLiteral("Kunde inte skapa %1.\n%2").arg(standName(key), error.text()));
        return false;
    }
}

bool isInOtherYear(const StandKey& stand, const TDataModule1& plan) {
    return inOtherYear(stand, plan).has_value();
}

bool mayTakeNumber(const StandNumber& stand, TDataModule1& plan) {
    const StandKey key = keyOf(stand, plan);
    try {
        if (!plan.isOpen() || plan.TableAVD.isEditing() || key.layer() != 0 ||
            RegisterWalk(plan.TableAVD).find(key.values(StandKey::TRAKT)) || !isInOtherYear(key, plan))
            return true;
        const Answer same = messages().ask(
            QStringLiteral("Planen för ett annat år har redan ett %1. Är det samma bestånd?\n\nDå har de historik och "
                           "texter gemensamt. Annars får det andra ett nytt nummer.")
                .arg(standName(key)),
            Answer::Yes, true);
        if (same == Answer::No) {
            StandRows rows(plan);
            rows.freeNumber(key);
            rows.commit();
        }
        return same != Answer::Cancel;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Kunde inte skapa %1.\n%2").arg(standName(key), error.text()));
        return false;
    }
}

bool RaderaBestand(const QStringList& keys, TDataModule1& plan) {
    if (!plan.isOpen())
        return false;
    try {
        StandRows rows(plan);
        for (const QString& key : keys)
            rows.remove(StandKey(key));
        rows.commit();
        return true;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Inget bestånd togs bort.\n") + error.text());
        return false;
    }
}

std::vector<StandKey> withLayers(const StandKey& key, TDataModule1& plan) {
    std::vector<StandKey> keys{key};
    if (key.layer() != 0)
        return keys;
    RegisterWalk walk(plan.TableAVD);
    for (bool found = walk.find(key.values(StandKey::AVDSKIKT)); found; found = walk.next()) {
        const StandKey other = StandKey::ofRecord(walk.record());
        if (!other.sameStand(key))
            break;
        if (other != key)
            keys.push_back(other);
    }
    return keys;
}

bool TaBortAktuelltBestand(bool quiet, TDataModule1& plan) {
    if (!hasStand(plan))
        return false;
    if (plan.TableAVD.state() == Table::State::Insert) {
        plan.TableAVD.cancel();
        return true;
    }
    if (!quiet) {
        const StandKey key = plan.currentKey();
        const auto parts = withLayers(key, plan).size();
        QString text = standName(key);
        text[0] = text[0].toUpper();
        if (parts > 1)
            text += QStringLiteral(" med %1 skikt och avvikande delar").arg(parts - 1);
        text += isInOtherYear(key, plan)
                    ? QStringLiteral(" tas bort ur planen för %1. Historik och fritexter finns kvar, "
                                     "eftersom ett annat års plan också har beståndet.")
                          .arg(plan.project().year)
                    : QStringLiteral(" tas bort, med historik och fritexter.");
        if (messages().ask(text + QStringLiteral("\n\nVill du ta bort det?")) != Answer::Yes)
            return false;
        if (!RegisterWalk(plan.TableAVD).goTo(plan.TableAVD.position())) {
            ShowError(QStringLiteral("Någon annan har redan tagit bort beståndet."));
            return false;
        }
    }
    QStringList keys; // as they are now: others may have renumbered it while the question was open
    for (const StandKey& part : withLayers(plan.currentKey(), plan))
        keys << part.text();
    if (plan.TableAVD.isEditing())
        plan.TableAVD.cancel();
    return RaderaBestand(keys, plan);
}

// ---- changing keys -------------------------------------------------------------------------------------------------

bool BytNycklar(const std::vector<KeyChange>& changes, TDataModule1& plan) {
    if (std::all_of(changes.begin(), changes.end(), [](const KeyChange& change) { return change.from == change.to; }))
        return true;
    if (!plan.isOpen())
        return false;
    try {
        StandRows rows(plan);
        rows.rename(changes);
        rows.commit();
        return true;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Bestånden har kvar sina nummer.\n") + error.text());
        return false;
    }
}

void tellKeysChanged(const std::vector<KeyChange>& changes, TDataModule1& plan) {
    QHash<StandKey, StandKey> newKeys;
    for (const KeyChange& change : changes)
        if (change.from != change.to)
            newKeys.insert(change.from, change.to);
    if (!newKeys.isEmpty())
        Q_EMIT plan.keysChanged(newKeys);
}

// ---- the current stand's figures -----------------------------------------------------------------------------------

// Old number codes of cutting classes and site indexes are still typed by those who learned them.
QString typedCuttingClass(const QString& typed) {
    QString cutting = typed.trimmed().toUpper();
    if (!cutting.isEmpty() && cutting[0] >= u'1' && cutting[0] <= u'5')
        cutting[0] = QStringView(u"KRGSE")[cutting[0].unicode() - u'1'];
    return CodeLists::list(QStringLiteral("CSV_HUGGNINGSKLASSER")).contains(cutting) ? cutting : QString();
}

QString typedSiteIndex(const QString& typed) {
    QString site = typed.trimmed().toUpper();
    if (site.startsWith(u'0') || site.startsWith(u'I'))
        site = QStringLiteral("IMP");
    else if (!site.isEmpty() && site[0] >= u'1' && site[0] <= u'7')
        site[0] = QStringView(u"TGBEFCS")[site[0].unicode() - u'1'];
    if (site.size() == 2 && site[1].isDigit())
        site.insert(1, u'0'); // T8 is T08
    return site;
}

QString knownSiteIndex(const QString& typed, const TDataModule1& plan) {
    const QString site = typedSiteIndex(typed), key = QStringLiteral("H100");
    return !plan.TableBONITET.isOpen() || plan.TableBONITET.lookup(key, site, key).isValid() ? site : QString();
}

void giveSpeciesTheirPart(Avd& stand) {
    for (int row = 0; row < 6; ++row) {
        const int share = stand.TSL[row];
        if (share == 0) {
            stand.DIAMTSL[row] = stand.HTSL[row] = stand.STAMTSL[row] = 0;
            stand.VOLTSL[row] = 0;
            stand.GYTSL[row] = stand.UTTAGTSL[row] = 0;
            continue;
        }
        stand.STAMTSL[row] = qint16((stand.STAM * share + 49) / 100);         // an exact half goes down
        stand.VOLTSL[row] = int(std::ceil(stand.VOLTOT * share / 100 - 0.5)); // of the whole stand
        stand.GYTSL[row] = float(share * stand.GYTA * 0.01);
        if (stand.DIAMTSL[row] <= 0 || stand.DIAM == 0)
            stand.DIAMTSL[row] = stand.DIAM;
        if (stand.HTSL[row] <= 0 || stand.HOJD == 0)
            stand.HTSL[row] = stand.HOJD;
    }
}

void NormaliseraAvdKoder(Avd& stand, TDataModule1& plan) {
    stand.HKL.set(typedCuttingClass(stand.HKL.text()));
    if (stand.MALKLASS < 0 || stand.MALKLASS >= CodeLists::list(QStringLiteral("CSV_MALKLASSER")).size())
        stand.MALKLASS = 0;

    QString site = typedSiteIndex(stand.H100.text());
    if (plan.TableBONITET.isOpen()) {
        const QString column = QStringLiteral("BONITET%1").arg(yieldGroup(plan));
        const QVariant yield =
            site.isEmpty() ? QVariant() : plan.TableBONITET.lookup(QStringLiteral("H100"), site, column);
        stand.BONITET = yield.toFloat();
        if (!yield.isValid())
            site.clear();
    }
    stand.H100.set(site);

    if (!(stand.AREAL > 0))
        stand.AREAL = 1;
    const double area = StandAreas::productive(stand);
    if (stand.M3SKTYP)
        stand.VOLHA = qint16(std::clamp(area > 0 ? Numbers::roundHalfAway(stand.VOLTOT / area) : 0.0, 0.0, 32767.0));
    else
        stand.VOLTOT = float(std::max<int>(stand.VOLHA, 0) * area);
}

void NormaliseraAvdKoder(TDataModule1& plan) {
    if (!hasStand(plan))
        return;
    plan.TableAVD.edit();
    NormaliseraAvdKoder(plan.TableAVD.editRow<Avd>(), plan);
    plan.TableAVD.recordTouched();
}

void BeraknaAvd(TDataModule1& plan) {
    if (!hasStand(plan))
        return;
    plan.TableAVD.edit();
    plan.basis().calculate(plan.TableAVD.editRow<Avd>());
    plan.TableAVD.recordTouched();
}

void KontrolleraAvd(TDataModule1& plan) {
    if (!hasStand(plan))
        return;
    const Avd& stand = plan.TableAVD.row<Avd>();
    const CalculationBasis basis = plan.basis();
    const std::vector<Checks::Finding> findings = Checks::check(stand, basis.context());
    if (findings.empty() ||
        (basis.property.FELLOG &&
         storeFindings(FastighetsFil({}, plan.project()), StandKey::of(stand), findings) == RegisterStatus::Ok))
        return;
    for (size_t i = 0; i < findings.size(); ++i)
        findings[i].error ? messages().error(Checks::boxText(findings, i), findings[i].caption())
                          : messages().warning(Checks::boxText(findings, i), findings[i].caption());
}

void RecalculateAvd(Avd& stand) {
    if (stand.KOORDX1 > 0 && stand.KOORDY1 > 0)
        if (const QString sheet = MapSheet::economic(stand.KOORDX1, stand.KOORDY1); !sheet.isEmpty())
            stand.EKOBLAD.set(sheet);
}

void dropOldValue(Avd& stand, const Avd& before) {
    const auto differ = [](double a, double b, double least) { return !(std::abs(a - b) < least); };
    if (stand.AGOSLAG != before.AGOSLAG || differ(stand.VOLTOT, before.VOLTOT, 0.5) ||
        differ(StandAreas::productive(stand), StandAreas::productive(before), 0.005))
        stand.VARDENU = 0;
}

void makeBareLand(Avd& stand) {
    stand.ALDER = stand.DIAM = stand.HOJD = stand.STAM = stand.VOLHA = 0;
    stand.VOLTOT = stand.GYTA = 0;
    stand.HKL.set(u"K1");
    for (int row = 0; row < 6; ++row)
        stand.TSL[row] = stand.TSLKOD[row] = 0;
    giveSpeciesTheirPart(stand);
}

void RecalculateAvd(TDataModule1& plan) {
    if (!hasStand(plan) || !plan.TableAVD.isEditing())
        return; // calculated fields follow by themselves
    Avd stand = plan.TableAVD.row<Avd>();
    RecalculateAvd(stand);
    plan.TableAVD.field(u"EKOBLAD").setText(stand.EKOBLAD.text());
}

// Hectares of a deduction entered as hectares or percent.
static float deduction(const Avd& stand, int n, double value) {
    return float(stand.HAPROC[n - 1] ? stand.AREAL * value / 100 : value);
}

void UppdateraArealAvdrag(Avd& stand) {
    for (int n = 1; n <= 3; ++n)
        if (const float hectares = deduction(stand, n, stand.AREALAVDRAGHAPROC[n - 1]); std::isfinite(hectares))
            stand.PROCD[n - 1] = hectares;
}

void UppdateraEnskiltArealAvdrag(int n, double value, TDataModule1& plan) {
    if (n < 1 || n > 3 || !hasStand(plan))
        return;
    const Avd& stand = plan.TableAVD.row<Avd>();
    const float hectares = deduction(stand, n, value);
    if (stand.PROCD[n - 1] == hectares || !std::isfinite(hectares))
        return;
    plan.TableAVD.edit();
    plan.TableAVD.field(QStringLiteral("PROCD%1").arg(n)).setFloat(hectares);
}

void UppdateraArealAvdrag(TDataModule1& plan) {
    for (int n = 1; n <= 3 && hasStand(plan); ++n)
        UppdateraEnskiltArealAvdrag(n, plan.TableAVD.row<Avd>().AREALAVDRAGHAPROC[n - 1], plan);
}

// ---- species rows --------------------------------------------------------------------------------------------------

namespace {

enum class Over { Sum, Mean, First };

// The rows that a row number or a mask names, as bits 0 to 5.
int rowsOf(int n) {
    if (n >= 1 && n <= 6)
        return 1 << (n - 1);
    return n >= 0 && (n & ~(0x3f << 8)) == 0 ? n >> 8 : 0;
}

template <class Value> double combined(int n, const Value (Avd::*values)[6], Over over, const Avd& stand) {
    const int rows = rowsOf(n);
    if (!rows)
        return 0;
    const auto value = [&](int row) { return double((stand.*values)[row]); };
    if (std::has_single_bit(unsigned(rows)) || over == Over::First)
        return value(std::countr_zero(unsigned(rows)));
    double sum = 0;
    int count = 0;
    for (int row = 0; row < 6; ++row)
        if (rows >> row & 1 && (over == Over::Sum || stand.TSL[row] > 0))
            sum += value(row), ++count;
    return over == Over::Sum ? sum : count ? std::floor(sum / count) : 0;
}

} // namespace

int GetTsl(int n, const Avd& stand) {
    return int(combined(n, &Avd::TSL, Over::Sum, stand));
}
int GetTslKod(int n, const Avd& stand) {
    return int(combined(n, &Avd::TSLKOD, Over::First, stand));
}
int GetDiamTsl(int n, const Avd& stand) {
    return int(combined(n, &Avd::DIAMTSL, Over::Mean, stand));
}
int GetHTsl(int n, const Avd& stand) {
    return int(combined(n, &Avd::HTSL, Over::Mean, stand));
}
int GetStamTsl(int n, const Avd& stand) {
    return int(combined(n, &Avd::STAMTSL, Over::Sum, stand));
}
int GetVolTsl(int n, const Avd& stand) {
    return int(combined(n, &Avd::VOLTSL, Over::Sum, stand));
}
double GetGyTsl(int n, const Avd& stand) {
    return combined(n, &Avd::GYTSL, Over::Sum, stand);
}
