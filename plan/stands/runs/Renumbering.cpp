#include "plan/stands/runs/Renumbering.h"

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/NumberHistory.h"
#include "plan/data/property/StandRows.h"
#include "plan/stands/StandMap.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <QHash>
#include <QSet>

QString NummerFil(TDataModule1& plan) {
    return FastighetsFil(QStringLiteral("NUMMER.btr"), plan.project());
}

static void create(const QString& path, const RecordDefinition& definition) {
    const RegisterStatus status = Register::create(path, definition, true);
    if (status != RegisterStatus::Ok)
        throw RegisterError(
            status, QStringLiteral("Kunde inte skapa %1\r\nAvbryter!\n%2").arg(path, registerStatusText(status)));
}

void SkapaNummer(TDataModule1& plan, const NumberingChoice& choice, bool selection) {
    constexpr int waterCode = 14;
    const Fast& property = plan.TableFAST.row<Fast>();
    std::vector<NumberedStand> stands;
    for (RegisterWalk walk(plan.TableAVD, selection ? RegisterWalk::Shown : RegisterWalk::All); walk.next();) {
        const Avd& row = walk.row<Avd>();
        NumberedStand stand{.from = StandKey::of(row),
                            .to = StandKey::of(row),
                            .x = row.KOORDX1,
                            .y = row.KOORDY1,
                            .water = row.AGOSLAG == waterCode};
        if (property.MULTIPLAN <= 1) {
            stand.to.set(StandKey::REGION, property.REGION.text());
            stand.to.set(StandKey::FASTID, property.FASTID.text());
            stand.to.set(StandKey::UPPDRAG, property.UPPDRAG.text());
        }
        stands.push_back(stand);
    }
    numberStands(stands, choice);

    create(NummerFil(plan), Omnumrering::definition());
    Register table;
    CheckRegister(table, table.open(NummerFil(plan), Omnumrering::definition()));
    RegisterTransaction transaction(table);
    CheckRegister(table, transaction.status());
    for (const NumberedStand& stand : stands)
        CheckRegister(table, table.insert(recordOf({stand.from, stand.to})));
    CheckRegister(table, transaction.commit());
}

static std::vector<KeyChange> changesIn(const QString& path) {
    std::vector<KeyChange> changes;
    for (RegisterWalk walk(path, Omnumrering::definition()); walk.next();)
        changes.push_back(keyChangeOf(walk.record()));
    return changes;
}

// Texts of the property and its parcels go by the property's own key.
static void keyPropertyTexts(Register& texts, const Fast& property) {
    for (const qint64 row : texts.positions()) {
        CheckRegister(texts, texts.goTo(row));
        if (!IsFastFritextTyp(texts.row<Tillreg>().TYP))
            continue;
        QByteArray record = texts.record();
        StandKey key = StandKey::ofRecord(record);
        key.set(StandKey::REGION, property.REGION.text()).set(StandKey::FASTID, property.FASTID.text());
        key.set(StandKey::UPPDRAG, property.UPPDRAG.text()).store(record.data());
        if (record != texts.record())
            CheckRegister(texts, texts.update(record));
    }
}

// What is wrong with the first stand, in register order, whose new key one before it has already; else empty.
static QString repeated(const std::vector<KeyChange>& changes, TDataModule1& plan) {
    QHash<StandKey, StandKey> newKeys;
    for (const KeyChange& change : changes)
        newKeys.insert(change.from, change.to);
    QSet<StandKey> seen;
    for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        const StandKey old = StandKey::ofRecord(walk.record()), key = newKeys.value(old, old);
        if (seen.contains(key))
            return QStringLiteral("Omnumrering av bestånden misslyckades!\r\nBestånd nummer %1[%2] i ordningen "
                                  "orsakade något fel\r\nFlera bestånd får numret %3/%4.%5")
                .arg(seen.size() + 1)
                .arg(plan.AvdAntal())
                .arg(key.part(StandKey::SKIFTE), key.part(StandKey::AVDNR), key.part(StandKey::AVDDEL));
        seen.insert(key);
    }
    return {};
}

// A register that a transaction fills with the rows of another; made when it is missing, and gone again if it fails.
class FormerRegister {
public:
    FormerRegister(const TDataModule1& plan, const char* name, const RecordDefinition& definition)
        : path_(FastighetsFil(QString::fromLatin1(name), plan.project())) {
        if (rows.open(path_, definition) == RegisterStatus::Ok)
            return;
        create(path_, definition);
        made_ = true;
        CheckRegister(rows, rows.open(path_, definition));
    }
    ~FormerRegister() {
        rows.close();
        if (made_ && !kept)
            Files::remove(path_);
    }
    FormerRegister(const FormerRegister&) = delete;
    FormerRegister& operator=(const FormerRegister&) = delete;
    Register rows;
    bool kept = false;

private:
    QString path_;
    bool made_ = false;
};

