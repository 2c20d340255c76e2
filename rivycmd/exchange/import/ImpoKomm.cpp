#include "rivycmd/exchange/import/ImpoKomm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/ExchangeSettings.h"

namespace {

using F = Fields;
using J = ImportJob;

constexpr double any = 999999999;

void format(F& f, J& job) {
    QString word = job.format->word;
    if (!f.raw(word, QStringLiteral("Format:")))
        return;
    if (const MapFormat* found = mapFormat(word); found && found->importCaption.size())
        job.format = found;
}

void formatParameter(F& f, J& job) {
    if (f.writing()) {
        for (const auto& parameter : job.format->importParameters) {
            QString number = QString::number(parameter.number);
            f.again();
            f.raw(number, {});
            parameter.fields(f, job);
        }
        return;
    }
    QString number, ignored;
    if (f.raw(number, {})) {
        const auto value = Numbers::parseInt(number);
        if (!value) {
            KommTolk::ReportError(QStringLiteral("Format parametrar."));
            f.refuse();
        }
        job.parameter = int(value.value_or(0));
    }
    if (const auto* parameter = FormatFields::find(job.format->importParameters, job.parameter))
        parameter->fields(f, job);
    else
        f.raw(ignored, {});
}

void newCodes(F& f, J& job) {
    const bool automatic = job.givenCodes == std::array<int, Codes::types>{-1, -1, -1, -1, -1};
    int kind = f.writing() && job.newCodes == J::Given && automatic ? int(J::NotStored) : job.newCodes;
    const bool read = f.word(kind,
                             {{QStringLiteral("0"), QStringLiteral("Läggs efter de sista")},
                              {QStringLiteral("1"), QStringLiteral("Lagras inte")},
                              {QStringLiteral("2"), QStringLiteral("Får koderna")}},
                             -1, QStringLiteral("Nya koder:"));
    if (read) {
        job.newCodes = kind;
        if (!f.forming()) // a form keeps what stands in it
            job.givenCodes.fill(-1);
    }
    static const QStringList names{QStringLiteral("Punkt:"), QStringLiteral("Linje:"), QStringLiteral("Yta:"),
                                   QStringLiteral("Text:"), QStringLiteral("Symbol:")};
    if (kind == J::Given)
        for (std::size_t type = 0; type < Codes::types; ++type)
            f.integer(job.givenCodes[type], -1, Codes::count[type] - 1, names[qsizetype(type)]);
}

void recordFields(F& f, J& job) {
    static const QStringList names{QStringLiteral("Kod:"),           QStringLiteral("Vinkel:"),
                                   QStringLiteral("Text / symbol:"), QStringLiteral("Textplacering:"),
                                   QStringLiteral("Höjd:"),          QStringLiteral("Spärrning:")};
    for (std::size_t i = 0; i < job.fields.size(); ++i) {
        if (i >= 3)
            f.mayEnd();
        QString text = job.fields[i].isEmpty() ? QStringLiteral("0") : job.fields[i];
        if (f.writing() && text.contains(u' '))
            text = u'\'' + text + u'\'';
        if (!f.raw(text, names[qsizetype(i)]))
            continue;
        job.fields[i] = text;
        if (i == 0 && !f.forming()) // the last three may be missing
            std::fill(job.fields.begin() + 3, job.fields.end(), QStringLiteral("0"));
    }
}

void conversion(F& f, J& job) {
    if (!f.on(job.convert, QStringLiteral("Omvandla koordinater")))
        return;
    f.number(job.fileOrigin.x, {-any, any}, QStringLiteral("Filens origo öst:"), 4);
    f.number(job.fileOrigin.y, {-any, any}, QStringLiteral("Filens origo norr:"), 4);
    for (double* metres : {&job.gridOrigin.x, &job.gridOrigin.y}) {
        double km = *metres / 1000;
        if (f.number(km, {-any, any},
                     metres == &job.gridOrigin.x ? QStringLiteral("Nätets öst (km):")
                                                 : QStringLiteral("Nätets norr (km):"),
                     4))
            *metres = km * 1000;
    }
    f.number(job.factor, {-any, any}, QStringLiteral("Faktor:"), 9);
}

void creation(F& f, J& job) {
    f.yesNo(job.createSheet, QStringLiteral("Delblad"));
    f.yesNo(job.createMap, QStringLiteral("Karta"));
    if (!job.createMap)
        return;
    f.number(job.printScale, {1, any}, QStringLiteral("Tryckskala:"), 0);
    f.number(job.resolution, {0.00001, 9999999}, QStringLiteral("Upplösning i mm:"), 5);
}

void map(F& f, J& job) {
    QString name = QStringLiteral("%ACTBASKAT%");
    if (!f.raw(name, QStringLiteral("Karta")))
        return;
    if (!job.createMap) {
        if (!KommTolk::LoadBaseMap())
            f.refuse();
        return;
    }
    job.newMap = ProjUtil::ActiveProject().mapName;
    if (!DefFiler::LoadManerForMap())
        f.refuse();
    DefFiler::LoadAttributeDefsForMap();
}

void sheet(F& f, J& job) {
    if (f.raw(job.sheet, QStringLiteral("Delblad / skikt:")) && !ProjUtil::ParseSheetNumber(job.sheet))
        f.refuse();
}

void codeFile(F& f, J& job) {
    QString kind = QStringLiteral("A");
    f.raw(kind, {});
    QString which = job.codeFile.isEmpty() ? QStringLiteral("-") : CmdUtils::QuoteValue(job.codeFile);
    if (f.raw(which, QStringLiteral("Detaljtabell:")))
        job.codeFile = which.size() <= 1 ? QString() : KommTolk::SpecInTree(which);
}

void clearing(F& f, J& job) {
    static constexpr QStringView letters = u"JSN";
    QString letter = letters[job.clear];
    if (f.raw(letter, QStringLiteral("Rensa KAR filen innan inläsningen")))
        if (const qsizetype at = letter.size() == 1 ? letters.indexOf(letter) : -1; at >= 0)
            job.clear = int(at);
}

void input(F& f, J& job) {
    if (f.writing()) {
        for (QString value : job.inputs.isEmpty() ? QStringList{job.input.toText()} : job.inputs) {
            f.again();
            FormatFields::text(f, value, {});
        }
        return;
    }
    QString value;
    if (f.raw(value, QStringLiteral("Inkörning:")))
        job.inputs += value;
}

} // namespace

