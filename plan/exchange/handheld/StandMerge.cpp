#include "plan/exchange/handheld/StandMerge.h"

#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/handheld/HandheldFields.h"
#include "plan/exchange/xml/TXMLReader.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "plan/stands/measures/Measures.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/base/Dates.h"
#include "platform/base/LongRun.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/rtf/HtmlToRtf.h"
#include "platform/rtf/Rtf.h"

#include <QHash>
#include <QSet>
#include <algorithm>
#include <cmath>

namespace {

double inRegister(const FieldDefinition& field, double number, double unit) {
    constexpr double noise = 1e-3; // handhelds count with four bytes: 12.3 comes back as 12.2999992
    const bool whole = field.type != FieldType::Float && field.type != FieldType::Currency;
    return whole ? std::floor(number / unit + noise) : field.size == 4 ? double(float(number)) : number;
}

// Attributes go out with single quotes in place of double ones.
bool isAsSent(const QString& known, const QString& back) {
    return known == back || QString(known).replace(u'"', u'\'') == back;
}

// Nearly all values are: no text is made of them.
bool isStored(const FieldDefinition& field, QByteArrayView record, QByteArrayView data, double unit) {
    if (!field.isNumber())
        return isAsSent(field.text(record).trimmed(), TXMLReader::decode(data).trimmed());
    bool isNumber = true;
    const double number = data.isEmpty() ? 0 : data.toDouble(&isNumber);
    return isNumber && inRegister(field, number, unit) == field.number(record);
}

// A text of the file, in its unit, into a record. False when it is no value of the field.
bool store(const FieldDefinition& field, QByteArray& record, const QString& text, double unit = 1) {
    const QString value = text.trimmed();
    if (field.type == FieldType::Boolean)
        return field.setNumber(record, QStringList{"1", "true", "on", "yes", "t"}.contains(value));
    if (field.isText())
        return Text::encode(value).size() <= field.size && field.setText(record, value);
    if (field.type == FieldType::Date)
        return field.setText(record, value.left(10)); // a time may stand behind it
    const std::optional<double> number = value.isEmpty() ? 0 : Numbers::parse(value);
    return number && field.setNumber(record, inRegister(field, *number, unit));
}

double unitOf(int field) {
    static const std::vector<double> units = [] {
        std::vector<double> all;
        for (const FieldDefinition& one : Avd::definition().fields)
            all.push_back(handheldField(one.name).unit);
        return all;
    }();
    return units[size_t(field)];
}

// Means and totals of the stand that its species follow.
struct Total {
    int total, first; // places of the field and of the first species'
    bool shared;      // each species has its share of it
};
const std::vector<Total>& totals() {
    const auto place = [](const char* name) { return Avd::definition().indexOf(QString::fromLatin1(name)); };
    static const std::vector<Total> all{{place("DIAM"), place("DIAMTSL1"), false},
                                        {place("HOJD"), place("HTSL1"), false},
                                        {place("GYTA"), place("GYTSL1"), true},
                                        {place("STAM"), place("STAMTSL1"), true}};
    return all;
}
constexpr int species = 6, measureComment = 11;

// As a handheld shows it: without RTF, whatever its line ends.
QString plain(const QString& text) {
    return Rtf::toPlainText(text).remove(u'\r').trimmed();
}

bool isOf(const Total& total, const HandheldValue& value) {
    return value.field >= total.first && value.field < total.first + species;
}

void spread(const Total& total, QByteArray& record) {
    const std::vector<FieldDefinition>& fields = Avd::definition().fields;
    const double value = fields[size_t(total.total)].number(record);
    const bool whole = fields[size_t(total.first)].type == FieldType::Smallint;
    for (int n = 0; n < species; ++n) {
        const int share = rowOf<Avd>(record).TSL[n];
        const double own = share < 1 ? 0 : total.shared ? value * share / 100 : value;
        fields[size_t(total.first + n)].setNumber(record, whole ? Numbers::roundHalfAway(own) : own);
    }
}

// What a file changes in a stand: fields by their place, and these.
enum { AllOfIt = -1, Number = -2, PastMeasures = -3, FirstText = -100 };
struct Touched {
    StandKey key; // in the register
    bool isHere;
    QSet<int> parts = {};
};

// An import has spread the stand's mean over its species: nobody has changed their figures here.
bool wasSpread(const FieldDefinition& field, const QByteArray& here, const QByteArray& sent) {
    const std::vector<FieldDefinition>& fields = Avd::definition().fields;
    const auto place = int(&field - fields.data());
    for (const Total& total : totals())
        if (place >= total.first && place < total.first + species) {
            const FieldDefinition& mean = fields[size_t(total.total)];
            QByteArray spreadHere = here;
            spread(total, spreadHere);
            return mean.number(here) == mean.number(sent) && field.number(here) == field.number(spreadHere);
        }
    return false;
}

// Figures of the file that are nobody's: they follow from the others.
bool isCalculated(const FieldDefinition& field, const Avd& stand) {
    static const QStringList always{QStringLiteral("BONITET"), QStringLiteral("TILLV"), QStringLiteral("ls_age"),
                                    QStringLiteral("UTGV1"),   QStringLiteral("UTGV2"), QStringLiteral("UTGV3"),
                                    QStringLiteral("UTGV4")};
    return always.contains(field.name) || field.name == (stand.M3SKTYP ? u"VOLHA" : u"VOLTOT");
}

bool isMarked(const HandheldStand& stand, size_t offset) {
    return std::any_of(stand.values.begin(), stand.values.end(), [offset](const HandheldValue& value) {
        return value.how == HandheldValue::Marked &&
               size_t(Avd::definition().fields[size_t(value.field)].offset) == offset;
    });
}

class Merge {
public:
    Merge(const HandheldFile& file, TDataModule1& plan) : file_(file), plan_(plan), basis_(plan.basis()), rows_(plan) {}

