#include "maplib/symbology/LagraMan.h"

#include "maplib/MapSession.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/symbology/ManerFile.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>

namespace {

// A file of the loaded chain as it was when it was read.
struct FileStamp {
    QString path;
    Files::Stamp stamp = Files::Stamp::of(path);

    bool current() const { return Files::Stamp::of(path) == stamp; }
};

struct SymbologyState {
    std::shared_ptr<TManerListor> set = std::make_shared<TManerListor>();
    std::array<std::unique_ptr<TManerDef>, Codes::types> defaults;
    QString name;
    std::vector<FileStamp> files;

    SymbologyState() { makeDefaults(); }
    SymbologyState(const SymbologyState& other) : set(other.set), name(other.name), files(other.files) {
        makeDefaults();
    }
    void makeDefaults() {
        for (int type = 0; type < Codes::types; ++type) {
            // In place: whoever holds a default keeps a valid one.
            TManerDef fresh{ObjectType(type)};
            fresh.Name = QStringLiteral("Default maner");
            if (defaults[type])
                *defaults[type] = fresh;
            else
                defaults[type] = std::make_unique<TManerDef>(fresh);
        }
    }
};

SymbologyState& state() {
    return session().part<SymbologyState>();
}

// Brings the inherited definitions of an order into the sequence that the inherited file gives them. Own definitions
// that follow one move along with it.
void mergeOrder(TManerListor& set, ManerOrder& order, const ManerOrder& inherited) {
    const auto isInherited = [&](const TManerOrderEntry& entry) {
        const TManerDef* definition = entry.code < 0 ? nullptr : set.find(entry.type, entry.code, entry.level);
        return definition && definition->Own == TManerDef::Origin::Inherited;
    };
    std::size_t target = 0; // where the next inherited entry belongs
    for (const TManerOrderEntry& wanted : inherited) {
        if (!isInherited(wanted))
            continue;
        while (target < order.size() && !isInherited(order[target]))
            ++target;
        const auto from = std::find_if(order.begin(), order.end(), [&](const TManerOrderEntry& entry) {
            return entry.type == wanted.type && entry.pen == wanted.pen && entry.code == wanted.code &&
                   entry.level == wanted.level;
        });
        if (from != order.end() && target < std::size_t(from - order.begin())) {
            const auto end = std::find_if(from + 1, order.end(), [&](const TManerOrderEntry& entry) {
                return entry.code < 0 || isInherited(entry);
            });
            std::rotate(order.begin() + target, from, end);
            set.orderChanged = true;
        }
        ++target;
    }
}

bool readChain(const QString& fileName, TManerListor& set, std::vector<FileStamp>* files) {
    bool orderRead = false, orderMerged = false, refreshed = false;
    QString next = fileName;
    for (int file = 0; !next.isEmpty(); ++file) {
        if (file >= TManerListor::maxFiles) {
            messages().error(QStringLiteral("Kan bara ärva 10 filer"));
            return false;
        }
        const auto bytes = Files::readAll(next);
        if (!bytes) {
            messages().error(QStringLiteral("Filen ") + next + QStringLiteral(" saknades"));
            return false;
        }
        if (files)
            files->push_back({next});
        ManerFile::Content content;
        switch (ManerFile::read(*bytes, content)) {
        case ManerFile::Result::Newer:
            messages().error(QStringLiteral("FEL: Maner filen skapad av nyare version av Rivy."));
            return false;
        case ManerFile::Result::Damaged:
            messages().error(QStringLiteral("Fel i filen ") + next);
            return false;
        case ManerFile::Result::Ok:
            break;
        }

        set.inherits[file] = content.inherits;
        if (file == 0)
            set.orderMode = content.orderMode;
        for (auto& list : content.definitions)
            for (TManerDef& definition : list) {
                if (file > 0) {
                    if (TManerDef* present = set.find(definition.Type, definition.Code, definition.Level)) {
                        if (present->Own == TManerDef::Origin::Own)
                            present->Own = TManerDef::Origin::OwnReplacing;
                        continue;
                    }
                    definition.Own = TManerDef::Origin::Inherited;
                }
                set.add(std::move(definition));
            }
        if (content.hasPara) {
            if (file == 0) {
                set.para = content.para;
                set.para.presence = TManerDef::Origin::Own;
            } else if (set.para.presence != TManerDef::Origin::Inherited) {
                set.para.presence = TManerDef::Origin::OwnReplacing;
            } else {
                set.para = content.para;
                set.para.presence = TManerDef::Origin::Inherited;
            }
        }
        refreshed = false;
        if (content.orderMode != 0) {
            if (!orderRead) {
                set.order = std::move(content.order);
                set.filmNames = content.filmNames;
                orderRead = true;
            } else if (set.orderMode == 2 && !orderMerged) {
                set.sort();
                set.refreshOrder();
                for (int i = 0; i < TManerListor::orders; ++i)
                    mergeOrder(set, set.order[i], content.order[i]);
                orderMerged = refreshed = true;
            }
        }
        next =
            content.inherits.isEmpty() ? QString() : ProjUtil::SettingsFilePath(QStringLiteral("M_"), content.inherits);
        if (next.isEmpty() && !content.inherits.isEmpty()) {
            messages().error(QStringLiteral("Filen ") + content.inherits + QStringLiteral(" saknades"));
            return false;
        }
    }
    if (!refreshed) {
        set.sort();
        set.refreshOrder();
    }
    return true;
}

// First code of the type at level 0 that fits, or -1.
template <class Fits> int firstCode(ObjectType type, Fits fits) {
    const auto set = LagraMan::Set();
    for (int code = 0; code < Codes::of(type); ++code)
        if (const TManerDef* definition = set->find(type, code); definition && fits(*definition))
            return code;
    return -1;
}

} // namespace

