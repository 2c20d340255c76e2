// "Transformera": a transformation by pairs of points, "from here to there", or by its six numbers. It says how well
// the points fit one another and which scale the map gets, and lets nothing through that cannot be done. Places are
// typed in kilometres of the grid.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "maplib/geometry/BlockLib.h"

#include <QDialog>

class QButtonGroup;
class QGridLayout;
class QGroupBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QStackedWidget;

class TFormTransformera : public QDialog {
    Q_OBJECT
public:
    // `ofMap`: somebody can point in a map, and transform a part of it.
    TFormTransformera(const BlockLib::Transformation& wanted, bool ofMap);

    const BlockLib::Transformation& wanted() const { return wanted_; }
    const std::optional<BlockLib::Prepared>& prepared() const { return prepared_; } // nothing: it cannot be done
    bool wholeSheet() const;
    void setWholeSheet(bool whole);
    int point() const { return point_; } // whose "Peka" closed the window; 0: "Ok"

private:
    struct Field { // it keeps its value until somebody types there
        QLineEdit* edit;
        double* value;
        double unit; // of the text, in those of the value
        int decimals;
        QString shown = {};
    };
    struct Pair {
        std::array<QLineEdit*, 4> edits; // from east, from north, to east, to north
        QPushButton* point;
        QLabel* number;
        QLabel *errorEast = nullptr, *errorNorth = nullptr;
    };
    QGroupBox* choices(const QString& name, const QString& caption, const QStringList& items, QButtonGroup*& group);
    QLineEdit* field(const QString& name, double& value, double unit, int decimals);
    Pair pair(QGridLayout& grid, const QString& name, int number);
    QWidget* movePage();
    QWidget* pointsPage();
    QWidget* numbersPage();
    void showValues();
    void UpdateParameters();
    void showFit();

    BlockLib::Transformation wanted_;
    std::optional<BlockLib::Prepared> prepared_;
    const bool ofMap_;
    int point_ = 0;
    std::vector<Field> fields_;
    std::vector<Pair> movePairs_, pairs_;
    QButtonGroup *types_ = nullptr, *moves_ = nullptr, *fits_ = nullptr, *extents_ = nullptr;
    QStackedWidget* PageControl1;
    QLabel *LabelSkalaVO, *LabelSkalaSN, *LabelMedelfel;
    QPushButton* BitBtnOk;
    Faults faults_;
    bool loading_ = true;
};

namespace FrmTrans {

// The six numbers of a check's transformation, in internal units; they may come out of points too. True after "Ok".
bool EditAffinity(TTransformPara& affinity);

// What the map's own transformation starts from, and goes on with.
struct Choice {
    BlockLib::Transformation wanted;
    bool wholeSheet = false; // else a block that is pointed out
    int point = 0;           // of `points` pairs: this one is to be pointed out in the map, and then the window comes
    int points = 0;          // back with the same choice; 0: go on
};
bool ChooseTransformation(Choice& choice); // false: given up, the choice stays

} // namespace FrmTrans