    std::optional<Merged> run(const std::vector<size_t>& keeps, std::vector<Files::Lock>& sheets) {
        if (!mergeAll(keeps))
            return std::nullopt;
        renumber();
        sheets.clear();
        done_.map = rows_.commit(done_.renamed);
        return std::move(done_);
    }
    // By their place in the file. Nothing is changed. `sent`: the file is what went out, and the register newer.
    std::optional<std::map<size_t, Touched>> look(bool sent = false) {
        sent_ = sent;
        return mergeAll({}) ? std::optional(std::move(touched_)) : std::nullopt;
    }

private:
    bool mergeAll(const std::vector<size_t>& keeps) {
        LongRun progress(QStringLiteral("Uppdaterar beståndsuppgifter..."), qint64(file_.stands.size()));
        for (size_t i = 0; i < file_.stands.size(); ++i) {
            const qsizetype problems = done_.problems.size();
            const bool stays = std::binary_search(keeps.begin(), keeps.end(), i);
            at_ = i;
            if (!stays)
                merge(file_.stands[i]);
            if (stays || done_.problems.size() > problems)
                done_.passedOver.push_back(i);
            if (!progress.step())
                return false;
        }
        return true;
    }
    void merge(const HandheldStand& stand);
    void touch(const StandKey& key, bool isHere, int part) {
        touched_.try_emplace(at_, Touched{key, isHere}).first->second.parts += part;
    }
    void remove(const StandKey& key);
    std::optional<StandKey> find(const HandheldStand& stand);
    void renumber();
    void setValues(const HandheldStand& stand, QByteArray& record, bool isNew);
    bool set(QByteArray& record, const HandheldValue& value) const; // false: it is no value of the field
    bool hasText(const StandKey& key, int type);
    bool setText(const HandheldStand& stand, const StandKey& key, int type, const QString& text);
    bool setMeasure(const HandheldStand& stand, const StandKey& key, const PastMeasure& measure,
                    std::vector<qint64>& taken);

    void tell(const QString& problem) { done_.problems += problem; }

