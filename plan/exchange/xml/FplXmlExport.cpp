#include "plan/exchange/xml/FplXmlExport.h"

#include "common/CodeLists.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/Version.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/RowsOfStand.h"
#include "plan/exchange/handheld/HandheldFields.h"
#include "plan/exchange/xml/XMLWriterHelper.h"
#include "plan/stands/settings/StandSettings.h"
#include "platform/base/Dates.h"
#include "platform/base/FileError.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/rtf/Rtf.h"

namespace {

constexpr int historyRows = 10; // of a stand, at most

struct TextCategory {
    int type;
    QString name;
};
const TextCategory propertyTexts[] = {
    {24, QStringLiteral("allmänt")}, {25, QStringLiteral("produktionsmål")}, {26, QStringLiteral("naturvård")}};
const TextCategory standTexts[] = {{0, QStringLiteral("notering")},
                                   {4, QStringLiteral("naturvård")},
                                   {10, QStringLiteral("produktionsmål")},
                                   {11, QStringLiteral("åtgärdskommentar")}};

void startDocument(TXmlWriter& xml) {
    const VersionInfo& version = GetVersionInfo();
    xml.AddAttribute("version", u"2.3");
    xml.AddAttribute("date", Dates::isoDate(QDate::currentDate()));
    xml.AddAttribute("application", version.product);
    xml.AddAttribute(
        "application-version",
        QStringLiteral("%1.%2.%3.%4").arg(version.major).arg(version.minor).arg(version.release).arg(version.build));
    xml.AddAttribute("author", version.product);
    xml.AddAttribute("author-email", {});
    xml.PushOptimize();
}

// ---- settings, lists and code registers ----

void writeSettings(TXmlWriter& xml) {
    xml.StartElement("settings");
    xml.StartElement("rich_edit");
    xml.AddAttribute("font", standSettings().typsnitt);
    xml.AddIntegerAttribute("points", standSettings().typsnittStorlek);
    xml.EndElement();
    xml.EndElement();
}

void writeList(TXmlWriter& xml, const char* type, const QStringList& items) {
    xml.StartElement("list");
    xml.AddAttribute("type", QString::fromLatin1(type));
    xml.AddList(items);
    xml.EndElement();
}

QStringList lowered(QStringList items) {
    for (QString& item : items)
        item = Text::lower(item);
    return items;
}

void writeLists(TXmlWriter& xml) {
    static const std::pair<const char*, const char*> lists[] = {{"vegetation", "CSV_VEGETATIONSTYPER"},
                                                                {"fuktighetsklass", "CSV_FUKTIGHETSKLASSER"},
                                                                {"grundforhallande", "CSV_GRUNDFORHALLANDEN"},
                                                                {"lutningsklass", "CSV_LUTNINGSKLASSER"},
                                                                {"atgardsenheter", "CSV_ATGARDS_ENHETER"},
                                                                {"naturvarden", "CSV_NATURVARDEN"},
                                                                {"bestandsnummer", "CSV_BESTANDSNUMMERTYPER"},
                                                                {"tillvaxt", "CSV_TILLVAXTSTYPER"},
                                                                {"systemkod", "CSV_SYSTEMKODSTYPER"},
                                                                {"diameter", "CSV_DIAMETERTYPER"},
                                                                {"hojd", "CSV_HOJDTYPER"},
                                                                {"barighet", "CSV_BARIGHETSTYPER"},
                                                                {"jordart", "CSV_JORDARTER"},
                                                                {"ytstruktur", "CSV_YTSTRUKTURER"},
                                                                {"markslag", "CSV_MARKSLAG"},
                                                                {"naturtyp", "CSV_NATURTYPER"},
                                                                {"brandklass", "CSV_BRANDKLASSER"},
                                                                {"atgardsenhet", "CSV_ATGARDS_ENHETER"}};
    const auto list = [](const char* name) {
        return CodeLists::fromIni(QStringLiteral("export xml"), QString::fromLatin1(name));
    };
    xml.StartElement("lists");
    writeList(xml, "huggningsklass", list("CSV_HUGGNINGSKLASSER"));
    writeList(xml, "malklass", lowered(list("CSV_MALKLASSER")));
    writeList(xml, "skikt", lowered(list("CSV_SKIKT")));
    writeList(xml, "atgardsalternativ", {"=", "G=g", "H=h", "L=l", "F=f", "Y=y", "P=p", "U=u", "A=a"});
    for (const auto& [type, name] : lists)
        writeList(xml, type, lowered(list(name)));
    writeList(xml, "atgardsklass", lowered(CodeLists::CuttingClasses()));
    writeList(xml, "legendstorlek", lowered(list("CSV_LEGENDSTORLEKAR")));
    writeList(xml, "tradkvalitet", lowered(list("CSV_TSL_KVALITETER")));
    writeList(xml, "agoslagsgrupp", lowered(list("CSV_AGOSLAG_GRUPPKOD")));
    writeList(xml, "beskrivningsklass", lowered(CodeLists::list(QStringLiteral("CSV_BESKRIVNING_KLASS"))));
    writeList(xml, "texter", lowered(list("CSV_PDX_AVD_TLG")));
    xml.EndElement();
}

void writeCodeRegisters(TXmlWriter& xml, const TDataModule1& plan) {
    xml.StartElement("support-tables");
    for (const auto& [name, table] : {std::pair("bonitet", &plan.TableBONITET),
                                      {"tsl", &plan.TableTREE},
                                      {"beskrivning", &plan.TableDESCRIPT},
                                      {"atgard", &plan.TableCUT},
                                      {"agoslag", &plan.TableLANDUSE},
                                      {"lan", &plan.TableCOUNTY},
                                      {"resurs", &plan.TableRESURS},
                                      {"sortiment", &plan.TableSORTI}})
        XMLWriterHelper::WriteAllFields(*table, xml, QString::fromLatin1(name));
    xml.EndElement();
}

// What one needs in the forest.
void writeHandheldRegisters(TXmlWriter& xml, const TDataModule1& plan) {
    using namespace XMLWriterHelper;
    xml.StartElement("support-tables");
    WriteTable(plan.TableBONITET, xml, QStringLiteral("bonitet"), {.fields = {"h100"}, .keepCase = true});
    WriteSomeFields(plan.TableTREE, xml, QStringLiteral("tsl"), false, {"kod", "namn"});
    WriteTable(plan.TableDESCRIPT, xml, QStringLiteral("beskrivning"),
               {.fields = {plan.KdosystemBeskFieldname(), "beskrivning", "agoslag", "kategori"}, .onlyWhere = "COLOR"});
    WriteTable(plan.TableCUT, xml, QStringLiteral("atgard"),
               {.fields = {plan.KdosystemCutFieldname(), "atgnamn"}, .onlyWhere = "BidragAktivt"});
    WriteSomeFields(plan.TableLANDUSE, xml, QStringLiteral("agoslag"), false, {"agoslagskod", "landuse", "gruppkod"});
    WriteNatureValues(xml, VegetationZone());
    xml.EndElement();
}

// ---- the property and its stands ----

class PropertyWriter {
public:
    PropertyWriter(TXmlWriter& xml, const TDataModule1& plan, bool handheld, bool plainTexts)
        : xml_(xml), plan_(plan), plainTexts_(plainTexts), history_(plan.TableHIS), texts_(plan.TableTLG),
          text_(plan.TableTLG.findField(u"FRITEXT")) {
        const auto add = [&](const HandheldField& field) {
            columns_.push_back({plan.TableAVD.findField(field.field), field.attribute.toLatin1(), field.unit});
        };
        if (handheld)
            std::for_each(handheldFields().begin(), handheldFields().end(), add);
        else
            for (const auto& field : plan.TableAVD.fields())
                add(handheldField(field->name()));
        for (const char* name : {"HISKOD", "AREAL", "VOLYM", "HISDATE", "ENHET"}) {
            const Field* field = plan.TableHIS.findField(QString::fromLatin1(name));
            past_.push_back({field, XMLWriterHelper::attributeName(*field), 1});
        }
    }

