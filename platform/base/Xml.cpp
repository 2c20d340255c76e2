#include "platform/base/Xml.h"

#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"

#include <QRegularExpression>

namespace Xml {

namespace {

// Older programs write the machine's own letters and say so in the first line, which the parser does not know.
QByteArray inUtf8(const QByteArray& file) {
    static const QRegularExpression declared(QStringLiteral("^<\\?xml[^>]*encoding=[\"']windows-1252[\"']"),
                                             QRegularExpression::CaseInsensitiveOption);
    return declared.match(QString::fromLatin1(file.left(200))).hasMatch() ? Text::decode(file).toUtf8() : file;
}

} // namespace

std::unique_ptr<pugi::xml_document> load(const QString& path, QString* problem) {
    QString why;
    if (const auto file = Files::readAll(path, &why)) {
        const QByteArray bytes = inUtf8(*file);
        auto document = std::make_unique<pugi::xml_document>();
        const auto result = document->load_buffer(bytes.constData(), size_t(bytes.size()));
        if (result)
            return document;
        const QByteArray before = bytes.left(qsizetype(result.offset));
        why = QStringLiteral("rad %1, kolumn %2: %3")
                  .arg(before.count('\n') + 1)
                  .arg(QString::fromUtf8(before.mid(before.lastIndexOf('\n') + 1)).size() + 1)
                  .arg(QString::fromUtf8(result.description()));
    }
    if (problem)
        *problem = why;
    else
        ShowError(QStringLiteral("Kunde inte läsa in\r\n\"%1\"\r\n%2").arg(path, why));
    return nullptr;
}

std::vector<pugi::xml_node> select(const pugi::xml_node& from, const char* xpath) {
    try {
        const pugi::xpath_node_set found = from.select_nodes(xpath);
        std::vector<pugi::xml_node> nodes;
        for (const pugi::xpath_node& one : found)
            if (one.node())
                nodes.push_back(one.node());
        return nodes;
    } catch (const pugi::xpath_exception& error) {
        Log(QStringLiteral("%1: %2").arg(QString::fromUtf8(xpath), QString::fromUtf8(error.what())));
        return {};
    }
}

std::optional<QString> attribute(const pugi::xml_node& node, const char* name) {
    const pugi::xml_attribute found = node.attribute(name);
    return found ? std::optional(QString::fromUtf8(found.value())) : std::nullopt;
}

QString text(const pugi::xml_node& node) {
    return QString::fromUtf8(node.text().get());
}

} // namespace Xml
