// The property's map on the cover of its plan: the stands and what lies around them, without the map's own table of
// property data, which the cover has itself.
#pragma once

#include "common/Project.h"

#include <QImage>
#include <QSizeF>

class CoverMap {
public:
    // Null without a map. Drawn again only when a sheet's file has changed: it takes longer than the rest of the plan.
    QImage draw(const TActProjPara& project, const QSizeF& millimetres);

private:
    QString drawnOf_;
    QImage picture_;
};