    void writeInformation() {
        const Fast property = plan_.TableFAST.isEmpty() ? Fast{} : plan_.TableFAST.row<Fast>();
        xml_.StartElement("information");
        xml_.AddAttribute("beteckning", property.FASTIGHETSBETECKNIN.text());
        xml_.AddBooleanAttribute("prioritetstyp", property.PRIORITET);
        xml_.AddBooleanAttribute("tradandelsenhet", property.ANDELAR);
        xml_.AddIntegerAttribute("ar", property.YEAR);
        xml_.AddIntegerAttribute("lan", property.LANKOD);
        xml_.AddIntegerAttribute("kommun", property.KOMMUNKOD);
        xml_.AddAttribute("kommun-namn", property.KOMMUNNAMN.text());
        xml_.AddIntegerAttribute("socken", property.SOCKENKOD);
        xml_.AddAttribute("socken-namn", property.SOCKENNAMN.text());
        xml_.AddIntegerAttribute("distrikt", property.DIDTRIKTSKOD);
        xml_.StartElement("agare");
        xml_.AddAttribute("namn", property.AGARE.text());
        xml_.AddAttribute("epost", property.EMAIL.text());
        xml_.AddAttribute("adress", property.ADRESS1.text());
        xml_.AddAttribute("adress2", property.ADRESS2.text());
        xml_.AddAttribute("postort", property.POSTADRESS.text());
        xml_.AddAttribute("postnummer", property.POSTNR.text());
        xml_.StartElement("telefon");
        xml_.AddAttribute("fast", property.TELE.text());
        xml_.AddAttribute("mobil", property.MOBILTELE.text());
        xml_.EndElement();
        xml_.EndElement();
        xml_.StartElement("texter");
        for (const TextCategory& category : propertyTexts)
            if (plan_.TableTLG.isOpen())
                if (RegisterWalk walk(plan_.TableTLG.path(), plan_.TableTLG.definition());
                    walk.find(fritextKey(category.type, plan_.defaultKey()).values() << category.type))
                    writeText(category, textOf(walk.record()));
        xml_.EndElement();
        xml_.EndElement();
    }

