#include "maplib/dialogs/settings/GrundIns.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/settings/CmdOppna.h"
#include "maplib/dialogs/settings/CmdSpara.h"
#include "maplib/dialogs/settings/FrmSparO.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

// The first letter that code page 1252 does not have; a file would get a "?" in its place.
QString foreignLetter(const QStringList& lines) {
    for (const QString& line : lines) {
        const QString kept = Text::decode(Text::encode(line));
        for (qsizetype i = 0; i < line.size(); ++i)
            if (i >= kept.size() || kept[i] != line[i])
                return line.mid(i, line[i].isHighSurrogate() ? 2 : 1);
    }
    return {};
}

} // namespace

bool TfmGrundIns::WriteSettings(const QString& path, const QStringList& lines) {
    if (const QString letter = foreignLetter(lines); !letter.isEmpty()) {
        messages().error(QStringLiteral("Tecknet \"%1\" kan inte stå i en inställningsfil.").arg(letter));
        return false;
    }
    if (QString error; !Text::writeLines(path, lines, Text::CodePage::Ansi1252, &error)) {
        messages().error(path + QStringLiteral(" kunde ej sparas.\n") + error);
        return false;
    }
    return true;
}

TfmGrundIns::TfmGrundIns(const QString& caption, const QString& helpTopic, QWidget* parent, const QString& kind)
    : QDialog(parent), baseCaption_(caption), helpTopic_(helpTopic), kind_(kind) {
    setWindowTitle(caption);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    menuBar = new QMenuBar;
    MenuArkiv = menuBar->addMenu(QStringLiteral("&Arkiv"));
    MenuArkiv->setObjectName(QStringLiteral("MenuArkiv"));
    const auto action = [this](const char* name, const QString& text, auto run, const QKeySequence& key = {}) {
        QAction* made = MenuArkiv->addAction(text, this, run);
        made->setObjectName(QString::fromLatin1(name));
        made->setShortcut(key);
        return made;
    };
    MenuNy = action(
        "MenuNy", QStringLiteral("&Ny"), [this] { MenuNyClick(); }, QKeySequence::New);
    MenuOppna = action(
        "MenuOppna", QStringLiteral("&Öppna..."), [this] { MenuOppnaClick(); }, QKeySequence::Open);
    MenuSpara = action(
        "MenuSpara", QStringLiteral("&Spara"), [this] { MenuSparaClick(); }, QKeySequence::Save);
    MenuSparaSom = action("MenuSparaSom", QStringLiteral("Spara so&m..."), [this] { MenuSparaSomClick(); });
    MenuArkiv->addSeparator();
    MenuStang = action("MenuStang", QStringLiteral("St&äng"), [this] { reject(); });
    QAction* help = menuBar->addAction(QStringLiteral("&Hjälp"), this, [this] { showHelp(); });
    help->setObjectName(QStringLiteral("MenuHjalp"));
    help->setShortcut(QKeySequence::HelpContents);

    auto* column = new QVBoxLayout(this);
    column->setMenuBar(menuBar);
    body = new QVBoxLayout;
    column->addLayout(body, 1);
    bottom = new QHBoxLayout;
    column->addLayout(bottom);
    LabelEjRatt = new QLabel(QStringLiteral("Ej rätt definierat"));
    LabelEjRatt->setObjectName(QStringLiteral("LabelEjRatt"));
    LabelEjRatt->setStyleSheet(QStringLiteral("color: red"));
    LabelEjRatt->hide();
    ButtonSpara = new QPushButton(QStringLiteral("Spara"));
    ButtonSpara->setObjectName(QStringLiteral("ButtonSpara"));
    ButtonStang = new QPushButton(QStringLiteral("Stäng"));
    ButtonStang->setObjectName(QStringLiteral("ButtonStang"));
    for (QPushButton* button : {ButtonSpara, ButtonStang})
        button->setAutoDefault(false);
    PanelBottomRight = new QWidget;
    PanelBottomRight->setObjectName(QStringLiteral("PanelBottomRight"));
    auto* right = new QHBoxLayout(PanelBottomRight);
    right->setContentsMargins(0, 0, 0, 0);
    right->addWidget(ButtonSpara);
    right->addWidget(ButtonStang);
    bottom->addWidget(LabelEjRatt);
    bottom->addStretch();
    bottom->addWidget(PanelBottomRight);
    connect(ButtonSpara, &QPushButton::clicked, this, [this] { MenuSparaClick(); });
    connect(ButtonStang, &QPushButton::clicked, this, &TfmGrundIns::reject);
    updateButtons();
}

void TfmGrundIns::SetSettingsFile(bool kinds, const QString& kind, const QString& name) {
    kinds_ = kinds;
    kind_ = kind;
    name_ = name;
    if (!name.isEmpty() && Paths::fileExists(SettingsPath())) {
        if (LoadSettings(SettingsPath()))
            return;
        name_.clear(); // what cannot be read is not written over
    }
    setLines({});
    changed_ = false;
    showCaption();
    updateButtons();
}

QString TfmGrundIns::SettingsPath() const {
    return kinds_ ? ProjUtil::SettingsFilePath(kind_, name_) : name_;
}

