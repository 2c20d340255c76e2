// regdump: a register as text, and back. Exit codes: 0 done, 1 the register or the text is at fault, 2 wrong use.
#include "common/RegisterText.h"
#include "common/records/Records.h"
#include <QCoreApplication>
#include <QFile>
#include <cstdio>

static const char usage[] = "regdump FIL [DEFINITION] [--table] [--fields=A,B]   skriver registret som text\n"
                            "regdump --load FIL DEFINITION < TEXT                ersätter registrets poster\n"
                            "regdump --create FIL DEFINITION                     skapar ett tomt register\n"
                            "Definitioner:";

static int complain(const QString& text, int code) {
    fprintf(stderr, "regdump: %s\n", qUtf8Printable(text));
    return code;
}

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    QStringList names, fields;
    bool load = false, create = false, table = false, wrong = false;
    for (const QString& argument : application.arguments().mid(1)) {
        if (argument == u"--load")
            load = true;
        else if (argument == u"--create")
            create = true;
        else if (argument == u"--table")
            table = true;
        else if (argument.startsWith(u"--fields="))
            fields = argument.mid(9).split(u',', Qt::SkipEmptyParts);
        else if (argument.startsWith(u"--"))
            wrong = true;
        else
            names << argument;
    }
    if (wrong || names.isEmpty() || names.size() > 2 || ((load || create) && names.size() != 2)) {
        fputs(usage, stderr);
        for (const RecordDefinition* definition : Records::all())
            fprintf(stderr, " %s", qUtf8Printable(definition->name));
        fputs("\n", stderr);
        return 2;
    }

    const QString path = names[0], name = names.size() > 1 ? names[1] : Register::definitionName(path);
    const RecordDefinition* definition = Records::find(name);
    if (!definition)
        return complain(names.size() > 1 ? QStringLiteral("okänd definition %1").arg(name)
                                         : QStringLiteral("%1 är inget register eller finns inte").arg(path),
                        names.size() > 1 ? 2 : 1);
    for (const QString& field : fields)
        if (!definition->find(field))
            return complain(QStringLiteral("%1 har inget fält %2").arg(definition->name, field), 2);
    if (create || (load && !QFile::exists(path)))
        if (const RegisterStatus status = Register::create(path, *definition); status != RegisterStatus::Ok)
            return complain(path + ": " + registerStatusText(status), 1);
    if (create && !load)
        return 0;

    Register reg;
    if (reg.open(path, *definition, load ? RegisterMode::Normal : RegisterMode::ReadOnly) != RegisterStatus::Ok)
        return complain(reg.errorText(), 1);
    QFile standard;
    if (load) {
        QString error;
        return standard.open(stdin, QIODevice::ReadOnly) && RegisterText::read(reg, standard, &error)
                   ? 0
                   : complain(error, 1);
    }
    if (!standard.open(stdout, QIODevice::WriteOnly))
        return 1;
    try {
        RegisterText::write(reg, standard, table ? RegisterText::Form::Table : RegisterText::Form::Blocks, fields);
    } catch (const RegisterError& error) {
        return complain(error.text(), 1);
    }
    return standard.flush() && standard.error() == QFileDevice::NoError ? 0 : 1;
}