    void writeDefinition() {
        std::vector<const Field*> fields;
        for (const auto& field : plan_.TableAVD.fields())
            fields.push_back(field.get());
        xml_.StartElement("table-definition");
        XMLWriterHelper::WriteDefinition(plan_.TableAVD, xml_, fields);
        xml_.EndElement();
    }

    void WriteObjekt(QByteArrayView stand) {
        const StandKey key = StandKey::ofRecord(stand);
        QStringList parts;
        for (int part = 0; part < StandKey::PartCount; ++part)
            parts += key.part(StandKey::Part(part)).trimmed();
        xml_.StartElement("bestand");
        xml_.AddAttribute("objekt", parts.join(u';'));
        for (const Column& column : columns_)
            write(column, stand);
        writeTexts(key, stand);
        writeHistory(key);
        xml_.EndElement();
    }

private:
    struct Column {
        const Field* field;
        QByteArray name;
        double unit;
    };

    void write(const Column& column, QByteArrayView record) {
        const Field& field = *column.field;
        const bool whole = field.type() == FieldType::Smallint || field.type() == FieldType::Integer ||
                           field.type() == FieldType::Word;
        if (column.name == "lsa") // a text there: 0 is told too
            return xml_.AddAttribute(column.name, field.definition().text(record));
        if (column.unit != 1)
            return xml_.AddFloatAttribute(column.name, field.definition().number(record) * column.unit);
        if (whole && field.minValue() < field.maxValue())
            if (const double value = field.definition().number(record);
                value < field.minValue() || value > field.maxValue())
                return;
        XMLWriterHelper::AddField(xml_, column.name, field, record);
    }

    QString textOf(QByteArrayView record) const {
        const QString text = text_->definition().text(record);
        return plainTexts_ ? Rtf::toPlainText(text) : text;
    }

    void writeText(const TextCategory& category, const QString& text) {
        if (text.isEmpty())
            return;
        xml_.StartElement("text");
        xml_.AddAttribute("category", category.name);
        xml_.AddCData(text);
        xml_.EndElement();
    }

