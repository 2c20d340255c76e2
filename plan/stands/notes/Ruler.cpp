#include "plan/stands/notes/Ruler.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <QTextBlock>
#include <QTextEdit>

constexpr double pixelsPerCentimetre = 96 / 2.54;

Ruler::Ruler(QTextEdit& edit) : edit_(edit) {
    setObjectName(QStringLiteral("Ruler"));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setToolTip(QStringLiteral("Dra märkena för att ändra styckets indrag"));
    const auto follow = [this] {
        if (dragged_ == None)
            update();
    };
    connect(&edit, &QTextEdit::cursorPositionChanged, this, follow);
    connect(&edit, &QTextEdit::textChanged, this, follow);
}

QSize Ruler::sizeHint() const {
    return {200, 24};
}

// Where the text's own edges lie on the ruler, which is as wide as the editor with its frame.
static QRect textArea(const Ruler& ruler, const QTextEdit& edit) {
    const int margin = int(edit.document()->documentMargin());
    const QPoint at = edit.viewport()->mapTo(edit.parentWidget(), QPoint(0, 0)) - ruler.pos();
    return {at.x() + margin, 0, edit.viewport()->width() - 2 * margin, ruler.height()};
}

int Ruler::place(Mark mark) const {
    const QTextBlockFormat paragraph = edit_.textCursor().blockFormat();
    const QRect text = textArea(*this, edit_);
    switch (mark) {
    case First:
        return text.left() + int(paragraph.leftMargin() + paragraph.textIndent());
    case Left:
        return text.left() + int(paragraph.leftMargin());
    default:
        return text.left() + text.width() - int(paragraph.rightMargin());
    }
}

void Ruler::moveTo(Mark mark, int x) {
    const QRect text = textArea(*this, edit_);
    const int at = std::clamp(x - text.left(), 0, text.width());
    QTextCursor cursor = edit_.textCursor();
    const QTextBlockFormat before = cursor.blockFormat();
    QTextBlockFormat after;
    switch (mark) {
    case First:
        after.setTextIndent(at - before.leftMargin());
        break;
    case Left: // the first line stays where it is
        after.setTextIndent(before.leftMargin() + before.textIndent() - at);
        after.setLeftMargin(at);
        break;
    default:
        after.setRightMargin(text.width() - at);
    }
    cursor.mergeBlockFormat(after);
    update();
}

QRect Ruler::handle(Mark mark) const {
    const int x = place(mark);
    return mark == First ? QRect(x - 5, 0, 11, 10) : QRect(x - 5, height() - 10, 11, 10);
}

void Ruler::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRect text = textArea(*this, edit_);
    painter.fillRect(text.adjusted(0, 5, 0, -5), palette().base());
    QFont small = font();
    small.setPointSizeF(small.pointSizeF() * 0.8);
    painter.setFont(small);
    painter.setPen(palette().color(QPalette::PlaceholderText));
    for (int half = 1; half * pixelsPerCentimetre / 2 < text.width(); ++half) {
        const int x = text.left() + int(half * pixelsPerCentimetre / 2);
        if (half % 2)
            painter.drawLine(x, height() / 2 - 2, x, height() / 2 + 2);
        else
            painter.drawText(QRect(x - 12, 0, 24, height()), Qt::AlignCenter, QString::number(half / 2));
    }
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().highlight());
    for (Mark mark : {First, Left, Right}) {
        const QRect box = handle(mark);
        QPainterPath arrow;
        const int flat = mark == First ? box.top() : box.bottom(), tip = mark == First ? box.bottom() : box.top();
        arrow.moveTo(box.left(), flat);
        arrow.lineTo(box.right() + 1, flat);
        arrow.lineTo(box.center().x() + 0.5, tip);
        arrow.closeSubpath();
        painter.drawPath(arrow);
    }
}

void Ruler::mousePressEvent(QMouseEvent* event) {
    for (Mark mark : {First, Left, Right})
        if (dragged_ == None && handle(mark).adjusted(-2, 0, 2, 2).contains(event->pos())) {
            dragged_ = mark;
            grab_ = event->pos().x() - place(mark);
        }
}

void Ruler::mouseMoveEvent(QMouseEvent* event) {
    if (dragged_ != None && !edit_.isReadOnly())
        moveTo(dragged_, event->pos().x() - grab_);
}

void Ruler::mouseReleaseEvent(QMouseEvent*) {
    dragged_ = None;
}
