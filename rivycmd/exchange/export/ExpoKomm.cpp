#include "rivycmd/exchange/export/ExpoKomm.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/project/CmdUtils.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/ExchangeSettings.h"

namespace {

using F = Fields;
using J = ExportJob;

constexpr double any = 1e300;

void format(F& f, J& job) {
    QString word = job.format->word;
    if (!f.raw(word, QStringLiteral("Format:")))
        return;
    if (const MapFormat* found = mapFormat(word); found && !found->caption.isEmpty())
        job.format = found;
}

void formatParameter(F& f, J& job) {
    if (f.writing()) {
        for (const auto& parameter : job.format->exportParameters) {
            QString number = QString::number(parameter.number);
            f.again();
            f.raw(number, {});
            parameter.fields(f, job);
        }
        return;
    }
    QString number;
    if (f.raw(number, {})) {
        const auto value = Numbers::parseInt(number);
        if (!value) {
            KommTolk::ReportError(QStringLiteral("Format parametrar."));
            f.refuse();
        }
        job.parameter = int(value.value_or(0));
    }
    QString ignored;
    if (const auto* parameter = FormatFields::find(job.format->exportParameters, job.parameter))
        parameter->fields(f, job);
    else
        f.raw(ignored, {});
}

void angles(F& f, J& job) {
    f.number(job.turn, {0.1, any}, QStringLiteral("Ett varv:"));
    f.yesNo(job.clockwise, QStringLiteral("Medurs"));
    f.word(job.zeroNorth,
           {{QStringLiteral("0"), QStringLiteral("Öster")}, {QStringLiteral("1"), QStringLiteral("Norr")}}, 0,
           QStringLiteral("Noll åt"));
}

// One digit, and nothing else of the value counts; another one is passed over.
void digit(F& f, int& value, int least, int most, const QString& caption) {
    QString text = QString::number(value);
    if (f.raw(text, caption) && !text.isEmpty() && text[0].digitValue() >= least && text[0].digitValue() <= most)
        value = text[0].digitValue();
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
    // A rectangle without size is what there is before anybody has given one.
    f.number(job.alternativeWidth, {0, any, 0.1, any}, QStringLiteral("Bredd:"));
    f.number(job.alternativeHeight, {0, any, 0.1, any}, QStringLiteral("Höjd:"));
}

void map(F& f, J&) {
    QString name = QStringLiteral("%ACTBASKAT%");
    if (f.raw(name, QStringLiteral("Karta")) && !KommTolk::LoadBaseMap())
        f.refuse();
}

void selection(F& f, J& job) {
    QString kind = job.simpleSelection ? QStringLiteral("E") : QStringLiteral("A");
    if (f.raw(kind, QStringLiteral("Selektering:")))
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

void output(F& f, J& job) {
    if (f.writing()) {
        for (QString value : job.outputs.isEmpty() ? QStringList{job.output.toText()} : job.outputs) {
            f.again();
            FormatFields::text(f, value, {});
        }
        return;
    }
    QString value;
    if (f.raw(value, QStringLiteral("Utkörning:")))
        job.outputs += value;
}

} // namespace

const std::vector<SettingsKey<ExportJob>>& ExpoKomm::Keys() {
    // clang-format off
    static const std::vector<SettingsKey<J>> keys{
        {u"UTFORMAT", 'f', format},
        {u"F_PARA", 'f', formatParameter},

        {u"DELA_AVSTAVAD_TEXT", 'p', [](F& f, J& j) { onlyYes(f, j.splitHyphenated, QStringLiteral("Dela avstavad text")); }},
        {u"DELA_BOJD_TEXT", 'p', [](F& f, J& j) { onlyYes(f, j.splitBent, QStringLiteral("Dela böjd text")); }},
        {u"TXTSYM_HOJDFAKTOR", 'p', [](F& f, J& j) { f.number(j.heightFactor, {0.001, any}, QStringLiteral("Höjdfaktor:")); }},
        {u"VINK_KONV", 'p', angles},
        {u"FILE_LOCK", 'p', [](F& f, J& j) { onlyYes(f, j.keepLock, QStringLiteral("Lås kartfilerna")); }},
        {u"ANTAL_DECI", 'p', [](F& f, J& j) { digit(f, j.decimals, 0, 9, QStringLiteral("Decimaler:")); }},
        {u"UPPEHALLS_KOD", 'p', [](F& f, J& j) { digit(f, j.gaps, 1, 3, QStringLiteral("Uppehåll:")); }},

        {u"KapRekt", 'a', [](F& f, J& j) { f.extent(j.clip, QStringLiteral("Utbredning")); }},
        {u"ALTKOORD", 'a', alternative},

        {u"BASKAT", 'k', map},
        {u"FILVAL", 'k', [](F& f, J& j) { f.sheets(j.sheets, QStringLiteral("Delblad / skikt:")); }},
        {u"SELEKT", 'k', selection},

        {u"LOAD_ATTR_FILE", 'u', [](F& f, J& j) { f.spec(j.attributeFile, QStringLiteral("Attributfil:")); }, [](const J& j) { return !j.attributeFile.isEmpty(); }},
        {u"UTKAT", 'u', [](F& f, J& j) { FormatFields::text(f, j.folder, QStringLiteral("Ut mapp:")); }},
        {u"EXPORT", 'u', output},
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
    SectionLines lines = ExchangeSettings::write(Keys(), job, section, headings.at(section), u"EXPORT");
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
