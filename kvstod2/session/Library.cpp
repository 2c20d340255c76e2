#include "kvstod2/session/Library.h"

#include "common/Dictionary.h"
#include "common/Project.h"
#include "kvstod2/calc/Legends.h"
#include "platform/base/Files.h"
#include "platform/base/Format.h"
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

    // A property may have code registers of its own.
    const CIni own(planFile(QStringLiteral("helpreg.ini")));
    for (int number = 0; number < HelpRegisters::count; ++number) {
        const QString name = own.value(QString::fromLatin1(HelpRegisters::alias(number)), QStringLiteral("standard"));
        const QString path =
            name.isEmpty() || !Paths::isPlainName(name)
                ? Paths::join(HelpregDir(), QString::fromLatin1(HelpRegisters::fileName(number)) + ".btr")
                : planFile(name);
        registerPaths_[number] = Paths::resolve(path).toStdString();
    }
    reload(-1);

    const QMap<QString, QString> files{{"AVD", planFile(standFile)},           {"FAST", planFile("FAST2.btr")},
                                       {"HISTORIK", planFile("HISTORIK.btr")}, {"TILLREG", planFile("FRITEXT.btr")},
                                       {"ASSETS", planFile("ASSETS.btr")},     {"RESULTAT", planFile("RESULTAT.btr")},
                                       {"OMNUMRERING", planFile("NUMMER.btr")}};
    const RegisterStatus status = dictionaryFor(PlanDir()).setFiles(files);
    if (!isOk(status))
        log_.writeLine(QStringLiteral("SetPaths: ec %1").arg(int(status)));
    return status;
}

int Library::reload(int number) {
    if (number < 0) {
        registersRead_ = true;
        int read = 0;
        for (int each = 0; each < HelpRegisters::count; ++each)
            read += reload(each);
        return read;
    }
    if (number >= HelpRegisters::count)
        return 0;
    const QString path = QString::fromStdString(registerPaths_[number]);
    QString error;
    if (Paths::fileExists(path) && registers_.load(number, path, &error))
        return 1;
    registers_.load(number, path);
    // Said once a file, not at every change of window.
    static QSet<QString> said;
    if (!said.contains(path)) {
        said.insert(path);
        say(nullptr, Kind::Warning, QStringLiteral("Varning"),
            QStringLiteral("Kodregistret %1 kan inte läsas (%2). Koder visas som nummer.%3")
                .arg(QString::fromLatin1(HelpRegisters::alias(number)), path,
                     error.isEmpty() ? QString() : QStringLiteral("\n") + error));
    }
    return 0;
}

bool Library::setRegisterPath(int number, const QString& path) {
    if (number < 0 || number >= HelpRegisters::count || path.isEmpty())
        return false;
    readRegisters();
    registerPaths_[number] = Paths::resolve(path).toStdString();
    reload(number);
    return true;
}

const char* Library::registerPath(int number) const {
    return number >= 0 && number < HelpRegisters::count ? registerPaths_[number].c_str() : nullptr;
}

void Library::readRegisters() {
    if (registersRead_)
        return;
    for (int number = 0; number < HelpRegisters::count; ++number)
        if (registerPaths_[number].empty())
            registerPaths_[number] =
                Paths::resolve(Paths::join(HelpregDir(), QString::fromLatin1(HelpRegisters::fileName(number)) + ".btr"))
                    .toStdString();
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
        std::vector<Message> messages;
        for (const Checks::Finding& finding : findings)
            messages.push_back({StandKey::of(stand), finding.code() + ' ' + finding.text});
        if (isOk(logMessages(StandKey::of(stand), messages)))
            return int(findings.size());
    }
    for (size_t i = 0; i < findings.size(); ++i) {
        const Checks::Finding& finding = findings[i];
        say(owner, finding.error ? Kind::Error : Kind::Warning,
            finding.error ? QStringLiteral("Felmeddelande") : QStringLiteral("Varning"),
            FormatPrintf(QStringLiteral("%d[%d]: Felkod = %c%02d\n%s"),
                         {int(i + 1), int(findings.size()), finding.error ? "F" : "V", finding.number, finding.text}));
    }
    return int(findings.size());
}

// Messages come under their stand's key.
static RegisterStatus insertMessages(Register& log, const std::vector<Library::Message>& messages) {
    for (const Library::Message& message : messages) {
        QByteArray record = Omnumrering::definition().emptyRecord();
        message.stand.store(record.data());
        reinterpret_cast<Omnumrering*>(record.data())->NOTERING.set(message.text);
        if (const RegisterStatus status = log.insert(record); !isOk(status))
            return status;
    }
    return RegisterStatus::Ok;
}

