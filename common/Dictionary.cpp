#include "common/Dictionary.h"
#include "common/Project.h"
#include "common/records/Records.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RecordManager.h"

Dictionary dictionaryFor(const QString& folder) {
    return Dictionary(folder.contains(u"helpreg", Qt::CaseInsensitive) ? HelpregDir() : PlanDir());
}

RegisterStatus publishRegisters(const QString& planFolder, const QString& standFile) {
    const auto file = [&](const QString& name) { return Paths::resolve(Paths::join(planFolder, name)); };
    return dictionaryFor(PlanDir()).setFiles({{"AVD", file(standFile)},
                                              {"FAST", file("FAST2.btr")},
                                              {"HISTORIK", file("HISTORIK.btr")},
                                              {"TILLREG", file("FRITEXT.btr")},
                                              {"ASSETS", file("ASSETS.btr")},
                                              {"RESULTAT", file("RESULTAT.btr")},
                                              {"OMNUMRERING", file("NUMMER.btr")}});
}

int UppdateDDF(const QString& dictionaryFolder, const QString& alias, const QString& path) {
    return int(dictionaryFor(dictionaryFolder).setFile(alias, path));
}

int CreateBtrvFile(const QString& dictionaryFolder, const QString& definitionName, const QString& path) {
    const RecordDefinition* definition = Records::find(definitionName);
    const RegisterStatus status = definition ? Register::create(path, *definition, true) : RegisterStatus::InvalidKey;
    if (status != RegisterStatus::Ok) {
        const QString text = QStringLiteral("%1 (definition %2): %3")
                                 .arg(path, definitionName,
                                      definition ? registerStatusText(status) : QStringLiteral("Okänd definition"));
        Log(text);
        messages().error(text, QStringLiteral("Databasfel"));
        return int(status);
    }
    UppdateDDF(dictionaryFolder, definitionName, path);
    return 0;
}

bool CreateBtrvTable(const QString& dictionaryFolder, const QString& definitionName, const QString& path) {
    return CreateBtrvFile(dictionaryFolder, definitionName, path) == 0 &&
           UppdateDDF(dictionaryFolder, definitionName, path) == 0;
}
