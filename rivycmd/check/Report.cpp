// The result lines of a check function: one for each code it has counted, then the total.
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "rivycmd/check/CheckRun.h"

namespace {

constexpr char letters[] = "PLYTS"; // by ObjectType

// Four digits tell enough of an area; its two decimals are there all the same.
QString hectares(double size) {
    return Numbers::formatFixed(size, 2, 4) + QStringLiteral(" ha");
}

} // namespace

void CheckRun::writeReport(const CheckFunction& function) {
    const auto end = [&] {
        counters_ = {};
        functionError_.clear();
        remarks_.clear();
    };
    const QString total = QString::fromUtf16(function.total);
    if (!functionError_.isEmpty() || total.isEmpty()) {
        functionError_.isEmpty() ? report().add(QStringLiteral("OK")) : KommTolk::AddError(functionError_);
        end();
        return;
    }
    const bool sizes = function.is(u"KOLLAOBJEKT") && para_.lengths;
    const bool seconds = function.is(u"FILTRERA") || function.is(u"PUNKTTILLYTA") || function.is(u"MASKAUTOAR");
    qint64 count = 0, second = 0;
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::count[std::size_t(type)]; ++code) {
            const CodeCount& found = counters_[std::size_t(type)][std::size_t(code)];
            if (found.count <= 0) {
                second += found.second;
                continue;
            }
            const auto kind = ObjectType(type);
            const bool line = kind == ObjectType::Line, area = kind == ObjectType::Area;
            QString text = (QLatin1Char(letters[type]) + QString::number(code)).leftJustified(7);
            text = (text + QString::number(found.count)).leftJustified(12);
            if (sizes && line)
                text = (text + Numbers::formatFixed(found.size / 1000, 3, 9) + QStringLiteral(" km")).leftJustified(23);
            else if (sizes && area)
                text = (text + hectares(found.size)).leftJustified(23);
            else if (seconds && (area || (line && function.is(u"FILTRERA"))))
                text = (text + QString::number(found.second) + u' ').leftJustified(18);
            report().add(text + QStringLiteral("; ") + LagraMan::GetDefinitionName(kind, code));
            count += found.count;
            second += found.second;
        }
    if (count > 0 || second > 0)
        report().add(QString::number(count) + u' ' +
                     QString(total).replace(QStringLiteral("%2"), QString::number(second)));
    else if (remarks_.isEmpty())
        report().add(QStringLiteral("Inget utfört eller hittat."));
    for (const auto& [text, number] : remarks_.asKeyValueRange())
        report().add(text.arg(number));
    if (std::exchange(actionsStored_, false))
        report().add(QStringLiteral("Lagrat i åtgärdsfilen."));
    report().add({});
    end();
}
