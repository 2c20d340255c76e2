// XML files of other programs and devices: loaded whole, then asked with XPath.
#pragma once

#include <QString>
#include <memory>
#include <optional>
#include <pugixml.hpp>
#include <vector>

namespace Xml {

// Nothing when the file cannot be read or is no XML. `problem` then tells why, with line and column; without it the
// user has been told.
std::unique_ptr<pugi::xml_document> load(const QString& path, QString* problem = nullptr);

// In document order, from a document or a node of it: "//stand[@id]". A path that is none finds nothing.
std::vector<pugi::xml_node> select(const pugi::xml_node& from, const char* xpath);

// Nothing when the node has no such attribute, which is not the same as an empty one.
std::optional<QString> attribute(const pugi::xml_node& node, const char* name);
QString text(const pugi::xml_node& node); // what stands directly inside it

} // namespace Xml
