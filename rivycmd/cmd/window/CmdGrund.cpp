#include "rivycmd/cmd/window/CmdGrund.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/settings/CmdOppna.h"
#include "maplib/dialogs/settings/CmdSpara.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/SectionMerge.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QToolButton>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

template <class Widget, class... Args> Widget* named(const QString& name, Args&&... args) {
    auto* made = new Widget(std::forward<Args>(args)...);
    made->setObjectName(name);
    return made;
}

QString linkKind(char run, char letter) { // "Kf"
    return QString(QLatin1Char(run)) + QLatin1Char(letter);
}

} // namespace

TfmCmdGrund::TfmCmdGrund(char run, const QString& caption, const QString& helpTopic, QWidget* parent)
    : TfmGrundIns(caption, helpTopic, parent), text_(run) {
    const auto action = [this](QMenu* menu, QAction* before, const char* name, const QString& text, auto run) {
        auto* made = new QAction(text, this);
        made->setObjectName(QString::fromLatin1(name));
        connect(made, &QAction::triggered, this, run);
        menu->insertAction(before, made);
        return made;
    };
    MenuOppnaLank = action(MenuArkiv, MenuStang, "MenuOppnaLank", QStringLiteral("Öppna &länk..."),
                           [this] { MenuOppnaLankClick(); });
    MenuSparaLank = action(MenuArkiv, MenuStang, "MenuSparaLank", QStringLiteral("Spara län&k..."),
                           [this] { MenuSparaLankClick(); });
    MenuArkiv->insertSeparator(MenuStang);
    MenuStyrRubriker = action(MenuArkiv, MenuStang, "MenuStyrRubriker", QStringLiteral("Styr &rubriker..."),
                              [this] { MenuStyrRubrikerClick(); });
    MenuArkiv->insertSeparator(MenuStang);
    auto* view = new QMenu(QStringLiteral("&Visa"), this);
    view->setObjectName(QStringLiteral("MenuVisa"));
    menuBar->insertMenu(menuBar->actions().last(), view);
    MenuMultiplaAvsnitt = action(view, nullptr, "MenuMultiplaAvsnitt", QStringLiteral("&Multipla avsnitt"), [this] {
        storeAll();
        showSections(!multiple());
    });
    MenuVisaSomText =
        action(view, nullptr, "MenuVisaSomText", QStringLiteral("&Visa som text"), [this] { MenuVisaSomTextClick(); });
    MenuMultiplaAvsnitt->setCheckable(true);
    MenuVisaSomText->setCheckable(true);

    PanelMultipel = named<QWidget>(QStringLiteral("PanelMultipel"));
    ListViewMultipel = named<QTreeWidget>(QStringLiteral("ListViewMultipel"));
    ListViewMultipel->setRootIsDecorated(false);
    ListViewMultipel->setHeaderLabels({QStringLiteral("Avsnitt"), QStringLiteral("Notering/Länk")});
    ComboBoxLaggTillPara = named<QComboBox>(QStringLiteral("ComboBoxLaggTillPara"));
    ButtonLaggTillPara = named<QPushButton>(QStringLiteral("ButtonLaggTillPara"), QStringLiteral("Lägg till"));
    ButtonTaBortPara = named<QPushButton>(QStringLiteral("ButtonTaBortPara"), QStringLiteral("Ta bort"));
    BitBtnUppPara = named<QToolButton>(QStringLiteral("BitBtnUppPara"));
    BitBtnNerPara = named<QToolButton>(QStringLiteral("BitBtnNerPara"));
    BitBtnUppPara->setArrowType(Qt::UpArrow);
    BitBtnUppPara->setToolTip(QStringLiteral("Upp"));
    BitBtnNerPara->setArrowType(Qt::DownArrow);
    BitBtnNerPara->setToolTip(QStringLiteral("Ner"));
    for (QPushButton* button : {ButtonLaggTillPara, ButtonTaBortPara})
        button->setAutoDefault(false);
    auto* left = new QVBoxLayout(PanelMultipel);
    left->setContentsMargins(0, 0, 0, 0);
    left->addWidget(ListViewMultipel, 1);
    auto* adding = new QHBoxLayout;
    adding->addWidget(ComboBoxLaggTillPara, 1);
    adding->addWidget(ButtonLaggTillPara);
    left->addLayout(adding);
    auto* moving = new QHBoxLayout;
    moving->addWidget(ButtonTaBortPara);
    moving->addStretch();
    moving->addWidget(BitBtnUppPara);
    moving->addWidget(BitBtnNerPara);
    left->addLayout(moving);
    PanelMultipel->setFixedWidth(280);
    PanelMultipel->hide();

    PageControl1 = named<QTabWidget>(QStringLiteral("PageControl1"));
    auto* row = new QHBoxLayout;
    row->addWidget(PanelMultipel);
    row->addWidget(PageControl1, 1);
    body->addLayout(row, 1);
    BitBtnOk = named<QPushButton>(QStringLiteral("BitBtnOk"), QStringLiteral("Ok"));
    BitBtnAvbryt = named<QPushButton>(QStringLiteral("BitBtnAvbryt"), QStringLiteral("Avbryt"));
    for (QPushButton* button : {BitBtnOk, BitBtnAvbryt}) {
        button->setAutoDefault(false);
        button->hide();
        bottom->addWidget(button);
    }
    MemoNotering = named<QPlainTextEdit>(QStringLiteral("MemoNotering"));
    addPage('n', QStringLiteral("Notering"), QStringLiteral("Notering"), QStringLiteral("#NOTERING"), nullptr);

    connect(BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(BitBtnAvbryt, &QPushButton::clicked, this, &TfmCmdGrund::reject);
    connect(ListViewMultipel, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (!filling_ && item)
            chooseSection(ListViewMultipel->indexOfTopLevelItem(item));
    });
    connect(ButtonLaggTillPara, &QPushButton::clicked, this, &TfmCmdGrund::ButtonLaggTillParaClick);
    connect(ButtonTaBortPara, &QPushButton::clicked, this, &TfmCmdGrund::ButtonTaBortParaClick);
    connect(BitBtnUppPara, &QToolButton::clicked, this, [this] { moveSection(-1); });
    connect(BitBtnNerPara, &QToolButton::clicked, this, [this] { moveSection(1); });
    connect(PageControl1, &QTabWidget::currentChanged, this, [this] {
        // What is wrong must be mended first: the file could not be saved.
        QWidget* wrong = filling_ ? nullptr : faults_.first();
        for (const auto& page : pages_)
            if (wrong && page->tab->isAncestorOf(wrong) && page->tab != PageControl1->currentWidget())
                PageControl1->setCurrentWidget(page->tab);
        updateButtons();
    });
}

