#include "plan/stands/pages/FieldCommands.h"

#include "common/records/Avd.h"
#include "plan/data/CodeRegisterWindow.h"
#include "plan/data/PropertyCommands.h"
#include "plan/stands/notes/ParcelNames.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "ui_FplAvd.h"

#include <QMenu>

FieldCommands::FieldCommands(TFormMdiFplAvd& window) : StandPart(window) {
    QMenu* menu = window.PopupMenuSok;
    const auto add = [menu, this](const char* name, const char* text, const char* hint, auto run) {
        QAction* action = menu->addAction(QString::fromUtf8(text));
        action->setObjectName(QString::fromLatin1(name));
        action->setToolTip(QString::fromUtf8(hint));
        connect(action, &QAction::triggered, this, run);
        return action;
    };
    QAction* choose = add("MenuPopValj", "Välj", "", [this] { MenuPopValjClick(); });
    QAction* properties =
        add("MenuPopEgenskaper", "Egenskaper", "Ändra egenskaper för fältet", [this] { MenuPopEgenskaperClick(); });
    menu->addSeparator();
    connect(menu, &QMenu::aboutToShow, this, [this, choose, properties] {
        for (QAction* action : {choose, properties})
            action->setEnabled(AktivtFaltTyp() != Other);
    });
}

FieldCommands::FieldKind FieldCommands::AktivtFaltTyp() const {
    const QWidget* field = window().focus().current();
    if (!field)
        return Other;
    const QString name = field->objectName();
    const std::pair<const char16_t*, FieldKind> single[] = {
        {u"EditSkifte", Parcel},   {u"DateHisdate", HistoryDate}, {u"DBLookupComboBoxH100", SiteIndex},
        {u"DBEditDiam", Diameter}, {u"DBEditHojd", Height},       {u"DBEditGyta", BasalArea},
        {u"DBEditStam", Stems}};
    for (const auto& [control, kind] : single)
        if (name == control)
            return kind;
    return name.startsWith(u"cbBKod", Qt::CaseInsensitive) ? Description : name.startsWith(u"cbCut") ? Measure : Other;
}

// What the functions say goes into the field as if it were typed, so that all that follows from it does.
void FieldCommands::take(const char16_t* calculated, double factor, int decimals) {
    auto* field = qobject_cast<QLineEdit*>(window().focus().current());
    if (!field || !window().hasStand())
        return;
    field->setText(Numbers::formatFixedSv(window().stands().field(calculated).asFloat() * factor, decimals));
    field->setModified(true);
    Q_EMIT field->textEdited(field->text());
    if (window().binder().tryStore(field))
        window().focus().commit();
}

void FieldCommands::MenuPopValjClick() {
    auto& ui = *window().ui;
    const FieldKind kind = AktivtFaltTyp();
    QWidget* current = window().focus().current();
    Table& stands = window().stands();
    if (kind != Parcel && kind != HistoryDate && !window().hasStand())
        return;
    switch (kind) {
    case Parcel: {
        QString parcel = ui.EditSkifte->text(), name = ui.LabelSkifteNamn->text();
        if (VisaSkiftesNamn(true, parcel, name)) {
            ui.EditSkifte->setText(parcel);
            ui.LabelSkifteNamn->setText(name);
        }
        break;
    }
    case HistoryDate:
        if (window().control<QComboBox>(QStringLiteral("cbHiskod"))->currentText().trimmed().isEmpty())
            ui.PageControl1->setFocus();
        break;
    case SiteIndex:
        if (QString h100 = window().stand().H100.text(); ValjBonitet(h100)) {
            stands.edit();
            stands.field(u"H100").setText(h100);
            window().focus().commit();
        }
        break;
    case Description:
    case Measure: {
        Field* field = window().binder().fieldOf(current);
        if (int code = field->asInteger(); kind == Measure ? ValjAtgard(code) : ValjBeskrivning(code)) {
            stands.edit();
            field->setInteger(code);
            window().focus().commit();
        }
        break;
    }
    case Diameter:
        take(u"BERDIAM", 0.1, 1);
        break;
    case Height:
        take(u"BEREKHOJD", 0.1, 1);
        break;
    case BasalArea:
        take(u"BEREKGYTA", 1, 1);
        break;
    case Stems:
        take(u"BEREKSTAM", 1, 0);
        break;
    case Other:
        break;
    }
}

void FieldCommands::MenuPopEgenskaperClick() {
    switch (AktivtFaltTyp()) {
    case Parcel: {
        QString parcel = window().ui->EditSkifte->text(), name;
        if (VisaSkiftesNamn(false, parcel, name))
            window().SetNyAvd();
        break;
    }
    case SiteIndex:
        ShowWarning(QStringLiteral("Bonitet ej klart"));
        break;
    case Description:
        startGsydef();
        break;
    case Measure:
        ShowWarning(QStringLiteral("Åtgärder ej klart"));
        break;
    default:
        break;
    }
}
