// The small window of a transfer. Modal, so that the host's windows are painted but take no input; Escape and closing
// it stop the transfer.
#pragma once

#include <QProgressBar>
#include <QWidget>
#include <functional>

class TfrmPgBar : public QWidget {
public:
    explicit TfrmPgBar(QWidget* owner);

    void ProgressStart(int count);
    void ProgressStep();
    std::function<void()> stopped;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    QProgressBar* pgbGpsDll;
};
