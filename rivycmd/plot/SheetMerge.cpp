#include "rivycmd/plot/SheetMerge.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/OpenSheet.h"

#include <QFileInfo>

namespace {

bool refuse(const QString& text) {
    KommTolk::ReportError(text);
    return false;
}

QString originalOf(const QString& sheet) {
    return Paths::withExtension(sheet, QStringLiteral(".URS"));
}

bool load(const QString& sheet) {
    const QString original = originalOf(sheet), file = Paths::fileExists(original) ? original : sheet;
    if (Paths::fileExists(file) && QFileInfo(Paths::resolve(file)).size() == 0) // the sheet was made by a merge
        return true;
    sheetFile().setPath(file);
    const bool ok = LagraFil::LoadMap() != LagraFil::LoadResult::Failed;
    mapStore().changed = true;
    return ok;
}

// "0102", or a whole ending of a sheet's file: "0102.KAR".
QString sheetOf(const QString& value) {
    const qsizetype point = value.indexOf(u'.');
    const QString ending = point < 0 ? value + QStringLiteral(".KAR") : value;
    const bool good = point < 0 ? value.size() <= 4 : point >= 1 && point <= 4 && value.size() - point == 4;
    if (!good || !ProjUtil::IsValidFileName(QString(value).remove(point < 0 ? value.size() : point, 1)))
        return {};
    return Paths::join(ProjUtil::MapFolder(), ProjUtil::ActiveProject().mapName.left(4) + ending);
}

bool end(const QString& value) {
    const auto number = ProjUtil::ParseSheetNumber(value);
    if (!number)
        return refuse(QStringLiteral("Delblad saknas: ") + value);
    if (!mapStore().changed)
        return true;
    const QString target = ProjUtil::SheetFileName(number->row, number->column), original = originalOf(target);
    const OpenSheet sheet(target);
    if (const QString why = sheet.refusal(true); !why.isEmpty())
        return refuse(Paths::nameOf(target) + QStringLiteral(": ") + why);
    if (!Paths::fileExists(original)) {
        const auto before = Paths::fileExists(target) ? Files::readAll(target) : QByteArray();
        if (!before || !Files::writeAll(original, *before))
            return refuse(original + QStringLiteral(" kunde ej sparas."));
    }
    const bool saved = LagraFil::SaveMap(true);
    mapStore().clear();
    mapStore().changed = false;
    RivData::map().sheet(number->row, number->column).exists = true; // FILVAL may choose it, also a new one
    return saved;
}

bool mergeAll(const QString& target) {
    mapStore().clear();
    mapStore().changed = false;
    LongRun run(QStringLiteral("Delbladen slås samman"), 100);
    for (int row = 1; row <= 10; ++row)
        for (int column = 1; column <= 10; ++column) {
            const QString sheet = ProjUtil::SheetFileName(row, column);
            if (Paths::fileExists(sheet) && !load(sheet))
                return false;
            if (!run.step())
                return refuse(QStringLiteral("Plottningen avbröts"));
        }
    return end(target);
}

} // namespace

bool SheetMerge::IsKey(const QString& key) {
    return key == QLatin1String("SLASAM") || key == QLatin1String("SLASAMSLUT") ||
           key == QLatin1String("SLASAMMALLT") || key == QLatin1String("SLASAMMALLTYT");
}

bool SheetMerge::Merge(const QString& key, const QString& value) {
    if (ProjUtil::ActiveProject().mapName.isEmpty())
        return refuse(QStringLiteral("Karta ej angiven."));
    if (key == QLatin1String("SLASAMSLUT"))
        return end(value);
    if (key != QLatin1String("SLASAM"))
        return mergeAll(value);
    const QString sheet = sheetOf(value);
    if (sheet.isEmpty() || !Paths::fileExists(sheet))
        return refuse(QStringLiteral("Delblad saknas: ") + value);
    return load(sheet);
}
