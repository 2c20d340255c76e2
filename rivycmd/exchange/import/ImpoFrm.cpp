#include "rivycmd/exchange/import/ImpoFrm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/FrmKarLa.h"
#include "rivycmd/exchange/import/EqualObjects.h"
#include "rivycmd/exchange/import/ImpoKomm.h"
#include "rivycmd/exchange/import/ImportIn.h"

using KommTolk::ReportError;

namespace {

// A batch's next import begins with them.
FormatParameters& lastParameters() {
    static FormatParameters parameters;
    return parameters;
}

QString km(double metres) {
    return Numbers::formatFixedSv(metres / 1000, 3);
}

RivData::WorldRect worldRect(const Box& box) {
    const PointD a = RivData::ToWorld(Node{box.x0, box.y0}), b = RivData::ToWorld(Node{box.x1, box.y1});
    return {a.x, b.y, b.x, a.y};
}

std::optional<TInkorPara> inputOf(const QString& line) {
    const auto input = TInkorPara::parse(line);
    return input && !input->file.isEmpty() ? input : std::nullopt;
}

QString sheetFileOf(const QString& sheet) {
    const auto number = ProjUtil::ParseSheetNumber(sheet);
    return number ? ProjUtil::SheetFileName(number->row, number->column) : QString();
}

// Objects of the table's codes, of the kinds that are to come.
int removeCodes(const CodeTable& table, const std::array<bool, Codes::types>& kinds) {
    int removed = 0;
    MapEdit edit;
    const auto remove = [&]<class T>(const std::vector<Ref<T>>& objects) {
        for (const Ref<T> object : objects)
            edit.remove(object);
        removed += int(objects.size());
    };
    for (const CodeTable::Entry& entry : table.entries()) {
        if (!entry.stored || !kinds[std::size_t(entry.objectType())])
            continue;
        switch (entry.objectType()) {
        case ObjectType::Line:
            remove(edit.lines(entry.code));
            break;
        case ObjectType::Area:
            remove(edit.areas(entry.code));
            break;
        case ObjectType::Point:
            remove(edit.points(entry.code));
            break;
        case ObjectType::Text:
            for (const Ref<TextGroup> group : edit.objects<TextGroup>(ObjectType::Text, entry.code))
                removed += int(edit.find(group)->placements.size()) - 1;
            remove(edit.objects<TextGroup>(ObjectType::Text, entry.code));
            break;
        case ObjectType::Symbol: // symbol strings stay
            break;
        }
    }
    edit.commit();
    return removed;
}

} // namespace

void ImpoFrm::RunImport(const QString& spec, const QStringList& arguments) {
    ImportRun run(spec, arguments);
    if (run.prepare())
        run.execute();
}

ImportRun::ImportRun(const QString& spec, const QStringList& arguments) : Run('O', spec, arguments) {
    job_.parameters = lastParameters();
}

ImportRun::~ImportRun() {
    lastParameters() = job_.parameters;
}

bool ImportRun::prepare() {
    TDelbladUrval current;
    if (!findMap(current))
        return false;
    job_.sheet = ProjUtil::ActiveProject().sheet.left(4);
    return true;
}

SettingsHooks::Value ImportRun::value(const QString& key, const QString& value, int number) {
    return SettingsKeys::read(ImpoKomm::Keys(), job_, key, value, number);
}

void ImportRun::start(bool startNow, bool showWindow) {
    Run::start(startNow, showWindow);
    if (startNow)
        job_.inputs.clear();
}

QStringList ImportRun::description() const {
    const bool creates = job_.createMap && !job_.newMap.isEmpty();
    return {QStringLiteral("Karta:   ") + (creates ? job_.newMap : ProjUtil::ActiveProject().mapName),
            QStringLiteral("Delblad: ") + job_.sheet,
            QStringLiteral("Format:  ") + ImpoKomm::DescribeImportSettings(job_, 'f'),
            QStringLiteral("Detaljtabell: ") +
                (job_.codeFile.isEmpty() ? QStringLiteral("<Ingen tabell>") : job_.codeFile),
            QStringLiteral("Parametrar: ") + ImpoKomm::DescribeImportSettings(job_, 'p'),
            QStringLiteral("Utbredning: ") + ImpoKomm::DescribeImportSettings(job_, 'a')};
}

