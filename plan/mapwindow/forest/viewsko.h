// The forest map: the map window of the open property, whose areas carry the stands' keys. A click shows the stand, and
// the stand window marks its stand here. There is one, made when it is first needed.
#pragma once

#include "common/StandKey.h"
#include "plan/mapwindow/window/ViewMain.h"

class TFormMdiFplAvd;
class TFormSkogInfo;
struct PlanSession;

class TViewFormSkog : public TVIEWFORM {
public:
    explicit TViewFormSkog(QWidget* owner = nullptr);
    ~TViewFormSkog() override;

    // What a click does: nothing, show the stand, or choose it for the filter window's list.
    enum class ForestMode { None, Stand, Selection };
    void SetForestMode(ForestMode mode);
    ForestMode forestMode() const { return pointerMode() == PointerMode::Stands ? forest_ : ForestMode::None; }
    void showStands();       // "Bestånd"
    void showSelection();    // "Urval"
    void toggleInfoWindow(); // "Beståndsinforuta av/på"
    bool infoWindowOn() const { return infoOn_; }
    void StandWindowActivated();
    TFormSkogInfo& info() { return *info_; }

    // The property whose map is shown, and a stand window of it. Several properties may be open; null: none of this
    // one.
    PlanSession* plan() const;
    TFormMdiFplAvd* standWindow() const;

    void EndOperation() override;
    void CloseToolWindows() override;

private:
    void mapLoaded() override;
    void mapEmptied() override;
    void clicked(Node at, Qt::KeyboardModifiers keys) override;

    ForestMode forest_ = ForestMode::None;
    bool infoOn_ = false;
    TFormSkogInfo* info_;
};

namespace viewsko {

TViewFormSkog* window();                                         // null until there is one
bool sameProperty(const TActProjPara& a, const TActProjPara& b); // whatever the plan year
// The open property's map, shown; a property without one is offered it. False after a message, or when there is none.
bool OpenSkogKarta();

// The stand itself, whatever its layer. Nothing: the map's property is not open, or has no stand.
std::optional<StandKey> shownStand();
void showStand(const StandKey& key); // nothing happens when there is none
// The stand's key in the map's register order, one step on (1) or back (-1), which the stand window then shows. By
// number when the user doesn't step through the register, the stand isn't in it or is its last one: the next number,
// whether there is such a stand or not. Nothing when there is no earlier one.
std::optional<StandKey> stepStand(const StandKey& from, int direction);
// With the next number of its parcel that no stand has, neither in the register nor on the open map.
std::optional<StandKey> freeStand(const StandKey& like);
bool stepsThroughRegister();
void setStepsThroughRegister(bool on);

} // namespace viewsko
