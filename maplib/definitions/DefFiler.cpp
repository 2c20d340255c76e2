#include "maplib/definitions/DefFiler.h"

#include "maplib/MapSession.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivDef.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"
#include "maplib/store/FIOUbe.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/LagraMan.h"
#include "maplib/symbology/SymbolLibrary.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QDir>

namespace {

struct DefinitionsState {
    QString project; // the folder that LoadProject() has read
    Files::Stamp projectStamp;
    QStringList chain;
    std::array<QString, RivDefFile::names> settings;
    DefFiler::KartIniValues kartIni;
    StrokeFont font;
    QString symbolLibrary;
    QString indexPath; // of the sheet index that was read last, as it was then
    Files::Stamp indexStamp;
};

DefinitionsState& state() {
    return session().part<DefinitionsState>();
}

// A kind of settings file: its place among the names of RIVDEF.DAT, its line in KART.INI (from 1), its file prefix.
struct SettingPlace {
    DefFiler::Setting setting;
    RivDefFile::Name name;
    int line;
    const char* prefix;
};
constexpr SettingPlace places[] = {
    {DefFiler::Setting::Maner, RivDefFile::Maner, 2, "M_"},
    {DefFiler::Setting::PlotlogSvartVit, RivDefFile::PlotlogSvartVit, 3, "Ms"},
    {DefFiler::Setting::PlotlogFarg, RivDefFile::PlotlogFarg, 4, "Mf"},
    {DefFiler::Setting::Plotlog4Film, RivDefFile::Plotlog4Film, 5, "M4"},
    {DefFiler::Setting::PlotlogFlerFilm, RivDefFile::PlotlogFlerFilm, 6, "Mm"},
    {DefFiler::Setting::RitLista, RivDefFile::RitLista, 7, "R_"},
    {DefFiler::Setting::Attribut, RivDefFile::Attribut, 9, "Ia"},
};

const SettingPlace& placeOf(DefFiler::Setting setting) {
    for (const SettingPlace& place : places)
        if (place.setting == setting)
            return place;
    return places[0];
}

QString rivDefPath(const QString& folder) {
    return Paths::join(folder, QStringLiteral("RIVDEF.DAT"));
}

std::optional<RivDefFile> readRivDef(const QString& folder) {
    const auto bytes = Files::readAll(rivDefPath(folder));
    return bytes ? RivDefFile::read(*bytes) : std::nullopt;
}

// The project comes first and its base folder last, however the file names them.
QStringList chainOf(const QString& folder, const RivDefFile& file) {
    const QString program = Paths::programFolder();
    const auto holdsSettings = [](const QString& project) {
        return QDir(Paths::resolve(Paths::join(project, ProjUtil::settingsFolder))).isReadable();
    };
    QStringList chain{folder};
    for (const QString& named : file.projects.mid(1))
        chain += ProjUtil::FolderFrom(folder, named);
    if (std::any_of(chain.begin(), chain.end(), [&](const QString& p) { return Paths::samePath(p, program); }))
        return chain;
    if (chain.size() > 1 && !holdsSettings(chain.last()))
        chain.last() = program;
    else
        chain.insert(1, program); // a base folder of its own keeps its place
    return chain;
}

// The settings folder of a level.
QString levelFolder(QChar level) {
    return Paths::folderOf(ProjUtil::SettingsFilePath(QStringLiteral("__"), QString(level) + QStringLiteral(" a")));
}

void reportMissing(const QString& path) {
    Meny::ShowError(QStringLiteral("Filen \"") + path + QStringLiteral("\" saknades."));
}

bool mapIsSet() {
    return !ProjUtil::ActiveProject().mapName.isEmpty();
}

} // namespace

bool DefFiler::LoadProject(const QString& folder) {
    DefinitionsState& known = state();
    const Files::Stamp stamp = Files::Stamp::of(Paths::resolve(rivDefPath(folder)));
    if (known.project != folder || known.projectStamp != stamp) {
        known.project.clear();
        const auto def = readRivDef(folder);
        if (!def)
            return false;
        ProjUtil::ProjectLevels() = known.chain = chainOf(folder, *def);
        if (!LoadRivDef(folder))
            return false;
        known.project = folder;
        known.projectStamp = stamp;
    }
    ProjUtil::ProjectLevels() = known.chain;
    return true;
}

QString DefFiler::DefinitionsFolder() {
    const auto& project = ProjUtil::ActiveProject();
    const bool own = project.projectFolder != state().project && ProjUtil::ProjectLevelCount() > 0 &&
                     !Paths::samePath(project.startFolder, ProjUtil::LastProjectFolder());
    return own ? project.startFolder : project.projectFolder;
}

