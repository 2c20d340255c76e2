#include "rapskriv/run/PrintRun.h"

#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rapskriv/run/Locations.h"

#include <algorithm>
#include <cstring>

PrintFlags PrintChoices::flags() const {
    PrintFlags flags;
    if (report.isEmpty())
        for (const int summary : summaries)
            flags.set(summary, true);
    flags.put(PrintFlags::Layout, u'A');
    flags.set(PrintFlags::NoNatureClass, noNatureClass);
    flags.put(PrintFlags::OwnNotes, QChar(u'0' + std::clamp(noteLines, 0, 2)));
    flags.set(PrintFlags::History, history);
    flags.set(PrintFlags::CurrentSelection, currentSelection);
    flags.set(PrintFlags::PageNumbers, pageNumbers);
    flags.set(PrintFlags::Date, date);
    flags.set(PrintFlags::Logo, logo);
    return flags;
}

bool isStandList(const QString& report) {
    static const QStringList lists{"Beståndslista (LA4).rpt", "Planerade åtgärder (LA4).rpt", "Enkel lista (SA4).rpt",
                                   "Enkel lista (LA4).rpt", "Enkeltestlogotype.rpt"};
    return std::any_of(lists.begin(), lists.end(), [&](const QString& list) { return Text::sameText(list, report); });
}

PrintRun::PrintRun(PlanWords& words, const QString& reportFolder, const PrintChoices& choices,
                   ReportQuestions& questions)
    : choices(choices), questions(questions), words_(words), folder_(reportFolder) {}

std::unique_ptr<PrintJob> PrintRun::prepare(const std::function<void(const QString&)>& status) {
    // `plan` may have changed the property or its codes since the window was opened.
    if (QString why; !words_.open(TActProjPara(words_.project()), &why)) {
        ShowError(why);
        return nullptr;
    }
    const std::optional<QByteArray> row = words_.propertyRow();
    if (!row) {
        ShowError(QStringLiteral("Fastighetsregistret har inga uppgifter för år %1. Inget skrivs ut.")
                      .arg(words_.project().year));
        return nullptr;
    }
    memcpy(static_cast<void*>(&property_), row->constData(), sizeof property_);
    words_.flags = choices.flags();
    if (QString why; !words_.storeFlags(words_.flags, &why))
        Log(QStringLiteral("Utskriftsvalen sparas inte: ") + why);

    status(QStringLiteral("Öppnar rapport"));
    std::unique_ptr<PrintJob> opened =
        OpenReport(choices.report.isEmpty() ? QStringLiteral("Mainp.rpt") : choices.report);
    if (!opened)
        return nullptr;
    job = opened.get();
    status(QStringLiteral("Sätter sökvägar"));
    if (choices.report.isEmpty()) {
        SetLocationMain(*this);
        SetJobTitle(choices.heading);
    } else {
        SetLocation(*this, choices.report);
    }
    if (cancelled || (isStandList(choices.report) && !sort()))
        return nullptr;
    return opened;
}

bool PrintRun::sort() {
    if (!choices.sorting) {
        job->sortBy(0, Qt::AscendingOrder);
        return true;
    }
    int field = 0;
    Qt::SortOrder order = Qt::AscendingOrder;
    if (!questions.sorting(job->sortFields(), field, order))
        return false;
    job->sortBy(field, order);
    return true;
}

std::unique_ptr<PrintJob> PrintRun::OpenReport(const QString& name) {
    const QString path = Paths::resolve(Paths::join(folder_, name));
    if (!Paths::isPlainName(name) || !Paths::fileExists(path)) {
        ShowError(QStringLiteral("Rapporten '%1' finns inte i rapportbiblioteket (%2)!").arg(name, folder_));
        return nullptr;
    }
    QString error;
    std::unique_ptr<PrintJob> opened = PrintJob::open(path, words_, &error);
    if (!opened)
        ShowError(QStringLiteral("Rapporten kan inte läsas.\n") + error);
    return opened;
}

// ---- job operations ------------------------------------------------------------------------------------------------

void PrintRun::SetTableLocation(PrintJob* job, int n, const QString& path) {
    const bool done = job && job->locate(n, path);
    Log(QStringLiteral("SetTableLocation(%1, \"%2\") --> %3").arg(n).arg(path).arg(done));
}

void PrintRun::SetPropertyTableLocation(PrintJob* job, int n, const QString& file) {
    SetTableLocation(job, n, FastighetsFil(file, words_.project()));
}

QString PrintRun::HelpregPath(CodeRegister number) const {
    return HelpregSokvag(number, DataModule1()); // also a property's own codes
}

bool PrintRun::SetSelectionFormula(PrintJob* job, const QString& text) {
    const bool done = job && job->select(text);
    Log(QStringLiteral("SetSelectionFormula(%1) result: %2").arg(text).arg(done));
    return done;
}

bool PrintRun::AddSelectionFormula(PrintJob* job, const QString& condition) {
    if (condition.isEmpty() || !job)
        return job != nullptr;
    const QString before = job->selection();
    return SetSelectionFormula(job, before.isEmpty() ? condition : before + QStringLiteral(" and ") + condition);
}

bool PrintRun::AddYearSelection(PrintJob* job) {
    return AddSelectionFormula(job, QStringLiteral("{FAST.YEAR} = %1").arg(words_.year()));
}

bool PrintRun::SetFormula(PrintJob* job, const QString& name, const QVariant& value) {
    const bool done = job && job->setFormula(name, value);
    Log(QStringLiteral("SetFormula(%1, %2) SetFormula --> %3").arg(name, value.toString()).arg(done));
    return done;
}

PrintJob* PrintRun::OpenSubreport(PrintJob* job, int section, int i) {
    return job ? job->subreport(section, i) : nullptr;
}
