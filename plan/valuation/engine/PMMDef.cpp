#include "plan/valuation/engine/PMMDef.h"

#include "kvstod2/calc/Yield.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"

#include <QFile>
#include <cmath>
#include <memory>
#include <numbers>
#include <stdexcept>

namespace PMMDef {

namespace {

std::unique_ptr<QFile> logFile;
bool faultKept = false;

QString line(const char* name, double value) {
    return QString::fromUtf8(name) + QStringLiteral("%1").arg(value, 10, 'f', 3) + u'\n';
}
QString line(const char* name, bool value) {
    return QString::fromUtf8(name) + (value ? QStringLiteral("TRUE\n") : QStringLiteral("FALSE\n"));
}
QString line(const char* name, int value) {
    return QString::fromUtf8(name) + QString::number(value) + u'\n';
}

QString dump(const Records& species, const TPmmYta& site) {
    QString text;
    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        const TPmmTradslag& s = species[size_t(i)];
        if (!s.exist)
            continue;
        text += line("Tradslag: ", i) + line("  exist ", true);
        for (const auto& [name, value] : {std::pair("  grundyta ", s.grundyta),
                                          {"  stamantal ", s.stamantal},
                                          {"  dg ", s.dg},
                                          {"  abrh ", s.abrh},
                                          {"  totgrundyta ", s.totgrundyta},
                                          {"  totstamantal ", s.totstamantal},
                                          {"  volym ", s.volym},
                                          {"  volymtillv ", s.volymtillv},
                                          {"  grundytetillv ", s.grundytetillv},
                                          {"  grundytaUt ", s.grundytaUt},
                                          {"  dodlangsamt ", s.dodlangsamt},
                                          {"  dodsnabbt ", s.dodsnabbt}})
            text += line(name, value);
        text += line("  nygallrad ", s.nygallrad != 0) + line("  gallradnagongang ", s.gallradnagongang != 0);
        text += line("  ghist ", int(s.ghist)) + line("  HDom ", s.HDom) + line("  t13 ", s.t13);
        text += QStringLiteral("  si: %1, %2\n").arg(site.si[i].tal, 10, 'f', 3).arg(int(site.si[i].mode));
    }
    text += QStringLiteral("\nYta\n");
    for (int i = 0; i < VAXTMOD_SPECIES; ++i)
        text += line("si; Tradslag: ", i) + line("  tal: ", site.si[i].tal) + line("  mode: ", int(site.si[i].mode));
    text += line("  torr: ", site.torr != 0) + line("  vat: ", site.vat != 0) + line("  ogr: ", site.ogr != 0);
    text +=
        line(" blaling: ", site.blaling != 0) + line("  latitud: ", site.latitud) + line("  altitud: ", site.altitud);
    text += line("  nko: ", site.nko) + line("  eko: ", site.eko) + line("  omr: ", int(site.omr));
    return text + line("  klimatzon: ", int(site.klimatzon)) + u'\n';
}

// From the trees' normal diameter at their age.
double GrundytaFranStammar(int species, double age, double stems, const Ground& ground) {
    const double diameter = Yield::meanDiameter(std::nearbyint(age) + ground.yearsToBreastHeight,
                                                ground.h100.toStdString(), speciesGroups[size_t(species)]);
    return diameter / 2000 * diameter / 2000 * std::numbers::pi * stems;
}

bool isYoung(const TPmmTradslag& species) {
    return species.abrh < youngestAge;
}

// The model's own words for what it could not do; its input stays in pmmdef.log.
[[noreturn]] void fail(const Records& species, const TPmmYta& site, int status) {
    const QString text = QString::fromUtf8(vaxtmodErrorText(status)).trimmed();
    if (!std::exchange(faultKept, true))
        Files::writeAll(Paths::join(Paths::programFolder(), QStringLiteral("pmmdef.log")),
                        dump(species, site).toUtf8());
    Logga(QStringLiteral("Exception: \"%1\"").arg(text));
    throw std::runtime_error(
        QStringLiteral("Fel på data till/från vaxtmod. Se filen pmmdef.log. %1").arg(text).toStdString());
}

void Uppdatera(Records& species, Ground& ground, bool grow, bool onlyVolume) {
    bool needed = false, youngAmongThem = false;
    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        TPmmTradslag& s = species[size_t(i)];
        if (isYoung(s)) {
            youngAmongThem |= s.grundyta > 0 && s.stamantal > 0 && s.abrh > 0;
            continue;
        }
        if (s.grundyta <= 0)
            s.grundyta = s.stamantal > 0 ? GrundytaFranStammar(i, s.abrh, std::nearbyint(s.stamantal), ground) : 0;
        needed |= s.grundyta > 0 && s.stamantal > 0;
    }
    if (needed) {
        if (logFile)
            Logga(QStringLiteral("In\n") + dump(species, ground.site));
        const Records before = youngAmongThem ? species : Records();
        if (youngAmongThem)
            for (TPmmTradslag& s : species)
                if (isYoung(s))
                    s.grundyta = s.stamantal = 0;
        const int status = UPPDATEVAR(species.data(), &ground.site, grow, onlyVolume);
        if (status != VAXTMOD_OK)
            fail(species, ground.site, status);
        if (youngAmongThem)
            for (size_t i = 0; i < species.size(); ++i)
                if (isYoung(before[i]))
                    species[i].grundyta = before[i].grundyta, species[i].stamantal = before[i].stamantal;
        if (logFile)
            Logga(QStringLiteral("Ut\n") + dump(species, ground.site));
    }
    if (grow)
        for (TPmmTradslag& s : species)
            if (isYoung(s))
                s.abrh += 5;
}

} // namespace

void beginRun() {
    faultKept = false;
}

void Nollstall(Records& species, Ground& ground) {
    species = {};
    ground = {};
    NOLLAVAR(species.data(), &ground.site);
}

void Berakna(Records& species, Ground& ground) {
    Uppdatera(species, ground, false, false);
}
void BeraknaVolym(Records& species, Ground& ground) {
    Uppdatera(species, ground, false, true);
}
void Vaxa(Records& species, Ground& ground) {
    Uppdatera(species, ground, true, false);
}

void Starta() {
    if (logFile)
        return;
    auto file = std::make_unique<QFile>(Paths::join(Paths::programFolder(), QStringLiteral("vaxtmod.log")));
    if (!file->open(QIODevice::WriteOnly | QIODevice::Truncate))
        throw std::runtime_error((file->fileName() + QStringLiteral(": ") + file->errorString()).toStdString());
    Files::share(file->fileName());
    logFile = std::move(file);
}

void Stoppa() {
    logFile.reset();
}

bool isLogging() {
    return logFile != nullptr;
}

void Logga(const QString& text) {
    if (logFile && logFile->write((text + u'\n').toUtf8()) < 0)
        throw std::runtime_error((logFile->fileName() + QStringLiteral(": ") + logFile->errorString()).toStdString());
}

} // namespace PMMDef