std::shared_ptr<TManerListor> LagraMan::Set() {
    return state().set;
}

bool LagraMan::LoadManer(const QString& fileName) {
    SymbologyState& s = state();
    if (!s.name.isEmpty() && Paths::samePath(s.name, fileName) &&
        std::all_of(s.files.begin(), s.files.end(), [](const FileStamp& file) { return file.current(); }))
        return true;
    auto set = std::make_shared<TManerListor>();
    s.files.clear();
    const bool ok = readChain(fileName, *set, &s.files);
    set->orderChanged = false;
    s.set = std::move(set);
    s.name = ok ? fileName : QString();
    return ok;
}

void LagraMan::ForgetLoadedManer() {
    state().name.clear();
}

bool LagraMan::ReadManerChain(const QString& fileName, TManerListor& set) {
    return readChain(fileName, set, nullptr);
}

bool LagraMan::WriteManer(const QString& fileName, const TManerListor& set) {
    Files::AtomicWriter file(fileName, fileName.chopped(1) + u'$');
    if (file.write(ManerFile::write(set)) && file.commit())
        return true;
    messages().error(QStringLiteral("Kunde ej lagra :") + fileName);
    return false;
}

TManerDef* LagraMan::DefaultDefinition(ObjectType type) {
    return int(type) < Codes::types ? state().defaults[int(type)].get() : nullptr;
}

void LagraMan::SetDefaultDefinitions() {
    state().makeDefaults();
}

TManerDef* LagraMan::GetDefinition(ObjectType type, int code) {
    TManerDef* definition = state().set->find(type, code);
    return definition ? definition : DefaultDefinition(type);
}

QString LagraMan::GetDefinitionName(ObjectType type, int code) {
    const TManerDef* definition = state().set->find(type, code);
    return definition ? definition->Name : QString();
}

bool LagraMan::HasNamedDefinition(ObjectType type, int& code) {
    if (int(type) >= Codes::types)
        return false;
    code = std::clamp(code, 0, Codes::of(type) - 1);
    return !GetDefinitionName(type, code).isEmpty();
}

