#pragma once

#include <string>

#include "base/xml/XmlDocument.h"

namespace quenor {

// XML in files, for who keeps settings of devices there: the kit itself keeps none. What gives false failed.

/// Reads a file as XmlDocument::parse() reads a text; all line ends become line feeds.
bool loadXmlFile(const std::string& path, XmlDocument& document);

/// Writes a document over a file; true once the system has all of it. One without a root isn't written. Some programs
/// want the mark of UTF-8 before the text.
bool saveXmlFile(const std::string& path, const XmlDocument& document, bool withMark = false);

}  // namespace quenor
