// A report on screen: pages to turn, to enlarge, to print, save and send.
#pragma once

#include "ui_Unit2.h"

#include <QPrinter>
#include <QWidget>
#include <memory>

class PrintJob;
class QPrintPreviewWidget;

class TUtskrift : public QWidget {
    Q_OBJECT
public:
    // `printer` is the program's current one and may be null; the first print then finds it.
    TUtskrift(const PrintJob& job, std::unique_ptr<QPrinter>& printer);
    void ShowPageNumber();

    void PrintButtonClick();
    void ZoomMagButtonClick();

Q_SIGNALS:
    void closed();

private:
    void turn(int page);
    void nextMagnification();
    bool takesKey(int key);
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

    const PrintJob& job_;
    std::unique_ptr<QPrinter>& printer_;
    QPrinter pages_; // what the preview paints on: needs no machine
    QPrintPreviewWidget* view_;
    Ui::Utskrift ui_;
};
