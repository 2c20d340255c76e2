#include "plan/mapedit/windows/FrmTextI.h"

#include "maplib/state/Meny.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/tools/NameCheck.h"
#include "platform/base/Messages.h"
#include "platform/widgets/Application.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {

class TFormTextInmat : public QDialog {
public:
    TFormTextInmat(const TextEntry& entry, QChar separator, QWidget* parent);
    TextEntry entry() const;

private:
    void addRecord(QVBoxLayout& rows);
    QLineEdit* field(QFormLayout& form, const QString& name, const QString& label, PlaceName::Field of);
    QStringList lines() const;
    bool names() const { return LagraTxt::Modes().attributeMode == 2; }

    const TextEntry given_;
    const QChar separator_;
    QLineEdit* group_;
    QPlainTextEdit* text_;
    QCheckBox* fresh_;
    std::vector<std::pair<QLineEdit*, PlaceName::Field>> fields_; // those that may be changed
};

TFormTextInmat::TFormTextInmat(const TextEntry& entry, QChar separator, QWidget* parent)
    : QDialog(parent), given_(entry), separator_(separator) {
    setObjectName(QStringLiteral("FormTextInmat"));
    setWindowTitle(QStringLiteral("Text inmatning"));
    auto* rows = new QVBoxLayout(this);
    auto* form = new QFormLayout;
    group_ = new QLineEdit(entry.group, this);
    group_->setObjectName(QStringLiteral("EditTextRegInmat"));
    group_->setMaxLength(LagraTxt::maxGroupText);
    form->addRow(QStringLiteral("&Registertext:"), group_);
    text_ = new QPlainTextEdit(this);
    text_->setObjectName(QStringLiteral("MemoKartText"));
    text_->setTabChangesFocus(true);
    text_->setPlainText(entry.text.split(separator, Qt::SkipEmptyParts).join(u'\n'));
    form->addRow(QStringLiteral("&Karttext:"), text_);
    if (entry.existing) {
        auto* count = new QLabel(QString::number(entry.placements), this);
        count->setObjectName(QStringLiteral("LabelAntal"));
        form->addRow(QStringLiteral("Antal karttexter:"), count);
        text_->selectAll();
    }
    rows->addLayout(form);
    if (names())
        addRecord(*rows);
    fresh_ = new QCheckBox(QStringLiteral("&Ny"), this);
    fresh_->setObjectName(QStringLiteral("CheckBoxNy"));
    fresh_->setToolTip(QStringLiteral("En ny text i stället för den på kartan"));
    fresh_->setEnabled(entry.existing);
    fresh_->setChecked(!entry.existing);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto* below = new QHBoxLayout;
    below->addWidget(fresh_);
    below->addWidget(buttons);
    rows->addLayout(below);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    const auto update = [this, ok = buttons->button(QDialogButtonBox::Ok)] {
        ok->setEnabled(!text_->toPlainText().section(u'\n', 0, 0).trimmed().isEmpty());
    };
    connect(text_, &QPlainTextEdit::textChanged, this, update);
    update();
    text_->setFocus();
}

QLineEdit* TFormTextInmat::field(QFormLayout& form, const QString& name, const QString& label, PlaceName::Field of) {
    auto* edit = new QLineEdit(PlaceName::value(given_.record, of), this);
    edit->setObjectName(name);
    edit->setMaxLength(of.length);
    form.addRow(label, edit);
    return edit;
}

void TFormTextInmat::addRecord(QVBoxLayout& rows) {
    const bool place = PlaceName::isPlace(given_.record);
    auto* box = new QGroupBox(place ? QStringLiteral("Ortnamn") : QStringLiteral("Uplysningstext"), this);
    box->setObjectName(QStringLiteral("GroupBoxOrtnamn"));
    rows.addWidget(box);
    auto* form = new QFormLayout(box);
    QLineEdit* id =
        field(*form, QStringLiteral("EditOrtId"), QStringLiteral("Id:"), place ? PlaceName::place : PlaceName::id);
    id->setReadOnly(true);
    if (place) {
        field(*form, QStringLiteral("EditKartTextId"), QStringLiteral("Karttext id:"), PlaceName::mapText)
            ->setReadOnly(true);
        const auto open = [&](const QString& name, const QString& label, PlaceName::Field of) {
            fields_.emplace_back(field(*form, name, label, of), of);
            return fields_.back().first;
        };
        open(QStringLiteral("EditLKF"), QStringLiteral("&LKF-kod:"), PlaceName::parish);
        open(QStringLiteral("EditSprak"), QStringLiteral("&Språk:"), PlaceName::language)
            ->setReadOnly(given_.existing && !id->text().isEmpty());
        QLineEdit* part = open(QStringLiteral("EditAvstavning"), QStringLiteral("&Avstavningsdel:"), PlaceName::part);
        if (part->text() == u'0')
            part->clear();
    }
    auto* check = new QPushButton(QStringLiteral("Koll &dupletter"), this);
    check->setObjectName(QStringLiteral("ButtonKollDupletter"));
    check->setAutoDefault(false);
    check->setEnabled(!given_.existing);
    connect(check, &QPushButton::clicked, this, [] {
        const QString said = [] {
            const WaitCursor wait;
            return duplicateNames();
        }();
        messages().info(said);
    });
    form->addRow(check);
}

QStringList TFormTextInmat::lines() const {
    QStringList lines;
    for (const QString& line : text_->toPlainText().split(u'\n'))
        if (const QString text = line.trimmed(); !text.isEmpty())
            lines << text;
    return lines;
}

TextEntry TFormTextInmat::entry() const {
    TextEntry entry = given_;
    entry.group = group_->text();
    entry.text = lines().join(separator_);
    if (fresh_->isEnabled())
        entry.existing = !fresh_->isChecked();
    for (const auto& [edit, field] : fields_)
        PlaceName::set(entry.record, field,
                       edit->text().isEmpty() && field.from == PlaceName::part.from ? QStringLiteral("0")
                                                                                    : edit->text());
    if (names() && PlaceName::isPlace(given_.record) && !entry.existing && entry.group.isEmpty())
        entry.group = lines().join(QString()).left(LagraTxt::maxGroupText);
    return entry;
}

} // namespace

bool FrmTextI::EditTexts(TextEntry& entry, int code, QWidget* parent) {
    constexpr int longest = LagraTxt::maxText - 2; // the style takes two
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Text, code);
    TFormTextInmat window(entry, QChar::fromLatin1(definition ? definition->LineBreak : '|'), parent);
    if (window.exec() != QDialog::Accepted)
        return false;
    entry = window.entry();
    if (entry.text.size() > longest) {
        Meny::ShowError(QStringLiteral("Textsträngen för lång. Kommer att kapas."));
        entry.text.truncate(longest);
    }
    return true;
}
