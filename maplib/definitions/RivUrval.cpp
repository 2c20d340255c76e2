#include "maplib/definitions/RivUrval.h"

#include "maplib/project/MyFileCtrl.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"

#include <algorithm>

namespace {

bool isDigit(QChar c) {
    return c >= u'0' && c <= u'9';
}

// A sheet's row or column, 1 to 9 or 10; 0 when the next digit is none of these or there is no digit.
int gridNumber(const QString& text, int& position) {
    while (position < text.size() && !isDigit(text[position]))
        ++position;
    if (position >= text.size())
        return 0;
    const int digit = text[position++].digitValue();
    if (digit == 1 && position < text.size() && text[position] == u'0') {
        ++position;
        return 10;
    }
    return digit;
}

struct Block {
    int row1, row2, column1, column2;
};

std::optional<Block> readBlock(const QString& text, int& position) {
    Block b;
    for (int* number : {&b.row1, &b.row2, &b.column1, &b.column2})
        if (*number = gridNumber(text, position); *number == 0)
            return {};
    return b;
}

void startBlock(TFindDelbladUrval& at, const Block& b) {
    at.row = b.row1;
    at.lastRow = b.row2;
    at.firstColumn = b.column1;
    at.lastColumn = b.column2;
    at.column = b.column1 - 1;
}

// Takes the sheet's file name, whether or not the sheet counts.
bool accept(const TDelbladUrval& selection, TFindDelbladUrval& at) {
    const TDelbladRec& sheet = RivData::map().sheet(at.row, at.column);
    if (!sheet.exists || (selection.kind == TDelbladUrval::Marked && sheet.layer <= 0))
        return false;
    at.fileName = ProjUtil::SheetFileName(at.row, at.column);
    return !at.mustExist || Paths::fileExists(at.fileName);
}

bool stepInBlock(const TDelbladUrval& selection, TFindDelbladUrval& at) {
    for (;;) {
        if (++at.column > at.lastColumn) {
            at.column = at.firstColumn;
            ++at.row;
        }
        if (at.row > at.lastRow)
            return false;
        if (accept(selection, at))
            return true;
    }
}

bool stepInList(const TDelbladUrval& selection, TFindDelbladUrval& at) {
    if (at.insideBlock && stepInBlock(selection, at))
        return true;
    at.insideBlock = false;
    const QString& list = selection.list;
    while (at.position < list.size()) {
        const QChar c = list[at.position];
        if (c == u'(') {
            const auto block = readBlock(list, at.position);
            if (!block)
                return false;
            startBlock(at, *block);
            at.insideBlock = stepInBlock(selection, at);
            if (at.insideBlock)
                return true;
        } else if (isDigit(c)) {
            const int from = at.position;
            while (at.position < list.size() && isDigit(list[at.position]))
                ++at.position;
            const auto sheet = ProjUtil::ParseSheetNumber(QStringView(list).sliced(from, at.position - from));
            if (!sheet)
                return false;
            at.row = sheet->row;
            at.column = sheet->column;
            if (accept(selection, at))
                return true;
        } else {
            ++at.position;
        }
    }
    return false;
}

bool isList(const TDelbladUrval& selection) {
    return selection.kind == TDelbladUrval::List || selection.kind == TDelbladUrval::SavedList;
}

bool loadSheet(const TFindDelbladUrval& at) {
    sheetFile().setPath(at.fileName);
    return LagraFil::LoadMap() != LagraFil::LoadResult::Failed;
}

} // namespace

TDelbladUrval RivUrval::ParseSelection(const QString& text, bool* ok) {
    TDelbladUrval s;
    bool good = true;
    if (text.startsWith(u'%')) {
        s.kind = text.size() > 1 && isDigit(text[1]) ? TDelbladUrval::Parameter : TDelbladUrval::Current;
        if (s.kind == TDelbladUrval::Parameter)
            s.parameter = text[1];
    } else if (text == u"*") {
        s.kind = TDelbladUrval::All;
    } else if (text.startsWith(u"*M")) {
        s.kind = TDelbladUrval::Marked;
    } else if (text.startsWith(u"*E")) {
        s.kind = TDelbladUrval::SavedList;
        s.savedList = text.sliced(2);
        if (s.savedList.size() >= 2 && isDigit(s.savedList[0]) &&
            ProjUtil::ProjectLevelCount() == s.savedList[0].digitValue() + 1)
            s.savedList[0] = u'P';
        try {
            s.list = ReadListFile(s.savedList);
        } catch (const FileError&) {
            s.list.clear(); // no sheets rather than others
            good = false;
        }
    } else if (text.startsWith(u'*')) {
        s.kind = TDelbladUrval::Range;
        good = ParseSheetRange(text, s);
    } else if (!text.isEmpty()) {
        s.kind = TDelbladUrval::List;
        s.list = text;
    }
    if (ok)
        *ok = good;
    return s;
}