void TfmGrundIns::showCaption() {
    setWindowTitle((name_.isEmpty() ? baseCaption_ : baseCaption_ + QStringLiteral(" - ") + name_) +
                   (readOnly_ ? QStringLiteral(" (Skriv skyddad!)") : QString()));
}

void TfmGrundIns::MarkChanged() {
    changed_ = true;
    updateButtons();
}

void TfmGrundIns::setWrong(bool wrong) {
    wrong_ = wrong;
    updateButtons();
}

void TfmGrundIns::updateButtons() {
    LabelEjRatt->setVisible(wrong_);
    ButtonSpara->setEnabled(changed_ && !wrong_);
    ButtonSpara->setVisible(!readOnly_);
    MenuSpara->setEnabled(!readOnly_ && !wrong_);
    MenuSparaSom->setEnabled(!wrong_);
}

void TfmGrundIns::SetReadOnly(bool readOnly) {
    readOnly_ = readOnly;
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        if (!qobject_cast<QAbstractSpinBox*>(edit->parent()))
            edit->setReadOnly(readOnly);
    for (QPlainTextEdit* edit : findChildren<QPlainTextEdit*>())
        edit->setReadOnly(readOnly);
}

void TfmGrundIns::showHelp() {
    UbeUtils::ShowHelp(QStringLiteral("Rivy"), helpTopic_);
}

bool TfmGrundIns::readFile(const QString& path) {
    const Text::Lines file = CmdPUtil::ReadSettings(path);
    if (file.ok)
        setLines(file.lines);
    else
        messages().error(path + QStringLiteral(" kunde ej läsas.\n") + file.error);
    return file.ok;
}

bool TfmGrundIns::LoadSettings(const QString& path) {
    const auto stamp = Files::Stamp::of(path);
    if (!readFile(path))
        return false;
    stamp_ = stamp;
    SetReadOnly(!QFileInfo(Paths::resolve(path)).isWritable());
    changed_ = false;
    showCaption();
    updateButtons();
    return true;
}

void TfmGrundIns::storeCell() {
    const QWidget* edited = focusWidget();
    for (QWidget* parent = edited ? edited->parentWidget() : nullptr; parent; parent = parent->parentWidget())
        if (auto* list = qobject_cast<QAbstractItemView*>(parent)) {
            list->setFocus(); // it is stored when it loses the focus
            return;
        }
}

bool TfmGrundIns::writeFile(const QString& path) {
    storeCell();
    return WriteSettings(path, lines());
}

bool TfmGrundIns::SaveSettings(const QString& path) {
    if (!writeFile(path))
        return false;
    stamp_ = Files::Stamp::of(path);
    if (readOnly_)
        SetReadOnly(false);
    changed_ = false;
    showCaption();
    updateButtons();
    return true;
}

bool TfmGrundIns::ConfirmSaveChanges() {
    storeCell();
    if (!changed_ || readOnly_ || PanelBottomRight->isHidden())
        return true;
    const Answer answer = messages().ask(QStringLiteral("Spara ändringarna"), Answer::Cancel, true, baseCaption_);
    if (answer == Answer::Yes)
        return !wrong_ && MenuSparaClick();
    return answer == Answer::No;
}

void TfmGrundIns::MenuNyClick() {
    if (!ConfirmSaveChanges())
        return;
    name_.clear();
    SetReadOnly(false);
    setLines({});
    changed_ = false;
    showCaption();
    updateButtons();
}

void TfmGrundIns::MenuOppnaClick() {
    if (!ConfirmSaveChanges())
        return;
    const QString before = name_;
    const bool chosen = kinds_ ? CmdOppna::AskOpenSettings(baseCaption_, kind_, name_)
                               : FrmSparO::AskFileName(true, baseCaption_, Paths::folderOf(kind_), name_,
                                                       u'*' + Paths::extensionOf(kind_));
    if (!chosen || !LoadSettings(SettingsPath()))
        name_ = before;
}

bool TfmGrundIns::MenuSparaClick() {
    if (name_.isEmpty())
        return MenuSparaSomClick();
    const QString path = SettingsPath();
    if (readOnly_) {
        messages().error(path + QStringLiteral(" är skrivskyddad."));
        return false;
    }
    if (!maySave())
        return false;
    if (Paths::fileExists(path) && Files::Stamp::of(path) != stamp_ &&
        messages().ask(path +
                       QStringLiteral(" har ändrats av någon annan sedan den öppnades. Ska den skrivas över?")) !=
            Answer::Yes)
        return false;
    return SaveSettings(path);
}

bool TfmGrundIns::MenuSparaSomClick() {
    QString name = name_;
    if (!(kinds_ ? CmdSpara::AskSettingsName(baseCaption_, kind_, name, deepestLink())
                 : FrmSparO::AskFileName(false, baseCaption_, Paths::folderOf(kind_), name,
                                         u'*' + Paths::extensionOf(kind_))))
        return false;
    std::swap(name, name_);
    if (SaveSettings(SettingsPath()))
        return true;
    name_ = name;
    return false;
}

void TfmGrundIns::reject() {
    if (ConfirmSaveChanges())
        QDialog::reject();
}

void TfmGrundIns::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    if (std::exchange(openOnActivate, false)) {
        CmdOppna::SetQuietOpen();
        QMetaObject::invokeMethod(
            this, [this] { MenuOppnaClick(); }, Qt::QueuedConnection);
    }
}