bool Omnumrera(TDataModule1& plan, int avtTyp, bool changeMap) {
    try {
        const std::vector<KeyChange> changes = changesIn(NummerFil(plan));
        if (const QString problem = repeated(changes, plan); !problem.isEmpty()) {
            ShowError(problem);
            return false;
        }
        FormerRegister formerStands(plan, "AVD.DEL", Avd::definition());
        FormerRegister formerHistory(plan, "HIS.DEL", Historik::definition());
        StandRows rows(plan, {&plan.TableFAST.cursor(), &formerStands.rows, &formerHistory.rows});
        CheckRegister(formerStands.rows, formerStands.rows.takeRowsOf(rows.stands));
        CheckRegister(formerHistory.rows, formerHistory.rows.takeRowsOf(rows.history));
        rows.rename(changes, changeMap ? StandRows::Map::Follows : StandRows::Map::StaysAsItIs);
        if (plan.TableFAST.row<Fast>().MULTIPLAN <= 1)
            keyPropertyTexts(rows.texts, plan.TableFAST.row<Fast>());
        if (plan.TableFAST.row<Fast>().AVTTYP != avtTyp) {
            plan.TableFAST.edit();
            plan.TableFAST.field(u"AVTTYP").setInteger(avtTyp);
            plan.TableFAST.post();
        }
        rows.commit();
        formerStands.kept = formerHistory.kept = true;
        return true;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Omnumreringen misslyckades.\n") + error.text());
        return false;
    }
}

// ---- the map against the stand register ----------------------------------------------------------------------------

static QString nameOf(const StandKey& key) {
    return key.part(StandKey::SKIFTE) + u' ' + key.part(StandKey::AVDNR) + u'.' + key.part(StandKey::AVDDEL);
}

static QStringList kept(TDataModule1& plan, const QStringList& lines, const char* fileName) {
    QString error;
    if (!Text::writeLines(FastighetsFil(QString::fromLatin1(fileName), plan.project()), lines, Text::CodePage::Ansi1252,
                          &error))
        ShowError(QStringLiteral("%1 kan inte sparas.\n%2").arg(QString::fromLatin1(fileName), error));
    return lines;
}

// Nothing, with the reason in `problem`, when the map cannot be read.
static std::vector<StandMap::Area> mapAreas(QStringList& problem) {
    std::vector<StandMap::Area> areas;
    if (!standMap().hasMap())
        problem << QStringLiteral("Karta saknas");
    else if (!standMap().standAreas(areas))
        problem << QStringLiteral("Kartproblem");
    return areas;
}

static QSet<StandKey> standKeys(const TDataModule1& plan) {
    QSet<StandKey> keys;
    for (RegisterWalk walk(plan.TableAVD); walk.next();)
        keys.insert(StandKey::of(walk.row<Avd>()));
    return keys;
}

QStringList TabellMotKarta(TDataModule1& plan) {
    QStringList lines;
    const std::vector<StandMap::Area> areas = mapAreas(lines);
    if (!lines.isEmpty())
        return lines;
    QSet<StandKey> onMap;
    for (const StandMap::Area& area : areas)
        onMap.insert(StandKey(area.key));
    for (RegisterWalk walk(plan.TableAVD); walk.next();)
        if (const StandKey key = StandKey::of(walk.row<Avd>()); key.layer() == 0 && !onMap.contains(key))
            lines << nameOf(key);
    if (!lines.isEmpty())
        lines.prepend(QStringLiteral("%1 bestånd fanns inte i kartan (\"ejikarta.lst\"").arg(lines.size()));
    return kept(plan, lines, "ejikarta.lst");
}

QStringList KartbestandUtanRegister(bool keysOnly, TDataModule1& plan) {
    QStringList lines;
    const std::vector<StandMap::Area> areas = mapAreas(lines);
    if (!lines.isEmpty())
        return keysOnly ? QStringList() : lines;
    const QSet<StandKey> known = standKeys(plan);
    QSet<StandKey> told;
    for (const StandMap::Area& area : areas) {
        const StandKey key(area.key);
        if (key.part(StandKey::AVDSKIKT) != u"0" || known.contains(key)) // a layer, or a lake's or a house's name
            continue;
        // Of these only the first sheet's count.
        if (key.part(StandKey::IDTYP) == u"1" && (area.sheetRow != 1 || area.sheetColumn != 1))
            continue;
        if (!keysOnly)
            lines << nameOf(key) + QStringLiteral("Blad %1:%2, symb: %3")
                                       .arg(area.sheetRow)
                                       .arg(area.sheetColumn)
                                       .arg(area.areaCode);
        else if (!told.contains(key))
            lines << key.text();
        told.insert(key);
    }
    if (keysOnly)
        return lines;
    if (!lines.isEmpty())
        lines.prepend(QStringLiteral("%1 bestånd fanns inte i beståndsregistret (\"ejireg.lst\")").arg(lines.size()));
    return kept(plan, lines, "ejireg.lst");
}
