#include "rivycmd/exchange/import/CodeTable.h"

#include "maplib/draw/RitaSymb.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/store/LagraFil.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/CodeFile.h"

#include <QRegularExpression>

namespace {

constexpr QStringView letters = u"PLYTSU"; // by CodeTable::Type

// A batch's next import keeps it, also without a file of its own.
bool& caseSensitive() {
    static bool on = false;
    return on;
}

int highest(CodeTable::Type type) {
    return Codes::of(type == CodeTable::Second ? ObjectType::Line : ObjectType(type)) - 1;
}

bool isTransfer(const CodeTable::Entry& entry) {
    return entry.objectType() == ObjectType::Line && entry.code == LagraFil::TransferCode();
}

bool wild(const QString& name) {
    return name.contains(u'*') || name.contains(u'?');
}

QString compared(const QString& name) {
    return caseSensitive() ? name : name.toCaseFolded();
}

} // namespace

QString CodeTable::withoutDecimals(QString code) {
    static const QRegularExpression zeros(QStringLiteral("[.,]0+$"));
    return Numbers::parse(code) ? code.remove(zeros) : code;
}

const QString CodeTable::noCode = QStringLiteral("DetaljKodFinnsEj");

bool CodeTable::read(const QString& path) {
    *this = {};
    const Text::Lines file = CmdPUtil::ReadSettings(path);
    if (file.ok)
        caseSensitive() = false;
    std::optional<QString> second;
    for (const QString& line : file.lines) {
        const QString upper = Text::upper(line);
        if (upper.startsWith(u"SLUT"))
            break;
        if (upper == QLatin1String("CASE SENSITIVE"))
            caseSensitive() = true;
        else if (upper.startsWith(u"DOSTEXT_SV"))
            dosTexts_ = true;
        else if (upper.startsWith(u"NAMN2"))
            second = CodeFile::secondName(line);
        else if (!upper.startsWith(u"TILLAGG"))
            readLine(line, second);
    }
    for (std::size_t i = 0; i < entries_.size(); ++i) {
        const QString& name = entries_[i].name;
        if (name.startsWith(u"\"*\"") || name.startsWith(u"\"?\"")) // the letter itself
            named_[compared(name[1] + name.mid(3))].push_back(i);
        else if (wild(name))
            wild_.push_back(i);
        else
            named_[compared(name)].push_back(i);
    }
    firstNew_ = entries_.size();
    forgetNew();
    return file.ok;
}

