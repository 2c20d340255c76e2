#include "plan/mapwindow/raster/FrameRasBakgrund.h"

#include "maplib/draw/RasterUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTabWidget>

static QString kilometres(double metres) {
    return Numbers::formatFixedSv(metres / 1000, 3);
}

TFrameRasBakgrund::TFrameRasBakgrund(QWidget* parent) : QWidget(parent) {
    setObjectName(QStringLiteral("FrameRasBakgrund"));
    const auto edit = [this](const char* name) {
        auto* edit = new QLineEdit;
        edit->setObjectName(QLatin1StringView(name));
        connect(edit, &QLineEdit::textChanged, this, [this] { SetEnabled1(); });
        return edit;
    };
    const auto withButton = [](QWidget* field, QPushButton* button) {
        auto* row = new QWidget;
        auto* line = new QHBoxLayout(row);
        line->setContentsMargins(0, 0, 0, 0);
        line->addWidget(field, 1);
        line->addWidget(button);
        button->setFixedWidth(button->sizeHint().height() * 3 / 2);
        return row;
    };
    auto* column = new QVBoxLayout(this);
    const RivData::WorldRect map = RivData::SheetsExtentWorld();
    column->addWidget(
        new QLabel(QStringLiteral("Kartans NV hörm  ") + kilometres(map.west) + u' ' + kilometres(map.north)));
    active_ = new QCheckBox(QStringLiteral("&Aktiv vid uppstart"));
    active_->setObjectName(QStringLiteral("CheckBoxAktiv"));
    column->addWidget(active_);
    pages_ = new QTabWidget;
    pages_->setObjectName(QStringLiteral("PageControlRaster"));
    column->addWidget(pages_);

    auto* single = new QWidget;
    auto* rows = new QFormLayout(single);
    file_ = new QComboBox;
    file_->setObjectName(QStringLiteral("ComboBoxFil"));
    file_->setEditable(true);
    file_->setMinimumContentsLength(24);
    auto* choose = new QPushButton(QStringLiteral(".."));
    choose->setObjectName(QStringLiteral("ButtonValjFil"));
    rows->addRow(QStringLiteral("&Fil"), withButton(file_, choose));
    rows->addRow(new QLabel(QStringLiteral("Bildens NV-hörn i rikets nät:")));
    rows->addRow(QStringLiteral("&Väst-Öst"), west_ = edit("EditVast"));
    rows->addRow(QStringLiteral("&Syd-Norr"), north_ = edit("EditNorr"));
    rows->addRow(QStringLiteral("Bildens &upplösning i m"), resolution_ = edit("EditUpplosning"));
    pages_->addTab(single, QStringLiteral("Fri stående"));

    auto* fitted = new QWidget;
    auto* lines = rows_ = new QFormLayout(fitted);
    otherMap_ = new QCheckBox(QStringLiteral("Från en annan &karta"));
    otherMap_->setObjectName(QStringLiteral("CheckBoxAnnanKarta"));
    lines->addRow(otherMap_);
    folder_ = edit("EditKarta");
    folder_->setToolTip(QStringLiteral("Tomt = från aktuell karta"));
    auto* chooseFolder = new QPushButton(QStringLiteral(".."));
    lines->addRow(QStringLiteral("Sökväg till karta"), folderRow_ = withButton(folder_, chooseFolder));
    create_ = new QPushButton(QStringLiteral("Skapa kart anpassade &filer..."));
    create_->setObjectName(QStringLiteral("ButtonSkapaKartanpassade"));
    create_->setAutoDefault(false);
    create_->setToolTip(QStringLiteral("Av alla bilder i en mapp som har en .jgw- eller .bpw-fil bredvid sig"));
    lines->addRow(create_);
    pages_->addTab(fitted, QStringLiteral("Kartanpassade"));

    fault_ = new QLabel;
    fault_->setObjectName(QStringLiteral("LabelFel"));
    fault_->setStyleSheet(QStringLiteral("color: #b00020"));
    column->addWidget(fault_);
    column->addStretch();

    connect(active_, &QCheckBox::toggled, this, [this] { SetEnabled1(); });
    connect(otherMap_, &QCheckBox::toggled, this, [this] { SetEnabled1(); });
    connect(pages_, &QTabWidget::currentChanged, this, [this] { SetEnabled1(); });
    connect(file_, &QComboBox::currentTextChanged, this, [this] { SetEnabled1(); });
    connect(choose, &QPushButton::clicked, this, [this] { ButtonValjFilClick(); });
    connect(create_, &QPushButton::clicked, this, [this] { ButtonSkapaClick(); });
    connect(chooseFolder, &QPushButton::clicked, this, [this] {
        if (const QString folder = messages().chooseFolder(QStringLiteral("Välj mapp"), folder_->text());
            !folder.isEmpty())
            folder_->setText(folder);
    });
}

