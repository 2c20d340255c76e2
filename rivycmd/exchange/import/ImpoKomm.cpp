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

void newCodes(F& f, J& job) {
    const bool automatic = job.givenCodes == std::array<int, Codes::types>{-1, -1, -1, -1, -1};
    int kind = f.writing() && job.newCodes == J::Given && automatic ? int(J::NotStored) : job.newCodes;
    const bool read = f.word(kind,
                             {{QStringLiteral("0"), QStringLiteral("Efter sista nummret i detaljtabellen")},
                              {QStringLiteral("1"), QStringLiteral("Ej med")},
                              {QStringLiteral("2"), QStringLiteral("Hamna på koderna")}},
                             -1, QStringLiteral("RIV koder för nya detaljkoder:"));
    if (read) {
        job.newCodes = kind;
        if (!f.forming()) // a form keeps what stands in it
            job.givenCodes.fill(-1);
    }
    static const QStringList names{QStringLiteral("Pkt"), QStringLiteral("Lin"), QStringLiteral("Yta"),
                                   QStringLiteral("Txt"), QStringLiteral("Sym")};
    if (kind == J::Given)
        for (std::size_t type = 0; type < Codes::types; ++type)
            f.integer(job.givenCodes[type], -1, Codes::count[type] - 1, names[qsizetype(type)]);
}

void recordFields(F& f, J& job) {
    static const QStringList names{QStringLiteral("Fält nr eller namn: Detaljkod"),
                                   QStringLiteral("Vinkel"),
                                   QStringLiteral("Text / SymNr"),
                                   QStringLiteral("Textläge"),
                                   QStringLiteral("Höjd"),
                                   QStringLiteral("Textspärr %")};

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
    f.yesNo(job.convert, QStringLiteral("Koordinat omvandling"));
    if (!f.follows(job.convert))
        return;
    f.number(job.fileOrigin.x, {.min = -any, .max = any, .written = 4}, QStringLiteral("I filen Väst-Öst"), 4);
    f.number(job.fileOrigin.y, {.min = -any, .max = any, .written = 4}, QStringLiteral("Syd-Norr"), 4);
    f.number(job.gridOriginKm.x, {.min = -any, .max = any, .written = 4}, QStringLiteral("I Rikets nät Väst-Öst"), 4);
    f.number(job.gridOriginKm.y, {.min = -any, .max = any, .written = 4}, QStringLiteral("Syd-Norr"), 4);
    f.number(job.factor, {.min = -any, .max = any, .written = 9}, QStringLiteral("Skal faktor:"), 9);
}

void creation(F& f, J& job) {
    f.line(QStringLiteral("Skapa:"));
    f.yesNo(job.createSheet, QStringLiteral("Delblad"));
    f.yesNo(job.createMap, QStringLiteral("Karta"));
    if (!job.createMap)
        return;
    f.number(job.printScale, {.min = 1, .max = any, .written = 0}, QStringLiteral("Tryckskala:"), 0);
    f.number(job.resolution, {.min = 0.00001, .max = 9999999, .written = 5}, QStringLiteral("Upplösning i mm:"), 5);
}

