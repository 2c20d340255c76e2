#include "plan/stands/pages/ControlPage.h"

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/economy/StandEconomy.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "ui_ControlPage.h"

#include <QPainter>

ControlPage::ControlPage(TFormMdiFplAvd& window) : StandPart(window) {
    page = int(StandPage::Kontroll);
    Ui::ControlPage().setupUi(window.page(StandPage::Kontroll));
}

void ControlPage::refresh() {
    const Table& property = window().plan().TableFAST;
    window()
        .control<QLabel>(QStringLiteral("LabelDiamtypKort"))
        ->setText(property.record().isEmpty() ? QString() : diameterKind(property.row<Fast>().DIAMTYP));
    if (window().isInFront(StandPage::Kontroll))
        pageShown();
}

void ControlPage::pageShown() {
    const Avd& stand = window().stand();
    const std::pair<const char*, int> samples[] = {{"ImageAtgard", stand.MAPATGKOD},
                                                   {"ImageAgoslag", stand.MAPAGOKOD},
                                                   {"ImageRaster", stand.MAPRASTERKOD},
                                                   {"ImageRasterAdellov", stand.Adellovskogsraster},
                                                   {"ImageRasterLovDominans", stand.LovDominansRaster}};
    const bool drawn = !standMap().areaCodes().empty();
    for (const auto& [name, code] : samples) {
        auto* label = window().control<QLabel>(QString::fromLatin1(name));
        label->setVisible(drawn);
        QPixmap sample(label->contentsRect().size());
        QPainter painter(&sample);
        standMap().paintAreaCode(painter, code, sample.rect());
        painter.end();
        label->setPixmap(sample);
    }
}