static bool loadTextFonts() {
    LagraMan::SetDefaultDefinitions();
    const QString& folder = RivData::map().fontsFolder;
    StrokeFont font;
    auto bytes = Files::readAll(Paths::join(folder, QStringLiteral("TEXTFON2.DAT")));
    if (!bytes) {
        const QString older = Paths::join(folder, QStringLiteral("TEXTFONT.DAT"));
        bytes = Files::readAll(older);
        font.ansi = false;
        if (!bytes) {
            reportMissing(older);
            return false;
        }
    }
    ByteReader file(*bytes);
    for (Nodes& glyph : font.glyphs)
        for (int v = file.i16(); v != Node::none && !file.failed(); v = file.i16())
            glyph.push_back({v, file.i16()});
    if (file.failed()) {
        Meny::ShowError(QStringLiteral("Fel i filen ") +
                        (font.ansi ? QStringLiteral("TEXTFON2.DAT") : QStringLiteral("TEXTFONT.DAT")));
        return false;
    }
    font.referenceHeight = font.glyphs[0].empty() ? 0 : font.glyphs[0].front().x;
    RivData::map().oemTexts = !font.ansi;
    state().font = std::move(font);

    return DefFiler::LoadSymbolLibrary();
}

bool DefFiler::LoadRivDef(const QString& folder, bool withFonts) {
    const auto def = readRivDef(folder.isEmpty() ? DefinitionsFolder() : folder);
    if (!def)
        return false;
    MapState& map = RivData::map();
    state().settings = def->settings;
    map.program.read(def->block[RivDefFile::Program]);
    map.draw.read(def->block[RivDefFile::Drawing]);
    map.display.read(def->block[RivDefFile::Display]);
    map.window.read(def->block[RivDefFile::Second]);
    if (const QByteArray& tablet = def->block[RivDefFile::Tablet]; !tablet.isEmpty())
        map.window.pointingDevice = std::min<quint8>(quint8(tablet[0]), 2);
    tabletSettings().tablet.read(def->block[RivDefFile::Tablet]);
    tabletSettings().readKeys(def->block[RivDefFile::Sixth]);
    Meny::InitCommandWords();
    Meny::InitMenus();
    Meny::SetKeyTable(def->block[RivDefFile::Keys]);
    Meny::SetMenuLines(def->menuLines);
    if (!withFonts)
        return true;
    map.fontsFolder = levelFolder(def->fontsLevel);
    map.secondFolder = levelFolder(def->secondLevel);
    Meny::ConvertKeyScanCodes();
    if (map.program.fileLocking)
        map.fileActive = false;
    return loadTextFonts();
}

bool DefFiler::SaveDrawOptions() {
    const QString file = Paths::join(DefinitionsFolder(), QStringLiteral("RIVDEF.DAT"));
    auto def = readRivDef(DefinitionsFolder());
    if (def) {
        TDrawOptions options = RivData::DrawOptions(), before;
        before.read(def->block[RivDefFile::Drawing]);
        options.redrawModes = before.redrawModes;
        def->block[RivDefFile::Drawing] = options.write();
        if (Files::writeAll(file, def->write()))
            return true;
    }
    Meny::ShowError(QStringLiteral("Inställningarna kan inte sparas i %1.").arg(file));
    return false;
}

const DefFiler::KartIniValues& DefFiler::ReadKartIni() {
    KartIniValues& ini = state().kartIni;
    ini = {};
    if (!mapIsSet())
        return ini;
    const QStringList lines = Text::readLines(Paths::join(ProjUtil::MapFolder(), QStringLiteral("KART.INI"))).lines;
    for (int i = 0; i < int(RivWUtil::kartIniKeys.size()) && i < lines.size(); ++i)
        if (const QLatin1StringView key = RivWUtil::kartIniKeys[i]; lines[i].startsWith(key))
            ini.values[i] = lines[i].sliced(key.size());
    // Lock lines follow the keys; an older file without "Attribut=" has them from its ninth line.
    for (int i = 8; i < lines.size(); ++i) {
        if (!lines[i].startsWith(u"Sparr")) {
            if (i == 8)
                continue;
            break;
        }
        QString lock = lines[i].sliced(std::min<qsizetype>(7, lines[i].size()));
        if (lock.startsWith(u'='))
            lock.remove(0, 1);
        if (lock.size() > 5)
            ini.locks += lock;
    }
    return ini;
}

const DefFiler::KartIniValues& DefFiler::KartIni() {
    return state().kartIni;
}

void DefFiler::ApplySheetLocks(int row, int column) {
    // Two characters each; "?" stands for any digit. A 10 is known by its first character, the others by their second.
    const auto matches = [](QStringView field, int number) {
        const QChar c = field[number == 10 ? 0 : 1];
        return c == u'?' || c.digitValue() == (number == 10 ? 1 : number);
    };
    RivData::map().inputLocks = {};
    for (const QString& lock : KartIni().locks)
        if (matches(QStringView(lock).first(2), row) && matches(QStringView(lock).sliced(2, 2), column)) {
            RivData::map().inputLocks = RivUrval::ParseCodeSelection(lock.sliced(5));
            return; // the first line that fits is the one that counts
        }
}

