// What the support library remembers between calls: places, code registers, the property, and the run under way.
#pragma once

#include "common/records/Fast.h"
#include "kvstod2/calc/PropertyRun.h"
#include "platform/base/Log.h"
#include "platform/registers/Status.h"
#include <QElapsedTimer>
#include <array>
#include <functional>
#include <memory>
#include <string>

class Library {
public:
    static Library& instance();

    LogFile& log() { return log_; }
    const QString& hostIni() const { return hostIni_; } // <host program>.ini in the program folder
    enum class Kind { Information, Warning, Error };
    void say(void* owner, Kind kind, const QString& caption, const QString& text); // also logged
    std::function<void(void* owner, Kind, const QString& caption, const QString& text)> onMessage;

    // Places
    RegisterStatus setPaths(const QString& programFolder, const QString& projectFolder, const QString& property,
                            const QString& standFile);
    const QString& planFolder() const { return planFolder_; }
    const QString& standFile() const { return standFile_; }
    QString planFile(const QString& name) const;

    // Code registers
    int reload(int number);
    bool setRegisterPath(int number, const QString& path);
    const char* registerPath(int number) const; // UTF-8
    const HelpRegisters::Tables& registers();

    // Calculation
    void setProperty(const Fast& property) { property_ = property; }
    const Fast& property() const { return property_; }
    StandCalculation::Context context();
    int check(const Avd& stand, void* owner);

    RegisterStatus start(const Fast& property);
    void add(Avd& stand, int flags);
    void setMeasureLegend(double scale) { measureLegendScale_ = scale; }
    RegisterStatus stop(Fast& property, void* owner);

private:
    Library();
    void readRegisters(); // the program's own, where nobody has set paths

    LogFile log_;
    QString hostIni_;
    QString planFolder_, standFile_;
    HelpRegisters::Tables registers_;
    std::array<std::string, CodeRegisters::count> registerPaths_;
    bool registersRead_ = false;
    Fast property_;
    StandCalculation::Settings settings_;
    QElapsedTimer settingsRead_;

    std::unique_ptr<PropertyRun> run_;
    bool filtered_ = false;
    std::optional<double> measureLegendScale_; // none: the property's
};