void map(F& f, J& job) {
    if (!f.map(job.map, QStringLiteral("Karta")))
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

// A sheet's number; in a file also the current sheet, or a parameter.
void sheet(F& f, J& job) {
    const QString caption = QStringLiteral("Delblad / skikt:");
    const auto valid = [&] { return ProjUtil::ParseSheetNumber(job.sheet).has_value(); };
    if (!f.forming()) {
        if (f.raw(job.sheet, caption) && !job.sheet.contains(u'%') && !valid())
            f.refuse();
        return;
    }
    enum { Current, Fixed, Parameter };
    const QString number = job.sheet.mid(1, 1);
    int kind = !job.sheet.startsWith(u'%') ? Fixed : number >= u"1" && number <= u"9" ? Parameter : Current;
    f.choice(kind, {QStringLiteral("Aktuell"), QStringLiteral("Fast"), QStringLiteral("Via styrparameter  Nr:")},
             {caption, "RadioGroupDelblad"});
    if (kind == Current) {
        job.sheet = QStringLiteral("%ACTFILVAL%");
    } else if (kind == Fixed) {
        if (job.sheet.startsWith(u'%'))
            job.sheet = QStringLiteral("0101");
        f.raw(job.sheet, {{}, "EditDelblad"});
        if (!valid())
            f.refuse();
    } else {
        static const QStringList numbers = QStringLiteral("123456789").split(QString(), Qt::SkipEmptyParts);
        int chosen = numbers.contains(number) ? int(numbers.indexOf(number)) : 1; // the first one is the map
        f.choice(chosen, numbers, {{}, "EditDelbladPara"});
        job.sheet = QStringLiteral("%%1%").arg(numbers[chosen]);
    }
}

void codeFile(F& f, J& job) {
    if (f.forming()) {
        f.spec(job.codeFile, {QStringLiteral("Detaljtabell:"), "ComboBoxSelekt"}, QStringLiteral("Sd"));
        return;
    }
    QString kind = QStringLiteral("A");
    f.raw(kind, {});
    QString which = job.codeFile.isEmpty() ? QStringLiteral("-") : CmdUtils::QuoteValue(job.codeFile);
    if (f.raw(which, {}))
        job.codeFile = which.size() <= 1 ? QString() : KommTolk::SpecInTree(which);
}

void clearing(F& f, J& job) {
    static constexpr QStringView letters = u"JSN";
    const QString caption = QStringLiteral("Rensa KAR filen innan inläsningen");
    if (f.forming()) {
        f.choice(job.clear, {QStringLiteral("JA"), QStringLiteral("Bara de i detaljtabellen"), QStringLiteral("NEJ")},
                 caption);
        return;
    }
    QString letter = letters[job.clear];
    if (f.raw(letter, caption))
        if (const qsizetype at = letters.indexOf(letter.left(1)); at >= 0 && !letter.isEmpty())
            job.clear = int(at);
}

void folder(F& f, J& job) {
    if (!f.forming()) {
        FormatFields::text(f, job.folder, {});
        return;
    }
    f.oneOf(job.folder,
            {QStringLiteral("%ACTPROJKAT%\\IMPOFILE"), QStringLiteral("%ACTPROJKAT%\\%BASKAT%"),
             QStringLiteral("%STARTKAT%\\IMPOFILE")},
            {QStringLiteral("In mapp:"), "ComboBoxInMapp"});
}

} // namespace

const std::vector<SettingsKey<ImportJob>>& ImpoKomm::Keys() {
    // clang-format off
    static const std::vector<SettingsKey<J>> keys{
        {u"INFORMAT", 'f', [](F& f, J& j) { ExchangeSettings::format(f, j, &MapFormat::importCaption); }},
        {u"F_PARA", 'f', [](F& f, J& j) { ExchangeSettings::formatParameter(f, j, &MapFormat::importParameters); }},

        {u"NYA_KODER", 'p', newCodes},
        {u"KOD_VIA_FILNAMN", 'p', [](F& f, J& j) { f.yesNo(j.codeByFileName, QStringLiteral("Detalj koder via filnamnen")); }},
        {u"DOSTEXT", 'p', [](F& f, J& j) { f.yesNo(j.dosText, QStringLiteral("Dos texter")); }},
        {u"HOJDSKAL", 'p', [](F& f, J& j) { f.number(j.heightScale, {.min = 1e-6, .max = 1e300, .written = 4}, QStringLiteral("Höjd skalning"), 4); }},
        {u"FALTNR_MAP_ATTRI", 'p', recordFields},

        {u"KapRekt", 'a', [](F& f, J& j) { f.extent(j.clip, QStringLiteral("Kapning - Utbredning")); }},
        {u"KOORDKONV", 'a', conversion},

        {u"Skapa_Karta", 'k', creation},
        {u"BASKAT", 'k', map},
        {u"FILVAL", 'k', sheet},
        {u"SELEKT", 'k', codeFile},
        {u"LOGFIL", 'k', [](F& f, J& j) { ExchangeSettings::logFile(f, j, QStringLiteral("%BASKAT%\\IMPORT.LOG")); }},

        {u"LOAD_ATTR_FILE", 'u', [](F& f, J& j) { ExchangeSettings::attributeFile(f, j.attributeFile); }, [](const J& j) { return !j.attributeFile.isEmpty(); }},
        {u"RENSA_BASFIL", 'u', clearing},
        {u"INKAT", 'u', folder},
        {u"IMPORT", 'u', [](F& f, J& j) { ExchangeSettings::rows(f, j.inputs); }},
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
    ImportJob whole = job;
    if (whole.inputs.isEmpty())
        whole.inputs = {job.input.toText()};
    SectionLines lines = ExchangeSettings::write(Keys(), whole, section, headings.at(section), u"IMPORT");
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
