#include "plan/valuation/windows/MVEdit.h"

#include "common/records/ValuationRecords.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/data/TdbMV.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "ui_MVEdit.h"

#include <QHeaderView>
#include <QMenu>
#include <QMenuBar>
#include <QPageSetupDialog>

namespace {

QStringList textsOf(const Choices& choices) {
    QStringList texts;
    for (const Choice& choice : choices)
        texts << choice.text;
    return texts;
}

class TfrmMVEdit : public QDialog {
public:
    explicit TfrmMVEdit(TdbMV& data);

private:
    void makeMenus();
    // A list's own menu, with fuller texts for the same commands.
    void popup(QWidget* over, const QPoint& at, const QList<QAction*>& actions, const QStringList& texts);

    void UppdateraSIlista();
    void siteClicked();
    QString site() const { return table_.isEmpty() ? QString() : table_.row<Value>().SI.text(); }

    void newSite();
    void copySite();
    void removeSite();
    void newAge();
    void copyAge();
    void removeAge();

    void newTemplate();
    void openTemplate();
    void cloneTemplate();
    void use(const QString& path);
    void saveComment();
    void showName();
    void done(int result) override;

    TdbMV& data_;
    Table& table_;
    Ui::MVEdit ui_;
    FormBinder* binder_;
    QList<QAction*> siteCommands_, ageCommands_; // new, copy, remove
};

TfrmMVEdit::TfrmMVEdit(TdbMV& data) : data_(data), table_(data.tblSkotselmall) {
    ui_.setupUi(this);
    setObjectName(QStringLiteral("TfrmMVEdit"));
    makeMenus();
    ui_.cbCutting->addItems(textsOf(data.measures()));
    ui_.cbTree->addItems(textsOf(data.species()));
    binder_ = new FormBinder(this);
    binder_->setTable(QStringLiteral("VALUE"), &table_);
    ui_.navMove->setVisibleButtons(
        {TableNavigator::First, TableNavigator::Prior, TableNavigator::Next, TableNavigator::Last});
    ui_.navEdit->setVisibleButtons({TableNavigator::Insert, TableNavigator::Delete, TableNavigator::Post,
                                    TableNavigator::Cancel, TableNavigator::Refresh});
    TableGrid* grid = ui_.DBGrid1;
    grid->setColumns({"SI", "AGE", "CUTTING", "VOLUME", "DIAMETRE", "TREETYPE", "STEM", "WITHDRAW", "THINQUOT",
                      "CALCCOST", "COST", "CALCREV", "REVENUE", "BIDRAGHA", "BIDRAGM3SK"});
    grid->setEditable(true);
    grid->setChoices(QStringLiteral("CUTTING"), textsOf(data.measures()));
    grid->setChoices(QStringLiteral("TREETYPE"), textsOf(data.species()));
    for (const char* flag : {"CALCCOST", "CALCREV"})
        grid->setChoices(QString::fromLatin1(flag), {QStringLiteral("Nej"), QStringLiteral("Ja")});

    const QList<QPushButton*> buttons{ui_.btnSINew,  ui_.btnSICopy,  ui_.btnSIRemove,
                                      ui_.btnAgeNew, ui_.btnAgeCopy, ui_.btnAgeRemove};
    const QList<QAction*> commands = siteCommands_ + ageCommands_;
    for (qsizetype n = 0; n < buttons.size(); ++n)
        connect(buttons[n], &QPushButton::clicked, commands[n], &QAction::trigger);
    connect(ui_.btnStang, &QPushButton::clicked, this, &QDialog::close);
    connect(ui_.lbSI, &QListWidget::currentRowChanged, this, [this] { siteClicked(); });
    connect(ui_.lbSI, &QWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        popup(ui_.lbSI, at, siteCommands_,
              {QStringLiteral("Skapa nytt ståndortsindex"), QStringLiteral("Kopiera ståndortsindex"),
               QStringLiteral("Ta bort")});
    });
    connect(grid, &QWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        popup(ui_.DBGrid1, at, ageCommands_,
              {QStringLiteral("Ny åldersklass"), QStringLiteral("Kopiera till ny åldersklass"),
               QStringLiteral("Ta bort")});
    });
    for (const auto& [arrow, years] : {std::pair(ui_.udAgeUp, 1), {ui_.udAgeDown, -1}})
        connect(arrow, &QToolButton::clicked, this, [this, years = years] {
            table_.edit();
            table_.field(u"AGE").setInteger(Numbers::parseIntOr(ui_.edAge->text(), 0) + years);
        });
    connect(&table_, &Table::rowsChanged, this, [this] { UppdateraSIlista(); });
    use(MVData::filer().skotselmall);
    new TMinEnter(this);
    resize(900, 640);
    RestoreFormPos(this);
}

