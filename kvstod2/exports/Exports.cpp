#include "kvstod2/exports/Guard.h"

#include "common/Dictionary.h"
#include "common/Project.h"
#include "common/StandKey.h"
#include "kvstod2/calc/MapSheet.h"
#include "kvstod2/registers/Renumbering.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"

#include <cstring>

static_assert(sizeof(Avd) == 2008 && sizeof(Fast) == 2006);

namespace {

// Records come from anywhere; the structs are packed, so their bytes are read where they lie.
Avd& standAt(void* record) {
    return *static_cast<Avd*>(record);
}

constexpr int failure = -1;

} // namespace

void kvSetMessageHandler(KvMessageHandler handler) {
    guarded("kvSetMessageHandler", 0, [&] {
        library().onMessage = nullptr;
        if (handler)
            library().onMessage = [handler](void* owner, Library::Kind kind, const QString& caption,
                                            const QString& text) {
                handler(owner, int(kind), caption.toUtf8().constData(), text.toUtf8().constData());
            };
        return 0;
    });
}

void kvSetProgressHandler(KvProgressHandler handler) {
    guarded("kvSetProgressHandler", 0, [&] {
        library();
        setProgressHandler(handler);
        return 0;
    });
}

int DBGMessage(int, const char* message) {
    return guarded("DBGMessage", 0, [&] {
        library().log().writeLine(text(message));
        return 0;
    });
}

int BtrvStart(int) {
    return scoped("BtrvStart", failure, [] { return 0; }); // registers open by themselves
}

int BtrvStopp() {
    return scoped("BtrvStopp", failure, [] {
        library().log().flush();
        return 0;
    });
}

int SetPaths(const char* programFolder, const char* projectFolder, const char* property, const char* standFile) {
    return scoped("SetPaths", failure, [&] {
        return int(library().setPaths(text(programFolder), text(projectFolder), text(property), text(standFile)));
    });
}

int UppdateDDF(void*, const char* dictionary, const char* alias, const char* path) {
    return scoped("UppdateDDF", failure, [&] { return UppdateDDF(text(dictionary), text(alias), text(path)); });
}

int CreateBtrvFile(void* owner, const char* dictionary, const char* definition, const char* path) {
    return scoped("CreateBtrvFile", failure, [&] {
        const Speaking speaking(owner);
        return CreateBtrvFile(text(dictionary), text(definition), text(path));
    });
}

int SetDefaultFastighet(const char* programFolder, const char* projectFolder, const char* property, const char* year) {
    return scoped("SetDefaultFastighet", failure, [&] {
        TActProjPara project;
        project.programFolder = text(programFolder);
        project.projectFolder = text(projectFolder);
        project.property = text(property);
        project.year = text(year);
        return PublishProject(project) ? 0 : failure;
    });
}

int CloneFritext(const char* planFolder) {
    return scoped("CloneFritext", failure, [&] {
        const QString folder = text(planFolder);
        return Renumbering::copyPlainTexts(Paths::resolve(Paths::join(folder, QStringLiteral("FRITEXT.btr"))),
                                           Paths::resolve(Paths::join(folder, QStringLiteral("PLAINTXT.btr"))));
    });
}

int hrReload(int number) {
    return scoped("hrReload", 0, [&] {
        library().registers(); // finds their paths
        return library().reload(number);
    });
}

int hrSetPath(int number, const char* path) {
    return scoped("hrSetPath", 0, [&] { return int(library().setRegisterPath(number, text(path))); });
}

const char* hrQueryPath(int number) {
    return guarded("hrQueryPath", static_cast<const char*>(nullptr), [&] {
        library().registers();
        return library().registerPath(number);
    });
}

const char* hrQueryAlias(int number) {
    return CodeRegisters::alias(number);
}
const char* hrQueryFilename(int number) {
    return CodeRegisters::fileName(number);
}

int SetFastBuf(void*, const void* property) {
    return guarded("SetFastBuf", failure, [&] {
        if (!property)
            return failure;
        Fast copy;
        memcpy(static_cast<void*>(&copy), property, sizeof copy);
        library().setProperty(copy);
        return 0;
    });
}

