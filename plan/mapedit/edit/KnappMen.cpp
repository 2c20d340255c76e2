#include "plan/mapedit/edit/KnappMen.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/edit/Caption.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolPlace.h"
#include "platform/widgets/FocusRules.h"

#include <QApplication>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QScreen>
#include <QToolButton>

namespace {

struct Colour {
    const char *name, *style;
};
constexpr std::array<Colour, 5> colours{{{"Vit", "background: white; color: black"},
                                         {"Rod", "background: #d02020; color: white"},
                                         {"Gron", "background: #188038; color: white"},
                                         {"Bla", "background: #2050c0; color: white"},
                                         {"Gul", "background: #ffe030; color: black"}}};

QWidget* mapWindow() {
    return dynamic_cast<QWidget*>(mapView());
}

// Only speaks: the buttons' meanings reach the window, and every wait is over at once.
class Idle : public ToolIo {
public:
    explicit Idle(TFormGrundKnappMeny& window) : window_(window) {}
    void labels(const ButtonLabels& labels) override { window_.SetButtonLabels(labels); }

private:
    TFormGrundKnappMeny& window_;
};

} // namespace

TFormGrundKnappMeny::TFormGrundKnappMeny(QWidget* parent) : QWidget(parent, Qt::Tool), panel_(new QWidget(this)) {
    auto* rows = new QGridLayout(panel_);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setColumnStretch(1, 1);
    for (int i = 0; i < int(colours.size()); ++i) {
        QLabel* field = fields_[size_t(i)] = new QLabel(panel_);
        field->setObjectName(QLatin1StringView("Panel") + QLatin1StringView(colours[size_t(i)].name));
        field->setStyleSheet(QLatin1StringView(colours[size_t(i)].style));
        field->setFrameShape(QFrame::Panel);
        field->setAlignment(Qt::AlignCenter);
        field->setMinimumWidth(fontMetrics().horizontalAdvance(QStringLiteral(" Ctrl+H ")));
        QLabel* meaning = meanings_[size_t(i)] = new QLabel(panel_);
        meaning->setObjectName(QLatin1StringView("Label") + QLatin1StringView(colours[size_t(i)].name));
        meaning->setTextFormat(Qt::PlainText);
        for (QLabel* label : {field, meaning}) { // the yellow ones come and go: the window keeps its size
            QSizePolicy room = label->sizePolicy();
            room.setRetainSizeWhenHidden(true);
            label->setSizePolicy(room);
        }
        rows->addWidget(field, i, 0);
        rows->addWidget(meaning, i, 1);
    }
    away_ = new QToolButton(panel_);
    away_->setObjectName(QStringLiteral("ButtonFlyttaUppSpec"));
    away_->setArrowType(Qt::UpArrow);
    away_->setAutoRaise(true);
    away_->setToolTip(QStringLiteral("Flytta undan fönstret"));
    connect(away_, &QToolButton::clicked, this, &TFormGrundKnappMeny::moveAway);
    rows->addWidget(away_, int(colours.size()), 0);
    // A list would take "1", which is a button in the map, for the beginning of another line.
    new KeyPreview(this, [this](QKeyEvent* event) {
        const auto* list = qobject_cast<QComboBox*>(QApplication::focusWidget());
        const QString typed = event->text();
        const bool letter = !typed.isEmpty() && typed[0].isPrint() && !typed[0].isSpace(),
                   option = event->modifiers() & Qt::ControlModifier;
        if (!list || list->isEditable() || (!letter && !option))
            return false;
        keyPressEvent(event);
        return true;
    });
    new ToolPlace(this, [this] { return ToolPlace::besideMap(*this); });
    showInputNames();
    SetButtonLabels({ButtonLabels::none, ButtonLabels::none, ButtonLabels::none, ButtonLabels::none});
}

void TFormGrundKnappMeny::SetButtonLabels(const ButtonLabels& labels) {
    const QString texts[] = {labels.white, labels.red, labels.green, labels.blue, labels.yellow};
    for (size_t i = 0; i < 5; ++i) {
        const bool yellow = i == 4;
        meanings_[i]->setText(texts[i] == ButtonLabels::none           ? QString()
                              : texts[i].isEmpty() && i > 0 && !yellow ? QStringLiteral("--\"--")
                                                                       : texts[i]);
        if (yellow) {
            fields_[i]->setVisible(!texts[i].isEmpty());
            meanings_[i]->setVisible(!texts[i].isEmpty());
        }
    }
}

void TFormGrundKnappMeny::showInputNames() {
    static constexpr std::array<const char*, 5> two{"V", "Ctrl+V", "Ctrl+H", "H", "Shift+V"},
        three{"V", "M", "H", "V+M", "M+H"};
    const auto& names = RivData::map().window.pointingDevice == 1 ? three : two;
    for (size_t i = 0; i < names.size(); ++i) { // a tablet's puck has the colours itself
        const QString name = digBord().isOpen() ? QString() : QString::fromLatin1(names[i]);
        QStringList words;
        for (const QString& part : name.split(u'+', Qt::SkipEmptyParts))
            words += part == u"V"   ? QStringLiteral("vänster musknapp")
                     : part == u"M" ? QStringLiteral("mittersta musknappen")
                     : part == u"H" ? QStringLiteral("höger musknapp")
                                    : part;
        QString text = words.join(QStringLiteral(" och "));
        fields_[i]->setText(name);
        fields_[i]->setToolTip(text.isEmpty() ? text : text.replace(0, 1, text[0].toUpper()));
    }
}

bool TFormGrundKnappMeny::edit(const std::function<void(ToolIo&)>& tool) {
    MapView* view = mapView();
    return view && editSession().run([&] { tool(*view->toolIo(*this)); });
}

void TFormGrundKnappMeny::idle(const std::function<void(ToolIo&)>& tool) {
    Idle nobody(*this);
    tool(nobody);
}

void TFormGrundKnappMeny::showEvent(QShowEvent* event) {
    showInputNames();
    setWindowTitle(shownCaption(windowTitle()));
    QWidget::showEvent(event);
}

void TFormGrundKnappMeny::closeEvent(QCloseEvent* event) {
    editSession().stop();
    QWidget::closeEvent(event);
}

void TFormGrundKnappMeny::keyPressEvent(QKeyEvent* event) {
    if (QWidget* map = mapWindow())
        QCoreApplication::sendEvent(map, event);
}

void TFormGrundKnappMeny::wheelEvent(QWheelEvent* event) {
    if (QWidget* map = mapWindow())
        QCoreApplication::sendEvent(map, event);
}

void TFormGrundKnappMeny::comeBack() {
    if (place_)
        moveAway();
}

// Up over the screen's edge until only the coloured fields are seen, and back.
void TFormGrundKnappMeny::moveAway() {
    constexpr int margin = 60, rest = 4;
    if (place_) {
        move(place_->x(), std::max(0, place_->y()));
        place_.reset();
    } else {
        const QRect screen = this->screen()->availableGeometry();
        place_ = pos();
        const int top = fields_[0]->mapTo(this, QPoint()).y();
        move(screen.right() - width() - margin, screen.top() + rest - top);
    }
    away_->setArrowType(place_ ? Qt::DownArrow : Qt::UpArrow);
    QCursor::setPos(away_->mapToGlobal(QPoint(rest, rest)));
}
