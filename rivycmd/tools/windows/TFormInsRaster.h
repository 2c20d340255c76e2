// The editor of lists of pictures ("Ir"), which also cuts them into tiles for the current map.
#pragma once

#include "maplib/dialogs/settings/GrundIns.h"
#include "maplib/draw/RasterUtil.h"

class QComboBox;
class QGroupBox;
class QLineEdit;
class TFrameLista;

class TFormInsRaster : public TfmGrundIns {
public:
    TFormInsRaster();

protected:
    void setLines(const QStringList& lines) override; // a new list: there are none
    QStringList lines() override { return {}; }
    bool readFile(const QString& path) override;
    bool writeFile(const QString& path) override;

private:
    QWidget* parameters();
    QWidget* pictures();
    void show(const TFileList& list);
    void SetAndrat(); // something was changed
    void Validate();
    void build(const QString& folder);
    void ButtonTaBortCacheClick();
    void FrameListButtonInsertClick();
    void ButtonLaggTillMappClick();

    TFileList list_;
    QString map_; // its folder; empty without a map
    RivData::WorldRect extent_;
    int colourBits_;

    QGroupBox* GroupBox1;
    QLineEdit *EditOverUppl, *EditDetaljUppl, *EditMpixlarFile, *EditMpixlarMem;
    QComboBox* ComboBoxUpplForOver;
    QLabel *LabelAntOver, *LabelAntDetalj, *LabelMByte;
    QPushButton *ButtonSkapaCache, *ButtonSkapaAnnanMapp, *ButtonTaBortCache;
    TFrameLista* FrameList;
    QAction* MenuSkapaJgw;
};