void TfmCmdGrund::addPage(char letter, const QString& name, const QString& caption, const QString& heading,
                          SettingsPage* page) {
    auto made = std::make_unique<TSectionPage>();
    TSectionPage* row = made.get();
    row->letter = letter;
    row->caption = caption;
    row->heading = heading;
    row->page = page;
    row->tab = named<QWidget>(QStringLiteral("TabSheet") + name);
    auto* column = new QVBoxLayout(row->tab);
    if (page) {
        auto* head = new QHBoxLayout;
        auto* label = new QLabel(QStringLiteral("N&otering:"));
        row->note = named<QLineEdit>(QStringLiteral("Edit%1Notering").arg(name));
        label->setBuddy(row->note);
        row->unlink =
            named<QPushButton>(QStringLiteral("Button%1Upphav").arg(name), QStringLiteral("Upphäv länk till"));
        row->unlink->setAutoDefault(false);
        row->link = named<QLabel>(QStringLiteral("Label%1LankTill").arg(name));
        head->addWidget(label);
        head->addWidget(row->note, 1);
        head->addWidget(row->unlink);
        head->addWidget(row->link);
        column->addLayout(head);
        column->addWidget(page, 1);
        row->unlink->hide();
        row->link->hide();
        page->changed = [this, row] { touch(*row); };
        connect(row->note, &QLineEdit::textEdited, this, [this, row] { touch(*row); });
        connect(row->unlink, &QPushButton::clicked, this, [this, row] { ButtonUpphavClick(*row); });
    } else {
        row->note = nullptr;
        row->unlink = nullptr;
        row->link = nullptr;
        column->addWidget(MemoNotering, 1);
        connect(MemoNotering, &QPlainTextEdit::textChanged, this, [this, row] { touch(*row); });
    }
    PageControl1->addTab(row->tab, caption);
    ComboBoxLaggTillPara->addItem(caption);
    pages_.push_back(std::move(made));
}

