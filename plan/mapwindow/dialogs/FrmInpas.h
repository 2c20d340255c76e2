// "Inpassning": where the paper map on the tablet belongs in the map. The window shows the places of one fit at a time,
// and what fit they give; it closes when places are to be pointed out.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "plan/mapedit/devices/TabletFitting.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QVBoxLayout;

// The map places become the corners of the open sheet. False after a message: it has none.
bool placeAtSheetCorners(TInpassData& data);

class TFormInpassning : public QDialog {
public:
    struct Request {
        enum Kind { Closed, Accepted, PointMap, PointTablet, Check } kind = Closed;
        int point = 0; // the first one, from 0
    };

    TFormInpassning(const TabletFitting::Records& records, bool alternative, const QString& file, QWidget* parent);
    Request ask();
    const TabletFitting::Records& records() const { return records_; }
    bool alternative() const;
    const QString& file() const { return file_; }

private:
    struct Row {
        QLineEdit *east, *north;
        QLabel *tablet, *residual;
        QList<QWidget*> all;
        QPushButton* pointMap;
    };
    TInpassData& data() { return records_[alternative() ? 1 : 0]; }
    void buildPlaces(QVBoxLayout* rows);
    void buildFileButtons(QVBoxLayout* rows);
    void showRecord();
    void sourceChosen();
    void SetEnabled1();
    void end(Request::Kind kind, int point = 0);
    void open();
    void save(bool as);

    TabletFitting::Records records_;
    QString file_;
    Request request_;
    bool showing_ = false;
    QComboBox *type_, *source_;
    QCheckBox* alternative_;
    QWidget *places_, *scaleRow_;
    QLineEdit* scale_;
    std::array<Row, 4> rows_{};
    QLabel *newScale_, *mean_;
    QPushButton* ok_;
    Faults faults_;
};
