#include "plan/stands/settings/StandSettings.h"

#include "platform/base/Settings.h"

namespace {

const QString formKey = Settings::root + QStringLiteral("\\Beståndsformulär");

// One table for reading and writing.
template <class Boolean, class Integer, class String>
void each(StandSettings& s, Boolean boolean, Integer integer, String string) {
    boolean("VisaDGS", s.visaDGS);
    boolean("VisaBKoder", s.visaBKoder);
    boolean("Rimlighetskontroll", s.rimlighetskontroll);
    boolean("StegaViaBeståndsregister", s.stegaViaBestandsregister);
    boolean("VisaNumeriskaKoder", s.visaNumeriskaKoder);
    boolean("Autoresize", s.autoresize);
    string("Typsnitt", s.typsnitt);
    integer("Typsnitt, strl", s.typsnittStorlek);
    boolean("Typsnitt, använd", s.typsnittAnvand);
    string("åtgärdsvolymenhet", s.atgardsvolymenhet);
    boolean("Använd AnvH5 som slaskvariabel", s.anvH5Slask);
    boolean("Stega via beståndsnummer", s.stegaViaBestandsnummer);
}

// Subkey and value name of a setting's full name.
std::pair<QString, QString> placeOf(const QString& name) {
    const qsizetype cut = name.lastIndexOf(u'\\');
    QString key = Settings::root;
    if (cut > 0)
        key += (name.startsWith(u'\\') ? QString() : QStringLiteral("\\")) + name.left(cut);
    return {key, name.mid(cut + 1).left(255)};
}

} // namespace

StandSettings& standSettings() {
    static StandSettings settings;
    static bool read = false;
    if (!std::exchange(read, true))
        LasInstallningar();
    return settings;
}

void LasInstallningar() {
    each(
        standSettings(),
        [](const char* name, bool& value) { value = Settings::boolean(formKey, QString::fromUtf8(name), value); },
        [](const char* name, int& value) { value = Settings::integer(formKey, QString::fromUtf8(name), value); },
        [](const char* name, QString& value) {
            static const StandSettings defaults;
            const QString text = Settings::text(formKey, QString::fromUtf8(name));
            value = !text.trimmed().isEmpty()             ? text
                    : &value == &standSettings().typsnitt ? defaults.typsnitt
                                                          : defaults.atgardsvolymenhet;
        });
}

void SparaInstallningar() {
    each(
        standSettings(),
        [](const char* name, bool value) { Settings::setBoolean(formKey, QString::fromUtf8(name), value); },
        [](const char* name, int value) { Settings::setInteger(formKey, QString::fromUtf8(name), value); },
        [](const char* name, const QString& value) { Settings::setText(formKey, QString::fromUtf8(name), value); });
}

void WriteSetting(const QString& name, const QString& text) {
    const auto [key, value] = placeOf(name);
    Settings::setText(key, value, text);
}

QString ReadSetting(const QString& name, const QString& otherwise) {
    const auto [key, value] = placeOf(name);
    return Settings::text(key, value, otherwise);
}