void TfrmMVEdit::makeMenus() {
    auto* bar = new QMenuBar;
    layout()->setMenuBar(bar);
    QMenu* file = bar->addMenu(QStringLiteral("&Arkiv"));
    const auto add = [this](QMenu* menu, const char* name, const QString& text, std::function<void()> run) {
        QAction* action = menu->addAction(text, this, std::move(run));
        action->setObjectName(QString::fromLatin1(name));
        return action;
    };
    add(file, "mnuNy", QStringLiteral("&Ny"), [this] { newTemplate(); });
    add(file, "mnuOppna", QStringLiteral("&Öppna"), [this] { openTemplate(); });
    add(file, "mnuKlona", QStringLiteral("&Klona"), [this] {
        cloneTemplate();
    })->setToolTip(QStringLiteral("Skapar en kopia av den aktuella skötselmallen"));
    file->addSeparator();
    add(file, "mnuSkrivare", QStringLiteral("Skrivar&inställningar"), [this] { QPageSetupDialog(this).exec(); });
    add(file, "mnuUtskrift", QStringLiteral("&Utskrift"), [] {})->setEnabled(false);
    file->addSeparator();
    add(file, "mnuAvsluta", QStringLiteral("&Avsluta"), [this] { close(); });
    const QString neu = QStringLiteral("Ny"), copy = QStringLiteral("Kopiera"), remove = QStringLiteral("Ta bort");
    QMenu* site = bar->addMenu(QStringLiteral("Ståndorts&index"));
    siteCommands_ = {add(site, "mnuSINew", neu, [this] { newSite(); }),
                     add(site, "mnuSICopy", copy, [this] { copySite(); }),
                     add(site, "mnuSIRemove", remove, [this] { removeSite(); })};
    QMenu* age = bar->addMenu(QStringLiteral("&Ålder"));
    ageCommands_ = {add(age, "mnuAgeNew", neu, [this] { newAge(); }),
                    add(age, "mnuAgeCopy", copy, [this] { copyAge(); }),
                    add(age, "mnuAgeRemove", remove, [this] { removeAge(); })};
}

void TfrmMVEdit::popup(QWidget* over, const QPoint& at, const QList<QAction*>& actions, const QStringList& texts) {
    QMenu menu(this);
    for (qsizetype n = 0; n < actions.size(); ++n)
        menu.addAction(texts[n], actions[n], &QAction::trigger);
    menu.exec(over->mapToGlobal(at));
}

// ---- site indexes --------------------------------------------------------------------------------------------------

void TfrmMVEdit::UppdateraSIlista() {
    QStringList sites;
    if (table_.isOpen())
        for (RegisterWalk walk(table_); walk.next();)
            if (const QString name = walk.row<Value>().SI.text(); !sites.contains(name))
                sites << name;
    const QSignalBlocker quiet(ui_.lbSI);
    ui_.lbSI->clear();
    ui_.lbSI->addItems(sites);
    ui_.lbSI->setCurrentRow(int(sites.indexOf(site())));
}

void TfrmMVEdit::siteClicked() {
    if (const QListWidgetItem* item = ui_.lbSI->currentItem(); item && item->text() != site())
        table_.locate(QStringLiteral("SI"), item->text());
}

void TfrmMVEdit::newSite() {
    table_.insert();
    ui_.edSI->setFocus();
}

void TfrmMVEdit::copySite() {
    const QString from = site();
    QString to = from.left(1) + QString::number(from.mid(1, 2).toInt() + 2);
    if (from.isEmpty() ||
        !AskString(QStringLiteral("MVEdit -- Ståndortsindex"), QStringLiteral("Ange nytt ståndortsindex"), to))
        return;
    to = to.trimmed().toUpper();
    if (to.isEmpty() || !ui_.lbSI->findItems(to, Qt::MatchFixedString).isEmpty()) {
        ShowWarning(QStringLiteral("Ståndortsindexet %1 finns redan i skötselmallen.").arg(to));
        return;
    }
    std::vector<QByteArray> rows;
    for (RegisterWalk walk(table_); walk.next();)
        if (walk.row<Value>().SI.text() == from)
            rows.push_back(walk.record().toByteArray());
    {
        const ControlsGuard still(table_);
        RegisterTransaction all(table_.cursor());
        for (const QByteArray& row : rows) {
            table_.insert();
            table_.editRow<Value>() = rowOf<Value>(row);
            table_.field(u"SI").setText(to);
            table_.post();
        }
        if (all.commit() != RegisterStatus::Ok)
            throw RegisterError(all.status(), table_.cursor().errorText());
    }
    table_.refresh();
    table_.locate(QStringLiteral("SI"), to);
}

void TfrmMVEdit::removeSite() {
    const QString gone = site();
    {
        const ControlsGuard still(table_);
        RegisterTransaction all(table_.cursor());
        while (!table_.isEmpty() && table_.locate(QStringLiteral("SI"), gone))
            table_.remove();
        if (all.commit() != RegisterStatus::Ok)
            throw RegisterError(all.status(), table_.cursor().errorText());
    }
    table_.refresh();
    table_.first();
}

// ---- ages ----------------------------------------------------------------------------------------------------------

