// The page "Historik": measures carried out, in this stand or in the whole property. A recorded harvest can be taken
// from the stand's volume.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

#include <QDate>
#include <memory>

class QWidget;
struct Avd;
namespace Ui {
class HistoryPage;
}

class HistoryPage : public StandPart {
public:
    explicit HistoryPage(TFormMdiFplAvd& window);
    ~HistoryPage() override;
    void propertyChanged() override;
    void refresh() override;

    // Takes a harvest (m3sk) from the stand's volume, which does not go below nothing.
    static void takeVolume(Avd& stand, double harvested);

private:
    void hisVisaClick();
    void ButtonhislaggtillClick();
    void newRow();
    void ButtonHisSaveClick();
    void ButtonHisTabortClick();
    void cbHiskodExit(bool changed);
    void TabSheetHistorikExit();
    void markStand(bool hasHistory); // in anvh5, when the user has chosen so
    QDate latest() const;            // of the stand's rows

    const std::unique_ptr<Ui::HistoryPage> ui_;
    int savedCode_ = 0;   // HISKOD when its combo was entered
    qint64 newRowOf_ = 0; // the position of the stand that a new row is for
};
