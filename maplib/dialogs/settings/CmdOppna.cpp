#include "maplib/dialogs/settings/CmdOppna.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "ui_CmdOppna.h"

#include <QHeaderView>

TFormCmdOppna::TFormCmdOppna(const QString& caption, const QString& kind)
    : ui_(std::make_unique<Ui::CmdOppna>()), kind_(kind) {
    ui_->setupUi(this);
    setWindowTitle(QStringLiteral("Öppna inställningar - ") + caption);
    resize(560, 400);
    ui_->ListView1->setHeaderLabels({QStringLiteral("Namn"), QStringLiteral("Ursprung")});
    ui_->ListView1->header()->resizeSection(0, 200);
    ui_->LabelNamn->setStyleSheet(QStringLiteral("font-weight: bold"));
    connect(ui_->ListView1, &QTreeWidget::currentItemChanged, this, &TFormCmdOppna::UpdateControls);
    connect(ui_->ListView1, &QTreeWidget::itemDoubleClicked, this, &QDialog::accept);
    connect(ui_->ButtonOppna, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->ButtonAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_->ButtonTaBort, &QPushButton::clicked, this, &TFormCmdOppna::ButtonTaBortClick);
    connect(ui_->ButtonBytNamn, &QPushButton::clicked, this, &TFormCmdOppna::ButtonBytNamnClick);
    FillList();
}

TFormCmdOppna::~TFormCmdOppna() = default;

bool TFormCmdOppna::empty() const {
    return ui_->ListView1->topLevelItemCount() == 0;
}

void TFormCmdOppna::FillList() {
    ui_->ListView1->clear();
    const QStringList& levels = ProjUtil::ProjectLevels();
    for (const QString& spec : ProjUtil::ListSettingsFiles(kind_, 0, true)) {
        const auto [level, name] = ProjUtil::ParseSpec(spec);
        const QString place = level >= std::max<qsizetype>(1, levels.size()) ? ProjUtil::ActiveProject().mapName
                                                                             : levels.value(levels.size() - 1 - level);
        auto* item = new QTreeWidgetItem(ui_->ListView1, {name, ProjUtil::LevelName(level) + u' ' + place});
        item->setData(0, Qt::UserRole, spec);
    }
    if (ui_->ListView1->topLevelItemCount() == 1)
        ui_->ListView1->setCurrentItem(ui_->ListView1->topLevelItem(0));
    UpdateControls();
}

QString TFormCmdOppna::SelectedSpec() const {
    const QTreeWidgetItem* item = ui_->ListView1->currentItem();
    return item ? item->data(0, Qt::UserRole).toString() : QString();
}

void TFormCmdOppna::UpdateControls() {
    const QString spec = SelectedSpec();
    for (QPushButton* button : {ui_->ButtonOppna, ui_->ButtonTaBort, ui_->ButtonBytNamn})
        button->setEnabled(!spec.isEmpty());
    ui_->LabelNamn->setText(ProjUtil::ParseSpec(spec).name);
    ui_->LabelFilNamn->setText(spec.isEmpty() ? QString()
                                              : QStringLiteral("= ") + ProjUtil::SettingsFilePath(kind_, spec));
}

void TFormCmdOppna::ButtonTaBortClick() {
    const QString path = ProjUtil::SettingsFilePath(kind_, SelectedSpec());
    if (!messages().confirm(QStringLiteral("Ta bort inställningsfilen ") + path))
        return;
    if (!Files::remove(path))
        messages().error(path + QStringLiteral(" kunde inte tas bort."));
    FillList();
}

void TFormCmdOppna::ButtonBytNamnClick() {
    const QString spec = SelectedSpec();
    const auto [level, name] = ProjUtil::ParseSpec(spec);
    const auto answer = messages().inputText({}, QStringLiteral("Nytt namn:"), name);
    if (!answer || answer->trimmed().isEmpty())
        return;
    const QString wanted = answer->trimmed();
    if (!ProjUtil::IsValidFileName(wanted)) {
        messages().error(QStringLiteral("\"%1\" kan inte vara namn på en inställningsfil.").arg(wanted));
        return;
    }
    const QString from = ProjUtil::SettingsFilePath(kind_, spec),
                  to = ProjUtil::SettingsFilePath(kind_, ProjUtil::LevelName(level) + u' ' + wanted);
    if (Paths::fileExists(to) && !Paths::samePath(from, to))
        messages().error(to + QStringLiteral(" finns redan."));
    else if (Paths::fileExists(from) && !Files::rename(from, to))
        messages().error(from + QStringLiteral(" kunde inte byta namn."));
    FillList();
}

static bool quiet = false;

void CmdOppna::SetQuietOpen() {
    quiet = true;
}

bool CmdOppna::AskOpenSettings(const QString& caption, const QString& kind, QString& spec) {
    TFormCmdOppna form(caption, kind);
    if ((std::exchange(quiet, false) && form.empty()) || !UbeUtils::ExecForm(form))
        return false;
    spec = form.SelectedSpec();
    return !spec.isEmpty();
}