const std::vector<SettingsKey<ImportJob>>& ImpoKomm::Keys() {
    // clang-format off
    static const std::vector<SettingsKey<J>> keys{
        {u"INFORMAT", 'f', format},
        {u"F_PARA", 'f', formatParameter},

        {u"NYA_KODER", 'p', newCodes},
        {u"KOD_VIA_FILNAMN", 'p', [](F& f, J& j) { f.yesNo(j.codeByFileName, QStringLiteral("Kod via filnamn")); }},
        {u"DOSTEXT", 'p', [](F& f, J& j) { f.yesNo(j.dosText, QStringLiteral("Dos text")); }},
        {u"HOJDSKAL", 'p', [](F& f, J& j) { f.number(j.heightScale, {1e-6, 1e300}, QStringLiteral("Höjdskala:"), 4); }},
        {u"FALTNR_MAP_ATTRI", 'p', recordFields},

        {u"KapRekt", 'a', [](F& f, J& j) { f.extent(j.clip, QStringLiteral("Utbredning")); }},
        {u"KOORDKONV", 'a', conversion},

        {u"Skapa_Karta", 'k', creation},
        {u"BASKAT", 'k', map},
        {u"FILVAL", 'k', sheet},
        {u"SELEKT", 'k', codeFile},

        {u"LOAD_ATTR_FILE", 'u', [](F& f, J& j) { f.spec(j.attributeFile, QStringLiteral("Attributfil:")); }, [](const J& j) { return !j.attributeFile.isEmpty(); }},
        {u"RENSA_BASFIL", 'u', clearing},
        {u"INKAT", 'u', [](F& f, J& j) { FormatFields::text(f, j.folder, QStringLiteral("In mapp:")); }},
        {u"IMPORT", 'u', input},
    };
    // clang-format on
    return keys;
}

QStringList ImpoKomm::WriteImportSection(const ImportJob& job, char section) {
    static const std::map<char, QString> headings{{'f', QStringLiteral("#FORMAT ;")},
                                                  {'p', QStringLiteral("#PARA ;")},
                                                  {'a', QStringLiteral("#KAPNING ;")},
                                                  {'k', QStringLiteral("#KARTA ;")},
                                                  {'u', QStringLiteral("#INKORNING ;")}};
    SectionLines lines = ExchangeSettings::write(Keys(), job, section, headings.at(section), u"IMPORT");
    if (section == 'u')
        lines.add(QStringLiteral("STARTMENY: "));
    return lines.lines();
}

QString ImpoKomm::DescribeImportSettings(const ImportJob& job, char section) {
    QString text;
    if (section == 'f') {
        text = job.format->importCaption;
    } else if (section == 'p') {
        if (job.newCodes == ImportJob::AfterLast)
            text += QStringLiteral("Behandla nya koder  ");
        if (job.codeByFileName)
            text += QStringLiteral("Via filnamn  ");
        if (job.dosText)
            text += QStringLiteral("Dos text");
    } else {
        const TUtbredning& clip = job.clip;
        text = clip.kind == 'U' ? QStringLiteral("Enligt karta.")
                                : ExchangeSettings::describeClip(clip, QStringLiteral("Enligt delbladet"));
        if (job.convert)
            text += QStringLiteral("  Koord. omvandling");
    }
    return text.isEmpty() ? QStringLiteral("-") : text;
}