void ImportRun::writeHead() {
    if (checking_)
        report().add((QString(15, u'=') + QStringLiteral("KOLL INLÄSNINGEN")).leftJustified(55, u'='));
    else
        Run::writeHead();
}

// ---- a start ----

void ImportRun::prepareImport() {
    table_ = {};
    if (!job_.codeFile.isEmpty() && !table_.read(ProjUtil::SettingsFilePath(QStringLiteral("Sd"), job_.codeFile)))
        throw ExchangeError(QStringLiteral("Kan ej läsa selektfilen"));
    if (!job_.attributeFile.isEmpty()) {
        RivData::map().program.attributes = true;
        LagraKod::LoadAttributeDefs(ProjUtil::SettingsFilePath(QStringLiteral("Ia"), job_.attributeFile));
        if (!LagraKod::HasAttributeDefs())
            throw ExchangeError(QStringLiteral("Kan ej läsa attributfilen"));
    }
    if (job_.folder.isEmpty())
        job_.folder = ProjUtil::MapFolder();
    else if (Paths::folderOf(job_.folder).isEmpty())
        job_.folder = Paths::join(ProjUtil::ActiveProject().projectFolder, job_.folder);
}

// Of several patterns some may find nothing, but not all.
void ImportRun::refuseMissingFiles() {
    QStringList missing;
    for (const QString& line : std::as_const(job_.inputs)) {
        const auto input = inputOf(line);
        if (!input)
            continue;
        job_.input = *input;
        if (!ImportIn::files(job_).isEmpty())
            return;
        missing += u'"' + input->file + u'"';
    }
    if (!missing.isEmpty())
        throw ExchangeError(missing.join(QStringLiteral(", ")) + QStringLiteral(" Fil saknas!"));
}

void ImportRun::work() {
    held_.clear();
    holding_ = false;
    const bool elsewhere = job_.createMap || job_.createSheet ||
                           std::any_of(job_.inputs.begin(), job_.inputs.end(), [](const QString& line) {
                               const auto input = inputOf(line);
                               return input && !input->sheet.isEmpty();
                           });
    keepOpen(elsewhere ? QString() : sheetFileOf(job_.sheet));
    for (const QString& line : description())
        report().add(line);
    if (const QString error = job_.clip.kind == 'U' ? QString() : FrmUtbre::CheckKapRect(job_.clip); !error.isEmpty())
        ReportError(error);
    prepareImport();
    report().add(QStringLiteral("Inkatalog:  ") + Paths::resolve(job_.folder));
    refuseMissingFiles();

    job_.unitMm = RivData::UnitMm();
    job_.unitGround = RivData::UnitGround();
    sink_.emplace(job_, table_);
    sink_->say = [this](const QString& line) { say(line); };
    sink_->fail = [this](const QString& error) { fail(error); };
    if (job_.createMap)
        sink_->adoptProjection();
    if (checking_)
        return readInputs(false, true);
    if (job_.creates()) {
        allRead_ = allWhole_ = true;
        holding_ = true; // the storing pass will say it all again
        readInputs(false, false);
        holding_ = false;
        if (!createMapAndSheet())
            return;
    }
    readInputs(true, true);
}

void ImportRun::say(const QString& line) {
    if (holding_)
        held_.push_back({line, false});
    else
        report().add(line);
}

void ImportRun::fail(const QString& error) {
    if (holding_)
        held_.push_back({error, true});
    else
        ReportError(error);
}

void ImportRun::tellHeld() {
    holding_ = false;
    for (const Said& one : std::exchange(held_, {}))
        one.error ? ReportError(one.text) : report().add(one.text);
}

