#include "maplib/dialogs/settings/KontFSel.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/ProjUtil.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QVBoxLayout>

TFormKontSelekt::TFormKontSelekt(const QString& kind)
    : TfmGrundIns(QStringLiteral("Avancerad selektering"), kind == QLatin1String("Sd")
                                                               ? QStringLiteral("Detaljtabell")
                                                               : QStringLiteral("Kontroll_seleketrings_tabell")) {
    setObjectName(QStringLiteral("TFormKontSelekt"));
    Memo1 = new QPlainTextEdit;
    Memo1->setObjectName(QStringLiteral("Memo1"));
    Memo1->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    Memo1->setLineWrapMode(QPlainTextEdit::NoWrap);
    body->addWidget(Memo1);
    connect(Memo1, &QPlainTextEdit::textChanged, this, [this] {
        if (!filling_)
            MarkChanged();
    });
    resize(620, 640);
}

void TFormKontSelekt::setLines(const QStringList& lines) {
    filling_ = true;
    Memo1->setPlainText(lines.join(u'\n'));
    filling_ = false;
}

QStringList TFormKontSelekt::lines() {
    return Memo1->toPlainText().split(u'\n');
}

void KontFSel::EditAdvancedSelection(const QString& kind, QString& spec) {
    TFormKontSelekt form(kind);
    form.SetSettingsFile(true, kind, spec);
    UbeUtils::ExecForm(form);
    spec = form.settingsName();
}

void KontFSel::FillSettingsCombo(const QString& kind, QComboBox* combo) {
    QString spec = combo->currentText();
    EditAdvancedSelection(kind, spec);
    combo->clear();
    combo->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    combo->setCurrentIndex(combo->findText(spec, Qt::MatchFixedString));
}