bool RivUrval::ParseSheetRange(const QString& text, TDelbladUrval& selection) {
    int position = 0;
    const auto block = readBlock(text, position);
    if (!block)
        return false;
    selection.fromRow = block->row1;
    selection.toRow = block->row2;
    selection.fromColumn = block->column1;
    selection.toColumn = block->column2;
    return true;
}

QString RivUrval::SelectionValueText(const TDelbladUrval& s) {
    switch (s.kind) {
    case TDelbladUrval::Current:
        return QStringLiteral("%ACTFILVAL%");
    case TDelbladUrval::Marked:
        return QStringLiteral("*M");
    case TDelbladUrval::Range:
        return QStringLiteral("*%1-%2,%3-%4").arg(s.fromRow).arg(s.toRow).arg(s.fromColumn).arg(s.toColumn);
    case TDelbladUrval::List:
        return s.list;
    case TDelbladUrval::SavedList: {
        QString spec = s.savedList.isEmpty() ? QStringLiteral("?") : s.savedList;
        if (spec.startsWith(u'P'))
            spec.replace(0, 1, QString::number(ProjUtil::ProjectLevelCount() - 1));
        return QStringLiteral("*E") + spec;
    }
    case TDelbladUrval::All:
        return QStringLiteral("*");
    case TDelbladUrval::Parameter:
        return u'%' + s.parameter + u'%';
    case TDelbladUrval::None:
        break;
    }
    return QStringLiteral("?");
}

QString RivUrval::SelectionText(const TDelbladUrval& selection) {
    const QString value = SelectionValueText(selection);
    return QStringLiteral("FILVAL: ") + (isList(selection) ? u'\'' + value + u'\'' : value);
}

bool RivUrval::FirstSheet(const TDelbladUrval& selection, bool mustExist, TFindDelbladUrval& at) {
    at = {};
    at.mustExist = mustExist;
    startBlock(at, {1, MapState::rows, 1, MapState::columns});
    if (selection.kind == TDelbladUrval::Range)
        startBlock(at, {selection.fromRow, selection.toRow, selection.fromColumn, selection.toColumn});
    return NextSheet(selection, at);
}

bool RivUrval::NextSheet(const TDelbladUrval& selection, TFindDelbladUrval& at) {
    bool found = false;
    if (at.finished)
        return false;
    switch (selection.kind) {
    case TDelbladUrval::None:
    case TDelbladUrval::Parameter:
        break;
    case TDelbladUrval::Current:
        at.finished = true;
        at.row = RivData::map().row;
        at.column = RivData::map().column;
        at.fileName = ProjUtil::SheetFileName(at.row, at.column);
        return !at.mustExist || Paths::fileExists(at.fileName);
    case TDelbladUrval::Marked:
    case TDelbladUrval::Range:
    case TDelbladUrval::All:
        found = stepInBlock(selection, at);
        break;
    case TDelbladUrval::List:
    case TDelbladUrval::SavedList:
        found = stepInList(selection, at);
        break;
    }
    at.finished = !found;
    return found;
}

QString RivUrval::FirstSheetNumber(const QString& selectionText) {
    TFindDelbladUrval at;
    return FirstSheet(ParseSelection(selectionText), false, at) ? ProjUtil::SheetNumberText(at.row, at.column)
                                                                : QString();
}

bool RivUrval::SheetInSelection(const QString& sheet, const QString& selectionText) {
    if (selectionText == u"*" || selectionText == sheet)
        return true;
    const TDelbladUrval s = ParseSelection(selectionText);
    const auto number = ProjUtil::ParseSheetNumber(sheet);
    switch (s.kind) {
    case TDelbladUrval::Current:
    case TDelbladUrval::All:
        return true;
    case TDelbladUrval::Marked: {
        if (!number)
            return false;
        const TDelbladRec& record = RivData::map().sheet(number->row, number->column);
        return record.exists && record.layer > 0;
    }
    case TDelbladUrval::Range:
        return number && number->row >= s.fromRow && number->row <= s.toRow && number->column >= s.fromColumn &&
               number->column <= s.toColumn;
    case TDelbladUrval::List:
        return s.list.contains(sheet);
    case TDelbladUrval::SavedList:
        return ReadListFile(s.savedList).contains(sheet);
    case TDelbladUrval::None:
    case TDelbladUrval::Parameter:
        break;
    }
    return false;
}

bool RivUrval::LoadSelectedSheets(bool load, TDelbladUrval& selection) {
    if (load)
        mapStore().clear();
    bool ok = true;
    selection.count = 0;
    TFindDelbladUrval at;
    for (bool found = FirstSheet(selection, true, at); found; found = NextSheet(selection, at)) {
        if (LongRun::stopAsked())
            return false;
        ++selection.count;
        if (load)
            ok &= loadSheet(at);
    }
    return ok;
}

