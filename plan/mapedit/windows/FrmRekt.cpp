#include "plan/mapedit/windows/FrmRekt.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/extents/FrmUtsni.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Sketch.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapView.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "ui_FrmRekt.h"

#include <QEventLoop>
#include <QMenuBar>
#include <QPointer>

// ---- geometry -------------------------------------------------------------------------------------------------------

namespace FrmRekt {

Handle handleAt(const Box& r, Node at, qint32 tolerance) {
    if (r.x0 >= r.x1 || r.y0 >= r.y1 || at.x < r.x0 - tolerance || at.x > r.x1 + tolerance || at.y < r.y0 - tolerance ||
        at.y > r.y1 + tolerance)
        return Handle::None;
    const auto near = [&](qint32 a, qint32 b) { return std::abs(a - b) <= tolerance; };
    const bool west = near(at.x, r.x0), east = near(at.x, r.x1), north = near(at.y, r.y0), south = near(at.y, r.y1);
    if (north && (west || east))
        return west ? Handle::TopLeft : Handle::TopRight;
    if (south && (west || east))
        return west ? Handle::BottomLeft : Handle::BottomRight;
    if ((west || east) && near(at.y, r.y0 + (r.y1 - r.y0) / 2))
        return west ? Handle::Left : Handle::Right;
    if ((north || south) && near(at.x, r.x0 + (r.x1 - r.x0) / 2))
        return north ? Handle::Top : Handle::Bottom;
    return Handle::Whole;
}

std::optional<Box> moved(const Box& r, Handle handle, Node from, Node to) {
    Box made = r;
    switch (handle) {
    case Handle::Whole: // a step along one axis alone is more often a slip than meant
        if (from.x == to.x || from.y == to.y)
            return std::nullopt;
        made = {r.x0 + to.x - from.x, r.y0 + to.y - from.y, r.x1 + to.x - from.x, r.y1 + to.y - from.y};
        return made;
    case Handle::None:
        made = Box::of(from, to);
        break;
    case Handle::TopLeft:
        made = Box::of({r.x1, r.y1}, to);
        break;
    case Handle::TopRight:
        made = Box::of({r.x0, r.y1}, to);
        break;
    case Handle::BottomRight:
        made = Box::of({r.x0, r.y0}, to);
        break;
    case Handle::BottomLeft:
        made = Box::of({r.x1, r.y0}, to);
        break;
    case Handle::Top:
        made = Box::of({r.x0, r.y1}, {r.x1, to.y});
        break;
    case Handle::Bottom:
        made = Box::of({r.x0, r.y0}, {r.x1, to.y});
        break;
    case Handle::Left:
        made = Box::of({r.x1, r.y0}, {to.x, r.y1});
        break;
    case Handle::Right:
        made = Box::of({r.x0, r.y0}, {to.x, r.y1});
        break;
    }
    return made.x0 < made.x1 && made.y0 < made.y1 ? std::optional(made) : std::nullopt;
}

} // namespace FrmRekt

// ---- the window -----------------------------------------------------------------------------------------------------

TFormRektangel::TFormRektangel(QWidget* parent) : TFormGrundKnappMeny(parent), ui_(new Ui::FrmRekt) {
    setObjectName(QStringLiteral("FormRektangel"));
    buttonPanel()->hide();
    ui_->setupUi(this);
    setObjectName(QStringLiteral("FormRektangel"));
    setWindowTitle(QStringLiteral("Märk ut en rektangel"));
    addMenu();
    connect(ui_->ComboBoxEnhet, &QComboBox::activated, this, [this] { showValues(); });
    for (QLineEdit* edit : {ui_->EditNorr, ui_->EditVast, ui_->EditSyd, ui_->EditOst})
        connect(edit, &QLineEdit::editingFinished, this, [this, edit] {
            if (edit->isModified())
                readValues();
        });
    for (QLineEdit* edit : {ui_->EditBredd, ui_->EditHojd})
        connect(edit, &QLineEdit::editingFinished, this, [this, edit] {
            if (edit->isModified())
                readSize();
        });
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, [this] { accept(); });
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QWidget::close);
    showValues();
}

TFormRektangel::~TFormRektangel() = default;

void TFormRektangel::addMenu() {
    auto* bar = new QMenuBar;
    layout()->setMenuBar(bar);
    QMenu* menu = bar->addMenu(QStringLiteral("A&rkiv"));
    menu->addAction(QStringLiteral("&Ny"), this, [this] { setRectangle({0, 0, 0, 0}); });
    menu->addAction(QStringLiteral("&Öppna"), this, [this] { openExtract(); });
    saving_ = {menu->addAction(QStringLiteral("&Spara"), this, [this] { saveExtract(false); }),
               menu->addAction(QStringLiteral("Spara s&om"), this, [this] { saveExtract(true); })};
    bar->addAction(QStringLiteral("&Hjälp"), this,
                   [] { UbeUtils::ShowHelp(QStringLiteral("Rivy"), QStringLiteral("Ange_Utsnitt")); });
}

