// What a person chooses for an import, in the run's window: the files, the sheet or new map that they go into, and
// their codes.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/cmd/window/SectionLists.h"
#include "rivycmd/exchange/import/ImportJob.h"
#include "rivycmd/exchange/windows/RunRows.h"

class ImportRun;
class QRadioButton;

namespace Ui {
class ImpoFrm;
}

class ImportPage : public RunPage {
public:
    explicit ImportPage(ImportRun& run);
    ~ImportPage() override;

    QString missing() const override { return missing_; }
    bool confirmStart(const QString& caption) override;
    void take() override;
    QStringList settings() const override;
    QString helpTopic() const override { return QStringLiteral("Import_meny"); }

private:
    ImportJob chosen() const;
    void UpdateControls();
    void updateSheet(bool creating);
    void updateCreation();
    void updateInputs();
    void miss(const QString& what); // the first one counts
    void ButtonInkorParaClick();
    void ButtonKollaInlasningenClick();

    std::unique_ptr<Ui::ImpoFrm> ui_;
    ImportRun& run_;
    ImportJob job_;
    std::vector<QRadioButton*> clear_;
    std::unique_ptr<SectionLists> lists_;
    std::unique_ptr<RunRows> inputs_;
    QString missing_;
    Faults faults_;
};
