// A sheet of a million nodes: loading and saving against a bare loop over the same file's integers, memory a node, and
// picking the nearest of 50 000 lines.
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/MapSearch.h"
#include "maplib/store/SheetFile.h"

#include <QFile>
#include <QTemporaryDir>
#include <chrono>
#include <cstdio>
#include <malloc.h>

namespace {

// The fastest of several runs, in milliseconds.
template <class Work, class Prepare> double fastest(Work work, Prepare prepare) {
    double best = 1e9;
    for (int i = 0; i < 9; ++i) {
        prepare();
        const auto start = std::chrono::steady_clock::now();
        work();
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

size_t allocated() {
    const auto info = mallinfo2();
    return info.uordblks + info.hblkhd;
}

void fill() {
    constexpr int lines = 50000, nodes = 20;
    MapEdit edit;
    for (int i = 0; i < lines; ++i) {
        Line line;
        for (int n = 0; n < nodes; ++n)
            line.nodes.edit().push_back({(i * 37) % 30000 + n * 7, (i * 91) % 30000 + (n * n) % 11});
        edit.add(i % 50, std::move(line));
    }
    edit.commit();
}

qint64 sink = 0;

} // namespace

int main() {
    const QTemporaryDir folder;
    const QString name = folder.filePath("ABCD0101.KAR"), bare = folder.filePath("bare");
    sheetFile().setPath(name);
    fill();
    LagraFil::SaveMap();
    const auto nothing = [] {};

    const double readBare = fastest(
        [&] {
            QFile file(name);
            file.open(QFile::ReadOnly);
            const QByteArray bytes = file.readAll();
            for (qsizetype i = 0; i + 1 < bytes.size(); i += 2) {
                qint16 value;
                memcpy(&value, bytes.constData() + i, sizeof value);
                sink += value;
            }
        },
        nothing);
    const double load = fastest([] { LagraFil::LoadMap(); }, [] { mapStore().clear(); });

    MapSession fresh;
    const SessionScope scope(fresh);
    sheetFile().setPath(name);
    const size_t before = allocated();
    LagraFil::LoadMap();
    const double memory = double(allocated() - before) / 1e6;

    const qsizetype values = QFile(name).size() / 2;
    const double writeBare = fastest(
        [&] {
            QByteArray bytes;
            bytes.resize(values * 2);
            for (qsizetype i = 0; i < values; ++i) {
                const qint16 value = qint16(i + sink);
                memcpy(bytes.data() + i * 2, &value, sizeof value);
            }
            Files::writeAll(bare, bytes);
        },
        nothing);
    const double save = fastest([] { LagraFil::SaveMap(); }, [] { mapStore().changed = true; });

    RivData::DrawOptions().searchScope = 0;
    int code = 0, place = 0;
    const double pick = fastest(
        [&] {
            place += 1500;
            code = MapSearch::lineAt({place, place}, {.step = 20}).code;
        },
        nothing);

    // Every stand gets another colour, found by its key; beside it, one look at every key.
    constexpr int stands = 8000;
    const auto keyOf = [](int stand) { return QByteArray::number(stand); };
    MapEdit edit;
    for (int stand = 0; stand < stands; ++stand) {
        Area area;
        area.rings.emplace_back(Nodes{{stand, 0}, {stand + 9, 0}, {stand + 9, 9}, {stand, 0}});
        area.attributes.emplace_back().setBytes(keyOf(stand));
        edit.add(stand % 20, std::move(area));
    }
    edit.commit();
    const double look = fastest(
        [&] {
            for (int code = 0; code < 200; ++code)
                for (const Area& area : mapStore().areas(code))
                    sink += !area.attributes.empty() && area.attributes.front().data[0] == '7';
        },
        nothing);
    const double recolour = fastest(
        [&] {
            MapEdit colours;
            for (int stand = 0; stand < stands; ++stand) {
                const auto found = mapStore().areasWithKey(keyOf(stand));
                colours.move(found.front().area, (found.front().code + 1) % 20);
            }
            colours.commit();
        },
        nothing);

    printf("recolour %d stands %6.2f ms, one look at each %6.3f ms: %.0f times (at most 200)\n", stands, recolour, look,
           recolour / look);
    // Copies of a map share their objects, so each line has memory of its own, which loading has to ask for.
    printf("load  %6.2f ms, bare loop %6.2f ms: %.1f times (at most 10)\n", load, readBare, load / readBare);
    printf("save  %6.2f ms, bare loop %6.2f ms: %.1f times (at most 5)\n", save, writeBare, save / writeBare);
    printf("memory %.1f bytes a node (below 24)\n", memory);
    printf("pick  %.3f ms (below 1), code %d, %lld\n", pick, code, sink % 2);
}
