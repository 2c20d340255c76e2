// "Textexport": which marks a text file has and where it goes; the same window, with less to choose, adds the stands'
// figures to a map that has been exported.
#pragma once

#include "plan/exchange/text/TextExport.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;

class TfrmTextExport : public QDialog {
public:
    enum class Mode { Text, ArcView, MapInfo, FieldMap };
    TfrmTextExport(Mode mode, const QString& file, TDataModule1& plan);

    static void ExportText(TDataModule1& plan);
    static void ExportArcViewAttributes(const QString& dbf, TDataModule1& plan);
    static void ExportMapInfoAttributes(const QString& mid, TDataModule1& plan);
    static void ReadFieldNameMap(const QString& mid, TDataModule1& plan); // by gsy2lif.fields in the program folder

private:
    void buildChoices();
    void Standard();
    void btnPickFileClick();
    void btnOkClick();
    void done(int result) override;
    QString target() const;
    TextFormat format() const;
    TextExport::Outcome run(LongRun& run);

    const Mode mode_;
    const QString file_;
    TDataModule1& plan_;
    QComboBox *cbFiles, *delimField, *delimText, *bOEM, *delimPost, *bText, *bDBHeader;
    QCheckBox* bHeader;
    QPushButton* btnOk;
    QLabel* lResult; // what the last run has done
};
