#include "rivycmd/cmd/FrmKarLa.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/geometry/Filbibli.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/store/KarFile.h"
#include "platform/base/Dates.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/RunState.h"
#include "rivycmd/cmd/frProjektion.h"

namespace FrmKarLa {

namespace {

constexpr double any = 1e300;
const QString separator = QStringLiteral(" ; "), firstSheet = QStringLiteral("0101");

QString folderOf(const QString& map) {
    return ProjUtil::MapFolder(ProjUtil::ActiveProject().projectFolder, map);
}

} // namespace

// Places of RT 90 lie beyond 1,200 km: a west side as maps have it since 2007 is one of their grid.
static TProjektion gridOf(const RivData::WorldRect& extent, const TProjektion& active) {
    constexpr double west = 250'000, east = 1'000'000;
    if (active.falseEasting <= east || extent.west < west || extent.west > east)
        return active;
    const auto& all = frProjektion::Systems();
    const auto today = std::find_if(all.begin(), all.end(),
                                    [](const auto& system) { return QStringView(system.name) == u"SWEREF 99 TM"; });
    TProjektion grid;
    grid.ellipsoid = today->ellipsoid;
    grid.meridian = QString::fromUtf16(today->meridian);
    grid.scale = today->scale;
    grid.falseNorthing = today->falseNorthing;
    grid.falseEasting = today->falseEasting;
    return frProjektion::OnEllipsoid(grid);
}

std::optional<TSkapaKartaPara> ParseSkapaKartaPara(const QString& text) {
    TSkapaKartaPara para;
    para.projection = RivData::map().projection;
    QString rest = text;
    bool ok = true;
    const auto next = [&] {
        const auto [value, after] = UbeUtils::SplitValueComment(rest);
        rest = after;
        return value.trimmed();
    };
    const auto number = [&](double& value, double min, double max, double factor = 1) {
        const auto read = UbeUtils::StrToFloatRange(next(), min, max);
        ok &= read.has_value();
        value = read.value_or(0) * factor;
    };
    para.name = next();
    number(para.printScale, 1, any);
    number(para.inputScale, 1, any);
    number(para.unitMm, 1e-7, 9999);
    for (double* side : {&para.extent.west, &para.extent.east, &para.extent.south, &para.extent.north})
        number(*side, -any / 1000, any / 1000, 1000);
    ok &= para.extent.west < para.extent.east && para.extent.south < para.extent.north;
    for (double* factor : {&para.pointScale, &para.lineScale, &para.lineWidthScale, &para.areaScale})
        if (!rest.isEmpty())
            number(*factor, 0.00001, 999);
    para.wide = next() == QLatin1String("32");
    para.projection = gridOf(para.extent, para.projection);
    if (!rest.trimmed().isEmpty()) {
        const auto projection = frProjektion::ParseProjection(rest);
        ok &= projection.has_value();
        para.projection = projection.value_or(para.projection);
    }
    return ok ? std::optional(para) : std::nullopt;
}

QString BuildSkapaKartaText(const TSkapaKartaPara& para) {
    QStringList fields{para.name};
    for (const double value : {para.printScale, para.inputScale, para.unitMm, para.extent.west / 1000,
                               para.extent.east / 1000, para.extent.south / 1000, para.extent.north / 1000,
                               para.pointScale, para.lineScale, para.lineWidthScale, para.areaScale})
        fields += Numbers::formatGeneral(value);
    fields += para.wide ? QStringLiteral("32") : QStringLiteral("16");
    fields += frProjektion::ProjectionText(para.projection);
    return fields.join(separator);
}

Origin ComputeOrigin(const TSkapaKartaPara& para) {
    constexpr double smallest = 199, half = 32000, narrow = 63900, wide = 1e9;
    const double unit = para.unitGround();
    const double width = (para.extent.east - para.extent.west) / unit,
                 height = (para.extent.north - para.extent.south) / unit, size = std::max(width, height);
    Origin origin{Origin::Fits, para.wide ? 64 : 32, {para.extent.west, para.extent.north}};
    if (!para.wide && size >= half) {
        origin.range = 64;
        origin.at = {para.extent.west + half * unit, para.extent.north - half * unit};
    }
    if (!(width >= smallest && height >= smallest))
        origin.problem = Origin::TooSmall;
    else if (para.wide ? size > wide : size >= narrow)
        origin.problem = Origin::TooFine;
    return origin;
}

bool CreateMap(const TSkapaKartaPara& para, QString& message) {
    const Origin origin = ComputeOrigin(para);
    if (origin.problem != Origin::Fits) {
        message = QStringLiteral("Fel på utbredningen");
        return false;
    }
    const QString folder = folderOf(para.name);
    if (!ProjUtil::IsValidFileName(para.name) || !Files::makeFolder(folder)) {
        message = QStringLiteral("Kunde ej skapa kartan");
        return false;
    }
    ProjUtil::ActiveProject().mapName = para.name;
    DefFiler::DefaultSheetIndex();
    MapState& map = RivData::map();
    map.oldIndex = false;
    map.wide = para.wide;
    map.para.setting = qint16(origin.range);
    map.para.unitMm = para.unitMm;
    map.para.scale = para.printScale;
    map.para.inputScale = para.inputScale;
    map.para.origin = origin.at;
    map.symbolFactors = {para.pointScale, para.lineScale, para.areaScale, para.lineWidthScale};
    map.projection = para.projection;
    map.updateResolution();
    if (!Filbibli::DefineSheet(1, 1, 1, para.extent))
        message = QStringLiteral("Kunde ej skapa delbladet 0101.");

    if (!DefFiler::SaveSheetIndex() ||
        !Text::writeLines(Paths::join(folder, QStringLiteral("DELBLAD.LST")), {firstSheet}) || !WriteKartIni({})) {
        message = QStringLiteral("Kunde ej skapa kartan");
        return false;
    }
    runState().noteWritten(DefFiler::SheetIndexPath(ProjUtil::ActiveProject().projectFolder, para.name));
    return true;
}

bool WriteKartIni(const QString& title) {
    QStringList lines{QStringLiteral("Titel=") + title};
    RivWUtil::CompleteKartIni(lines);
    lines += QStringLiteral("RitadAv=") + qEnvironmentVariable("USER");
    lines += QStringLiteral("SkapadDatum=") + Dates::isoDate(QDate::currentDate());
    return Text::writeLines(Paths::join(ProjUtil::MapFolder(), QStringLiteral("KART.INI")), lines);
}

bool MapExists(const QString& name) {
    return Paths::fileExists(DefFiler::SheetIndexPath(ProjUtil::ActiveProject().projectFolder, name));
}

bool MapIsNew(const QString& name) {
    MapState map;
    const auto index = Files::readAll(DefFiler::SheetIndexPath(ProjUtil::ActiveProject().projectFolder, name));
    if (!index || !SheetIndex::read(*index, map) ||
        std::count_if(map.sheets.begin(), map.sheets.end(), [](const TDelbladRec& sheet) { return sheet.exists; }) !=
            1 ||
        !Paths::find(folderOf(name), QStringLiteral("UTSNITT.LST")).isEmpty())
        return false;
    const QStringList sheets = Paths::find(folderOf(name), name.left(4) + QStringLiteral("????.KAR"));
    return std::all_of(sheets.begin(), sheets.end(), [](const QString& sheet) {
        const QByteArray bytes = Files::readAll(sheet).value_or(QByteArray());
        ByteReader file(bytes);
        MapContents contents;
        QString error;
        return KarFile::read(file, contents, error) && contents.empty();
    });
}

// The sheet index is the last: until it is gone the folder is a map.
static QStringList mapFiles(const QString& name) {
    QStringList masks{QStringLiteral("KART.INI"), QStringLiteral("DELBLAD.LST"), QStringLiteral("UTSNITT.LST")};
    for (const char* ending : {"0000", "????.KAR", "????.ATG", "????.BLA", "????.UTS"})
        masks += name.left(4) + QLatin1String(ending);
    QStringList files = Paths::find(folderOf(name), masks.join(u';'));
    const QString index = DefFiler::SheetIndexPath(ProjUtil::ActiveProject().projectFolder, name);
    std::stable_partition(files.begin(), files.end(),
                          [&](const QString& file) { return !Paths::samePath(file, index); });
    return files;
}

bool RemoveMap(const QString& name) {
    const QStringList files = mapFiles(name);
    return std::all_of(files.begin(), files.end(), [](const QString& file) { return Files::remove(file); });
}

bool PutMapAside(const QString& name) {
    QString aside = folderOf(u'~' + name);
    for (int i = 2; Paths::folderExists(aside); ++i)
        aside = folderOf(QStringLiteral("~%1%2").arg(name).arg(i));
    if (!Files::makeFolder(aside))
        return false;
    const QStringList files = mapFiles(name);
    return std::all_of(files.begin(), files.end(), [&](const QString& file) {
        return Files::rename(file, Paths::join(aside, Paths::nameOf(file)));
    });
}

} // namespace FrmKarLa
