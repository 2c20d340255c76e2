#include "plan/stands/catalogue/FieldCatalogue.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QSet>

static const QString fileName = QStringLiteral("AktivaFa.Lst");

QString AktivaFaltFil(const TActProjPara& project) {
    const QString brought = Paths::join(project.projectFolder, QStringLiteral("PLAN")); // with a project from elsewhere
    return Paths::join(Paths::folderExists(brought) ? brought : PlanDir(project.projectFolder), fileName);
}

std::optional<std::vector<CatalogueField>> readFieldCatalogue(const QString& own, QString* error) {
    // A project in which nobody has chosen fields has the delivered ones.
    const QString path = Paths::fileExists(own) ? own : Paths::join(PlanDir(), fileName);
    if (!Paths::fileExists(path))
        return {};
    const Text::Lines file = Text::readLines(path);
    if (!file.ok) {
        const QString text = QStringLiteral("%1 kan inte läsas.\n%2").arg(path, file.error);
        Log(text);
        if (error)
            *error = text;
        return {};
    }
    std::vector<CatalogueField> fields;
    for (const QString& line : file.lines) {
        const QString field = line.section(u';', 0, 0).trimmed(), flags = line.section(u';', 2).trimmed();
        if (field.isEmpty())
            continue;
        const auto flag = [&flags](int place) { return flags.size() > place && flags[place] == u'1'; };
        fields.push_back({field, line.section(u';', 1, 1).trimmed(), flag(0), flag(1), flag(2), flag(3), flag(4)});
    }
    return fields;
}

bool writeFieldCatalogue(const QString& path, const std::vector<CatalogueField>& fields, QString* error) {
    QStringList lines;
    for (const CatalogueField& field : fields) {
        QString flags;
        for (const bool flag : {field.table, field.form, field.filter, field.isProtected, field.exported})
            flags += flag ? u'1' : u'0';
        // The separator cannot be part of a name.
        lines << field.field + QStringLiteral(" ; ") + QString(field.name).replace(u';', u',') + QStringLiteral(" ; ") +
                     flags;
    }
    Files::makeFolder(Paths::folderOf(path)); // a project may have no PLAN yet
    return Text::writeLines(path, lines, Text::CodePage::Ansi1252, error);
}

QString asWord(const QString& name) {
    QString word;
    for (const QChar c : name)
        if ((c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') ||
            QStringView(u"ÄÅÖäåö").contains(c))
            word += c;
    return word;
}

void LasFilterFalt(QStringList& displayNames, QStringList& fieldNames, TDataModule1& plan) {
    displayNames.clear();
    fieldNames.clear();
    QSet<QString> taken;
    const auto add = [&](const QString& name, const QString& field) {
        QString word = asWord(name);
        if (word.isEmpty() || taken.contains(Text::upper(word)))
            word += u'_' + field;
        taken.insert(Text::upper(word));
        displayNames << word;
        fieldNames << field;
    };
    if (const auto catalogue = readFieldCatalogue(AktivaFaltFil(plan.isOpen() ? plan.project() : activeProject()))) {
        for (const CatalogueField& line : *catalogue)
            if (line.filter && plan.TableAVD.findField(line.field))
                add(line.name, line.field);
    } else {
        for (const auto& field : plan.TableAVD.fields())
            add(field->displayLabel(), field->name());
    }
}
