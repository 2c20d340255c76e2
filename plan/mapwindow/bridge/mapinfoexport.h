// "Mapinfoexport": which outside system the map is exported to, of those whose script is installed.
#pragma once

#include <QDialog>
#include <array>
#include <optional>

class QCheckBox;
class QRadioButton;

struct ExportTarget {
    int number = 1; // 1 Mapinfo, 2 Landinfo, 3 Lots, 4 PocketGIS, 5 Landinfo Forest, 6 Timbertrack
    bool sectionOnly = false;
};

class TfrmMapinfoExport : public QDialog {
public:
    TfrmMapinfoExport();
    ExportTarget target() const;

private:
    std::array<QRadioButton*, 6> targets_{}; // in the order in which the checked one is looked for
    QCheckBox* UtsnittCheckbox;
};

namespace mapinfoexport {
std::optional<ExportTarget> AskExportTarget();
}
