#include "install/Builder.h"

#include "platform/base/Files.h"

#include <QDir>

// The report files lie with the program that prints them; people change them in the installation's folder "reports".
void Steps::reports(const Place& place) {
    const std::pair<QString, QString> folders[] = {{QStringLiteral("../rapskriv/reports"), QStringLiteral("reports")},
                                                   {QStringLiteral("logos"), QStringLiteral("helpreg/logo")}};
    for (const auto& [from, to] : folders)
        for (const QFileInfo& file : QDir(place.from(from)).entryInfoList(QDir::Files)) {
            QString error;
            const auto bytes = Files::readAll(file.filePath(), &error);
            if (!bytes)
                throw BuildError(error);
            const bool list = file.suffix() == QLatin1String("csv"); // of the companies, beside their logos
            place.save((list ? QStringLiteral("helpreg") : to) + u'/' + file.fileName(), *bytes);
        }
}