void TFormRektangel::ask(const QString& caption, std::function<void(const Box&)> ok, const std::optional<Box>& start,
                         bool choosable) {
    ok_ = std::move(ok);
    if (start)
        rectangle_ = *start;
    extract_.clear();
    setWindowTitle(UbeUtils::CleanCaption(caption));
    ui_->CheckBoxValj->setVisible(choosable);
    ui_->CheckBoxValj->setChecked(false);
    MapView* view = mapView();
    if (view) {
        const Box area = view->drawingArea(), seen = view->visible(), &r = rectangle_;
        const bool inside = valid() && area.contains({r.x0, r.y0}) && area.contains({r.x1, r.y1});
        if (!inside)
            rectangle_ = {0, 0, 0, 0};
        else if (!seen.contains({r.x0, r.y0}) && !seen.contains({r.x1, r.y0}) && !seen.contains({r.x0, r.y1}) &&
                 !seen.contains({r.x1, r.y1})) { // whoever pulls in the middle of it must see what he moves
            const int margin = int(20 * view->unitsPerPixel());
            view->centre({r.x0 - margin + (seen.x1 - seen.x0) / 2, r.y0 - margin + (seen.y1 - seen.y0) / 2});
        }
    }
    show();
    setRectangle(rectangle_);
    raise();
    if (view) {
        view->setTool(PointerMode::Rectangle, this);
        view->setPointerMode(PointerMode::Rectangle);
    }
}

bool TFormRektangel::inMillimetres() const {
    return ui_->ComboBoxEnhet->currentIndex() == 1;
}

void TFormRektangel::setRectangle(const Box& rectangle) {
    rectangle_ = rectangle;
    if (isVisible()) { // a pointing that the closing has ended puts the old one back, unseen
        if (MapView* view = mapView())
            view->showFrame(valid() ? rectangle_ : Box());
        pointerModeSet();
    }
    showValues();
}

void TFormRektangel::showValues() {
    const MapState& map = RivData::map();
    const PointD a = map.toWorld({double(rectangle_.x0), double(rectangle_.y0)});
    const PointD b = map.toWorld({double(rectangle_.x1), double(rectangle_.y1)});
    const bool mm = inMillimetres();
    const auto show = [&](QLineEdit* edit, double units, double world) {
        edit->setText(mm ? Numbers::formatFixedSv(units * map.unitMm, 1) : Numbers::formatFixedSv(world / 1000, 3));
        edit->setEnabled(true);
    };
    show(ui_->EditNorr, rectangle_.y0, a.y);
    show(ui_->EditVast, rectangle_.x0, a.x);
    show(ui_->EditSyd, rectangle_.y1, b.y);
    show(ui_->EditOst, rectangle_.x1, b.x);
    show(ui_->EditBredd, double(rectangle_.x1) - rectangle_.x0, b.x - a.x);
    show(ui_->EditHojd, double(rectangle_.y1) - rectangle_.y0, std::abs(b.y - a.y));
    ui_->BitBtnOk->setEnabled(valid());
    for (QAction* action : saving_)
        action->setEnabled(valid());
}

// What isn't valid gives way to the rectangle as it was.
void TFormRektangel::readValues() {
    const MapState& map = RivData::map();
    const auto place = [&](const QLineEdit* edit, qint32 before, bool north) {
        const auto value = edit->isModified() ? UbeUtils::StrToFloatRange(edit->text(), -1e9, 1e9) : std::nullopt;
        if (!value)
            return before;
        if (inMillimetres())
            return RivMath::RoundCoord(*value / map.unitMm);
        const PointD world =
            north ? PointD(map.para.origin.x, *value * 1000) : PointD(*value * 1000, map.para.origin.y);
        const Node at = RivMath::RoundCoord(map.toInternal(world));
        return north ? at.y : at.x;
    };
    const Box typed{place(ui_->EditVast, rectangle_.x0, false), place(ui_->EditNorr, rectangle_.y0, true),
                    place(ui_->EditOst, rectangle_.x1, false), place(ui_->EditSyd, rectangle_.y1, true)};
    const Box area = mapView() ? mapView()->drawingArea() : typed;
    const bool inside = typed.x0 < typed.x1 && typed.y0 < typed.y1 && area.contains({typed.x0, typed.y0}) &&
                        area.contains({typed.x1, typed.y1});
    // A new rectangle takes shape edge by edge: until all four are typed nothing can be wrong with them.
    if (valid() || inside)
        setRectangle(inside ? typed : rectangle_);
}

