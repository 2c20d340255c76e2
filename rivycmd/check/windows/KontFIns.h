// The editor of check settings files ("K_"): the map or the making of one, and the functions with their parameters.
#pragma once

#include "maplib/definitions/SheetSelection.h"
#include "rivycmd/cmd/window/SettingsPage.h"

#include <memory>

class QComboBox;
struct CheckFunction;

namespace Ui {
class KontFIns;
class KontFunk;
} // namespace Ui

namespace KontFIns {
// A new file when `spec` is empty. `spec` is the file opened or saved last.
bool EditCheckSettings(QString& spec);
} // namespace KontFIns

class CheckMapPage : public SettingsPage { // #KARTA
public:
    explicit CheckMapPage(QWidget* parent = nullptr);
    ~CheckMapPage() override;
    void setLines(const QStringList& lines) override;
    QStringList lines() const override;
    void check(Faults& faults) override;

private:
    void reset();
    void readKey(const QString& key, const std::function<QString()>& next);
    void readSelection(bool advanced, const QString& value);
    void UpdateControls();
    void tell();

    std::unique_ptr<Ui::KontFIns> ui_;
    TDelbladUrval sheets_;
    bool loading_ = false;
};

class CheckFunctionsPage : public SettingsPage { // #FUNKTIONER
public:
    explicit CheckFunctionsPage(QWidget* parent = nullptr);
    ~CheckFunctionsPage() override;
    void setLines(const QStringList& lines) override;
    QStringList lines() const override;

private:
    void tell();
    void EditFunction(); // the parameters of the current row

    std::unique_ptr<Ui::KontFunk> ui_;
    bool loading_ = false;
};

namespace KontFPara {
// A check function's parameters in a form made from its fields. True when they were changed.
bool EditParameters(const CheckFunction& function, QString& parameters);
} // namespace KontFPara
