#include "rivycmd/exchange/export/ExpoHant.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/exchange/export/AttributeLines.h"
#include "rivycmd/exchange/export/ObjectsOut.h"
#include "rivycmd/exchange/export/RecordOrder.h"

namespace {

constexpr ObjectType order[]{ObjectType::Area, ObjectType::Line, ObjectType::Point, ObjectType::Text,
                             ObjectType::Symbol};

class Exporter {
public:
    Exporter(ExportJob& job, const QString& sheetFile, RunReport& page)
        : job_(job), sheetFile_(sheetFile), page_(page), out_(job, [this](ExchangeObject& object) { write(object); }),
          run_(QStringLiteral("Export av ") + Paths::stemOf(sheetFile.isEmpty() ? job.output.name : sheetFile)) {}

    void run() {
        refuseImpossible();
        if (!anythingToWrite()) {
            page_.add(QStringLiteral("Skapas ej (tom): ") + fileName({}));
            return;
        }
        if (job_.output.conversion >= 0 || job_.output.attributes != TUtkorPara::Plain)
            findDefinition(); // without a conversion records still group the objects
        if (job_.output.conversion >= 0)
            attributes_.emplace(job_, *LagraKod::Definition(definition_));
        job_.columns = attributes_ ? attributes_->columns() : std::vector<ExportColumn>();
        job_.keptNames = names(true);
        clip();
        job_.keptNames -= names(false);
        noteUsedCodes();
        const bool perCode = job_.output.filePerCode();
        if (!perCode)
            open(fileName({}), {});
        if (!perCode && job_.output.records())
            for (const ObjectType type : order)
                if (job_.output.has(type))
                    records(type, -1);
        for (const ObjectType type : order)
            if (job_.output.has(type) && (perCode || job_.output.attributes != TUtkorPara::With))
                codes(type);
        if (!perCode)
            close();
        if (job_.output.attributes == TUtkorPara::With && withRecord_ + deselected_ == 0)
            page_.add(QStringLiteral("OBS!! Filen är tom: inga objekt har attribut. Ytor får dem av sina bestånd."));
        if (cut_)
            (given_ > 0 ? job_.inside : job_.beside) = true;
        page_.add(job_.format->tellsChanges ? QStringLiteral("Klart")
                  : deselected_ == 0        ? QStringLiteral("Inga objekt var bort selekterade.")
                                            : QStringLiteral("%1 st objekt var bort selekterade.").arg(deselected_));
    }

private:
    void refuseImpossible() const {
        if (job_.format->oneKind && !job_.output.oneKind())
            throw ExchangeError(QStringLiteral("Ungenerate och Shape tillåter inte flera typer i samma fil."));
        if (job_.format->wholeLines && job_.gaps != ExportJob::Ignored && job_.output.records() &&
            job_.output.has(ObjectType::Line))
            throw ExchangeError(job_.format->caption +
                                QStringLiteral(" kan numera inte attribut exportera delade uppehålls linjer."));
    }

    bool exported(ObjectType type, int code) const {
        if (job_.simpleSelection)
            return RivData::IsCodeSelected(type, code);
        const CodeNames::Entry& entry = job_.names.of(type, code);
        return entry.selected && !entry.name.isEmpty();
    }

    bool anythingToWrite() const {
        for (const ObjectType type : order)
            for (int code = 0; job_.output.has(type) && code < Codes::of(type); ++code)
                if (mapStore().hasObjects(type, code) && exported(type, code))
                    return true;
        return false;
    }

    QString sheetNumber() const {
        if (!sheetFile_.isEmpty())
            return Paths::stemOf(sheetFile_).right(4);
        const TDelbladUrval& sheets = job_.output.sheets ? *job_.output.sheets : job_.sheets;
        return sheets.kind == TDelbladUrval::All ? QStringLiteral("*")
                                                 : RivUrval::FirstSheetNumber(RivUrval::SelectionValueText(sheets));
    }

