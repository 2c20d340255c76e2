#include "rapskriv/windows/PrintVal.h"

TFormValue::TFormValue(QWidget* owner) : QDialog(owner) {
    ui_.setupUi(this);
    const std::pair<QCheckBox*, QCheckBox*> graphs[] = {{ui_.checkPeriodTree, ui_.checkPeriodTreeGraph},
                                                        {ui_.checkCuttings, ui_.checkCuttingsGraph},
                                                        {ui_.checkPeriodSortiment, ui_.checkPeriodSortimentGraph},
                                                        {ui_.checkPeriodResurs, ui_.checkPeriodResursGraph}};
    for (const auto& [part, graph] : graphs)
        connect(part, &QCheckBox::toggled, graph, [graph = graph](bool on) {
            graph->setEnabled(on);
            graph->setChecked(on && graph->isChecked());
        });
    connect(ui_.buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui_.buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

bool TFormValue::edit(ValuationParts& parts) {
    if (exec() != QDialog::Accepted)
        return false;
    parts.comments = ui_.checkComments->isChecked(), parts.species = ui_.checkTreeSummary->isChecked();
    parts.period = ui_.checkPeriod->isChecked(), parts.periodSpecies = ui_.checkPeriodTree->isChecked();
    parts.periodSpeciesChart = ui_.checkPeriodTreeGraph->isChecked();
    parts.cuttings = ui_.checkCuttings->isChecked(), parts.cuttingsChart = ui_.checkCuttingsGraph->isChecked();
    parts.assortments = ui_.checkPeriodSortiment->isChecked();
    parts.assortmentsChart = ui_.checkPeriodSortimentGraph->isChecked();
    parts.resources = ui_.checkPeriodResurs->isChecked();
    parts.resourcesChart = ui_.checkPeriodResursGraph->isChecked();
    parts.stands = ui_.checkStandlist->isChecked();
    return true;
}
