// "Lägg till karta": the parameters of a new map. It makes no map: its text is what SKAPAKARTA takes (FrmKarLa.h).
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/cmd/FrmKarLa.h"

#include <QDialog>
#include <memory>

namespace Ui {
class FrmKarLa;
}

class TFormKartLaggTill : public QDialog {
    Q_OBJECT
public:
    explicit TFormKartLaggTill(const TSkapaKartaPara& para);
    ~TFormKartLaggTill() override;
    const TSkapaKartaPara& para() const { return para_; }

private:
    void UpdateControls();
    void followResolution(); // the two resolutions go together; the one that is typed in leads

    std::unique_ptr<Ui::FrmKarLa> ui_;
    TSkapaKartaPara para_;
    Faults faults_;
    bool loading_ = false;
};

namespace FrmKarLa {
bool EditSkapaKartaPara(QString& text); // true after "Ok", with the new text
} // namespace FrmKarLa
