// The user's settings of the stand window, and small texts that windows keep for him.
#pragma once

#include <QString>

// Read when first asked for; the support library reads the volume unit from the same place.
struct StandSettings {
    bool visaDGS = false;                  // the DGS box opens by itself
    bool visaBKoder = false;               // description codes 2 to 5 beside the first
    bool rimlighetskontroll = false;       // plausibility check when a stand is saved
    bool stegaViaBestandsregister = false; // a stand picked in the map becomes the current one by the register
    bool visaNumeriskaKoder = false;
    bool autoresize = false;                              // texts grow with the window
    QString typsnitt = QStringLiteral("Times New Roman"); // of notes
    int typsnittStorlek = 9;
    bool typsnittAnvand = true;                         // also for notes without a font of their own
    QString atgardsvolymenhet = QStringLiteral("M3sk"); // or "M3fub"
    bool anvH5Slask = false;                            // anvh5 marks stands with history
    bool stegaViaBestandsnummer = false;                // PgUp and PgDn go by stand number
};
StandSettings& standSettings();
void LasInstallningar();
void SparaInstallningar();
bool VisaInstallningar(); // the dialog; true after "Ok"

// A text under the program's settings: "Urval\Snabb" is the value Snabb of the subkey Urval.
void WriteSetting(const QString& name, const QString& text);
QString ReadSetting(const QString& name, const QString& otherwise = {});
