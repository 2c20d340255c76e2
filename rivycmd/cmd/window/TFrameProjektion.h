// Where a person chooses a projection: an ellipsoid and a known system on it, or values of one's own.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "maplib/geom/Projection.h"

#include <QWidget>
#include <functional>
#include <memory>

namespace Ui {
class frProjektionFrame;
}

class TFrameProjektion : public QWidget {
    Q_OBJECT
public:
    explicit TFrameProjektion(QWidget* parent = nullptr);
    ~TFrameProjektion() override;

    void SetProjection(const TProjektion& projection);
    const TProjektion& GetProjection() const { return projection_; }
    bool valid() const { return !faults_.first(); }
    void ShowTransform(bool show); // the box that asks whether the map itself is to be transformed
    bool transform() const;
    std::function<void()> changed;

private:
    void UpdateControls();
    void ComboBoxEllipsoidChange();

    std::unique_ptr<Ui::frProjektionFrame> ui_;
    TProjektion projection_;
    Faults faults_;
    bool loading_ = false;
};