bool TfmCmdGrund::EditFile(QString& spec) {
    SetSettingsFile(true, QString(QLatin1Char(text_.run)) + u'_', spec);
    PageControl1->setCurrentIndex(std::min(1, PageControl1->count() - 1));
    UbeUtils::ExecForm(*this);
    spec = settingsName();
    return !spec.isEmpty();
}

bool TfmCmdGrund::EditSections(char front, QStringList& lines) {
    dialog_ = true;
    menuBar->hide();
    PanelBottomRight->hide();
    BitBtnOk->show();
    BitBtnOk->setDefault(true);
    BitBtnAvbryt->show();
    text_ = SettingsText(text_.run, lines);
    showSections(false);
    if (TSectionPage* page = pageOf(front))
        PageControl1->setCurrentWidget(page->tab);
    if (!UbeUtils::ExecForm(*this))
        return false;
    lines = text().lines();
    return true;
}

// ---- sections and pages ----

TfmCmdGrund::TSectionPage* TfmCmdGrund::pageOf(char letter) {
    for (const auto& page : pages_)
        if (page->letter == letter)
            return page.get();
    return nullptr;
}

TfmCmdGrund::TSectionPage& TfmCmdGrund::front() {
    for (const auto& page : pages_)
        if (page->tab == PageControl1->currentWidget())
            return *page;
    return *pages_.front();
}

bool TfmCmdGrund::needsList() const {
    QString letters;
    for (const SettingsSection& section : text_.sections) {
        if (letters.contains(QLatin1Char(section.letter)))
            return true;
        letters += QLatin1Char(section.letter);
    }
    return false;
}

void TfmCmdGrund::setLines(const QStringList& lines) {
    text_ = SettingsText(text_.run, lines);
    if (lines.isEmpty())
        for (const auto& page : pages_) {
            filling_ = true;
            if (page->page)
                page->page->setLines({});
            filling_ = false;
            text_.sections.push_back(
                {page->letter, page->heading, {}, {}, page->page ? page->page->lines() : QStringList{{}}});
        }
    MenuVisaSomText->setChecked(!text_.before.isEmpty()); // keys above all headings have no page
    showSections(needsList());
}

void TfmCmdGrund::showSections(bool asList) {
    PanelMultipel->setVisible(asList && !asText());
    filling_ = true;
    MemoNotering->setFont(asText() ? QFontDatabase::systemFont(QFontDatabase::FixedFont) : font());
    MemoNotering->setLineWrapMode(asText() ? QPlainTextEdit::NoWrap : QPlainTextEdit::WidgetWidth);
    filling_ = false;
    if (asText()) {
        filling_ = true;
        MemoNotering->setPlainText(text_.lines().join(u'\n'));
        filling_ = false;
    } else if (asList) {
        fillList(0);
        chooseSection(0);
    } else {
        for (const auto& page : pages_)
            show(*page, text_.find(page->letter));
    }
    showTabs();
    checkPages();
}

