// The exchange formats. Each says in its file how it lies there, what can be set for it, and what of that is shown.
#pragma once

#include "rivycmd/exchange/export/ExportJob.h"
#include "rivycmd/exchange/import/ImportJob.h"

namespace Format { // what most have for `writer` and `read`
template <class Writer> std::unique_ptr<MapWriter> writesFile(const QStringList& paths, const ExportJob& job) {
    return std::make_unique<Writer>(paths[0], job);
}
template <class Writer> std::unique_ptr<MapWriter> writesSet(const QStringList& paths, const ExportJob& job) {
    return std::make_unique<Writer>(paths, job);
}
template <class Reader> void reads(const QString& path, const ImportJob& job, ImportSink& sink) {
    Reader(path, job, sink).read();
}
} // namespace Format

namespace ExImDxf {
MapFormat format();
}
namespace ExImFlyt {
MapFormat format();
}
namespace Kf {
MapFormat format();
}
namespace Gen {
MapFormat format();
}
namespace VgKart {
MapFormat format();
}
namespace MapInfo {
MapFormat format();
}
namespace ExImOrtN {
MapFormat format();
}
namespace ExImOcad {
MapFormat format();
}
namespace ExImShap {
MapFormat format();
}
namespace ExImPolish {
MapFormat format();
}
namespace TxFiler {
MapFormat format();
}
namespace ExImSos {
MapFormat format();
}
