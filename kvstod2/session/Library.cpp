#include "kvstod2/session/Library.h"

#include "common/Dictionary.h"
#include "common/Project.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/registers/RecordManager.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <cstring>

namespace {

bool isOk(RegisterStatus status) {
    return status == RegisterStatus::Ok;
}

} // namespace

Library& Library::instance() {
    static Library library;
    return library;
}

Library::Library() {
    memset(static_cast<void*>(&property_), 0, sizeof property_);
    const QString host = Paths::hostProgram();
    if (!QCoreApplication::instance() && qEnvironmentVariableIsEmpty("GRANSYN_HOME"))
        Paths::setProgramFolder(QFileInfo(host).path());
    const QString beside = Paths::join(Paths::programFolder(), QFileInfo(host).completeBaseName());
    hostIni_ = beside + QStringLiteral(".ini");
    log_.open(
        CIni(hostIni_).value(QStringLiteral("development"), QStringLiteral("log"), beside + QStringLiteral(".log")),
        hostIni_);
}

void Library::say(void* owner, Kind kind, const QString& caption, const QString& text) {
    log_.writeLine(caption + QStringLiteral(": ") + text);
    if (onMessage)
        onMessage(owner, kind, caption, text);
}

QString Library::planFile(const QString& name) const {
    return Paths::resolve(Paths::join(planFolder_, name));
}

// ---- places and code registers ----

RegisterStatus Library::setPaths(const QString& programFolder, const QString& projectFolder, const QString& property,
                                 const QString& standFile) {
    if (!programFolder.isEmpty())
        Paths::setProgramFolder(programFolder);
    planFolder_ = Paths::resolve(Paths::join(projectFolder, property));
    standFile_ = standFile;

    for (int number = 0; number < CodeRegisters::count; ++number)
        registerPaths_[size_t(number)] =
            CodeRegisters::fileFor(CodeRegister(number), projectFolder, property).toStdString();
    reload(-1);

    const RegisterStatus status = publishRegisters(planFolder_, standFile);
    if (!isOk(status))
        log_.writeLine(QStringLiteral("SetPaths: ec %1").arg(int(status)));
    return status;
}

int Library::reload(int number) {
    if (number < 0) {
        registersRead_ = true;
        int read = 0;
        for (int each = 0; each < CodeRegisters::count; ++each)
            read += reload(each);
        return read;
    }
    if (number >= CodeRegisters::count)
        return 0;
    const QString path = QString::fromStdString(registerPaths_[number]);
    QString error;
    if (Paths::fileExists(path) && registers_.load(CodeRegister(number), path, &error))
        return 1;
    registers_.load(CodeRegister(number), path);
    // Said once a file, not at every change of window.
    static QSet<QString> said;
    if (!said.contains(path)) {
        said.insert(path);
        say(nullptr, Kind::Warning, QStringLiteral("Varning"),
            QStringLiteral("Kodregistret %1 kan inte läsas (%2). Koder visas som nummer.%3")
                .arg(QString::fromLatin1(CodeRegisters::alias(number)), path,
                     error.isEmpty() ? QString() : QStringLiteral("\n") + error));
    }
    return 0;
}

bool Library::setRegisterPath(int number, const QString& path) {
    if (number < 0 || number >= CodeRegisters::count || path.isEmpty())
        return false;
    readRegisters();
    registerPaths_[number] = Paths::resolve(path).toStdString();
    reload(number);
    return true;
}

const char* Library::registerPath(int number) const {
    return number >= 0 && number < CodeRegisters::count ? registerPaths_[number].c_str() : nullptr;
}

void Library::readRegisters() {
    if (registersRead_)
        return;
    for (int number = 0; number < CodeRegisters::count; ++number)
        if (registerPaths_[number].empty())
            registerPaths_[number] = CodeRegisters::fileFor(CodeRegister(number)).toStdString();
    reload(-1);
}

const HelpRegisters::Tables& Library::registers() {
    readRegisters();
    return registers_;
}

// ---- calculation ----------------------------------------------------------------------------------------------------

StandCalculation::Context Library::context() {
    // The user may change the unit in the stand window's settings at any time; a second is soon enough.
    if (!settingsRead_.isValid() || settingsRead_.elapsed() > 1000) {
        Settings::reload();
        const QString unit = Settings::text(Settings::root + QStringLiteral("\\Beståndsformulär"),
                                            QStringLiteral("Åtgärdsvolymenhet"), QStringLiteral("m3sk"));
        const bool underBark = unit.compare(QStringLiteral("M3fub"), Qt::CaseInsensitive) == 0;
        if (!settingsRead_.isValid() || underBark != settings_.volumeUnderBark)
            log_.writeLine(QStringLiteral("och åtgärdsvolymenheten blev \"%1\"").arg(unit));
        settings_.volumeUnderBark = underBark;
        settingsRead_.start();
    }
    return {property_, registers(), settings_};
}

int Library::check(const Avd& stand, void* owner) {
    const std::vector<Checks::Finding> findings = Checks::check(stand, context());
    if (findings.empty())
        return 0;
    if (property_.FELLOG) {
        const RegisterStatus status = storeFindings(planFolder_, StandKey::of(stand), findings);
        if (isOk(status))
            return int(findings.size());
        log_.writeLine(QStringLiteral("FELLOG: ec %1").arg(int(status)));
    }
    for (size_t i = 0; i < findings.size(); ++i)
        say(owner, findings[i].error ? Kind::Error : Kind::Warning, findings[i].caption(),
            Checks::boxText(findings, i));
    return int(findings.size());
}

RegisterStatus Library::start(const Fast& property) {
    property_ = property;
    run_.reset();
    filtered_ = false;
    measureLegendScale_.reset();
    const RegisterStatus status = PropertyRun::prepare(planFolder_);
    if (isOk(status))
        run_ = std::make_unique<PropertyRun>(context());
    return status;
}

void Library::add(Avd& stand, int flags) {
    if (!run_)
        return;
    if (flags & 1)
        run_->calculate(stand);
    filtered_ = filtered_ || flags & 2;
    run_->add(stand, flags & 4);
}

// Results and findings: both or none.
static RegisterStatus writeRun(PropertyRun& run, const QString& planFolder, QString* error) {
    PropertyRun::Stored stored;
    RegisterStatus status = stored.open(planFolder);
    if (isOk(status)) {
        RegisterTransaction transaction(stored.results, {&stored.findings});
        status = transaction.status();
        if (isOk(status))
            status = run.write(stored);
        if (isOk(status))
            status = transaction.commit();
    }
    *error = stored.results.errorText() + u' ' + stored.findings.errorText();
    return status;
}

RegisterStatus Library::stop(Fast& property, void* owner) {
    if (!run_)
        return RegisterStatus::NotOpen;
    const std::unique_ptr<PropertyRun> run = std::move(run_);
    QString error;
    const RegisterStatus status = writeRun(*run, planFolder_, &error);
    if (!isOk(status))
        log_.writeLine(QStringLiteral("RESULTAT: ec %1 %2").arg(int(status)).arg(error));
    for (const QString& failure : run->writeLegends(planFolder_, measureLegendScale_))
        say(owner, Kind::Error, QStringLiteral("Felmeddelande"), failure);
    if (const QString findings = run->findingsText(); !findings.isEmpty() && !property_.FELLOG)
        say(owner, Kind::Warning, QStringLiteral("Varning"), findings);
    run->setTotals(property_);
    property_.FILTERON = filtered_;
    property_.CALCOK = isOk(status);
    property = property_;
    return status;
}
