#include "plan/valuation/data/Protocol.h"

#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>

namespace {

const QString section = QStringLiteral("Inställningar"), comments = QStringLiteral("Kommentar"),
              files = QStringLiteral("Filer"), lineCount = QStringLiteral("Antal rader");

// One table for reading and writing: each visitor gets a key and the setting that it stands for.
template <class Visitor> void each(Visitor& visit, ValuationSettings& s) {
    using Cost = ValuationSettings::Cost;
    using Income = ValuationSettings::Income;
    visit.text("SORTIM", s.priceList);
    visit.flag("Gallringsmall", s.thinningTemplate);
    visit.either("Slutavverkningstidpunkt", s.finalFellingComputed, u"Beräknas", u"Fast");
    visit.flag("Planförslag", s.planProposal);
    visit.flag("Förfallna åtgärder skall utföras", s.overdueMeasures);
    visit.interest("Kalkylränta", s.interest);
    visit.number("Redovisning, ungskog", s.youngStep, {1, 2, 5, 10});
    visit.number("Redovisning, skog", s.laterStep, {1, 2, 5, 10, 20});
    visit.number("Tidsomfattning", s.span, {});
    visit.choice("Kostnadsberäkning", s.cost, int(Cost::FixedPrice));
    visit.choice("Inkomstsberäkning", s.income, int(Income::FixedPrice));
    visit.number("Kostnad(kr/ha)", s.costPerHectare, {});
    visit.number("Kostnad(kr/m3sk)", s.costPerM3sk, {});
    visit.flag("Våt", s.wet);
    visit.flag("Torr", s.dry);
    // These two have always named the other option, in every protocol there is.
    visit.either("Örter/gräs", s.grass, u"Örter", u"Gräs");
    visit.either("Blåbär/lingon", s.cowberry, u"Blåbär", u"Lingon");
    visit.name("Område", s.region, {"Norra", "Mellan", "Södra"});
    visit.name("Klimatzon", s.climateZone, {"K1", "K2", "K3", "Nej"});
}

struct Reader {
    const CIni& ini;
    QString value(const char* key) const { return ini.value(section, QString::fromUtf8(key)).trimmed(); }

    void text(const char* key, QString& setting) const { setting = value(key); }
    void flag(const char* key, bool& setting) const {
        setting = ini.boolValue(section, QString::fromUtf8(key), setting);
    }
    void either(const char* key, bool& setting, QStringView, QStringView whenNot) const {
        if (const QString text = value(key); !text.isEmpty())
            setting = !Text::sameText(text, whenNot);
    }
    void interest(const char* key, double& setting) const { setting = Numbers::parseOr(value(key), setting); }
    void number(const char* key, int& setting, std::initializer_list<int> allowed) const {
        const int read = Numbers::parseIntOr(value(key), setting);
        if (allowed.size() == 0 || std::ranges::find(allowed, read) != allowed.end())
            setting = read;
    }
    template <class Choice> void choice(const char* key, Choice& setting, int last) const {
        const int read = Numbers::parseIntOr(value(key), int(setting));
        if (read >= 0 && read <= last)
            setting = Choice(read);
    }
    void name(const char* key, int& setting, const QStringList& names) const {
        for (int i = 0; i < int(names.size()); ++i)
            if (Text::sameText(names[i], value(key)))
                setting = i;
    }
};

struct Writer {
    CIni& ini;
    void text(const char* key, const QString& setting) const { ini.setValue(section, QString::fromUtf8(key), setting); }
    void flag(const char* key, bool setting) const { text(key, setting ? QStringLiteral("1") : QStringLiteral("0")); }
    void either(const char* key, bool setting, QStringView whenSet, QStringView whenNot) const {
        text(key, (setting ? whenSet : whenNot).toString());
    }
    void interest(const char* key, double setting) const {
        if (std::isfinite(setting)) // what cannot be read does not replace what could
            text(key, Numbers::formatFixedSv(setting, 2));
    }
    void number(const char* key, int setting, std::initializer_list<int>) const { text(key, QString::number(setting)); }
    template <class Choice> void choice(const char* key, Choice setting, int) const {
        text(key, QString::number(int(setting)));
    }
    void name(const char* key, int setting, const QStringList& names) const { text(key, names.value(setting)); }
};

} // namespace

Protocol Protocol::read(const QString& path) {
    Protocol protocol;
    const CIni ini(path);
    Reader reader{ini};
    each(reader, protocol.settings);
    protocol.settings.costPerHectare = -std::abs(protocol.settings.costPerHectare);
    protocol.settings.costPerM3sk = -std::abs(protocol.settings.costPerM3sk);
    protocol.settings.span = std::clamp(protocol.settings.span, 10, 250);
    const int lines = std::min(ini.intValue(comments, lineCount, 0), 10000);
    for (int i = 0; i < lines; ++i)
        protocol.comment << ini.value(comments, QString::number(i));
    protocol.managementTemplate = ini.value(files, QStringLiteral("Skötselmall"));
    protocol.exchangeTemplate = ini.value(files, QStringLiteral("Utbytesmall"));
    return protocol;
}

bool Protocol::write(const QString& path, QString* error) const {
    if (!takesValuation(path, error))
        return false;
    CIni ini(path);
    Writer writer{ini};
    ValuationSettings copy = settings;
    each(writer, copy);
    for (int i = int(comment.size()), before = ini.intValue(comments, lineCount, 0); i < before; ++i)
        ini.removeKey(comments, QString::number(i));
    ini.setValue(comments, lineCount, QString::number(comment.size()));
    for (int i = 0; i < int(comment.size()); ++i)
        ini.setValue(comments, QString::number(i), comment[i]);
    ini.setValue(files, QStringLiteral("Skötselmall"), managementTemplate);
    ini.setValue(files, QStringLiteral("Utbytesmall"), exchangeTemplate);
    return ini.save(error);
}

bool takesValuation(const QString& path, QString* error) {
    const QByteArray bytes = Files::readAll(path).value_or(QByteArray()); // why it cannot be read is told by writing
    if (bytes.trimmed().isEmpty())
        return true;
    const CIni file(path, CIni::Utf8); // some are written with an editor
    CIni known;
    Writer writer{known};
    ValuationSettings settings;
    each(writer, settings);
    known.setValue(comments, lineCount, {});
    known.setValue(files, QStringLiteral("Skötselmall"), {});
    known.setValue(files, QStringLiteral("Utbytesmall"), {});
    for (const QString& name : known.sections())
        for (const QString& key : known.keys(name))
            if (file.hasKey(name, key))
                return true;
    // An assortment's number and its sixteen shares.
    static const QRegularExpression shares(QStringLiteral(R"(^[ \t]*\d+[ \t]*=([ \t]*\d+[ \t]*,){15})"),
                                           QRegularExpression::MultilineOption);
    if (shares.match(Text::decode(bytes)).hasMatch())
        return true;
    if (error)
        *error = QStringLiteral("%1 innehåller något annat än en värdering och lämnas som den är. Välj en annan fil.")
                     .arg(path);
    return false;
}