    void writeTexts(const StandKey& key, QByteArrayView stand) {
        std::map<int, QString> found;
        for (bool more = texts_.begin(key); more; more = texts_.next())
            for (const int type = rowOf<Tillreg>(texts_.record()).TYP; const TextCategory& category : standTexts)
                if (category.type == type)
                    found.emplace(type, textOf(texts_.record()));
        const QString note = rowOf<Avd>(stand).NOT.text().trimmed();
        if (found.empty() && note.isEmpty())
            return;
        found.emplace(11, note); // where measures have no text of their own
        xml_.StartElement("texter");
        for (const TextCategory& category : standTexts)
            writeText(category, found[category.type]);
        xml_.EndElement();
    }

    void writeHistory(const StandKey& key) {
        if (!history_.begin(key))
            return;
        xml_.StartElement("historik");
        int rows = 0;
        do {
            xml_.StartElement("atgard");
            for (const Column& column : past_)
                write(column, history_.record());
            const QString note = rowOf<Historik>(history_.record()).NOTERING.text();
            if (!plainTexts_)
                xml_.AddAttribute("notering", note);
            else if (!note.trimmed().isEmpty())
                xml_.AddCData(note);
            xml_.EndElement();
        } while (++rows < historyRows && history_.next());
        xml_.EndElement();
    }

    TXmlWriter& xml_;
    const TDataModule1& plan_;
    const bool plainTexts_;
    RowsOfStand history_, texts_;
    const Field* const text_;
    std::vector<Column> columns_, past_;
};

bool writeProperty(TXmlWriter& xml, TDataModule1& plan, bool handheld, bool plainTexts, LongRun& run) {
    PropertyWriter writer(xml, plan, handheld, plainTexts);
    run.setMaximum(AntalBestand(plan));
    run.setText(QStringLiteral("Exporterar beståndsuppgifter..."));
    xml.StartElement("fastighet");
    writer.writeInformation();
    if (!handheld)
        writer.writeDefinition();
    for (RegisterWalk stands(plan.TableAVD, RegisterWalk::Shown); stands.next();) {
        writer.WriteObjekt(stands.record());
        if (!run.step())
            return false;
    }
    xml.EndElement();
    return true;
}

void commit(Files::AtomicWriter& file, const QString& path) {
    if (!file.commit())
        throw FileError(QStringLiteral("%1 kan inte skrivas: %2").arg(path, file.error()));
}

} // namespace

bool FplXmlExport::writePlan(const QString& path, TDataModule1& plan, LongRun& run) {
    Files::AtomicWriter file(path);
    {
        TXmlWriter xml("gsy", file);
        startDocument(xml);
        writeSettings(xml);
        writeLists(xml);
        writeCodeRegisters(xml, plan);
        if (!writeProperty(xml, plan, false, false, run))
            return false;
    }
    commit(file, path);
    return true;
}

bool FplXmlExport::writeForHandheld(const QString& support, const QString& property, bool plainTexts,
                                    TDataModule1& plan, LongRun& run) {
    Files::AtomicWriter supportFile(support), propertyFile(property);
    {
        TXmlWriter xml("gsy", supportFile);
        startDocument(xml);
        writeSettings(xml);
        writeLists(xml);
        writeHandheldRegisters(xml, plan);
    }
    {
        TXmlWriter xml("gsy", propertyFile);
        startDocument(xml);
        if (!writeProperty(xml, plan, true, plainTexts, run))
            return false;
    }
    commit(supportFile, support);
    commit(propertyFile, property);
    return true;
}

bool FplXmlExport::ExportXml(TDataModule1& plan) {
    const TActProjPara& project = plan.project();
    const QString setting = QStringLiteral("XMLExport"), name = project.property + QStringLiteral(".xml");
    const QString path = messages().saveFile(
        QStringLiteral("Exportera till..."),
        Paths::join(Paths::folderOf(ReadSetting(setting, FastighetsFil(name, project))), name),
        QStringLiteral("XML (*.xml);;Alla filer (*)"));
    if (path.isEmpty())
        return false;
    WriteSetting(setting, path);
    const RunScope scope(plan);
    LongRun run(QStringLiteral("Exporterar till %1...").arg(path), AntalBestand(plan));
    const bool whole = writePlan(path, plan, run);
    messages().status(whole ? QStringLiteral("%1 är skriven.").arg(path) : QStringLiteral("Export avbruten!"));
    return whole;
}
