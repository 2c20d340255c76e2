#include "rivycmd/tools/windows/TFormInsRaster.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/settings/FrameLista.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "rivycmd/tools/InsRaster.h"

#include <QAction>
#include <QBoxLayout>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QToolButton>

void InsRaster::EditRasterSettings() {
    TFormInsRaster form;
    UbeUtils::ExecForm(form);
}

TFormInsRaster::TFormInsRaster()
    : TfmGrundIns(QStringLiteral("Rasterfiler "), QStringLiteral("Kartanpassad_rasterbakgrund")),
      colourBits_(screen()->depth()) {
    setObjectName(QStringLiteral("TFormInsRaster"));
    const QString mapName = ProjUtil::ActiveProject().mapName;
    QString name;
    if (!mapName.isEmpty() && DefFiler::LoadSheetIndex()) {
        map_ = ProjUtil::MapFolder();
        extent_ = RivData::SheetsExtentWorld();
    }
    body->addWidget(parameters());
    body->addWidget(pictures(), 1);
    GroupBox1->setEnabled(!map_.isEmpty());
    if (!map_.isEmpty()) {
        GroupBox1->setTitle(GroupBox1->title() + mapName);
        if (const auto cache = RasterUtil::ReadRasterDat(map_)) {
            name = cache->name;
            ButtonTaBortCache->setEnabled(true);
        }
    }
    MenuSkapaJgw = new QAction(QStringLiteral("Skapa även *.jgw"), this);
    MenuSkapaJgw->setObjectName(QStringLiteral("MenuSkapaJgw"));
    MenuSkapaJgw->setCheckable(true);
    MenuArkiv->insertAction(MenuStang, MenuSkapaJgw);
    MenuArkiv->insertSeparator(MenuStang);
    SetSettingsFile(true, QStringLiteral("Ir"), name);
    if (!name.isEmpty())
        setWindowTitle(windowTitle() + QStringLiteral("  -  Gällande för karta: ") + mapName);
    resize(900, 640);
}

QWidget* TFormInsRaster::parameters() {
    GroupBox1 = new QGroupBox(QStringLiteral("Kartanpassade filer för kartan "));
    GroupBox1->setObjectName(QStringLiteral("GroupBox1"));
    auto* rows = new QFormLayout;
    const auto edit = [&](const char* name, const QString& text, QLabel*& beside) {
        auto* edit = new QLineEdit;
        edit->setObjectName(QLatin1String(name));
        edit->setMaximumWidth(90);
        connect(edit, &QLineEdit::textEdited, this, [this] { SetAndrat(); });
        auto* row = new QHBoxLayout;
        row->addWidget(edit);
        row->addWidget(beside = new QLabel, 1);
        rows->addRow(text, row);
        return edit;
    };
    QLabel* unused;
    EditOverUppl = edit("EditOverUppl", QStringLiteral("Översikts upplösning i m"), LabelAntOver);
    EditDetaljUppl = edit("EditDetaljUppl", QStringLiteral("Detalj upplösning i m"), LabelAntDetalj);
    ComboBoxUpplForOver = new QComboBox;
    ComboBoxUpplForOver->setObjectName(QStringLiteral("ComboBoxUpplForOver"));
    ComboBoxUpplForOver->setEditable(true);
    ComboBoxUpplForOver->setMaximumWidth(120);
    ComboBoxUpplForOver->setToolTip(QStringLiteral("Ange den minsta upplösningen då detalj bilderna ska visas."));
    if (!map_.isEmpty())
        for (int i = 1; i <= 10; ++i)
            ComboBoxUpplForOver->addItem(Numbers::formatFixedSv(i * RivData::UnitGround(), 3));
    connect(ComboBoxUpplForOver, &QComboBox::editTextChanged, this, [this] { SetAndrat(); });
    rows->addRow(QStringLiteral("Minsta uppl. för detalj"), ComboBoxUpplForOver);
    EditMpixlarFile = edit("EditMpixlarFile", QStringLiteral("Antal mega pixlar per fil"), unused);
    EditMpixlarMem = edit("EditMpixlarMem", QStringLiteral("Antal mega pixlar i minnet"), LabelMByte);
    LabelAntOver->setObjectName(QStringLiteral("LabelAntOver"));
    LabelAntDetalj->setObjectName(QStringLiteral("LabelAntDetalj"));
    LabelMByte->setObjectName(QStringLiteral("LabelMByte"));

    auto* buttons = new QVBoxLayout;
    const auto button = [&](const char* name, const QString& text, auto clicked) {
        auto* button = new QPushButton(text);
        button->setObjectName(QLatin1String(name));
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, clicked);
        buttons->addWidget(button);
        return button;
    };
    ButtonSkapaCache = button("ButtonSkapaCache", QStringLiteral("Skapa"), [this] { build(map_); });
    ButtonSkapaAnnanMapp = button("ButtonSkapaAnnanMapp", QStringLiteral("Skapa i annan mapp"), [this] {
        if (const QString folder = messages().chooseFolder(QStringLiteral("Välj mapp att skapa i."), map_);
            !folder.isEmpty())
            build(folder);
    });
    ButtonTaBortCache = button("ButtonTaBortCache", QStringLiteral("Ta bort"), [this] { ButtonTaBortCacheClick(); });
    ButtonTaBortCache->setEnabled(false);
    buttons->addStretch();
    auto* both = new QHBoxLayout(GroupBox1);
    both->addLayout(rows, 1);
    both->addLayout(buttons);
    return GroupBox1;
}