void TfmCmdGrund::showTabs() {
    filling_ = true;
    const QWidget* shown = PageControl1->currentWidget();
    for (const auto& page : pages_) {
        const bool visible = asText() ? !page->page : multiple() ? page->tab == shown : page->page || !dialog_;
        PageControl1->setTabVisible(PageControl1->indexOf(page->tab), visible);
    }
    if (asText())
        PageControl1->setCurrentWidget(pages_.front()->tab);
    filling_ = false;
}

void TfmCmdGrund::show(TSectionPage& page, int section) {
    filling_ = true;
    page.section = section;
    page.touched = false;
    const SettingsSection none, &shown = section < 0 ? none : text_.sections[std::size_t(section)];
    const bool linked = !shown.link.isEmpty();
    if (!page.page) {
        MemoNotering->setPlainText(shown.lines.join(u'\n').trimmed());
    } else {
        page.note->setText(shown.note);
        page.unlink->setVisible(linked);
        page.link->setVisible(linked);
        page.page->setEnabled(!linked);
        page.note->setEnabled(!linked);
        linked ? showLink(page) : page.page->setLines(shown.lines);
        page.page->several = needsList();
        page.written = page.page->lines();
    }
    filling_ = false;
}

void TfmCmdGrund::showLink(TSectionPage& page) {
    const QString spec = text_.sections[std::size_t(page.section)].link;
    const auto [level, name] = ProjUtil::ParseSpec(spec);
    page.link->setText(ProjUtil::LevelName(level) + u' ' + name);
    page.link->setToolTip(QStringLiteral("OBS! Ändringar i länkar sparas ej."));
    const Text::Lines file = CmdPUtil::ReadSettings(ProjUtil::SettingsFilePath(linkKind(text_.run, page.letter), spec));
    if (!file.ok)
        messages().error(QStringLiteral("Kunde ej öppna länken ") + spec);
    const SettingsText linked(text_.run, file.lines);
    page.page->setLines(linked.sections.empty() ? linked.before : linked.sections.front().lines);
}

void TfmCmdGrund::touch(TSectionPage& page) {
    if (filling_)
        return;
    page.touched = true;
    checkPages();
    MarkChanged();
}

void TfmCmdGrund::store(TSectionPage& page) {
    if (!std::exchange(page.touched, false) || asText())
        return;
    if (page.section < 0) { // a new section, in the pages' order
        const auto place = [&](char letter) {
            return std::find_if(pages_.begin(), pages_.end(), [&](const auto& p) { return p->letter == letter; });
        };
        const auto at = std::find_if(text_.sections.begin(), text_.sections.end(), [&](const SettingsSection& section) {
            return place(section.letter) > place(page.letter);
        });
        page.section = int(at - text_.sections.begin());
        text_.sections.insert(at, {page.letter, page.heading, {}, {}, {}});
        for (const auto& other : pages_)
            if (other.get() != &page && other->section >= page.section)
                ++other->section;
    }
    SettingsSection& section = text_.sections[std::size_t(page.section)];
    if (!page.page) {
        section.lines = MemoNotering->toPlainText().split(u'\n') + QStringList{{}};
        return;
    }
    section.note = page.note->text().trimmed();
    page.page->several = needsList();
    if (!section.link.isEmpty())
        return;
    const QStringList now = page.page->lines();
    section.lines = keepsText && !section.lines.isEmpty() ? SectionMerge::merge(section.lines, page.written, now) : now;
    page.written = now;
}

void TfmCmdGrund::storeAll() {
    storeCell();
    for (const auto& page : pages_)
        store(*page);
}

SettingsText TfmCmdGrund::text() {
    if (asText())
        return SettingsText(text_.run, MemoNotering->toPlainText().split(u'\n'));
    storeAll();
    return text_;
}

void TfmCmdGrund::checkPages() {
    for (const auto& page : pages_)
        if (const QString summary = page->page ? page->page->summary() : QString(); !summary.isEmpty())
            PageControl1->setTabText(PageControl1->indexOf(page->tab), page->caption + QStringLiteral(" = ") + summary);
    faults_.clear();
    if (!asText())
        for (const auto& page : pages_)
            if (page->page && page->page->isEnabled() && (!multiple() || page.get() == &front()))
                page->page->check(faults_);
    setWrong(faults_.first());
}

