// The windows inside a main window.
#pragma once

#include <QList>
#include <QObject>

class QMdiArea;
class QMdiSubWindow;
class QMenu;
class QWidget;

class MdiWindows : public QObject {
    Q_OBJECT
public:
    explicit MdiWindows(QMdiArea* area);

    // Shows `form` inside the area and takes it over: closing it deletes it. Its caption, size limits and close event
    // count as in a window of its own.
    QMdiSubWindow* add(QWidget* form, bool maximized = true);
    QWidget* active() const;       // the form in front, null when there is none
    QList<QWidget*> forms() const; // in the order they were opened
    void activate(QWidget* form);
    bool closeAll(); // false when a window refused
    void cascade();  // one over the other, each in the size that it was made for

    // Keeps the list of open windows at the end of a menu such as "&Fönster".
    void listIn(QMenu* menu);

Q_SIGNALS:
    void activated(QWidget* form); // another form came to the front; null when the last one closed

private:
    QMdiArea* area_;
};
