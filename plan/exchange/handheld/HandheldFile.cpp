#include "plan/exchange/handheld/HandheldFile.h"

#include "common/CodeLists.h"
#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "plan/exchange/handheld/HandheldFields.h"
#include "plan/exchange/xml/TXMLReader.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Text.h"

#include <QHash>
#include <algorithm>

namespace {

// The fields of a register by the names that files use: the handheld's and the register's own, in lower case.
class FieldNames {
public:
    explicit FieldNames(const RecordDefinition& definition) {
        for (size_t i = 0; i < definition.fields.size(); ++i) {
            const QString& name = definition.fields[i].name;
            places_.insert(name.toLower().toLatin1(), int(i));
            places_.insert(handheldField(name).attribute.toLatin1(), int(i));
        }
        for (const HandheldField& field : handheldFields()) // those with a name of their own
            if (const int place = definition.indexOf(field.field); place >= 0)
                places_.insert(field.attribute.toLatin1(), place);
    }
    int find(QByteArrayView name) const { // -1: none
        const int place = places_.value(QByteArray::fromRawData(name.data(), name.size()), -1);
        return place >= 0 ? place : places_.value(name.toByteArray().toLower(), -1);
    }

private:
    QHash<QByteArray, int> places_;
};

// Figures that a handheld changes together.
class FieldGroups {
public:
    FieldGroups() {
        add({"TSLKOD", "TSL", "HTSL", "DIAMTSL", "GYTSL", "STAMTSL"}, 6);
        add({"CUT", "PRI", "UTGP", "TYP", "UTGV"}, 4);
    }
    const std::vector<int>* of(int field) const {
        for (const std::vector<int>& group : groups_)
            if (std::find(group.begin(), group.end(), field) != group.end())
                return &group;
        return nullptr;
    }

private:
    void add(std::initializer_list<const char*> families, int count) {
        std::vector<int>& group = groups_.emplace_back();
        for (const char* family : families)
            for (int n = 1; n <= count; ++n)
                group.push_back(Avd::definition().indexOf(QString::fromLatin1(family) + QString::number(n)));
    }
    std::vector<std::vector<int>> groups_;
};

// The type that a category of texts has in the register; -1: unknown.
int textType(const QString& category) {
    static constexpr int types[] = {0, 4, 10, 11};
    const QString name = QStringLiteral("CSV_PDX_AVD_TLG");
    for (const QStringList& names : {CodeLists::list(name), CodeLists::fromIni(QStringLiteral("export xml"), name),
                                     CodeLists::builtIn(name).split(u';')})
        for (qsizetype i = 0; i < std::min<qsizetype>(names.size(), std::size(types)); ++i)
            if (Text::sameText(names[i].trimmed(), category.trimmed()))
                return types[i];
    return -1;
}

class Reader {
public:
    Reader(HandheldFile& file, bool changesOnly) : file_(file), xml_(file.bytes) { file_.all = !changesOnly; }

    void read() {
        while (xml_.Read())
            if (xml_.kind == TXMLReader::End)
                ended();
            else if (xml_.kind != TXMLReader::Instruction)
                begun();
        file_.problem = xml_.problem();
        takeLayersAlong();
    }

private:
    QString attribute(QByteArrayView name) const {
        const TXMLReader::Attribute* found = find(name);
        return found ? found->text() : QString();
    }
    const TXMLReader::Attribute* find(QByteArrayView name) const {
        for (const TXMLReader::Attribute& attribute : xml_.attributes)
            if (attribute.name == name)
                return &attribute;
        return nullptr;
    }

    void begun() {
        if (xml_.name == "gsy") {
            file_.isPlan = true;
            oldKeys_ = attribute("version") == QLatin1String("1.00");
            file_.all = file_.all || attribute("ignore_changed_fields") == QLatin1String("1");
            Log(QStringLiteral("fastighet.xml, version: %1, Ignore_Changed_Fields: \"%2\"")
                    .arg(attribute("version"))
                    .arg(file_.all));
        } else if (xml_.name == "information") {
            file_.year = attribute("ar").toInt();
        } else if (xml_.name == "bestand") {
            beginStand();
        } else if (inStand_ && xml_.name == "text") {
            readText();
        } else if (inStand_ && xml_.name == "atgard" && file_.all) {
            readMeasure();
        }
        if (xml_.kind == TXMLReader::Empty)
            ended();
    }

    void ended() {
        if (xml_.name != "bestand" || !inStand_)
            return;
        inStand_ = false;
        if (stand_.key.layer() != 0)
            layers_.push_back({stand_.key, {begin_, xml_.to}});
        if (stand_.deleted)
            stand_.marks = {{begin_, xml_.to}};
        if (file_.all || !stand_.marks.empty())
            file_.stands.push_back(std::move(stand_));
    }

    void beginStand() {
        begin_ = xml_.from;
        inStand_ = true;
        stand_ = {.objekt = attribute("objekt")};
        if (const TXMLReader::Attribute* name = find("objekt"))
            stand_.name = {name->value.data() - file_.bytes.constData(),
                           name->value.data() - file_.bytes.constData() + name->value.size()};
        if (oldKeys_)
            stand_.objekt = QStringLiteral("0;%1;0;0").arg(stand_.objekt);
        const QStringList parts = stand_.objekt.split(u';');
        for (int part = 0; part < std::min<int>(StandKey::PartCount, int(parts.size())); ++part)
            stand_.key.set(StandKey::Part(part), parts[part].trimmed());
        if (const QString property = stand_.key.propertyHead(); !file_.properties.contains(property))
            file_.properties += property;
        stand_.deleted = !attribute("_deleted_").isEmpty();
        const TXMLReader::Attribute* changed = find("changed_fields");
        if (changed)
            stand_.marks.push_back({changed->from, changed->to});
        if (!stand_.deleted && (file_.all || (changed && !changed->value.isEmpty())))
            readValues(changed);
    }

