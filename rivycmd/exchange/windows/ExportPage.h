// What a person chooses for an export, in the run's window: sheets, format, codes, and what goes into which file.
#pragma once

#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/cmd/window/SectionLists.h"
#include "rivycmd/exchange/export/ExportJob.h"
#include "rivycmd/exchange/windows/RunRows.h"

class ExportRun;

namespace Ui {
class ExpoFrm;
}

class ExportPage : public RunPage {
public:
    explicit ExportPage(ExportRun& run);
    ~ExportPage() override;

    QString missing() const override;
    bool confirmStart(const QString& caption) override;
    void take() override;
    QStringList settings() const override;
    QString helpTopic() const override { return QStringLiteral("Export_meny"); }

private:
    ExportJob chosen() const;
    void UpdateControls();
    void ButtonUtkorParaClick();

    std::unique_ptr<Ui::ExpoFrm> ui_;
    ExportRun& run_;
    ExportJob job_;
    std::unique_ptr<SectionLists> lists_;
    std::unique_ptr<RunRows> outputs_;
};
