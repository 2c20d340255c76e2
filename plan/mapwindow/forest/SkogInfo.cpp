#include "plan/mapwindow/forest/SkogInfo.h"
#include "maplib/store/MapStore.h"

#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/stands/selection/FormFilter.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"

#include <QCloseEvent>
#include <QFormLayout>
#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>
#include <QScopedValueRollback>
#include <QTabWidget>

namespace {

constexpr int pictureWidth = 320;

QString between(const QStringList& texts) {
    return texts.join(QStringLiteral("  "));
}

} // namespace

TFormSkogInfo::TFormSkogInfo(TViewFormSkog& map)
    : QWidget(&map, Qt::Tool), map_(map), binder_(new FormBinder(this)), pages_(new QTabWidget) {
    setObjectName(QStringLiteral("FormSkogInfo"));
    setWindowTitle(QStringLiteral("Bestånd"));
    setWindowIcon(icon(QStringLiteral("stand")));
    buildPages();
    connect(pages_, &QTabWidget::currentChanged, this, [this] { SetData(); });
    map_.canvas().setOverlay(QStringLiteral("Markerat bestånd"), [this](QPainter& painter) { paintMark(painter); });
    RestoreFormPos(this);
}

void TFormSkogInfo::buildPages() {
    const auto text = [](const char* name) {
        auto* label = new QLabel;
        label->setObjectName(QString::fromLatin1(name));
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        return label;
    };
    const auto field = [&](const char* name) {
        QLabel* label = text(name);
        label->setWordWrap(false);
        binder_->bind(label, QStringLiteral("AVD"), QString::fromLatin1(name));
        return label;
    };
    auto* column = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    top->addWidget(new QLabel(QStringLiteral("Skifte:")));
    top->addWidget(field("SKIFTE"));
    top->addSpacing(16);
    top->addWidget(new QLabel(QStringLiteral("Bestånd:")));
    top->addWidget(field("AVDNR"));
    top->addStretch();
    column->addLayout(top);
    column->addWidget(pages_, 1);

    auto* data = new QWidget;
    auto* rows = new QFormLayout(data);
    rows->setLabelAlignment(Qt::AlignLeft | Qt::AlignTop);
    trees_ = text("LabelTrad");
    descriptions_ = text("LabelBeskr");
    measures_ = text("LabelAtgarder");
    for (QLabel* list : {trees_, descriptions_, measures_}) {
        list->setMinimumSize(fontMetrics().averageCharWidth() * 48, fontMetrics().lineSpacing());
        list->setAlignment(Qt::AlignTop);
    }
    trees_->setMinimumHeight(2 * fontMetrics().lineSpacing()); // six species
    rows->addRow(QStringLiteral("Ålder:"), field("ALDER"));
    rows->addRow(QStringLiteral("Träd:"), trees_);
    rows->addRow(QStringLiteral("Beskrivning:"), descriptions_);
    rows->addRow(QStringLiteral("Åtgärder:"), measures_);
    for (QLabel* list : {trees_, descriptions_, measures_}) // beside the first of several lines
        static_cast<QLabel*>(rows->labelForField(list))->setAlignment(Qt::AlignTop);
    const std::pair<const char*, const char*> figures[] = {
        {"HKL:", "HKL"}, {"SI:", "H100"}, {"Areal:", "AREAL"}, {"Vol/ha:", "VOLHA"}, {"Vol:", "VOLTOT"}};
    for (const auto& [caption, name] : figures)
        rows->addRow(QString::fromUtf8(caption), field(name));
    rows->addRow(QStringLiteral("Diam:"), diameter_ = text("LabelDiam"));
    rows->addRow(QStringLiteral("Stamm:"), field("STAM"));
    pages_->addTab(data, QStringLiteral("Data"));

    auto* notes = new QWidget;
    auto* note = new QFormLayout(notes);
    note->addRow(QStringLiteral("Notering:"), field("NOT"));
    pages_->addTab(notes, QStringLiteral("Text"));
    pages_->addTab(new QWidget, QStringLiteral("Historik"));
    picture_ = new QLabel;
    picture_->setObjectName(QStringLiteral("Image"));
    pages_->addTab(picture_, QStringLiteral("Bild"));
}

void TFormSkogInfo::follow(PlanSession* plan) {
    if (plan_ == plan)
        return;
    if (plan_)
        plan_->data.TableAVD.disconnect(this);
    plan_ = plan;
    binder_->setTable(QStringLiteral("AVD"), plan ? &plan->data.TableAVD : nullptr);
    if (plan)
        connect(&plan->data.TableAVD, &Table::recordChanged, this, [this] { SetData(); });
    SetData();
}

