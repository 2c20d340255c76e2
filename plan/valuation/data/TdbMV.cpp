#include "plan/valuation/data/TdbMV.h"

#include "common/Dictionary.h"
#include "common/StandKey.h"
#include "common/records/Avd.h"
#include "common/records/ValuationRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/data/ResultStore.h"
#include "plan/valuation/engine/MVSupp.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>
#include <cmath>

namespace {

// What the rows of a result tell of. The first four hold present values, the others the money of their years.
QString subjectOf(const Resvarde& row, const Provenance& provenance) {
    if (row.TYP == 0 && row.GROUP == 1 && row.NR == 0)
        return provenance.coverage().isEmpty() ? QStringLiteral("Hela skogen") : provenance.coverage();
    if (row.TYP == 0 && row.GROUP == 1)
        return QStringLiteral("Övriga värden");
    static const std::map<std::pair<int, int>, QString> names{
        {{0, 2}, QStringLiteral("Skogens trädslag")},    {{0, 3}, QStringLiteral("Bestånd")},
        {{1, 0}, QStringLiteral("Trädslag per period")}, {{1, 1}, QStringLiteral("Sortiment per period")},
        {{1, 2}, QStringLiteral("Resurser per period")}, {{1, 3}, QStringLiteral("Åtgärder per period")}};
    const auto found = names.find({row.TYP, row.GROUP});
    return found == names.end() ? QString() : found->second;
}

// A stand by its number, everything else as it is called.
QString nameOf(const Resvarde& row) {
    const QString label = row.LABEL1.text();
    if (row.TYP != 0 || row.GROUP != 3)
        return row.TYP == 0 && row.GROUP == 2 ? row.LABEL2.text() : label;
    constexpr int parcelEnd = StandKey::widths[StandKey::SKIFTE],
                  numberEnd = parcelEnd + StandKey::widths[StandKey::AVDNR];
    const QString part = label.mid(numberEnd, 2).trimmed(), layer = label.mid(numberEnd + 2, 2).trimmed();
    QString name = label.left(parcelEnd).trimmed() + u'/' + label.mid(parcelEnd, numberEnd - parcelEnd).trimmed();
    if (part != u"0" || layer != u"0")
        name += u'.' + part + u'.' + layer;
    return name;
}

double netOf(const Resvarde& row) {
    return double(row.INKOMST) + row.KOSTALLM + row.KOSTSKOG + row.KOSTAVV;
}

const QString sumMask = QStringLiteral(",0"), sumOrNothing = QStringLiteral(",#"), areaMask = QStringLiteral(",0.00");

} // namespace

TdbMV::TdbMV(TDataModule1& plan)
    : tblSkotselmall(Value::definition()), tblResultat(Resvarde::definition()), tblParams(Mvparams::definition()),
      plan_(plan), measures_(AtgardLista(plan)), species_(TradslagLista(plan)), classes_(AtgardKlassLista(plan)) {
    defineTemplate();
    defineResults();
}

TdbMV::~TdbMV() = default;

// ---- the template --------------------------------------------------------------------------------------------------

void TdbMV::defineTemplate() {
    const auto field = [this](QStringView name) -> Field& { return tblSkotselmall.field(name); };
    field(u"SI").onSetText = [](Field& si, const QString& text) { si.setText(text.trimmed().toUpper()); };
    field(u"CUTTING").onGetText = [this](const Field& code, QByteArrayView record, bool) {
        return AtgardText(int(code.definition().integer(record)));
    };
    field(u"CUTTING").onSetText = [this](Field& code, const QString& text) { code.setInteger(AtgardKod(text)); };
    field(u"TREETYPE").onGetText = [this](const Field& code, QByteArrayView record, bool) {
        return KodTextFranObjekt(int(code.definition().integer(record)), species_);
    };
    field(u"TREETYPE").onSetText = [this](Field& code, const QString& text) {
        code.setInteger(TextTillKod(text, species_));
    };
    for (const char16_t* name : {u"CALCREV", u"CALCCOST"}) {
        field(name).onGetText = [](const Field& flag, QByteArrayView record, bool) {
            return flag.definition().integer(record) ? QStringLiteral("Ja") : QStringLiteral("Nej");
        };
        field(name).onSetText = [](Field& flag, const QString& text) { flag.setBoolean(Text::sameText(text, u"Ja")); };
    }
    // What a normal stand holds is shown where the template says nothing; it is stored when somebody edits the row.
    field(u"VOLUME").onGetText = [this](const Field& volume, QByteArrayView record, bool) {
        const Value& row = rowOf<Value>(record);
        const double given = volume.definition().number(record);
        return Numbers::formatFixedSv(
            given > 0 || row.DIAMETRE > 0 ? given : BeraknaMallvarden(row.SI.text(), row.AGE).volume, 0);
    };
    field(u"DIAMETRE").onGetText = [this](const Field& diameter, QByteArrayView record, bool) {
        const Value& row = rowOf<Value>(record);
        const int given = int(diameter.definition().integer(record));
        return QString::number(given > 0 || row.VOLUME > 0 ? given
                                                           : BeraknaMallvarden(row.SI.text(), row.AGE).diameter);
    };
    for (const char16_t* name : {u"REVENUE", u"COST", u"VOLUME", u"DIAMETRE"})
        field(name).setDisplayFormat(sumMask);
    field(u"THINQUOT").setDisplayFormat(QStringLiteral("0.0#"));
    field(u"CUTTING").setDisplayWidth(17);
    field(u"TREETYPE").setDisplayWidth(11);
    field(u"RESERV").setVisible(false);
    tblSkotselmall.onBeforePost = [this] { beforePost(); };
}

