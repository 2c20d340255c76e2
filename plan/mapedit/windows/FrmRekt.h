// Marks a rectangle of the map for a command: by two clicks in the map, by its handles, by numbers, or as one of the
// map's named extracts. Its rectangle stays for the next command that asks.
//
//     FrmRekt::window().ask(QStringLiteral("Ram runt kartan"), [](const Box& frame) { ... });
#pragma once

#include "plan/mapedit/edit/KnappMen.h"

#include <memory>

namespace Ui {
class FrmRekt;
}

namespace FrmRekt {

// Where a rectangle can be taken hold of: corners, the middles of its sides, or anywhere else on them and within it.
enum class Handle { None, TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, Whole };
Handle handleAt(const Box& rectangle, Node at, qint32 tolerance); // map units
// The rectangle after its handle has been moved; nothing when the place gives none. `from` is where it was taken hold
// of, or the first corner of a new one.
std::optional<Box> moved(const Box& rectangle, Handle handle, Node from, Node to);

} // namespace FrmRekt

class TFormRektangel : public TFormGrundKnappMeny {
public:
    explicit TFormRektangel(QWidget* parent = nullptr);
    ~TFormRektangel() override;

    // Shows itself with the rectangle it has, or `start`; "Ok" closes it and hands the rectangle over. With `choosable`
    // the user may have the map show nothing else from then on.
    void ask(const QString& caption, std::function<void(const Box&)> ok, const std::optional<Box>& start = {},
             bool choosable = false);
    const Box& rectangle() const { return rectangle_; }
    bool inMillimetres() const;
    std::function<void()> closed; // by whatever way

    void pointerModeSet() override;
    void finish() override;
    void mapClicked(Node at) override;
    void inputWithoutClick() override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void addMenu();
    void setRectangle(const Box& rectangle);
    void showValues();
    void readValues();
    void readSize();
    void point(ToolIo& io);
    void openExtract();
    void saveExtract(bool ask);
    void accept();
    bool valid() const { return rectangle_.x0 < rectangle_.x1 && rectangle_.y0 < rectangle_.y1; }

    std::unique_ptr<Ui::FrmRekt> ui_;
    std::vector<QAction*> saving_;
    std::function<void(const Box&)> ok_;
    Box rectangle_{0, 0, 0, 0};
    QString extract_;
};

namespace FrmRekt {

TFormRektangel& window(); // the one there is

} // namespace FrmRekt
