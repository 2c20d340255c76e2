#include "plan/mapedit/windows/FrmAreaL.h"

#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/tools/YtLib.h"
#include "plan/mapedit/windows/KindIcon.h"
#include "platform/base/Numbers.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QLabel>
#include <QPushButton>
#include <QShowEvent>
#include <QToolButton>

TFormAreaLangd::TFormAreaLangd(QWidget* parent) : TFormGrundKnappMeny(parent) {
    setObjectName(QStringLiteral("FormAreaLangd"));
    setWindowTitle(QStringLiteral("Area / Längd"));
    auto* rows = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    auto* group = new QButtonGroup(this);
    const auto kind = [&](ObjectType type, const QString& name, const QString& hint) {
        auto* button = new QToolButton(this);
        button->setObjectName(name);
        button->setToolTip(hint);
        button->setAccessibleName(hint);
        button->setIcon(kindIcon(type, palette()));
        button->setCheckable(true);
        group->addButton(button);
        connect(button, &QToolButton::clicked, this, &TFormAreaLangd::Reset);
        top->addWidget(button);
        return button;
    };
    lines_ = kind(ObjectType::Line, QStringLiteral("SpeedButtonRitTypLin"), QStringLiteral("Rita linjer"));
    areas_ = kind(ObjectType::Area, QStringLiteral("SpeedButtonRitTypYta"), QStringLiteral("Rita ytor"));
    lines_->setChecked(true);
    auto* reset = new QPushButton(QStringLiteral("Återställ"), this);
    reset->setObjectName(QStringLiteral("BitBtnAterstall"));
    reset->setAutoDefault(false);
    connect(reset, &QPushButton::clicked, this, &TFormAreaLangd::finish);
    top->addStretch();
    top->addWidget(reset);
    rows->addLayout(top);
    result_ = new QLabel(this);
    result_->setObjectName(QStringLiteral("LabelAreaLangd"));
    result_->setTextInteractionFlags(Qt::TextSelectableByMouse);
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.5);
    result_->setFont(large);
    result_->setMinimumWidth(result_->fontMetrics().horizontalAdvance(QStringLiteral("100000,00 ha")));
    rows->addWidget(result_);
    rows->addWidget(buttonPanel());
    rows->addStretch();
    idle([this](ToolIo& io) { measure(io); });
}

ObjectType TFormAreaLangd::measured() const {
    return areas_->isChecked() ? ObjectType::Area : ObjectType::Line;
}

void TFormAreaLangd::measure(ToolIo& io) {
    const double value = YtLib::MeasureAreaOrLength(io, measured());
    if (value > 0)
        result_->setText(areas_->isChecked() ? Numbers::formatFixedSv(value, 2) + QStringLiteral(" ha")
                                             : Numbers::formatFixedSv(value, 0) + QStringLiteral(" m"));
}

void TFormAreaLangd::Reset() {
    finish();
    result_->clear();
    idle([this](ToolIo& io) { measure(io); });
    pointerModeSet();
}

void TFormAreaLangd::pointerModeSet() {
    if (MapView* view = mapView()) {
        view->setStatus(0, windowTitle() + QStringLiteral(" - "));
        view->setStatus(1, {});
    }
}

void TFormAreaLangd::finish() {
    if (editSession().running())
        editSession().stop();
    else if (mapView())
        mapView()->pointTo({});
}

void TFormAreaLangd::mapClicked(Node) {
    if (isVisible())
        inputWithoutClick();
    else
        show();
}

void TFormAreaLangd::inputWithoutClick() {
    edit([this](ToolIo& io) { measure(io); });
    idle([this](ToolIo& io) { measure(io); });
}

void TFormAreaLangd::showEvent(QShowEvent* event) {
    TFormGrundKnappMeny::showEvent(event);
    if (!event->spontaneous())
        Reset();
}