void TfmCmdGrund::updateButtons() {
    TfmGrundIns::updateButtons();
    const bool mayChange = !IsReadOnly();
    const TSectionPage& page = front();
    const bool linked = page.unlink && !page.unlink->isHidden();
    BitBtnOk->setEnabled(LabelEjRatt->isHidden());
    MenuOppnaLank->setEnabled(mayChange && !asText() && page.page);
    MenuSparaLank->setEnabled(LabelEjRatt->isHidden() && !asText() && page.page && !linked);
    MenuStyrRubriker->setEnabled(mayChange && !asText());
    MenuMultiplaAvsnitt->setChecked(multiple());
    const bool wrong = !LabelEjRatt->isHidden(); // it must be mended before one leaves it
    MenuMultiplaAvsnitt->setEnabled(!asText() && !needsList() && !text_.sections.empty() && !wrong);
    ButtonLaggTillPara->setEnabled(!wrong);
    const int at = ListViewMultipel->indexOfTopLevelItem(ListViewMultipel->currentItem());
    for (QWidget* control : std::initializer_list<QWidget*>{ComboBoxLaggTillPara, ButtonLaggTillPara, ButtonTaBortPara,
                                                            BitBtnUppPara, BitBtnNerPara})
        control->setVisible(mayChange);
    // One section of each kind stands where it belongs; the others are the person's to order.
    const auto again = [this](int section) {
        return section >= 0 && section < int(text_.sections.size()) &&
               text_.find(text_.sections[std::size_t(section)].letter) < section;
    };
    ButtonTaBortPara->setEnabled(again(at));
    BitBtnUppPara->setEnabled(again(at) && again(at - 1));
    BitBtnNerPara->setEnabled(again(at) && again(at + 1));
}

void TfmCmdGrund::SetReadOnly(bool readOnly) {
    TfmGrundIns::SetReadOnly(readOnly);
    for (const auto& page : pages_)
        if (page->page && page->unlink->isHidden())
            page->page->setEnabled(!readOnly);
}

bool TfmCmdGrund::maySave() {
    if (CmdUtils::LevelOfSpec(settingsName()) >= deepestLink())
        return true;
    messages().error(QStringLiteral("Kan ej spara. Innehåller länk till underliggande projekt."));
    return false;
}

// ---- the list of sections ----

void TfmCmdGrund::fillList(int current) {
    filling_ = true;
    ListViewMultipel->clear();
    for (const SettingsSection& section : text_.sections) {
        const TSectionPage* page = pageOf(section.letter);
        new QTreeWidgetItem(ListViewMultipel, {page ? page->caption : section.heading,
                                               section.link.isEmpty() ? section.note : u'#' + section.link});
    }
    ListViewMultipel->setCurrentItem(ListViewMultipel->topLevelItem(current));
    filling_ = false;
}

void TfmCmdGrund::chooseSection(int section) {
    if (faults_.first() && front().section >= 0 &&
        front().section != section) { // it must be mended before one leaves it
        filling_ = true;
        ListViewMultipel->setCurrentItem(ListViewMultipel->topLevelItem(front().section));
        filling_ = false;
        return;
    }
    storeAll();
    for (const auto& page : pages_)
        page->section = -1;
    if (section < 0 || std::size_t(section) >= text_.sections.size())
        return;
    TSectionPage* page = pageOf(text_.sections[std::size_t(section)].letter);
    if (!page)
        page = pages_.front().get(); // one that this program does not know stays a text
    filling_ = true;
    PageControl1->setTabVisible(PageControl1->indexOf(page->tab), true);
    PageControl1->setCurrentWidget(page->tab);
    filling_ = false;
    show(*page, section);
    showTabs();
    checkPages();
}