void TfrmMVEdit::newAge() {
    const QString here = site();
    table_.insert();
    table_.field(u"SI").setText(here);
    ui_.edAge->setFocus();
    ui_.edAge->selectAll();
}

void TfrmMVEdit::copyAge() {
    if (table_.isEmpty())
        return;
    const Value row = table_.row<Value>();
    int age = row.AGE + 1;
    if (!AskInteger(QStringLiteral("MVEdit -- Åldersklass"), QStringLiteral("Ange ny åldersklass"), age))
        return;
    table_.insert();
    table_.editRow<Value>() = row;
    table_.field(u"AGE").setInteger(age);
    table_.post();
}

void TfrmMVEdit::removeAge() {
    if (!table_.isEmpty())
        table_.remove();
}

// ---- files ---------------------------------------------------------------------------------------------------------

void TfrmMVEdit::use(const QString& path) {
    MVData::filer().skotselmall = path;
    if (data_.OppnaMall())
        ui_.memoKommentar->setPlainText(MVData::LasMallKommentar(path).join(u'\n'));
    showName();
    UppdateraSIlista();
}

void TfrmMVEdit::showName() {
    const QString name = Paths::nameOf(MVData::filer().skotselmall);
    setWindowTitle(QStringLiteral("Skötselmall - [%1]").arg(name));
    ui_.lblFil->setText(name);
}

void TfrmMVEdit::newTemplate() {
    const QString path = Paths::join(Paths::folderOf(MVData::filer().skotselmall), QStringLiteral("default.sm"));
    const QString old = path + QStringLiteral(".OLD");
    if (Paths::fileExists(path) &&
        messages().ask(QStringLiteral("%1 finns redan. Vill du ersätta den med en tom skötselmall?\n\n"
                                      "Den gamla finns sedan kvar som %2.")
                           .arg(Paths::nameOf(path), Paths::nameOf(old))) != Answer::Yes)
        return;
    saveComment();
    data_.StangMall();
    if (Paths::fileExists(path) && !Files::rename(path, old)) {
        ShowError(QStringLiteral("%1 kan inte ersättas.").arg(path));
        use(MVData::filer().skotselmall);
        return;
    }
    Files::rename(Paths::withExtension(path, QStringLiteral(".SMK")),
                  Paths::withExtension(path, QStringLiteral(".SMK.OLD")));
    MVData::SkapaMall(path);
    use(path);
}

void TfrmMVEdit::openTemplate() {
    const QString path =
        messages().openFile(QStringLiteral("Öppna skötselmall"), Paths::folderOf(MVData::filer().skotselmall),
                            QStringLiteral("Skötselmall (*.sm);;Alla filer (*.*)"));
    if (path.isEmpty())
        return;
    saveComment();
    use(path);
}

void TfrmMVEdit::cloneTemplate() {
    const QString from = MVData::filer().skotselmall, to = MVEdit::ValjFil(true);
    if (to.isEmpty())
        return;
    if (Paths::samePath(from, to)) {
        ShowWarning(QStringLiteral("%1 är den skötselmall som används. Välj ett annat namn.").arg(Paths::nameOf(to)));
        return;
    }
    saveComment();
    data_.StangMall();
    if (QString error; !Files::copy(from, to, &error)) {
        ShowError(QStringLiteral("Skötselmallen kan inte kopieras.\n%1").arg(error));
        use(from);
        return;
    }
    use(to);
}

void TfrmMVEdit::saveComment() {
    const QString text = ui_.memoKommentar->toPlainText();
    if (QString error; !MVData::SparaMallKommentar(MVData::filer().skotselmall,
                                                   text.isEmpty() ? QStringList() : text.split(u'\n'), &error))
        ShowError(QStringLiteral("Skötselmallens kommentar kan inte sparas.\n%1").arg(error));
}

void TfrmMVEdit::done(int result) {
    if (!binder_->tryStore(focusWidget()))
        return;
    saveComment();
    data_.StangMall(); // stores a row that is being edited; what it refuses keeps the window open
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

void MVEdit::Visa(TdbMV& data) {
    TfrmMVEdit window(data);
    if (data.tblSkotselmall.isOpen())
        window.exec();
}

QString MVEdit::ValjFil(bool save) {
    const QString filter = QStringLiteral("Skötselmall (*.sm);;Alla filer (*.*)");
    const QString& now = MVData::filer().skotselmall;
    for (;;) {
        const QString path =
            save ? messages().saveFile(QStringLiteral("Spara skötselmall"), now, filter)
                 : messages().openFile(QStringLiteral("Öppna skötselmall"), Paths::folderOf(now), filter);
        if (path.isEmpty() || MVData::tillatetFilnamn(path))
            return path;
        if (messages().ask(
                QStringLiteral("Tyvärr så får du bara använda A-Z och 0-9 i filnamn.\r\nVill du ange ett nytt namn?"),
                Answer::No, true) != Answer::Yes)
            return {};
    }
}
