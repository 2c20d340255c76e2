#include "maplib/definitions/Extracts.h"

#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/MyFileCtrl.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>

namespace FrmUtsni {

namespace {

TUtsnitt fromRect(const QString& name, const Box& rect) {
    const PointD northWest = RivData::ToWorld(Node{rect.x0, rect.y0}),
                 southEast = RivData::ToWorld(Node{rect.x1, rect.y1});
    return {name, northWest.x, northWest.y, southEast.x, southEast.y, {}};
}

// name;west;south;east;north
TUtsnitt fromLine(const QString& line) {
    const QStringList parts = UbeUtils::SplitColumns(line);
    TUtsnitt extract;
    extract.name = parts.value(0);
    double* const sides[] = {&extract.west, &extract.south, &extract.east, &extract.north};
    for (int i = 0; i < 4; ++i) {
        const auto value = UbeUtils::StrToFloatRange(parts.value(i + 1), -1e300, 1e300);
        *sides[i] = value.value_or(1e300);
        if (!value)
            extract.unread = line;
    }
    return extract;
}

QString toLine(const TUtsnitt& extract) {
    if (!extract.unread.isEmpty())
        return extract.unread;
    QString line = extract.name;
    for (const double side : {extract.west, extract.south, extract.east, extract.north})
        line += u';' + Numbers::formatFixed(side, 3);
    return line;
}

// <map>.BLA: records of a number and a rectangle in internal units; the shortest files have them in 16 bits. False when
// the last one is cut.
bool readOldRecords(QByteArrayView bytes, TUtsnittsData& extracts) {
    const bool narrow = bytes.size() == 310;
    ByteReader in(bytes);
    for (int i = 0; i < (narrow ? 31 : 51) && !in.atEnd(); ++i) {
        const auto next = [&] { return narrow ? in.i16() : in.i32(); };
        const int number = next();
        const Box rect{next(), next(), next(), next()};
        if (!in.failed() && rect.x0 < rect.x1 && rect.y0 < rect.y1)
            extracts.push_back(fromRect(QString::number(number), rect));
    }
    return !in.failed();
}

// <name>.UTS: west, north, east and south on a line each.
TUtsnitt readOldText(const QString& path) {
    TUtsnitt extract;
    extract.name = Paths::stemOf(path);
    const QStringList lines = MyFileCtrl::LoadStrings(path);
    if (lines.size() < 4)
        return extract;
    double* const sides[] = {&extract.west, &extract.north, &extract.east, &extract.south};
    for (int i = 0; i < 4; ++i)
        *sides[i] = Numbers::parseOr(lines[i], 1e300);
    return extract;
}

bool nameTaken(const TUtsnittsData& extracts, const QString& name) {
    return std::any_of(extracts.begin(), extracts.end(), [&](const TUtsnitt& e) { return e.name == name; });
}

// The older files go only when the list that takes their place is written.
TUtsnittsData convertOldExtracts(const QString& folder) {
    TUtsnittsData extracts;
    QStringList old;
    const QString records = Paths::join(folder, ProjUtil::ActiveProject().mapName + QStringLiteral(".BLA"));
    if (Paths::fileExists(records)) {
        const auto bytes = Files::readAll(records);
        if (!bytes)
            throw FileError(QStringLiteral("Kan ej läsa filen: %1").arg(records));
        if (readOldRecords(*bytes, extracts)) // a damaged file stays for whoever can mend it
            old << records;
    }
    const TUtsnittsData numbered = extracts;
    for (const QString& path : Paths::find(folder, QStringLiteral("*.UTS"))) {
        TUtsnitt extract = readOldText(path);
        if (nameTaken(numbered, extract.name))
            extract.name.prepend(u'$');
        extracts.push_back(extract);
        old << path;
    }
    if (extracts.empty())
        return extracts;
    SaveList(extracts);
    for (const QString& path : old)
        Files::remove(path);
    return extracts;
}

} // namespace

std::optional<Box> RectOf(const TUtsnitt& extract) {
    const Node northWest = RivData::ToInternalInt({extract.west, extract.north});
    const Node southEast = RivData::ToInternalInt({extract.east, extract.south});
    if (northWest.x >= southEast.x || northWest.y >= southEast.y)
        return {};
    return Box{northWest.x, northWest.y, southEast.x, southEast.y};
}

std::optional<TUtsnittsData> ReadList(const QString& mapFolder) {
    const QString path = Paths::join(mapFolder, listName);
    if (!Paths::fileExists(path))
        return {};
    TUtsnittsData extracts;
    for (const QString& line : MyFileCtrl::LoadStrings(path))
        if (!UbeUtils::IsBlank(line))
            extracts.push_back(fromLine(line));
    return extracts;
}

TUtsnittsData LoadList() {
    const QString folder = ProjUtil::MapFolder();
    if (auto extracts = ReadList(folder))
        return *extracts;
    return convertOldExtracts(folder);
}

QStringList Lines(const TUtsnittsData& extracts) {
    QStringList lines;
    for (const TUtsnitt& extract : extracts)
        lines << toLine(extract);
    std::sort(lines.begin(), lines.end(), [](const QString& a, const QString& b) { return Text::compare(a, b) < 0; });
    return lines;
}

void SaveList(const TUtsnittsData& extracts) {
    const QString path = Paths::join(ProjUtil::MapFolder(), listName);
    if (extracts.empty()) {
        if (!Files::remove(path))
            throw FileError(QStringLiteral("Kan ej ta bort: %1").arg(path));
        return;
    }
    MyFileCtrl::SaveStrings(path, Lines(extracts));
}

std::optional<Box> FindUtsnitt(const QString& name) {
    if (name == latest)
        return RivWUtil::ClipRectangle();
    const TUtsnittsData extracts = LoadList();
    const auto found =
        std::find_if(extracts.begin(), extracts.end(), [&](const TUtsnitt& e) { return e.name == name; });
    return found == extracts.end() ? std::nullopt : RectOf(*found);
}

void SaveUtsnitt(const QString& name, const Box& rect) {
    TUtsnittsData extracts = LoadList();
    const TUtsnitt extract = fromRect(QString(name).remove(u';').trimmed(), rect);
    const auto found =
        std::find_if(extracts.begin(), extracts.end(), [&](const TUtsnitt& e) { return e.name == extract.name; });
    if (found == extracts.end())
        extracts.push_back(extract);
    else
        *found = extract;
    SaveList(extracts);
}

} // namespace FrmUtsni
