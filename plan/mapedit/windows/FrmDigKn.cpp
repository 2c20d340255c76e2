#include "plan/mapedit/windows/FrmDigKn.h"

#include "maplib/project/UbeUtils.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/windows/FrmSkriv.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

TFormDigKnappar::TFormDigKnappar(QWidget* parent) : TFormGrundKnappMeny(parent) {
    setObjectName(QStringLiteral("FormDigKnappar"));
    askTransform() = FrmSkriv::EditTransform;
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(info_ = new QLabel);
    info_->setObjectName(QStringLiteral("LabelInfo"));
    info_->setWordWrap(true);
    rows->addWidget(buttonPanel());
    rows->addStretch();
    auto* close = new QPushButton(QStringLiteral("&Stäng"));
    close->setObjectName(QStringLiteral("BitBtnStang"));
    close->setAutoDefault(false);
    rows->addWidget(close, 0, Qt::AlignRight);
    connect(close, &QPushButton::clicked, this, &QWidget::close);
}

void TFormDigKnappar::open(const QString& caption, Command command) {
    command_ = std::move(command);
    ++opened_;
    setWindowTitle(UbeUtils::CleanCaption(caption));
    info_->setText(windowTitle());
    show();
    raise();
    if (MapView* view = mapView()) {
        view->setTool(PointerMode::Digitise, this);
        view->setPointerMode(PointerMode::Digitise);
    }
}

void TFormDigKnappar::start(const QString& caption, Command command) {
    open(caption, std::move(command));
    idle(command_);
}

void TFormDigKnappar::run(const QString& caption, Command command, const std::function<void()>& then) {
    open(caption, std::move(command));
    inputWithoutClick();
    if (then)
        then();
}

void TFormDigKnappar::pointerModeSet() {
    if (MapView* view = mapView())
        view->setStatus(0, windowTitle());
}

void TFormDigKnappar::told(const QString& text) {
    info_->setText(text.isEmpty() ? windowTitle() : text);
}

void TFormDigKnappar::finish() {
    editSession().stop();
}

void TFormDigKnappar::mapClicked(Node) {
    inputWithoutClick();
}

void TFormDigKnappar::inputWithoutClick() {
    if (!isVisible())
        return;
    const int mine = opened_;
    if (edit(command_) && mine == opened_) // else a command chosen meanwhile has the window now
        close();
}

void TFormDigKnappar::closeEvent(QCloseEvent* event) {
    TFormGrundKnappMeny::closeEvent(event);
    if (MapView* view = mapView()) {
        view->showFrame({});
        view->setPointerMode(PointerMode::Pan);
    }
}

TFormDigKnappar& FrmDigKn::window() {
    static QPointer<TFormDigKnappar> only;
    if (!only)
        only = new TFormDigKnappar(dynamic_cast<QWidget*>(mapView()));
    return *only;
}
