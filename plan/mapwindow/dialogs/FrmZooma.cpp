#include "plan/mapwindow/dialogs/FrmZooma.h"

#include "maplib/state/RivData.h"
#include "plan/mapwindow/dialogs/ZoomOverview.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FormState.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QSpinBox>
#include <QToolButton>

namespace {

// The sheet with the part that is held now, and the one that is to be. The pointer moves it, and sizes it at its
// lower right corner.
class Preview : public QWidget {
public:
    Preview(TVIEWFORM& window, ZoomOverview& overview) : window_(window), overview_(overview) {
        setObjectName(QStringLiteral("Image1"));
        setMinimumSize(420, 420);
        setMouseTracking(true);
        picture_.ready = [this](const QImage& picture, const MapPicture::View&, bool) {
            image_ = picture;
            update();
        };
    }
    void setWithMap(bool on) {
        withMap_ = on;
        update();
    }
    std::function<void()> changed;

private:
    double scale() const { // pixels a map unit
        const Box& sheet = overview_.sheet();
        return std::min((width() - 1) / std::max(1.0, double(sheet.x1) - sheet.x0),
                        (height() - 1) / std::max(1.0, double(sheet.y1) - sheet.y0));
    }
    QRectF onPreview(const Box& box) const {
        const double p = scale();
        return {(double(box.x0) - overview_.sheet().x0) * p, (double(box.y0) - overview_.sheet().y0) * p,
                (double(box.x1) - box.x0) * p, (double(box.y1) - box.y0) * p};
    }
    QPointF corner() const { return onPreview(overview_.rectangle()).bottomRight(); }
    bool onCorner(QPointF at) const {
        const QPointF off = at - corner();
        return std::max(std::abs(off.x()), std::abs(off.y())) <= 5;
    }

    void resizeEvent(QResizeEvent*) override {
        const QSizeF size = onPreview(held_).size() * devicePixelRatioF();
        window_.drawPicture(picture_, {QSize(std::max(1, int(size.width())), std::max(1, int(size.height()))),
                                       1 / (scale() * devicePixelRatioF()),
                                       {held_.x0, held_.y0}});
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(onPreview(overview_.sheet()), Qt::white);
        const QRectF held = onPreview(held_);
        if (withMap_) {
            painter.drawImage(held, image_);
            painter.setPen(QPen(Qt::darkGreen, 1));
            painter.drawRect(held);
        } else
            painter.fillRect(held, Qt::cyan);
        painter.setPen(QPen(Qt::black, 2));
        painter.drawRect(onPreview(overview_.rectangle()).adjusted(1, 1, -1, -1));
        if (overview_.isPart())
            painter.fillRect(QRectF(corner() - QPointF(10, 10), QSizeF(10, 10)), Qt::black);
    }
    void mousePressEvent(QMouseEvent* event) override {
        if (event->button() != Qt::LeftButton || !overview_.isPart())
            return;
        sizes_ = onCorner(event->position());
        moves_ = !sizes_ && onPreview(overview_.rectangle()).contains(event->position());
        from_ = event->position() - onPreview(overview_.rectangle()).topLeft();
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        const Box& sheet = overview_.sheet();
        const auto units = [p = scale()](double pixels) { return qint32(std::lround(pixels / p)); };
        const QPointF at = event->position() - from_;
        if (moves_)
            overview_.moveTo({sheet.x0 + units(at.x()), sheet.y0 + units(at.y())});
        else if (sizes_)
            overview_.setWidth(units(event->position().x() - onPreview(overview_.rectangle()).x()));
        else {
            const bool inside = onPreview(overview_.rectangle()).contains(event->position());
            setCursor(!overview_.isPart()           ? Qt::ArrowCursor
                      : onCorner(event->position()) ? Qt::SizeFDiagCursor
                      : inside                      ? Qt::SizeAllCursor
                                                    : Qt::ArrowCursor);
            return;
        }
        changed();
    }
    void mouseReleaseEvent(QMouseEvent*) override { moves_ = sizes_ = false; }