QString RivUrval::ReadListFile(const QString& spec) {
    const QStringList lines = MyFileCtrl::LoadStrings(ProjUtil::SettingsFilePath(QStringLiteral("Dd"), spec));
    return lines.value(0);
}

void RivUrval::ScanCodes(const QString& text, const std::function<void(ObjectType, int, int)>& run) {
    static const QString letters = QStringLiteral("PLYTS");
    int type = -1;
    bool any = true; // the type letter has been followed by a code
    const auto endType = [&] {
        if (!any)
            run(ObjectType(type), 0, Codes::of(ObjectType(type)) - 1);
    };
    for (int i = 0; i < text.size();) {
        if (const auto letter = letters.indexOf(text[i].toUpper()); letter >= 0) {
            endType();
            type = int(letter);
            any = false;
            ++i;
        } else if (isDigit(text[i])) {
            const auto number = [&] {
                int value = 0;
                for (; i < text.size() && isDigit(text[i]); ++i)
                    value = std::min(value * 10 + text[i].digitValue(), 100000);
                return value;
            };
            const int first = number();
            int last = first;
            if (i < text.size() && text[i] == u'-') {
                ++i;
                last = i < text.size() && isDigit(text[i]) ? number() : 100000;
            }
            if (type >= 0) {
                any = true;
                last = std::min(last, Codes::of(ObjectType(type)) - 1);
                if (first <= last)
                    run(ObjectType(type), first, last);
            }
        } else {
            ++i;
        }
    }
    endType();
}

TKodSelektering RivUrval::ParseCodeSelection(const QString& text) {
    TKodSelektering selection;
    const auto names = [](QChar c) { return isDigit(c) || QStringView(u"PLYTSplyts").contains(c); };
    if (std::none_of(text.begin(), text.end(), names)) {
        selection.setAll(true);
        return selection;
    }
    ScanCodes(text, [&](ObjectType type, int first, int last) {
        auto& codes = selection.codes[int(type)];
        std::fill(codes.begin() + first, codes.begin() + last + 1, true);
    });
    return selection;
}

bool RivUrval::NamesCodes(const QString& text) {
    bool any = false;
    ScanCodes(text, [&](ObjectType, int, int) { any = true; });
    return any && std::all_of(text.begin(), text.end(),
                              [](QChar c) { return isDigit(c) || QStringView(u"PLYTSplyts,- ").contains(c); });
}

bool RivUrval::LoadCodeSelection(const QString& spec, TKodSelektering& selection) {
    const QString path = ProjUtil::SettingsFilePath(QStringLiteral("S_"), spec);
    const auto bytes = path.isEmpty() ? std::nullopt : Files::readAll(path);
    if (!bytes)
        return false;
    ByteReader file(*bytes);
    const bool old = file.i32() == 1;
    constexpr std::array<int, Codes::types> oldCounts{100, 400, 100, 200, 100};
    TKodSelektering read = selection;
    for (int type = 0; type < Codes::types && !file.failed(); ++type) {
        const int length = old ? oldCounts[type] : std::max<int>(file.i16(), 0);
        const QByteArrayView flags = file.bytes(length);
        for (int code = 0; code < std::min<int>(flags.size(), Codes::count[type]); ++code)
            read.codes[type][code] = flags[code] != 0;
    }
    for (bool& flag : read.types)
        flag = file.u8() != 0;
    if (file.failed())
        return false;
    selection = read;
    return true;
}

bool RivUrval::SaveCodeSelection(const QString& path, const TKodSelektering& selection) {
    ByteWriter file;
    file.i32(2); // version
    for (std::size_t type = 0; type < Codes::types; ++type) {
        file.i16(Codes::count[type]);
        for (int code = 0; code < Codes::count[type]; ++code)
            file.u8(selection.codes[type][std::size_t(code)]);
    }
    for (const bool flag : selection.types)
        file.u8(flag);
    QString error;
    const bool ok = Files::writeAll(path, file.data(), &error);
    if (!ok)
        Meny::ShowError(QStringLiteral("Kunde ej lagra :") + path + u' ' + error);
    return ok;
}

QString RivUrval::CodeSelectionText(const TKodSelektering& selection) {
    constexpr char letters[] = "PLYTS"; // by ObjectType
    QString text;
    for (std::size_t type = 0; type < Codes::types; ++type) {
        const int count = Codes::count[type];
        QStringList runs;
        for (int code = 0; code < count; ++code) {
            const int first = code;
            while (code < count && selection.codes[type][std::size_t(code)])
                ++code;
            if (code > first)
                runs += code - first > 1 ? QStringLiteral("%1-%2").arg(first).arg(code - 1) : QString::number(first);
            if (first == 0 && code == count)
                runs = {QString()}; // the letter alone
        }
        if (!runs.isEmpty())
            text += QLatin1Char(letters[type]) + runs.join(u',');
    }
    return text;
}
