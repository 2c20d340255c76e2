#include "install/Builder.h"

#include "common/CodeLists.h"
#include "common/CodeRegisters.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"

// The code registers, and the lists whose codes are the places of their entries.
void Steps::registers(const Place& place) {
    QString error;
    if (!Files::makeFolder(place.to(QStringLiteral("helpreg"))) ||
        !CodeRegisters::build(place.from(QStringLiteral("registers")), place.to(QStringLiteral("helpreg")), &error))
        throw BuildError(error);
    if (!Files::copy(place.from(QStringLiteral("registers/naturevalues.xml")),
                     place.to(QStringLiteral("naturevalues.xml")), &error))
        throw BuildError(error);

    const QStringList classes = place.lines(QStringLiteral("registers/cutting-classes.txt"));
    QStringList lines{QStringLiteral("[cutting classes]"), QStringLiteral("count=%1").arg(classes.size())};
    for (qsizetype i = 0; i < classes.size(); ++i)
        lines << QString::number(i) + u'=' + classes[i];
    lines << QString() << QStringLiteral("[kvconst]");
    for (const QString& name : CodeLists::names())
        lines << name + u'=' + CodeLists::builtIn(name);
    place.save(QStringLiteral("kvstod.ini"), Text::encode(lines.join(QStringLiteral("\r\n")) + "\r\n"));
}
