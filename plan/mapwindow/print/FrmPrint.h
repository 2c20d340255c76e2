// The print dialog "Utskrift": which part of the map comes onto paper, on which printer, how large and on how many
// pages. A PDF file is a printer too.
#pragma once

#include "plan/mapwindow/print/PrintPlan.h"

#include <QDialog>
#include <QPrinter>
#include <array>
#include <memory>

class TVIEWFORM;
namespace Ui {
class FrmPrint;
}

class TFormPrinta : public QDialog {
    Q_OBJECT
public:
    // Sections in map units: what the window shows, the whole sheet, the stored section (without width: none).
    explicit TFormPrinta(const std::array<QRectF, 3>& sections, QWidget* owner = nullptr);
    ~TFormPrinta() override;

    QPrinter& printer() { return printer_; }
    const PrintPlan& plan() const { return plan_; }

private:
    void ComboBoxSkrivareChange();
    void ButtonInstClick();
    void Recalculate();
    void showPreview();
    void setScale(double scale);
    void accept() override;

    std::unique_ptr<Ui::FrmPrint> ui_;
    const std::array<QRectF, 3> sections_;
    QPrinter printer_{QPrinter::HighResolution};
    PrintPlan plan_;
    bool busy_ = false;
    bool pagesChosen_ = false; // by the user; until then a map that doesn't fit one page gets several
};

namespace FrmPrint {

// Prints the plan's pages as one job: all that the window shows, in the symbology's own colours. False when it was
// stopped or the printer failed; it has said so then.
bool print(QPrinter& printer, const PrintPlan& plan, const TVIEWFORM& window);
void showSetup(QWidget* owner); // "Skriv ut - Inställningar...": the paper

} // namespace FrmPrint
