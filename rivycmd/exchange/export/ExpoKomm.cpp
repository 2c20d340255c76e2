#include "rivycmd/exchange/export/ExpoKomm.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/ExchangeSettings.h"

namespace {

using F = Fields;
using J = ExportJob;

constexpr double any = 1e300;

void angles(F& f, J& job) {
    f.number(job.turn, {0.1, any}, QStringLiteral("Ett varv ="));
    f.yesNo(job.clockwise, QStringLiteral("Med urs"));
    f.word(job.zeroNorth, {{QStringLiteral("0"), QStringLiteral("Öst")}, {QStringLiteral("1"), QStringLiteral("Norr")}},
           0, QStringLiteral("0 grader åt"));
}

// One digit, and nothing else of the value counts; another one is passed over.
void digit(F& f, int& value, int least, int most, const QString& caption) {
    QString text = QString::number(value);
    if (f.forming())
        f.integer(value, least, most, caption);
    else if (f.raw(text, caption) && !text.isEmpty() && text[0].digitValue() >= least && text[0].digitValue() <= most)
        value = text[0].digitValue();
}

void gaps(F& f, J& job) {
    const QString caption = QStringLiteral("Linje uppehålls kod:");
    if (!f.forming())
        return digit(f, job.gaps, 1, 3, caption);
    int handling = job.gaps - 1;
    f.choice(handling,
             {QStringLiteral("1 linje   = Behandlas ej"), QStringLiteral("2 linjer = Ta bort uppehållen"),
              QStringLiteral("3 linjer = Uppehållen som egen kod")},
             caption);
    job.gaps = handling + 1;
}

void onlyYes(F& f, bool& value, const QString& caption) {
    QString text = value ? QStringLiteral("J") : QStringLiteral("N");
    if (f.forming())
        f.yesNo(value, caption);
    else if (f.raw(text, caption))
        value = text == QLatin1String("J");
}

void alternative(F& f, J& job) {
    f.yesNo(job.alternative, QStringLiteral("Alternativa koordinater"));
    f.follows(job.alternative);
    // A rectangle without size is what there is before anybody has given one.
    f.number(job.alternativeWidth, {0, any, 0.1, any}, QStringLiteral("Bredd / Antal kolonner"));
    f.number(job.alternativeHeight, {0, any, 0.1, any}, QStringLiteral("Höjd / Antal rader"));
}

void map(F& f, J& job) {
    if (f.map(job.map, QStringLiteral("Karta")) && !KommTolk::LoadBaseMap())
        f.refuse();
}

void selection(F& f, J& job) {
    QString kind = job.simpleSelection ? QStringLiteral("E") : QStringLiteral("A");
    if (f.raw(kind, {}))
        job.simpleSelection = kind != QLatin1String("A");
    QString which = job.simpleSelection && job.codes != J::File
                        ? (job.codes == J::All ? QStringLiteral("-") : QStringLiteral("R"))
                        : CmdUtils::QuoteValue(job.selection);
    if (!f.raw(which, {}))
        return;
    job.selection.clear();
    if (job.simpleSelection && which.size() == 1) {
        job.codes = which == QLatin1String("-") ? J::All : J::AsLeft;
        return;
    }
    job.codes = J::File;
    job.selection = KommTolk::SpecInTree(which);
}

void chooseSelection(F& f, J& job) {
    if (!f.forming())
        return selection(f, job);
    bool advanced = !job.simpleSelection;
    QString file = job.codes == J::All      ? QStringLiteral("-")
                   : job.codes == J::AsLeft ? QStringLiteral("R")
                                            : job.selection;
    f.line(QStringLiteral("Selektering:"));
    f.yesNo(advanced, {QStringLiteral("Avancerad"), "CheckBoxAvanceradSelekt"});
    if (advanced == job.simpleSelection) // the other kind of file: begin with what is there
        file = QStringLiteral("R");
    f.spec(file, {{}, advanced ? "ComboBoxAvanceradSelekt" : "ComboBoxEnkelSelekt"},
           advanced ? QStringLiteral("Sd") : QStringLiteral("S_"));
    if (file.isEmpty())
        f.refuse();
    job.codes = advanced || file.size() > 1 ? J::File : file == QLatin1String("R") ? J::AsLeft : J::All;
    job.simpleSelection = !advanced;
    job.selection = job.codes == J::File ? file : QString();
}

void folder(F& f, J& job) {
    if (!f.forming()) {
        FormatFields::text(f, job.folder, {});
        return;
    }
    f.oneOf(job.folder,
            {QStringLiteral("%ACTPROJKAT%\\EXPOFILE"), QStringLiteral("%ACTPROJKAT%\\%BASKAT%"),
             QStringLiteral("%STARTKAT%\\EXPOFILE")},
            {QStringLiteral("Ut mapp:"), "ComboBoxUtMapp"});
    if (job.folder.isEmpty())
        f.refuse();
}

} // namespace

