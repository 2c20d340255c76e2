// Texts that are to be placed by hand, one a line: "Storskogen *3". The code stands behind the last "*" and holds for
// the lines after it. They are laid out in columns from the sheet's upper left corner, where the editor finds them.
#include "maplib/draw/RitaText.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

namespace {

class Layout {
public:
    explicit Layout(double unitMm) : unitMm_(unitMm) {}

    Node place(int code, const QString& text) {
        constexpr double plainHeight = 2, lines = 1.2;
        constexpr int left = 20, below = 100, right = 50, between = 5; // map units
        const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Text, code);
        const double line = lines * (definition ? double(definition->Height) : plainHeight) / unitMm_;
        y_ += line;
        if (y_ > sheet_.h * sheet_.m - below) {
            x_ += widest_ + between;
            y_ = line;
            widest_ = 0;
            if (x_ > sheet_.w * sheet_.m - right)
                x_ = left;
        }
        LagraTxt::Buffer().code = code;
        widest_ = std::max(widest_, RitaText::TextWidthOf(text));
        return {sheet_.x0 + int(x_), sheet_.y0 + int(y_)};
    }

private:
    const OwnTextScope text_;
    const SymbolModeScope texts_{false};
    const TDelbladRec& sheet_ = std::as_const(RivData::map()).currentSheet();
    const double unitMm_;
    double x_ = 15.0 * sheet_.m, y_ = 0, widest_ = 0;
};

} // namespace

void TxFiler::ReadTxFiler(const QString& path, const ImportJob& job, ImportSink& sink) {
    TFIOUbe file(path);
    Layout layout(job.unitMm);
    std::optional<QString> code;
    QByteArrayView bytes;
    while (file.ReadLine(bytes)) {
        const QString line = Text::decode(bytes).trimmed();
        if (line == QLatin1String("SLUT"))
            break;
        if (line.isEmpty())
            continue;
        const qsizetype star = line.lastIndexOf(u'*');
        if (star >= 0)
            code = line.sliced(star + 1).trimmed().left(80);
        if (!code)
            throw ExchangeError(QStringLiteral("Kod saknas på första texten. Inläsningen avbryts"));
        const QString text = line.left(star < 0 ? line.size() : star).trimmed();
        if (text.isEmpty())
            continue;
        ExchangeObject object;
        object.type = ObjectType::Text;
        const int number = int(Numbers::parseInt(*code).value_or(0));
        const int valid = Codes::valid(ObjectType::Text, number) ? number : 0;
        if (job.parameters.txNamed)
            object.name = *code;
        else
            object.code = valid;
        object.text = object.group = text;
        object.height = 2;
        if (const qsizetype blank = text.indexOf(u' '); job.parameters.txSearchCode && blank > 0) {
            object.text = text.sliced(blank).trimmed(); // the first word is what the register finds it by
            object.group = text.left(blank) + u' ' + object.text;
        }
        object.parts = {{RivData::ToWorld(layout.place(valid, text))}};
        sink.take(std::move(object));
    }
}
