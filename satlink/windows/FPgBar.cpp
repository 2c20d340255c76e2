#include "satlink/windows/FPgBar.h"

#include <QCloseEvent>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QVBoxLayout>

TfrmPgBar::TfrmPgBar(QWidget* owner)
    : QWidget(owner ? owner->window() : nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
      pgbGpsDll(new QProgressBar(this)) {
    setObjectName(QStringLiteral("frmPgBar"));
    setWindowTitle(QStringLiteral("Working.."));
    setWindowModality(Qt::ApplicationModal);
    pgbGpsDll->setObjectName(QStringLiteral("pgbGpsDll"));
    pgbGpsDll->setTextVisible(false);
    pgbGpsDll->setRange(0, 100);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(8, 8, 8, 8);
    column->addWidget(pgbGpsDll);
    setFixedSize(353, 33);
    const QRect around =
        owner ? owner->window()->frameGeometry() : QGuiApplication::primaryScreen()->availableGeometry();
    move(around.center() - rect().center());
}

void TfrmPgBar::ProgressStart(int count) {
    pgbGpsDll->setRange(1, std::max(1, count & 0xFFFF));
    pgbGpsDll->setValue(1);
}

void TfrmPgBar::ProgressStep() {
    pgbGpsDll->setValue(std::min(pgbGpsDll->value() + 1, pgbGpsDll->maximum()));
}

void TfrmPgBar::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape && stopped)
        stopped();
}

void TfrmPgBar::closeEvent(QCloseEvent* event) {
    event->ignore(); // the transfer closes it
    if (stopped)
        stopped();
}