QString DefFiler::MapSettingPath(Setting kind, bool withPrefix, bool mapFirst) {
    const SettingPlace& place = placeOf(kind);
    QString spec;
    if (mapFirst) {
        spec = ReadKartIni().values[place.line - 1];
        const auto def = readRivDef(DefinitionsFolder());
        if (spec.isEmpty() && def)
            spec = def->settings[place.name];
        if (kind == Setting::Maner && def)
            RivData::map().fontsFolder = levelFolder(def->fontsLevel);
    } else {
        spec = KartIni().values[place.line - 1];
        if (spec.isEmpty())
            spec = state().settings[place.name];
    }
    return withPrefix && !spec.isEmpty() ? ProjUtil::SettingsFilePath(QLatin1StringView(place.prefix), spec) : spec;
}

bool DefFiler::LoadManerForMap() {
    LagraTxt::LoadLetterWidths(RivData::map().fontsFolder, mapIsSet() ? ProjUtil::MapFolder() : QString());
    QString spec = ReadKartIni().values[placeOf(Setting::Maner).line - 1];
    if (spec.isEmpty())
        spec = state().settings[RivDefFile::Maner];
    const QString path = ProjUtil::SettingsFilePath(QStringLiteral("M_"), spec);
    return !path.isEmpty() && LagraMan::LoadManer(path);
}

void DefFiler::LoadAttributeDefsForMap() {
    const QString path = AttributePath(true, false);
    RivData::map().program.attributes = !path.isEmpty();
    if (!path.isEmpty())
        LagraKod::LoadAttributeDefs(path);
}

DefFiler::Lack DefFiler::LoadActiveMap(bool again) {
    const auto& project = ProjUtil::ActiveProject();
    const QString& path = state().indexPath;
    const bool load =
        again || path.isEmpty() || !Paths::samePath(path, SheetIndexPath(project.projectFolder, project.mapName));
    if (load && !LoadSheetIndex())
        return Lack::Index;
    if (RivData::map().oldIndex)
        return Lack::OldIndex;
    if (!LoadManerForMap()) // reads nothing that is in memory already
        return Lack::Symbology;
    if (load)
        LoadAttributeDefsForMap();
    return Lack::Nothing;
}

bool DefFiler::LoadSymbolLibrary(bool createEmpty, const QString& fileName) {
    QString path = fileName.isEmpty() ? state().symbolLibrary : fileName;
    if (path.isEmpty())
        path = Paths::join(FontsFolder(), QStringLiteral("SYM.DAT"));
    SymbolLibrary::clear();
    const auto bytes = Files::readAll(path);
    if (!bytes) {
        reportMissing(path);
        return false;
    }
    ByteReader file(*bytes);
    file.skip(2);
    FIOUbe::SkipAttributes(file, false);
    if (SymbolLibrary::read(file, createEmpty))
        return true;
    Meny::ShowError(QStringLiteral("Fel i filen ") + Paths::nameOf(path));
    return false;
}

const StrokeFont& DefFiler::LetterFont() {
    return state().font;
}

QString DefFiler::FontsFolder() {
    return RivData::map().fontsFolder;
}

QString DefFiler::SheetIndexPath(const QString& folder, const QString& map) {
    return Paths::join(folder, map, map.left(4) + QStringLiteral("0000"));
}

bool DefFiler::SaveSheetIndex() {
    const auto& project = ProjUtil::ActiveProject();
    const QString path = SheetIndexPath(project.projectFolder, project.mapName);
    QString error;
    if (state().indexPath == path && state().indexStamp != Files::Stamp::of(Paths::resolve(path))) {
        Meny::ShowError(
            QStringLiteral("%1 har ändrats av ett annat program och ersätts inte. Öppna kartan på nytt.").arg(path));
        return false;
    }
    const QByteArray bytes = RivData::map().oldIndex ? QByteArray() : SheetIndex::write(RivData::map());
    if (!bytes.isEmpty() && Files::writeAll(path, bytes, &error)) {
        state().indexStamp = Files::Stamp::of(Paths::resolve(path));
        return true;
    }
    Meny::ShowError(QStringLiteral("Kunde ej lagra :") + path + (error.isEmpty() ? QString() : u' ' + error));
    return false;
}

bool DefFiler::LoadSheetIndex() {
    return LoadSheetIndexOf({}, ProjUtil::ActiveProject().mapName);
}

bool DefFiler::LoadSheetIndexOf(const QString& folder, const QString& map) {
    const QString path = SheetIndexPath(folder.isEmpty() ? ProjUtil::ActiveProject().projectFolder : folder, map);
    FileSwap::recover(Paths::folderOf(path), false); // a change of the whole map may have been broken off
    const Files::Stamp stamp = Files::Stamp::of(Paths::resolve(path));
    const auto bytes = Files::readAll(path);
    if (!bytes || !SheetIndex::read(*bytes, RivData::map()))
        return false;
    state().indexPath = path;
    state().indexStamp = stamp;
    return true;
}

void DefFiler::DefaultSheetIndex() {
    state().indexPath.clear();
    SheetIndex::setDefaults(RivData::map());
}

DefFiler::DrawListView DefFiler::DrawList() {
    DrawListView view;
    const auto set = LagraMan::Set();
    view.set = set;
    view.entries = &set->order[TManerListor::DrawOrder];
    for (const TManerOrderEntry& entry : *view.entries)
        if (Codes::valid(entry.type, entry.code))
            view.listed[int(entry.type)][entry.code] = true;
    return view;
}