    void findDefinition() {
        LagraKod::SetupAttributeCodes(sheetNumber());
        definition_ = LagraKod::DefinitionOfBlock(job_.output.table);
        if (definition_ < 0)
            throw ExchangeError(QStringLiteral("Fel på attribut initialiseringen"));
        filter_.emplace(*LagraKod::Definition(definition_), job_.output.filter);
    }

    void clip() {
        std::optional<Box> box;
        if (QByteArrayView("AEIK").contains(job_.clip.kind))
            if (const auto [rect, error] = FrmUtbre::ComputeKapRect(job_.clip); error.isEmpty())
                box = Box::of(RivMath::RoundCoord(PointD(rect.x0, rect.y0)),
                              RivMath::RoundCoord(PointD(rect.x1, rect.y1)));
        if (box) {
            BlockLib::Block cut;
            cut.kind = BlockLib::Block::CutOutside;
            cut.box = box;
            BlockLib::ProcessBlock(cut);
            cut_ = true;
        } else {
            box = BlockLib::MapExtent(job_.clip.kind == 'M');
        }
        const PointD a = RivData::ToWorld(Node{box->x0, box->y0}), b = RivData::ToWorld(Node{box->x1, box->y1});
        job_.extent = {a.x, b.y, b.x, a.y};
        const Box sheet = std::as_const(RivData::map()).currentSheet().extent();
        const Segment corners = RivData::SheetCorners(true).value_or(
            Segment{RivData::ToWorld(Node{sheet.x0, sheet.y0}), RivData::ToWorld(Node{sheet.x1, sheet.y1})});
        job_.sheetCorner = {std::min(corners.a.x, corners.b.x), std::min(corners.a.y, corners.b.y)};
    }

    // The keys of the map's texts, or of those that go out.
    QSet<QByteArray> names(bool all) const {
        QSet<QByteArray> keys;
        for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
            if (all || exported(ObjectType::Text, code))
                for (const TextGroup& group : mapStore().texts(code))
                    if (!group.attributes.empty())
                        keys += group.attributes.front().bytes().toByteArray();
        return keys;
    }

    void noteUsedCodes() {
        job_.usedCodes.clear();
        for (const ObjectType type :
             {ObjectType::Line, ObjectType::Point, ObjectType::Area, ObjectType::Text, ObjectType::Symbol})
            for (int code = 0; code < Codes::of(type); ++code)
                if (mapStore().hasObjects(type, code))
                    job_.usedCodes.push_back({type, code});
    }

    // ---- files ----

    struct OneCode {
        ObjectType type;
        int code;
    };
    QString fileName(std::optional<OneCode> one) const {
        QString base = job_.output.name;
        if (job_.output.filePerCode())
            base = job_.mapName.left(4) +
                   (one ? QString(QChar(u"PLYTS"[int(one->type)])) + QString::number(one->code) : QString());
        else if (base.isEmpty())
            base = Paths::stemOf(sheetFile_);
        const QString path = Paths::join(Paths::resolve(job_.folder), base);
        return Paths::extensionOf(path).isEmpty() ? path + job_.format->extensions(job_).value(0) : path;
    }

    void open(const QString& path, std::optional<OneCode> one) {
        QStringList paths{path};
        for (const QString& extension : job_.format->extensions(job_).mid(1))
            paths += extension.isEmpty() ? QString() : Paths::withExtension(path, extension);
        if (job_.written.contains(path, Qt::CaseInsensitive))
            throw ExchangeError(QStringLiteral("%1 har redan skrivits av en annan utkörning. Ge dem var sitt filnamn.")
                                    .arg(Paths::nameOf(path)));
        writer_ = job_.format->writer(paths, job_);
        QStringList named = paths; // without those that this job does not need
        named.removeAll(QString());
        QString line = QStringLiteral("Utfil: ") + named.join(QStringLiteral(" + "));
        if (one)
            line += QStringLiteral(" ; ") + LagraMan::GetDefinitionName(one->type, one->code);
        page_.add(line);
        paths_ = paths;
        if (attributes_)
            attributes_->restartNumbers(1);
    }

