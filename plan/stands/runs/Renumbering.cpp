#include "plan/stands/runs/Renumbering.h"

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/kvstod2.h"
#include "plan/data/property/FileSwap.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/StandMap.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"

#include <QScopeGuard>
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
    QByteArray record = Omnumrering::definition().emptyRecord();
    for (const NumberedStand& stand : stands) {
        stand.from.store(record.data());
        stand.to.store(record.data() + StandKey::length);
        CheckRegister(table, table.insert(record));
    }
    CheckRegister(table, transaction.commit());
}

static std::vector<KeyChange> changesIn(const QString& path) {
    std::vector<KeyChange> changes;
    for (RegisterWalk walk(path, Omnumrering::definition()); walk.next();)
        changes.push_back(
            {StandKey::ofRecord(walk.record()), StandKey::ofRecord(walk.record().sliced(StandKey::length))});
    return changes;
}

// Texts of the property and its parcels go by the property's own key.
static void keyPropertyTexts(const QString& path, const Fast& property) {
    Register texts;
    CheckRegister(texts, texts.open(path, Tillreg::definition()));
    RegisterTransaction transaction(texts);
    CheckRegister(texts, transaction.status());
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
    CheckRegister(texts, transaction.commit());
}

// The first stand whose new key another one before it has already.
static QString repeated(const std::vector<KeyChange>& changes) {
    QSet<StandKey> seen;
    for (const KeyChange& change : changes) {
        if (seen.contains(change.to))
            return QStringLiteral("\r\nFlera bestånd får numret %1/%2.%3")
                .arg(change.to.part(StandKey::SKIFTE), change.to.part(StandKey::AVDNR),
                     change.to.part(StandKey::AVDDEL));
        seen.insert(change.to);
    }
    return {};
}

static bool renumber(TDataModule1& plan, std::vector<KeyChange>& changes, int avtTyp, bool changeMap) {
    const auto file = [&](const char* name) { return FastighetsFil(QString::fromLatin1(name), plan.project()); };
    const auto cleared = qScopeGuard([&] {
        for (const char* name : {"AVD.TMP", "HIS.TMP", "TLG.TMP"})
            Files::remove(file(name));
    });
    try {
        const RunScope scope(plan);
        plan.tellSupportLibrary();
        changes = changesIn(NummerFil(plan));
        create(file("AVD.TMP"), Avd::definition());
        create(file("HIS.TMP"), Historik::definition());
        create(file("TLG.TMP"), Tillreg::definition());

        const int stands = int(plan.AvdAntal()), renumbered = OmnumreringAvd(nullptr);
        if (renumbered != stands) {
            ShowError(QStringLiteral("Omnumrering av bestånden misslyckades!\r\nBestånd nummer %1[%2] i ordningen "
                                     "orsakade något fel")
                          .arg(std::max(renumbered, 0) + 1)
                          .arg(stands) +
                      repeated(changes));
            return false;
        }
        const int history = OmnumreringHis(nullptr);
        if (history < 0 || history != plan.TableHIS.recordCount()) {
            ShowError(QStringLiteral("Omnumrering av historik misslyckades (eller så fanns det ingen historik)!"));
            return false;
        }
        if (OmnumreringTlg(nullptr) != plan.TableTLG.recordCount()) {
            ShowError(QStringLiteral("Omnumrering av fritexter misslyckades!"));
            return false;
        }
        if (plan.TableFAST.row<Fast>().MULTIPLAN <= 1)
            keyPropertyTexts(file("TLG.TMP"), plan.TableFAST.row<Fast>());

        // All registers are ready: from here on it is renaming, and the map.
        Table* const tables[] = {&plan.TableAVD, &plan.TableHIS, &plan.TableHIS2, &plan.TableTLG};
        const auto opened = qScopeGuard([&] {
            guarded(QStringLiteral("Omnumrering"), [&] {
                for (Table* table : tables)
                    table->open();
            });
        });
        for (Table* table : tables)
            table->close();
        RegisterSwap swap(file(""));
        swap.replace(plan.TableAVD.path(), file("AVD.TMP"), file("AVD.DEL"));
        swap.replace(plan.TableHIS.path(), file("HIS.TMP"), file("HIS.DEL"));
        swap.replace(plan.TableTLG.path(), file("TLG.TMP"));
        RegisterTransaction property(plan.TableFAST.cursor());
        CheckRegister(plan.TableFAST.cursor(), property.status());
        if (plan.TableFAST.row<Fast>().AVTTYP != avtTyp) {
            plan.TableFAST.edit();
            plan.TableFAST.field(u"AVTTYP").setInteger(avtTyp);
            plan.TableFAST.post();
        }
        if (changeMap && renameMapAreas && !renameMapAreas(changes))
            return false;
        if (const RegisterStatus status = property.commit(); status != RegisterStatus::Ok) {
            for (KeyChange& change : changes)
                std::swap(change.from, change.to);
            if (changeMap && renameMapAreas)
                renameMapAreas(changes);
            CheckRegister(plan.TableFAST.cursor(), status);
        }
        swap.commit();
        return true;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Omnumreringen misslyckades.\n") + error.text());
        return false;
    }
}

bool Omnumrera(TDataModule1& plan, int avtTyp, bool changeMap) {
    std::vector<KeyChange> changes;
    if (!renumber(plan, changes, avtTyp, changeMap))
        return false;
    tellKeysChanged(changes, plan); // now that all registers are open again
    plan.TableAVD.refresh();        // a selection shows its stands by their new keys
    return true;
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
        if (area.key.trimmed().isEmpty() || key.layer() != 0 || known.contains(key))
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
