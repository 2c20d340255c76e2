// What grows in the stand: shares, means and volumes in the panels above the pages, the species rows of "Trädslag", and
// how each of them follows when another is changed.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

#include <array>

class QLineEdit;
class QLabel;
struct Avd;

class SpeciesPanel : public StandPart {
public:
    explicit SpeciesPanel(TFormMdiFplAvd& window);
    void propertyChanged() override;
    void standChanged() override;
    void refresh() override;
    void VisaDiamHojd();

private:
    template <class Work> void edit(Work change); // of the current record
    void shareLeft();
    void meanLeft(QLineEdit* edit, qint16 Avd::*mean, qint16 (Avd::*rows)[6]); // in tenths of what is shown
    void distribute();                                                         // basal area and stems by share
    void rowLeft(int row, int column);                                         // of the page "Trädslag", from 0
    void SetTSLNamn();                                                         // above the shares
    void siteIndexLeft(bool changed, bool leaving);
    void aimLeft();
    void volumeControls();
    void forgetTyped(); // in the two means
    bool eventFilter(QObject* object, QEvent* event) override;
    bool ageChanged_ = false; // since the stand was shown
    std::array<QLabel*, 6> names_;
    std::array<int, 6> codes_{}; // whose names the labels show
};