    void close() {
        writer_->finish();
        if (const QString error = writer_->leftOut(); !error.isEmpty())
            KommTolk::ReportError(error);
        writer_.reset();
        job_.written += paths_;
        for (const QString& path : std::as_const(paths_))
            if (!path.isEmpty())
                runState().noteWritten(Paths::resolve(path));
    }

    void write(ExchangeObject& object) {
        if (!run_.step())
            throw ExchangeError(QStringLiteral("Exporten avbröts."));
        if (!job_.simpleSelection) {
            const CodeNames::Entry& entry = job_.names.of(object);
            object.name = entry.name;
            object.second = entry.second;
        }
        if (attributes_)
            attributes_->fill(object, record_);
        object.recorded = record_;
        writer_->write(object);
        ++given_;
    }

    // ---- objects ----

    void codes(ObjectType type) {
        const bool perCode = job_.output.filePerCode();
        for (int code = 0; code < Codes::of(type); ++code) {
            if (!mapStore().hasObjects(type, code))
                continue;
            if (!exported(type, code)) {
                ++deselected_;
                continue;
            }
            if (perCode) {
                open(fileName(OneCode{type, code}), OneCode{type, code});
                if (job_.output.records())
                    records(type, code);
            } else if (job_.output.attributes != TUtkorPara::Without && !job_.format->tellsChanges) {
                sayCode(type, code);
            }
            if (job_.output.attributes != TUtkorPara::With)
                objectsOf(type, code);
            if (perCode)
                close();
        }
    }

    void sayCode(ObjectType type, int code) {
        QString line = (QChar(u"PLYTS"[int(type)]) + QString::number(code)).leftJustified(5);
        if (!job_.simpleSelection)
            line += job_.names.of(type, code).name.leftJustified(21);
        page_.add(line + QStringLiteral("; ") + LagraMan::GetDefinitionName(type, code));
    }

    // The codes whose records the conversion understands; others' go out like objects without any.
    bool hasOwnRecords(ObjectType type, int code) const {
        const AttributeDefinition* definition = LagraKod::Definition(LagraKod::DefinitionOfCode(type, code));
        return definition && definition->block == job_.output.table;
    }

    void objectsOf(ObjectType type, int code) {
        const bool all = job_.output.attributes == TUtkorPara::Plain ||
                         (job_.output.attributes == TUtkorPara::Both && !hasOwnRecords(type, code));
        const auto wanted = [all](const auto& object) { return all || object.attributes.empty(); };
        const TUtkorPara::As as = job_.output.as[std::size_t(type)];
        if (as == TUtkorPara::Lines && (type == ObjectType::Point || type == ObjectType::Text))
            return out_.strokes(type, code);
        switch (type) {
        case ObjectType::Line:
            for (const Line& line : mapStore().lines(code))
                if (wanted(line))
                    out_.lines(code, {&line});
            return;
        case ObjectType::Area:
            for (const Area& area : mapStore().areas(code))
                if (wanted(area))
                    out_.areas(code, {&area});
            return;
        case ObjectType::Point:
            for (const PointObject& point : mapStore().points(code))
                if (wanted(point))
                    out_.point(code, point);
            return;
        case ObjectType::Text:
            for (const TextGroup& group : mapStore().texts(code))
                if (wanted(group))
                    out_.text(type, code, group);
            return;
        case ObjectType::Symbol:
            for (const TextGroup& group : mapStore().symbols(code))
                if (wanted(group))
                    out_.text(type, code, group);
            return;
        }
    }

