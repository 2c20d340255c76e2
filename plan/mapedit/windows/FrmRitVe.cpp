#include "plan/mapedit/windows/FrmRitVe.h"

#include "maplib/definitions/LagraKod.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolPlace.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Passes.h"
#include "plan/mapedit/tools/PunYtLib.h"
#include "plan/mapedit/tools/YtPunktVerktyg.h"
#include "plan/mapedit/windows/FrmAttri.h"
#include "plan/mapedit/windows/FrmSkriv.h"
#include "plan/mapedit/windows/FrmSokText.h"
#include "plan/mapedit/windows/FrmYtpun.h"
#include "plan/mapedit/windows/GetObjekt.h"
#include "plan/mapedit/windows/KindIcon.h"
#include "plan/mapedit/windows/TextPanel.h"
#include "platform/base/Messages.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QShowEvent>
#include <QStylePainter>
#include <QToolButton>

namespace {

struct Kind {
    const char16_t *button, *hint, *all, *buffer;
};
constexpr std::array<Kind, Codes::types> kinds{{
    {u"SpeedButtonMantypPkt", u"Rita punkter", u"Alla punkter", u"Punkt bufferten"},
    {u"SpeedButtonMantypLin", u"Rita linjer", u"Alla linjer", u"Linje bufferten"},
    {u"SpeedButtonMantypYta", u"Rita ytor", u"Alla ytor", u"Yt bufferten"},
    {u"SpeedButtonMantypTxt", u"Rita text", u"Alla texter", u"Text bufferten"},
    {u"SpeedButtonMantypSym", u"Rita symbol", u"Alla symboler", u"Symbol bufferten"},
}};

QString u(const char16_t* text) {
    return QString::fromUtf16(text);
}

// Shows how the chosen code looks when it is closed, too.
class CodeBox : public QComboBox {
public:
    using QComboBox::QComboBox;
    QSize sizeHint() const override { return {260, QComboBox::sizeHint().height()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override {
        const QVariant type = currentData(FrmGetOb::CodeDelegate::Type);
        if (!type.isValid())
            return QComboBox::paintEvent(event);
        QStylePainter painter(this);
        QStyleOptionComboBox box;
        initStyleOption(&box);
        painter.drawComplexControl(QStyle::CC_ComboBox, box);
        const QRect place = style()->subControlRect(QStyle::CC_ComboBox, &box, QStyle::SC_ComboBoxEditField, this);
        painter.setOpacity(isEnabled() ? 1 : 0.6);
        FrmGetOb::DrawCodeItem(painter, ObjectType(type.toInt()), currentData().toInt(), place.adjusted(0, 1, 0, -1));
    }
};

} // namespace

TFormRitaVerktyg::TFormRitaVerktyg(QWidget* parent) : TFormGrundKnappMeny(parent) {
    setObjectName(QStringLiteral("FormRitaVerktyg"));
    askTransform() = FrmSkriv::EditTransform;
    YtPunkt::askParameters() = FrmYtpun::EditParameters;
    askCode = chooseReplacement;
    buildTop();
    function_[size_t(ObjectType::Text)] = RivData::DrawOptions().textToolsExtended;
    showKind(toolState().kind);
}

void TFormRitaVerktyg::buildTop() {
    auto* rows = new QVBoxLayout(this);
    auto* top = new QHBoxLayout;
    top->setSpacing(2);
    auto* group = new QButtonGroup(this);
    for (size_t i = 0; i < kinds.size(); ++i) {
        QToolButton* button = kinds_[i] = new QToolButton(this);
        button->setObjectName(u(kinds[i].button));
        button->setToolTip(u(kinds[i].hint));
        button->setAccessibleName(u(kinds[i].hint));
        button->setIcon(kindIcon(ObjectType(i), palette()));
        button->setCheckable(true);
        group->addButton(button);
        connect(button, &QToolButton::clicked, this, [this, i] {
            finish();
            showKind(ObjectType(i));
        });
        top->addWidget(button);
    }
    attributes_ = new QToolButton(this);
    attributes_->setObjectName(QStringLiteral("SpeedButtonAttribut"));
    attributes_->setText(QStringLiteral("Attri"));
    attributes_->setCheckable(true);
    connect(attributes_, &QToolButton::toggled, this, &TFormRitaVerktyg::showAttributes);
    top->addStretch();
    top->addWidget(attributes_);
    rows->addLayout(top);

    codes_ = new CodeBox(this);
    codes_->setObjectName(QStringLiteral("ComboBoxManer"));
    codes_->setMaxVisibleItems(12);
    connect(codes_, &QComboBox::activated, this, [this] {
        codeSelected();
        pointerModeSet();
    });
    rows->addWidget(codes_);

    auto* buttons = new QHBoxLayout;
    reset_ = new QPushButton(QStringLiteral("Återställ"), this);
    reset_->setObjectName(QStringLiteral("BitBtnAterstall"));
    connect(reset_, &QPushButton::clicked, this, &TFormRitaVerktyg::finish);
    buffer_ = new QPushButton(QStringLiteral("Bufferten"), this);
    buffer_->setObjectName(QStringLiteral("BitBtnBuffert"));
    buffer_->setToolTip(QStringLiteral("Hämta bufferten"));
    connect(buffer_, &QPushButton::clicked, this, [this] { fetchBuffer(true); });
    search_ = new QPushButton(QStringLiteral("Sök"), this);
    search_->setObjectName(QStringLiteral("ButtonSokText"));
    search_->setToolTip(QStringLiteral("Sök text"));
    connect(search_, &QPushButton::clicked, this, &TFormRitaVerktyg::searchTexts);
    for (QPushButton* button : {reset_, buffer_, search_}) {
        button->setAutoDefault(false);
        buttons->addWidget(button);
    }
    rows->addLayout(buttons);

    text_ = new TextPanel(this);
    text_->finish = [this] { finish(); };
    text_->comeForward = [this] {
        comeBack();
        show();
        activateWindow();
    };
    rows->addWidget(text_);

    functions_ = new QComboBox(this);
    functions_->setObjectName(QStringLiteral("ComboBoxFunktion"));
    functions_->setMaxVisibleItems(12);
    connect(functions_, &QComboBox::activated, this, [this] {
        finish();
        function_[size_t(kind())] = functions_->currentData().toInt();
        layTextsOut();
        showCentre();
        runPass();
        pointerModeSet();
        fit();
    });
    rows->addWidget(functions_);
    auto* centre = new QHBoxLayout;
    centreText_ = new QLabel(QStringLiteral("&Mittlinje:"), this);
    centre_ = new QComboBox(this);
    centre_->setObjectName(QStringLiteral("ComboBoxMittlinje"));
    centre_->setToolTip(QStringLiteral("Vad som ritas mitt i en dubbellinje"));
    centreText_->setBuddy(centre_);
    centre->addWidget(centreText_);
    centre->addWidget(centre_, 1);
    rows->addLayout(centre);
    connect(centre_, &QComboBox::activated, this, [this] {
        if (pass() && pass()->parallel >= 0)
            toolState().parallels[size_t(pass()->parallel)].centre = centre_->currentData().toInt();
    });
    rows->addWidget(buttonPanel());
    rows->addStretch();
}

ObjectType TFormRitaVerktyg::kind() const {
    return toolState().kind;
}

const Pass* TFormRitaVerktyg::pass() const {
    return Passes::find(kind(), function_[size_t(kind())]);
}

// ---- what is shown ----

void TFormRitaVerktyg::showKind(ObjectType kind) {
    if (editSession().running()) {
        Meny::ShowError(QStringLiteral("Editeringen avslutas"));
        kinds_[size_t(this->kind())]->setChecked(true);
        return;
    }
    toolState().kind = kind;
    kinds_[size_t(kind)]->setChecked(true);
    setWindowTitle(u(kinds[size_t(kind)].hint));
    const bool texts = kind == ObjectType::Text || kind == ObjectType::Symbol;
    text_->setVisible(texts);
    search_->setVisible(kind == ObjectType::Text);
    if (searchWindow_ && kind != ObjectType::Text)
        searchWindow_->close();
    text_->setSelected(false);
    fillCodes();
    fillFunctions();
    layTextsOut();
    showCentre();
    runPass();
    pointerModeSet();
    update();
    fit();
}

QPoint TFormRitaVerktyg::placeBelow(const QWidget& other) const {
    const QRect screen = this->screen()->availableGeometry(), tools = frameGeometry();
    const QSize size = other.frameGeometry().size();
    if (screen.bottom() - tools.bottom() >= size.height())
        return {x(), tools.bottom() + 1};
    // Without room there, beside the tools: they say what the mouse buttons do.
    const bool right = screen.right() - tools.right() >= size.width();
    return {right ? tools.right() + 1 : std::max(screen.left(), tools.left() - size.width()),
            std::max(screen.top(), std::min(tools.top(), screen.bottom() + 1 - size.height()))};
}

// Each kind has its own height; the attributes stay below.
void TFormRitaVerktyg::fit() {
    const bool below = attributeWindow_ && attributeWindow_->x() == x() && attributeWindow_->y() > y();
    for (QWidget* panel : {static_cast<QWidget*>(text_), buttonPanel()})
        panel->layout()->activate(); // or its hidden rows still count
    adjustSize();
    if (below)
        attributePlace_->put();
}

// Double lines may have a line of their own in the middle.
void TFormRitaVerktyg::showCentre() {
    const int setting = pass() ? pass()->parallel : -1;
    centreText_->setVisible(setting >= 0);
    centre_->setVisible(setting >= 0);
    if (setting < 0)
        return;
    const int code = toolState().parallels[size_t(setting)].centre;
    FrmGetOb::FillCodes(*centre_, ObjectType::Line, FrmGetOb::DefinedAndSelected, code);
    centre_->insertItem(0, QStringLiteral("Ingen"), -1);
    centre_->setCurrentIndex(std::max(0, centre_->findData(code)));
}

// Texts have a name in the register in all functions but "Normalt".
void TFormRitaVerktyg::layTextsOut() {
    if (kind() != ObjectType::Text && kind() != ObjectType::Symbol)
        return;
    if (LagraTxt::Modes().attributeMode == 2 && function_[size_t(kind())] == 0) { // all have one there
        function_[size_t(kind())] = 1;
        fillFunctions();
    }
    const bool named = function_[size_t(kind())] > 0;
    if (!named)
        toolState().lettering(kind() == ObjectType::Symbol).group.clear();
    text_->showKind(kind() == ObjectType::Symbol, named);
}

void TFormRitaVerktyg::fillCodes() {
    listed_ = kind();
    FrmGetOb::FillCodes(*codes_, listed_, FrmGetOb::DefinedAndSelected, toolState().code(listed_));
    if (codes_->count() == 0) {
        if (isVisible())
            Meny::ShowError(u(kinds[size_t(listed_)].all) +
                            QStringLiteral(" är bort selekterade.\r\nAlt. inga definierade i aktuell manérfil."));
        return;
    }
    if (codes_->currentIndex() < 0)
        codes_->setCurrentIndex(0);
    codeSelected();
}

void TFormRitaVerktyg::fillFunctions() {
    functions_->clear();
    std::vector<const Pass*> rows;
    for (const Pass& pass : Passes::all())
        if (pass.kind == kind() && (pass.function != Passes::codeAreas || LagraKod::HasAttributeDefs()))
            rows.push_back(&pass);
    std::sort(rows.begin(), rows.end(), [](const Pass* a, const Pass* b) { return a->function < b->function; });
    for (const Pass* pass : rows)
        functions_->addItem(Passes::caption(*pass), pass->function);
    const int chosen = functions_->findData(function_[size_t(kind())]);
    functions_->setCurrentIndex(std::max(chosen, 0));
    if (chosen < 0 && !rows.empty())
        function_[size_t(kind())] = rows.front()->function;
}

void TFormRitaVerktyg::selectCode(ObjectType type, int code) {
    if (type != listed_) {
        listed_ = type;
        FrmGetOb::FillCodes(*codes_, type, FrmGetOb::DefinedAndSelected, code);
    }
    codes_->setCurrentIndex(codes_->findData(code));
}

void TFormRitaVerktyg::codeSelected() {
    takeCode();
    if (attributeWindow_ && attributeWindow_->isVisible())
        attributeWindow_->ShowAttributes(listed_, toolState().code(listed_), false);
}

void TFormRitaVerktyg::takeCode() {
    if (codes_->currentIndex() >= 0)
        toolState().code(listed_) = codes_->currentData().toInt();
    if (text_->isVisibleTo(this))
        text_->showStyle();
    update();
}

void TFormRitaVerktyg::update() {
    buffer_->setEnabled(!editSession().running() && deletedObjects().has(kind()));
    attributes_->setVisible(LagraKod::HasAttributeDefs());
}

QString TFormRitaVerktyg::statusText() const {
    if (movesLabel_)
        return QStringLiteral("Flytta koden på kartan");
    QString text = windowTitle() + QStringLiteral(" - ");
    if (function_[size_t(kind())] > 0 && pass())
        text += Passes::caption(*pass()) + QStringLiteral(" - ");
    if (codes_->currentIndex() < 0)
        return text;
    constexpr int name = 26;
    const int code = codes_->currentData().toInt();
    if (attributeWindow_ && attributeWindow_->isVisible())
        if (const AttributeRecords* records = toolState().current.attributes(listed_))
            if (const QString shown = LagraKod::ShortTextOf(*records, listed_, code); !shown.isEmpty())
                return text + shown;
    return text + QString::number(code) + u' ' + LagraMan::GetDefinitionName(listed_, code).left(name);
}

void TFormRitaVerktyg::definitionsRead() {
    fillCodes();
    update();
}

// ---- the map window's calls ----

void TFormRitaVerktyg::pointerModeSet() {
    if (MapView* view = mapView())
        view->setStatus(1, {});
    showStatus();
}

void TFormRitaVerktyg::showStatus() const {
    if (MapView* view = mapView())
        view->setStatus(0, statusText());
}

void TFormRitaVerktyg::finish() {
    if (editSession().running())
        return editSession().stop();
    if (mapView())
        mapView()->pointTo({});
    text_->setSelected(false);
    if (std::exchange(movesLabel_, false))
        pointerModeSet();
    if (attributeWindow_)
        attributeWindow_->EndEditing();
    update();
}

void TFormRitaVerktyg::mapClicked(Node at) {
    if (!isVisible())
        return show();
    if (movesLabel_)
        return moveLabel(at);
    inputWithoutClick();
}

void TFormRitaVerktyg::inputWithoutClick() {
    const Pass* chosen = pass();
    if (!chosen || codes_->count() == 0)
        return;
    const ObjectType type = kind();
    if (!RivData::IsCodeSelected(type, toolState().code(type))) // hidden meanwhile
        return fillCodes();
    if (!mapMayChange())
        return;
    if (MapView* view = mapView()) {
        view->pointTo({});
        view->setStatus(1, {}); // what the tool says there stands until the next one begins
    }
    text_->setSelected(false);
    showWhatAreasGet();
    lock(true);
    edit([&](ToolIo& io) {
        const auto unlock = qScopeGuard([&] { lock(false); });
        chosen->run(io, toolState().code(type));
    });
    if (listed_ != kind())
        fillCodes();
    else
        takeCode(); // the attributes stay: the next object gets them, too
    fillFunctions();
    runPass();
    if (isVisible()) // else a command chosen meanwhile has closed it
        showStatus();
    text_->showSelected();
    const auto next = std::exchange(toolState().afterwards, ToolState::Afterwards::Nothing);
    if (next == ToolState::Afterwards::NewText)
        text_->beginNew();
    else if (next == ToolState::Afterwards::EditText)
        text_->openForm();
}

void TFormRitaVerktyg::showWhatAreasGet() {
    if (kind() == ObjectType::Area && function_[size_t(kind())] == Passes::codeAreas)
        attributes_->setChecked(true);
}

// With nobody to ask: the buttons say what they would do.
void TFormRitaVerktyg::runPass() {
    showWhatAreasGet();
    if (const Pass* chosen = pass())
        idle([&](ToolIo& io) { chosen->run(io, toolState().code(kind())); });
}

void TFormRitaVerktyg::lock(bool running) {
    for (QToolButton* button : kinds_)
        button->setEnabled(!running);
    for (QWidget* control : std::initializer_list<QWidget*>{codes_, functions_, attributes_})
        control->setEnabled(!running);
    buffer_->setEnabled(!running && deletedObjects().has(kind()));
}

void TFormRitaVerktyg::codeChosen(ObjectType type, int code) {
    if (code < 0)
        return;
    selectCode(type, code);
    if (type == ObjectType::Text || type == ObjectType::Symbol)
        text_->load();
    if (attributeWindow_ && attributeWindow_->isVisible())
        attributeWindow_->ShowAttributes(type, code, true);
    showStatus();
}

void TFormRitaVerktyg::objectMade(ObjectType type) {
    text_->setSelected(type == ObjectType::Text || type == ObjectType::Symbol);
    if (attributeWindow_)
        attributeWindow_->ApplyToObject(type);
}

void TFormRitaVerktyg::showAttributes(bool shown) {
    if (!attributeWindow_ && shown) {
        attributeWindow_ = new TfmAttribut(this);
        attributeWindow_->moveLabel = [this] { BeginMoveLabel(); };
        attributeWindow_->finish = [this] { finish(); };
        attributeWindow_->closed = [this] { attributes_->setChecked(false); };
        attributePlace_ = new ToolPlace(attributeWindow_, [this] { return placeBelow(*attributeWindow_); });
    }
    if (!attributeWindow_)
        return;
    if (shown)
        attributeWindow_->ShowAttributes(kind(), toolState().code(kind()), false);
    attributeWindow_->setVisible(shown);
}

void TFormRitaVerktyg::searchTexts() {
    if (!searchWindow_) {
        searchWindow_ = new TFormSokText(this);
        new ToolPlace(searchWindow_, [this] { return placeBelow(*searchWindow_); });
        searchWindow_->finish = [this] { finish(); };
        searchWindow_->showCurrent = [this](int code) {
            selectCode(ObjectType::Text, code);
            codeSelected();
            text_->load();
            pointerModeSet();
        };
    }
    searchWindow_->show();
    searchWindow_->activateWindow();
}

// ---- the label of an area ----

void TFormRitaVerktyg::BeginMoveLabel() {
    const AttributeRecords* records = toolState().current.attributes(ObjectType::Area);
    if (!records || records->empty())
        return;
    movesLabel_ = true;
    pointerModeSet();
    if (mapView())
        mapView()->pointTo(records->front().anchor);
    activateWindow();
}

void TFormRitaVerktyg::moveLabel(Node to) {
    if (!mapMayChange())
        return;
    MapEdit edit;
    Area* area = edit.change(toolState().current.area);
    if (!area || area->attributes.empty())
        return;
    area->attributes.front().anchor = to;
    if (carryOut(edit) && mapView())
        mapView()->pointTo(to);
}

// ---- "Bufferten" ----

void TFormRitaVerktyg::fetchBuffer(bool ask) {
    Answer line = Answer::No;
    if (ask)
        line = messages().ask(QStringLiteral("Vill Du få upp gummisnudd till objektet?"), Answer::No, true);
    if (line == Answer::Cancel || !mapMayChange())
        return;
    const int code = toolState().code(kind());
    DeletedObjects& deleted = deletedObjects();
    std::optional<TextGroup>& text = deleted.groups[kind() == ObjectType::Symbol];
    Node at;
    MapChange change;
    if (deleted.has(kind()))
        switch (kind()) {
        case ObjectType::Point:
            at = deleted.point->at;
            change.add(code, *std::exchange(deleted.point, {}));
            break;
        case ObjectType::Line:
            at = deleted.line->nodes.front();
            change.add(code, *std::exchange(deleted.line, {}));
            break;
        case ObjectType::Area:
            at = deleted.area->rings.front().nodes.front();
            change.add(code, *std::exchange(deleted.area, {}));
            break;
        case ObjectType::Text:
        case ObjectType::Symbol:
            at = text->placements.front().anchor;
            change.add(kind(), code, *std::exchange(text, {}));
            break;
        }
    const bool fetched = !change.empty() && change.commit();
    if (fetched && (kind() == ObjectType::Text || kind() == ObjectType::Symbol))
        text_->load();
    update();
    Meny::ShowStatus(u(kinds[size_t(kind())].buffer) + (fetched ? QStringLiteral(" ritad.") : QStringLiteral(" tom.")));
    if (!fetched || !mapView())
        return;
    if (line == Answer::Yes)
        mapView()->pointTo(at);
}

// ---- command words ----

void TFormRitaVerktyg::chooseFunction(ObjectType kind, int function) {
    function_[size_t(kind)] = function;
    showKind(kind);
    show();
}

bool TFormRitaVerktyg::ExecuteCommand(const QString& word, int code) {
    const bool byClick = word == QStringLiteral("#HAMTABUFFERT_FORM");
    if (byClick || word == QStringLiteral("#HAMTABUFFERT")) {
        finish();
        fetchBuffer(byClick);
        return true;
    }
    const bool drawing =
        word == QStringLiteral("#RITPUNKT") || word == QStringLiteral("#RITLINJE") || word == QStringLiteral("#RITYT");
    if (word == QStringLiteral("#SKRIVNR") || (drawing && code < -1)) {
        finish();
        const auto choice = Passes::byWord(word, kind());
        chooseCode(choice ? choice->kind : kind(), code < -1 ? -code : 0);
        return true;
    }
    const auto choice = Passes::byWord(word, kind());
    if (!choice)
        return false;
    finish();
    if (Codes::valid(choice->kind, code))
        toolState().code(choice->kind) = code;
    chooseFunction(choice->kind, choice->function);
    return true;
}

// "Välj kod", which may also lead to another kind.
void TFormRitaVerktyg::chooseCode(ObjectType type, int code) {
    CodeChoice choice{.type = type, .from = code};
    if (!chooseCodes(choice, this))
        return;
    toolState().code(choice.type) = choice.from;
    const bool texts = choice.type == ObjectType::Text || choice.type == ObjectType::Symbol;
    chooseFunction(choice.type, choice.type == kind() ? function_[size_t(choice.type)] : texts ? 1 : 0);
}

void TFormRitaVerktyg::showEvent(QShowEvent* event) {
    TFormGrundKnappMeny::showEvent(event);
    if (event->spontaneous())
        return;
    definitionsRead();
    runPass(); // the attributes went with the window
}

void TFormRitaVerktyg::closeEvent(QCloseEvent* event) {
    finish();
    attributes_->setChecked(false);
    if (searchWindow_)
        searchWindow_->close();
    TFormGrundKnappMeny::closeEvent(event);
}