int SetDataBuf(void*, void* stand) {
    return guarded("SetDataBuf", failure, [&] {
        if (!stand)
            return failure;
        StandCalculation::calculate(standAt(stand), library().context());
        return 0;
    });
}

int KollAvd(const void* stand, void* owner) {
    return scoped("KollAvd", failure,
                  [&] { return stand ? library().check(*static_cast<const Avd*>(stand), owner) : failure; });
}

double FixaDiam(void*, double age, const char* h100, double, int speciesGroup) {
    return guarded("FixaDiam", 0.0, [&] { return h100 ? Yield::meanDiameter(age, h100, speciesGroup) : 0.0; });
}

int CalcFramSkriv(void*, void* stand, int years, int mode) {
    return guarded("CalcFramSkriv", failure, [&] {
        if (!stand)
            return failure;
        StandCalculation::project(standAt(stand), years, mode == 1, library().context());
        return 0;
    });
}

int Ekoblad(int easting, int northing, char* out, int capacity) {
    return guarded("Ekoblad", 0, [&] {
        const QByteArray sheet = MapSheet::economic(easting, northing).toUtf8();
        if (!out || capacity <= 0)
            return 0;
        const int length = std::min(int(sheet.size()), capacity - 1);
        memcpy(out, sheet.constData(), size_t(length));
        out[length] = 0;
        return length;
    });
}

int CalculateStart(void*, const void* property, int) {
    return scoped("CalculateStart", failure, [&] {
        if (!property)
            return failure;
        Fast copy;
        memcpy(static_cast<void*>(&copy), property, sizeof copy);
        return int(library().start(copy));
    });
}

int CalculateAvd(void* owner, void* stand, int flags) {
    return CalculateAvdEx(owner, stand, sizeof(Avd), flags);
}

int CalculateAvdEx(void*, void* stand, int length, int flags) {
    return guarded("CalculateAvd", failure, [&] {
        if (!stand || length != sizeof(Avd))
            return int(RegisterStatus::WrongLength);
        library().add(standAt(stand), flags);
        return 0;
    });
}

int MapAtgardsLegend(double scale, int, int) {
    return scoped("MapAtgardsLegend", failure, [&] {
        library().setMeasureLegend(scale);
        return 0;
    });
}

int CalculateStop(void* owner, void* property, int) {
    return scoped("CalculateStop", failure, [&] {
        if (!property)
            return failure;
        Fast result;
        memcpy(static_cast<void*>(&result), property, sizeof result);
        const int status = int(library().stop(result, owner));
        memcpy(property, &result, sizeof result);
        return status;
    });
}

namespace {
int renumber(const char* name, const char* from, const char* to) {
    Library& lib = library();
    return Renumbering::copy(lib.planFile(QStringLiteral("NUMMER.btr")), QString::fromLatin1(name),
                             from ? lib.planFile(QString::fromLatin1(from)) : lib.planFile(lib.standFile()),
                             lib.planFile(QString::fromLatin1(to)));
}
} // namespace

int OmnumreringAvd(void*) {
    return scoped("OmnumreringAvd", failure, [] { return renumber("AVD", nullptr, "AVD.TMP"); });
}

int OmnumreringHis(void*) {
    return scoped("OmnumreringHis", failure, [] {
        return Paths::fileExists(library().planFile(QStringLiteral("HISTORIK.btr")))
                   ? renumber("HISTORIK", "HISTORIK.btr", "HIS.TMP")
                   : 0;
    });
}

int OmnumreringTlg(void*) {
    return scoped("OmnumreringTlg", failure, [] {
        Library& lib = library();
        return Renumbering::copyTexts(lib.planFile(QStringLiteral("NUMMER.btr")),
                                      lib.planFile(QStringLiteral("FRITEXT.btr")),
                                      lib.planFile(QStringLiteral("TLG.TMP")));
    });
}