    // By attribute record: lines and areas of one record and code are one object.
    void records(ObjectType type, int only) {
        std::vector<const Line*> lines;
        std::vector<const Area*> areas;
        const KeyedObject* last = nullptr;
        const auto give = [&] {
            if (!lines.empty())
                out_.lines(last->code, std::exchange(lines, {}));
            if (!areas.empty())
                out_.areas(last->code, std::exchange(areas, {}));
        };
        const std::vector<KeyedObject> all = objectsByKey(type, definition_, *filter_);
        for (const KeyedObject& one : all) {
            if (only >= 0 && one.code != only)
                continue;
            if (!exported(type, one.code)) {
                ++deselected_;
                continue;
            }
            if (last && (last->key != one.key || last->code != one.code))
                give();
            last = &one;
            ++withRecord_;
            record_ = one.record;
            if (const auto* line = std::get_if<const Line*>(&one.object))
                lines.push_back(*line);
            else if (const auto* area = std::get_if<const Area*>(&one.object))
                areas.push_back(*area);
            else if (const auto* point = std::get_if<const PointObject*>(&one.object))
                out_.point(one.code, **point);
            else
                out_.text(type, one.code, *std::get<const TextGroup*>(one.object));
        }
        give();
        record_ = nullptr;
    }

    ExportJob& job_;
    const QString sheetFile_;
    RunReport& page_;
    ObjectsOut out_;
    LongRun run_;
    int definition_ = -1; // of the records that go out
    std::optional<RecordFilter> filter_;
    std::optional<AttributeLines> attributes_;
    const TAttriRec* record_ = nullptr; // of the object that is going out
    std::unique_ptr<MapWriter> writer_;
    QStringList paths_;
    int deselected_ = 0, withRecord_ = 0, given_ = 0; // objects
    bool cut_ = false;                                // at the extent
};

} // namespace

void ExpoHant::PrepareExport(ExportJob& job) {
    if (!job.format->writer)
        throw ExchangeError(job.format->caption + QStringLiteral(" finns inte i det här programmet ännu"));
    job.names = {};
    if (!job.simpleSelection) {
        if (!job.names.read(ProjUtil::SettingsFilePath(QStringLiteral("Sd"), job.selection)))
            throw ExchangeError(QStringLiteral("Kan ej läsa selektfilen"));
    } else if (job.codes == ExportJob::All) {
        RivData::SelectAll();
    } else if (job.codes == ExportJob::File && !RivUrval::LoadCodeSelection(job.selection, RivData::map().selection)) {
        throw ExchangeError(QStringLiteral("Kunde ej läsa in: ") + job.selection);
    }
    if (!job.attributeFile.isEmpty()) {
        LagraKod::LoadAttributeDefs(ProjUtil::SettingsFilePath(QStringLiteral("Ia"), job.attributeFile));
        if (!LagraKod::HasAttributeDefs())
            throw ExchangeError(QStringLiteral("Kan ej läsa attributfilen"));
    }
    if (job.folder.isEmpty())
        throw ExchangeError(QStringLiteral("Export mapp saknas."));
    if (!Paths::folderExists(job.folder) && !Files::makeFolder(job.folder))
        throw ExchangeError(QStringLiteral("Kan ej skapa mappen ") + job.folder);
    job.styles = {};
    const QString styles = job.format->styles ? job.format->styles(job) : QString();
    if (styles.size() >= 2 && !job.styles.read(ProjUtil::SettingsFilePath(QStringLiteral("Sm"), styles)))
        throw ExchangeError(QStringLiteral("Kan ej läsa MapInfo:s manerfil"));
    job.unitMm = RivData::UnitMm();
    job.unitGround = RivData::UnitGround();
    job.projection = RivData::map().projection;
    job.mapName = ProjUtil::ActiveProject().mapName;
}

void ExpoHant::ExportFiles(ExportJob& job, const QString& sheetFile, RunReport& page) {
    Exporter(job, sheetFile, page).run();
}
