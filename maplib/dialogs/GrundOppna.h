// The base of the dialogs that open something: a tree, a list and a second list side by side, with buttons that show
// and hide the outer two. The dialogs fill them and add what they need below.
#pragma once

#include <QDialog>

class QHBoxLayout;
class QLabel;
class QSplitter;
class QToolButton;
class QTreeWidget;
class QVBoxLayout;

class TFormGrundOppna : public QDialog {
    Q_OBJECT
public:
    explicit TFormGrundOppna(QWidget* parent = nullptr);

    QWidget *PanelLeft, *PanelMitt, *PanelRight;
    QLabel *LabelLeft, *LabelMitt, *LabelRight; // the panes' captions
    QTreeWidget *TreeViewLeft, *ListViewMitt, *ListViewRight;
    QToolButton *SpeedButtonVisaLeft, *SpeedButtonList, *SpeedButtonReport, *SpeedButtonVisaRight;
    QHBoxLayout* top;    // the buttons' row
    QVBoxLayout* bottom; // below the panes

    void showLeft(bool show); // presses or releases the pane's button too
    void showRight(bool show);

Q_SIGNALS:
    void panelsChanged();

private:
    void ArrangePanels();
    void showEvent(QShowEvent* event) override;
    QSplitter* splitter_;
};
