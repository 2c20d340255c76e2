#include "maplib/dialogs/settings/CmdSpara.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "ui_CmdSpara.h"

TFormCmdSpara::TFormCmdSpara(const QString& caption, const QString& kind, const QString& spec, int deepestLink,
                             bool levelChoice)
    : ui_(std::make_unique<Ui::CmdSpara>()), kind_(kind), before_(spec), deepestLink_(deepestLink) {
    ui_->setupUi(this);
    resize(460, 380);
    const QString name = ProjUtil::ParseSpec(spec).name;
    setWindowTitle(QStringLiteral("Spara inställningar - %1 \"%2\" Som").arg(caption, name));
    ui_->ListView1->setHeaderLabels({QStringLiteral("Namn")});
    ui_->ListView1->sortByColumn(0, Qt::AscendingOrder);
    ui_->Edit1->setStyleSheet(QStringLiteral("font-weight: bold"));

    const QStringList& levels = ProjUtil::ProjectLevels();
    const int count = std::max(1, int(levels.size()));
    if (const QString& map = ProjUtil::ActiveProject().mapName; !map.isEmpty())
        ui_->ComboBox1->addItem(QStringLiteral("K ") + map, count);
    for (int level = count - 1; level >= 0; --level)
        ui_->ComboBox1->addItem(ProjUtil::LevelName(level) + u' ' + levels.value(count - 1 - level), level);
    const int level = spec.size() < 2 ? count - 1 : CmdUtils::LevelOfSpec(spec);
    ui_->ComboBox1->setCurrentIndex(std::max(0, ui_->ComboBox1->findData(level)));
    ui_->ComboBox1->setEnabled(levelChoice);
    ListSettingsFiles();
    ui_->Edit1->setText(name);

    connect(ui_->ComboBox1, &QComboBox::currentIndexChanged, this, &TFormCmdSpara::ListSettingsFiles);
    connect(ui_->ListView1, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (item)
            ui_->Edit1->setText(item->text(0));
    });
    connect(ui_->Edit1, &QLineEdit::textChanged, this, &TFormCmdSpara::UpdateControls);
    connect(ui_->ButtonSpara, &QPushButton::clicked, this, &TFormCmdSpara::accept);
    connect(ui_->ButtonAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    UpdateControls();
    ui_->Edit1->setFocus();
}

TFormCmdSpara::~TFormCmdSpara() = default;

QString TFormCmdSpara::spec() const {
    return ProjUtil::LevelName(ui_->ComboBox1->currentData().toInt()) + u' ' + ui_->Edit1->text().trimmed();
}

void TFormCmdSpara::ListSettingsFiles() {
    ui_->ListView1->clear();
    for (const QString& file : ProjUtil::SettingsFilesOfLevel(kind_, ui_->ComboBox1->currentData().toInt()))
        new QTreeWidgetItem(ui_->ListView1, {ProjUtil::ParseSpec(file).name});
    ui_->Edit1->clear();
    UpdateControls();
}

void TFormCmdSpara::UpdateControls() {
    const bool hidden = kind_.endsWith(u'_') && ui_->ComboBox1->currentData().toInt() < deepestLink_;
    ui_->LabelHogstaPathNr->setVisible(hidden);
    ui_->Edit1->setVisible(!hidden);
    ui_->ButtonSpara->setEnabled(!hidden && ProjUtil::IsValidFileName(ui_->Edit1->text().trimmed()));
}

void TFormCmdSpara::accept() {
    const QString path = ProjUtil::SettingsFilePath(kind_, spec());
    if (Text::sameText(spec(), before_) || !Paths::fileExists(path) ||
        messages().ask(QStringLiteral("Fil med namnet \"%1\" finns redan lagrad.\nVill Du skriv över denna?")
                           .arg(ui_->Edit1->text())) == Answer::Yes)
        QDialog::accept();
}

bool CmdSpara::AskSettingsName(const QString& caption, const QString& kind, QString& spec, int deepestLink,
                               bool levelChoice) {
    TFormCmdSpara form(caption, kind, spec, deepestLink, levelChoice);
    if (!UbeUtils::ExecForm(form))
        return false;
    spec = form.spec();
    return true;
}
