#include "plan/mapwindow/theme/FplDefTe.h"

#include "common/records/Avd.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/stands/selection/Selection.h"
#include "platform/base/LongRun.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace FplDefTe {

Row rowOf(const QString& line) {
    const QStringList parts = line.split(u';');
    const qsizetype count = parts.size();
    Row row;
    row.selection = parts[0].trimmed();
    if (count < 4) {
        row.condition = parts.value(1).trimmed();
        row.title = parts.value(2).trimmed();
        return row;
    }
    row.condition = parts.mid(1, count - 3).join(u';').trimmed();
    row.title = parts[count - 2].trimmed();
    bool ok = false;
    if (const int code = parts[count - 1].trimmed().toInt(&ok); ok)
        row.areaCode = code;
    return row;
}

QString lineOf(const Row& row) {
    return QStringList{row.selection, row.condition, row.title,
                       row.areaCode ? QString::number(*row.areaCode) : QString()}
        .join(QStringLiteral(" ; "));
}

QString WriteThemeLegend(const std::vector<Row>& rows, int size, const QString& file) {
    const double scale = 0.6 + 0.2 * size;
    const auto whole = [](double value) { return Numbers::formatFixed(value, 0) + u' '; };
    const auto tenths = [](double value) { return Numbers::formatFixed(value, 1); };
    const double left = 45, width = 8.3, height = 5.3;

    const Text::Lines old = Text::readLines(file);
    QStringList lines;
    if (old.ok)
        lines += Text::startsWithText(old.lines.value(0), u"Placering=") ? old.lines[0] : QString();
    lines += whole(3 * scale) + whole(5) + QStringLiteral("T0F ") + tenths(3.5 * scale) + QStringLiteral(" Temakarta");
    double y = 10 * scale;
    for (const Row& row : rows) {
        const QString swatch = u' ' + tenths(width * scale) + u' ' + tenths(height * scale);
        const QString corner = whole(left * scale) + whole(y);
        lines +=
            whole(3 * scale) + whole(y + 3.5 * scale) + QStringLiteral("T0 ") + tenths(2 * scale) + u' ' + row.title;
        lines += corner + u'Y' + QString::number(row.areaCode.value_or(StandAreaWalk::StandardYtkod())) + swatch;
        lines += corner + QStringLiteral("R1") + swatch;
        y += 7 * scale;
    }
    lines += QStringLiteral("0 0 R2 ") + tenths((left + width + 2) * scale) + u' ' +
             tenths(7 * scale * double(rows.size()) + 10 + scale);
    QString error;
    Text::writeLines(file, lines, Text::CodePage::Ansi1252, &error);
    return error;
}

bool colourStands(const std::vector<Row>& rows, TDataModule1& plan, LongRun& run, QStringList* wrong) {
    run.setMaximum(qint64(rows.size()) * plan.AvdAntal());
    StandAreaWalk::takeThemeAway();
    std::vector<std::pair<StandKey, int>> chosen; // the map changes afterwards: a receiver may draw in it meanwhile
    bool whole = true;
    for (const Row& row : rows) {
        if (!whole)
            break;
        const auto selection = row.areaCode ? Selection::fromFile(row.selection, plan) : nullptr;
        if (!selection) {
            if (row.areaCode && wrong)
                *wrong << row.selection;
            continue;
        }
        run.setText(row.title.isEmpty() ? row.selection : row.title);
        RegisterWalk stands(plan.TableAVD);
        while (whole && stands.next()) {
            if (selection->ExekveraUrval(stands.record()))
                chosen.emplace_back(StandKey::of(stands.row<Avd>()), *row.areaCode);
            whole = run.step();
        }
    }
    StandColours map;
    for (const auto& [stand, code] : chosen)
        map.colour(stand, code);
    map.commit();
    return whole;
}

} // namespace FplDefTe
