#include "maplib/dialogs/codes/FrmGetOb.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/GrafBuff.h"
#include "maplib/draw/Surface.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QPainter>

namespace {

constexpr int numberWidth = 40, sampleWidth = 72, height = 20; // pixels

// The scale of samples: a pixel is a map unit, and nothing is drawn larger than the symbology has it.
class SampleScale {
public:
    explicit SampleScale(double pixelMm = 0.15)
        : map_(RivData::map()), unit_(map_.unitMm), factors_(map_.symbolFactors) {
        map_.unitMm = pixelMm;
        map_.symbolFactors.fill(1);
    }
    ~SampleScale() {
        map_.unitMm = unit_;
        map_.symbolFactors = factors_;
    }
    SampleScale(const SampleScale&) = delete;
    SampleScale& operator=(const SampleScale&) = delete;

private:
    MapState& map_;
    const double unit_;
    const std::array<double, 4> factors_;
};

// The first symbols of the library, or of the code's font.
QString firstSymbols(int code) {
    QStringList numbers;
    for (int number = 1; number <= RitaSymb::LastSymbolNumber(code) && numbers.size() < 3; ++number)
        if (!RitaSymb::SymbolName(code, number).isEmpty())
            numbers += QString::number(number);
    return numbers.join(u' ');
}

// A word as the code writes it, smaller where it would not fit.
void drawLetters(ObjectType type, int code, const QSize& size) {
    const TManerDef& look = *LagraMan::GetDefinition(type, code);
    const bool symbols = type == ObjectType::Symbol;
    MapText text{code, symbols, {}};
    text.placement.text = symbols          ? firstSymbols(code)
                          : look.PlaceName ? QStringLiteral("Ort")
                                           : QStringLiteral("Text");
    constexpr double cell = 1.6; // of a letter's height, with frame and descent
    MapState& map = RivData::map();
    map.unitMm = std::max(map.unitMm, double(look.Height) * cell / size.height());
    const int height = int(look.Height / map.unitMm);
    const Node start{4, (size.height() - height) / 2}; // the upper left corner
    RitaText::SetTextPlacement(text, start, {size.width(), start.y}, false, false, false, 1);
    RitaText::DrawText(text, start);
}

} // namespace

std::vector<int> FrmGetOb::ListCodes(ObjectType type, Filter filter) {
    std::vector<int> codes;
    for (int code = 0; code < Codes::of(type); ++code)
        if (int asked = code; (filter == Every || LagraMan::HasNamedDefinition(type, asked)) &&
                              (filter != DefinedAndSelected || RivData::IsCodeSelected(type, code)))
            codes.push_back(code);
    return codes;
}

QImage FrmGetOb::Sample(ObjectType type, int code, const QSize& size) {
    const DrawingScope keep;
    const SampleScale scale;
    const int width = size.width(), middle = size.height() / 2;
    Surface surface(width, size.height());
    Grafikli::SetCanvas(&surface);
    Grafikli::SetView(true, 0, 0, width - 1, size.height() - 1, 1, 0, 0);
    Grafikli::SetSmooth(true);
    switch (type) {
    case ObjectType::Point:
        RitaPunk::DrawPointSymbolOfCode(code, {width / 2.0, double(middle)});
        break;
    case ObjectType::Line: {
        Line line;
        line.nodes = {{2, middle}, {width - 3, middle}};
        RitaLinj::SelectLineCode(code);
        RitaLinj::DrawLine(line);
        break;
    }
    case ObjectType::Area:
        RitaYta::DrawAreaSample(*LagraMan::GetDefinition(type, code), 2, 2, width - 3, size.height() - 3);
        break;
    case ObjectType::Text:
    case ObjectType::Symbol:
        drawLetters(type, code, size);
        break;
    }
    GrafBuff::FlushJoin();
    return surface.image().copy();
}

std::vector<int> FrmGetOb::SymbolsOf(int code) {
    std::vector<int> symbols;
    for (int symbol = 0, last = RitaSymb::LastSymbolNumber(code); symbol <= last; ++symbol)
        if (!RitaSymb::SymbolName(code, symbol).isEmpty())
            symbols.push_back(symbol);
    return symbols;
}