void TfmCmdGrund::ButtonLaggTillParaClick() {
    storeAll();
    const TSectionPage& page = *pages_[std::size_t(ComboBoxLaggTillPara->currentIndex())];
    const int count = int(pages_.size()), current = front().section;
    const int at = std::min(current >= count ? current + 1 : count, int(text_.sections.size()));
    if (page.page) {
        page.page->setLines({});
        page.page->several = text_.find(page.letter) >= 0;
    }
    for (const auto& shown : pages_)
        shown->section = -1;
    text_.sections.insert(text_.sections.begin() + at,
                          {page.letter, page.heading, {}, {}, page.page ? page.page->lines() : QStringList{{}}});
    if (needsList())
        text_.letReadingGoOn();
    fillList(at);
    chooseSection(at);
    MarkChanged();
}

void TfmCmdGrund::ButtonTaBortParaClick() {
    const int at = front().section;
    front().touched = false;
    for (const auto& page : pages_)
        page->section = -1;
    faults_.clear();
    text_.sections.erase(text_.sections.begin() + at);
    const int next = std::min(at, int(text_.sections.size()) - 1);
    fillList(next);
    chooseSection(next);
    MarkChanged();
}

void TfmCmdGrund::moveSection(int by) {
    storeAll();
    TSectionPage& page = front();
    std::swap(text_.sections[std::size_t(page.section)], text_.sections[std::size_t(page.section + by)]);
    page.section += by;
    fillList(page.section);
    MarkChanged();
}

// ---- links ----

void TfmCmdGrund::ButtonUpphavClick(TSectionPage& page) {
    if (IsReadOnly() || !messages().confirm(QStringLiteral("Ta bort länken till ") + page.link->text()))
        return;
    SettingsSection& section = text_.sections[std::size_t(page.section)];
    section.lines = page.page->lines();
    section.link.clear();
    show(page, page.section);
    checkPages();
    MarkChanged();
}

void TfmCmdGrund::MenuOppnaLankClick() {
    TSectionPage& page = front();
    QString spec;
    if (!CmdOppna::AskOpenSettings(page.caption, linkKind(text_.run, page.letter), spec))
        return;
    page.touched = true;
    store(page); // so that there is a section
    text_.sections[std::size_t(page.section)].link = spec;
    show(page, page.section);
    if (dialog_) { // the lines themselves are wanted
        SettingsSection& section = text_.sections[std::size_t(page.section)];
        section.lines = page.page->lines();
        section.link.clear();
        show(page, page.section);
    }
    checkPages();
    MarkChanged();
}

void TfmCmdGrund::MenuSparaLankClick() {
    storeAll();
    const TSectionPage& page = front();
    const QString kind = linkKind(text_.run, page.letter);
    QString spec;
    if (!CmdSpara::AskSettingsName(page.caption, kind, spec))
        return;
    const SettingsSection section{page.letter, page.heading, page.note->text().trimmed(), {}, page.page->lines()};
    WriteSettings(ProjUtil::SettingsFilePath(kind, spec), section.text());
}

// ---- other views ----

void TfmCmdGrund::MenuVisaSomTextClick() {
    if (asText()) {
        MenuVisaSomText->setChecked(false);
        storeAll();
        MenuVisaSomText->setChecked(true);
    } else {
        text_ = SettingsText(text_.run, MemoNotering->toPlainText().split(u'\n'));
    }
    for (const auto& page : pages_)
        page->touched = false;
    showSections(needsList());
}

void TfmCmdGrund::MenuStyrRubrikerClick() {
    const SettingsText text = this->text();
    const int count = text.parameters();
    if (count == 0) {
        messages().info(QStringLiteral("Styrparametrar saknas."));
        return;
    }
    QStringList prompts = text.prompts.isEmpty() ? text.proposedPrompts() : text.prompts;
    if (!CmdStyrR::EditPromptHeadings(prompts, count) || prompts == text.prompts)
        return;
    text_.prompts = prompts;
    MarkChanged();
}
