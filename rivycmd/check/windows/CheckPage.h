// What a person chooses for a check run: sheets, codes, and one function or a list of them.
#pragma once

#include "rivycmd/check/CheckRun.h"
#include "rivycmd/cmd/window/RunPage.h"

#include <QMap>
#include <memory>

namespace Ui {
class KontFrm;
}

class CheckPage : public RunPage {
public:
    explicit CheckPage(CheckRun& run);
    ~CheckPage() override;
    QString missing() const override;
    bool confirmStart(const QString& caption) override;
    void take() override;
    QStringList settings() const override;
    QString helpTopic() const override { return QStringLiteral("Kontroll_meny"); }

private:
    void LoadControls(const CheckSettings& settings);
    CheckSettings chosen() const;
    QString function() const; // its name
    void UpdateControls();
    void ButtonFunktionClick();

    std::unique_ptr<Ui::KontFrm> ui_;
    CheckRun& run_;
    TDelbladUrval sheets_;
    std::optional<TDelbladUrval> sheetsBefore_; // a function for the whole map was chosen
    QStringList given_;                         // functions that the settings file lists itself
    QMap<QString, QString> parameters_;         // of functions, as they were changed here
};
