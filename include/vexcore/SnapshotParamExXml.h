#pragma once

#include <string>

#include "platform/Export.h"

namespace vexcore {

class SnapshotParamEX;

/// SnapshotParamEX as the XML text in which it travels.
class VEXCORE_API SnapshotParamExXml {
public:
    /// False, with nothing changed, for a text that can't be read. An element without items changes nothing either.
    bool parseXmlString(const std::string& text, SnapshotParamEX& param) const;
    void createXmlString(const SnapshotParamEX& param, std::string& text) const;
};

}  // namespace vexcore
