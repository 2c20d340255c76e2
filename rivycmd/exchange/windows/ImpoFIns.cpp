#include "rivycmd/exchange/windows/ImpoFIns.h"

#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/window/CmdGrund.h"
#include "rivycmd/exchange/files/TDbfUbe.h"
#include "rivycmd/exchange/import/ImpoKomm.h"
#include "rivycmd/exchange/windows/ImpoFInk.h"
#include "rivycmd/exchange/windows/SectionForm.h"

#include <QPushButton>
#include <QTabWidget>

namespace {

// What a new file begins with; a run without these keys has others.
ImportJob newFile() {
    ImportJob job;
    job.logFile = QStringLiteral("-");
    job.sheet = QStringLiteral("%ACTFILVAL%");
    job.folder = QStringLiteral("%ACTPROJKAT%\\IMPOFILE");
    return job;
}

void tellFields() {
    const QString file = messages().openFile(QStringLiteral("Visa fält från fil"), {}, QStringLiteral("dBase (*.dbf)"));
    if (file.isEmpty())
        return;
    try {
        QStringList lines{QStringLiteral("Följande fält fanns i filen:")};
        const DbfReader table(file);
        for (const auto& field : table.fields())
            lines += QStringLiteral("%1  %2").arg(lines.size()).arg(field.name);
        messages().info(lines.join(u'\n'));
    } catch (const ExchangeError& error) {
        messages().error(error.text());
    }
}

class ParaForm : public SectionForm<ImportJob> {
public:
    explicit ParaForm(const QStringList& fresh) : SectionForm(ImpoKomm::Keys(), 'p', fresh) {
        auto* show = new QPushButton(QStringLiteral("&Visa fält från fil"));
        show->setObjectName(QStringLiteral("ButtonLasAttriFil"));
        show->setAutoDefault(false);
        addBelow(show);
        layout()->setAlignment(show, Qt::AlignLeft | Qt::AlignTop);
        connect(show, &QPushButton::clicked, this, tellFields);
    }
};

class ImportEditor : public TfmCmdGrund {
public:
    explicit ImportEditor(bool wholeFile)
        : TfmCmdGrund('O', QStringLiteral("IMPORT inställningar"), QStringLiteral("Import_inst_llningsfil")) {
        setObjectName(QStringLiteral("TFormImpoIns"));
        keepsText = true;
        const ImportJob start = newFile();
        const auto fresh = [&](char section) {
            return ImpoKomm::WriteImportSection(start, section).sliced(1).filter(isNoRow);
        };
        const auto page = [&](char section, const QString& name, const QString& heading) {
            auto* made = new SectionForm<ImportJob>(ImpoKomm::Keys(), section, fresh(section));
            addPage(section, name, name, heading, made);
            return made;
        };
        auto* format = page('f', QStringLiteral("Format"), QStringLiteral("#FORMAT"));
        format->before = [this, format, tab = PageControl1->count() - 1] {
            PageControl1->setTabText(tab, QStringLiteral("Format = ") + format->job.format->importCaption);
        };
        addPage('p', QStringLiteral("Parametrar"), QStringLiteral("Parametrar"), QStringLiteral("#PARA"),
                new ParaForm(fresh('p')));
        page('a', QStringLiteral("Kapning"), QStringLiteral("#KAPNING"));
        if (wholeFile) {
            page('k', QStringLiteral("Karta"), QStringLiteral("#KARTA"));
            addInputs(fresh('u'));
        }
        resize(760, 600);
    }

private:
    void addInputs(const QStringList& fresh) {
        auto* page =
            new RowsForm<ImportJob>(ImpoKomm::Keys(), 'u', fresh, &ImportJob::inputs, QStringLiteral("Infilens namn"));
        TFrameLista* list = page->list;
        list->setObjectName(QStringLiteral("FrameLstInkor"));
        list->OnEdit = [page, list] {
            const QString row = list->GetCurrentRow().value_or(QString());
            TInkorPara input = TInkorPara::parse(row).value_or(TInkorPara());
            if (!ImpoFInk::EditInputRun(input, true, page->job.folder))
                return;
            if (const QString folder = Paths::folderOf(input.file); !folder.isEmpty()) {
                input.file = Paths::nameOf(input.file);
                page->job.folder = folder.size() > 1 ? folder.chopped(1) : folder;
                page->showValues();
            }
            list->SetCurrentRow(input.toText());
        };
        addPage('i', QStringLiteral("Inkorning"), QStringLiteral("Inkörning"), QStringLiteral("#INKORNING"), page);
    }
};

} // namespace

bool ImpoFIns::EditImportSettings(QString& spec) {
    return ImportEditor(true).EditFile(spec);
}

bool ImpoFIns::EditImportSections(char front, QStringList& lines) {
    return ImportEditor(false).EditSections(front, lines);
}