    TVIEWFORM& window_;
    ZoomOverview& overview_;
    const Box held_ = window_.drawingArea();
    MapPicture picture_;
    QImage image_;
    QPointF from_;
    bool withMap_ = true, moves_ = false, sizes_ = false;
};

int margin = 2; // cm on the map, until the program ends

class TFormZooma : public QDialog {
public:
    explicit TFormZooma(TVIEWFORM& window)
        : QDialog(&window), overview_(window.graf(), window.sheetExtent()), preview_(new Preview(window, overview_)) {
        setObjectName(QStringLiteral("FormZooma"));
        setWindowTitle(QStringLiteral("Zooma - Rektangel"));
        auto* columns = new QHBoxLayout(this);
        columns->addWidget(preview_, 1);
        auto* right = new QVBoxLayout;
        columns->addLayout(right);
        addSize(*right);
        addArrows(*right);
        right->addStretch();
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        right->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        preview_->changed = [this] { SetEnabled1(); };
        SetEnabled1();
        RestoreFormPos(this);
    }
    const ZoomOverview& overview() const { return overview_; }

private:
    void done(int result) override {
        SaveFormPos(this);
        if (result == Accepted)
            margin = margin_->value();
        QDialog::done(result);
    }
    void addSize(QVBoxLayout& column) {
        auto* rows = new QFormLayout;
        column.addLayout(rows);
        size_ = new QSpinBox;
        size_->setObjectName(QStringLiteral("EditStorlek"));
        size_->setRange(1, 32000);
        rows->addRow(QStringLiteral("&Storlek"), size_);
        rows->addRow(QString(), scale_ = new QLabel);
        scale_->setObjectName(QStringLiteral("LabelSkala"));
        connect(size_, &QSpinBox::valueChanged, this, [this](int divisor) {
            overview_.setDivisor(divisor);
            SetEnabled1();
        });
        const auto button = [&](const char* name, const QString& text, void (ZoomOverview::*show)()) {
            auto* made = new QPushButton(text);
            made->setObjectName(QString::fromLatin1(name));
            made->setAutoDefault(false);
            column.addWidget(made);
            connect(made, &QPushButton::clicked, this, [this, show] {
                (overview_.*show)();
                SetEnabled1();
            });
        };
        button("ButtonHela", QStringLiteral("&Hela"), &ZoomOverview::showWhole);
        button("ButtonHelaPaSkarmen", QStringLiteral("Hela &på skärmen"), &ZoomOverview::showWholeInWindow);
        auto* withMap = new QCheckBox(QStringLiteral("Med &kartbild"));
        withMap->setChecked(true);
        column.addWidget(withMap);
        connect(withMap, &QCheckBox::toggled, preview_, &Preview::setWithMap);
    }
    void addArrows(QVBoxLayout& column) {
        arrows_ = new QGroupBox(QStringLiteral("Flytta"));
        QSizePolicy keeps = arrows_->sizePolicy();
        keeps.setRetainSizeWhenHidden(true);
        arrows_->setSizePolicy(keeps);
        column.addWidget(arrows_);
        auto* rows = new QVBoxLayout(arrows_);
        auto* cross = new QGridLayout;
        rows->addLayout(cross);
        const struct {
            Qt::ArrowType arrow;
            const char* hint;
            int x, y;
        } ways[] = {{Qt::UpArrow, "Uppåt", 0, -1},
                    {Qt::LeftArrow, "Åt vänster", -1, 0},
                    {Qt::RightArrow, "Åt höger", 1, 0},
                    {Qt::DownArrow, "Nedåt", 0, 1}};
        for (const auto& way : ways) {
            auto* button = new QToolButton;
            button->setObjectName(QStringLiteral("ButtonPil%1").arg(int(way.arrow)));
            button->setArrowType(way.arrow);
            button->setToolTip(QString::fromUtf8(way.hint));
            button->setAccessibleName(button->toolTip());
            button->setFocusPolicy(Qt::StrongFocus);
            cross->addWidget(button, way.y + 1, way.x + 1, Qt::AlignCenter);
            connect(button, &QToolButton::clicked, this, [this, x = way.x, y = way.y] {
                overview_.step(x, y, margin_->value() * 10 / RivData::UnitMm());
                SetEnabled1();
            });
        }
        auto* overlap = new QFormLayout;
        rows->addLayout(overlap);
        margin_ = new QSpinBox;
        margin_->setObjectName(QStringLiteral("EditMarginal"));
        margin_->setRange(0, 999);
        margin_->setSuffix(QStringLiteral(" cm"));
        margin_->setValue(margin);
        overlap->addRow(QStringLiteral("&Marginal"), margin_);
        overlap->addRow(QString(), distance_ = new QLabel);
        connect(margin_, &QSpinBox::valueChanged, this, [this] { SetEnabled1(); });
    }
    void SetEnabled1() {
        const QSignalBlocker quiet(size_);
        size_->setValue(overview_.divisor());
        scale_->setText(QStringLiteral("= 1:%1").arg(
            Graf::RoundScale(overview_.divisor(), RivData::UnitGround(), preview_->logicalDpiX())));
        arrows_->setVisible(overview_.isPart());
        const double metres = margin_->value() * 10 / RivData::UnitMm() * RivData::UnitGround();
        distance_->setText(QStringLiteral("=%1 km").arg(Numbers::formatFixedSv(metres / 1000, 3)));
        preview_->update();
    }

    ZoomOverview overview_;
    Preview* preview_;
    QSpinBox *size_, *margin_;
    QLabel *scale_, *distance_;
    QGroupBox* arrows_;
};

} // namespace

bool FrmZooma::ShowZoomDialog() {
    TVIEWFORM* window = ViewMain::window();
    if (!window)
        return false;
    TFormZooma form(*window);
    if (form.exec() != QDialog::Accepted)
        return false;
    const ZoomOverview& chosen = form.overview();
    window->showRectangle(chosen.rectangle(), chosen.divisor());
    return true;
}