void TdbMV::beforePost() {
    const Value before = tblSkotselmall.row<Value>();
    const auto kind = classes_.find(before.CUTTING);
    if (kind != classes_.end() && kind->second == 20)
        throw RegisterError(RegisterStatus::InvalidKey,
                            QStringLiteral("Kombinerade åtgärder ej tillåtna ännu!\r\n"
                                           "Lägg istället in flera åtgärder vid samma tidpunkt"));
    if (before.COST > 0)
        tblSkotselmall.field(u"COST").setInteger(-before.COST);
    if (before.AGE <= 0 || before.VOLUME > 0 || before.DIAMETRE != 0)
        return;
    const Mallvarden normal = BeraknaMallvarden(before.SI.text(), before.AGE);
    tblSkotselmall.field(u"VOLUME").setFloat(normal.volume);
    tblSkotselmall.field(u"DIAMETRE").setInteger(normal.diameter);
}

bool TdbMV::OppnaMall() {
    const QString& path = MVData::filer().skotselmall;
    try {
        tblSkotselmall.close();
        if (!Paths::fileExists(path) && !MVData::SkapaMall(path))
            return false;
        if (const int status = UppdateDDF(HelpregDir(), QStringLiteral("VALUE"), path); status != 0)
            ShowError(QStringLiteral("Uppdatering av DDF för Value till %1 misslyckades!\r\nFelmeddelande: %2")
                          .arg(path, registerStatusText(RegisterStatus(status))));
        tblSkotselmall.open(path);
        return true;
    } catch (const RegisterError& error) {
        ShowError(error.text());
        return false;
    }
}

QString TdbMV::AtgardText(int code) const {
    return KodTextFranObjekt(code, measures_);
}

int TdbMV::AtgardKod(const QString& text) const {
    const auto found = std::ranges::find_if(
        measures_, [&](const Choice& choice) { return Text::sameText(choice.text, text.trimmed()); });
    return found != measures_.end() ? found->code.toInt() : Numbers::parseIntOr(text, 0);
}

TdbMV::Mallvarden TdbMV::BeraknaMallvarden(const QString& site, int age) const {
    if (age <= 0 || age >= 500 || !MVSupp::isSiteIndex(site))
        return {};
    const auto [place, isNew] = normal_.try_emplace({site, age});
    if (!isNew)
        return place->second;
    const std::vector<int> groups = TradslagSummaLista(plan_);
    const auto species = std::ranges::find(groups, MVSupp::groupOfLetter(site[0]));
    Avd stand = rowOf<Avd>(Avd::definition().emptyRecord());
    stand.AREAL = 1;
    stand.TSL[0] = 100;
    stand.TSLKOD[0] = qint16(species == groups.end() ? 0 : species - groups.begin());
    stand.H100.set(site);
    stand.ALDER = qint16(age);
    plan_.basis().calculate(stand);
    place->second = {stand.BERDIAM, std::round(double(stand.BEREKVOLHA))};
    return place->second;
}

// ---- the results ---------------------------------------------------------------------------------------------------

void TdbMV::defineResults() {
    tblResultat.addCalculatedField(
        QStringLiteral("Avser"), FieldType::String, QStringLiteral("Avser"), 0,
        [this](QByteArrayView record) { return subjectOf(rowOf<Resvarde>(record), provenance_); });
    tblResultat.field(u"Avser").setDisplayWidth(18);
    tblResultat.addCalculatedField(QStringLiteral("Benamning"), FieldType::String, QStringLiteral("Benämning"), 0,
                                   [](QByteArrayView record) { return nameOf(rowOf<Resvarde>(record)); });
    tblResultat.field(u"Benamning").setDisplayWidth(22);
    // The present value of a stand has no year; what comes later has.
    tblResultat.addCalculatedField(QStringLiteral("Ar"), FieldType::String, QStringLiteral("Från år"), 0,
                                   [this](QByteArrayView record) -> QVariant {
                                       const Resvarde& row = rowOf<Resvarde>(record);
                                       const int year = provenance_.yearOr(plan_.project().year);
                                       return row.TYP == 1 ? QVariant(QString::number(year + row.NR)) : QVariant();
                                   });
    tblResultat.field(u"Ar").setDisplayWidth(7);
    tblResultat
        .addCalculatedField(QStringLiteral("Netto"), FieldType::Float, QStringLiteral("Netto(kr)"), 0,
                            [](QByteArrayView record) { return netOf(rowOf<Resvarde>(record)); })
        .setDisplayFormat(sumMask);
    for (const char16_t* name : {u"VOLYM", u"INCREMENT", u"UTTAG", u"INKOMST", u"KOSTALLM", u"KOSTSKOG", u"KOSTAVV"})
        tblResultat.field(name).setDisplayFormat(sumOrNothing);
    tblResultat.field(u"AREAL").setDisplayFormat(areaMask);
}

void TdbMV::OppnaResultat() {
    for (const auto& [table, name] : {std::pair(&tblResultat, "resvarde.btr"), {&tblParams, "mvparams.btr"}}) {
        Register made;
        OppnaVarderingsregister(made, QString::fromLatin1(name), table->definition(), plan_.project());
        table->open(made.path());
    }
    provenance_ = Provenance::ofValuation(FastighetsFil({}, plan_.project()));
}

void TdbMV::LasResultat() {
    provenance_ = Provenance::ofValuation(FastighetsFil({}, plan_.project()));
    tblParams.refresh();
    tblResultat.refresh();
    tblResultat.first();
}

void TdbMV::StangResultat() {
    tblResultat.close();
    tblParams.close();
}