    const HandheldFile& file_;
    TDataModule1& plan_;
    const CalculationBasis basis_;
    StandRows rows_;
    Merged done_;
    struct Renumbered {
        KeyChange key;
        size_t stand; // of the file
    };
    std::vector<Renumbered> renumbered_;
    size_t at_ = 0;
    std::map<size_t, Touched> touched_;
    bool sent_ = false;
};

QString nameOf(const StandKey& key) { // begins a message
    QString name = standName(key);
    name[0] = name[0].toUpper();
    return name;
}

// The number that a stand has on the handheld now; `objekt` has the one it went out with.
StandKey numberNow(const HandheldStand& stand, StandKey key) {
    for (const HandheldValue& value : stand.values)
        if (value.field >= StandKey::SKIFTE && value.field <= StandKey::AVDSKIKT &&
            value.how >= HandheldValue::Changed && !value.data.trimmed().isEmpty())
            key.set(StandKey::Part(value.field), value.text());
    return key;
}

// Makes the stand current in rows_.stands. Older files name every stand with KOD 0; one that an earlier import has
// renumbered has its new number.
std::optional<StandKey> Merge::find(const HandheldStand& stand) {
    const StandKey known = stand.key, old = known.with(StandKey::KOD, u"0"), now = numberNow(stand, known);
    for (const StandKey& one : {known, old, now}) {
        const RegisterStatus found = rows_.stands.equal(0, one.values());
        if (found == RegisterStatus::Ok)
            return one;
        if (found != RegisterStatus::KeyNotFound)
            CheckRegister(rows_.stands, found);
    }
    if (rows_.stands.equal(0, known.values(StandKey::TRAKT)) == RegisterStatus::Ok) // no two stands have one number
        return StandKey::ofRecord(rows_.stands.record());
    return std::nullopt;
}

// Stands may change places. One whose new number is another's keeps its own.
void Merge::renumber() {
    for (size_t before = renumbered_.size() + 1; renumbered_.size() < before;) {
        before = renumbered_.size();
        QSet<StandKey> leaving, arriving;
        for (const Renumbered& one : renumbered_)
            leaving.insert(one.key.from);
        std::erase_if(renumbered_, [&](const Renumbered& one) {
            const bool taken = arriving.contains(one.key.to) || rows_.isTaken(one.key, leaving);
            arriving.insert(one.key.to);
            if (taken) {
                tell(QStringLiteral("%1 kan inte få sitt nya nummer: det finns redan ett %2")
                         .arg(nameOf(one.key.from), standName(one.key.to)));
                done_.passedOver.push_back(one.stand);
            }
            return taken;
        });
    }
    std::sort(done_.passedOver.begin(), done_.passedOver.end());
    std::vector<KeyChange> changes;
    QSet<StandKey> chosen;
    for (const Renumbered& one : renumbered_) {
        changes.push_back(one.key);
        done_.newNames[one.stand] = one.key.to;
        chosen.insert(one.key.from);
    }
    addLayers(changes, chosen, plan_);
    rows_.rename(changes, StandRows::Map::StaysAsItIs);
    done_.renamed.insert(done_.renamed.end(), changes.begin(), changes.end());
}

void Merge::remove(const StandKey& key) {
    for (const StandKey& part : withLayers(key, plan_))
        rows_.remove(part);
    ++done_.deleted;
}

void Merge::merge(const HandheldStand& stand) {
    if (stand.origin == HandheldStand::NumberTaken || stand.origin == HandheldStand::NewNumberTaken) {
        if (!stand.marks.empty() && !stand.deleted)
            tell((stand.origin == HandheldStand::NumberTaken
                      ? QStringLiteral("%1 är borttaget här, och ett annat har fått dess nummer: det läses inte in")
                      : QStringLiteral("%1 är nytt i handdatorn, men här har ett äldre det numret: det läses inte in "
                                       "förrän det äldre har fått ett annat"))
                     .arg(nameOf(stand.key)));
        return;
    }
    std::optional<StandKey> known = find(stand);
    if (known && stand.replaces) {
        for (const StandKey& part : withLayers(*known, plan_))
            if (part == *known || std::none_of(file_.stands.begin(), file_.stands.end(),
                                               [&](const HandheldStand& other) { return other.key == part; }))
                rows_.remove(part);
        known.reset();
    }
    if (stand.deleted) {
        if (known)
            touch(*known, true, AllOfIt), remove(*known);
        return;
    }
    if (stand.values.empty() && stand.texts.empty())
        return;
    if (!known && stand.values.empty())
        return tell(QStringLiteral("%1 finns inte: texten därifrån läses inte in").arg(nameOf(stand.key)));

    const StandKey key = known.value_or(numberNow(stand, stand.key)), now = numberNow(stand, key);
    if (!known && (key.propertyHead() != plan_.PropertyKeyHead() || key.part(StandKey::SKIFTE).isEmpty() ||
                   key.part(StandKey::AVDNR).isEmpty()))
        return tell(QStringLiteral("Kunde inte skapa nya beståndet ") + stand.objekt);
    const QByteArray before = known ? rows_.stands.record() : rows_.newStand(key);
    QByteArray record = before;
    setValues(stand, record, !known);
    // A comment that has no text of its own is the stand's short note. That follows it, as far as it has room.
    const QString note = rowOf<Avd>(before).NOT.text().trimmed();
    const auto shortened = [](const QString& text) {
        return plain(text).replace(u'\n', u' ').left(decltype(Avd::NOT)::size).trimmed();
    };
    for (const auto& [type, text] : stand.texts)
        if (type == measureComment && !note.isEmpty() && shortened(HtmlTillRtf(text)) != note &&
            (!hasText(key, type) ||
             shortened(Tillreg::definition().find(u"FRITEXT")->text(rows_.texts.record())) == note))
            reinterpret_cast<Avd*>(record.data())->NOT.set(shortened(HtmlTillRtf(text)));
    // Who gives one of the two volumes makes it the one that counts.
    if (const bool total = isMarked(stand, offsetof(Avd, VOLTOT));
        total != isMarked(stand, offsetof(Avd, VOLHA)) && total != bool(rowOf<Avd>(before).M3SKTYP)) {
        reinterpret_cast<Avd*>(record.data())->M3SKTYP = total;
        if (known)
            touch(key, true, total ? offsetof(Avd, VOLHA) : offsetof(Avd, VOLTOT)); // it counted so far
    }
    const bool differs = record != before;
    if (!known)
        touch(key, false, AllOfIt);
    else if (differs)
        for (const FieldDefinition& field : Avd::definition().fields)
            if (memcmp(record.data() + field.offset, before.data() + field.offset, size_t(field.size)) != 0 &&
                !isCalculated(field, rowOf<Avd>(before)) && !(sent_ && wasSpread(field, before, record)))
                touch(key, true, field.offset);
    if (known)
        Measures::clearOldEconomy(*reinterpret_cast<Avd*>(record.data()), rowOf<Avd>(before));
    if (differs)
        basis_.calculate(*reinterpret_cast<Avd*>(record.data()));
    bool changed = record != before;
    if (changed || !known)
        rows_.store(record);
    if (key != now)
        touch(key, true, Number), renumbered_.push_back({{key, now}, at_}), changed = true;
    else if (known && key != stand.key && key != stand.key.with(StandKey::KOD, u"0"))
        done_.renamed.push_back({stand.key, key}), done_.newNames[at_] = key; // the map had not followed yet
    for (const auto& [type, text] : stand.texts)
        if (setText(stand, key, type, text))
            touch(key, known.has_value(), FirstText - type), changed = true;
    std::vector<qint64> taken;
    for (const PastMeasure& measure : stand.history)
        if (setMeasure(stand, key, measure, taken))
            touch(key, known.has_value(), PastMeasures), changed = true;
    if (!known && key != stand.key) // it got another number before it came here
        done_.renamed.push_back({stand.key, key}), done_.newNames[at_] = key;
    done_.added += !known;
    done_.changed += known && changed;
}

// ---- figures --------------------------------------------------------------------------------------------------------

void Merge::setValues(const HandheldStand& stand, QByteArray& record, bool isNew) {
    const QByteArray before = record;
    for (const HandheldValue& value : stand.values)
        if ((isNew || value.how != HandheldValue::Unchanged) && !set(record, value))
            tell(QStringLiteral("%1: \"%2\" är inget giltigt värde för %3")
                     .arg(nameOf(stand.key), value.text(),
                          plan_.TableAVD.fields()[size_t(value.field)]->displayLabel()));
    // Species that the handheld has figures for keep those, but a mean that somebody has given there is for all.
    const auto isGiven = [&](const Total& total) {
        return isMarked(stand, Avd::definition().fields[size_t(total.total)].offset);
    };
    const auto hasOwn = [&](const Total& total) {
        const bool asTheyAre = (isNew || file_.all) && !isGiven(total);
        return std::any_of(stand.values.begin(), stand.values.end(), [&](const HandheldValue& value) {
            return isOf(total, value) && (asTheyAre || value.how == HandheldValue::Marked);
        });
    };
    const bool any = std::any_of(totals().begin(), totals().end(), hasOwn);
    for (const Total& total : totals())
        if (const FieldDefinition& field = Avd::definition().fields[size_t(total.total)];
            field.number(record) != field.number(before) && !(file_.all && !isGiven(total) ? any : hasOwn(total)))
            spread(total, record);
}

bool Merge::set(QByteArray& record, const HandheldValue& value) const {
    const Field& field = *plan_.TableAVD.fields()[size_t(value.field)];
    const FieldDefinition& definition = field.definition();
    if (definition.offset < StandKey::length || isStored(definition, record, value.data, unitOf(value.field)))
        return true; // for new numbers see renumber()
    const QString text = value.text();
    if (definition.name == QLatin1String("SENASTDATUM"))
        return true; // today, when anything has changed
    QByteArray changed = record;
    if (!store(definition, changed, field.storedForm ? field.storedForm(text) : text, unitOf(value.field)) ||
        !field.refusal(changed, record).isEmpty())
        return false;
    record = changed;
    return true;
}

// ---- notes and past measures ----------------------------------------------------------------------------------------

bool Merge::hasText(const StandKey& key, int type) {
    const RegisterStatus found = rows_.texts.equal(0, key.values() << type);
    if (found != RegisterStatus::KeyNotFound)
        CheckRegister(rows_.texts, found);
    return found == RegisterStatus::Ok;
}

// A text as the handheld got it keeps its letters' looks.
bool Merge::setText(const HandheldStand& stand, const StandKey& key, int type, const QString& text) {
    static const FieldDefinition& field = *Tillreg::definition().find(u"FRITEXT");
    const bool there = hasText(key, type);
    QString wanted = HtmlTillRtf(text);
    if (wanted.contains(QLatin1String("\\fnil\\fcharset0\\fprq0 Tahoma;}")))
        wanted.replace(wanted.indexOf(QLatin1String("Tahoma")), 6, standSettings().typsnitt);
    const QString now = there ? field.text(rows_.texts.record()) : QString();
    if (now == wanted || (there && plain(now) == plain(wanted) && !Rtf::isRtf(wanted)))
        return false;
    if (!there && type == measureComment && plain(wanted) == rows_.stands.row<Avd>().NOT.text().trimmed())
        return false;
    if (Text::encode(wanted).size() > field.longest) {
        tell(QStringLiteral("%1: texten är för lång").arg(nameOf(stand.key)));
        return false;
    }
    if (wanted.isEmpty()) {
        CheckRegister(rows_.texts, rows_.texts.remove());
        return true;
    }
    QByteArray record = there ? rows_.texts.record() : Tillreg::definition().emptyRecord();
    key.store(record.data());
    reinterpret_cast<Tillreg*>(record.data())->TYP = qint16(type);
    field.setText(record, wanted);
    CheckRegister(rows_.texts, there ? rows_.texts.update(record) : rows_.texts.insert(record));
    return true;
}

// A measure is known by its date and code; of two equal ones each is its own.
bool Merge::setMeasure(const HandheldStand& stand, const StandKey& key, const PastMeasure& measure,
                       std::vector<qint64>& taken) {
    QByteArray record = Historik::definition().emptyRecord();
    key.store(record.data());
    const auto refuse = [&](const QString& why) {
        tell(QStringLiteral("Historikuppgift ignorerad -- \r\nÅtgärd %1 för %2\r\n%3")
                 .arg(rowOf<Historik>(record).HISKOD)
                 .arg(standName(stand.key), why));
        return false;
    };
    static const FieldDefinition& note = *Historik::definition().find(u"NOTERING");
    if (!store(note, record, measure.note))
        return refuse(QStringLiteral("Noteringen är för lång: högst %1 tecken får plats").arg(note.size));
    for (const HandheldValue& value : measure.values)
        if (const FieldDefinition& field = Historik::definition().fields[size_t(value.field)];
            field.offset >= StandKey::length && !store(field, record, value.text()))
            return refuse(QStringLiteral("\"%1\" är inget giltigt värde för %2").arg(value.text(), field.label));
    const Historik wanted = rowOf<Historik>(record);
    if (!wanted.HISDATE.date().isValid())
        return refuse(QStringLiteral("Den har inget datum."));

    RegisterWalk walk(rows_.history);
    for (bool more = walk.find(key.values()); more && StandKey::ofRecord(walk.record()) == key; more = walk.next()) {
        const Historik& row = walk.row<Historik>();
        if (row.HISDATE.date() != wanted.HISDATE.date() || row.HISKOD != wanted.HISKOD ||
            std::find(taken.begin(), taken.end(), walk.position()) != taken.end())
            continue;
        taken.push_back(walk.position());
        QByteArray known = walk.record().toByteArray();
        Historik& known_ = *reinterpret_cast<Historik*>(known.data());
        known_.AREAL = wanted.AREAL, known_.VOLYM = wanted.VOLYM, known_.ENHET = wanted.ENHET;
        if (!isAsSent(known_.NOTERING.text().trimmed(), wanted.NOTERING.text().trimmed()))
            known_.NOTERING = wanted.NOTERING;
        if (known == walk.record())
            return false;
        CheckRegister(rows_.history, rows_.history.goTo(walk.position()));
        CheckRegister(rows_.history, rows_.history.update(known));
        return true;
    }
    for (const auto& field : plan_.TableHIS.fields())
        if (const QString why = field->refusal(record, Historik::definition().emptyRecord()); !why.isEmpty())
            return refuse(why);
    CheckRegister(rows_.history, rows_.history.insert(record));
    taken.push_back(rows_.history.position());
    return true;
}

} // namespace