// In place of what the log holds of the same stand.
RegisterStatus Library::logMessages(const StandKey& stand, const std::vector<Message>& messages) {
    const QString path = planFile(QStringLiteral("FELLOG.btr"));
    Register log;
    RegisterStatus status =
        Paths::fileExists(path) ? RegisterStatus::Ok : Register::create(path, Omnumrering::definition());
    if (isOk(status))
        status = log.open(path, Omnumrering::definition());
    if (isOk(status)) {
        RegisterTransaction transaction(log);
        while (isOk(log.equal(0, stand.values())) && isOk(log.remove()))
            ;
        status = insertMessages(log, messages);
        if (isOk(status))
            status = transaction.commit();
    }
    if (!isOk(status))
        log_.writeLine(QStringLiteral("FELLOG: ec %1 %2").arg(int(status)).arg(log.errorText()));
    return status;
}

// The results and messages of a run in place of the last one's: both or none.
RegisterStatus Library::writeResults(const std::vector<Resultat>& rows) {
    Register results, log;
    RegisterStatus status = results.open(planFile(QStringLiteral("RESULTAT.btr")), Resultat::definition());
    if (isOk(status))
        status = log.open(planFile(QStringLiteral("FELLOG.btr")), Omnumrering::definition());
    if (isOk(status)) {
        RegisterTransaction transaction(results, {&log});
        status = transaction.status();
        if (isOk(status))
            status = results.clear();
        if (isOk(status))
            status = log.clear();
        for (size_t i = 0; i < rows.size() && isOk(status); ++i)
            status = results.insert({reinterpret_cast<const char*>(&rows[i]), sizeof rows[i]});
        if (isOk(status))
            status = insertMessages(log, messages_);
        if (isOk(status))
            status = transaction.commit();
    }
    if (!isOk(status))
        log_.writeLine(
            QStringLiteral("RESULTAT: ec %1 %2 %3").arg(int(status)).arg(results.errorText(), log.errorText()));
    return status;
}

// Makes sure that a run can store its results; those of the last one stay until then.
static RegisterStatus prepare(const QString& path, const RecordDefinition& definition) {
    Register reg;
    return isOk(reg.open(path, definition)) ? RegisterStatus::Ok : Register::create(path, definition, true);
}

RegisterStatus Library::start(const Fast& property) {
    property_ = property;
    run_.reset();
    messages_.clear();
    filtered_ = false;
    measureLegendScale_ = Legends::scale(property.LEGSIZEATG);
    RegisterStatus status = prepare(planFile(QStringLiteral("RESULTAT.btr")), Resultat::definition());
    if (isOk(status))
        status = prepare(planFile(QStringLiteral("FELLOG.btr")), Omnumrering::definition());
    if (isOk(status))
        run_ = std::make_unique<Results>(context());
    return status;
}

void Library::add(Avd& stand, int flags) {
    if (!run_)
        return;
    if (flags & 1) {
        const StandKey key = StandKey::of(stand);
        for (const Checks::Finding& finding : Checks::check(stand, context()))
            messages_.push_back({key, finding.code() + ' ' + finding.text});
        StandCalculation::calculate(stand, context());
    }
    filtered_ = filtered_ || flags & 2;
    run_->add(stand, flags & 4);
}

RegisterStatus Library::stop(Fast& property, void* owner) {
    if (!run_)
        return RegisterStatus::NotOpen;
    const std::unique_ptr<Results> run = std::move(run_);
    const RegisterStatus status = writeResults(run->rows());

    QString error;
    const auto said = [&](bool written) {
        if (!written)
            say(owner, Kind::Error, QStringLiteral("Felmeddelande"), error);
    };
    said(Legends::writeLandUse(planFolder_, Legends::scale(property_.LEGSIZEAGO), run->landUseColours(), context(),
                               &error));
    said(Legends::writeMeasures(planFolder_, measureLegendScale_, run->measureColours(), &error));
    said(Legends::writeBudget(planFolder_, Legends::scale(property_.LEGSIZEATG), run->budgetColours(),
                              property_.PRIORITET, &error));

    if (!messages_.empty() && !property_.FELLOG) {
        // One box for all; a box a message would keep the user busy for an hour on a large property.
        constexpr size_t shown = 12;
        QStringList lines;
        for (size_t i = 0; i < std::min(shown, messages_.size()); ++i) {
            const Message& message = messages_[i];
            lines += QStringLiteral("%1/%2: %3")
                         .arg(message.stand.part(StandKey::SKIFTE), message.stand.part(StandKey::AVDNR), message.text);
        }
        if (messages_.size() > shown)
            lines += QStringLiteral("... och %1 till, se sidan Logg").arg(messages_.size() - shown);
        say(owner, Kind::Warning, QStringLiteral("Varning"), lines.join(u'\n'));
    }

    property_.ANTALAVD = run->standCount();
    property_.ANTALFEL = qint32(messages_.size());
    property_.TOTALAREAL = float(run->landArea());
    property_.PRODAREAL = float(run->productiveArea());
    property_.TILLVAXTHA = float(run->growthPerHectare());
    property_.IDEALBON = float(run->meanYield());
    property_.FILTERON = filtered_;
    property_.CALCOK = isOk(status);
    property = property_;
    messages_.clear();
    return status;
}
