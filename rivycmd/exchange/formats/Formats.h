// The readers and writers of the formats, as FormatTable.cpp enters them. Each says in its file how it lies there.
#pragma once

#include "rivycmd/exchange/export/ExportJob.h"
#include "rivycmd/exchange/import/ImportJob.h"

namespace VgKart {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadVgKart(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace VgKart

namespace ExImShap {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadShape(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace ExImShap

namespace MapInfo {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadMif(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace MapInfo

namespace ExImPolish {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
}
