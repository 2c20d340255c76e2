// The valuation window: settings, templates and results. It computes nothing; a run reads its settings once.
#pragma once

#include "plan/valuation/data/ExchangeTemplate.h"
#include "plan/valuation/data/TdbMV.h"
#include "plan/valuation/data/ValuationSettings.h"

#include <QDialog>
#include <memory>

class FormBinder;
class QAction;
class QGroupBox;
class QMenuBar;
namespace Ui {
class MVConfig;
}

class TfrmMVConfig : public QDialog {
    Q_OBJECT
public:
    explicit TfrmMVConfig(TDataModule1& plan);
    ~TfrmMVConfig() override;

    // What the controls say. An interest that is no number is not finite.
    ValuationSettings settings() const;
    void show(const ValuationSettings& settings);

private:
    void makeMenus(QMenuBar& bar);
    void fillChoices();
    void connectControls();
    void updateNames();
    void updateExchangeLabels();

    int regionHere() const;
    void DefaultInstallningar();
    void LasInstallningar();
    void SparaInstallningar();
    void nyaInstallningar();
    void valjInstallningar();
    void sparaInstallningar(bool askName);

    void ValjSkotselmall();
    void OppnaSkotselmall(const QString& path);
    void redigeraMall();
    void saveTemplateComment();

    void LasUtbytesmall();
    void VisaUtbyte();
    void SparaUtbytesmall();
    void ValjUtbytesmall();
    void nyUtbytesmall();
    void sparaUtbytesmall(bool askName);
    void shareEdited(int row, int column);
    void showSum(int column);

    bool entriesAreRight();
    void berakna();
    void KorVardering(const ValuationSettings& settings);
    void showResults();
    void done(int result) override;

    TDataModule1& plan_;
    std::unique_ptr<Ui::MVConfig> ui_;
    TdbMV data_;
    ExchangeTemplate exchange_;
    FormBinder* binder_;
    bool showing_ = false; // the exchange grid is being filled
    bool isNew_ = false;   // settings begun anew, beside a file that keeps its own until the user saves
};
