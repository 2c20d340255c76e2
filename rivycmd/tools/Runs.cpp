#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/tools/BatcHant.h"
#include "rivycmd/tools/InsRaster.h"

void add_tools_runs() {
    Runs::add(BatchCommand{QStringLiteral("CREATE_MAP_RASTER"), [](const QStringList& a) {
                               if (a.value(0).isEmpty() && messages().attended() &&
                                   !ProjUtil::ActiveProject().mapName.isEmpty()) {
                                   InsRaster::EditRasterSettings();
                                   KommTolk::Say(QStringLiteral("OK"));
                                   return true;
                               }
                               const QString error = InsRaster::CreateMapRaster(a.value(0), a.value(1), a.value(2));
                               error.isEmpty() ? KommTolk::Say(QStringLiteral("OK")) : KommTolk::ReportError(error);
                               return true;
                           }});
    Runs::add(BatchCommand{QStringLiteral("PRE_ARC_IMPORT"), [](const QStringList& a) {
                               return BatcHant::PreArcImport(a.value(0), a.value(1), a.value(2));
                           }});
    Runs::add(BatchCommand{QStringLiteral("SPLITT_DASHLINE"), [](const QStringList&) {
                               BatcHant::SplitDashLines();
                               return true;
                           }});
    Runs::add(BatchCommand{QStringLiteral("CREATE_ARCVIEW_TEMA"), [](const QStringList& a) {
                               const QString message = BatcHant::CreateArcViewTema(a.value(0), a.value(1), a.value(2));
                               KommTolk::Say(message.isEmpty() ? QStringLiteral("OK") : message);
                               return true;
                           }});
}
