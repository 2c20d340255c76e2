// What a person chooses for an import, in the run's window: the files, the sheet or new map that they go into, and
// their codes.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/cmd/window/SectionLists.h"
#include "rivycmd/exchange/import/ImportJob.h"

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
    enum Inputs { One, OfFile, Given }; // as the fields say, an "Oi" file's, or several that the settings have told
    Inputs inputs() const;
    QString line() const; // of the one input
    ImportJob chosen() const;
    void showInput(const TInkorPara& input);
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
    QString ownSheet_; // of the one input
    std::vector<QRadioButton*> clear_;
    std::unique_ptr<SectionLists> lists_;
    QString missing_;
    Faults faults_;
};
