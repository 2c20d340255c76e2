// The readers and writers of the formats, as FormatTable.cpp enters them. Each says in its file how it lies there.
#pragma once

#include "rivycmd/exchange/export/ExportJob.h"
#include "rivycmd/exchange/import/ImportJob.h"

namespace VgKart {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadVgKart(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace VgKart

namespace ExImDxf {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadDxf(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace ExImDxf

namespace Kf {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadKf(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace Kf

namespace Gen {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadGen(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace Gen

namespace ExImFlyt {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadFlyttFil(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace ExImFlyt

namespace ExImOcad {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadOcad(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace ExImOcad

namespace ExImOrtN {
std::unique_ptr<MapWriter> writer(const QStringList& paths, const ExportJob& job);
void ReadOrtnamn(const QString& path, const ImportJob& job, ImportSink& sink);
} // namespace ExImOrtN

namespace TxFiler {
void ReadTxFiler(const QString& path, const ImportJob& job, ImportSink& sink);
}

namespace ExImSos {
void ReadSos(const QString& path, const ImportJob& job, ImportSink& sink);
}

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
