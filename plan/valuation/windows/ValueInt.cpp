#include "plan/valuation/windows/ValueInt.h"

#include "common/Project.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/windows/MVConfig.h"

void ValueInt::Visa() {
    const TActProjPara& project = activeProject();
    MVData::SetPaths(project.programFolder, project.projectFolder, FastighetsFil({}, project));
    MVData::Starta();
    struct AtEnd {
        ~AtEnd() { MVData::Stoppa(); }
    } const atEnd;
    TfrmMVConfig(DataModule1()).exec();
}
