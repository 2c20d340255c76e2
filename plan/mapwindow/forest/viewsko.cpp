#include "plan/mapwindow/forest/viewsko.h"

#include "plan/data/MainForm.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/Stands.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Pixelri.h"
#include "plan/mapwindow/bridge/SkapaNyKarta.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/forest/SkogInfo.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/stands/selection/FormFilter.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/MdiWindows.h"

bool viewsko::sameProperty(const TActProjPara& a, const TActProjPara& b) {
    return a.property == b.property && Paths::samePath(a.projectFolder, b.projectFolder);
}

TViewFormSkog::TViewFormSkog(QWidget* owner) : TVIEWFORM(owner), info_(new TFormSkogInfo(*this)) {
    PlanApp::onChange(this, [this] { info_->follow(plan()); });
}

TViewFormSkog::~TViewFormSkog() = default;

// The one in front goes before others that show the same property.
TFormMdiFplAvd* TViewFormSkog::standWindow() const {
    const auto shows = [this](const TFormMdiFplAvd* window) {
        return window && window->plan().isOpen() && viewsko::sameProperty(window->plan().project(), property());
    };
    if (shows(AktuelltAvdFonster()))
        return AktuelltAvdFonster();
    if (MainForm())
        for (QWidget* form : MainForm()->windows().forms())
            if (auto* window = qobject_cast<TFormMdiFplAvd*>(form); shows(window))
                return window;
    return nullptr;
}

PlanSession* TViewFormSkog::plan() const {
    if (const TFormMdiFplAvd* window = standWindow())
        return &window->session();
    PlanSession& current = PlanApp::current();
    return current.data.isOpen() && viewsko::sameProperty(current.data.project(), property()) ? &current : nullptr;
}

// ---- modes ----------------------------------------------------------------------------------------------------------

void TViewFormSkog::SetForestMode(ForestMode mode) {
    forest_ = mode;
    setStatus(0, mode == ForestMode::Stand       ? QStringLiteral("Bestånd")
                 : mode == ForestMode::Selection ? QStringLiteral("Urval")
                                                 : QStringLiteral("Ja ha"));
    showChanged();
}

void TViewFormSkog::showStands() {
    setPointerMode(PointerMode::Stands);
    TVIEWFORM::CloseToolWindows();
    SetForestMode(ForestMode::Stand);
    if (infoOn_) {
        info_->follow(plan());
        info_->show();
        info_->SetData();
    }
}

void TViewFormSkog::showSelection() {
    setPointerMode(PointerMode::Stands);
    TVIEWFORM::CloseToolWindows();
    SetForestMode(ForestMode::Selection);
    FormFilter().visa();
    connect(&FormFilter(), &TFormFilter::marked, canvas().viewport(), qOverload<>(&QWidget::update),
            Qt::UniqueConnection);
    canvas().viewport()->update();
    if (MainForm())
        MainForm()->UppdateraFilterKnapp();
}

void TViewFormSkog::toggleInfoWindow() {
    infoOn_ = !infoOn_;
    if (infoOn_)
        showStands();
    else
        info_->close();
}

void TViewFormSkog::StandWindowActivated() {
    if (forestMode() != ForestMode::Selection)
        info_->hide();
    if (forestMode() == ForestMode::None && !editSession().running())
        setPointerMode(PointerMode::Pan);
}

void TViewFormSkog::EndOperation() {
    TVIEWFORM::EndOperation();
    if (forestMode() != ForestMode::None)
        info_->ClearMarkedStand();
}

void TViewFormSkog::CloseToolWindows() {
    info_->hide();
    TVIEWFORM::CloseToolWindows();
    forest_ = ForestMode::None;
}

void TViewFormSkog::mapLoaded() {
    info_->follow(plan());
    rivysupport::WriteStartIni(property().property, property()); // map jobs from a terminal work on this one
    // Code 0 is for what is in work: stands that are drawn with it are passed over when the map is tied to the
    // register, and such lines bound no stand.
    if (int& code = toolState().code(ObjectType::Area); code == 0)
        code = StandAreaWalk::StandardYtkod();
    if (int& code = toolState().code(ObjectType::Line); code == 0)
        code = Pixelri::BoundaryCode().value_or(0);
    // Who opens the property's map wants to point at its stands.
    if (forestMode() == ForestMode::None)
        showStands();
    if (const TFormMdiFplAvd* stands = standWindow(); stands && stands->plan().TableAVD.position() != 0)
        info_->KartMarkeraAVD(StandKey::ofRecord(stands->plan().TableAVD.record()), false);
}

