#include "plan/mapwindow/forest/StandNumbers.h"

#include "common/StandKey.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/RitaText.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"

#include <cmath>

namespace {

constexpr int areaCodes = 200;

// Calls `use(record, label)` for each area that has a label; it may change the record, and tells whether it did.
template <class Use> void eachLabel(Use use) {
    MapEdit edit;
    for (int code = 0; code < areaCodes; ++code) {
        if (LagraKod::DefinitionOfCode(ObjectType::Area, code) < 0)
            continue;
        for (const Ref<Area> area : edit.areas(code)) {
            const AttributeRecords& records = edit.find(area)->attributes;
            const auto label = LagraKod::LabelOf(records, ObjectType::Area, code);
            if (!label || label->text.isEmpty() || StandAreaWalk::isThemes(records.front()))
                continue;
            if (TAttriRec record = records.front(); use(record, label->text))
                edit.change(area)->attributes.front() = record;
        }
    }
    edit.commit();
}

} // namespace

StandNumbers::Font StandNumbers::CurrentFont() {
    using namespace LabelFlag;
    std::optional<Font> font;
    eachLabel([&](const TAttriRec& record, const QString&) {
        const quint8 flags = record.style[0];
        if (!font && (flags & Shown) && !(flags & Hidden))
            font = Font{record.style[1] / 10.0, bool(flags & Bold), bool(flags & Italic), bool(flags & Underline)};
        return false;
    });
    return font.value_or(Font());
}

void StandNumbers::SetFont(const Font& font) {
    using namespace LabelFlag;
    const auto flags = quint8((font.bold ? Bold : 0) | (font.italic ? Italic : 0) | (font.underline ? Underline : 0));
    const auto height = quint8(std::clamp(font.millimetres, 0.1, 25.5) * 10 + 1e-9);
    eachLabel([&](TAttriRec& record, const QString&) {
        record.style[0] = quint8((record.style[0] & ~(Bold | Italic | Underline)) | flags);
        record.style[1] = height;
        return true;
    });
}

void StandNumbers::MoveHalfALetter() {
    const DrawingScope keep;
    eachLabel([](TAttriRec& record, const QString& text) {
        const double width = RitaText::TextWidth(RitaText::LabelText(text, record.style), text),
                     height = record.style[1] / 10.0 / RivData::UnitMm();
        record.anchor = {record.anchor.x + qint32(std::lrint(width / 2)),
                         record.anchor.y - qint32(std::lrint(height / 2))};
        return true;
    });
}

void StandNumbers::Relink(const QString& propertyHead) {
    StandAreaWalk::eachRecord([&](TAttriRec& record, int) {
        const StandKey before = StandKey::ofRecord(record.bytes());
        const StandKey after(propertyHead + before.text().mid(propertyHead.size()));
        after.store(record.data.data());
        return after != before;
    });
}

void StandNumbers::NumberGreenPlan() {
    static const std::pair<char16_t, int> numbers[] = {{u'm', 997}, {u'b', 996}, {u'i', 995}, {u't', 992}, {u'g', 991},
                                                       {u'v', 998}, {u'k', 993}, {u's', 999}, {u'f', 989}, {u'a', 987}};
    constexpr int numbersCode = 3; // whose labels are shown in a way of their own
    StandAreaWalk::eachRecord([&](TAttriRec& record, int code) {
        const StandKey key = StandKey::ofRecord(record.bytes());
        const QString name = key.part(StandKey::AVDNR);
        bool changed = false;
        for (const auto& [letter, number] : numbers)
            if (name == QString(QChar(letter))) {
                key.with(StandKey::AVDNR, QString::number(number)).store(record.data.data());
                changed = true;
            }
        const bool labelled = code == numbersCode && LagraKod::LabelOf({record}, ObjectType::Area, code);
        if (labelled)
            record.style[0] = LabelFlag::Shown | LabelFlag::Hidden;
        return changed || labelled;
    });
}
