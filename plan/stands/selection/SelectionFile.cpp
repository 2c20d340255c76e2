#include "plan/stands/selection/SelectionFile.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

QStringList lagradeUrval(TDataModule1& plan) {
    QStringList names;
    for (const QString& path : Paths::find(FastighetsFil({}, plan.project()), QStringLiteral("*.URV")))
        names << Paths::stemOf(path);
    return names;
}

QString urvalsSokvag(const QString& name, TDataModule1& plan) {
    return Paths::isPlainName(name) ? FastighetsFil(name + QStringLiteral(".URV"), plan.project()) : QString();
}

std::optional<Urvalsfil> LasUrvalsfil(const QString& path, QString* error) {
    const Text::Lines file = Paths::fileExists(path) ? Text::readLines(path) : Text::Lines();
    if (!file.ok) {
        if (error)
            *error =
                file.error.isEmpty() ? path + QStringLiteral(" saknas.") : path + QStringLiteral(": ") + file.error;
        return {};
    }
    Urvalsfil selection;
    bool marked = false;
    for (const QString& line : file.lines) {
        const QString key = line.section(u'=', 0, 0).trimmed(), value = line.section(u'=', 1);
        const auto is = [&](const char* name) {
            return line.contains(u'=') && key.compare(QLatin1String(name), Qt::CaseInsensitive) == 0;
        };
        if (is("StartMarkerade"))
            marked = true;
        else if (is("SlutMarkerade"))
            marked = false;
        else if (marked)
            selection.markerade << line;
        else if (is("Titel"))
            selection.titel = value;
        else if (is("Farg"))
            selection.farg = Numbers::parseIntOr(value, 0);
        else if (is("Villkor"))
            selection.villkor = value;
    }
    selection.markerade.removeAll(QString());
    return selection;
}

void followKeysInFiles(const QHash<StandKey, StandKey>& newKeys, TDataModule1& plan) {
    for (const QString& name : lagradeUrval(plan)) {
        const QString path = urvalsSokvag(name, plan);
        std::optional<Urvalsfil> selection = LasUrvalsfil(path);
        if (!selection)
            continue;
        const QStringList before = selection->markerade;
        for (QString& key : selection->markerade)
            key = newKeys.value(StandKey(key), StandKey(key)).text();
        if (QString error; selection->markerade != before && !SparaUrvalsfil(path, *selection, &error))
            ShowError(QStringLiteral("Urvalet \"%1\" har kvar beståndens gamla nummer.\n%2").arg(name, error));
    }
}

bool SparaUrvalsfil(const QString& path, const Urvalsfil& selection, QString* error) {
    QStringList lines{QStringLiteral("Titel=") + selection.titel,
                      QStringLiteral("Farg=") + (selection.farg ? QString::number(selection.farg) : QString()),
                      QStringLiteral("Villkor=") + QString(selection.villkor).replace(u'\n', u' ')};
    if (!selection.markerade.isEmpty())
        lines << QStringLiteral("StartMarkerade=") << selection.markerade << QStringLiteral("SlutMarkerade=");
    return Text::writeLines(path, lines, Text::CodePage::Ansi1252, error);
}
