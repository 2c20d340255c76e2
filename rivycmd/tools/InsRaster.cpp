#include "rivycmd/tools/InsRaster.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/RasterUtil.h"
#include "maplib/project/ProjUtil.h"

bool InsRaster::Valid(const TRasterCache& cache) {
    const auto within = [](double value, double least) { return value >= least && value <= 100; };
    const double overview = cache.resolution[1], detail = cache.resolution[2];
    return within(overview, 1) && within(detail, 0.01) && within(cache.minDetail, 0.01) &&
           within(cache.megaPixels, 1) && within(cache.memoryPixels, 1) && overview > detail &&
           cache.megaPixels < cache.memoryPixels;
}

QString InsRaster::CreateMapRaster(const QString& spec, const QString& sourceFolder, const QString& targetFolder) {
    if (ProjUtil::ActiveProject().mapName.isEmpty())
        return QStringLiteral("Karta ej angiven");
    if (spec.isEmpty())
        return QStringLiteral("Inställningsfil för raster ej angiven");
    TFileList list;
    QString why;
    if (!list.LoadFromFile(ProjUtil::SettingsFilePath(QStringLiteral("Ir"), spec), why) || !why.isEmpty())
        return why;
    if (!DefFiler::LoadSheetIndex())
        return QStringLiteral("Karta saknas.");
    if (!sourceFolder.isEmpty()) {
        list.files.clear();
        const int failures = list.ScanWorldFiles(sourceFolder, why);
        if (failures > 0)
            return QStringLiteral("%1 filer ej korrekta. ").arg(failures) + why;
        if (!why.isEmpty())
            return why;
    }
    const QString wrong = QStringLiteral("Fel i filen ") + spec;
    if (!Valid(list.cache))
        return wrong;
    list.ComputeLevels(RivData::SheetsExtentWorld());
    if (list.cache.of(RasterLevel::Overview).empty() && list.cache.of(RasterLevel::Detail).empty())
        return wrong;
    list.cache.name = spec;
    list.BuildCache(targetFolder.isEmpty() ? ProjUtil::MapFolder() : targetFolder, why, false);
    return why;
}
