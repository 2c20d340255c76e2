// Texts that are to be placed by hand, one a line: "Storskogen *3". The code stands behind the last "*" and holds for
// the lines after it. They are laid out in columns from the sheet's upper left corner, where the editor finds them.
#include "maplib/draw/RitaText.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "rivycmd/exchange/files/FIOUbeNy.h"
#include "rivycmd/exchange/formats/Formats.h"

namespace {

struct In {
    bool named = false, searchCode = false;
};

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
        widest_ = std::max(widest_, RitaText::TextWidth({code, false, {}}, text));
        return {sheet_.x0 + int(x_), sheet_.y0 + int(y_)};
    }

private:
    const TDelbladRec& sheet_ = std::as_const(RivData::map()).currentSheet();
    const double unitMm_;
    double x_ = 15.0 * sheet_.m, y_ = 0, widest_ = 0;
};

void read(const QString& path, const ImportJob& job, ImportSink& sink) {
    const In& own = job.parameters.of<In>();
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
        if (own.named)
            object.name = *code;
        else
            object.code = valid;
        object.text = object.group = text;
        object.height = 2;
        if (const qsizetype blank = text.indexOf(u' '); own.searchCode && blank > 0) {
            object.text = text.sliced(blank).trimmed(); // the first word is what the register finds it by
            object.group = text.left(blank) + u' ' + object.text;
        }
        object.parts = {{RivData::ToWorld(layout.place(valid, text))}};
        sink.take(std::move(object));
    }
}

} // namespace

MapFormat TxFiler::format() {
    // clang-format off
    return {.word = QStringLiteral("TX-FILER"), .importCaption = QStringLiteral("Tx-filer (inmatningstexter)"),
        .read = read,
        .importParameters = {
            {1, [](Fields& f, ImportJob& j) { FormatFields::yesNo(f, j.parameters.of<In>().named, QStringLiteral("Med detaljtabell")); }},
            {2, [](Fields& f, ImportJob& j) { FormatFields::yesNo(f, j.parameters.of<In>().searchCode, QStringLiteral("Med sök kod i registertexten")); }}}};
    // clang-format on
}