const std::vector<SettingsKey<ExportJob>>& ExpoKomm::Keys() {
    // clang-format off
    static const std::vector<SettingsKey<J>> keys{
        {u"UTFORMAT", 'f', [](F& f, J& j) { ExchangeSettings::format(f, j, &MapFormat::caption); }},
        {u"F_PARA", 'f', [](F& f, J& j) { ExchangeSettings::formatParameter(f, j, &MapFormat::exportParameters); }},

        {u"DELA_AVSTAVAD_TEXT", 'p', [](F& f, J& j) { onlyYes(f, j.splitHyphenated, QStringLiteral("Dela på avstavad text")); }},
        {u"DELA_BOJD_TEXT", 'p', [](F& f, J& j) { onlyYes(f, j.splitBent, QStringLiteral("Dela på böjd text")); }},
        {u"TXTSYM_HOJDFAKTOR", 'p', [](F& f, J& j) { f.number(j.heightFactor, {0.001, any}, QStringLiteral("Höjd faktor")); }},
        {u"VINK_KONV", 'p', angles},
        {u"FILE_LOCK", 'p', [](F& f, J& j) { onlyYes(f, j.keepLock, QStringLiteral("Med fillåsning")); }},
        {u"ANTAL_DECI", 'p', [](F& f, J& j) { digit(f, j.decimals, 0, 9, QStringLiteral("Antal decimaler")); }},
        {u"UPPEHALLS_KOD", 'p', gaps},

        {u"KapRekt", 'a', [](F& f, J& j) { f.extent(j.clip, QStringLiteral("Kapning - Utbredning")); }},
        {u"ALTKOORD", 'a', alternative},

        {u"BASKAT", 'k', map},
        {u"FILVAL", 'k', [](F& f, J& j) { f.sheets(j.sheets, QStringLiteral("Delblad / skikt:")); }},
        {u"SELEKT", 'k', chooseSelection},
        {u"LOGFIL", 'k', [](F& f, J& j) { ExchangeSettings::logFile(f, j, QStringLiteral("%BASKAT%\\EXPORT.LOG")); }},

        {u"LOAD_ATTR_FILE", 'u', [](F& f, J& j) { ExchangeSettings::attributeFile(f, j.attributeFile); }, [](const J& j) { return !j.attributeFile.isEmpty(); }},
        {u"EXPORT", 'u', [](F& f, J& j) { ExchangeSettings::rows(f, j.outputs); }},
        {u"UTKAT", 'u', folder},
    };
    // clang-format on
    return keys;
}

QStringList ExpoKomm::WriteExportSection(const ExportJob& job, char section) {
    static const std::map<char, QString> headings{{'f', QStringLiteral("#FORMAT ;")},
                                                  {'p', QStringLiteral("#PARA ;")},
                                                  {'a', QStringLiteral("#KAPNING ;")},
                                                  {'k', QStringLiteral("#KARTA ;")},
                                                  {'u', QStringLiteral("#UTKORNING ;")}};
    ExportJob whole = job;
    if (whole.outputs.isEmpty())
        whole.outputs = {job.output.toText()};
    SectionLines lines = ExchangeSettings::write(Keys(), whole, section, headings.at(section), u"EXPORT");
    if (section == 'u')
        lines.add(QStringLiteral("STARTMENY: "));
    return lines.lines();
}

QString ExpoKomm::DescribeExportSettings(const ExportJob& job, char section) {
    QString text;
    if (section == 'f') {
        text = job.format->caption;
    } else if (section == 'p') {
        if (job.splitHyphenated || job.splitBent)
            text += QStringLiteral("Dela text  ");
        if (job.keepLock)
            text += QStringLiteral("Fillåsning  ");
        text += QStringLiteral("%1 decimaler  ").arg(job.decimals);
        if (job.gaps > ExportJob::Ignored)
            text += QStringLiteral("Uppehålls kod %1").arg(job.gaps);
    } else {
        text = ExchangeSettings::describeClip(job.clip, QStringLiteral("Hela"));
        if (job.alternative)
            text += QStringLiteral(",  Alt. koord");
    }
    return text.isEmpty() ? QStringLiteral("-") : text;
}