    // Layers go with their deleted stand. Most of them carry no mark of their own.
    void takeLayersAlong() {
        std::vector<StandKey> gone;
        for (const HandheldStand& stand : file_.stands)
            if (stand.deleted && stand.key.layer() == 0)
                gone.push_back(stand.key);
        std::erase_if(file_.stands, [&](const HandheldStand& one) {
            return one.key.layer() != 0 && std::any_of(gone.begin(), gone.end(),
                                                       [&](const StandKey& stand) { return stand.sameStand(one.key); });
        });
        for (HandheldStand& stand : file_.stands)
            for (const Layer& layer : layers_)
                if (stand.deleted && stand.key.layer() == 0 && stand.key.sameStand(layer.key))
                    stand.marks.push_back(layer.element);
    }

    void readValues(const TXMLReader::Attribute* changed) {
        stand_.values.reserve(xml_.attributes.size());
        for (const TXMLReader::Attribute& attribute : xml_.attributes)
            if (const int field = names_.find(attribute.name); field >= 0)
                stand_.values.push_back(
                    {field, attribute.value, file_.all ? HandheldValue::Changed : HandheldValue::Unchanged});
            else if (attribute.name != "objekt" && &attribute != changed)
                Log(QStringLiteral("Update -- Fält \"%1\" (värde \"%2\") finns inte i TableAVD")
                        .arg(QString::fromUtf8(attribute.name), attribute.text()));
        for (const QString& name : changed ? Text::splitCommaText(changed->text()) : QStringList())
            if (const int field = names_.find(name.trimmed().toUtf8()); field >= 0) {
                if (const std::vector<int>* group = groups_.of(field))
                    for (const int other : *group)
                        mark(other, HandheldValue::WithOthers);
                mark(field, HandheldValue::Marked);
            }
    }

    // A changed field without an attribute has become 0.
    void mark(int field, HandheldValue::How how) {
        const auto value = std::find_if(stand_.values.begin(), stand_.values.end(),
                                        [field](const HandheldValue& one) { return one.field == field; });
        if (value == stand_.values.end())
            stand_.values.push_back({field, {}, how});
        else
            value->how = std::max(value->how, how);
    }

    void readText() {
        const TXMLReader::Attribute* changed = find("changed");
        if (changed)
            stand_.marks.push_back({changed->from, changed->to});
        if (!file_.all && (!changed || changed->value.isEmpty()))
            return;
        if (const int type = textType(attribute("category")); type >= 0)
            stand_.texts.emplace_back(type, xml_.text());
    }

    void readMeasure() {
        static const FieldNames names(Historik::definition());
        const QString note = xml_.text();
        PastMeasure& measure = stand_.history.emplace_back();
        measure.note = note.isEmpty() ? attribute("notering") : note;
        for (const TXMLReader::Attribute& attribute : xml_.attributes)
            if (const int field = names.find(attribute.name); field >= 0 && attribute.name != "notering")
                measure.values.push_back({field, attribute.value, HandheldValue::Changed});
    }

    HandheldFile& file_;
    TXMLReader xml_;
    const FieldNames names_{Avd::definition()};
    const FieldGroups groups_;
    HandheldStand stand_;
    struct Layer {
        StandKey key;
        HandheldStand::Bytes element;
    };
    std::vector<Layer> layers_; // all of the file
    qsizetype begin_ = 0;
    bool inStand_ = false, oldKeys_ = false;
};

} // namespace

QString HandheldValue::text() const {
    return TXMLReader::decode(data).trimmed();
}

std::optional<HandheldFile> readFastighet(const QString& path, bool changesOnly, QString* error) {
    const auto bytes = Files::readAll(path, error);
    if (!bytes)
        return std::nullopt;
    HandheldFile file{.bytes = *bytes};
    Reader(file, changesOnly).read();
    return file;
}

// As the file has its names: older ones lack the first part and the last two.
static QByteArray nameOf(const StandKey& key, QByteArrayView old) {
    QStringList parts;
    for (int part = 0; part < StandKey::PartCount; ++part)
        parts += key.part(StandKey::Part(part));
    if (old.count(';') == 6)
        parts = parts.mid(1, 7);
    return parts.join(u';').toUtf8();
}

QByteArray withoutMarks(const HandheldFile& file, const std::vector<size_t>& keeps,
                        const std::map<size_t, StandKey>& renamed) {
    struct Part {
        HandheldStand::Bytes old;
        QByteArray now;
    };
    const QByteArrayView old = file.bytes;
    std::vector<Part> parts;
    for (size_t i = 0; i < file.stands.size(); ++i) {
        const HandheldStand& stand = file.stands[i];
        if (!std::binary_search(keeps.begin(), keeps.end(), i))
            for (const HandheldStand::Bytes& mark : stand.marks)
                parts.push_back({mark, {}});
        if (const auto name = renamed.find(i); name != renamed.end())
            parts.push_back(
                {stand.name, nameOf(name->second, old.sliced(stand.name.from, stand.name.to - stand.name.from))});
    }
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.old.from < b.old.from; });
    QByteArray result;
    result.reserve(old.size());
    qsizetype at = 0;
    for (const Part& part : parts) {
        if (part.old.from < at)
            continue; // a damaged file names a stand twice
        result += old.sliced(at, part.old.from - at);
        result += part.now;
        at = part.old.to;
    }
    result += old.sliced(at);
    return result;
}