void TFormRektangel::readSize() {
    const auto units = [&](const QLineEdit* edit, qint32 before) {
        const auto value = edit->isModified() ? UbeUtils::StrToFloatRange(edit->text(), 0, 1e9) : std::nullopt;
        return !value ? before
                      : RivMath::RoundCoord(inMillimetres() ? *value / RivData::UnitMm()
                                                            : *value * 1000 / RivData::UnitGround());
    };
    const Box typed{rectangle_.x0, rectangle_.y0, rectangle_.x0 + units(ui_->EditBredd, rectangle_.x1 - rectangle_.x0),
                    rectangle_.y0 + units(ui_->EditHojd, rectangle_.y1 - rectangle_.y0)};
    const bool inside = typed.x0 < typed.x1 && typed.y0 < typed.y1 &&
                        (!mapView() || mapView()->drawingArea().contains({typed.x1, typed.y1}));
    setRectangle(inside ? typed : rectangle_);
}

// ---- pointing in the map --------------------------------------------------------------------------------------------

void TFormRektangel::pointerModeSet() {
    if (MapView* view = mapView()) {
        view->setStatus(0, windowTitle());
        view->setStatus(1, valid() ? QString() : QStringLiteral("Peka ut en hörna."));
    }
}

void TFormRektangel::finish() {
    editSession().stop();
}

void TFormRektangel::mapClicked(Node) {
    if (isVisible())
        inputWithoutClick();
}

void TFormRektangel::inputWithoutClick() {
    edit([this](ToolIo& io) { point(io); });
    if (isVisible())
        pointerModeSet();
}

void TFormRektangel::point(ToolIo& io) {
    using FrmRekt::Handle;
    MapView* view = mapView();
    constexpr int near = 5, least = 20; // pixels
    const auto units = [&](int pixels) { return qint32(std::ceil(pixels * view->unitsPerPixel())); };
    const ToolInput first = io.next();
    if (first.kind != ToolInput::Pressed)
        return;
    const Box before = rectangle_;
    const Handle handle = FrmRekt::handleAt(before, first.at, units(near));
    const bool side =
        handle == Handle::Top || handle == Handle::Bottom || handle == Handle::Left || handle == Handle::Right;
    view->setStatus(1, handle == Handle::Whole ? QStringLiteral("Flytta rektangeln.")
                       : side                  ? QStringLiteral("Peka ut ny sida.")
                                               : QStringLiteral("Peka ut motsatt hörna."));
    for (;;) {
        const ToolInput input = io.next();
        if (input.kind == ToolInput::Ended)
            return setRectangle(before);
        auto made = FrmRekt::moved(before, handle, first.at, input.at);
        if (!made)
            continue;
        if (input.kind == ToolInput::Moved) {
            view->showFrame(*made);
            continue;
        }
        if (handle == Handle::None) {
            made->x1 = std::max(made->x1, made->x0 + units(least));
            made->y1 = std::max(made->y1, made->y0 + units(least));
        }
        return setRectangle(*made);
    }
}

// ---- extracts, and the end ------------------------------------------------------------------------------------------

void TFormRektangel::openExtract() {
    QString name = extract_;
    Box chosen = rectangle_;
    if (FrmUtsni::EditUtsnitt(true, true, name, chosen)) {
        extract_ = name;
        setRectangle(chosen);
    }
}

void TFormRektangel::saveExtract(bool ask) {
    if (!ask && !extract_.isEmpty())
        return FrmUtsni::SaveUtsnitt(extract_, rectangle_);
    Box given = rectangle_;
    FrmUtsni::EditUtsnitt(false, false, extract_, given);
}

void TFormRektangel::accept() {
    const bool only = ui_->CheckBoxValj->isVisible() && ui_->CheckBoxValj->isChecked();
    const auto ok = std::move(ok_);
    ok_ = {};
    const Box chosen = rectangle_;
    close();
    if (only && mapView())
        mapView()->showRectangle(chosen);
    if (ok)
        ok(chosen);
}

void TFormRektangel::closeEvent(QCloseEvent* event) {
    TFormGrundKnappMeny::closeEvent(event);
    if (MapView* view = mapView()) {
        view->showFrame({});
        view->setStatus(0, {});
        view->setPointerMode(PointerMode::Pan);
    }
    if (closed)
        closed();
}

TFormRektangel& FrmRekt::window() {
    static QPointer<TFormRektangel> only;
    if (!only)
        only = new TFormRektangel(qobject_cast<QWidget*>(dynamic_cast<QObject*>(mapView())));
    return *only;
}
