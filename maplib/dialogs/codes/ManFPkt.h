// The symbol editor: how a point symbol is drawn, larger than life. The drawing may come from a letter of a font or
// from a picture archive; the cross is the place of the map's point in it.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "maplib/dialogs/codes/SymbolDrawing.h"

#include <QDialog>
#include <memory>

namespace Ui {
class ManFPkt;
}

class TFormManerPkt : public QDialog {
    Q_OBJECT
public:
    // `archives`: the folder of the picture archives; empty: there is none.
    TFormManerPkt(const TManerDef& definition, const QString& archives);
    ~TFormManerPkt() override;
    TManerDef definition() const; // with the cross as its point

private:
    void take(const SymbolDrawing::Fitted& fitted);
    void SetEnabled1();
    void ButtonTrueTypeHamtaClick();
    void ButtonTrueTypeTaBortClick();
    void ButtonCopyToArkivClick();
    void ButtonHamtaFranArkivClick();

    class Picture;
    std::unique_ptr<Ui::ManFPkt> ui_;
    Picture* picture_;
    TManerDef definition_;
    SymbolDrawing::Letter letter_;
    const QString archives_;
    Faults faults_;
};

namespace ManFPkt {
// Edits the drawing of a point code and keeps it in the symbology file of the map.
void EditPointSymbol(int code);
} // namespace ManFPkt