QImage FrmGetOb::SymbolSample(int code, int symbol, const QSize& size) {
    constexpr double pixelMm = 0.08;
    constexpr int centred = 5, tenthsOfMm = 17;
    const DrawingScope keep;
    const SampleScale scale(pixelMm);
    Surface surface(size.width(), size.height());
    Grafikli::SetCanvas(&surface);
    Grafikli::SetView(true, 0, 0, size.width() - 1, size.height() - 1, 1, 0, 0);
    Grafikli::SetSmooth(true);
    MapText text{code, true, {}};
    text.placement.text = QString::number(symbol);
    text.placement.style = LetterStyle{2, tenthsOfMm};
    RitaText::SetTextPlacement(text, {size.width() / 2, size.height() / 2}, {}, false, false, false, centred);
    RitaSymb::DrawSymbolString(text, text.placement.start);
    GrafBuff::FlushJoin();
    return surface.image().copy();
}

void FrmGetOb::DrawCodeItem(QPainter& painter, ObjectType type, int code, const QRect& place) {
    painter.save();
    painter.setClipRect(place);
    painter.fillRect(place, Qt::white);
    painter.setPen(Qt::black);
    const QRect number(place.left() + 2, place.top(), numberWidth, place.height());
    painter.drawText(number, Qt::AlignVCenter,
                     (mapStore().hasObjects(type, code) ? u'*' : u' ') + QString::number(code));
    QRect name = place.adjusted(numberWidth + 4, 0, 0, 0);
    if (int asked = code; !LagraMan::HasNamedDefinition(type, asked)) {
        painter.setPen(Qt::gray);
        painter.drawText(name, Qt::AlignVCenter, QStringLiteral("Manér saknas"));
        painter.restore();
        return;
    }
    painter.drawImage(name.topLeft(), Sample(type, code, {sampleWidth, place.height()}));
    name.setLeft(name.left() + sampleWidth + 6);
    painter.drawText(name, Qt::AlignVCenter, LagraMan::GetDefinitionName(type, code));
    painter.restore();
}

void FrmGetOb::FillCodes(QComboBox& combo, ObjectType type, Filter filter, int chosen) {
    combo.clear();
    combo.setItemDelegate(new CodeDelegate(&combo));
    for (const int code : ListCodes(type, filter)) {
        combo.addItem(QStringLiteral("%1 %2").arg(code).arg(LagraMan::GetDefinitionName(type, code)), code);
        combo.setItemData(combo.count() - 1, int(type), CodeDelegate::Type);
    }
    combo.setCurrentIndex(combo.findData(chosen));
    combo.view()->setMinimumWidth(260);
}

static void drawSymbolItem(QPainter& painter, int code, int symbol, QRect place, bool numbered) {
    constexpr int sample = 48;
    painter.save();
    painter.setClipRect(place);
    painter.fillRect(place, Qt::white);
    painter.setPen(Qt::black);
    if (numbered) {
        painter.drawText(place.adjusted(4, 0, 0, 0), Qt::AlignVCenter, QString::number(symbol));
        place.setLeft(place.left() + numberWidth);
    }
    painter.drawImage(place.topLeft(), FrmGetOb::SymbolSample(code, symbol, {sample, place.height()}));
    place.setLeft(place.left() + sample);
    painter.drawText(place, Qt::AlignVCenter, RitaSymb::SymbolName(code, symbol));
    painter.restore();
}

void FrmGetOb::CodeDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) const {
    const QVariant type = index.data(Type);
    if (!type.isValid()) {
        QStyledItemDelegate::paint(painter, option, index);
        return;
    }
    const int code = index.data(Code).toInt();
    if (const QVariant symbol = index.data(Symbol); symbol.isValid())
        drawSymbolItem(*painter, code, symbol.toInt(), option.rect, index.column() == 0);
    else
        DrawCodeItem(*painter, ObjectType(type.toInt()), code, option.rect);
    if (option.state.testFlag(QStyle::State_Selected)) {
        painter->setPen(QPen(option.palette.highlight().color(), 2));
        painter->drawRect(option.rect.adjusted(1, 1, -1, -1));
    }
}

QSize FrmGetOb::CodeDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const QSize size = QStyledItemDelegate::sizeHint(option, index);
    return {size.width(), std::max(size.height(), height)};
}