std::optional<Merged> mergeStands(const HandheldFile& file, TDataModule1& plan, const std::vector<size_t>& keeps,
                                  std::vector<Files::Lock>&& sheets) {
    return Merge(file, plan).run(keeps, sheets);
}

std::optional<Clashes> findClashes(const HandheldFile& file, const HandheldFile* sent, TDataModule1& plan) {
    const auto coming = Merge(file, plan).look();
    if (!coming)
        return std::nullopt;
    Clashes clashes;
    if (!sent) {
        for (const auto& [stand, touched] : *coming)
            if (touched.isHere || file.stands[stand].marks.empty()) { // else it is a new one
                clashes.stands.push_back(stand);
                if (touched.isHere && file.stands[stand].origin == HandheldStand::MadeThere)
                    clashes.twins.push_back(stand);
            }
        return clashes;
    }
    // What differs here from the file that went out, in the same stands.
    QSet<StandKey> keys;
    for (const auto& [stand, touched] : *coming)
        keys << touched.key << file.stands[stand].key;
    HandheldFile then{.isPlan = true, .all = true};
    for (const HandheldStand& stand : sent->stands)
        if (stand.origin == HandheldStand::Sent &&
            (keys.contains(stand.key) || keys.contains(numberNow(stand, stand.key)))) {
            then.stands.push_back(stand);
            then.stands.back().deleted = false;
        }
    const auto differing = Merge(then, plan).look(true);
    if (!differing)
        return std::nullopt;
    QHash<StandKey, QSet<int>> changed;
    for (const auto& [stand, touched] : *differing)
        changed[touched.key] = touched.parts;
    for (const auto& [stand, touched] : *coming) {
        const bool wasSent = file.stands[stand].origin != HandheldStand::MadeThere;
        const QSet<int> here = changed.value(touched.key);
        int* count = nullptr;
        if (!touched.isHere)
            count = wasSent ? &clashes.deleted : nullptr;
        else if (!wasSent)
            clashes.twins.push_back(stand), clashes.stands.push_back(stand);
        else if (here.intersects(touched.parts) || (!here.isEmpty() && touched.parts.contains(AllOfIt)))
            count = &clashes.changed;
        if (count)
            ++*count, clashes.stands.push_back(stand);
    }
    return clashes;
}
