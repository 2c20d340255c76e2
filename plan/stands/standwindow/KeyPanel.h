// The strip that names the stand: parcel, number in three ways, layer. Leaving it with another name goes to that stand.
#pragma once

#include "plan/data/property/Stands.h"
#include "plan/stands/standwindow/StandPart.h"

#include <functional>
#include <optional>

class QLineEdit;

class KeyPanel : public StandPart {
public:
    explicit KeyPanel(TFormMdiFplAvd& window);
    void propertyChanged() override;
    void standChanged() override;
    void refresh() override;

    void VisaAvdNr(const QString& text);           // as AvdNrText() gives it
    QString LasAvdNr() const;                      // the number, or the 14 digits of modes 1 and 2
    std::optional<StandNumber> LasNycklar() const; // none: parcel or number is missing or no number
    void focusNumber();

    // Shows the stand anew, since others have written. What is being typed for another one stays, and so does a new one
    // that has no number yet.
    void keepTyping(const std::function<void()>& show);
    bool goToTyped(); // the stand with the typed number; false: there is none
    void beginNewStand();
    bool makingNewStand() const { return newStand_; }
    void followKey(); // another program may have given the stand that is being written in a new number
    void markNewStand(bool on);
    bool parcelIsCurrent() const;

private:
    int mode() const;
    int layer() const;
    QString written() const; // parcel and number as they stand in their fields
    void leaveParcel();
    void leavePanel();
    void showParcelName();
    std::vector<QLineEdit*> six_; // map, stand and hidden part, each first to the north, then to the east
    bool newStand_ = false;
    StandKey shown_;
    qint64 shownAt_ = 0; // its position
    QString shownAs_;    // written() of it
};
