// The words of formulas in report files, beside those of platform/report/Formulas.h.
#include "common/Analyses.h"
#include "common/StandNumberText.h"
#include "common/records/PlanRecords.h"
#include "common/records/ValuationRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/PlanSession.h"
#include "platform/base/Dates.h"
#include "platform/registers/RegisterWalk.h"
#include "rapskriv/run/PlanWords.h"

#include <algorithm>

namespace {

// A family's fields, found once.
std::vector<const Field*> standFields(std::initializer_list<const char*> names) {
    std::vector<const Field*> fields;
    for (const char* name : names)
        fields.push_back(&DataModule1().TableAVD.field(QString::fromLatin1(name)));
    return fields;
}

QString shown(const char* field, const QByteArray& stand) {
    return DataModule1().TableAVD.field(QString::fromLatin1(field)).displayText(stand).trimmed();
}

// Where no productive forest grows the land's use comes first.
QString speciesOf(const QByteArray& record, const std::vector<const Field*>& names) {
    const Avd& stand = rowOf<Avd>(record);
    std::vector<std::pair<int, const Field*>> parts;
    for (size_t i = 0; i < names.size(); ++i)
        if (stand.TSL[i] > 0)
            parts.emplace_back(stand.TSL[i], names[i]);
    std::stable_sort(parts.begin(), parts.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    QStringList words;
    if (stand.LANDUSEGRUPP > 0)
        words << shown("AGOSLAG", record);
    for (const auto& [share, name] : parts)
        words << name->displayText(record).trimmed() + u' ' + QString::number(share);
    return words.join(QStringLiteral(", "));
}

QString descriptionsOf(const QByteArray& stand, const std::vector<const Field*>& fields) {
    QStringList words;
    for (const Field* field : fields)
        if (const QString word = field->displayText(stand).trimmed(); !word.isEmpty())
            words << (words.isEmpty() ? word : word.left(1).toLower() + word.mid(1));
    return words.join(QStringLiteral(", "));
}

QString natureOf(const QByteArray& record, bool withClass) {
    const Avd& stand = rowOf<Avd>(record);
    QStringList words;
    if (withClass && stand.NATURKLASS > 0)
        words << QStringLiteral("naturvärdesklass %1").arg(int(stand.NATURKLASS));
    if (stand.Naturvarden > 0)
        words << QStringLiteral("naturvärden: ") + shown("Naturvarden", record).toLower();
    const QString biotope = shown("svs_biotop", record);
    if (stand.svs_nyckelbiotop)
        words << QStringLiteral("nyckelbiotop ") + stand.svs_objektnummer.text().trimmed();
    if (!biotope.isEmpty())
        words << biotope.toLower();
    if (stand.Natura2000)
        words << QStringLiteral("Natura 2000");
    QString all = words.join(QStringLiteral(", ")).simplified().replace(QStringLiteral(" ,"), QStringLiteral(","));
    return all.isEmpty() ? all : all.left(1).toUpper() + all.mid(1);
}

// The register holds prices by unit and the net. What was sold follows from them, in whatever unit it was measured.
double incomeOf(const Avd& stand, int slot) {
    const double price = stand.INCOMEVARATG[slot], cost = stand.COSTVARATG[slot];
    const double fixed = stand.INCOMEFIXATG[slot] - stand.COSTFIXATG[slot];
    const double quantity = price != cost ? (stand.CUTNETTO[slot] - fixed) / (price - cost) : double(stand.UTGV[slot]);
    return price * quantity + stand.INCOMEFIXATG[slot];
}

// A valuation names its stands by the middle of their keys, from the parcel to the layer.
StandKey valuedStand(const QByteArray& record) {
    return StandKey(QString(StandKey::offsets[StandKey::SKIFTE], u' ') + rowOf<Resvarde>(record).LABEL1.text());
}

// ---- makers --------------------------------------------------------------------------------------------------------

using Type = ExpressionType;

// What a formula asks with. Values are read when the formula is: records change from row to row.
struct Asked {
    const PlanWords& plan;
    TParameterList* parameters;
    const ReportHost::RecordOf& record;

    size_t count() const { return parameters ? parameters->size() : 0; }
    std::shared_ptr<TExpression> take(size_t i) const { return std::move((*parameters)[i]); }
    int number(size_t i) const { return (*parameters)[i]->AsInteger(); } // one that stands in the file
    const QByteArray* stand() const { return record(QStringLiteral("AVD")); }
};

Expression standNumber(const Asked& asked) {
    const int avtTyp = asked.plan.property().AVTTYP;
    for (const char* table : {"AVD", "HISTORIK", "OMNUMRERING"})
        if (const QByteArray* keyed = asked.record(QString::fromLatin1(table)))
            return reportValue(Type::String,
                               [keyed, avtTyp] { return QVariant(AvdNrMedSkikt(StandKey::ofRecord(*keyed), avtTyp)); });
    if (const QByteArray* valued = asked.record(QStringLiteral("RESVARDE")))
        return reportValue(Type::String, [valued, avtTyp] {
            const StandKey key = valuedStand(*valued);
            return QVariant(key.part(StandKey::SKIFTE) + u':' + AvdNrMedSkikt(key, avtTyp));
        });
    return nullptr;
}

Expression overOthers(const Asked& asked) {
    const QByteArray* valued = asked.record(QStringLiteral("RESVARDE"));
    if (!valued)
        return nullptr;
    return reportValue(Type::Boolean, [valued] {
        const int layer = valuedStand(*valued).layer();
        return QVariant(layer == 1 || layer == 2);
    });
}

Expression species(const Asked& asked) {
    const QByteArray* stand = asked.stand();
    if (!stand)
        return nullptr;
    const auto names = standFields({"TSLKOD1", "TSLKOD2", "TSLKOD3", "TSLKOD4", "TSLKOD5", "TSLKOD6"});
    return reportValue(Type::String, [stand, names] { return QVariant(speciesOf(*stand, names)); });
}

Expression descriptions(const Asked& asked) {
    const QByteArray* stand = asked.stand();
    if (!stand)
        return nullptr;
    const auto fields = standFields({"BKOD1", "BKOD2", "BKOD3", "BKOD4", "BKOD5"});
    return reportValue(Type::String, [stand, fields] { return QVariant(descriptionsOf(*stand, fields)); });
}

Expression natureValues(const Asked& asked) {
    const QByteArray* stand = asked.stand();
    if (!stand)
        return nullptr;
    return reportValue(Type::String, [stand, &plan = asked.plan] {
        return QVariant(natureOf(*stand, !plan.flags.is(PrintFlags::NoNatureClass)));
    });
}

Expression timing(const Asked& asked) {
    const auto priority = asked.take(0), measure = asked.count() == 2 ? asked.take(1) : nullptr;
    return reportValue(Type::String, [=, &plan = asked.plan, fast = asked.plan.property()] {
        return measure && plan.measureClass(measure->AsInteger()) <= 0
                   ? QVariant(QString())
                   : QVariant(measureTiming(priority->AsInteger(), fast));
    });
}

Expression measureClass(const Asked& asked) {
    return reportValue(Type::Integer, [code = asked.take(0), &plan = asked.plan] {
        return QVariant(plan.measureClass(code->AsInteger()));
    });
}

template <bool income> Expression money(const Asked& asked) {
    const QByteArray* stand = asked.stand();
    if (!stand)
        return nullptr;
    return reportValue(Type::Float, [stand, slot = std::clamp(asked.number(0), 1, 4) - 1] {
        const Avd& row = rowOf<Avd>(*stand);
        return QVariant(income ? incomeOf(row, slot) : incomeOf(row, slot) - row.CUTNETTO[slot]);
    });
}

Expression flag(const Asked& asked) {
    return reportValue(Type::Integer,
                       [&plan = asked.plan, position = asked.number(0)] { return QVariant(plan.flags.at(position)); });
}

Expression chosen(const Asked& asked) {
    return reportValue(Type::Boolean, [&plan = asked.plan, position = asked.number(0)] {
        return QVariant(plan.flags.at(position) != 0);
    });
}

Expression propertyName(const Asked& asked) {
    return reportValue(Type::String, [&plan = asked.plan] { return QVariant(plan.caption().section(u',', 0, -2)); });
}

Expression planYear(const Asked& asked) {
    return reportValue(Type::Integer, [&plan = asked.plan] { return QVariant(plan.year()); });
}

Expression calculated(const Asked& asked) {
    return reportValue(Type::String,
                       [text = asked.plan.calculation().remark(asked.plan.project().year)] { return QVariant(text); });
}

Expression selection(const Asked& asked) {
    return reportValue(Type::String, [&plan = asked.plan] { return QVariant(plan.selection()); });
}

Expression valued(const Asked& asked) {
    return reportValue(Type::String,
                       [text = asked.plan.valuation().remark(asked.plan.project().year)] { return QVariant(text); });
}

Expression valuationDay(const Asked& asked) {
    return reportValue(Type::String, [text = Dates::isoDate(asked.plan.valuation().day)] { return QVariant(text); });
}

Expression valuationYear(const Asked& asked) {
    return reportValue(Type::Integer,
                       [year = asked.plan.valuation().yearOr(asked.plan.project().year)] { return QVariant(year); });
}

// A valuation adds up short intervals for ten years, then longer ones.
Expression period(const Asked& asked) {
    const QByteArray* settings = asked.record(QStringLiteral("MVPARAMS"));
    return reportValue(Type::String, [settings, from = asked.take(0), after = asked.take(1)] {
        const int start = after->AsInteger(), year = from->AsInteger() + start;
        const Mvparams none{}, &row = settings ? rowOf<Mvparams>(*settings) : none;
        const int years = start < 10 ? row.TIDSSTEG0 : row.TIDSSTEG10;
        const QString last = QString::number((year + years - 1) % 100).rightJustified(2, u'0');
        return QVariant(years > 1 ? QStringLiteral("%1–%2").arg(year).arg(last) : QString::number(year));
    });
}

// ---- the words -----------------------------------------------------------------------------------------------------

// A maker gives null where the report lacks the table that it needs.
constexpr struct {
    const char16_t* name;
    size_t least, most; // parameters
    Expression (*make)(const Asked& asked);
} words[] = {
    {u"BESTÅND", 0, 0, standNumber},        // as windows show it (AVD, HISTORIK, OMNUMRERING); "1:6" in RESVARDE
    {u"ÖVERSKIKT", 0, 0, overOthers},       // of a stand in RESVARDE: other trees stand on the same ground
    {u"TRÄDSLAG", 0, 0, species},           // "Gran 65, Tall 25, Björk 10"; where no forest grows "Åker"
    {u"BESKRIVNING", 0, 0, descriptions},   // "Frisk mark, stenigt"
    {u"NATURVÄRDEN", 0, 0, natureValues},   // nature class, key habitat and Natura 2000
    {u"TID", 1, 2, timing},                 // TID(AVD.PRI1): "Omg.", "Inom 5 år", or the year
                                            // TID(AVD.PRI1; AVD.CUT1): the same; empty when that is no measure
    {u"ÅTGÄRDSKLASS", 1, 1, measureClass},  // ÅTGÄRDSKLASS(HISTORIK.HISKOD)
    {u"INTÄKT", 1, 1, money<true>},         // INTÄKT(1): what the stand's first planned measure brings, kronor
    {u"KOSTNAD", 1, 1, money<false>},       // and what it costs
    {u"VALD", 1, 1, chosen},                // VALD(2): a summary or option is: the position in PrintFlags.h
    {u"FLAGGA", 1, 1, flag},                // FLAGGA(34): the flag itself, a number
    {u"FASTIGHET", 0, 0, propertyName},     // "Ekbacken 1:4"
    {u"ÅR", 0, 0, planYear},                //
    {u"URVALET", 0, 0, selection},          // "5 av 40 bestånd"; empty where all are printed
    {u"BERÄKNINGEN", 0, 0, calculated},     // empty, unless its figures are of other stands than the plan has now:
                                            // "Siffrorna är från beräkningen av planen 2024, 5 av 40 bestånd."
    {u"VÄRDERINGEN", 0, 0, valued},         // the same: "Planåret 2024, 5 av 40 bestånd."
    {u"VÄRDERINGSÅR", 0, 0, valuationYear}, // the plan year that was valued
    {u"VÄRDERAD", 0, 0, valuationDay},      // "2026-12-25"
    {u"PERIOD", 2, 2, period},              // PERIOD(FASTYEAR; RESVARDE.NR): "2034–38", what a figure is a sum of
};

} // namespace

Expression PlanWords::word(const QString& name, TParameterList* parameters, const RecordOf& record) {
    const Asked asked{*this, parameters, record};
    for (const auto& word : words)
        if (name == word.name && asked.count() >= word.least && asked.count() <= word.most)
            return word.make(asked);
    return nullptr;
}