void CodeTable::readLine(const QString& line, const std::optional<QString>& second) {
    static const QRegularExpression form(QStringLiteral("^(-?)([PLYTSU])(nr)?[^-0-9.]*(-?\\d+)"),
                                         QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(line);
    if (!match.hasMatch())
        return;
    Entry entry;
    entry.type = Type(letters.indexOf(match.captured(2).toUpper()));
    entry.stored = match.captured(1).isEmpty();
    entry.code = std::clamp(match.captured(4).toInt(), 0, highest(entry.type));
    qsizetype at = match.capturedLength();
    entry.name = CodeFile::nextWord(line, at, u";");
    if (!match.captured(3).isEmpty()) {
        if (const auto number = Numbers::parseInt(entry.name); number && entry.type == Symbol)
            RitaSymb::SetSymbolExtNumber(match.captured(4).toInt(), int(*number));
        return;
    }
    if (second) {
        const qsizetype comma = entry.name.indexOf(u',', 1);
        comma > 0 ? entry.name.remove(comma, 1) : entry.name.append(*second);
    }
    if (entry.name.isEmpty())
        return;
    // "(RI)", "(I2.5:0:2:45)"
    const QString options = CodeFile::nextWord(line, at, {});
    for (qsizetype i = 1; options.startsWith(u'(') && i < options.size() && options[i] != u')'; ++i) {
        if (options[i].toUpper() == u'I') {
            entry.smooth = true;
        } else if (options[i].toUpper() == u'R') {
            entry.reverse = true;
        } else {
            const QStringList numbers = options.mid(i).section(u')', 0, 0).split(u':');
            double* const targets[]{&entry.east, &entry.north, &entry.referenceHeight, &entry.angle};
            for (int n = 0; n < 4; ++n) {
                const bool height = n == 2;
                const auto value =
                    UbeUtils::StrToFloatRange(numbers.value(n), height ? 0 : -9999, height ? 999999 : 9999);
                if (!value)
                    break;
                *targets[n] = *value;
            }
            break;
        }
    }
    entries_.push_back(entry);
}

QString CodeTable::fromDos(const QString& text) const {
    return dosTexts_ ? UbeUtils::OemToAnsi(text) : text;
}

// The first entry of the file that answers to the name and is of a type that will do.
std::optional<std::size_t> CodeTable::find(const QString& name, const std::function<bool(Type)>& answers) const {
    std::size_t first = firstNew_;
    if (const auto known = named_.constFind(compared(name)); known != named_.cend())
        for (const std::size_t i : *known)
            if (answers(entries_[i].type)) {
                first = i;
                break;
            }
    const auto sensitivity = caseSensitive() ? Qt::CaseSensitive : Qt::CaseInsensitive;
    for (const std::size_t i : wild_) {
        if (i >= first)
            break;
        if (answers(entries_[i].type) && Text::wildcardMatch(entries_[i].name, name, sensitivity))
            return i;
    }
    return first < firstNew_ ? std::optional(first) : std::nullopt;
}

bool CodeTable::named(ObjectType type, const QString& name) const {
    const QString wanted = fromDos(name);
    const auto same = [&](const Entry& entry) { return entry.type == Type(type) && entry.name == wanted; };
    const auto known = named_.constFind(compared(wanted));
    if (known != named_.cend() &&
        std::any_of(known->begin(), known->end(), [&](std::size_t i) { return same(entries_[i]); }))
        return true;
    const auto met = found_.constFind({int(type), compared(wanted)});
    return met != found_.cend() && same(entries_[*met]);
}

const CodeTable::Entry& CodeTable::select(const ImportJob& job, ObjectType type, const QString& given) {
    const QString name = fromDos(given).trimmed();
    const auto key = std::pair(int(type), compared(name));
    if (const auto known = found_.constFind(key); known != found_.cend())
        return entries_[*known];
    const bool line = type == ObjectType::Line;
    const auto known = [&](const QString& called) {
        const auto found = find(called, [&](Type own) { return own == Type(type) || (line && own == Second); });
        const bool boundary = !found && line && job.input.reads(ObjectType::Area); // of areas of that code
        return boundary ? find(called, [](Type other) { return other == Area; }) : found;
    };
    auto found = known(name);
    if (const QString whole = withoutDecimals(name); !found && whole != name)
        found = known(whole);
    const std::size_t at = found.value_or(entries_.size());
    found_.insert(key, at);
    if (!found)
        addNew(job, type, name);
    return entries_[at];
}

void CodeTable::addNew(const ImportJob& job, ObjectType type, const QString& name) {
    Entry entry;
    entry.name = name;
    entry.type = Type(type);
    int& last = lastCode_[std::size_t(type)];
    if (const int given = job.newCodes == ImportJob::Given ? job.givenCodes[std::size_t(type)] : -1; given >= 0) {
        entry.code = given;
    } else {
        entry.code = name == noCode ? 0 : std::min(last + 1, highest(entry.type));
        if (isTransfer(entry)) // which no map file keeps
            entry.code += entry.code < highest(entry.type) ? 1 : -1;
        entry.stored = job.newCodes == ImportJob::AfterLast;
    }
    last = std::max(last, entry.code);
    newDetails_ += name != noCode;
    entries_.push_back(entry);
}

void CodeTable::forgetNew() {
    entries_.resize(firstNew_);
    newDetails_ = 0;
    found_.clear();
    lastCode_ = {};
    for (const Entry& entry : entries_)
        if (!isTransfer(entry))
            lastCode_[entry.type] = std::max(lastCode_[entry.type], entry.code);
}