void TFormSkogInfo::SetData() {
    if (!isVisible() || !plan_ || !plan_->data.TableAVD.isOpen() || plan_->data.TableAVD.position() == 0)
        return;
    try {
        TDataModule1& plan = plan_->data;
        const Avd& stand = plan.TableAVD.row<Avd>();
        const auto codes = [](const auto& of, const Choices& names) {
            QStringList texts;
            for (const auto code : of)
                if (code > 0)
                    texts += KodTextFranObjekt(code, names);
            return between(texts);
        };
        if (pages_->currentWidget() == picture_) {
            const QString name =
                stand.AVDNR.text() == QLatin1String(" ") ? QStringLiteral("UDDA.BMP") : QStringLiteral("JÄMN.BMP");
            const QPixmap image(Paths::resolve(FastighetsFil(name, plan.project())));
            picture_->setPixmap(image.width() > pictureWidth ? image.scaledToWidth(pictureWidth) : image);
            return;
        }
        const Choices species = TradslagLista(plan);
        QStringList trees;
        for (int row = 1; row <= 6; ++row)
            if (const int share = GetTsl(row, stand), code = GetTslKod(row, stand); share > 0 && code > 0)
                trees += QStringLiteral("%1%\u00a0%2").arg(share).arg(KodTextFranObjekt(code, species));
        trees_->setText(between(trees));
        descriptions_->setText(codes(stand.BKOD, BeskrivningLista(plan)));
        measures_->setText(codes(stand.CUT, AtgardLista(plan)));
        diameter_->setText(Numbers::formatFixedSv(stand.DIAM / 10.0, 1)); // cm, as the stand window has it
    } catch (const std::exception& error) {
        Log(QStringLiteral("TFormSkogInfo.SetData.E: ") + QString::fromUtf8(error.what()));
    }
}

void TFormSkogInfo::closeEvent(QCloseEvent* event) {
    SaveFormPos(this);
    ClearMarkedStand();
    event->accept();
}

// ---- the mark -------------------------------------------------------------------------------------------------------

// Seen on every ground: a strong colour between two light edges.
void TFormSkogInfo::paintMark(QPainter& painter) const {
    if (!map_.mapPresent())
        return;
    std::vector<StandKey> stands;
    if (map_.forestMode() == TViewFormSkog::ForestMode::Selection)
        for (const QString& key : FormFilter().markedStands())
            stands.push_back(StandKey(key).main());
    if (marked_)
        stands.push_back(*marked_);
    if (stands.empty())
        return;
    QPainterPath outline;
    for (const StandKey& stand : stands)
        for (const KeyedArea& found : mapStore().areasWithKey({stand.bytes(), StandKey::length}))
            for (const Ring& ring : mapStore().find(found.area)->rings) {
                QPolygonF nodes;
                for (const Node node : ring.nodes)
                    if (!node.isMarker())
                        nodes << map_.graf().WindowToScreen(node);
                outline.addPolygon(nodes);
                outline.closeSubpath();
            }
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const auto draw = [&](const QColor& colour, double width) {
        painter.strokePath(outline, QPen(colour, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    };
    draw(QColor(255, 255, 255, 220), 7);
    draw(QColor(214, 0, 110), 3.5);
    painter.restore();
}

void TFormSkogInfo::KartMarkeraAVD(const StandKey& key, bool centre) {
    if (busy_ || !map_.mapPresent())
        return;
    marked_ = key.main();
    if (centre)
        if (const auto place = StandAreaWalk::numberPlace(*marked_); place && !map_.graf().visible().empty())
            map_.centre(*place);
    map_.canvas().viewport()->update();
}

void TFormSkogInfo::ClearMarkedStand() {
    marked_.reset();
    map_.canvas().viewport()->update();
}

// False after a message when the stand cannot be shown.
bool TFormSkogInfo::goTo(const StandKey& key) {
    TDataModule1& plan = plan_->data;
    const StandKey main = key.main();
    const auto filteredAway = [] { ShowInfo(QStringLiteral("Beståndet bort filtrerat.")); };
    if (FindHelaNyckel(main.text(), plan)) {
        if (plan.TableAVD.isFiltered() && main != key)
            filteredAway();
        return true;
    }
    if (plan.TableAVD.isFiltered() && RegisterWalk(plan.TableAVD).find(main.values()))
        filteredAway();
    else {
        QString number = main.part(StandKey::AVDNR);
        if (main.number(StandKey::AVDDEL))
            number += u'.' + main.part(StandKey::AVDDEL);
        QString text = QStringLiteral("Skifte %1 bestånd %2 saknas.").arg(main.part(StandKey::SKIFTE), number);
        if (main.propertyHead() != plan.PropertyKeyHead())
            text += QStringLiteral("\r\nYtan hör till en annan fastighet. \"Koppla karta mot register\" i menyn "
                                   "Inställningar ger kartans ytor denna fastighets nycklar.");
        ShowInfo(text);
    }
    return false;
}

void TFormSkogInfo::MusBehandla(Node at, bool selection) {
    if (selection && !FormFilter().isVisible())
        FormFilter().visa();
    const std::optional<StandKey> key = StandAreaWalk::at(at);
    if (!key || !plan_)
        return;
    const TFormMdiFplAvd* stands = map_.standWindow();
    if (stands && (stands->hasFault(TFormMdiFplAvd::FelSumma) || stands->hasFault(TFormMdiFplAvd::ForStortAvdrag))) {
        ShowWarning(QStringLiteral("Beståndet i beståndsfönstret har ett fel, som måste rättas innan ett annat bestånd "
                                   "kan visas."));
        return;
    }
    const std::optional<StandKey> before = marked_;
    try {
        KartMarkeraAVD(*key, false);
        const QScopedValueRollback busy(busy_, true);
        if (goTo(*key) && selection)
            FormFilter().ButtonMarkLaggTillClick();
        SetData();
    } catch (const std::exception& error) { // the stand that is left could not be stored
        Log(QStringLiteral("MusBehandla.E\"%1\"").arg(QString::fromUtf8(error.what())));
        marked_ = before;
        ShowError(QString::fromUtf8(error.what()));
    }
}
