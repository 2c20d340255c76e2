// The page that chooses what lies under the map.
#pragma once

#include "plan/mapwindow/raster/RasterBackground.h"

#include <QWidget>

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class QPushButton;
class QTabWidget;

class TFrameRasBakgrund : public QWidget {
public:
    explicit TFrameRasBakgrund(QWidget* parent = nullptr);
    void LoadInfo(const TRasterInfo& info);
    TRasterInfo info() const;
    bool IsValid() const { return RasterBackground::fault(info()).isEmpty(); }
    std::function<void()> changed;

private:
    void SetEnabled1();
    void ButtonValjFilClick();
    void ButtonSkapaClick();

    QCheckBox *active_, *otherMap_;
    QTabWidget* pages_;
    QComboBox* file_;
    QLineEdit *west_, *north_, *resolution_, *folder_;
    QFormLayout* rows_; // with the other map's folder
    QWidget* folderRow_;
    QPushButton* create_;
    QLabel* fault_;
    bool loading_ = false;
};