QWidget* TFormInsRaster::pictures() {
    FrameList = new TFrameLista;
    FrameList->setObjectName(QStringLiteral("FrameList"));
    FrameList->headings = QStringLiteral("Orginalfiler Datum Väst Norr Uppl Bredd Höjd").split(u' ');
    FrameList->SetColumnFormats(QStringLiteral("-37s,10s,10s,-10s,6s,6s,-6s"));
    for (QWidget* widget :
         std::initializer_list<QWidget*>{FrameList->ButtonEdit, FrameList->ButtonUp, FrameList->ButtonDown})
        widget->hide();
    FrameList->source.count = [this] { return int(list_.files.size()); };
    FrameList->source.text = [this](int row, int column) { return list_.CellText(TFileList::Column(column), row); };
    FrameList->source.remove = [this](int row) { list_.files.erase(list_.files.begin() + row); };
    FrameList->OnEdit = [] {};
    FrameList->ButtonInsert->disconnect();
    connect(FrameList->ButtonInsert, &QPushButton::clicked, this, [this] { FrameListButtonInsertClick(); });
    FrameList->OnChanged = [this] { SetAndrat(); };
    FrameList->OnHeaderClick = [this](int column, bool ascending) {
        list_.SortBy(TFileList::Column(column), ascending);
        FrameList->RefreshRows();
    };
    auto* folder = new QPushButton(QStringLiteral("Lägg till alla från en mapp"));
    folder->setObjectName(QStringLiteral("ButtonLaggTillMapp"));
    folder->setAutoDefault(false);
    connect(folder, &QPushButton::clicked, this, [this] { ButtonLaggTillMappClick(); });
    auto* both = new QWidget;
    auto* column = new QVBoxLayout(both);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(FrameList, 1);
    column->addWidget(folder, 0, Qt::AlignLeft);
    return both;
}

// ---- the file ----

void TFormInsRaster::show(const TFileList& list) {
    list_ = list;
    const TRasterCache& cache = list_.cache;
    const auto number = [](double value) { return Numbers::formatMask(QStringLiteral("0.###"), value); };
    EditOverUppl->setText(number(cache.resolution[1]));
    EditDetaljUppl->setText(number(cache.resolution[2]));
    EditMpixlarFile->setText(QString::number(cache.megaPixels));
    EditMpixlarMem->setText(QString::number(cache.memoryPixels));
    const QSignalBlocker quiet(ComboBoxUpplForOver);
    ComboBoxUpplForOver->setEditText(number(cache.minDetail));
    FrameList->RefreshRows();
    Validate();
}

void TFormInsRaster::setLines(const QStringList&) {
    TFileList list;
    list.cache.memoryPixels = 20;
    show(list);
}

bool TFormInsRaster::readFile(const QString& path) {
    TFileList list;
    QString why;
    const bool read = list.LoadFromFile(path, why);
    if (!why.isEmpty())
        messages().error(why);
    if (read)
        show(list);
    return read;
}