void ImportRun::readInputs(bool store, bool withReport) {
    sink_->setStoring(store);
    QMap<QString, int> left; // input runs by their files
    for (const QString& line : std::as_const(job_.inputs))
        if (const auto input = inputOf(line))
            ++left[input->file];
    QSet<QString> heard;
    const QStringList inputs = job_.inputs.isEmpty() ? QStringList{job_.input.toText()} : job_.inputs;
    const struct Closing {
        ImportRun& run;
        ~Closing() { run.target_.reset(); } // after an error: unsaved
    } closing{*this};
    for (const QString& line : inputs) {
        const auto input = inputOf(line);
        if (!input) {
            if (withReport)
                fail(QStringLiteral("Inkörningen \"%1\" anger inget av slagen P, L, Y, T och S, eller ingen fil.")
                         .arg(line));
            continue;
        }
        job_.input = *input;
        const bool list = inputs.size() > 1;
        // Of several runs on one file those have nothing to say that find none of their kinds, unless none does.
        const bool one = withReport && left.value(input->file) + heard.contains(input->file) > 1;
        holding_ |= one;
        if (withReport)
            say(list ? QStringLiteral("Inkörning:  ") + line
                     : QStringLiteral("Urval: ") + line.section(u';', 1, 1).trimmed());
        readInput(store, withReport);
        if (withReport && list)
            say(QString(32, u'-'));
        --left[input->file];
        if (!one)
            continue;
        if (!sink_->metNone())
            heard += input->file;
        if (!sink_->metNone() || (left[input->file] == 0 && !heard.contains(input->file)) ||
            std::any_of(held_.begin(), held_.end(), [](const Said& said) { return said.error; }))
            tellHeld();
        held_.clear();
        holding_ = false;
    }
    closeTarget();
}

// The sheet with its very edge, or what the settings say.
bool ImportRun::setRectangle() {
    if (job_.clip.kind == 'B' || job_.clip.kind == 'U') {
        sink_->setRectangle(worldRect(std::as_const(RivData::map()).currentSheet().extent()));
        return true;
    }
    const auto [rect, error] = FrmUtbre::ComputeKapRect(job_.clip);
    const PointD a = RivData::ToWorld({rect.x0, rect.y0}), b = RivData::ToWorld({rect.x1, rect.y1});
    sink_->setRectangle({a.x, b.y, b.x, a.y});
    return error.isEmpty();
}

void ImportRun::readInput(bool store, bool withReport) {
    const QString sheet = job_.input.sheet.isEmpty() ? job_.sheet : job_.input.sheet;
    const auto number = ProjUtil::ParseSheetNumber(sheet);
    if (!number)
        return fail(QStringLiteral("Delblad %1 finns inte").arg(sheet));
    if (!job_.createMap && !job_.createSheet && !RivData::SheetExists(number->row, number->column))
        return fail(QStringLiteral("Delblad %1 är inte definierat").arg(sheet));
    MapState& map = RivData::map();
    map.row = number->row;
    map.column = number->column;
    if (store) {
        if (!openTarget(sheet))
            return;
    } else if (!withReport) { // measuring for a map that is not there yet
        sink_->setRectangle({-1e300, -1e300, 1e300, 1e300});
    } else if (!setRectangle()) {
        return;
    }
    sink_->beginInputs();
    job_.conversion.reset();
    LagraKod::SetupAttributeCodes(sheet);
    if (job_.input.attributes) {
        try {
            if (const auto* table = LagraKod::Definition(LagraKod::DefinitionOfBlock(job_.input.table)))
                job_.conversion.emplace(*table, job_.input.conversion);
        } catch (const ExchangeError&) { // the other files may have theirs
        }
        if (!job_.conversion)
            return fail(QStringLiteral("Fel på attribut initialiseringen"));
    }
    const qint64 before = sink_->stored(), equalBefore = store ? equalObjects() : 0;
    const ImportIn::Result result = ImportIn::ImportFiles(job_, *sink_);
    allRead_ &= result.failed == 0;
    allWhole_ &= result.whole();
    if (store) {
        sink_->endInputs();
        target_->gained |= sink_->stored() > before;
        target_->spoilt |= !result.whole();
    }
    if (!withReport || result.read == 0)
        return;
    reportInput(Paths::nameOf(sheetFileOf(sheet)));
    if (store && sink_->stored() == before && sink_->file().coordinates > sink_->file().outside)
        say(QStringLiteral("OBS!! Inget lagrades: filen har inget av de slag och koder som ska läsas in."));
    if (const qint64 equal = store ? equalObjects() - equalBefore : 0; equal > 0)
        say(QStringLiteral("OBS!! %1 objekt ligger precis på andra. Är filen redan inläst?").arg(equal));
}

// What a sheet begins empty with has nothing to lie on.
qint64 ImportRun::equalObjects() const {
    return job_.creates() || job_.clear == ImportJob::WholeSheet ? 0 : EqualObjects::count();
}

