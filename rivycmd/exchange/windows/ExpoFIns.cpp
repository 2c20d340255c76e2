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
    for (const MapFormat& format : mapFormats())
        if (format.fresh)
            format.fresh(job);
    return job;
}

// With the lines that some formats take over as they stand.
class FormatForm : public SectionForm<ExportJob> {
public:
    explicit FormatForm(const QStringList& fresh) : SectionForm(ExpoKomm::Keys(), 'f', fresh) {
        before = [this] { shown(); };
        lines_ = new QGroupBox;
        auto* row = new QHBoxLayout(lines_);
        memo_ = new QPlainTextEdit;
        memo_->setObjectName(QStringLiteral("MemoRader"));
        row->addWidget(memo_, 1);
        proposal_ = new QGroupBox;
        auto* column = new QVBoxLayout(proposal_);
        ticks_ = new QVBoxLayout;
        column->addLayout(ticks_);
        auto* make = new QPushButton(QStringLiteral("S&kapa"));
        make->setObjectName(QStringLiteral("ButtonSkapa"));
        make->setAutoDefault(false);
        column->addWidget(make);
        column->addStretch();
        row->addWidget(proposal_);
        addBelow(lines_);
        connect(make, &QPushButton::clicked, this, [this] { memo_->setPlainText(proposedLines().join(u'\n')); });
        connect(memo_, &QPlainTextEdit::textChanged, this, [this] {
            if (filling_ || !job.format->lines)
                return;
            QStringList* lines = &job.format->lines->of(job);
            *lines = memo_->toPlainText().split(u'\n');
            while (!lines->isEmpty() && lines->last().trimmed().isEmpty())
                lines->removeLast();
            tell();
        });
    }

    void setLines(const QStringList& lines) override {
        SectionForm::setLines(lines);
        for (const MapFormat& other : mapFormats()) // which begin as in a new file
            if (&other != job.format && other.fresh)
                other.fresh(job);
    }
    void check(Faults& faults) override {
        SectionForm::check(faults);
        faults.require(*memo_, lines_->isHidden() || !memo_->toPlainText().contains(u'\''),
                       QStringLiteral("Får inte innehålla '"));
    }
    std::function<void(const QString& format)> named;

private:
    void shown() override {
        const auto& lines = job.format->lines;
        lines_->setVisible(lines.has_value());
        if (lines) {
            lines_->setTitle(lines->caption);
            proposal_->setTitle(lines->proposalCaption);
            proposal_->setVisible(!lines->proposals.empty());
            showTicks(*lines);
            if (const QString text = lines->of(job).join(u'\n'); memo_->toPlainText().trimmed() != text.trimmed()) {
                filling_ = true;
                memo_->setPlainText(text);
                filling_ = false;
            }
        }
        if (named)
            named(job.format->caption);
    }
    void showTicks(const MapFormat::Lines& lines) {
        if (ticksOf_ != &lines) {
            qDeleteAll(std::exchange(boxes_, {}));
            ticksOf_ = &lines;
            for (const MapFormat::Proposal& proposal : lines.proposals) {
                auto* box = new QCheckBox(proposal.caption);
                box->setObjectName(QLatin1String(proposal.name));
                ticks_->addWidget(box);
                boxes_.push_back(box);
                connect(box, &QCheckBox::clicked, this, [this] {
                    QString& proposed = job.format->lines->proposed(job);
                    proposed.clear();
                    for (const QCheckBox* each : boxes_)
                        proposed += each->isChecked() ? u'J' : u'N';
                    tell();
                });
            }
        }
        for (std::size_t i = 0; i < boxes_.size(); ++i)
            boxes_[i]->setChecked(lines.proposed(job).mid(qsizetype(i), 1) == QLatin1String("J"));
    }
    QStringList proposedLines() const {
        const MapFormat::Lines& lines = *job.format->lines;
        QStringList proposed;
        for (std::size_t i = 0; i < boxes_.size(); ++i)
            if (boxes_[i]->isChecked())
                proposed += lines.proposals[i].lines;
        proposed.prepend(lines.heading.arg(proposed.size()));
        return proposed;
    }

    QGroupBox *lines_, *proposal_;
    QPlainTextEdit* memo_;
    QVBoxLayout* ticks_;
    std::vector<QCheckBox*> boxes_;
    const MapFormat::Lines* ticksOf_ = nullptr;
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
        auto* format = new FormatForm(fresh('f'));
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
