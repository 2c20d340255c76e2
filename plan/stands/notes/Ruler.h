// The editor's ruler: three marks for the indents of the paragraph with the cursor, moved with the mouse.
#pragma once

#include <QWidget>

class QTextEdit;

class Ruler : public QWidget {
public:
    explicit Ruler(QTextEdit& edit);
    QSize sizeHint() const override;

private:
    enum Mark { First, Left, Right, None };
    int place(Mark mark) const; // pixels from the ruler's left edge
    void moveTo(Mark mark, int x);
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    QRect handle(Mark mark) const;

    QTextEdit& edit_;
    Mark dragged_ = None;
    int grab_ = 0; // from the mark to where it was taken
};