// ---- the sheet ----

bool ImportRun::openTarget(const QString& sheet) {
    if (target_ && target_->sheet == sheet)
        return true;
    closeTarget();
    Target target;
    target.sheet = sheet;
    target.file = sheetFileOf(sheet);
    target.open = std::make_unique<OpenSheet>(target.file);
    if (!setRectangle())
        return false;
    if (const QString reason = target.open->refusal(true); !reason.isEmpty()) {
        fail(reason.startsWith(u'L') ? target.file + QStringLiteral(" var låst av annan användare.") : reason);
        return false;
    }
    // A sheet that is to be replaced need not be readable.
    if (job_.clear != ImportJob::WholeSheet && !target.open->load()) {
        fail(target.file + QStringLiteral(" kunde ej läsas in."));
        return false;
    }
    if (job_.clip.kind == 'U') {
        const Box box = job_.clear == ImportJob::WholeSheet ? Box() : BlockLib::MapExtent(false);
        if (box.empty()) {
            fail(QStringLiteral("Kan ej få fram en kapningsrektangel från den befintliga kartan."));
            return false;
        }
        sink_->setRectangle(worldRect(box));
    }
    target.cleared =
        job_.clear != ImportJob::Nothing && !job_.creates() && (target.open->held() || Paths::fileExists(target.file));
    if (job_.clear == ImportJob::WholeSheet)
        mapStore().clear();
    else if (job_.clear == ImportJob::CodesOfTable)
        target.removed = removeCodes(table_, kindsInto(sheet));
    target_ = std::move(target);
    return true;
}

// Which kinds of objects the input runs bring to a sheet.
std::array<bool, Codes::types> ImportRun::kindsInto(const QString& sheet) const {
    std::array<bool, Codes::types> kinds = job_.input.types;
    for (const QString& line : job_.inputs)
        if (const auto input = inputOf(line); input && (input->sheet.isEmpty() ? job_.sheet : input->sheet) == sheet)
            for (std::size_t i = 0; i < kinds.size(); ++i)
                kinds[i] |= input->types[i];
    return kinds;
}

// A sheet that was cleared stays as it was unless all files for it are whole and have something for it.
void ImportRun::closeTarget() {
    if (!target_)
        return;
    const Target target = std::move(*target_);
    target_.reset();
    if (target.cleared && (target.spoilt || !target.gained)) {
        report().add((target.spoilt ? QStringLiteral("OBS!! %1 är som förut: allt gick inte att läsa.")
                                    : QStringLiteral("OBS!! %1 är som förut: ingen hel fil hade något att lagra där."))
                         .arg(Paths::nameOf(target.file)));
        return;
    }
    if (target.removed > 0)
        report().add(QStringLiteral("%1 objekt togs bort för att ge plats.").arg(target.removed));
    if (!target.open->save(!job_.creates()))
        ReportError(target.file + QStringLiteral(" gick EJ att lagra"));
}

// ---- the report ----

void ImportRun::reportInput(const QString& sheetFile) {
    const QString& files = job_.input.file;
    say(Paths::nameOf(files) + QStringLiteral(" --> ") + sheetFile);
    say(QStringLiteral("Filen innehöll %1 koordinater").arg(sink_->file().coordinates));
    if (sink_->file().coordinates == 0)
        return say(QStringLiteral("OBS!! Där fanns inget att läsa in."));
    const bool outside = sink_->file().outside > 0;
    say(outside ? QStringLiteral("OBS!! %1 koordinater hamnade utanför bladet och har ej lagrats.")
                      .arg(sink_->file().outside)
                : QStringLiteral("Alla koordinater innanför."));
    if ((outside || job_.creates()) && !sink_->file().empty())
        for (const QString& line : extentLines(sheetFile))
            say(line);
    if (table_.newDetails() == 0) {
        say(QStringLiteral("Inga nya detaljer fanns."));
        return;
    }
    say(QStringLiteral("OBS!! %1 nya detaljer fanns i filen.").arg(table_.newDetails()));
    for (std::size_t i = table_.firstNew(); i < table_.entries().size(); ++i) {
        const CodeTable::Entry& entry = table_.entries()[i];
        const QString options = QLatin1String(entry.reverse ? "R" : "") + QLatin1String(entry.smooth ? "I" : "");
        say((entry.stored ? QString() : QStringLiteral("-")) + QChar(u"PLYTSU"[entry.type]) +
            QString::number(entry.code) + u' ' + entry.name +
            (options.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(options)));
    }
}