void TFrameRasBakgrund::LoadInfo(const TRasterInfo& info) {
    loading_ = true;
    active_->setChecked(info.active);
    pages_->setCurrentIndex(info.fitted ? 1 : 0);
    file_->clear();
    for (const QString& path : Paths::find(ProjUtil::MapFolder(), QStringLiteral("*.BPW;*.JGW")))
        file_->addItem(Paths::nameOf(path));
    file_->setCurrentText(info.file);
    west_->setText(kilometres(info.west));
    north_->setText(kilometres(info.north));
    resolution_->setText(Numbers::formatFixedSv(info.resolution, 3));
    otherMap_->setChecked(!info.folder.isEmpty());
    folder_->setText(info.folder);
    loading_ = false;
    SetEnabled1();
}

TRasterInfo TFrameRasBakgrund::info() const {
    const auto number = [](const QLineEdit* edit) {
        return UbeUtils::StrToFloatRange(edit->text(), -1e9, 1e9).value_or(0);
    };
    TRasterInfo info;
    info.active = active_->isChecked();
    info.fitted = pages_->currentIndex() == 1;
    info.file = file_->currentText().trimmed();
    info.west = number(west_) * 1000;
    info.north = number(north_) * 1000;
    info.resolution = number(resolution_);
    if (otherMap_->isChecked())
        info.folder = folder_->text().trimmed();
    return info;
}

void TFrameRasBakgrund::SetEnabled1() {
    if (loading_)
        return;
    const TRasterInfo now = info();
    const QString extension = Paths::extensionOf(now.file).toLower();
    const bool world = extension == QStringLiteral(".jgw") || extension == QStringLiteral(".bpw");
    if (world) {
        QString why;
        const QString path =
            Paths::folderOf(now.file).isEmpty() ? Paths::join(ProjUtil::MapFolder(), now.file) : now.file;
        const auto read = RasterUtil::ReadWorldFile(path, why);
        loading_ = true;
        west_->setText(read ? kilometres(read->west) : QString());
        north_->setText(read ? kilometres(read->north) : QString());
        resolution_->setText(read ? Numbers::formatFixedSv(read->pixelX, 3) : QString());
        loading_ = false;
    }
    for (QLineEdit* edit : {west_, north_, resolution_})
        edit->setEnabled(!world);
    rows_->setRowVisible(folderRow_, otherMap_->isChecked());
    create_->setEnabled(!otherMap_->isChecked());
    QString fault = RasterBackground::fault(now);
    const RivData::WorldRect map = RivData::SheetsExtentWorld();
    if (fault.isEmpty() && !now.fitted && !world &&
        !(now.west >= map.west && now.west < map.east && now.north > map.south && now.north <= map.north))
        fault = QStringLiteral("Utanför kartan");
    fault_->setText(fault);
    if (changed)
        changed();
}

void TFrameRasBakgrund::ButtonValjFilClick() {
    QString path = messages().openFile(
        QStringLiteral("Öppna"), ProjUtil::MapFolder(),
        QStringLiteral(
            "Jpg (*.jpg) + World file (*.jgw) (*.jpg *.jgw);;Bitmap (*.bmp) + World file (*.bpw) (*.bmp *.bpw)"));
    // Where the picture lies is written in the file beside it.
    const bool bitmap = Paths::extensionOf(path).toLower() == QStringLiteral(".bmp");
    const QString world = Paths::withExtension(path, bitmap ? QStringLiteral(".bpw") : QStringLiteral(".jgw"));
    if (Paths::fileExists(world))
        path = world;
    if (!path.isEmpty())
        file_->setCurrentText(Paths::samePath(Paths::folderOf(path), ProjUtil::MapFolder() + u'/') ? Paths::nameOf(path)
                                                                                                   : path);
}

void TFrameRasBakgrund::ButtonSkapaClick() {
    const QString folder = messages().chooseFolder(QStringLiteral("Mapp med bilder"), ProjUtil::MapFolder());
    if (folder.isEmpty())
        return;
    TFileList pictures;
    QString why;
    const int failures = pictures.ScanWorldFiles(folder, why);
    if (pictures.files.empty())
        return ShowError(why);
    pictures.ComputeLevels(RivData::SheetsExtentWorld());
    if (pictures.cache.of(RasterLevel::Detail).empty())
        return ShowError(QStringLiteral("Ingen av bilderna ligger inom kartan."));
    if (failures > 0 && !messages().confirm(QStringLiteral("%1 bilder kan inte användas: %2").arg(failures).arg(why)))
        return;
    why.clear();
    pictures.BuildCache(ProjUtil::MapFolder(), why, false);
    if (!why.isEmpty()) // also when a single picture could not be read
        ShowError(why);
    SetEnabled1();
}
