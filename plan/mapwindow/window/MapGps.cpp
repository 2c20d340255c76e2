#include "plan/mapwindow/window/MapGps.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/devices/GpsPort.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapwindow/window/Overlay.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"

#include <QLabel>
#include <QPainter>

MapGps::MapGps(TVIEWFORM& window, QLabel& satellites) : window_(window), satellites_(satellites) {}

MapGps::~MapGps() {
    gpsPort().position = {};
}

void MapGps::follow(bool on) {
    const QString layer = QStringLiteral("GPS");
    GpsPort& gps = gpsPort();
    if (!on) {
        trace(false);
        gps.close();
        window_.canvas().setOverlay(layer, {});
    } else if (!gps.isOpen() && !gps.open()) {
        ShowError(QStringLiteral("Gps com port fel"));
    }
    satellites_.setVisible(gps.isOpen());
    satellites_.setText(QStringLiteral("? Satteliter"));
    gps.position = [this, layer](PointD world, const GpsFix& fix) {
        satellites_.setText(QStringLiteral("%1 Satteliter").arg(fix.satellites));
        if (!window_.mapPresent() || editSession().running())
            return;
        const Node at = RivData::ToInternalInt(world);
        window_.canvas().setOverlay(layer, [this, at](QPainter& painter) {
            constexpr double half = 5;
            const Graf& view = window_.graf();
            const QPointF place = view.WindowToScreen(at), end(view.window().width(), view.window().height());
            const QPointF mark(std::clamp(place.x(), half + 1, end.x() - half - 1),
                               std::clamp(place.y(), half + 1, end.y() - half - 1));
            QPainterPath path;
            path.addRect(QRectF(mark - QPointF(half, half), QSizeF(2 * half, 2 * half)));
            strokeSeen(painter, path, 3);
        });
        trace_.add(at);
    };
    window_.showChanged();
}

void MapGps::trace(bool on) {
    on ? trace_.start() : trace_.finish();
    window_.showChanged();
}
