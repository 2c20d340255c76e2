// What every room's tests lean on: places, scratch folders, a copy of the installation.
#pragma once

#include <QString>
#include <QTemporaryDir>
#include <memory>

namespace TestSupport {

// The checkout, for fixtures that lie beside the tests.
QString sourceFolder();
// build/gransyn, where the built programs lie. People work in its other files: tests leave them alone.
QString installationFolder();
// The installation as the build makes it, without programs, copied into a scratch folder that a test may change; it is removed with the
// returned object. Paths::programFolder() and the settings point there afterwards.
std::unique_ptr<QTemporaryDir> copyOfInstallation();
// An empty scratch folder with the program folder and settings in it.
std::unique_ptr<QTemporaryDir> scratchHome();

} // namespace TestSupport
