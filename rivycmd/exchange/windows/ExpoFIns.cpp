#include "rivycmd/exchange/windows/ExpoFIns.h"

#include "rivycmd/cmd/window/CmdGrund.h"
#include "rivycmd/exchange/export/ExpoKomm.h"
#include "rivycmd/exchange/windows/ExpoFUtk.h"
#include "rivycmd/exchange/windows/SectionForm.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>

namespace {

// What a new file begins with; a run without these keys has others.
ExportJob newFile() {
    ExportJob job;
    job.logFile = QStringLiteral("-");
    job.sheets.kind = TDelbladUrval::Current;
    job.codes = ExportJob::AsLeft;
    job.clip.kind = 'U';
    job.folder = QStringLiteral("%ACTPROJKAT%\\EXPOFILE");
    job.ff.signature = QStringLiteral("RIV");
    job.ff.system = job.kf.system = QStringLiteral("Rikets system");
    job.ff.technique = 1;
    job.mif.proposed = QStringLiteral("JNN");
    job.mif.columns = {QStringLiteral("Columns 1"), QStringLiteral("   Objekt_Name Char(9)")};
    job.placeNames.oldFile = QStringLiteral("%ACTPROJKAT%\\%BASKAT%\\%BASKAT%.FOR");
    job.polish.header = {QStringLiteral("PreProcess=N"), QStringLiteral("Preview=Y"), QStringLiteral("CodePage=1252"),
                         QStringLiteral("Levels=2"),     QStringLiteral("Level0=24"), QStringLiteral("Zoom0=0"),
                         QStringLiteral("Level1=23"),    QStringLiteral("Zoom1=1")};
    return job;
}

// With the lines that MIF and Polish files take over as they stand.
class FormatForm : public SectionForm<ExportJob> {
public:
    FormatForm(const QStringList& fresh, const ExportJob& start)
        : SectionForm(ExpoKomm::Keys(), 'f', fresh), start_(start) {
        before = [this] { shown(); };
        lines_ = new QGroupBox;
        auto* row = new QHBoxLayout(lines_);
        memo_ = new QPlainTextEdit;
        memo_->setObjectName(QStringLiteral("MemoRader"));
        row->addWidget(memo_, 1);
        proposal_ = new QGroupBox(QStringLiteral("Uppgifter i MID filen"));
        auto* column = new QVBoxLayout(proposal_);
        for (const auto& [name, caption] : {std::pair{"CheckBoxObjektKod", "Objekt kod"},
                                            {"CheckBoxAttributNyckel", "Attribut nyckel"},
                                            {"CheckBoxAttributKoord", "Attribut koord"}}) {
            auto* box = new QCheckBox(QString::fromUtf8(caption));
            box->setObjectName(QLatin1String(name));
            column->addWidget(box);
            columns_.push_back(box);
            connect(box, &QCheckBox::clicked, this, [this] {
                job.mif.proposed.clear();
                for (const QCheckBox* each : columns_)
                    job.mif.proposed += each->isChecked() ? u'J' : u'N';
                tell();
            });
        }
        auto* make = new QPushButton(QStringLiteral("S&kapa"));
        make->setObjectName(QStringLiteral("ButtonSkapa"));
        make->setAutoDefault(false);
        column->addWidget(make);
        column->addStretch();
        row->addWidget(proposal_);
        addBelow(lines_);
        connect(make, &QPushButton::clicked, this, [this] { memo_->setPlainText(proposedColumns().join(u'\n')); });
        connect(memo_, &QPlainTextEdit::textChanged, this, [this] {
            QStringList* lines = linesOfFormat();
            if (filling_ || !lines)
                return;
            *lines = memo_->toPlainText().split(u'\n');
            while (!lines->isEmpty() && lines->last().trimmed().isEmpty())
                lines->removeLast();
            tell();
        });
    }

