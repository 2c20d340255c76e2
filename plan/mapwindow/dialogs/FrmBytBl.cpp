#include "plan/mapwindow/dialogs/FrmBytBl.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "plan/mapwindow/dialogs/SheetList.h"
#include "plan/mapwindow/window/RedrawModes.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/widgets/FormState.h"

#include <QButtonGroup>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QListWidget>
#include <QRadioButton>
#include <QVBoxLayout>

namespace {

class TFormBytDelblad : public QDialog {
public:
    enum Picture { New, Keep, KeepOnly };

    TFormBytDelblad() {
        setObjectName(QStringLiteral("FormBytDelblad"));
        setWindowTitle(QStringLiteral("Byt editerbart delblad / skikt"));
        auto* column = new QVBoxLayout(this);
        list_ = new QListWidget;
        list_->setObjectName(QStringLiteral("ListBoxSkikt"));
        column->addWidget(list_);
        for (const NamedSheet& sheet : sheets_) {
            list_->addItem(sheet.title);
            if (sheet.isOpen())
                list_->setCurrentRow(list_->count() - 1);
        }
        group_ = new QGroupBox(QStringLiteral("Överlappning"));
        column->addWidget(group_);
        auto* rows = new QVBoxLayout(group_);
        choice_ = new QButtonGroup(this);
        int id = New;
        for (const char* text : {"&Ny bild.", "&Behåll bilden.", "Behåll bilden. &Ingen uppritning"}) {
            auto* button = new QRadioButton(QString::fromUtf8(text));
            choice_->addButton(button, id++);
            rows->addWidget(button);
        }
        choice_->button(Keep)->setChecked(true);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(list_, &QListWidget::itemActivated, this, &QDialog::accept);
        connect(list_, &QListWidget::currentRowChanged, this, [this] { SetEnabled1(); });
        SetEnabled1();
        RestoreFormPos(this);
    }
    const NamedSheet* sheet() const {
        const int row = list_->currentRow();
        return row < 0 ? nullptr : &sheets_[size_t(row)];
    }
    Picture picture() const { return group_->isHidden() ? New : Picture(choice_->checkedId()); }

private:
    void done(int result) override {
        SaveFormPos(this);
        QDialog::done(result);
    }
    void SetEnabled1() {
        const NamedSheet* chosen = sheet();
        const Box seen = ViewMain::window() ? ViewMain::window()->drawingArea() : Box();
        group_->setVisible(chosen && !chosen->isOpen() && RivData::SheetOverlaps(chosen->row, chosen->column, seen));
    }

    std::vector<NamedSheet> sheets_ = sheetsOfMap();
    QListWidget* list_;
    QGroupBox* group_;
    QButtonGroup* choice_;
};

} // namespace

bool FrmBytBl::RunBytDelblad() {
    TVIEWFORM* window = ViewMain::window();
    TFormBytDelblad form;
    if (!window || form.exec() != QDialog::Accepted || !form.sheet())
        return false;
    const NamedSheet sheet = *form.sheet();
    if (sheet.isOpen())
        return false;
    if (mapStore().changed && !window->save())
        return false;
    LagraFil::SaveTransferLines();

    RedrawModes::Settings& drawing = RedrawModes::settings();
    const auto picture = form.picture();
    drawing.keptOnly = picture == TFormBytDelblad::KeepOnly;
    if (picture == TFormBytDelblad::New)
        drawing.kept.clear();
    else
        RedrawModes::keepOpenSheet(window->filledAreas());
    const Box seen = window->visible();

    TActProjPara property = window->property();
    property.sheet = ProjUtil::SheetNumberText(sheet.row, sheet.column);
    if (!window->openMap(property))
        return false;
    LagraFil::LoadTransferLines();
    if (picture != TFormBytDelblad::New)
        window->centre({seen.x0 + (seen.x1 - seen.x0) / 2, seen.y0 + (seen.y1 - seen.y0) / 2});
    window->redraw();
    return true;
}
