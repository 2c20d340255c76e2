// The print dialog "Utskrift": which part of the map comes onto paper, on which printer, how large and on how many
// pages. A PDF file is a printer too.
#pragma once

#include "plan/mapwindow/print/PrintPlan.h"

#include <QDialog>
#include <QPrinter>
#include <array>
#include <memory>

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
};

namespace FrmPrint {

// Prints the plan's pages as one job: the current map with its filled areas or without, in its own colours, and what
// lies under it. False when it was stopped or the printer failed; it has said so then.
bool print(QPrinter& printer, const PrintPlan& plan, bool areas);
void showSetup(QWidget* owner); // "Skriv ut - Inställningar..."

} // namespace FrmPrint