    void setLines(const QStringList& lines) override {
        SectionForm::setLines(lines);
        // Another format begins as in a new file.
        const auto begin = [this](QStringView format, auto ExportJob::*parameters) {
            if (job.format->word != format)
                job.*parameters = start_.*parameters;
        };
        begin(u"FF", &ExportJob::ff);
        begin(u"KF", &ExportJob::kf);
        begin(u"MIF", &ExportJob::mif);
        begin(u"ORTNAMN", &ExportJob::placeNames);
        begin(u"POLISH", &ExportJob::polish);
    }
    void check(Faults& faults) override {
        SectionForm::check(faults);
        faults.require(*memo_, lines_->isHidden() || !memo_->toPlainText().contains(u'\''),
                       QStringLiteral("Får inte innehålla '"));
    }
    std::function<void(const QString& format)> named;

private:
    QStringList* linesOfFormat() {
        return job.format->word == QLatin1String("MIF")      ? &job.mif.columns
               : job.format->word == QLatin1String("POLISH") ? &job.polish.header
                                                             : nullptr;
    }
    void shown() override {
        const QStringList* lines = linesOfFormat();
        const bool mif = lines == &job.mif.columns;
        lines_->setVisible(lines);
        lines_->setTitle(mif ? QStringLiteral("Kolumner i MID filen") : QStringLiteral("Header"));
        proposal_->setVisible(mif);
        for (std::size_t i = 0; i < columns_.size(); ++i)
            columns_[i]->setChecked(job.mif.proposed.mid(qsizetype(i), 1) == QLatin1String("J"));
        if (lines && memo_->toPlainText().trimmed() != lines->join(u'\n').trimmed()) {
            filling_ = true;
            memo_->setPlainText(lines->join(u'\n'));
            filling_ = false;
        }
        if (named)
            named(job.format->caption);
    }
    QStringList proposedColumns() const {
        QStringList lines;
        if (columns_[0]->isChecked())
            lines += QStringLiteral("  Objekt_Name Char(9)");
        if (columns_[1]->isChecked())
            lines += QStringLiteral("  AvdId Char(64)");
        if (columns_[2]->isChecked())
            lines += {QStringLiteral("  XCOORD Decimal(10,#DECI#)"), QStringLiteral("  YCOORD Decimal(10,#DECI#)")};
        lines.prepend(QStringLiteral("Columns %1").arg(lines.size()));
        return lines;
    }

    const ExportJob start_;
    QGroupBox *lines_, *proposal_;
    QPlainTextEdit* memo_;
    std::vector<QCheckBox*> columns_;
    bool filling_ = false;
};

class ExportEditor : public TfmCmdGrund {
public:
    explicit ExportEditor(bool wholeFile)
        : TfmCmdGrund('E', QStringLiteral("EXPORT inställningar"), QStringLiteral("Export_inst_llningsfil")) {
        setObjectName(QStringLiteral("TFormExpoIns"));
        keepsText = true;
        const ExportJob start = newFile();
        const auto fresh = [&](char section) {
            return ExpoKomm::WriteExportSection(start, section).sliced(1).filter(isNoRow);
        };
        const auto page = [&](char section, const QString& name, const QString& heading) {
            addPage(section, name, name, heading,
                    new SectionForm<ExportJob>(ExpoKomm::Keys(), section, fresh(section)));
        };
        auto* format = new FormatForm(fresh('f'), start);
        addPage('f', QStringLiteral("Format"), QStringLiteral("Format"), QStringLiteral("#FORMAT"), format);
        format->named = [this, tab = PageControl1->count() - 1](const QString& caption) {
            PageControl1->setTabText(tab, QStringLiteral("Format = ") + caption);
        };
        page('p', QStringLiteral("Parametrar"), QStringLiteral("#PARA"));
        page('a', QStringLiteral("Kapning"), QStringLiteral("#KAPNING"));
        if (wholeFile) {
            page('k', QStringLiteral("Karta"), QStringLiteral("#KARTA"));
            addOutputs(fresh('u'));
        }
        resize(760, 600);
    }

private:
    void addOutputs(const QStringList& fresh) {
        auto* page =
            new RowsForm<ExportJob>(ExpoKomm::Keys(), 'u', fresh, &ExportJob::outputs, QStringLiteral("Utfilens namn"));
        TFrameLista* list = page->list;
        list->setObjectName(QStringLiteral("FrameLstUtkor"));
        list->OnGetDisplayText = [](int column, int, const QString& text) {
            return column != 2             ? text
                   : text.isEmpty()        ? QStringLiteral("<Delblad uppdelat>")
                   : text.startsWith(u'*') ? QStringLiteral("<Objekt uppdelat>")
                                           : text;
        };
        list->OnEdit = [list] {
            TUtkorPara output = TUtkorPara::parse(list->GetCurrentRow().value_or(QString())).value_or(TUtkorPara());
            if (ExpoFUtk::EditOutput(output, true))
                list->SetCurrentRow(output.toText());
        };
        addPage('u', QStringLiteral("Utkorning"), QStringLiteral("Utkörning"), QStringLiteral("#UTKORNING"), page);
    }
};

} // namespace

bool ExpoFIns::EditExportSettings(QString& spec) {
    return ExportEditor(true).EditFile(spec);
}

bool ExpoFIns::EditExportSections(char front, QStringList& lines) {
    return ExportEditor(false).EditSections(front, lines);
}