bool TFormInsRaster::writeFile(const QString& path) {
    if (!list_.SaveToFile(path)) {
        messages().error(path + QStringLiteral(" kunde ej sparas."));
        return false;
    }
    // How the map's tiles are shown can change without making them anew.
    auto cache = map_.isEmpty() ? std::nullopt : RasterUtil::ReadRasterDat(map_);
    if (cache && (cache->name.isEmpty() || cache->name.compare(settingsName(), Qt::CaseInsensitive) == 0)) {
        cache->name = settingsName();
        cache->minDetail = list_.cache.minDetail;
        cache->memoryPixels = list_.cache.memoryPixels;
        if (!RasterUtil::WriteRasterDat(map_, *cache))
            messages().error(RasterUtil::indexName + QStringLiteral(" kunde ej sparas."));
    }
    return true;
}

// ---- what the user does ----

void TFormInsRaster::SetAndrat() {
    TRasterCache& cache = list_.cache;
    cache.resolution[1] = Numbers::parseOr(EditOverUppl->text(), 0);
    cache.resolution[2] = Numbers::parseOr(EditDetaljUppl->text(), 0);
    cache.minDetail = Numbers::parseOr(ComboBoxUpplForOver->currentText(), 0);
    cache.megaPixels = Numbers::parseIntOr(EditMpixlarFile->text(), 0);
    cache.memoryPixels = Numbers::parseIntOr(EditMpixlarMem->text(), 0);
    MarkChanged();
    Validate();
}

void TFormInsRaster::Validate() {
    const bool right = InsRaster::Valid(list_.cache);
    const bool possible = !map_.isEmpty() && extent_.west < extent_.east && extent_.south < extent_.north &&
                          !list_.files.empty() && right;
    if (possible)
        list_.ComputeLevels(extent_);
    const size_t overviews = possible ? list_.cache.of(RasterLevel::Overview).size() : 0;
    const size_t details = possible ? list_.cache.of(RasterLevel::Detail).size() : 0;
    LabelAntOver->setText(possible ? QStringLiteral("%1 st översiktsfiler.").arg(overviews) : QString());
    LabelAntDetalj->setText(possible ? QStringLiteral("%1 st detaljfiler.").arg(details) : QString());
    LabelMByte->setText(QStringLiteral("= %1 Mbyte").arg(list_.cache.memoryPixels * colourBits_ / 8));
    for (QPushButton* button : {ButtonSkapaCache, ButtonSkapaAnnanMapp})
        button->setEnabled(overviews + details > 0);
    setWrong(!right);
}

void TFormInsRaster::build(const QString& folder) {
    QString why;
    list_.cache.name = settingsName();
    {
        const WaitCursor wait;
        list_.BuildCache(folder, why, MenuSkapaJgw->isChecked());
    }
    if (!why.isEmpty())
        messages().error(why);
    ButtonTaBortCache->setEnabled(RasterUtil::ReadRasterDat(map_).has_value());
}

void TFormInsRaster::ButtonTaBortCacheClick() {
    if (!messages().confirm(QStringLiteral("Ta bort alla kartanpassade filer för kartan")))
        return;
    TFileList::DeleteCache(map_);
    ButtonTaBortCache->setEnabled(false);
}

void TFormInsRaster::FrameListButtonInsertClick() {
    const QString picture =
        messages().openFile(QStringLiteral("Rasterfiler"), {}, QStringLiteral("bmp, jpg (*.jpg *.bmp)"));
    if (picture.isEmpty())
        return;
    const bool bitmap = Paths::extensionOf(picture).compare(QLatin1String(".bmp"), Qt::CaseInsensitive) == 0;
    const QString worldFile = picture.chopped(4) + (bitmap ? QStringLiteral(".bpw") : QStringLiteral(".jgw"));
    bool added = false;
    QString why;
    if (!list_.AddRaster(worldFile, added, why))
        return messages().error(picture + u'\n' + why);
    FrameList->RefreshRows();
    SetAndrat();
    if (!added)
        messages().info(QStringLiteral("Fanns redan. Har blivit uppdaterad."));
}

void TFormInsRaster::ButtonLaggTillMappClick() {
    const QString folder = messages().chooseFolder(QStringLiteral("Välj mapp med rasterfiler i."), {});
    if (folder.isEmpty())
        return;
    QString why;
    const int failures = list_.ScanWorldFiles(folder, why);
    if (failures > 0)
        why = QStringLiteral("%1 filer ej korrekta.\n").arg(failures) + why;
    if (!why.isEmpty())
        messages().error(why);
    FrameList->RefreshRows();
    SetAndrat();
}