bool LagraMan::PenInUse(const TManerDef& d, int pen) {
    switch (d.Type) {
    case ObjectType::Point:
        return pen == 0 || ((pen == 1 || pen == 2) && !d.PointDrawing[pen].empty());
    case ObjectType::Line:
        return pen == 0   ? !(d.LineKind == TManerDef::SymbolLine && d.SymbLinTy == TManerDef::SymbolsOnly)
               : pen == 1 ? d.LineKind >= TManerDef::SymbolLine
                          : pen == 2 && d.CentreLine;
    case ObjectType::Area:
        return pen == 0 || (pen == 1 && d.Underlay) || (pen == 2 && d.Border);
    case ObjectType::Text:
        return pen == 0 || (pen == 1 && d.LetterOutline) || (pen == 2 && d.FrameFill) || (pen == 3 && d.FrameOutline);
    case ObjectType::Symbol:
        return pen == 0 || (pen == 1 && d.Background);
    }
    return false;
}

int LagraMan::PenSeparation(const TManerDef& d, int pen, int colourOrFilm, bool process) {
    static constexpr std::array<int, Codes::types> pens{6, 3, 3, 4, 2};
    if (pen < 0 || pen >= pens[int(d.Type)] || colourOrFilm < 0 || colourOrFilm >= (process ? 4 : TManerListor::films))
        return -1;
    const TManerPen& used = d.Pen[d.Type == ObjectType::Point ? 0 : pen]; // a symbol's parts lie on the same films
    return process ? used.Cmyk[colourOrFilm] : used.Film[colourOrFilm];
}

void LagraMan::RebuildLevelTables(TManerListor& set) {
    set.refreshOrder();
    set.rebuildTables();
}

// The nodes hold the character and the first value; the third and second; the fourth and fifth; then the font's name,
// two characters to a coordinate, ended by a zero.
std::optional<TTrueTypeSymbInfo> LagraMan::DecodeTrueTypeSymbol(const Nodes& glyph) {
    if (glyph.size() < 3)
        return {};
    TTrueTypeSymbInfo info;
    info.character = glyph[0].x & 0xffff; // the file keeps 16 bits, with a sign
    info.values = {glyph[0].y, glyph[1].y, glyph[1].x, glyph[2].x, glyph[2].y};
    QByteArray name;
    for (std::size_t i = 3; i < glyph.size(); ++i)
        for (const int pair : {glyph[i].x, glyph[i].y}) {
            name += char(pair & 0xff);
            name += char(pair >> 8 & 0xff);
        }
    info.fontName = Text::decodeField(name);
    if (info.fontName.isEmpty())
        return {};
    return info;
}

Nodes LagraMan::EncodeTrueTypeSymbol(const TTrueTypeSymbInfo& info) {
    const auto& v = info.values;
    Nodes glyph{{qint16(info.character), v[0]}, {v[2], v[1]}, {v[3], v[4]}};
    QByteArray name = Text::encode(info.fontName) + '\0';
    name.append((4 - name.size() % 4) % 4, '\0');
    for (qsizetype i = 0; i < name.size(); i += 4) {
        const auto pair = [&](qsizetype at) { return qint16(quint8(name[at]) | quint8(name[at + 1]) << 8); };
        glyph.push_back({pair(i), pair(i + 2)});
    }
    return glyph;
}

int LagraMan::FindTrueTypePointCode(int character, const QString& fontName) {
    return firstCode(ObjectType::Point, [&](const TManerDef& definition) {
        const auto info = DecodeTrueTypeSymbol(definition.Glyph);
        return info && info->character == character && info->fontName == fontName;
    });
}

int LagraMan::FindTrueTypeSymbolCode(const QString& fontName) {
    return firstCode(ObjectType::Symbol, [&](const TManerDef& definition) {
        return definition.TrueType && definition.FontName == fontName;
    });
}