// North above, west and east in the middle, south below; of the files, then of the sheet.
QStringList ImportRun::extentLines(const QString& sheetFile) const {
    QStringList lines;
    const auto diamond = [&](const QString& name, const RivData::WorldRect& rect) {
        lines += name + QStringLiteral("  ") + km(rect.north);
        lines += QString(std::max<qsizetype>(name.size() - 3, 0), u' ') + km(rect.west) + QStringLiteral("   ") +
                 km(rect.east);
        lines += QString(name.size() + 2, u' ') + km(rect.south);
    };
    diamond(Paths::nameOf(job_.input.file), sink_->file().extent);
    diamond(sheetFile, sink_->rectangle());
    return lines;
}

// ---- a new map ----

bool ImportRun::mayReplaceSheet() {
    const QString file = sheetFileOf(job_.sheet);
    if (!Paths::fileExists(file))
        return true;
    const QString exists = QStringLiteral("Delbladet %1 finns redan").arg(job_.sheet);
    if (!Meny::AskYesNo(exists + QStringLiteral(". Ska det skapas om"))) {
        ReportError(exists);
        return false;
    }
    job_.clear = ImportJob::WholeSheet;
    return true;
}

QString ImportRun::newMap() const {
    return job_.newMap.isEmpty() ? ProjUtil::ActiveProject().mapName : job_.newMap;
}

bool ImportRun::createMapAndSheet() {
    const ImpoHant::Measures& all = sink_->all();
    const bool there = job_.createMap ? FrmKarLa::MapExists(newMap()) : Paths::fileExists(sheetFileOf(job_.sheet));
    if (all.empty() || !allRead_ || (there && !allWhole_)) { // what is there is never made anew for half a file
        tellHeld();
        ReportError(QStringLiteral("Kunde ej skapa karta/delblad."));
        return false;
    }
    held_.clear();
    constexpr double marginUnits = 200, narrow = 63900;
    const auto rectangle = [&](double unit) { // metres a map unit
        const double margin = marginUnits * unit;
        const RivData::WorldRect& e = all.extent;
        QStringList sides;
        for (const double side : {e.west - margin, e.east + margin, e.south - margin, e.north + margin})
            sides += Numbers::formatFixed(side / 1000, 3);
        const double size = std::max(e.east - e.west, e.north - e.south) + 2 * margin;
        return sides.join(QStringLiteral(" ; ")) + (size / unit >= narrow ? QStringLiteral(";1;1;1;1;32") : QString());
    };
    TDelbladUrval unused;
    MapKeys keys(unused);
    if (job_.createMap) {
        const QString name = newMap();
        const QString scale = Numbers::formatFixed(job_.printScale, 0);
        if (!keys.mayCreate(name) ||
            !keys.createMap(name, QStringList{scale, scale, Numbers::formatFixed(job_.resolution, 6),
                                              rectangle(job_.resolution * job_.printScale / 1000)}
                                      .join(QStringLiteral(" ; "))))
            return false;
        ProjUtil::ActiveProject().mapName = name;
        if (!KommTolk::LoadBaseMap(true))
            return false;
        report().add(QStringLiteral("Kartan %1 skapad.").arg(name));
        if (!job_.attributeFile.isEmpty() && !RivWUtil::WriteKartIniKey(QStringLiteral("Attribut"), job_.attributeFile))
            report().add(QStringLiteral("OBS!! Fel i eller gammal KART.INI. Lagra om i Kartegenskaperna"));
        job_.unitMm = RivData::UnitMm();
        job_.unitGround = RivData::UnitGround();
    }
    if (!job_.createMap || job_.sheet != QLatin1String("0101")) {
        if (!mayReplaceSheet())
            return false;
        const QString sides = rectangle(RivData::UnitGround()).section(QStringLiteral(";1;"), 0, 0);
        if (!keys.createSheet(job_.sheet + QStringLiteral(" ; ") + sides))
            return false;
        report().add(QStringLiteral("Delbladet %1 skapad.").arg(job_.sheet));
    }
    return true;
}