void TViewFormSkog::mapEmptied() {
    info_->follow(nullptr);
}

void TViewFormSkog::clicked(Node at, Qt::KeyboardModifiers) {
    if (forestMode() == ForestMode::None)
        return;
    followFile(); // the stand may have got another number
    info_->follow(plan());
    info_->MusBehandla(at, forestMode() == ForestMode::Selection);
}

// ---- viewsko --------------------------------------------------------------------------------------------------------

TViewFormSkog* viewsko::window() {
    return dynamic_cast<TViewFormSkog*>(ViewMain::window());
}

bool viewsko::OpenSkogKarta() {
    const TActProjPara property = PlanApp::current().project;
    if (!MapKeys::hasMap(property) && !SkapaNyKarta::offerMap(property))
        return false;
    TVIEWFORM& map = ViewMain::make();
    if (!map.openMap(property))
        return false;
    if (!map.isVisible() || map.isMinimized())
        bringToFront(&map);
    return true;
}

static QString stepKey() {
    return QStringLiteral("StegaViaBeståndsregister");
}

bool viewsko::stepsThroughRegister() {
    return Settings::boolean(Settings::root, stepKey(), true);
}

void viewsko::setStepsThroughRegister(bool on) {
    Settings::setBoolean(Settings::root, stepKey(), on);
}

static TDataModule1* openPlan() {
    PlanSession* session = viewsko::window() ? viewsko::window()->plan() : nullptr;
    return session ? &session->data : nullptr;
}

std::optional<StandKey> viewsko::shownStand() {
    TDataModule1* plan = openPlan();
    const QString key = plan ? HelaNyckel(*plan) : QString();
    return key.isEmpty() ? std::nullopt : std::optional(StandKey(key).main());
}

void viewsko::showStand(const StandKey& key) {
    if (TDataModule1* plan = openPlan())
        FindHelaNyckel(key.text(), *plan);
}

std::optional<StandKey> viewsko::freeStand(const StandKey& like) {
    TDataModule1* plan = openPlan();
    if (!plan)
        return {};
    int last = lastNumberOf(like.part(StandKey::SKIFTE), *plan);
    StandAreaWalk::eachRecord([&](const TAttriRec& record, int) {
        const StandKey key = StandKey::ofRecord(record.bytes());
        if (key.part(StandKey::SKIFTE) == like.part(StandKey::SKIFTE))
            last = std::max(last, key.number(StandKey::AVDNR));
        return false;
    });
    return like.with(StandKey::AVDNR, QString::number(last + 1)).set(StandKey::AVDDEL, u"0");
}

std::optional<StandKey> viewsko::stepStand(const StandKey& from, int direction) {
    if (!openPlan())
        return {};
    TDataModule1& plan = *openPlan();
    if (RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown); stepsThroughRegister() && walk.find(from.values())) {
        const auto number = [&] {
            const StandKey key = StandKey::ofRecord(walk.record());
            return key.part(StandKey::AVDNR) + u'.' + key.part(StandKey::AVDDEL);
        };
        const QString here = number();
        std::optional<StandKey> found;
        while (direction > 0 ? walk.next() : walk.previous()) {
            const QString there = number();
            if (there == here)
                continue;
            found = StandKey::ofRecord(walk.record());
            if (direction < 0) // the first record of its number
                while (walk.previous() && number() == there)
                    found = StandKey::ofRecord(walk.record());
            break;
        }
        if (found)
            FindHelaNyckel(found->text(), plan);
        if (found || direction < 0)
            return found;
    }
    const auto number = Numbers::parseInt(from.part(StandKey::AVDNR));
    if (!number || *number == -1)
        return {};
    const StandKey next = from.with(StandKey::AVDNR, QString::number(*number + direction));
    FindHelaNyckel(next.text(), plan);
    return next;
}
