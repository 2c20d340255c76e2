#include "rivycmd/cmd/MapKeys.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/Extracts.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/geometry/Filbibli.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/Meny.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/FrmKarLa.h"

namespace {

constexpr double any = 1e300;

} // namespace

std::optional<SettingsHooks::Value> MapKeys::value(const QString& key, const QString& value, int number) {
    using Value = SettingsHooks::Value;
    if (key == QLatin1String("RIKEOFFSET")) {
        const auto km = UbeUtils::StrToFloatRange(value, -any, any);
        if (km)
            (number == 1 ? east_ : north_) = *km;
        return Value{.ok = km.has_value(), .wantsMore = number == 1};
    }
    if (key == QLatin1String("SKAPAKARTA")) {
        if (number == 1) {
            name_ = value;
            return Value{.ok = mayCreate(value), .wantsMore = true};
        }
        const bool ok = createMap(name_, value);
        if (ok)
            KommTolk::Say(QStringLiteral("Karta skapad: ") + name_ + u' ' + value);
        return Value{.ok = ok};
    }
    if (key == QLatin1String("SKAPADELBLAD")) {
        const bool ok = createSheet(value);
        if (ok)
            KommTolk::Say(QStringLiteral("Delblad: ") + value);
        return Value{.ok = ok};
    }
    if (key == QLatin1String("HAMTAMALLKARTA")) {
        if (fetchTemplate(value))
            KommTolk::Say(QStringLiteral("Hämtat från mallkartan: ") + value);
        return Value{};
    }
    return {};
}

bool MapKeys::mayCreate(const QString& name) {
    if (!ProjUtil::IsValidFileName(name)) {
        KommTolk::AddError(QStringLiteral("SKAPAKARTA \"%1\" kan inte vara namn på en karta").arg(name));
        return false;
    }
    if (!FrmKarLa::MapExists(name))
        return true;
    const QString exists = QStringLiteral("Kartan \"%1\" finns redan").arg(name);
    const bool isNew = FrmKarLa::MapIsNew(name);
    if (!isNew && !Meny::AskYesNo(exists + QStringLiteral(". Ska den skapas om"))) {
        KommTolk::AddError(exists);
        return false;
    }
    if (isNew ? FrmKarLa::RemoveMap(name) : FrmKarLa::PutMapAside(name))
        return true;
    KommTolk::AddError(QStringLiteral("Kartan \"%1\" kunde ej flyttas undan").arg(name));
    return false;
}

bool MapKeys::createMap(const QString& name, const QString& parameters) {
    auto para = FrmKarLa::ParseSkapaKartaPara(name + u';' + parameters);
    if (!para) {
        KommTolk::AddError(QStringLiteral("SKAPAKARTA parametrar."));
        return false;
    }
    para->extent.west += east_ * 1000;
    para->extent.east += east_ * 1000;
    para->extent.south += north_ * 1000;
    para->extent.north += north_ * 1000;
    QString message;
    const bool ok = FrmKarLa::CreateMap(*para, message);
    if (!ok)
        KommTolk::AddError(QStringLiteral("SKAPAKARTA ") + message);
    else if (!message.isEmpty())
        KommTolk::Say(QStringLiteral("OBS!! SKAPAKARTA ") + message);
    runState().mapCreated |= ok;
    return ok;
}

// "0101;west;east;south;north" in kilometres, and as many again for the rectangle that the sheet is fitted to.
bool MapKeys::createSheet(const QString& parameters) {
    const QStringList fields = UbeUtils::SplitColumns(parameters);
    const auto rect = [&](int from) -> std::optional<RivData::WorldRect> {
        double km[4];
        for (int i = 0; i < 4; ++i) {
            const auto value = UbeUtils::StrToFloatRange(fields.value(from + i), -any / 1000, any / 1000);
            if (!value)
                return {};
            km[i] = *value + (i < 2 ? east_ : north_);
        }
        if (!(km[0] < km[1] && km[2] < km[3]))
            return {};
        return RivData::WorldRect{km[0] * 1000, km[2] * 1000, km[1] * 1000, km[3] * 1000};
    };
    const QString name = fields.value(0).trimmed();
    const bool extract = name.startsWith(u'E', Qt::CaseInsensitive);
    const auto whole = rect(1), corners = fields.size() > 5 ? rect(5) : std::nullopt;
    bool ok = whole && (extract || fields.size() <= 5 || corners);
    if (ok)
        ok = extract ? createExtract(name.mid(1).trimmed(), *whole)
                     : defineSheets(name, *whole, corners ? &*corners : nullptr);
    if (!ok)
        KommTolk::AddError(extract ? QStringLiteral("SKAPA EXTRA UTSNITT parametrar.")
                                   : QStringLiteral("SKAPADELBLAD parametrar."));
    runState().mapCreated |= ok;
    return ok;
}

bool MapKeys::createExtract(const QString& name, const RivData::WorldRect& rect) {
    const PointD first = RivData::ToInternal({rect.west, rect.north}),
                 last = RivData::ToInternal({rect.east, rect.south});
    if (name.isEmpty() || RivData::OutOfRange(first) || RivData::OutOfRange(last))
        return false;
    Box box;
    box.add(RivMath::RoundCoord(first));
    box.add(RivMath::RoundCoord(last));
    FrmUtsni::SaveUtsnitt(name, box);
    return true;
}

bool MapKeys::defineSheets(const QString& sheets, const RivData::WorldRect& rect, const RivData::WorldRect* corners) {
    TDelbladUrval range = selection_;
    const auto one = ProjUtil::ParseSheetNumber(sheets);
    if (one) {
        range.fromRow = range.toRow = one->row;
        range.fromColumn = range.toColumn = one->column;
    } else if (RivUrval::ParseSheetRange(sheets, range)) {
        selection_ = range;
    } else {
        return false;
    }
    if (!Filbibli::DefineSheet(range.fromRow, range.fromColumn, 1, rect))
        return false;
    MapState& map = RivData::map();
    TDelbladRec& first = map.sheet(range.fromRow, range.fromColumn);
    if (corners) {
        first.corner1 = {corners->west, corners->north};
        first.corner2 = {corners->east, corners->south};
    }
    const TDelbladRec sheet = first;
    for (int row = range.fromRow; row <= range.toRow; ++row)
        for (int column = range.fromColumn; column <= range.toColumn; ++column)
            map.sheet(row, column) = sheet;
    return DefFiler::SaveSheetIndex();
}

bool MapKeys::fetchTemplate(const QString& map) {
    const QString folder = ProjUtil::MapFolder(ProjUtil::ActiveProject().projectFolder, map);
    const QString list = QStringLiteral("DELBLAD.LST"), from = Paths::join(folder, list);
    if (!ProjUtil::IsValidFileName(map) || !Paths::folderExists(folder) ||
        (Paths::fileExists(from) && !Files::copy(from, Paths::join(ProjUtil::MapFolder(), list)))) {
        KommTolk::AddError(QStringLiteral("Mall karta saknas: ") + map);
        return false;
    }
    return true;
}
