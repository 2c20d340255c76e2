// "Rita upp annan karta".
#include "maplib/definitions/OpenMap.h"
#include "maplib/geometry/Filbibli.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/dialogs/FrmRitSa.h"
#include "plan/mapwindow/dialogs/SheetList.h"
#include "plan/mapwindow/window/LineEnds.h"
#include "plan/mapwindow/window/RedrawModes.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

struct Candidate {
    QString title;
    Filbibli::OtherMap map;
    std::vector<NamedSheet> sheets; // that lie in the drawing area and have a file
};

std::vector<Candidate> candidates() {
    const auto& open = ProjUtil::ActiveProject();
    const Box area = ViewMain::window()->drawingArea();
    const PointD a = RivData::ToWorld({double(area.x0), double(area.y0)});
    const PointD b = RivData::ToWorld({double(area.x1), double(area.y1)});
    std::vector<Candidate> found;
    for (const QString& line : UbeUtils::LoadListFile(Paths::join(open.projectFolder, QStringLiteral("KARTOR.LST")))) {
        const QString name = UbeUtils::SplitValueComment(line).value.trimmed();
        if (!Paths::isPlainName(name) || Text::sameText(name, open.mapName))
            continue;
        QString why;
        const auto other = Filbibli::MatchOtherMap(open.projectFolder, name, {a.x, b.y, b.x, a.y}, why);
        if (!other)
            continue;
        Candidate candidate{line, *other, {}};
        const OpenMap visited({open.projectFolder, name, {}});
        const SessionScope there(visited.session());
        for (const NamedSheet& sheet : sheetsOfMap())
            if (other->near[size_t((sheet.row - 1) * MapState::columns + sheet.column - 1)] &&
                Paths::fileExists(ProjUtil::SheetFileName(sheet.row, sheet.column)))
                candidate.sheets.push_back(sheet);
        if (!candidate.sheets.empty())
            found.push_back(std::move(candidate));
    }
    return found;
}

} // namespace

bool FrmRitAn::ShowDrawOtherMap() {
    if (!ViewMain::window())
        return false;
    const std::vector<Candidate> maps = candidates();
    if (maps.empty()) {
        ShowInfo(QStringLiteral("Inga kartor fanns inom aktuell ritarea."));
        return false;
    }
    QDialog form;
    form.setObjectName(QStringLiteral("FormRitAnnanKarta"));
    form.setWindowTitle(QStringLiteral("Rita upp annan karta"));
    auto* column = new QVBoxLayout(&form);
    auto* names = new QComboBox;
    names->setObjectName(QStringLiteral("ComboBoxKartor"));
    auto* sheets = new QListWidget;
    sheets->setObjectName(QStringLiteral("CheckListBoxSkikt"));
    column->addWidget(names);
    column->addWidget(sheets);
    auto* flags = new QCheckBox(QStringLiteral("Skapa linjeslut fla&ggor"));
    flags->setObjectName(QStringLiteral("CheckBoxLinjeslutFlaggor"));
    column->addWidget(flags);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    column->addWidget(buttons);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &form, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &form, &QDialog::reject);
    auto& over = RedrawModes::settings().over;
    const auto isOver = [&] {
        return std::any_of(over.begin(), over.end(), [&](const RedrawModes::OtherMap& other) {
            return other.map == maps[size_t(names->currentIndex())].map.name;
        });
    };
    const auto enable = [&] { // nothing to draw, and nothing to take away: nothing to do
        bool any = isOver();
        for (int i = 0; i < sheets->count(); ++i)
            any |= sheets->item(i)->checkState() == Qt::Checked;
        buttons->button(QDialogButtonBox::Ok)->setEnabled(any);
    };
    QObject::connect(sheets, &QListWidget::itemChanged, &form, enable);
    const auto list = [&](int index) {
        sheets->clear();
        for (const NamedSheet& sheet : maps[size_t(index)].sheets) {
            const bool shown = std::any_of(over.begin(), over.end(), [&](const RedrawModes::OtherMap& other) {
                return other.map == maps[size_t(index)].map.name &&
                       std::find(other.sheets.begin(), other.sheets.end(),
                                 ProjUtil::SheetNumber{sheet.row, sheet.column}) != other.sheets.end();
            });
            (new QListWidgetItem(sheet.title, sheets))->setCheckState(shown ? Qt::Checked : Qt::Unchecked);
        }
        enable();
    };
    for (const Candidate& map : maps)
        names->addItem(map.title);
    QObject::connect(names, &QComboBox::currentIndexChanged, &form, list);
    list(0);
    if (form.exec() != QDialog::Accepted)
        return false;

    const Candidate& chosen = maps[size_t(names->currentIndex())];
    std::erase_if(over, [&](const RedrawModes::OtherMap& other) { return other.map == chosen.map.name; });
    RedrawModes::OtherMap other{chosen.map.project, chosen.map.name, {}};
    for (int i = 0; i < sheets->count(); ++i)
        if (sheets->item(i)->checkState() == Qt::Checked)
            other.sheets.push_back({chosen.sheets[size_t(i)].row, chosen.sheets[size_t(i)].column});
    if (flags->isChecked())
        LineEnds::mark(RedrawModes::lineEnds(other));
    if (!other.sheets.empty())
        over.push_back(std::move(other));
    ViewMain::window()->redraw();
    return true;
}
